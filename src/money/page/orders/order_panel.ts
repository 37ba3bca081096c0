import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { tickOf } from '../../../base/page/kit/form.js';
import { sidePanel } from '../../../base/page/kit/places.js';
import type { OrderView } from '../../core/channels.js';
import { doubtsOf, LOOKS_FAILED } from '../../core/joined_order.js';
import { money } from '../../core/moneycalc.js';
import { otherValue } from '../../core/other_value.js';
import { COLUMNS, isShipped, isSummaryLine, STEPS, wantedOf } from '../../core/orders.js';
import { hasBegun, isOnPrinter } from '../../core/plates.js';
import { productFrom } from '../products/products.js';
import { moneyPart } from './order_money.js';
import { printPart } from './order_print.js';
import { dots, neighbour, SRC } from './order_card.js';
import { isFollowed, plateLine } from './live.js';
import { move, saveTracking } from './move.js';
import { closeOrder } from './open_order.js';
import { orderNote } from './order_note.js';
import { buyerPieces } from './pieces.js';
import { openSale } from './sale_sheet.js';
import { sendButton, sends } from '../sends.js';
import { sign } from '../signs.js';
import { back, change, orderOf, own, shop, ST, stepOf } from '../state.js';
import { when } from '../words.js';

/** One order, over the right side of the board. */
export function orderPanel(): Drawn {
  const order = orderOf(ST.order);
  if (!order) return null;
  const { id, ref, source, date, buyer } = order;
  const cancelled = stepOf(order) === 'cancelled';
  return sidePanel({
    key: id,
    title: ref ? `Order #${ref}` : 'Order',
    about: [SRC[source], when(date), buyer].filter(Boolean).join(' · '),
    onclose: closeOrder,
    content: [
      cancelled &&
        el(
          'p.notice',
          { key: 'cancelled' },
          el('b', 'Canceled.'),
          ' It counts in none of your sums. To bring it back, pick its step.',
        ),
      cancelled && isOnPrinter(order) && stillPrinted(order),
      doubtsPart(order),
      stepRow(order),
      part(
        'Items',
        order.items.map((_, i) => itemRow(order, i)),
        buyerPieces(order),
        orderNote(order.note),
      ),
      !cancelled && [
        part('Print', printPart(order)),
        part('Ship', shipRow(order)),
        part('Money', moneyPart(order)),
      ],
      el(
        'div.row',
        { key: 'end' },
        press('Edit order', () => openSale(order)),
        !cancelled && press(STEPS.cancelled.button, () => move(id, 'cancelled'), 'quiet'),
        press('Remove order', () => remove(order), 'quiet remove push'),
      ),
    ],
  });
}

function stillPrinted(order: OrderView): Drawn {
  const plates = order.file!.plates.filter(({ state }) => state === 'printing');
  return el(
    'div.notice.stack',
    { key: 'going' },
    el('b', "It's still being printed"),
    plates.map((plate) => [
      plateLine(order, plate),
      // The printer, or the computer that sent it, may be gone for good.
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

/** What two computers knew differently of the order. */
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
      const [key = ''] = Object.entries(order.doubts ?? {}).find(([, one]) => one === doubt) ?? [];
      const other = otherValue(key, doubt);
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

const part = (title: string, ...content: Drawn[]): Drawn =>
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

/** Items that aren't to be remembered, by order and place. */
const once = new Set<string>();

/** Products that an item's list shows while its owner is still going through it, by order and place. */
const shown = new Map<string, string>();

function itemRow(order: OrderView, i: number): Drawn {
  const item = order.items[i]!;
  const { name, qty, variations, sku, total, productId } = item;
  const left = wantedOf(item);
  const key = `${order.id} ${i}`;
  const isLinked = shop().products.some(({ id }) => id === productId);
  const linked = isLinked ? productId! : '';
  const leave = (isPicked: boolean) => {
    const product = shown.get(key);
    if (!shown.delete(key)) return false;
    if (!isPicked || product === linked) own.redraw();
    else void change(back.order_link(order.id, i, product || null, !once.has(key)));
    return true;
  };
  // Of an open list, the browser tells Escape only when the key is let go.
  const onkey = (event: KeyboardEvent) => {
    const isPicked = event.key === 'Enter';
    if ((isPicked || event.key === 'Escape') && leave(isPicked)) event.preventDefault();
  };
  return el(
    'div.order-item',
    { key: i },
    el(
      'p.row',
      dots(order, i),
      el('span.grow', `${left || qty} × ${name}`),
      left < qty && el('span.tag.bad', left > 0 ? `${qty - left} more canceled` : 'Canceled'),
      el('b.num', money(total)),
    ),
    (variations || sku) && el('p.hint', [variations, sku && `SKU ${sku}`].filter(Boolean).join(' · ')),
    el(
      'div.row',
      el(
        'select.input.grow',
        {
          'aria-label': `Product for ${name}`,
          value: shown.get(key) ?? linked,
          // Keys change it on their way, and so does Escape in an open list. What was picked there ends in a click, but for a
          // Mac's list and what no hand has changed.
          oninput: ({ target, isTrusted }: Event) => {
            shown.set(key, (target as HTMLSelectElement).value);
            if (!isTrusted || navigator.userAgent.includes('Mac OS')) leave(true);
          },
          onclick: ({ target }: Event) => !(target as Element).matches(':open') && leave(true),
          onblur: () => leave(true),
          onkeydown: onkey,
          onkeyup: onkey,
        },
        el('option', { value: '' }, 'Not linked (costs not counted)'),
        shop().products.map((product) => el('option', { key: product.id, value: product.id }, product.name)),
      ),
      tickOf('Remember for next time', !once.has(key), (on) => {
        if (on) once.delete(key);
        else once.add(key);
        own.redraw();
      }),
    ),
    !isLinked &&
      !isSummaryLine(name) &&
      el(
        'div',
        { key: 'new' },
        press('New product from this item', () => productFrom(item), 'small'),
      ),
  );
}

function shipRow(order: OrderView): Drawn {
  const { id, tracking } = order;
  const step = stepOf(order);
  const save = () => (isShipped(step) ? change(saveTracking(id), 'Saved.') : move(id, 'shipped'));
  return el(
    'form.row',
    sends(save),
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
    sendButton(
      isShipped(step) ? 'Save' : 'Save and mark shipped',
      neighbour(order, 1) === 'shipped' ? 'primary' : '',
    ),
  );
}

async function remove(order: OrderView): Promise<void> {
  const { id, ref, file } = order;
  // What failed or was stopped took filament, too.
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
