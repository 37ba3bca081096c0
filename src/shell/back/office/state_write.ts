import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { replaceFile } from '../../../base/back/whole_file.js';
import { isRecord } from '../../../base/core/result.js';

/** One save up to its last step: the caller renames `part` over the office file. */
export interface StateWrite {
  /** The office's text, in pieces: a large one put together would hold up the back end. */
  text: readonly string[];
  part: string;
  /** First keep a copy of the office that is about to be replaced. */
  backup: { from: string; to: string } | null;
}

/** Checks and writes the office's text. Answers whether the backup was refreshed; throws when nothing was written. */
export function writeState({ text: pieces, part, backup }: StateWrite): boolean {
  const text = pieces.join('');
  if (!isRecord(JSON.parse(text))) throw new Error('bad state');
  const refreshed = backup !== null && refreshBackup(backup.from, backup.to);
  try {
    writeFileSync(part, text, { flush: true });
  } catch (error) {
    // Half an office would keep a full disk full.
    rmSync(part, { force: true });
    throw error;
  }
  return refreshed;
}

/** A backup that can't be refreshed never stops a save, and a damaged office never replaces a good backup. */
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
