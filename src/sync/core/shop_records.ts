import { fields, list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import type { Changes, Rec } from './records.js';

/** Lists in the order that the owner made; a record of its own keeps it. */
const ARRANGED = ['spools', 'parts', 'packaging', 'products'];
const LISTS = [...ARRANGED, 'orders'];

/** The shop book's records. The book's version is one too: books of two versions never mix. */
export function shopRecords(book: Fields): Map<string, Rec> {
  const records = new Map<string, Rec>();
  const add = (key: string, value: unknown) => isRecord(value) && records.set(key, value as Rec);
  if (book.v !== undefined) add('book/version', { v: book.v });
  add('settings/shop', book.settings);
  for (const [shop, table] of Object.entries(fields(book.fees))) add(`fees/${shop}`, table);
  for (const name of LISTS)
    for (const one of list(book[name])) if (idOf(one)) add(`${name}/${idOf(one)}`, one);
  const order = ARRANGED.map((name) => [name, list(book[name]).map(idOf).join(' ')]).filter(([, ids]) => ids);
  if (order.length > 0) add('order/shop', Object.fromEntries(order));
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
  const order = fields(changes.get('order/shop'));
  for (const [name, records] of lists) {
    const ids = text(order[name]).split(' ');
    const place = new Map(ids.map((id, i) => [id, i]));
    const at = (one: unknown) =>
      name === 'orders' ? Number(fields(one).added) || 0 : (place.get(idOf(one)) ?? ids.length);
    next[name] = [...records.values()].sort((a, b) => at(a) - at(b));
  }
  return next;
}

function idOf(one: unknown): string {
  return text(fields(one).id);
}
