import { existsSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Store } from '../core/records.js';

const mark = (data: string, store: Store) => join(data, 'sync', `reopened-${store}`);

/**
 * A damaged file was opened from its backup, or begun anew. Tell it before the file is written again: otherwise sync
 * takes what the backup lacks for removed, and removes it on the owner's other computers.
 */
export function reopened(data: string, store: Store): void {
  if (!existsSync(join(data, 'sync'))) return;
  try {
    writeFileSync(mark(data, store), '');
  } catch {
    // Then the file can't be written either.
  }
}

export const wasReopened = (data: string, store: Store): boolean => existsSync(mark(data, store));

export function reopenedSeen(data: string, store: Store): void {
  rmSync(mark(data, store), { force: true });
}
