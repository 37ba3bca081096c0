import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { PlainError } from '../core/plain_error.js';
import { moveOver, pause, replaceFile, type Pause } from './whole_file.js';

/** New texts by their files' paths in the folder. Null takes a file away. */
export type Parts = Readonly<Record<string, string | null>>;

/** What has to be known to take it back. While this file is there, the old files are the ones that count. */
const PLAN = 'undo.json';
const FRESH = 'new';
const ASIDE = /^before-[a-z]+-\d+$/;
/** An antivirus looks at new files for seconds. */
const WAITS = [250, 500, 1000, 1500];

const HALF =
  "Another program holds Pelmora's files, so your office could be neither replaced nor put back. Close other programs " +
  'and restart Pelmora now: it then puts everything back as it was.';

interface Plan {
  names: string[];
  /** Those that were there before. */
  had: string[];
  /** Those that were to go away. */
  gone: string[];
}

/**
 * Replaces files of a folder, all or none, whatever happens in between: a full disk, a file that another program holds,
 * or the end of Pelmora, after which the next start takes back what was begun. The old files stay in the folder `aside`,
 * which is named like "before-restore-1767225600000".
 */
export function replaceTogether(dir: string, parts: Parts, aside: string, wait: Pause = pause): void {
  // What is still to be taken back would later take this back with it.
  if (!takeBackCutOff(dir, wait)) throw new PlainError(HALF);
  // On Windows a removed file that somebody reads is there until they have done: so removing comes last.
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
    if (!takenBack(dir, kept, wait)) throw new PlainError(HALF, { cause: error });
    throw error;
  }
}

/**
 * To be called at the start, before anything reads a file of the folder. False: a replacement was cut off and can't be
 * taken back now, so nobody may go on with these files.
 */
export function takeBackCutOff(dir: string, wait: Pause = pause): boolean {
  const asides = existsSync(dir) ? readdirSync(dir).filter((name) => ASIDE.test(name)) : [];
  return asides.every((name) => {
    const kept = join(dir, name);
    if (existsSync(join(kept, PLAN))) return takenBack(dir, kept, wait);
    if (existsSync(join(kept, FRESH))) clear(kept);
    return true;
  });
}

function takenBack(dir: string, kept: string, wait: Pause): boolean {
  for (let i = 0; ; i++) {
    try {
      takeBack(dir, kept, wait);
      return true;
    } catch (error) {
      // Nobody can say any more what was replaced. What is there counts, or Pelmora would never start again.
      if (error instanceof SyntaxError) return true;
      const ms = WAITS[i];
      if (ms === undefined) return false;
      wait(ms);
    }
  }
}

/** May itself be cut off at any point, and begin again. */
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
    // Somebody holds a copy in it.
  }
}
