import { fields, list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import type { Plate } from './book.js';
import { BOOK_VERSION } from './book_version.js';
import type { StockLine } from './orders.js';
import { isAgain } from './plate_id.js';
import type { EarlierFile } from './counts.js';
import { FINISHING, isDone, usedByPlates } from './used.js';

/*
 * Up to version 4 of the shop's book an order had what it needed when it was finished in `taken`, with what its plates' last
 * prints took, and all of its prints in `prints`. There "sent pl1" was what else an earlier print file had used, with its
 * pieces noted as if they were stock of their product's id: `spools` broke, `parts` were kept, and `packaging` was sent.
 */

/** Whether a book, or a shop as it is synced, still has them so. */
export const isEarlier = (version: unknown): boolean => typeof version === 'number' && version < 35;

export const asToday = (book: Fields): Fields =>
  isEarlier(book.v)
    ? {
        ...book,
        v: BOOK_VERSION,
        orders: list(book.orders).map(orderToday),
        removed: list(book.removed).map(orderToday),
      }
    : book;

export function orderToday(order: unknown): Fields {
  const { taken, prints, unsettled: _, ...rest } = fields(order);
  if (rest.used) return rest;
  const file = fields(rest.file);
  const plates = list(file.plates) as Plate[];
  const used: Record<string, StockLine[]> = {};
  const pieces: Record<string, EarlierFile['pieces']> = {};
  for (const [name, value] of Object.entries(fields(prints))) {
    // The seller took back that such a plate was printed.
    if (plates.some(({ id }) => isAgain(id, name))) continue;
    const lines = list(value) as StockLine[];
    const isPiece = ({ id }: StockLine) => name.startsWith('sent ') && id.startsWith('pd');
    used[nameToday(name)] = lines.filter((line) => !isPiece(line));
    for (const { id, kind, amount } of lines.filter(isPiece)) {
      const { made, sent } = (pieces[name.slice(5)] ??= {})[id] ?? { made: 0, sent: 0 };
      pieces[name.slice(5)]![id] = { made: made + amount, sent: sent + (kind === 'packaging' ? amount : 0) };
    }
  }
  const instead = list(file.instead).map(text);
  const others = Object.keys(pieces).filter((id) => !instead.includes(id));
  const earlier = [...others, ...instead].map((id) => ({ id, pieces: pieces[id] ?? {} }));
  const today: Fields = {
    ...rest,
    used,
    ...(isRecord(rest.file) && { file: { ...file, earlier } }),
    ...(rest.forgone !== undefined && { forgone: list(rest.forgone).map((deed) => nameToday(text(deed))) }),
  };
  if (!isDone(today)) return today;
  const printed = usedByPlates(today).map((line) => ({ ...line, amount: -line.amount }));
  return { ...today, used: { ...used, [FINISHING]: [...(list(taken) as StockLine[]), ...printed] } };
}

const nameToday = (name: string): string => name.replace(/^sent /, 'file ');
