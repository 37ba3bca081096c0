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

const UNANSWERED_CHANGES_KEPT = 20;
const VERSIONS_KEPT_PER_RECORD = 12;
/** Removed records are remembered, because an older copy of the data would bring them back. */
const REMOVED_RECORDS_KEPT_PER_STORE = 500;
/**
 * Stands for "removed" among a record's versions. It has no fields, so it has nothing in common with any
 * other version.
 */
const REMOVED: Marks = {};
const EARLIER_CHANGES_KEPT = 500;

type Noted = ReadonlyMap<string, Marks | null>;
type Changed = Partial<Record<Store, Noted>>;
type Written = Partial<Record<Store, Record<string, Marks | null>>>;

/** A change that was begun. After a crash, the file's hash or the head shows whether it took effect. */
type Step =
  | { kind: 'file'; path: string; hash: string; changes: Written }
  | { kind: 'head'; id: string; from: number; changes: Written };

/**
 * What this computer remembers between passes, above all the base: for every record, the version that it and the head
 * last had in common. Changes are written down before they are made, so the base is right even after a crash.
 */
export interface Memory {
  /** When the last pass ended, in milliseconds; 0: never. */
  readonly done: number;
  finished(now: number): void;
  base(store: Store): ReadonlyMap<string, Marks>;
  /** Whether the record was synced before, and then removed. */
  isRemoved(store: Store, key: string): boolean;
  /** The ids of the main folders at the last scan (`Scan.folders`). Written to disk by the next `save`. */
  folders: ReadonlyMap<string, string>;
  /**
   * New names of this computer's models, by the old names, while another computer's models take these over (see
   * `OwnFiles`). Written to disk by the next `save`.
   */
  renamed: ReadonlyMap<string, string>;
  /** Sets the base of these records; null: removed. Written to disk by the next `save`. */
  note(changes: Changed): void;
  /** Forgets the base of these records, or of the whole store. They then count as never synced. */
  forget(store: Store, keys?: Iterable<string>): void;
  /**
   * This computer's file, or the head, was replaced by an older copy. What the copy lacks wasn't removed, and what it
   * holds as in an earlier version wasn't changed.
   */
  wentBack(store: Store, copy: ReadonlyMap<string, Item>): void;
  save(): void;
  /** Replaces a data file by one that has taken in these changes, and notes them as the new base. */
  replace(path: string, content: string, changes: Changed): void;
  /** Whether the last change under this computer's id in the head is from this run of Pelmora. */
  readonly isAnnounced: boolean;
  /** Call `offering` before a new head is sent, and `taken` once the server has accepted it. */
  offering(id: string, from: number, changes: Changed): void;
  taken(id: string, version: number): void;
  /**
   * Call this with each head that arrives. `last` has the id of each computer's last change. A head that lacks a
   * known change, or whose version is lower than before, is an older copy.
   */
  seen(
    version: number,
    last: Readonly<Record<string, string>>,
    there: (store: Store) => ReadonlyMap<string, Item>,
  ): void;
}

/**
 * The id of a change to version `from` of the head. Ids from earlier versions of Pelmora don't begin with a version,
 * and `headVersionOf` gives NaN for them.
 */
export const changeId = (from: number) => `${from}-${randomBytes(8).toString('hex')}`;
const headVersionOf = (id: string) => Number(/^(\d+)-/.exec(id)?.[1]);

