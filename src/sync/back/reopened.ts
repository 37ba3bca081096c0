import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Parts } from '../../base/back/replace_together.js';
import { fields } from '../../base/core/read.js';
import type { Store } from '../core/records.js';

const markName = (store: Store) => `sync/reopened-${store}`;
const mark = (data: string, store: Store) => join(data, markName(store));

/**
 * `older`: what the file holds is older than what sync knows. `restored`: the owner wants it as it is now, and only what
 * it lacks was not removed.
 */
type Reopened = 'older' | 'restored';

/**
 * A damaged file was opened from its backup, or begun anew. Tell it before the file is written again: otherwise sync
 * takes what the backup lacks for removed, and removes it on the owner's other computers. `opened` is the backup's
 * content: what the owner changes from now on is told from it.
 * Answers whether this computer syncs.
 */
export function reopened(data: string, store: Store, how: Reopened = 'older', opened?: unknown): boolean {
  if (!existsSync(join(data, 'sync'))) return false;
  try {
    writeFileSync(mark(data, store), JSON.stringify({ how, opened }));
    return true;
  } catch {
    // Then the file can't be written either.
    return false;
  }
}

/** The same, told by a file that takes its place together with the ones it speaks of; none where nothing is synced. */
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
    // It was cut off; that the file was reopened is sure.
    return { how: 'older' };
  }
}

export function reopenedSeen(data: string, store: Store): void {
  rmSync(mark(data, store), { force: true });
}
