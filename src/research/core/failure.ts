import { PlainError } from '../../base/core/plain_error.js';

/** Why a lookup failed. */
export type ResearchKind =
  | 'off'
  | 'day'
  | 'budget'
  | 'empty'
  | 'key'
  | 'credit'
  | 'busy'
  | 'server'
  | 'http'
  | 'big'
  | 'bad'
  | 'failed'
  | 'stopped'
  | 'timeout'
  | 'offline';

/** A failed lookup. Its message is the owner's sentence. */
export class ResearchError extends PlainError {
  /** The service had the whole question: it may have answered, and bills it then. */
  unanswered = false;

  constructor(
    readonly kind: ResearchKind,
    message: string,
    readonly status?: number,
    /** US dollars that it cost all the same. */
    readonly cost = 0,
  ) {
    super(message);
  }
}
