import type { Failure } from '../core/result.js';

/** A call's answer; where the call itself breaks down, a refusal with these words for the owner. */
export function attempt<T>(
  call: Promise<T>,
  error = 'Something went wrong. Try again.',
): Promise<T | Failure> {
  return call.catch((): Failure => ({ ok: false, error }));
}

/** What the owner reads for an error: its own words if they were written for them, else `sorry`, and it is reported. */
export function plainly(error: unknown, sorry = 'Something went wrong. Try again.'): string {
  if (error instanceof Error && 'plain' in error) return error.message || sorry;
  reportError(error);
  return sorry;
}
