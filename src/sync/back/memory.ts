import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { replaceFile } from '../../base/back/whole_file.js';
import { fields, list, text } from '../../base/core/read.js';
import { isRecord } from '../../base/core/result.js';
import { canonical, sameMarks, STORES, type Item, type Marks, type Store } from '../core/records.js';
import { digest, sha256 } from './secrets.js';

/** Offers to one version whose answers were lost. */
const MOST_STEPS = 20;
/** Versions of a record that are still known once it has changed. */
const MOST_PAST = 12;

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
  /** Kept with the next save. */
  note(changes: Changed): void;
  /** These records count as never exchanged. */
  forget(store: Store, keys?: Iterable<string>): void;
  /**
   * This computer, or the head, went back to an older copy of the store: what that lacks was not removed, and what it
   * holds in an earlier version was not changed.
   */
  wentBack(store: Store, copy: ReadonlyMap<string, Item>): void;
  save(): void;
  /** Replaces a data file by one that holds what the head holds. */
  replace(path: string, content: string, changes: Changed): void;
  /** Before a new head is offered, and when it was taken. */
  offering(id: string, from: number, changes: Changed): void;
  taken(id: string, version: number): void;
  /**
   * A head arrived. One that doesn't know this computer's last change, or is older than one seen before, is an older
   * copy.
   */
  seen(version: number, lastFromHere: string, there: (store: Store) => ReadonlyMap<string, Item>): void;
}

export function openMemory(dir: string, room: string): Memory {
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
  const base = kept<Marks>(stored.base);
  /** Fingerprints of what the base held before, the newest last. */
  const past = kept<string[]>(stored.past);
  let version = mine && typeof stored.version === 'number' ? stored.version : 0;
  let last = mine ? text(stored.last) : '';
  let changed = false;
  let done = mine ? Number(stored.done) || 0 : 0;
  let steps = list(mine && read(stepsFile)).filter(isRecord) as unknown as Step[];

  function note(changes: Changed | Written): void {
    for (const store of STORES) {
      const given = changes[store];
      const known = base.get(store)!;
      for (const [key, marks] of given instanceof Map ? given : Object.entries(given ?? {})) {
        changed = true;
        const before = known.get(key);
        const earlier = past.get(store)!;
        if (marks && before && !sameMarks(before, marks as Marks))
          earlier.set(key, [...(earlier.get(key) ?? []), printOf(before)].slice(-MOST_PAST));
        if (marks) known.set(key, marks as Marks);
        else {
          known.delete(key);
          earlier.delete(key);
        }
      }
    }
  }

  function save(): void {
    if (!changed) return;
    const all = <T>(stores: ReadonlyMap<Store, Map<string, T>>) =>
      Object.fromEntries([...stores].map(([store, records]) => [store, Object.fromEntries(records)]));
    replaceFile(baseFile, JSON.stringify({ room, version, last, done, base: all(base), past: all(past) }));
    changed = false;
  }

  function keepSteps(next: Step[]): void {
    steps = next;
    replaceFile(stepsFile, JSON.stringify(steps));
  }

  function finish(step: Step): void {
    note(step.changes);
    if (step.kind === 'head') last = step.id;
    changed = true;
    save();
    // Once one offer was taken, none made before it can be.
    keepSteps(steps.filter((other) => other !== step && !(other.kind === 'head' && step.kind === 'head')));
  }

  function wentBack(store: Store, copy: ReadonlyMap<string, Item>): void {
    const known = base.get(store)!;
    for (const [key, marks] of known) {
      const older = copy.get(key)?.marks;
      if (sameMarks(older, marks)) continue;
      if (older && past.get(store)!.get(key)?.includes(printOf(older))) known.set(key, older);
      else known.delete(key);
      changed = true;
    }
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
    offering(id, from, changes) {
      keepSteps([...steps.slice(-MOST_STEPS), { kind: 'head', id, from, changes: written(changes) }]);
    },
    taken(id, now) {
      const step = steps.find((one) => one.kind === 'head' && one.id === id);
      version = now;
      if (step) finish(step);
    },
    seen(now, lastFromHere, there) {
      const landed = steps.find((step) => step.kind === 'head' && step.id === lastFromHere);
      if (landed) finish(landed);
      else if (now < version || lastFromHere !== last) {
        for (const store of STORES) wentBack(store, there(store));
        last = lastFromHere;
        changed = true;
        keepSteps([]);
      }
      // An offer made to a version that has been replaced can't be taken any more.
      const open = steps.filter((step) => step.kind === 'head' && step.from >= now);
      if (open.length < steps.length) keepSteps(open);
      version = now;
    },
  };
}

function written(changes: Changed): Written {
  return Object.fromEntries(
    Object.entries(changes).map(([store, noted]) => [store, Object.fromEntries(noted)]),
  );
}

const printOf = (marks: Marks): string => digest(canonical(marks));

function read(path: string): unknown {
  try {
    return JSON.parse(readFileSync(path, 'utf8'));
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
