import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { tickOf } from '../../../base/page/kit/form.js';
import { sidePanel } from '../../../base/page/kit/places.js';
import type { OrderView } from '../../core/channels.js';
import { doubtsOf, LOOKS_FAILED } from '../../core/merge_orders.js';
import { money } from '../../core/moneycalc.js';
import { otherValue } from '../../core/other_value.js';
import { COLUMNS, isShipped, isSummaryLine, STEPS, wantedOf } from '../../core/orders.js';
import { hasBegun, isOnPrinter } from '../../core/plates.js';
import { addProductFrom } from '../products/products.js';
import { moneyPart } from './order_money.js';
import { printPart } from './order_print.js';
import { columnBeside, filamentDots, SRC } from './order_card.js';
import { isFollowed, plateProgress } from './live.js';
import { move, saveTracking } from './move.js';
import { closeOrder } from './open_order.js';
import { orderNote } from './order_note.js';
import { buyerPieces } from './buyer_pieces.js';
import { openSale } from './sale_sheet.js';
import { formProps, submitButton } from '../form_props.js';
import { sign } from '../signs.js';
import { back, change, orderOf, own, shop, ST, stepOf } from '../state.js';
import { fullDayOf } from '../words.js';

export function orderPanel(): Drawn {
  const order = orderOf(ST.order);
  if (!order) return null;
  const { id, ref, source, date, buyer } = order;
  const isCanceled = stepOf(order) === 'cancelled';
  return sidePanel({
    key: id,
    title: ref ? `Order #${ref}` : 'Order',
    about: [SRC[source], fullDayOf(date), buyer].filter(Boolean).join(' · '),
    onclose: closeOrder,
    content: [
      isCanceled &&
        el(
          'p.notice',
          { key: 'cancelled' },
          el('b', 'Canceled.'),
          ' It counts in none of your sums. To bring it back, pick its step.',
        ),
      isCanceled && isOnPrinter(order) && stillPrinting(order),
      doubtsPart(order),
      stepRow(order),
      section(
        'Items',
        order.items.map((_, i) => itemRow(order, i)),
        buyerPieces(order),
        orderNote(order.note),
      ),
      !isCanceled && [
        section('Print', printPart(order)),
        section('Ship', shipRow(order)),
        section('Money', moneyPart(order)),
      ],
      el(
        'div.row',
        { key: 'end' },
        press('Edit order', () => openSale(order)),
        !isCanceled && press(STEPS.cancelled.button, () => move(id, 'cancelled'), 'quiet'),
        press('Remove order', () => remove(order), 'quiet remove push'),
      ),
    ],
  });
}

function stillPrinting(order: OrderView): Drawn {
  const plates = order.file!.plates.filter(({ state }) => state === 'printing');
  return el(
    'div.notice.stack',
    { key: 'going' },
    el('b', "It's still being printed"),
    plates.map((plate) => [
      plateProgress(order, plate),
      // The end of this print may never be reported: its printer may have been removed, or it was sent from a computer
      // that is no longer used. So the seller can end it by hand.
      !isFollowed(order, plate) &&
        el(
          'div',
          { key: `${plate.id} over` },
          press("It's over", () => change(back.plate_is(order.id, plate.id, 'todo')), 'small'),
        ),
    ]),
    el('p', 'Stop the print on the printer, or let it finish.'),
  );
}

/** Questions for the seller about changes to the order that two computers made at once. */
function doubtsPart(order: OrderView): Drawn {
  const doubts = doubtsOf(order);
  if (doubts.length === 0) return null;
  return el(
    'div.notice.stack',
    { key: 'doubts' },
    el(
      'b',
      doubts.every((doubt) => doubt === LOOKS_FAILED)
        ? 'Its print may have failed'
        : 'Changed on two computers',
    ),
    doubts.map((doubt) => {
      const other = otherValue(order.doubts, doubt);
      return el(
        'div.row',
        { key: doubt },
        el('p.grow', doubt),
        other &&
          press(
            'Use that instead',
            () => change(back.order_save({ id: order.id, ...other }), 'Changed on all your computers.'),
            'small',
          ),
      );
    }),
    el(
      'div',
      press(
        "It's right as it is",
        () => change(back.order_save({ id: order.id, settled: true }), 'Settled on all your computers.'),
        'small',
      ),
    ),
  );
}

const section = (title: string, ...content: Drawn[]): Drawn =>
  el('section.order-part', { key: title }, el('h4', title), content);

function stepRow(order: OrderView): Drawn {
  const now = stepOf(order);
  return el(
    'div.order-steps',
    { key: 'steps', role: 'group', 'aria-label': 'Step' },
    COLUMNS.map((step) =>
      el(
        'button',
        {
          key: step,
          type: 'button',
          'aria-current': step === now ? 'step' : undefined,
          onclick: () => step !== now && void move(order.id, step),
        },
        sign(STEPS[step].icon),
        STEPS[step].word,
      ),
    ),
  );
}

