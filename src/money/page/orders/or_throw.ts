import { PlainError } from '../../../base/core/plain_error.js';
import type { Result } from '../../../base/core/result.js';

/** Returns a successful answer. Otherwise, throws an error whose message can be shown on the order's card. */
export function orThrow<T extends object>(answer: Result<T>, defaultError: string): { ok: true } & T {
  if (!answer.ok) throw new PlainError(answer.error || defaultError);
  return answer;
}
