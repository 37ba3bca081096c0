import { cpSync, existsSync, lstatSync, readdirSync, rmSync } from 'node:fs';
import { extname, join } from 'node:path';
import type { Log } from '../../base/back/context.js';
import { inDir } from '../../base/back/in_dir.js';
import { isFile } from '../../base/back/is_file.js';
import { moveOver, openText, replaceFile, SHORT_WAITS } from '../../base/back/whole_file.js';
import type { DataFile } from '../../base/core/data_file.js';
import { text } from '../../base/core/read.js';
import type { Json } from '../../base/core/result.js';
import { renamed, wordsIn } from '../../base/core/task_name.js';
import { DATA_FILES } from '../../shell/core/data_files.js';
import { inModel, modelOf, namedIn, withNames } from '../core/model_names.js';
import { useKey } from '../core/photo_records.js';
import { toPortable, type Here } from '../core/portable.js';
import { canonical, sameMarks, type Changes, type Rec } from '../core/records.js';
import { parse, type SyncedFile } from './data_files.js';
import { ARRIVING } from './folder_scan.js';
import type { Memory } from './memory.js';
import type { Pieces } from './pieces.js';
import type { Room } from './room.js';

/** What features note of this computer's files for themselves. */
const NOTES = DATA_FILES.filter((file: DataFile) => !file.sync && !file.group);
/** A model's files since it was changed: two computers may each have their own. */
const LATER = /_v\d/;

/**
 * Two computers may have different 3D files of one name: both changed a model, or their offices were begun apart. In the
 * shared office the name means the other's. This one's model gets a new name, and all that means it goes along: otherwise
 * the other's would be printed for a buyer.
 */
export interface OwnFiles {
  /** This result was changed on both computers, and each version keeps its own files. */
  add(result: Rec): void;
  /** There are such models. They are settled as soon as the office can be replaced. */
  readonly pending: boolean;
  /** Until then their files, and what names them, neither come nor go. */
  isHeld(key: string): boolean;
  concerns(record: Rec): boolean;
  /** Copies them, and lets everything but the office follow. False: not now. */
  settle(): boolean;
  /** The record as it means this computer's files. What `other`, the head's version, names as well is the other's. */
  follow(record: Rec, other?: Rec): Rec;
  /** The same for a result that was added. */
  moved(result: Rec): Rec;
  /** Once the office has followed: what only this computer had goes out of the old folders. */
  leave(): void;
}

interface Deps {
  room: Room;
  memory: Memory;
  pieces: Pieces;
  files: readonly SyncedFile[];
  data: string;
  docs: string;
  here: Here;
  log: Log;
}

