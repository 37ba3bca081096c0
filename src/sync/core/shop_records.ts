import { fields, list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import type { Changes, Rec } from './records.js';

const LISTS = ['spools', 'parts', 'packaging', 'products', 'orders'];

/** The shop book's records. The book's version is one too: books of two versions never mix. */
export function shopRecords(book: Fields): Map<string, Rec> {
  const records = new Map<string, Rec>();
  const add = (key: string, value: unknown) => isRecord(value) && records.set(key, value as Rec);
  if (book.v !== undefined) add('book/version', { v: book.v });
  add('settings/shop', book.settings);
  for (const [shop, table] of Object.entries(fields(book.fees))) add(`fees/${shop}`, table);
  for (const name of LISTS)
    for (const one of list(book[name])) if (idOf(one)) add(`${name}/${idOf(one)}`, one);
  return records;
}

export function changeShop(book: Fields, changes: Changes): Fields {
  const next: Fields = { ...book };
  const fees = new Map(Object.entries(fields(book.fees)));
  const lists = new Map(
    LISTS.map((name) => [name, new Map(list(book[name]).map((one) => [idOf(one), one]))]),
  );
  for (const [key, value] of changes) {
    const [kind = '', id = ''] = key.split('/');
    const records = kind === 'fees' ? fees : lists.get(kind);
    if (value) records?.set(id, value);
    else records?.delete(id);
    if (key === 'settings/shop' && value) next.settings = value;
    if (key === 'book/version' && value) next.v = value.v;
  }
  next.fees = Object.fromEntries(fees);
  for (const [name, records] of lists) next[name] = [...records.values()];
  return next;
}

function idOf(one: unknown): string {
  return text(fields(one).id);
}
