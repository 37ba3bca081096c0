import {
  closeSync,
  copyFileSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { isRecord } from '../core/result.js';
import { realPath } from './in_dir.js';

/** What a look at a file gave. `blocked`: it is there, but cannot be opened now. */
type Opened = { state: 'read'; text: string } | { state: 'missing' } | { state: 'blocked'; error: unknown };

export type Pause = (ms: number) => void;

/** Stops the whole back end: only for the moments in which an antivirus or a sync client holds a small file. */
export const pause: Pause = (ms) => {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms);
};

/** Long enough for an antivirus to let go, too short for a person to notice. */
export const SHORT_WAITS = [20, 60, 120];

/**
 * Reads a text file, without the mark that some editors put before it; one that cannot be opened is tried again after
 * each of the waits.
 */
export function openText(path: string, waits: readonly number[], wait: Pause = pause): Opened {
  for (let i = 0; ; i++) {
    try {
      return { state: 'read', text: readFileSync(path, 'utf8').replace(/^\ufeff/, '') };
    } catch (error) {
      if (isRecord(error) && error.code === 'ENOENT') return { state: 'missing' };
      const ms = waits[i];
      if (ms === undefined) return { state: 'blocked', error };
      wait(ms);
    }
  }
}

/** Replaces a file so that a crash leaves the old one or the new one, never a mix. */
export function replaceFile(
  path: string,
  content: string | Uint8Array | readonly Uint8Array[],
  part = partName(path),
): void {
  mkdirSync(dirname(path), { recursive: true });
  try {
    writeFlushed(part, content);
    moveOver(part, path);
  } catch (error) {
    rmSync(part, { force: true });
    throw error;
  }
}

/** A big content comes in pieces, because putting them together first takes longer than writing them. */
function writeFlushed(path: string, content: string | Uint8Array | readonly Uint8Array[]): void {
  const file = openSync(path, 'w');
  try {
    for (const piece of Array.isArray(content) ? (content as Uint8Array[]) : [content as string])
      writeFileSync(file, piece);
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
}

/** Saves where the owner said. What stood there stays when the disk is full. */
export function saveChosen(path: string, content: string | Uint8Array): void {
  try {
    replaceFile(realPath(path), content);
  } catch (error) {
    // A file may be the owner's to change in a folder that takes no new ones.
    if (!isRecord(error) || !['EACCES', 'EPERM'].includes(String(error.code))) throw error;
    writeFileSync(path, content);
  }
}

/** Puts a finished file in another's place, after a short wait where another program holds that one. */
export function moveOver(from: string, to: string, wait: Pause = pause): void {
  for (let i = 0; ; i++) {
    try {
      return renameSync(from, to);
    } catch (error) {
      const held = isRecord(error) && ['EBUSY', 'EPERM', 'EACCES'].includes(String(error.code));
      const ms = SHORT_WAITS[i];
      if (!held || ms === undefined) throw error;
      wait(ms);
    }
  }
}

export function partName(path: string): string {
  return `${path}.${process.pid}.tmp`;
}

/** Removes what a power cut left of saves. Only at the start, while nobody saves into the folder. */
export function removeCutOff(dir: string): void {
  try {
    for (const name of readdirSync(dir))
      if (/\.json\..*\.tmp$/.test(name)) rmSync(join(dir, name), { force: true });
  } catch {
    // No folder yet, or a file that is held: the next start tries again.
  }
}

/** Keeps the owner's bytes under a name of their own: `prefs.json` becomes `prefs.damaged-<ms>.json`. */
export function setAside(path: string, why: 'damaged' | 'newer', now: number): void {
  copyFileSync(path, path.replace(/(\.\w+)?$/, `.${why}-${now}$1`));
}
