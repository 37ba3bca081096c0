import { randomBytes } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { readdir, readFile, rm, stat } from 'node:fs/promises';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';
import { isRunning } from './is_running.js';
import { PLAT } from './platform.js';

/** In a work folder: the number of the process that works there. Without it another Pelmora may take the folder away. */
export const OWNER = 'owner';
const LEFT_AFTER = 12 * 3_600_000;

/** A temporary folder that is always found again. Linux has one place for all its users' folders, which nobody shares. */
export const ownTemp = (name: string): string =>
  join(tmpdir(), PLAT === 'linux' ? `${name}-${userInfo().uid}` : name);

/** The path of a work folder that isn't there yet; `name` begins its name, such as "plm-motion-". */
export function workPath(name: string, dir = tmpdir()): string {
  return join(dir, name + randomBytes(6).toString('hex'));
}

/** A new folder for one job's files in progress. */
export const workFolder = (name: string): string => ownFolder(workPath(name));

/** Makes a work folder. */
export function ownFolder(path: string): string {
  mkdirSync(path, { recursive: true, mode: 0o700 });
  writeFileSync(join(path, OWNER), String(process.pid));
  return path;
}

/** Also a single file. An engine that was stopped may hold its files a moment longer. */
export async function dropWorkFolder(path: string): Promise<void> {
  await rm(path, { recursive: true, force: true, maxRetries: 8, retryDelay: 500 }).catch(() => {});
}

/**
 * Removes the work folders of a Pelmora that ended during a job. Another running one keeps its own, however old they
 * seem: its clock may be another. Only a folder that doesn't say whose it is goes by its age.
 */
export async function sweepWorkFolders(name: string, dir = tmpdir()): Promise<void> {
  const mine = new RegExp(`^${name}[\\da-f]{12}$`);
  for (const path of await named(dir, mine)) {
    const owner = Number(await readFile(join(path, OWNER), 'utf8').catch(() => ''));
    if (owner ? !isRunning(owner) : await isOld(path, LEFT_AFTER)) await drop(path);
  }
}

/** Removes what bears such a name and is older than this many milliseconds. Never fails. */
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

/** Somebody may still hold it: the next start tries again. */
async function drop(path: string): Promise<void> {
  await rm(path, { recursive: true, force: true }).catch(() => {});
}
