import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { replaceFile } from '../../../base/back/whole_file.js';
import { isRecord } from '../../../base/core/result.js';

/** A save, except for its last step: the caller renames `part` over the office file. */
export interface StateWrite {
  /** The office's text in pieces, because joining a large one would block the back end. */
  text: readonly string[];
  part: string;
  /** Where to copy the current office before it is replaced. Null if no copy is due. */
  backup: { from: string; to: string } | null;
}

/** Checks and writes the office's text. Returns whether the backup was updated. Throws if the text wasn't written. */
export function writeState({ text: pieces, part, backup }: StateWrite): boolean {
  const text = pieces.join('');
  if (!isRecord(JSON.parse(text))) throw new Error('bad state');
  const backupUpdated = backup !== null && refreshBackup(backup.from, backup.to);
  try {
    writeFileSync(part, text, { flush: true });
  } catch (error) {
    // Half an office is of no use, and would keep the disk full.
    rmSync(part, { force: true });
    throw error;
  }
  return backupUpdated;
}

/** Updates the backup. If that fails, the save goes on. A damaged office never replaces a good backup. */
function refreshBackup(from: string, to: string): boolean {
  try {
    if (!existsSync(from)) return false;
    const old = readFileSync(from, 'utf8');
    if (!isRecord(JSON.parse(old))) return false;
    replaceFile(to, old);
    return true;
  } catch {
    return false;
  }
}
