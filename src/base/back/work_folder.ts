import { randomBytes } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { readdir, readFile, rm, stat } from 'node:fs/promises';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';
import { isRunning } from './is_running.js';
import { PLAT } from './platform.js';

/**
 * This file in a work folder holds the id of the process that uses the folder. Without it, another Pelmora may delete
 * the folder.
 */
export const OWNER = 'owner';
const LEFT_AFTER = 12 * 3_600_000;

/**
 * The path of a temporary folder that stays the same at every start. On Linux all users share one place for temporary
 * folders, so the path contains the user's id.
 */
export const ownTemp = (name: string): string =>
  join(tmpdir(), PLAT === 'linux' ? `${name}-${userInfo().uid}` : name);

/**
 * Returns a path for a new work folder without creating it. `name` is how the folder's name begins, such as
 * "plm-motion-".
 */
export function workPath(name: string, dir = tmpdir()): string {
  return join(dir, name + randomBytes(6).toString('hex'));
}

/** Creates a temporary folder for the files of one job. */
export const workFolder = (name: string): string => ownFolder(workPath(name));

export function ownFolder(path: string): string {
  mkdirSync(path, { recursive: true, mode: 0o700 });
  writeFileSync(join(path, OWNER), String(process.pid));
  return path;
}

/**
 * Deletes a work folder, or a single file. It retries, because a 3D engine that was stopped may hold its files a moment
 * longer.
 */
export async function dropWorkFolder(path: string): Promise<void> {
  await rm(path, { recursive: true, force: true, maxRetries: 8, retryDelay: 500 }).catch(() => {});
}

/**
 * Deletes the work folders of a Pelmora that ended during a job. A running process keeps its folders, however old they
 * seem, because the clock may have been changed. Only a folder without an owner file is judged by its age.
 */
export async function sweepWorkFolders(name: string, dir = tmpdir()): Promise<void> {
  const mine = new RegExp(`^${name}[\\da-f]{12}$`);
  for (const path of await named(dir, mine)) {
    const owner = Number(await readFile(join(path, OWNER), 'utf8').catch(() => ''));
    if (owner ? !isRunning(owner) : await isOld(path, LEFT_AFTER)) await drop(path);
  }
}

/** Deletes everything in a folder whose name matches and that is older than `age` milliseconds. Never throws. */
export async function sweep(dir: string, mine: RegExp, age: number): Promise<void> {
  for (const path of await named(dir, mine)) if (await isOld(path, age)) await drop(path);
}

async function named(dir: string, mine: RegExp): Promise<string[]> {
  const names = await readdir(dir).catch(() => []);
  return names.filter((name) => mine.test(name)).map((name) => join(dir, name));
}

async function isOld(path: string, age: number): Promise<boolean> {
  const found = await stat(path).catch(() => null);
  return found !== null && Date.now() - found.mtimeMs > age;
}

/** If the file is in use, the next start tries again. */
async function drop(path: string): Promise<void> {
  await rm(path, { recursive: true, force: true }).catch(() => {});
}
