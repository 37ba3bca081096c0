import type { Failure } from '../core/result.js';

/** A call's answer; where the call itself breaks down, a refusal with these words for the owner. */
export function attempt<T>(
  call: Promise<T>,
  error = 'Something went wrong. Try again.',
): Promise<T | Failure> {
  return call.catch((): Failure => ({ ok: false, error }));
}
