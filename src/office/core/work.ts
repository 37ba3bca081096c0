import type { InboxItem } from './state.js';

/** Work that would end with this page. Whoever begins some enters it with `atWork`. */
export interface Work {
  /** The job's id, by which a bill for it is known. */
  id: string;
  /** An agent's id, or the name of the feature. */
  by: string;
  /** Safe markup of the feature's sign. */
  sign?: string;
  /** For Working now: "Making". */
  state: string;
  task: () => string;
  show?: () => unknown;
  stop?: () => void;
  stopping?: () => boolean;
  /** What the next start puts into the Inbox, should the page end first. */
  lost?: InboxItem;
}
