import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { NEED_WORDS } from '../../../printer/core/words.js';
import type { Source } from '../../core/book.js';
import type { OrderView } from '../../core/channels.js';
import { doubtsOf } from '../../core/merge_orders.js';
import { money } from '../../core/moneycalc.js';
import { COLUMNS, STEPS, wantedIn, type Column } from '../../core/orders.js';
import { otherCurrency } from '../../core/other_currency.js';
import { isPrinting, isStarted, nextPlate } from '../../core/plates.js';
import { dragProps } from './drag.js';
import { outdatedWarning, printProgress, reprintProgress, unprintedWarning } from './live.js';
import { makeFile } from './make_file.js';
import { plateNeeds } from './plate_needs.js';
import { canSend, sendLabel, sendOrder } from './send_file.js';
import { move } from './move.js';
import { openOrder, openShipping } from './open_order.js';
import { arrow } from '../signs.js';
import { costsMissing, own, printerOf, shop, ST, stepOf } from '../state.js';
import { shortDayOf, shortRef } from '../words.js';

export const SRC: Readonly<Record<Source, string>> = {
  etsy: 'Etsy',
  tiktok: 'TikTok',
  manual: 'By hand',
};

export const columnBeside = (order: OrderView, by: 1 | -1): Column | undefined =>
  COLUMNS[COLUMNS.indexOf(stepOf(order) as Column) + by];

/**
 * Moves the order to the next column. For Shipped, it only opens the panel, because the seller has to type the
 * tracking number first.
 */
export async function moveForward(order: OrderView): Promise<void> {
  const to = columnBeside(order, 1);
  if (to === 'shipped') await openShipping(order.id);
  else if (to) await move(order.id, to);
}

export async function moveBack(order: OrderView): Promise<void> {
  const to = columnBeside(order, -1);
  if (to) await move(order.id, to);
}

export function orderCard(order: OrderView): Drawn {
  const { id, source, ref, date, buyer } = order;
  const items = wantedIn(order.items);
  const step = stepOf(order);
  const [previous, next] = [columnBeside(order, -1), columnBeside(order, 1)];
  const warning = outdatedWarning(order) || unprintedWarning(order);
  // The Tab key stops at only one card, because a board may have hundreds. The arrow keys move to the others.
  const tabindex = id === ST.card ? 0 : -1;
  return el(
    'li.card.order-card',
    {
      key: id,
      'data-id': id,
      tabindex,
      class: id === ST.order ? 'open' : '',
      'aria-current': id === ST.order ? 'true' : undefined,
      onclick: ({ target }: MouseEvent) => {
        if (!(target as Element).closest('button')) void openOrder(id);
      },
      onfocus: () => {
        if (ST.card === id) return;
        ST.card = id;
        own.redraw();
      },
      ...dragProps(id),
    },
    el('p', { title: ref ? `Order #${ref}` : undefined }, SRC[source], ' ', el('b', shortRef(ref))),
    el('p.hint', [shortDayOf(date), buyer].filter(Boolean).join(' · ')),
    el(
      'ul.order-items',
      items
        .slice(0, 3)
        .map((item, i) => el('li', { key: i }, filamentDots(order, i), `${item.qty} × ${item.name}`)),
      items.length > 3 && el('li', { key: 'more' }, `and ${items.length - 3} more`),
    ),
    pills(order),
    step === 'printing'
      ? printProgress(order)
      : isPrinting({ ...order, status: step }) && reprintProgress(order),
    warning && el('p.message.warn', { key: 'changed' }, warning),
    doubtsOf(order).map((doubt) => el('p.message.warn', { key: doubt }, doubt)),
    workMessage(order),
    sendNextButton(order, tabindex),
    el(
      'div.order-moves',
      previous &&
        press(arrow('left'), () => moveBack(order), 'small', {
          key: 'back',
          tabindex,
          title: 'Move back a step',
          'aria-label': `Move order ${ref} back to ${STEPS[previous].word}`,
        }),
      step === 'new' &&
        press(
          'Make the file',
          () => {
            void openOrder(id);
            void makeFile(id);
          },
          'small',
          { key: 'make', tabindex, disabled: ST.work.get(id)?.is === 'busy' },
        ),
      next &&
        press([STEPS[next].button, arrow('right')], () => moveForward(order), 'small push', {
          key: 'next',
          tabindex,
        }),
    ),
  );
}

/** Dots in the colors of the filament to load for an item. A dashed dot means that the item has no product yet. */
export function filamentDots({ items, spools: toLoad }: OrderView, i: number): Drawn {
  const { products, spools } = shop();
  const product = products.some(({ id }) => id === items[i]!.productId);
  const colors = toLoad[i]!.map((spool) => spools.find(({ id }) => id === spool));
  return el(
    'span.filament-dots',
    { 'aria-hidden': 'true' },
    product
      ? colors
          .slice(0, 4)
          .map((spool, i) => el('i', { key: i, style: { background: spool?.hex ?? '#b9b2a4' } }))
      : el('i.unlinked', { key: 'none' }),
  );
}

function pills(order: OrderView): Drawn {
  const { codes, file, tracking, shipping } = order;
  const { profit } = order.money;
  const currency = otherCurrency(order, shop().settings);
  const missing = costsMissing(wantedIn(order.items));
  // If a buyer has changed a name, the order has two codes for one piece.
  const personalized = Math.min(codes.length, order.money.qty);
  return el(
    'p.order-pills',
    el(
      'span.tag',
      {
        class: profit < 0 ? 'bad' : 'good',
        title: missing
          ? "Some costs aren't counted: an item isn't linked to a product, or its product lacks filament or a part."
          : undefined,
      },
      `${missing || currency ? '≈ ' : ''}${money(profit)} profit${shipping > 0 ? ' before postage' : ''}`,
    ),
    currency && el('span.tag', `Paid in ${currency}`),
    personalized > 0 &&
      el('span.tag.blue', personalized === 1 ? 'Personalized' : `${personalized} personalized`),
    file && el('span.tag', file.plates.some(({ sliced }) => sliced) ? 'Sliced' : 'STL ready'),
    tracking && el('span.tag', 'Tracking added'),
  );
}

/** The button that sends the next plate, for orders whose printing has begun. */
function sendNextButton(order: OrderView, tabindex: number): Drawn {
  const { id, file } = order;
  const printer = printerOf(order);
  if (!isStarted(file) || !printer?.preset?.printer || !canSend(order) || ST.work.get(id)?.is === 'busy')
    return null;
  // Slicing would spoil this plate. Only the order's panel explains how to print it instead, so it can only be sent
  // from there.
  const [need] = plateNeeds(nextPlate(file)!);
  if (need) return el('p.message.warn', { key: 'need' }, NEED_WORDS[need].title);
  return press(sendLabel(order, printer), () => sendOrder(id), 'small block', { key: 'send', tabindex });
}

function workMessage({ id }: OrderView): Drawn {
  const work = ST.work.get(id);
  if (work?.is === 'busy') return el('p.message.spinner', { key: 'work' }, work.line || 'Working…');
  return work?.is === 'failed' && el('p.message.bad', { key: 'work' }, work.error);
}
