import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Parts } from '../../base/back/replace_together.js';
import { fields } from '../../base/core/read.js';
import type { Store } from '../core/records.js';

const markName = (store: Store) => `sync/reopened-${store}`;
const mark = (data: string, store: Store) => join(data, markName(store));

/**
 * `older`: the file went back to an older copy, so newer changes from other computers win over it. `restored`: the
 * owner chose this copy, so it wins. In both cases, what the copy lacks wasn't removed.
 */
type Reopened = 'older' | 'restored';

/**
 * Tells sync that a damaged file was replaced by its backup, or by an empty one. Call this before the file is saved
 * again. Otherwise sync takes what the backup lacks for removed, and removes it on the owner's other computers.
 *
 * `opened` is the backup's content. Whatever differs from it later counts as the owner's change. Returns whether this
 * computer syncs.
 */
export function reopened(data: string, store: Store, how: Reopened = 'older', opened?: unknown): boolean {
  if (!existsSync(join(data, 'sync'))) return false;
  try {
    writeFileSync(mark(data, store), JSON.stringify({ how, opened }));
    return true;
  } catch {
    // If this mark can't be written, the file itself can't be either.
    return false;
  }
}

/**
 * Like `reopened`, but returns the message as a file for `replaceTogether`. So it's written in one step with the data
 * files that it's about. Empty if this computer doesn't sync.
 */
export function reopenedPart(data: string, store: Store, how: Reopened, opened: unknown): Parts {
  return existsSync(join(data, 'sync')) ? { [markName(store)]: JSON.stringify({ how, opened }) } : {};
}

export function wasReopened(data: string, store: Store): { how: Reopened; opened?: unknown } | null {
  let text: string;
  try {
    text = readFileSync(mark(data, store), 'utf8');
  } catch {
    return null;
  }
  try {
    const { how, opened } = fields(JSON.parse(text));
    return { how: how === 'restored' ? how : 'older', opened };
  } catch {
    // The mark is incomplete, but it still shows that the file was replaced.
    return { how: 'older' };
  }
}

export function reopenedSeen(data: string, store: Store): void {
  rmSync(mark(data, store), { force: true });
}
