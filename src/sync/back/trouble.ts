import { PlainError } from '../../base/core/plain_error.js';

/** Why a pass failed. The message is for the owner. */
export class Trouble extends PlainError {
  constructor(
    readonly why: 'offline' | 'refused' | 'full' | 'busy' | 'behind' | 'missing' | 'damaged' | 'newer',
    /** The hash of the blob that is missing or damaged on the server. */
    readonly blob?: string,
  ) {
    super(WORDS[why]);
  }

  /** Whether the owner has to do something, because the trouble won't pass by itself. */
  get asksOwner(): boolean {
    return ['refused', 'full', 'newer'].includes(this.why);
  }
}

const WORDS = {
  offline: "Couldn't reach the sync server. Pelmora tries again by itself.",
  refused: 'The sync server refused the request. Update Pelmora, then try again.',
  full: 'The space for your synced office is full. Remove large files you no longer need from Documents, Pelmora.',
  busy: 'The sync server is busy. Pelmora tries again by itself.',
  behind: 'Your other computer is syncing too. Pelmora tries again by itself.',
  missing: 'Something your other computer sent has not arrived yet. Pelmora tries again by itself.',
  damaged: "Something on the sync server couldn't be read. Pelmora tries again by itself.",
  newer: 'Your other computer has a newer Pelmora. Update Pelmora here to sync.',
} as const;
