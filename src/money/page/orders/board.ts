import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import type { OrderView } from '../../core/channels.js';
import { orderFinder } from '../../core/find.js';
import { byDate, COLUMNS, STEPS, type Column } from '../../core/orders.js';
import { boardKeys } from './board_keys.js';
import { cardsToDraw, drawMore } from './column_part.js';
import { dropProps } from './drag.js';
import { pickOrders } from './import_sheet.js';
import { ordersOffBoard } from './older.js';
import { orderCard } from './order_card.js';
import { openSale } from './sale_sheet.js';
import { sign } from '../signs.js';
import { own, shop, ST, stepOf } from '../state.js';

export function boardTab(): Drawn {
  const { board } = shop();
  const columns = byStep(board);
  const cards = COLUMNS.flatMap((step) => columns[step]);
  if (!cards.some(({ id }) => id === ST.card)) ST.card = cards[0]?.id ?? null;
  return [
    el(
      'div.board-bar',
      { key: 'bar' },
      press('Add an order', () => openSale()),
      press('Import orders', pickOrders),
      el(
        'div.modal-search',
        el('input.input', {
          type: 'search',
          placeholder: 'Find by number, buyer, item, date',
          'aria-label': 'Find an order',
          value: ST.q,
          oninput: ({ target }: Event) => {
            ST.q = (target as HTMLInputElement).value;
            own.redraw();
          },
        }),
      ),
      el('span.hint.push', `${board.length} on the board · shipped orders leave it after 14 days`),
    ),
    ordersOffBoard(),
    el(
      'div.board',
      { key: 'board', class: ST.order ? 'beside-panel' : '', onkeydown: boardKeys },
      COLUMNS.map((step) => column(step, columns[step])),
    ),
  ];
}

/** Groups the orders that match the search by column, newest first. */
function byStep(board: readonly OrderView[]): Record<Column, OrderView[]> {
  const columns = Object.fromEntries(COLUMNS.map((step): [string, OrderView[]] => [step, []])) as Record<
    Column,
    OrderView[]
  >;
  for (const order of board.filter(orderFinder(ST.q))) columns[stepOf(order) as Column]?.push(order);
  for (const orders of Object.values(columns)) orders.sort(byDate).reverse();
  return columns;
}

function column(step: Column, orders: readonly OrderView[]): Drawn {
  const { word, icon } = STEPS[step];
  return el(
    'section.column',
    { key: step, 'aria-label': word, ...dropProps(step) },
    el('h3', sign(icon), el('span.grow', word), el('span.num', orders.length)),
    orders.length > 0
      ? el(
          'ul',
          { 'data-step': step, onscroll: (event: Event) => drawMore(step, event) },
          cardsToDraw(step, orders).map(orderCard),
        )
      : el('p.hint', { key: 'none' }, step === 'new' ? 'New orders land here.' : '—'),
  );
}
