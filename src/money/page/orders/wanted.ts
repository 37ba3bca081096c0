import { PlainError } from '../../../base/core/plain_error.js';
import type { Result } from '../../../base/core/result.js';

/** The answer, or its sentence thrown for the order's card. */
export function wanted<T extends object>(answer: Result<T>, sorry: string): { ok: true } & T {
  if (!answer.ok) throw new PlainError(answer.error || sorry);
  return answer;
}
