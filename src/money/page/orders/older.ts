import { attempt } from '../../../base/page/attempt.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import type { OrderView, ShopState } from '../../core/channels.js';
import { isOnPrinter } from '../../core/plates.js';
import { back, own, shop, ST } from '../state.js';
import { openOrder } from './open_order.js';
import { count, shortRef, when } from '../words.js';

const MOST = 4;
/** As many as the book hands out at once. */
const FOUND = 300;

let asked: { q: string; book: ShopState | null } = { q: '', book: null };
let waiting = 0;
let more = false;
/** The rows that are shown whole. */
const whole = new Set<string>();

/** Buyers also write about orders that have long left the board. They are looked for again whenever the book has changed. */
function lookForOlder(): void {
  const q = ST.q.trim();
  if (asked.q === q && asked.book === shop()) return;
  if (asked.q !== q) whole.delete('older');
  asked = { q, book: shop() };
  clearTimeout(waiting);
  if (q.length < 2) {
    ST.older = [];
    return;
  }
  waiting = window.setTimeout(async () => {
    const answer = await attempt(back.orders(q));
    if (!answer.ok || asked.q !== q) return;
    const here = new Set(shop().board.map(({ id }) => id));
    ST.older = answer.orders.filter(({ id }) => !here.has(id)).reverse();
    more = answer.orders.length === FOUND;
    own.redraw();
  }, 250);
}

/** Those beside the board: what the search finds, and canceled ones that somebody still has to look at. */
export function olderOrders(): Drawn {
  lookForOlder();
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
      .slice(0, whole.has(key) ? FOUND : MOST)
      .map(({ id, ref, buyer, date, status, statusWord }) =>
        el(
          'button.chip',
          { key: id, type: 'button', 'data-id': id, onclick: () => openOrder(id) },
          [shortRef(ref), buyer, when(date), status === 'cancelled' && statusWord]
            .filter(Boolean)
            .join(' · '),
        ),
      ),
    older.length > MOST &&
      !whole.has(key) &&
      el(
        'button.link',
        { key: 'more', type: 'button', onclick: () => (whole.add(key), own.redraw()) },
        `and ${count(older.length - MOST, 'order')} more`,
      ),
    key === 'older' &&
      more &&
      whole.has(key) &&
      el('span.hint', { key: 'further' }, 'Add a month or a year to find older ones.'),
  );
}
