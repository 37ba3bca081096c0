/** What the page knows of sync. */
export interface SyncState {
  on: boolean;
  /** This computer's id. Each schedule has the id of the computer that runs it. */
  host: string;
  /** When the last pass ended, in milliseconds; 0: never. */
  last: number;
  /** `code`: on, but without a sync code. `busy`: files are on their way. */
  state: 'off' | 'code' | 'busy' | 'ok' | 'trouble';
  /** Why syncing fails, as a sentence for the owner. Empty while it works. */
  trouble: string;
  /**
   * The trouble has lasted for minutes, or won't pass by itself. The owner should know, because the computers
   * begin to differ.
   */
  stuck: boolean;
  /**
   * Something on the server can't be read. A computer that still has it sends it again. If none does, the owner
   * can start over.
   */
  damaged: boolean;
  /** Changes to the office wait until the page can load them. */
  load: boolean;
  /** Files that are still to be sent or fetched. */
  left: number;
  tooBig: number;
  /**
   * What was changed on two computers at once since Pelmora started, newest first. `file` is the latest file with the
   * versions that were replaced.
   */
  gaveWay: { file: string; about: string[] } | null;
  /**
   * Many records were removed at once on another computer (`there`) or on this one (`here`), and the owner has
   * to confirm that.
   */
  question: { side: 'there' | 'here'; kinds: Record<string, number> } | null;
}
