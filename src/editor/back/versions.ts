import { constants, existsSync, readdirSync } from 'node:fs';
import { copyFile, link, rename, rm } from 'node:fs/promises';
import { whileHeld } from '../../base/back/copy_out.js';
import { realPath } from '../../base/back/in_dir.js';
import { sweep, sweepWorkFolders } from '../../base/back/work_folder.js';
import { isRecord } from '../../base/core/result.js';

const HOUR = 3_600_000;
const TEMPORARY = /^~plm-saving-[0-9a-f]{8}-v\d+(?:\.mini)?\.(?:blend|glb|stl)$/;
/** Names of editors' work folders begin like this. Twelve random digits follow. */
export const EDITOR_WORK = 'pelmora-edit-';
const VERSION = /^model(?:_v(\d+))?\.blend$/i;

/** The version numbers that running saves use, by folder. Two editors may have models from the same folder open. */
const claimed = new Map<string, Set<number>>();

/** Returns the number of a model's next version. Skips numbers that files of a deleted version still have. */
export function nextVersion(dir: string): number {
  const names = readdirSync(dir);
  const taken = claimed.get(realPath(dir)) ?? new Set();
  const saved = names.map((name) => VERSION.exec(name)).filter((found) => found !== null);
  let next = Math.max(1, ...saved.map(([, n]) => Number(n ?? 1)), ...taken) + 1;
  const isUsed = () => names.some((name) => new RegExp(`^(?:model|preview)_v${next}[._]`, 'i').test(name));
  while (isUsed()) next++;
  return next;
}

/** Reserves the next version's number for one save, until it calls `release`. */
export function claimVersion(dir: string): { n: number; release: () => void } {
  const n = nextVersion(dir);
  const key = realPath(dir);
  const taken = claimed.get(key) ?? new Set();
  claimed.set(key, taken.add(n));
  return {
    n,
    release() {
      taken.delete(n);
      if (taken.size === 0) claimed.delete(key);
    },
  };
}

/**
 * Moves a finished file into place, so that it is there completely or not at all. Returns false if that name is
 * taken. Retries for a moment, because an antivirus may be reading the new file.
 */
export async function moveIn(from: string, to: string, waits?: readonly number[]): Promise<boolean> {
  const linked = await linkTo(from, to);
  if (linked === 'taken') return false;
  if (linked === 'no') {
    // The file can't be linked. It may be on another drive, the drive may not support links, or another program has
    // the file open.
    const part = `${to}.~part`;
    try {
      await whileHeld(() => copyFile(from, part, constants.COPYFILE_FICLONE), waits);
      const moved = await whileHeld(async () => !existsSync(to) && (await rename(part, to), true), waits);
      if (!moved) return false;
    } finally {
      await rm(part, { force: true }).catch(() => {});
    }
  }
  // If the temporary file can't be removed now, it is removed later, with the work folder.
  await rm(from, { force: true }).catch(() => {});
  return true;
}

/** Creates a link instead of renaming, because a rename could overwrite a file. */
async function linkTo(from: string, to: string): Promise<'yes' | 'taken' | 'no'> {
  try {
    await link(from, to);
    return 'yes';
  } catch (error) {
    return isRecord(error) && error.code === 'EEXIST' ? 'taken' : 'no';
  }
}

/** Removes half-saved versions that a crash left in a model folder. */
export async function sweepSaving(dir: string, age = HOUR): Promise<void> {
  await sweep(dir, TEMPORARY, age);
}

/** Removes the work folders that crashed editors have left. */
export const sweepStale = () => sweepWorkFolders(EDITOR_WORK);
