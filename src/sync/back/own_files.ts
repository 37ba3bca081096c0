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

/** Data files that don't sync, but may name this computer's models. */
const OTHER_FILES = DATA_FILES.filter((file: DataFile) => !file.sync && !file.group);
/** The files of a changed model, such as "model_v2.stl". Two computers may each have made their own. */
const CHANGED_VERSION = /_v\d/;

/**
 * Two computers may have different 3D files of the same name: both changed a model, or each had an office of its own
 * before they joined. In the shared office, the name then belongs to the other computer's model.
 *
 * So this computer's model gets a new name, and all records that mean it are changed. Otherwise the wrong model would
 * be printed for a buyer.
 */
export interface OwnFiles {
  /** Adds the models of an Inbox result that was changed on both computers. Each version keeps its own files. */
  add(result: Rec): void;
  /** Whether there are models that need a new name. They get it as soon as the office can be replaced. */
  readonly pending: boolean;
  /**
   * Whether a file belongs to a model that needs a new name. Until it has that, the file is neither
   * sent nor replaced.
   */
  isHeld(key: string): boolean;
  /** Whether a record names a model that needs a new name. Until then, the record waits as well. */
  mustWait(record: Rec): boolean;
  /** Copies the models to their new names, and changes all records but the office's. False: not possible right now. */
  copyModels(): boolean;
  /**
   * Changes the names of this computer's models in a record. Files that `other`, the head's version of the record,
   * names as well are the other computer's, and keep their names.
   */
  withNewNames(record: Rec, other?: Rec): Rec;
  /** Changes the names in a result that was given to `add`. It always means this computer's models. */
  withAllNewNames(result: Rec): Rec;
  /**
   * Call this once the office's records are changed as well. Removes this computer's own files from the folders with
   * the old names.
   */
  removeOldFiles(): void;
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
  const modelsFolder = join(docs, 'Models');
  /** The models' new names by their old ones. Some may be from before a crash, with their copies already made. */
  const names = new Map([...memory.renamed].filter(([, name]) => existsSync(join(modelsFolder, name))));
  const clashing = new Set(names.keys());
  /** Files that are the same on both sides, although they were never synced. */
  const sameFiles = new Set<string>();
  const isShared = (key: string) => sameFiles.has(key) || memory.base('files').has(key);

  const placeOf = (path: string) => inDir(modelsFolder, join(modelsFolder, path)) ?? join(modelsFolder, path);
  const pathOf = (key: string) => placeOf(key.slice('docs/Models/'.length));

  function withNewNames(record: Rec, other?: Rec): Rec {
    if (names.size === 0) return record;
    const isOwn = (key: string) => {
      const name = names.get(modelOf(key));
      return name && !isShared(key) && isFile(pathOf(inModel(name, key)));
    };
    return namedIn(record, other).some(isOwn) ? withNames(record, names) : record;
  }

  /** Finds models that this computer's records name, and that are different on the other computers. */
  async function findClashes(): Promise<void> {
    const there = room.items('files');
    const notInHead = new Set<string>();
    for (const file of files) {
      const others = room.items(file.store);
      const content = await file.look(others, room.version);
      for (const [key, { value, marks }] of content?.items ?? []) {
        const other = others.get(key);
        if (sameMarks(marks, other?.marks)) continue;
        for (const fileKey of namedIn(value, other?.value)) {
          const shared = there.get(fileKey);
          // Two computers never give the same name with a date and a random tag. A model with such a name can only
          // clash if the head already has this file.
          const mayClash = shared ?? wordsIn(modelOf(fileKey)) === modelOf(fileKey);
          if (!mayClash || isShared(fileKey) || !isFile(pathOf(fileKey))) continue;
          if (!shared) notInHead.add(modelOf(fileKey));
          else if (await isSame(fileKey, shared.value)) sameFiles.add(fileKey);
          else clashing.add(modelOf(fileKey));
        }
      }
    }
    if (notInHead.size > 0) await findComingClashes(notInHead);
  }

  /**
   * Finds clashes with models whose files haven't arrived in the head yet. An office's records arrive long before its
   * files, so only they show the names of its models.
   */
  async function findComingClashes(models: ReadonlySet<string>): Promise<void> {
    const [theirs, known] = [new Set<string>(), new Set<string>()];
    for (const file of files) {
      const others = room.items(file.store);
      const content = await file.look(others, room.version);
      for (const [key, { value }] of others) {
        const isKnown = content?.items.has(key) || memory.base(file.store).has(key);
        for (const fileKey of namedIn(value)) (isKnown ? known : theirs).add(modelOf(fileKey));
      }
    }
    for (const model of models) if (theirs.has(model) && !known.has(model)) clashing.add(model);
  }

  async function isSame(key: string, { size, parts }: Rec): Promise<boolean> {
    const path = pathOf(key);
    const stat = lstatSync(path);
    if (stat.size !== size) return false;
    const file = { path, size, mtime: stat.mtimeMs };
    return canonical(pieces.known(key, file) ?? (await pieces.read(key, file))) === canonical(parts!);
  }

