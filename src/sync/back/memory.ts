import { randomBytes } from 'node:crypto';
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { BLOCKED } from '../../base/back/data_folder.js';
import { openText, replaceFile, SHORT_WAITS } from '../../base/back/whole_file.js';
import { PlainError } from '../../base/core/plain_error.js';
import { fields, list, text } from '../../base/core/read.js';
import { isRecord } from '../../base/core/result.js';
import { ancestor } from '../core/merge.js';
import { canonical, sameMarks, STORES, type Item, type Marks, type Store } from '../core/records.js';
import { sha256 } from './secrets.js';

/** Offers to one version whose answers were lost. */
const MOST_STEPS = 20;
/** Versions of a record that are still known once it has changed. */
const MOST_PAST = 12;
/** Records of a store that are still known once they were removed: an older copy may bring them back. */
const MOST_REMOVED = 500;
/** The last version of a removed record: it has nothing in common with any other. */
const REMOVED: Marks = {};
/** Changes of all computers that are known to have been followed by others. */
const MOST_FOLLOWED = 500;

type Noted = ReadonlyMap<string, Marks | null>;
type Changed = Partial<Record<Store, Noted>>;
type Written = Partial<Record<Store, Record<string, Marks | null>>>;

/** A change that was begun. Whether it happened can be seen later from the file's hash, or from the head. */
type Step =
  | { kind: 'file'; path: string; hash: string; changes: Written }
  | { kind: 'head'; id: string; from: number; changes: Written };

/**
 * What this computer knows of its last exchange: for every record the version that it and the head last had in
 * common. It is exact even when a change was cut off in the middle, because changes are written down first.
 */
export interface Memory {
  /** When the last exchange ended; 0: never. */
  readonly done: number;
  finished(now: number): void;
  base(store: Store): ReadonlyMap<string, Marks>;
  /** Whether it was there once and then removed. */
  isRemoved(store: Store, key: string): boolean;
  /** What the last scan found the main folders to be. Kept with the next save. */
  folders: ReadonlyMap<string, string>;
  /** The new names of models that are just making way for those of another computer. Kept with the next save. */
  renamed: ReadonlyMap<string, string>;
  /** Kept with the next save. */
  note(changes: Changed): void;
  /** These records count as never exchanged. */
  forget(store: Store, keys?: Iterable<string>): void;
  /**
   * This computer, or the head, went back to an older copy of the store: what that lacks was not removed, and what it
   * holds as in an earlier version was not changed.
   */
  wentBack(store: Store, copy: ReadonlyMap<string, Item>): void;
  save(): void;
  /** Replaces a data file by one that holds what the head holds. */
  replace(path: string, content: string, changes: Changed): void;
  /** The others know of this run of Pelmora: its last change stands under this computer's name. */
  readonly isKnown: boolean;
  /** Before a new head is offered, and when it was taken. */
  offering(id: string, from: number, changes: Changed): void;
  taken(id: string, version: number): void;
  /**
   * A head arrived, with each computer's last change. One that lacks a change seen before, or is older than one seen
   * before, is an older copy.
   */
  seen(
    version: number,
    last: Readonly<Record<string, string>>,
    there: (store: Store) => ReadonlyMap<string, Item>,
  ): void;
}

/** A change that is made to this version of the head. Earlier versions of Pelmora don't say to which. */
export const changeId = (from: number) => `${from}-${randomBytes(8).toString('hex')}`;
const madeTo = (id: string) => Number(/^(\d+)-/.exec(id)?.[1]);