export async function ownFiles(deps: Deps): Promise<OwnFiles> {
  const { room, memory, pieces, files, data, docs, here, log } = deps;
  const models = join(docs, 'Models');
  /** The new names, also those of copies from before a crash. */
  const names = new Map([...memory.renamed].filter(([, name]) => existsSync(join(models, name))));
  const clashing = new Set(names.keys());
  /** Files that both have alike, though they were never exchanged. */
  const alike = new Set<string>();
  const isShared = (key: string) => alike.has(key) || memory.base('files').has(key);

  const placeOf = (path: string) => inDir(models, join(models, path)) ?? join(models, path);
  const pathOf = (key: string) => placeOf(key.slice('docs/Models/'.length));

  function follow(record: Rec, other?: Rec): Rec {
    if (names.size === 0) return record;
    const isOwn = (key: string) => {
      const name = names.get(modelOf(key));
      return name && !isShared(key) && isFile(pathOf(inModel(name, key)));
    };
    return namedIn(record, other).some(isOwn) ? withNames(record, names) : record;
  }

  /** Finds files that this computer's records mean, and that are other ones there. */
  async function look(): Promise<void> {
    const there = room.items('files');
    const unknown = new Set<string>();
    for (const file of files) {
      const others = room.items(file.store);
      const content = await file.look(others, room.version);
      for (const [key, { value, marks }] of content?.items ?? []) {
        const other = others.get(key);
        if (sameMarks(marks, other?.marks)) continue;
        for (const name of namedIn(value, other?.value)) {
          const its = there.get(name);
          // Dated names are never given twice: such a folder was copied from there.
          const mayClash = its ?? wordsIn(modelOf(name)) === modelOf(name);
          if (!mayClash || isShared(name) || !isFile(pathOf(name))) continue;
          if (!its) unknown.add(modelOf(name));
          else if (await isSame(name, its.value)) alike.add(name);
          else clashing.add(modelOf(name));
        }
      }
    }
    if (unknown.size > 0) await lookAhead(unknown);
  }

  /** An office comes long before its files: only its records tell that it has other models of these names. */
  async function lookAhead(unknown: ReadonlySet<string>): Promise<void> {
    const [theirs, both] = [new Set<string>(), new Set<string>()];
    for (const file of files) {
      const others = room.items(file.store);
      const content = await file.look(others, room.version);
      for (const [key, { value }] of others) {
        const isKnown = content?.items.has(key) || memory.base(file.store).has(key);
        for (const name of namedIn(value)) (isKnown ? both : theirs).add(modelOf(name));
      }
    }
    for (const model of unknown) if (theirs.has(model) && !both.has(model)) clashing.add(model);
  }

  async function isSame(key: string, { size, parts }: Rec): Promise<boolean> {
    const path = pathOf(key);
    const stat = lstatSync(path);
    if (stat.size !== size) return false;
    const file = { path, size, mtime: stat.mtimeMs };
    return canonical(pieces.known(key, file) ?? (await pieces.read(key, file))) === canonical(parts!);
  }

  function nameFor(model: string): string {
    const end = isFile(placeOf(model)) ? extname(model) : '';
    return renamed(model.slice(0, model.length - end.length)) + end;
  }

  function copy(model: string): boolean {
    const [from, to] = [placeOf(model), join(models, names.get(model)!)];
    const part = join(models, `${ARRIVING}${names.get(model)}`);
    const how = { recursive: true, preserveTimestamps: true };
    try {
      // After a crash the owner may have gone on with either.
      if (existsSync(to)) cpSync(from, to, { ...how, filter: isNewer });
      else {
        cpSync(from, part, how);
        moveOver(part, to);
      }
      return true;
    } catch (error) {
      rmSync(part, { recursive: true, force: true });
      log('sync own files', error);
      return !existsSync(from);
    }
  }

  function followIn(file: SyncedFile): boolean {
    const content = file.read();
    if (!content) return false;
    const others = room.items(file.store);
    const changes: Changes = new Map();
    for (const [key, { value }] of content.items) {
      // A copy needs the photos of its original, which may go.
      const isUse = file.store === 'uses';
      const next = isUse ? withNames(value, names) : follow(value, others.get(key)?.value);
      if (next !== value) changes.set(isUse ? useKey(text(next.name), text(next.model)) : key, next);
    }
    if (changes.size > 0) replaceFile(file.path(), content.changed(changes));
    return true;
  }

  function followInNotes({ name }: DataFile): boolean {
    const path = join(data, name);
    const opened = openText(path, SHORT_WAITS);
    const content = toPortable(parse(opened.state === 'read' ? opened.text : '') as Json, here) as Rec;
    const next = follow(content);
    if (next !== content) replaceFile(path, JSON.stringify(next));
    return opened.state !== 'blocked';
  }

  /** The models that the office has 3D files of, or only a later version than the first. */
  function notLacking(): Set<string> {
    const records = files.flatMap(({ store }) => [...room.items(store).values()]);
    const named = records.flatMap(({ value }) => namedIn(value));
    return new Set([...named.filter((key) => LATER.test(key)), ...room.items('files').keys()].map(modelOf));
  }

  function clear(model: string, name: string, known: ReadonlySet<string>): void {
    const from = placeOf(model);
    if (!existsSync(from)) return;
    // Dated names are never given twice, so the first version is alike on both, and the office gets it from here if it was
    // restored without 3D files. Beside a later one that is missing there, it would be printed in its place.
    const isLacking = wordsIn(model) !== model && !known.has(model);
    for (const part of isFile(from) ? [''] : readdirSync(from, { recursive: true, encoding: 'utf8' })) {
      const key = `docs/Models/${join(model, part).replaceAll('\\', '/')}`.normalize('NFC');
      const stays = isShared(key) || (isLacking && !LATER.test(part));
      if (!stays && isFile(join(models, name, part))) rmSync(join(from, part));
    }
  }

  await look();
  return {
    add(result) {
      for (const key of namedIn(result)) if (isFile(pathOf(key))) clashing.add(modelOf(key));
    },
    get pending() {
      return clashing.size > 0;
    },
    isHeld: (key) => clashing.has(modelOf(key)),
    concerns: (record) => clashing.size > 0 && namedIn(record).some((key) => clashing.has(modelOf(key))),
    settle() {
      for (const model of clashing) if (!names.has(model)) names.set(model, nameFor(model));
      memory.renamed = names;
      memory.save();
      return (
        [...clashing].every(copy) &&
        files.every((file) => file.store === 'office' || followIn(file)) &&
        NOTES.every(followInNotes)
      );
    },
    follow,
    moved: (result) => withNames(result, names),
    leave() {
      const known = notLacking();
      for (const model of clashing)
        try {
          clear(model, names.get(model)!, known);
          clashing.delete(model);
        } catch (error) {
          // Another program has one open: the next pass tries again.
          log('sync own files', error);
        }
      memory.renamed = new Map([...names].filter(([model]) => clashing.has(model)));
      // Before the other's files come: after a crash they would be taken for this computer's.
      memory.save();
    },
  };
}

function isNewer(from: string, to: string): boolean {
  const there = lstatSync(to, { throwIfNoEntry: false });
  const here = lstatSync(from);
  return !there || here.isDirectory() || here.mtimeMs > there.mtimeMs;
}
