import { PlainError } from './plain_error.js';
import { fields } from './read.js';

/**
 * An error in a form that can be sent between two threads. An Error itself would lose its class and its code on the
 * way.
 */
export interface ThreadError {
  message: string;
  /** Whether it is a `PlainError`, whose message can be shown to the owner. */
  plain: boolean;
  /** The system's error code, such as ENOSPC. */
  code?: string;
}

export function packError(error: unknown): ThreadError {
  const { code } = fields(error);
  return {
    message: error instanceof Error ? error.message : String(error),
    plain: error instanceof PlainError,
    ...(typeof code === 'string' && { code }),
  };
}

export function unpackError({ message, plain, code }: ThreadError): Error {
  return Object.assign(plain ? new PlainError(message) : new Error(message), code && { code });
}