/** `renew` gives this computer a new id, in place of `host`. */
export function openMemory(dir: string, room: string, host: () => string, renew: () => void): Memory {
  const baseFile = join(dir, 'base.json');
  const stepsFile = join(dir, 'steps.json');
  const stored = fields(read(baseFile));
  const isSameRoom = stored.room === room;
  if (!isSameRoom) rmSync(dir, { recursive: true, force: true });

  const byStore = <T>(part: unknown) =>
    new Map(
      STORES.map((store) => [
        store,
        new Map(Object.entries(fields(isSameRoom && fields(part)[store])) as [string, T][]),
      ]),
    );
  const namesIn = (part: unknown): ReadonlyMap<string, string> =>
    new Map(Object.entries(fields(isSameRoom && part)).map(([key, name]) => [key, text(name)]));
  const base = byStore<Marks>(stored.base);
  /** Earlier versions of each record, newest last. They are kept even when a head doesn't have the record any more. */
  const past = byStore<Marks[]>(stored.past);
  let version = isSameRoom && typeof stored.version === 'number' ? stored.version : 0;
  /** The id of each computer's last change, by the computer's id. */
  let lastChanges = namesIn(stored.last);
  /**
   * The ids of changes that the same computer has followed by a later one. If a head has one of them as a computer's
   * last change, the head is an older copy.
   */
  let earlierChanges = list(isSameRoom && stored.followed).map(text);
  let folders = namesIn(stored.folders);
  let renamed = namesIn(stored.renamed);
  let changed = false;
  let done = isSameRoom ? Number(stored.done) || 0 : 0;
  let isAnnounced = false;
  /** How often in this run a change appeared under this computer's id that it didn't make. */
  let foreignChanges = 0;
  let steps = list(isSameRoom && read(stepsFile)).filter(isRecord) as unknown as Step[];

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
    const earlier = (past.get(store)!.get(key) ?? []).filter((known) => !sameMarks(known, marks));
    // Moves the record to the end, because `dropRemoved` drops records from the beginning.
    past.get(store)!.delete(key);
    past.get(store)!.set(key, [...earlier, marks].slice(-VERSIONS_KEPT_PER_RECORD));
  }

  function dropRemoved(): void {
    for (const [store, records] of past) {
      const removed = [...records].filter(
        ([key, marks]) => !base.get(store)!.has(key) && sameMarks(marks.at(-1), REMOVED),
      );
      for (const [key] of removed.slice(0, -REMOVED_RECORDS_KEPT_PER_STORE)) records.delete(key);
    }
  }

  function noteLastChanges(now: ReadonlyMap<string, string>): void {
    const before = [...lastChanges].filter(([name, id]) => now.get(name) !== id).map(([, id]) => id);
    const current = new Set(now.values());
    earlierChanges = [...earlierChanges, ...before]
      .filter((id) => !current.has(id))
      .slice(-EARLIER_CHANGES_KEPT);
    lastChanges = new Map(now);
    changed = true;
  }

  function save(): void {
    if (!changed) return;
    dropRemoved();
    const all = <T>(stores: ReadonlyMap<Store, Map<string, T>>) =>
      Object.fromEntries([...stores].map(([store, records]) => [store, Object.fromEntries(records)]));
    const changes = { last: Object.fromEntries(lastChanges), followed: earlierChanges };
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
    if (step.kind === 'head') noteLastChanges(new Map([...lastChanges, [host(), step.id]]));
    changed = true;
    save();
    // Once the server has accepted one head, it can't accept one that was sent before.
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
   * Handles a change under this computer's id that it didn't make. There are two possible reasons:
   * - A copy of its disk runs as well. The copy soon makes another such change, and then this computer
   *   takes a new id.
   * - This computer was put back to an older state, and sees its own later change. No other change follows, so it
   *   keeps its id, which its schedules know it by.
   */
  function handleForeignChange(): void {
    isAnnounced = false;
    if (++foreignChanges < 2) return;
    renew();
    foreignChanges = 0;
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
      const isFirst = !done;
      done = now;
      changed ||= isFirst;
      if (isFirst) save();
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
    get isAnnounced() {
      return isAnnounced;
    },
    offering(id, from, changes) {
      keepSteps([
        ...steps.slice(-UNANSWERED_CHANGES_KEPT),
        { kind: 'head', id, from, changes: written(changes) },
      ]);
    },
    taken(id, now) {
      const step = steps.find((other) => other.kind === 'head' && other.id === id);
      version = now;
      if (step) finish(step);
      isAnnounced = true;
    },
    seen(now, changesInHead, there) {
      const ids = new Set(Object.values(changesInHead));
      const ownChange = changesInHead[host()];
      const ownStep = steps.find((step) => step.kind === 'head' && step.id === ownChange);
      if (ownStep) finish(ownStep);
      // The head may have a change under this computer's id that isn't known here. Either it's foreign (see
      // `handleForeignChange`), or this computer made it so long ago that it has forgotten it. A forgotten change was
      // made to an older version of the head than the last one seen.
      const isUnknown =
        ownChange !== undefined &&
        ownChange !== lastChanges.get(host()) &&
        !earlierChanges.includes(ownChange);
      const from = isUnknown ? headVersionOf(ownChange) : -1;
      const isForeign = !(from < version);
      const lacks = ([name, id]: [string, string]) =>
        !changesInHead[name] || (name === host() && changesInHead[name] !== id && !(from >= version));
      const isOlder =
        now < version || [...lastChanges].some(lacks) || earlierChanges.some((id) => ids.has(id));
      if (isOlder) {
        for (const store of STORES) wentBack(store, there(store));
        keepSteps([]);
      }
      noteLastChanges(new Map(Object.entries(changesInHead)));
      // The server can't accept a change any more if the head that it was made to has been replaced.
      const undecided = steps.filter((step) => step.kind === 'head' && step.from >= now);
      if (undecided.length < steps.length) keepSteps(undecided);
      version = now;
      if (isForeign) handleForeignChange();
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
  // With an empty memory, sync would bring back what was removed.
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
