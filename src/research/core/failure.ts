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

/** A failed lookup. Its message can be shown to the owner. */
export class ResearchError extends PlainError {
  /** The service received the whole question, but its answer never arrived. The lookup may be billed. */
  unanswered = false;

  constructor(
    readonly kind: ResearchKind,
    message: string,
    readonly status?: number,
    /** US dollars that the lookup cost although it failed. */
    readonly cost = 0,
  ) {
    super(message);
  }
}