  function newNameFor(model: string): string {
    const end = isFile(placeOf(model)) ? extname(model) : '';
    return renamed(model.slice(0, model.length - end.length)) + end;
  }

  function copyModel(model: string): boolean {
    const [from, to] = [placeOf(model), join(modelsFolder, names.get(model)!)];
    const partFolder = join(modelsFolder, `${ARRIVING}${names.get(model)}`);
    const options = { recursive: true, preserveTimestamps: true };
    try {
      // This copy is from before a crash. The owner may have worked in either folder since, so the newer files count.
      if (existsSync(to)) cpSync(from, to, { ...options, filter: isNewer });
      else {
        cpSync(from, partFolder, options);
        moveOver(partFolder, to);
      }
      return true;
    } catch (error) {
      rmSync(partFolder, { recursive: true, force: true });
      log('sync own files', error);
      return !existsSync(from);
    }
  }

  function updateRecords(file: SyncedFile): boolean {
    const content = file.read();
    if (!content) return false;
    const others = room.items(file.store);
    const changes: Changes = new Map();
    for (const [key, { value }] of content.items) {
      // The model under its new name needs the same photos. Its use of them is a new record, because the model under
      // the old name may be removed.
      const isUse = file.store === 'uses';
      const next = isUse ? withNames(value, names) : withNewNames(value, others.get(key)?.value);
      if (next !== value) changes.set(isUse ? useKey(text(next.name), text(next.model)) : key, next);
    }
    if (changes.size > 0) replaceFile(file.path(), content.changed(changes));
    return true;
  }

  function updateOtherFile({ name }: DataFile): boolean {
    const path = join(data, name);
    const opened = openText(path, SHORT_WAITS);
    const content = toPortable(parse(opened.state === 'read' ? opened.text : '') as Json, here) as Rec;
    const next = withNewNames(content);
    if (next !== content) replaceFile(path, JSON.stringify(next));
    return opened.state !== 'blocked';
  }

  /** The models that the head has 3D files of, and those whose changed version its records name. */
  function modelsInHead(): Set<string> {
    const records = files.flatMap(({ store }) => [...room.items(store).values()]);
    const named = records.flatMap(({ value }) => namedIn(value));
    return new Set(
      [...named.filter((key) => CHANGED_VERSION.test(key)), ...room.items('files').keys()].map(modelOf),
    );
  }

  function removeOld(model: string, name: string, known: ReadonlySet<string>): void {
    const from = placeOf(model);
    if (!existsSync(from)) return;
    // The first version of a model is the same on all computers if its name has a date and a tag. When the head has
    // no files of that model, as after restoring a backup without 3D files, the first version stays here and is sent.
    // But when the head's records name a changed version, the first one has to go: it would be printed until the
    // changed one arrives.
    const keepsFirst = wordsIn(model) !== model && !known.has(model);
    for (const part of isFile(from) ? [''] : readdirSync(from, { recursive: true, encoding: 'utf8' })) {
      const key = `docs/Models/${join(model, part).replaceAll('\\', '/')}`.normalize('NFC');
      const stays = isShared(key) || (keepsFirst && !CHANGED_VERSION.test(part));
      if (!stays && isFile(join(modelsFolder, name, part))) rmSync(join(from, part));
    }
  }

  await findClashes();
  return {
    add(result) {
      for (const key of namedIn(result)) if (isFile(pathOf(key))) clashing.add(modelOf(key));
    },
    get pending() {
      return clashing.size > 0;
    },
    isHeld: (key) => clashing.has(modelOf(key)),
    mustWait: (record) => clashing.size > 0 && namedIn(record).some((key) => clashing.has(modelOf(key))),
    copyModels() {
      for (const model of clashing) if (!names.has(model)) names.set(model, newNameFor(model));
      memory.renamed = names;
      memory.save();
      return (
        [...clashing].every(copyModel) &&
        files.every((file) => file.store === 'office' || updateRecords(file)) &&
        OTHER_FILES.every(updateOtherFile)
      );
    },
    withNewNames,
    withAllNewNames: (result) => withNames(result, names),
    removeOldFiles() {
      const known = modelsInHead();
      for (const model of clashing)
        try {
          removeOld(model, names.get(model)!, known);
          clashing.delete(model);
        } catch (error) {
          // Another program has one of the files open. The next pass tries again.
          log('sync own files', error);
        }
      memory.renamed = new Map([...names].filter(([model]) => clashing.has(model)));
      // Saved before the other computer's files arrive. After a crash they would otherwise be taken for
      // this computer's.
      memory.save();
    },
  };
}

function isNewer(from: string, to: string): boolean {
  const there = lstatSync(to, { throwIfNoEntry: false });
  const here = lstatSync(from);
  return !there || here.isDirectory() || here.mtimeMs > there.mtimeMs;
}
