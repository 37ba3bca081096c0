import { randomBytes } from 'node:crypto';
import {
  constants,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { copyFile, mkdir, rename, rm } from 'node:fs/promises';
import { dirname, extname, join } from 'node:path';
import { DELAYS, whileHeld } from '../../base/back/copy_out.js';
import type { Log } from '../../base/back/context.js';
import { inDir } from '../../base/back/in_dir.js';
import { ownTemp } from '../../base/back/work_folder.js';
import { plainLetters } from '../../base/core/plain_letters.js';
import { isRecord } from '../../base/core/result.js';
import { renamed } from '../../base/core/task_name.js';

const DAY = 86_400_000;
export const PRINTABLE = /\.(?:3mf|stl|obj)$/i;
/** Windows keeps these names for devices, whatever follows the first point. */
const DEVICE = /^(?:con|prn|aux|nul|com\d|lpt\d)$/i;
const isDevice = (name: string) => DEVICE.test(name.split('.')[0]!.trim());

const SLICER_DIR = ownTemp('pelmora-slicer');

/** The path of a new print file for a slicer, in a folder of its own. */
export function slicerFile(title: string, ext: string): string {
  mkdirSync(SLICER_DIR, { recursive: true, mode: 0o700 });
  sweep();
  const folder = join(SLICER_DIR, randomBytes(4).toString('hex'));
  mkdirSync(folder);
  return join(folder, `${fileSlug(title)}.${ext}`);
}

/** A title as a file name that every slicer and printer takes. It never begins like an option of a command line. */
export function fileSlug(title: string, longest = 48): string {
  const words = plainLetters(title)
    .replace(/[^a-zA-Z0-9 _-]+/g, ' ')
    .trim();
  const slug = words.replace(/\s+/g, '-').replace(/^-+/, '').slice(0, longest) || 'model';
  return isDevice(slug) ? `${slug}-model` : slug;
}

/** Written once a print file is finished: what is newer in its folder, the owner has saved there. */
const MADE = '.made';
export const markMade = (file: string): void => writeFileSync(join(dirname(file), MADE), '');

/** What slicers call the owner's project. Those for resin keep supports in it that were set one by one. */
const PROJECT = /\.(?:3mf|lys|chitubox)$/i;

/** Slicers propose to save the owner's project where their print file lies, and under its name. */
function hasProject(dir: string): boolean {
  const savedAt = (name: string) => statSync(join(dir, name)).mtimeMs;
  return (
    existsSync(join(dir, MADE)) &&
    readdirSync(dir).some((name) => PROJECT.test(name) && savedAt(name) > savedAt(MADE))
  );
}

/** A slicer may still have a file open: the newest stay for a week, the others for a day. */
function sweep(): void {
  const entries = readdirSync(SLICER_DIR).flatMap((name) => {
    const path = join(SLICER_DIR, name);
    try {
      return [{ path, age: Date.now() - statSync(path).mtimeMs }];
    } catch {
      return [];
    }
  });
  for (const [i, { path, age }] of entries.toSorted((a, b) => a.age - b.age).entries())
    if (age > 7 * DAY || (i >= 20 && age > DAY) || i >= 200)
      try {
        if (!hasProject(path)) rmSync(path, { recursive: true, force: true });
      } catch {
        // In use: another time.
      }
}

export const inSlicerDir = (path: unknown): string | null => inDir(SLICER_DIR, path);

export function cleanName(title: string): string {
  const name = title
    .replace(/[\0-\x1f<>:"/\\|?*]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/[. ]+$/, '')
    // Macs and Linux hide what begins with a point.
    .replace(/^\./, '_.')
    .slice(0, 80)
    .trim();
  return !name || isDevice(name) ? 'print file' : name;
}

/**
 * Keeps a copy where the owner finds it. No file of theirs is written over. `shared`: the owner's other computers get it,
 * and may keep another of the same title before they hear of this one.
 */
export async function keepPrintFile(
  file: string,
  folder: string,
  title: string,
  { shared = false, delays = DELAYS, log }: { shared?: boolean; delays?: readonly number[]; log?: Log } = {},
): Promise<{ ok: true; file: string } | { ok: false; error: string }> {
  try {
    if (!PRINTABLE.test(file) || !statSync(file).isFile()) throw new Error('not a print file');
    await whileHeld(() => mkdir(folder, { recursive: true }), delays);
    if (!lstatSync(folder).isDirectory()) throw new Error('not a folder');
    const name = cleanName(title);
    const kept = freeName(folder, shared ? renamed(name) : name, extname(file).toLowerCase());
    const part = `${kept}.part`;
    try {
      await whileHeld(() => copyFile(file, part, constants.COPYFILE_EXCL), delays);
      if (existsSync(kept)) throw Object.assign(new Error('name taken'), { code: 'EEXIST' });
      await whileHeld(() => rename(part, kept), delays);
    } catch (error) {
      // One that lay there before is somebody else's.
      const theirs = isRecord(error) && error.code === 'EEXIST' && error.syscall === 'copyfile';
      if (!theirs) await rm(part, { force: true }).catch(() => {});
      throw error;
    }
    return { ok: true, file: kept };
  } catch (error) {
    log?.('print file', error);
    const why = isRecord(error) ? (error.code ?? error.message) : error;
    return { ok: false, error: String(why) };
  }
}

function freeName(folder: string, name: string, ext: string): string {
  for (let n = 1; n < 500; n++) {
    const path = join(folder, `${name}${n > 1 ? ` (${n})` : ''}${ext}`);
    if (!existsSync(path)) return path;
  }
  throw new Error('too many files');
}
