import { existsSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { stampOf } from '../../base/back/stamp.js';
import { openText, SHORT_WAITS } from '../../base/back/whole_file.js';
import type { DataFile } from '../../base/core/data_file.js';
import { fields } from '../../base/core/read.js';
import { isRecord, type Fields, type Json } from '../../base/core/result.js';
import { SHOP_BOOK } from '../../money/core/data.js';
import { asToday } from '../../money/core/version4.js';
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
  /** The records, without holding up the back end. `there`: the head's, of that version. */
  look(there: ReadonlyMap<string, Item>, version: number): Promise<Records | null>;
  /** The file as it is at this moment. Null: it can't be used now, which must not look as if it were empty. */
  read(): Content | null;
  /** The records of such a file's content. */
  itemsOf: (content: unknown) => Map<string, Item>;
}

export interface Records {
  items: Map<string, Item>;
  /** It holds nothing of the owner's yet. */
  isNew: boolean;
  /** There is no file, or nothing in it: whatever was known of it wasn't removed by the owner. */
  isGone: boolean;
}

export interface Content extends Records {
  /** The file's text with these records changed. */
  changed(changes: Changes): string;
}

/** Everything that reading a data file takes. */
export interface Source {
  store: Synced;
  data: string;
  here: Here;
}

type Synced = NonNullable<DataFile['sync']>;

interface Kind {
  /** While this is there, a missing file isn't an empty one. */
  backup?: string;
  records: (content: Fields) => Map<string, Rec>;
  change: (content: Fields, changes: Changes) => Fields;
  isNew: (content: Fields) => boolean;
}

const holdsNothing = (file: DataFile) => (content: Fields) => !file.holds!(content).some(Boolean);

/** What a file's `sync` stands for. A word that is missing here doesn't compile. */
const KINDS: Record<Synced, Kind> = {
  office: {
    backup: OFFICE_BACKUP.name,
    records: officeRecords,
    change: changeOffice,
    isNew: (office) => !fields(office.settings).setupDone && holdsNothing(OFFICE)(office),
  },
  shop: {
    backup: `${SHOP_BOOK.name}.bak1`,
    // My shop may not have opened it yet since the last update.
    records: (book) => shopRecords(asToday(book)),
    change: (book, changes) => changeShop(asToday(book), changes),
    isNew: holdsNothing(SHOP_BOOK),
  },
  uses: {
    records: photoRecords,
    change: changePhotos,
    isNew: (index) => !isRecord(index.copies),
  },
};

const FILES = DATA_FILES.flatMap(({ name, sync }: DataFile) => (sync ? { name, store: sync } : []));

const itemsIn = (store: Synced, content: Fields) =>
  new Map([...KINDS[store].records(content)].map(([key, value]) => [key, item(value, digest)]));

/** A data file's records: the marks of all, and the values of those that the head doesn't hold alike. */
export interface Compared {
  isNew: boolean;
  isGone: boolean;
  marks: Map<string, Marks>;
  values: Map<string, Rec>;
}

/** `size`: the file's length in bytes. */
export type Compare = (
  source: Source,
  there: ReadonlyMap<string, Marks>,
  size: number,
) => Promise<Compared | null>;

/** `known`: the records of the same file, where they were found already. */
export function readContent({ store, data, here }: Source, known?: Records | null): Content | null {
  const { backup, change, isNew } = KINDS[store];
  const { name } = FILES.find((file) => file.store === store)!;
  const opened = openText(join(data, name), SHORT_WAITS);
  if (opened.state === 'blocked') return null;
  const text = opened.state === 'read' ? opened.text : '';
  // A power cut may leave a file without its bytes.
  if (text === '' && backup && existsSync(join(data, backup))) return null;
  const raw = parse(text || '{}');
  if (!isRecord(raw)) return null;
  const content = toPortable(raw as Json, here) as Fields;
  return {
    ...(known ?? { items: itemsIn(store, content), isNew: isNew(raw), isGone: text === '' }),
    // The other computer's Pelmora may be an earlier one, which sends some paths whole.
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
        const marks = new Map([...there].map(([key, one]) => [key, one.marks]));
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

/** Null for what is no JSON. */
export function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
