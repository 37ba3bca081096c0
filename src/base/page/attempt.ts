import type { Failure } from '../core/result.js';

/** Returns a call's result. If the call itself fails, returns a failure with this message for the owner. */
export function attempt<T>(
  call: Promise<T>,
  error = 'Something went wrong. Try again.',
): Promise<T | Failure> {
  return call.catch((): Failure => ({ ok: false, error }));
}

/**
 * Returns the message that the owner sees for an error: the error's own if it was written for them. Otherwise returns
 * `sorry` and reports the error.
 */
export function plainly(error: unknown, sorry = 'Something went wrong. Try again.'): string {
  if (error instanceof Error && 'plain' in error) return error.message || sorry;
  reportError(error);
  return sorry;
}
