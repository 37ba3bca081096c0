import { PlainError } from '../../base/core/plain_error.js';

/** What went wrong, for the code that handles the error. The error's message is only for the owner. */
export interface Flags {
  notPinned?: true;
  noSpace?: true;
  offline?: true;
  fatal?: true;
  damaged?: true;
  /** The model may not be to blame: the photo may be unsuitable, or the hidden page didn't start. */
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
