/** What the page knows of sync. */
export interface SyncState {
  on: boolean;
  /** This computer's id, as schedules name it. */
  host: string;
  /** When the last exchange ended; 0: never. */
  last: number;
  /** `code`: on, but without a sync code. `busy`: files are on their way. */
  state: 'off' | 'code' | 'busy' | 'ok' | 'trouble';
  /** Why it doesn't go on: one sentence for the owner. */
  trouble: string;
  /** It lasts: what the computers hold begins to differ. */
  stuck: boolean;
  /** The server's copy can't be read. Should no computer be able to mend it, the owner may start over. */
  damaged: boolean;
  /** Changes to the office wait until the page can load them. */
  load: boolean;
  /** Files still to come or to go, and files too big to sync. */
  left: number;
  tooBig: number;
  /** What was changed on two computers at once since the start, the newest first, and the last file with what gave way. */
  gaveWay: { file: string; about: string[] } | null;
  /** Much was removed at once, on another computer (`there`) or on this one. */
  question: { side: 'there' | 'here'; kinds: Record<string, number> } | null;
}
