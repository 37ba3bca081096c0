import { join } from 'node:path';
import { BLOCKED } from '../../base/back/data_folder.js';
import { openText, SHORT_WAITS } from '../../base/back/whole_file.js';
import type { DataFile, Origin } from '../../base/core/data_file.js';
import { PlainError } from '../../base/core/plain_error.js';
import { fields } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { reopened } from './reopened.js';

/** What of the owner's would be gone with these files of the data folder, in their words. */
export function heldIn(dir: string, files: readonly DataFile[]): string[] {
  return files.flatMap((file) => file.holds?.(read(dir, file) ?? {}) ?? []).filter(Boolean);
}

/**
 * Every office and shop book that comes from outside passes here on its way to the place of the one in this folder. It
 * comes back as it may be written: with what must stay of the one here. Sync hears of it first, as it would otherwise
 * take what is missing for removed, and remove it on the owner's other computers.
 */
export function takingPlace(dir: string, file: DataFile, next: Fields, origin: Origin): Fields {
  const here = read(dir, file);
  if (!here) throw new PlainError(BLOCKED);
  const merged = file.merged?.(next, here, origin) ?? next;
  if (file.sync) reopened(dir, file.sync, origin === 'backup' ? 'restored' : 'older', merged);
  return merged;
}

/** Null: it is there, but can't be opened now. What is damaged holds nothing. */
function read(dir: string, { name }: DataFile): Fields | null {
  const opened = openText(join(dir, name), SHORT_WAITS);
  if (opened.state === 'blocked') return null;
  try {
    return fields(opened.state === 'read' && JSON.parse(opened.text));
  } catch {
    return {};
  }
}