/** `renew` gives this computer another name than `host`. */
export function openMemory(dir: string, room: string, host: () => string, renew: () => void): Memory {
  const baseFile = join(dir, 'base.json');
  const stepsFile = join(dir, 'steps.json');
  const stored = fields(read(baseFile));
  const mine = stored.room === room;
  if (!mine) rmSync(dir, { recursive: true, force: true });

  const kept = <T>(part: unknown) =>
    new Map(
      STORES.map((store) => [
        store,
        new Map(Object.entries(fields(mine && fields(part)[store])) as [string, T][]),
      ]),
    );
  const namesIn = (part: unknown): ReadonlyMap<string, string> =>
    new Map(Object.entries(fields(mine && part)).map(([key, name]) => [key, text(name)]));
  const base = kept<Marks>(stored.base);
  /** What the base held before, the newest last. It outlives a head that knows nothing of the record. */
  const past = kept<Marks[]>(stored.past);
  let version = mine && typeof stored.version === 'number' ? stored.version : 0;
  /** Each computer's last change, and those that others of the same computer followed. */
  let last = namesIn(stored.last);
  let followed = list(mine && stored.followed).map(text);
  let folders = namesIn(stored.folders);
  let renamed = namesIn(stored.renamed);
  let changed = false;
  let done = mine ? Number(stored.done) || 0 : 0;
  let isKnown = false;
  /** How often in this run another computer has changed something under this one's name. */
  let met = 0;
  let steps = list(mine && read(stepsFile)).filter(isRecord) as unknown as Step[];

  function note(changes: Changed | Written): void {
    for (const store of STORES) {
      const given = changes[store];
      const known = base.get(store)!;
      for (const [key, marks] of given instanceof Map ? given : Object.entries(given ?? {})) {
        changed = true;
        const before = known.get(key);
        if (before && !sameMarks(before, marks ?? undefined)) keepPast(store, key, before);
        if (marks) known.set(key, marks);
        else if (known.delete(key)) keepPast(store, key, REMOVED);
      }
    }
  }

  function keepPast(store: Store, key: string, marks: Marks): void {
    const earlier = (past.get(store)!.get(key) ?? []).filter((one) => !sameMarks(one, marks));
    // Put last: what is given up are the records that were removed first.
    past.get(store)!.delete(key);
    past.get(store)!.set(key, [...earlier, marks].slice(-MOST_PAST));
  }

  function dropRemoved(): void {
    for (const [store, records] of past) {
      const removed = [...records].filter(
        ([key, marks]) => !base.get(store)!.has(key) && sameMarks(marks.at(-1), REMOVED),
      );
      for (const [key] of removed.slice(0, -MOST_REMOVED)) records.delete(key);
    }
  }

  function follow(now: ReadonlyMap<string, string>): void {
    const before = [...last].filter(([name, id]) => now.get(name) !== id).map(([, id]) => id);
    const current = new Set(now.values());
    followed = [...followed, ...before].filter((id) => !current.has(id)).slice(-MOST_FOLLOWED);
    last = new Map(now);
    changed = true;
  }

  function save(): void {
    if (!changed) return;
    dropRemoved();
    const all = <T>(stores: ReadonlyMap<Store, Map<string, T>>) =>
      Object.fromEntries([...stores].map(([store, records]) => [store, Object.fromEntries(records)]));
    const changes = { last: Object.fromEntries(last), followed };
    const names = { folders: Object.fromEntries(folders), renamed: Object.fromEntries(renamed) };
    const records = { base: all(base), past: all(past) };
    replaceFile(baseFile, JSON.stringify({ room, version, done, ...names, ...changes, ...records }));
    changed = false;
  }

  function keepSteps(next: Step[]): void {
    steps = next;
    replaceFile(stepsFile, JSON.stringify(steps));
  }

  function finish(step: Step): void {
    note(step.changes);
    if (step.kind === 'head') follow(new Map([...last, [host(), step.id]]));
    changed = true;
    save();
    // Once one offer was taken, none made before it can be.
    keepSteps(steps.filter((other) => other !== step && !(other.kind === 'head' && step.kind === 'head')));
  }

  function wentBack(store: Store, copy: ReadonlyMap<string, Item>): void {
    const known = base.get(store)!;
    for (const key of new Set([...known.keys(), ...past.get(store)!.keys()])) {
      const marks = known.get(key);
      const older = copy.get(key)?.marks;
      if (sameMarks(older, marks)) continue;
      if (marks) keepPast(store, key, marks);
      const common = older && ancestor(key, past.get(store)!.get(key)!, older);
      if (common) known.set(key, common);
      else known.delete(key);
      changed = true;
    }
  }

  /**
   * A copied disk makes two computers of one name. The change may also be this one's own, from before it was put back to
   * an older state: then nobody answers when it goes on, and it keeps its name, by which its schedules know it.
   */
  function meet(): void {
    isKnown = false;
    if (++met < 2) return;
    renew();
    met = 0;
  }

  for (const step of steps)
    if (step.kind === 'file') {
      if (hashOf(step.path) === step.hash) finish(step);
      else keepSteps(steps.filter((other) => other !== step));
    }

  return {
    get done() {
      return done;
    },
    finished(now) {
      const first = !done;
      done = now;
      changed ||= first;
      if (first) save();
    },
    base: (store) => base.get(store)!,
    isRemoved: (store, key) =>
      !base.get(store)!.has(key) && sameMarks(past.get(store)!.get(key)?.at(-1), REMOVED),
    get folders() {
      return folders;
    },
    set folders(now) {
      changed ||= canonical(Object.fromEntries(now)) !== canonical(Object.fromEntries(folders));
      folders = now;
    },
    get renamed() {
      return renamed;
    },
    set renamed(now) {
      changed = true;
      renamed = now;
    },
    note,
    forget(store, keys = [...base.get(store)!.keys()]) {
      for (const key of keys) changed = base.get(store)!.delete(key) || changed;
    },
    wentBack,
    save,
    replace(path, content, changes) {
      const step: Step = { kind: 'file', path, hash: sha256(content), changes: written(changes) };
      const before = steps;
      keepSteps([...before, step]);
      try {
        replaceFile(path, content);
      } catch (error) {
        keepSteps(before);
        throw error;
      }
      note(changes);
      save();
      keepSteps(before);
    },
    get isKnown() {
      return isKnown;
    },
    offering(id, from, changes) {
      keepSteps([...steps.slice(-MOST_STEPS), { kind: 'head', id, from, changes: written(changes) }]);
    },
    taken(id, now) {
      const step = steps.find((one) => one.kind === 'head' && one.id === id);
      version = now;
      if (step) finish(step);
      isKnown = true;
    },
    seen(now, told, there) {
      const ids = new Set(Object.values(told));
      const own = told[host()];
      const landed = steps.find((step) => step.kind === 'head' && step.id === own);
      if (landed) finish(landed);
      // Never made here, or so long ago that it is forgotten: then it was made to an older version than the last one seen.
      const isForeign = own !== undefined && own !== last.get(host()) && !followed.includes(own);
      const from = isForeign ? madeTo(own) : -1;
      const isMet = !(from < version);
      const lacks = ([name, id]: [string, string]) =>
        !told[name] || (name === host() && told[name] !== id && !(from >= version));
      const isOlder = now < version || [...last].some(lacks) || followed.some((id) => ids.has(id));
      if (isOlder) {
        for (const store of STORES) wentBack(store, there(store));
        keepSteps([]);
      }
      follow(new Map(Object.entries(told)));
      // An offer made to a version that has been replaced can't be taken any more.
      const open = steps.filter((step) => step.kind === 'head' && step.from >= now);
      if (open.length < steps.length) keepSteps(open);
      version = now;
      if (isMet) meet();
    },
  };
}

function written(changes: Changed): Written {
  return Object.fromEntries(
    Object.entries(changes).map(([store, noted]) => [store, Object.fromEntries(noted)]),
  );
}

function read(path: string): unknown {
  const opened = openText(path, SHORT_WAITS);
  // Without what it knows, sync would bring back what was removed.
  if (opened.state === 'blocked') throw new PlainError(BLOCKED);
  try {
    return opened.state === 'read' ? JSON.parse(opened.text) : null;
  } catch {
    return null;
  }
}

function hashOf(path: string): string {
  try {
    return sha256(readFileSync(path));
  } catch {
    return '';
  }
}
