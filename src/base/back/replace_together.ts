import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { PlainError } from '../core/plain_error.js';
import { moveOver, pause, replaceFile, type Pause } from './whole_file.js';

/** New file contents by path inside the folder. Null deletes the file. */
export type Parts = Readonly<Record<string, string | null>>;

/**
 * The list of what a replacement changes. As long as this file exists, the replacement is unfinished, and the old files
 * are the valid ones.
 */
const PLAN = 'undo.json';
const FRESH = 'new';
const ASIDE = /^before-[a-z]+-\d+$/;
/** Milliseconds. An antivirus may hold new files for seconds. */
const WAITS = [250, 500, 1000, 1500];

const STUCK_HALFWAY =
  "Another program holds Pelmora's files, so your office could be neither replaced nor put back. Close other programs " +
  'and restart Pelmora now: it then puts everything back as it was.';

interface Plan {
  names: string[];
  /** Files that existed before. */
  had: string[];
  /** Files that the replacement deletes. */
  gone: string[];
}

/**
 * Replaces several files of a folder: all of them or none, even if the disk is full, another program holds a file, or
 * Pelmora is ended halfway. In that last case, the next start undoes the replacement. Copies of the old files stay in
 * the folder `aside`, which is named like "before-restore-1767225600000".
 */
export function replaceTogether(dir: string, parts: Parts, aside: string, wait: Pause = pause): void {
  // An earlier, unfinished replacement has to be undone first. Undoing it later would undo this one, too.
  if (!takeBackCutOff(dir, wait)) throw new PlainError(STUCK_HALFWAY);
  // On Windows, a deleted file blocks its path until other programs have closed it, so it couldn't be put back. That is
  // why files are deleted last.
  const last = (name: string) => Number(parts[name] === null);
  const names = Object.keys(parts).toSorted((a, b) => last(a) - last(b));
  const had = names.filter((name) => existsSync(join(dir, name)));
  const kept = join(dir, aside);
  const fresh = join(kept, FRESH);
  try {
    mkdirSync(fresh, { recursive: true });
    for (const [name, text] of Object.entries(parts)) if (text !== null) replaceFile(join(fresh, name), text);
    for (const name of had) replaceFile(join(kept, name), readFileSync(join(dir, name)));
    const gone = names.filter((name) => parts[name] === null);
    replaceFile(join(kept, PLAN), JSON.stringify({ names, had, gone } satisfies Plan));
  } catch (error) {
    clear(kept);
    throw error;
  }
  try {
    for (const name of names) {
      const place = join(dir, name);
      if (parts[name] === null) rmSync(place, { force: true });
      else {
        mkdirSync(dirname(place), { recursive: true });
        moveOver(join(fresh, name), place, wait);
      }
    }
    rmSync(fresh, { recursive: true, maxRetries: 5 });
    rmSync(join(kept, PLAN));
  } catch (error) {
    if (!tryTakeBack(dir, kept, wait)) throw new PlainError(STUCK_HALFWAY, { cause: error });
    throw error;
  }
}

/**
 * Undoes a replacement that was interrupted. Call it at startup, before anything reads a file of the folder. Returns
 * false if undoing fails; then nothing may use these files.
 */
export function takeBackCutOff(dir: string, wait: Pause = pause): boolean {
  const folders = existsSync(dir) ? readdirSync(dir).filter((name) => ASIDE.test(name)) : [];
  return folders.every((name) => {
    const kept = join(dir, name);
    if (existsSync(join(kept, PLAN))) return tryTakeBack(dir, kept, wait);
    if (existsSync(join(kept, FRESH))) clear(kept);
    return true;
  });
}

function tryTakeBack(dir: string, kept: string, wait: Pause): boolean {
  for (let i = 0; ; i++) {
    try {
      takeBack(dir, kept, wait);
      return true;
    } catch (error) {
      // The list is damaged, so nobody knows what was replaced. The files stay as they are, or Pelmora could never
      // start again.
      if (error instanceof SyntaxError) return true;
      const ms = WAITS[i];
      if (ms === undefined) return false;
      wait(ms);
    }
  }
}

/** May itself be interrupted at any point, and can then be repeated. */
function takeBack(dir: string, kept: string, wait: Pause): void {
  const { names, had, gone } = JSON.parse(readFileSync(join(kept, PLAN), 'utf8')) as Plan;
  for (const name of names) {
    const place = join(dir, name);
    const replaced = gone.includes(name) ? !existsSync(place) : !existsSync(join(kept, FRESH, name));
    if (!replaced) continue;
    if (!had.includes(name)) rmSync(place, { force: true });
    else if (existsSync(join(kept, name))) moveOver(join(kept, name), place, wait);
  }
  rmSync(join(kept, PLAN));
  clear(kept);
}

function clear(kept: string): void {
  try {
    rmSync(kept, { recursive: true, force: true });
  } catch {
    // Another program has one of the copies open.
  }
}
