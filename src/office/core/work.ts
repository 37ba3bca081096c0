import type { InboxItem } from './state.js';

/** Work that would be lost if the page closed. Register it with `atWork`. */
export interface Work {
  /** The id that was passed to `mayBill` for this work, so that its cost can be found. */
  id: string;
  /** An agent's id, or the name of the feature. */
  by: string;
  /** The feature's icon, as safe HTML. */
  sign?: string;
  /** What "Working now" shows, such as "Making". */
  state: string;
  task: () => string;
  show?: () => unknown;
  stop?: () => void;
  stopping?: () => boolean;
  /** If the page closes before the work is done, the next start puts this item into the Inbox. */
  lost?: InboxItem;
}
