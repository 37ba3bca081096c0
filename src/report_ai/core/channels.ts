import { call } from '../../base/core/channels.js';
import type { Result } from '../../base/core/result.js';
import type { ReportRequest } from './report.js';

export const REPORT_AI = {
  reportAi: call<
    (
      request: ReportRequest,
      how?: 'email' | 'page',
    ) => Result<{ text: string; fits: boolean; email: string }> & { text?: string }
  >('app:report-ai', (request, how) => (how === 'email' || how === 'page' ? [request, how] : [request])),
};
