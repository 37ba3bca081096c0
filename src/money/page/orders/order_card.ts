import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { NEED_WORDS } from '../../../printer/core/words.js';
import type { Source } from '../../core/book.js';
import type { OrderView } from '../../core/channels.js';
import { doubtsOf } from '../../core/joined_order.js';
import { money } from '../../core/moneycalc.js';
import { COLUMNS, STEPS, wantedIn, type Column } from '../../core/orders.js';
import { otherCurrency } from '../../core/other_currency.js';
import { isPrinting, isStarted, nextPlate } from '../../core/plates.js';
import { dragged } from './drag.js';
import { changedWords, liveLine, onceMoreLine, unprintedWords } from './live.js';
import { makeFile } from './make_file.js';
import { plateNeeds } from './plate_needs.js';
import { canSend, sendLabel, sendOrder } from './send_file.js';
import { move } from './move.js';
import { openOrder, openShipping } from './open_order.js';
import { arrow } from '../signs.js';
import { costsMissing, own, printerOf, shop, ST, stepOf } from '../state.js';
import { shortRef, shortWhen } from '../words.js';

export const SRC: Readonly<Record<Source, string>> = { etsy: 'Etsy', tiktok: 'TikTok', manual: 'By hand' };

export const neighbour = (order: OrderView, by: 1 | -1): Column | undefined =>
  COLUMNS[COLUMNS.indexOf(stepOf(order) as Column) + by];

/** What the card's button to the right does: a parcel is shipped with its tracking number. */
export async function goOn(order: OrderView): Promise<void> {
  const to = neighbour(order, 1);
  if (to === 'shipped') await openShipping(order.id);
  else if (to) await move(order.id, to);
}

export async function goBack(order: OrderView): Promise<void> {
  const to = neighbour(order, -1);
  if (to) await move(order.id, to);
}

export function orderCard(order: OrderView): Drawn {
  const { id, source, ref, date, buyer } = order;
  const items = wantedIn(order.items);
  const step = stepOf(order);
  const [last, next] = [neighbour(order, -1), neighbour(order, 1)];
  const changed = changedWords(order) || unprintedWords(order);
  // One card at a time is in the way of the Tab key; the arrows go to the others.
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
      ...dragged(id),
    },
    el('p', { title: ref ? `Order #${ref}` : undefined }, SRC[source], ' ', el('b', shortRef(ref))),
    el('p.hint', [shortWhen(date), buyer].filter(Boolean).join(' · ')),
    el(
      'ul.order-items',
      items.slice(0, 3).map((item, i) => el('li', { key: i }, dots(order, i), `${item.qty} × ${item.name}`)),
      items.length > 3 && el('li', { key: 'more' }, `and ${items.length - 3} more`),
    ),
    pills(order),
    step === 'printing' ? liveLine(order) : isPrinting({ ...order, status: step }) && onceMoreLine(order),
    changed && el('p.message.warn', { key: 'changed' }, changed),
    doubtsOf(order).map((doubt) => el('p.message.warn', { key: doubt }, doubt)),
    workLine(order),
    sendRest(order, tabindex),
    el(
      'div.order-moves',
      last &&
        press(arrow('left'), () => goBack(order), 'small', {
          key: 'back',
          tabindex,
          title: 'Move back a step',
          'aria-label': `Move order ${ref} back to ${STEPS[last].word}`,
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
        press([STEPS[next].button, arrow('right')], () => goOn(order), 'small push', {
          key: 'next',
          tabindex,
        }),
    ),
  );
}

/** The filament to load; a dashed dot where the item has no product yet. */
export function dots({ items, spools: own }: OrderView, i: number): Drawn {
  const { products, spools } = shop();
  const product = products.some(({ id }) => id === items[i]!.productId);
  const colors = own[i]!.map((spool) => spools.find(({ id }) => id === spool));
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
  const paidIn = otherCurrency(order, shop().settings);
  const missing = costsMissing(wantedIn(order.items));
  // A name that was changed has two codes.
  const personal = Math.min(codes.length, order.money.qty);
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
      `${missing || paidIn ? '≈ ' : ''}${money(profit)} profit${shipping > 0 ? ' before postage' : ''}`,
    ),
    paidIn && el('span.tag', `Paid in ${paidIn}`),
    personal > 0 && el('span.tag.blue', personal === 1 ? 'Personalized' : `${personal} personalized`),
    file && el('span.tag', file.plates.some(({ sliced }) => sliced) ? 'Sliced' : 'STL ready'),
    tracking && el('span.tag', 'Tracking added'),
  );
}

/** One click goes on with an order that was begun. */
function sendRest(order: OrderView, tabindex: number): Drawn {
  const { id, file } = order;
  const printer = printerOf(order);
  if (!isStarted(file) || !printer?.preset?.printer || !canSend(order) || ST.work.get(id)?.is === 'busy')
    return null;
  // Such a plate is sent from the panel, which tells the way that works.
  const [need] = plateNeeds(nextPlate(file)!);
  if (need) return el('p.message.warn', { key: 'need' }, NEED_WORDS[need].title);
  return press(sendLabel(order, printer), () => sendOrder(id), 'small block', { key: 'send', tabindex });
}

function workLine({ id }: OrderView): Drawn {
  const work = ST.work.get(id);
  if (work?.is === 'busy') return el('p.message.spinner', { key: 'work' }, work.line || 'Working…');
  return work?.is === 'failed' && el('p.message.bad', { key: 'work' }, work.error);
}
