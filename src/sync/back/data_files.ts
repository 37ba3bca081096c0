import { existsSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { openText, SHORT_WAITS } from '../../base/back/whole_file.js';
import { fields } from '../../base/core/read.js';
import { isRecord, type Fields, type Json } from '../../base/core/result.js';
import { changeOffice, isNewOffice, officeRecords } from '../core/office_records.js';
import { changePhotos, photoRecords } from '../core/photo_records.js';
import { fromPortable, toPortable, type Place } from '../core/portable.js';
import { item, type Changes, type Item, type Marks, type Rec, type Store } from '../core/records.js';
import { changeShop, shopRecords } from '../core/shop_records.js';
import { digest } from './secrets.js';

/** A data file whose records sync. */
export interface DataFile {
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
  store: Store;
  data: string;
  places: Place[];
  platform: string;
}

interface Kind {
  store: Store;
  name: string;
  /** While this is there, a missing file isn't an empty one. */
  backup?: string;
  records: (content: Fields) => Map<string, Rec>;
  change: (content: Fields, changes: Changes) => Fields;
  isNew: (content: Fields) => boolean;
}

const KINDS: Kind[] = [
  {
    store: 'office',
    name: 'state.json',
    backup: 'state.bak.json',
    records: officeRecords,
    change: changeOffice,
    isNew: isNewOffice,
  },
  {
    store: 'shop',
    name: 'money.json',
    backup: 'money.json.bak1',
    records: shopRecords,
    change: changeShop,
    isNew: (book) => Object.values(book).every((part) => !Array.isArray(part) || part.length === 0),
  },
  {
    store: 'uses',
    name: 'libphoto_index.json',
    records: photoRecords,
    change: changePhotos,
    isNew: (index) => !isRecord(index.copies),
  },
];

const kindOf = (store: Store) => KINDS.find((kind) => kind.store === store)!;

const itemsIn = (store: Store, content: Fields) =>
  new Map([...kindOf(store).records(content)].map(([key, value]) => [key, item(value, digest)]));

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

export function readContent({ store, data, places, platform }: Source): Content | null {
  const { name, backup, change, isNew } = kindOf(store);
  const opened = openText(join(data, name), SHORT_WAITS);
  if (opened.state === 'blocked') return null;
  const text = opened.state === 'read' ? opened.text : '';
  // A power cut may leave a file without its bytes.
  if (text === '' && backup && existsSync(join(data, backup))) return null;
  const raw = parse(text || '{}');
  if (!isRecord(raw)) return null;
  const content = toPortable(raw as Json, places, platform) as Fields;
  return {
    items: itemsIn(store, content),
    isNew: isNew(raw),
    isGone: text === '',
    changed: (changes) => JSON.stringify(fromPortable(change(content, changes) as Json, places, platform)),
  };
}

export function dataFiles(
  data: () => string,
  places: () => Place[],
  platform: string,
  compare: Compare,
): DataFile[] {
  return KINDS.map(({ store, name }) => {
    const path = () => join(data(), name);
    const source = (): Source => ({ store, data: data(), places: places(), platform });
    let seen = '';
    let last: Records | null = null;
    return {
      store,
      path,
      read: () => readContent(source()),
      itemsOf: (content) => itemsIn(store, fields(toPortable(content as Json, places(), platform))),
      async look(there, version) {
        const now = statSync(path(), { throwIfNoEntry: false });
        const state = now ? [version, now.ino, now.size, now.mtimeMs].join() : '';
        if (state && state === seen) return last;
        const marks = new Map([...there].map(([key, one]) => [key, one.marks]));
        const found = await compare(source(), marks, now?.size ?? 0);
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
        seen = found ? state : '';
        return last;
      },
    };
  });
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
