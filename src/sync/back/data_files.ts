import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { openText, SHORT_WAITS } from '../../base/back/whole_file.js';
import { isRecord, type Fields, type Json } from '../../base/core/result.js';
import { changeOffice, isNewOffice, officeRecords } from '../core/office_records.js';
import { changePhotos, photoRecords } from '../core/photo_records.js';
import { fromPortable, toPortable, type Place } from '../core/portable.js';
import { item, type Changes, type Item, type Rec, type Store } from '../core/records.js';
import { changeShop, shopRecords } from '../core/shop_records.js';
import { digest } from './secrets.js';

/** A data file whose records sync. */
export interface DataFile {
  store: Store;
  path(): string;
  /** Null: it can't be used now, which must not look as if its records were removed. */
  read(): Content | null;
}

export interface Content {
  text: string;
  items: Map<string, Item>;
  /** It holds nothing of the owner's yet. */
  isNew: boolean;
  /** The file's text with these records changed. */
  changed(changes: Changes): string;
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

export function dataFiles(data: () => string, places: () => Place[], platform: string): DataFile[] {
  return KINDS.map(({ store, name, backup, records, change, isNew }) => {
    const path = () => join(data(), name);
    let last: Content | null = null;

    function read(): Content | null {
      const opened = openText(path(), SHORT_WAITS);
      if (opened.state === 'blocked') return null;
      if (opened.state === 'missing' && backup && existsSync(join(data(), backup))) return null;
      const text = opened.state === 'read' ? opened.text : '';
      if (last?.text === text) return last;
      const raw = parse(text || '{}');
      if (!isRecord(raw)) return null;
      const content = toPortable(raw as Json, places(), platform) as Fields;
      last = {
        text,
        items: new Map([...records(content)].map(([key, value]) => [key, item(value, digest)])),
        isNew: isNew(raw),
        changed: (changes) =>
          JSON.stringify(fromPortable(change(content, changes) as Json, places(), platform)),
      };
      return last;
    }
    return { store, path, read };
  });
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
