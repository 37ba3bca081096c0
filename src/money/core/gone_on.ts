import { fields, list } from '../../base/core/read.js';
import type { Json } from '../../base/core/result.js';
import { canonical } from '../../sync/core/records.js';
import type { ShopOrder } from './book.js';
import { isBefore } from './orders.js';

/** Why an order must not be printed here: it has gone on `there`, on another computer. */
export function goneOn(here: object, there: object | null): string {
  const known = new Set(list(fields(here).history).map((step) => canonical(step as Json)));
  const news = list(fields(there).history).filter((step) => !known.has(canonical(step as Json)));
  const step = (news as ShopOrder['history']).findLast(({ s }) => s === fields(there).status)?.s;
  if (!step || isBefore(step, 'printing')) return '';
  const what =
    step === 'cancelled' ? 'was canceled' : step === 'printing' ? 'is being printed' : 'is finished';
  return `This order ${what} on another computer. In a moment you see it here, too.`;
}
