import { attempt } from '../../../base/page/attempt.js';
import { el, type Drawn } from '../../../base/page/draw.js';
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

export function olderOrders(): Drawn {
  const { older } = ST;
  if (older.length === 0) return null;
  return el(
    'div.row.older',
    { key: 'older' },
    el('b', 'Not on the board:'),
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
