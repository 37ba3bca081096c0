import { constants, existsSync, readdirSync } from 'node:fs';
import { copyFile, link, rename, rm } from 'node:fs/promises';
import { whileHeld } from '../../base/back/copy_out.js';
import { realPath } from '../../base/back/in_dir.js';
import { sweep, sweepWorkFolders } from '../../base/back/work_folder.js';
import { isRecord } from '../../base/core/result.js';

const HOUR = 3_600_000;
const TEMPORARY = /^~plm-saving-[0-9a-f]{8}-v\d+(?:\.mini)?\.(?:blend|glb|stl)$/;
/** Work folders of editors are called so, and 12 more digits. */
export const EDITOR_WORK = 'pelmora-edit-';
const VERSION = /^model(?:_v(\d+))?\.blend$/i;

/** The versions that saves under way have chosen, by folder: two editors may show models of one folder. */
const claimed = new Map<string, Set<number>>();

/** The number of a model's next version. A file left over from a version that was deleted is not written over. */
export function nextVersion(dir: string): number {
  const names = readdirSync(dir);
  const taken = claimed.get(realPath(dir)) ?? new Set();
  const saved = names.map((name) => VERSION.exec(name)).filter((found) => found !== null);
  let next = Math.max(1, ...saved.map(([, n]) => Number(n ?? 1)), ...taken) + 1;
  const isLeft = () => names.some((name) => new RegExp(`^(?:model|preview)_v${next}[._]`, 'i').test(name));
  while (isLeft()) next++;
  return next;
}

/** Keeps the next version's number for one save until `release`. */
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
 * Puts a finished file in its place, whole or not at all. False when something has that name already. An antivirus that
 * reads a new file lets it go after a moment.
 */
export async function moveIn(from: string, to: string, waits?: readonly number[]): Promise<boolean> {
  const linked = await linkTo(from, to);
  if (linked === 'taken') return false;
  if (linked === 'no') {
    // Another drive, one that knows no links, or somebody holds the file.
    const part = `${to}.~part`;
    try {
      await whileHeld(() => copyFile(from, part, constants.COPYFILE_FICLONE), waits);
      const moved = await whileHeld(async () => !existsSync(to) && (await rename(part, to), true), waits);
      if (!moved) return false;
    } finally {
      await rm(part, { force: true }).catch(() => {});
    }
  }
  // It is in place: a leftover in the work folder goes with that folder.
  await rm(from, { force: true }).catch(() => {});
  return true;
}

/** A link, unlike a rename, never takes another file's place. */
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

/** Removes the work folders of editors that a crash ended. */
export const sweepStale = () => sweepWorkFolders(EDITOR_WORK);
