import { attempt } from '../../../base/page/attempt.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import type { OrderView } from '../../core/channels.js';
import { isOnPrinter } from '../../core/plates.js';
import { back, own, shop, ST } from '../state.js';
import { openOrder } from './open_order.js';
import { count, shortRef, when } from '../words.js';

const MOST = 4;
let waiting = 0;

/** Buyers also write about orders that have long left the board. */
export function lookForOlder(): void {
  clearTimeout(waiting);
  const q = ST.q.trim();
  if (q.length < 2) {
    ST.older = [];
    return;
  }
  waiting = window.setTimeout(async () => {
    const answer = await attempt(back.orders(q));
    if (!answer.ok || ST.q.trim() !== q) return;
    const here = new Set(shop().board.map(({ id }) => id));
    ST.older = answer.orders.filter(({ id }) => !here.has(id)).reverse();
    own.redraw();
  }, 250);
}

/** Those beside the board: what the search finds, and canceled ones that somebody still has to look at. */
export function olderOrders(): Drawn {
  const { asked } = shop();
  const going = asked.filter(isOnPrinter);
  return [
    beside('going', 'Canceled, but still being printed:', going),
    beside(
      'asked',
      'Canceled, but not everywhere:',
      asked.filter((order) => !going.includes(order)),
    ),
    beside('older', 'Not on the board:', ST.older),
  ];
}

function beside(key: string, title: string, older: readonly OrderView[]): Drawn {
  if (older.length === 0) return null;
  return el(
    'div.row.older',
    { key },
    el('b', title),
    older
      .slice(0, MOST)
      .map(({ id, ref, buyer, date, status, statusWord }) =>
        el(
          'button.chip',
          { key: id, type: 'button', 'data-id': id, onclick: () => openOrder(id) },
          [shortRef(ref), buyer, when(date), status === 'cancelled' && statusWord]
            .filter(Boolean)
            .join(' · '),
        ),
      ),
    older.length > MOST && el('span.hint', `and ${count(older.length - MOST, 'order')} more`),
  );
}
