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
/** Windows reserves these names for devices, with any extension: "con.3mf" is one, too. */
const DEVICE = /^(?:con|prn|aux|nul|com\d|lpt\d)$/i;
const isDevice = (name: string) => DEVICE.test(name.split('.')[0]!.trim());

const SLICER_DIR = ownTemp('pelmora-slicer');

/** Returns the path of a new print file, in a new folder of its own. Removes old print files first. */
export function slicerFile(title: string, ext: string): string {
  mkdirSync(SLICER_DIR, { recursive: true, mode: 0o700 });
  removeOld();
  const folder = join(SLICER_DIR, randomBytes(4).toString('hex'));
  mkdirSync(folder);
  return join(folder, `${fileSlug(title)}.${ext}`);
}

/**
 * Turns a title into a file name that every slicer and printer accepts. It never begins with a hyphen, which a
 * program would take for a command-line option.
 */
export function fileSlug(title: string, longest = 48): string {
  const words = plainLetters(title)
    .replace(/[^a-zA-Z0-9 _-]+/g, ' ')
    .trim();
  const slug = words.replace(/\s+/g, '-').replace(/^-+/, '').slice(0, longest) || 'model';
  return isDevice(slug) ? `${slug}-model` : slug;
}

/**
 * An empty file that is written when a print file is finished. Newer files in the same folder were saved by the
 * owner.
 */
const FINISHED = '.made';
export const markFinished = (file: string): void => writeFileSync(join(dirname(file), FINISHED), '');

/** Project files of slicers. They hold the owner's work, such as supports placed by hand. */
const PROJECT = /\.(?:3mf|lys|chitubox)$/i;

/**
 * Whether the owner has saved a project of a slicer in this folder, which must not be deleted. Slicers suggest saving
 * it beside the print file.
 */
function hasProject(dir: string): boolean {
  const savedAt = (name: string) => statSync(join(dir, name)).mtimeMs;
  return (
    existsSync(join(dir, FINISHED)) &&
    readdirSync(dir).some((name) => PROJECT.test(name) && savedAt(name) > savedAt(FINISHED))
  );
}

/**
 * Removes old print files. A slicer may still have one open, so the newest 20 are kept for a week and the others for
 * a day.
 */
function removeOld(): void {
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
        // Another program has a file open. The folder is removed another time.
      }
}

export const inSlicerDir = (path: unknown): string | null => inDir(SLICER_DIR, path);

export function cleanName(title: string): string {
  const name = title
    .replace(/[\0-\x1f<>:"/\\|?*]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/[. ]+$/, '')
    // Macs and Linux hide files whose names begin with a dot.
    .replace(/^\./, '_.')
    .slice(0, 80)
    .trim();
  return !name || isDevice(name) ? 'print file' : name;
}

/**
 * Saves a copy of a print file where the owner finds it, and never overwrites a file. `shared` means that the folder
 * syncs with the owner's other computers. The name then gets a random ending, because another computer may save a
 * file with the same title before it hears of this one.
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
    const target = freeName(folder, shared ? renamed(name) : name, extname(file).toLowerCase());
    const part = `${target}.part`;
    try {
      await whileHeld(() => copyFile(file, part, constants.COPYFILE_EXCL), delays);
      if (existsSync(target)) throw Object.assign(new Error('name taken'), { code: 'EEXIST' });
      await whileHeld(() => rename(part, target), delays);
    } catch (error) {
      // A .part file that was there before isn't ours to delete.
      const wasThere = isRecord(error) && error.code === 'EEXIST' && error.syscall === 'copyfile';
      if (!wasThere) await rm(part, { force: true }).catch(() => {});
      throw error;
    }
    return { ok: true, file: target };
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
