import { existsSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { stampOf } from '../../base/back/stamp.js';
import { openText, SHORT_WAITS } from '../../base/back/whole_file.js';
import type { DataFile } from '../../base/core/data_file.js';
import { fields } from '../../base/core/read.js';
import { isRecord, type Fields, type Json } from '../../base/core/result.js';
import { SHOP_BOOK } from '../../money/core/data.js';
import { upgradedBook } from '../../money/core/upgrades.js';
import { OFFICE, OFFICE_BACKUP } from '../../office/core/data.js';
import { DATA_FILES } from '../../shell/core/data_files.js';
import { changeOffice, officeRecords } from '../core/office_records.js';
import { changePhotos, photoRecords } from '../core/photo_records.js';
import { toPortable, type Here } from '../core/portable.js';
import { item, type Changes, type Item, type Marks, type Rec, type Store } from '../core/records.js';
import { changeShop, shopRecords } from '../core/shop_records.js';
import { digest } from './secrets.js';

/** A data file whose records sync. */
export interface SyncedFile {
  store: Store;
  path(): string;
  /** Reads the records without blocking the back end. `there` are the head's records in this version of the head. */
  look(there: ReadonlyMap<string, Item>, version: number): Promise<Records | null>;
  /** Reads the file as it is at this moment. Null: it can't be read right now, which doesn't mean that it's empty. */
  read(): Content | null;
  /** The records in the content of such a file. */
  itemsOf: (content: unknown) => Map<string, Item>;
}

export interface Records {
  items: Map<string, Item>;
  /** The file holds nothing of the owner's yet. */
  isNew: boolean;
  /** The file is missing or empty. Its records weren't removed by the owner. */
  isGone: boolean;
}

export interface Content extends Records {
  /** The file's text with these records changed. */
  changed(changes: Changes): string;
}

/** Everything that is needed to read a data file, also on another thread. */
export interface Source {
  store: Synced;
  data: string;
  here: Here;
}

type Synced = NonNullable<DataFile['sync']>;

interface Kind {
  /** The file's backup. While it exists, a missing or empty file is damaged, not new. */
  backup?: string;
  records: (content: Fields) => Map<string, Rec>;
  change: (content: Fields, changes: Changes) => Fields;
  isNew: (content: Fields) => boolean;
}

const holdsNothing = (file: DataFile) => (content: Fields) => !file.holds!(content).some(Boolean);

/**
 * How the content of a data file becomes records, and back. The keys are the values of `DataFile.sync`, and a missing
 * one doesn't compile.
 */
const KINDS: Record<Synced, Kind> = {
  office: {
    backup: OFFICE_BACKUP.name,
    records: officeRecords,
    change: changeOffice,
    isNew: (office) => !fields(office.settings).setupDone && holdsNothing(OFFICE)(office),
  },
  shop: {
    backup: `${SHOP_BOOK.name}.bak1`,
    records: (book) => shopRecords(shopToday(book)),
    change: (book, changes) => changeShop(shopToday(book), changes),
    isNew: holdsNothing(SHOP_BOOK),
  },
  uses: {
    records: photoRecords,
    change: changePhotos,
    isNew: (index) => !isRecord(index.copies),
  },
};

/**
 * The stored book may still be of an earlier version, if My shop wasn't opened since the last update. A computer
 * without a book has no version either, so that it takes the other computer's.
 */
const shopToday = (book: Fields): Fields => (Object.keys(book).length > 0 ? upgradedBook(book) : book);

const FILES = DATA_FILES.flatMap(({ name, sync }: DataFile) => (sync ? { name, store: sync } : []));

const itemsIn = (store: Synced, content: Fields) =>
  new Map([...KINDS[store].records(content)].map(([key, value]) => [key, item(value, digest)]));

/** The marks of all records in a data file, and the values of those that differ from the head. */
export interface Compared {
  isNew: boolean;
  isGone: boolean;
  marks: Map<string, Marks>;
  values: Map<string, Rec>;
}

export type Compare = (
  source: Source,
  there: ReadonlyMap<string, Marks>,
  bytes: number,
) => Promise<Compared | null>;

export function readContent({ store, data, here }: Source, alreadyRead?: Records | null): Content | null {
  const { backup, change, isNew } = KINDS[store];
  const { name } = FILES.find((file) => file.store === store)!;
  const opened = openText(join(data, name), SHORT_WAITS);
  if (opened.state === 'blocked') return null;
  const text = opened.state === 'read' ? opened.text : '';
  // A power cut may leave the file empty. It has to be opened from its backup first.
  if (text === '' && backup && existsSync(join(data, backup))) return null;
  const raw = parse(text || '{}');
  if (!isRecord(raw)) return null;
  const content = toPortable(raw as Json, here) as Fields;
  return {
    ...(alreadyRead ?? { items: itemsIn(store, content), isNew: isNew(raw), isGone: text === '' }),
    // Paths are made portable again, because an earlier Pelmora on another computer may send absolute ones.
    changed: (changes) => JSON.stringify(toPortable(change(content, changes) as Json, here)),
  };
}

export function dataFiles(data: () => string, here: () => Here, compare: Compare): SyncedFile[] {
  return FILES.map(({ name, store }) => {
    const path = () => join(data(), name);
    const source = (): Source => ({ store, data: data(), here: here() });
    let seen = { stamp: '', version: 0 };
    let last: Records | null = null;
    return {
      store,
      path,
      read() {
        const stamp = stampOf(path());
        return readContent(source(), stamp && stamp === seen.stamp ? last : null);
      },
      itemsOf: (content) => itemsIn(store, fields(toPortable(content as Json, here()))),
      async look(there, version) {
        const stamp = stampOf(path());
        if (stamp && stamp === seen.stamp && version === seen.version) return last;
        const marks = new Map([...there].map(([key, record]) => [key, record.marks]));
        const size = statSync(path(), { throwIfNoEntry: false })?.size ?? 0;
        const found = await compare(source(), marks, size);
        last = found && {
          isNew: found.isNew,
          isGone: found.isGone,
          items: new Map(
            [...found.marks].map(([key, own]) => [
              key,
              { marks: own, value: found.values.get(key) ?? there.get(key)!.value },
            ]),
          ),
        };
        seen = { stamp: found ? stamp : '', version };
        return last;
      },
    };
  });
}

/** Null if the text isn't JSON. */
export function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
