import { PlainError } from '../../base/core/plain_error.js';

/** What happened, beside the sentence for the owner: callers look at these, never at the words. */
export interface Flags {
  notPinned?: true;
  noSpace?: true;
  offline?: true;
  fatal?: true;
  damaged?: true;
  /** It may lie with the photo or with the page's start, so it says nothing of the model yet. */
  blameless?: true;
  /** The photo has no product in it. */
  empty?: true;
  /** The tool can't run in this version at all. */
  notAvailable?: true;
  /** The owner has to agree to the one-time download first. */
  needsDownload?: { mb: number };
}

export function plainError(message: string, flags: Flags = {}): PlainError & Flags {
  return Object.assign(new PlainError(message), flags);
}