const pickKey = ({ id }: OrderView, i: number): string => `${id} ${i}`;

/** The `pickKey` of each item for which "Remember for next time" is turned off. */
const oneTimePicks = new Set<string>();

/** By `pickKey`: the product that is selected in the item's list, but not saved yet. */
const unsavedPicks = new Map<string, string>();

function itemRow(order: OrderView, i: number): Drawn {
  const item = order.items[i]!;
  const { name, qty, variations, sku, total, productId } = item;
  const toMake = wantedOf(item);
  const key = pickKey(order, i);
  const isLinked = shop().products.some(({ id }) => id === productId);
  return el(
    'div.order-item',
    { key: i },
    el(
      'p.row',
      filamentDots(order, i),
      el('span.grow', `${toMake || qty} × ${name}`),
      toMake < qty && el('span.tag.bad', toMake > 0 ? `${qty - toMake} more canceled` : 'Canceled'),
      el('b.num', money(total)),
    ),
    (variations || sku) && el('p.hint', [variations, sku && `SKU ${sku}`].filter(Boolean).join(' · ')),
    el(
      'div.row',
      productPicker(order, i, isLinked ? productId! : ''),
      tickOf('Remember for next time', !oneTimePicks.has(key), (on) => {
        if (on) oneTimePicks.delete(key);
        else oneTimePicks.add(key);
        own.redraw();
      }),
    ),
    !isLinked &&
      !isSummaryLine(name) &&
      el(
        'div',
        { key: 'new' },
        press('New product from this item', () => addProductFrom(item), 'small'),
      ),
  );
}

/** The list in which the seller picks the product for an item. `linkedId`: the current one, or an empty string. */
function productPicker(order: OrderView, i: number, linkedId: string): Drawn {
  const key = pickKey(order, i);
  const finishPick = (isConfirmed: boolean) => {
    const product = unsavedPicks.get(key);
    if (!unsavedPicks.delete(key)) return false;
    if (!isConfirmed || product === linkedId) own.redraw();
    else void change(back.order_link(order.id, i, product || null, !oneTimePicks.has(key)));
    return true;
  };
  // While a select's list is open, Escape causes only a keyup event.
  const onkey = (event: KeyboardEvent) => {
    const isConfirmed = event.key === 'Enter';
    if ((isConfirmed || event.key === 'Escape') && finishPick(isConfirmed)) event.preventDefault();
  };
  return el(
    'select.input.grow',
    {
      'aria-label': `Product for ${order.items[i]!.name}`,
      value: unsavedPicks.get(key) ?? linkedId,
      // The event alone doesn't mean that the seller has decided: arrow keys change the value at each step, and
      // Escape in an open list changes it back. The choice is saved on the click that closes the list. There is
      // no such click on a Mac, nor for a value that a script has set.
      oninput: ({ target, isTrusted }: Event) => {
        unsavedPicks.set(key, (target as HTMLSelectElement).value);
        if (!isTrusted || navigator.userAgent.includes('Mac OS')) finishPick(true);
      },
      onclick: ({ target }: Event) => !(target as Element).matches(':open') && finishPick(true),
      onblur: () => finishPick(true),
      onkeydown: onkey,
      onkeyup: onkey,
    },
    el('option', { value: '' }, 'Not linked (costs not counted)'),
    shop().products.map((product) => el('option', { key: product.id, value: product.id }, product.name)),
  );
}

function shipRow(order: OrderView): Drawn {
  const { id, tracking } = order;
  const step = stepOf(order);
  const save = () => (isShipped(step) ? change(saveTracking(id), 'Saved.') : move(id, 'shipped'));
  return el(
    'form.row',
    formProps(save),
    el('input.input.grow#shopTracking', {
      maxlength: 60,
      autocomplete: 'off',
      placeholder: 'Type the tracking number',
      'aria-label': 'Tracking number',
      value: ST.tracking.get(id) ?? tracking,
      oninput: ({ target }: Event) => {
        ST.tracking.set(id, (target as HTMLInputElement).value);
        own.redraw();
      },
    }),
    submitButton(
      isShipped(step) ? 'Save' : 'Save and mark shipped',
      columnBeside(order, 1) === 'shipped' ? 'primary' : '',
    ),
  );
}

async function remove(order: OrderView): Promise<void> {
  const { id, ref, file } = order;
  // Failed and stopped prints have used filament, too.
  const stock = hasBegun(file)
    ? 'Filament that was printed stays used; its parts and packaging go back to your stock.'
    : 'What it used goes back to your stock.';
  const yes = await own.office.confirm({
    title: 'Remove order',
    text: `Remove ${ref ? `order ${ref}` : 'this order'} from your shop book? ${stock}${isOnPrinter(order) ? " It's still being printed: stop that on the printer, or let it finish." : ''}`,
    yes: 'Remove',
  });
  if (!yes) return;
  if (await change(back.order_remove(id))) closeOrder();
}
