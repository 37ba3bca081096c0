import { attempt } from '../../../base/page/attempt.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import type { OrderView, ShopState } from '../../core/channels.js';
import { isOnPrinter } from '../../core/plates.js';
import { back, own, shop, ST } from '../state.js';
import { openOrder } from './open_order.js';
import { count, fullDayOf, shortRef } from '../words.js';

const FEW = 4;
/** The most orders that `back.orders` returns. */
const SEARCH_LIMIT = 300;

let lastSearch: { q: string; book: ShopState | null } = { q: '', book: null };
let timer = 0;
let hasMore = false;
/** Keys of the rows that show all their orders. */
const expandedRows = new Set<string>();

/**
 * Searches for orders that have left the board, because buyers may write about them months later. Searches again when
 * the text or the shop's data has changed.
 */
function searchOffBoard(): void {
  const q = ST.q.trim();
  if (lastSearch.q === q && lastSearch.book === shop()) return;
  if (lastSearch.q !== q) expandedRows.delete('older');
  lastSearch = { q, book: shop() };
  clearTimeout(timer);
  if (q.length < 2) {
    ST.found = [];
    return;
  }
  timer = window.setTimeout(async () => {
    const answer = await attempt(back.orders(q));
    if (!answer.ok || lastSearch.q !== q) return;
    const onBoard = new Set(shop().board.map(({ id }) => id));
    ST.found = answer.orders.filter(({ id }) => !onBoard.has(id)).reverse();
    hasMore = answer.orders.length === SEARCH_LIMIT;
    own.redraw();
  }, 250);
}

/**
 * Rows above the board for orders that aren't on it: search results, and canceled orders that need the seller's
 * attention.
 */
export function ordersOffBoard(): Drawn {
  searchOffBoard();
  const { asked } = shop();
  const stillPrinting = asked.filter(isOnPrinter);
  return [
    orderRow('going', 'Canceled, but still being printed:', stillPrinting),
    orderRow(
      'asked',
      'Canceled, but not everywhere:',
      asked.filter((order) => !stillPrinting.includes(order)),
    ),
    orderRow('older', 'Not on the board:', ST.found),
  ];
}

function orderRow(key: string, title: string, orders: readonly OrderView[]): Drawn {
  if (orders.length === 0) return null;
  return el(
    'div.row.older',
    { key },
    el('b', title),
    orders
      .slice(0, expandedRows.has(key) ? SEARCH_LIMIT : FEW)
      .map(({ id, ref, buyer, date, status, statusWord }) =>
        el(
          'button.chip',
          { key: id, type: 'button', 'data-id': id, onclick: () => openOrder(id) },
          [shortRef(ref), buyer, fullDayOf(date), status === 'cancelled' && statusWord]
            .filter(Boolean)
            .join(' · '),
        ),
      ),
    orders.length > FEW &&
      !expandedRows.has(key) &&
      el(
        'button.link',
        { key: 'more', type: 'button', onclick: () => (expandedRows.add(key), own.redraw()) },
        `and ${count(orders.length - FEW, 'order')} more`,
      ),
    key === 'older' &&
      hasMore &&
      expandedRows.has(key) &&
      el('span.hint', { key: 'further' }, 'Add a month or a year to find older ones.'),
  );
}
