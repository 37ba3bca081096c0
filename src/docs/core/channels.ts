import { call } from '../../base/core/channels.js';
import type { Result } from '../../base/core/result.js';

export const DOCUMENTS = {
  exportDoc:
    call<(kind: 'docx' | 'pdf', title: string, text: string, subtitle?: string) => Result<{ path: string }>>(
      'app:export',
    ),
  readTextFile: call<() => Result<{ name: string; text: string }>>('app:read-text-file'),
};
