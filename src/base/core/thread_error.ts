import { PlainError } from './plain_error.js';
import { fields } from './read.js';

/** An error on its way between two threads, where only its message would arrive. */
export interface ThreadError {
  message: string;
  /** It was written for the owner. */
  plain: boolean;
  /** The system's word, such as ENOSPC. */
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
