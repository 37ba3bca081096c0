import { constants, existsSync, readdirSync } from 'node:fs';
import { copyFile, link, rename, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { realPath } from '../../base/back/in_dir.js';
import { sweep } from '../../base/back/work_folder.js';
import { isRecord } from '../../base/core/result.js';

const HOUR = 3_600_000;
const TEMPORARY = /^~plm-saving-[0-9a-f]{8}-v\d+(?:\.mini)?\.(?:blend|glb|stl)$/;
const WORK_FOLDER = /^pelmora-edit-[0-9a-f]{12}$/;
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

/** Puts a finished file in its place, whole or not at all. False when something has that name already. */
export async function moveIn(from: string, to: string): Promise<boolean> {
  const linked = await linkTo(from, to);
  if (linked === 'taken') return false;
  if (linked === 'no') {
    // Another drive, or one that knows no links.
    const part = `${to}.~part`;
    try {
      await copyFile(from, part, constants.COPYFILE_FICLONE);
      if (existsSync(to)) return false;
      await rename(part, to);
    } finally {
      await rm(part, { force: true });
    }
  }
  await rm(from, { force: true });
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

/** Removes the work folders of editors that a crash or a power cut ended. */
export async function sweepStale(age = 12 * HOUR): Promise<void> {
  await sweep(tmpdir(), WORK_FOLDER, age);
}
