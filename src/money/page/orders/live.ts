import { el, type Drawn } from '../../../base/page/draw.js';
import type { Plate } from '../../core/book.js';
import type { OrderView } from '../../core/channels.js';
import { CHANGED, isOutdated } from '../../core/made_for.js';
import { isMade, PRINTED, STEPS } from '../../core/orders.js';
import { isHalfPrinted, isPrinted, isPrinting, isToPrint, nextPlate } from '../../core/plates.js';
import { shop } from '../state.js';
import { hm } from '../words.js';

const printerName = (id?: string | null) => shop().printers.find((one) => one.id === id)?.name;

/** How the order's prints are going, for its card. */
export function liveLine(order: OrderView): Drawn {
  const { file, printer } = order;
  const plates = file?.plates ?? [];
  const printed = plates.filter(({ state }) => state === 'printed');
  const shown = plates.filter((plate) => plate.state !== 'printed' && plateWords(order, plate));
  const words =
    printed.length > 0
      ? printedWords(order)
      : shown.length === 0 &&
        `${printer ? `On ${printerName(printer) ?? 'its printer'}` : 'Printing'} · move it to ${STEPS[PRINTED].word} when it's finished`;
  return el(
    'div.order-live',
    { key: 'live' },
    words && el('p', { key: 'words' }, words),
    shown.map((plate) => {
      const name = plates.length > 1 && plateName(plates, plate);
      return plateLine(order, plate, name ? `${name}: ` : '');
    }),
  );
}

/** The same for what is printed once more after its order was sent. */
export const onceMoreLine = (order: OrderView): Drawn =>
  el(
    'div.order-live',
    { key: 'live' },
    order.file!.plates.map((plate) => plateLine(order, plate, 'Once more: ')),
  );

/** Empty for the only one. What another computer prints of the order, not knowing of this file, is none of its plates. */
export function plateName(plates: readonly Plate[], plate: Plate, isOf = false): string {
  const own = plates.filter(({ extra }) => !extra);
  if (plate.extra) return 'Printed once more';
  return own.length > 1 ? `Plate ${own.indexOf(plate) + 1}${isOf ? ` of ${own.length}` : ''}` : '';
}

/** Who changes a name late gets the old one otherwise. */
export function changedWords(order: OrderView): string {
  if (!isOutdated(order, shop())) return '';
  return !isToPrint(order)
    ? `${CHANGED} Compare the piece with the order before you ship it.`
    : `${CHANGED} Make the file again.`;
}

/** Of products in its file that there is a newer version of, while that can still be printed. */
export function newerWords(order: OrderView): string[] {
  const { file } = order;
  if (!isToPrint(order) || !nextPlate(file) || changedWords(order)) return [];
  const plain = file!.madeFor?.pieces.flatMap(({ code, productId }) => (code === null ? productId : []));
  return shop().products.flatMap(({ id, newer }) => (newer && plain?.includes(id) ? newer : []));
}

/** An orders file ships an order when its label is bought. Who moved it on from Printing has seen its pieces. */
export function unprintedWords({ status, history, file }: OrderView): string {
  if (status !== 'shipped' || isToPrint({ status, file })) return '';
  if (isMade(history.at(-2)?.s ?? 'new') || !isHalfPrinted(file)) return '';
  const { plates } = file!;
  const open = plates.flatMap(({ state }, i) => (state === 'printed' ? [] : [i + 1]));
  const which =
    open.length > 1
      ? `${open.length} of ${plates.length} plates are`
      : plates.length > 1
        ? `Plate ${open[0]} of ${plates.length} is`
        : 'Its plate is';
  return `${which} still unprinted. To finish the order, move it back to Printing.`;
}

/** "Plate 1 of 3 is printed" */
function printedWords(order: OrderView): string {
  const file = order.file!;
  const plates = file.plates.filter(({ extra }) => !extra);
  if (isPrinted(file))
    return isOutdated(order, shop()) ? 'Printed' : `It's printed · move it to ${STEPS[PRINTED].word}`;
  const done = plates.flatMap(({ state }, i) => (state === 'printed' ? [i + 1] : []));
  return done.length === 1
    ? `Plate ${done[0]} of ${plates.length} is printed`
    : `${done.length} of ${plates.length} plates are printed`;
}

/** A plate's words, with a bar while its printer tells how far it is. */
export function plateLine(order: OrderView, plate: Plate, before = ''): Drawn {
  const live = order.live[plate.id];
  const words = plateWords(order, plate);
  const progress = plate.state === 'printing' && !live?.error ? live?.progress : null;
  return [
    progress != null &&
      el('progress.progress', { key: `${plate.id} bar`, value: progress / 100, 'aria-label': 'Printed' }),
    el('p', { key: plate.id, class: isBad(order, plate) ? 'message bad' : '' }, before, words || 'To print'),
  ];
}

const isBad = ({ live }: OrderView, { id, state }: Plate): boolean =>
  ['stopped', 'failed', 'unknown'].includes(state) || (state === 'printing' && Boolean(live[id]?.error));

/** Its printer tells how the print goes. Else only the seller can. */
export const isFollowed = ({ live }: OrderView, { id, state }: Plate): boolean =>
  state === 'printing' && live[id] !== undefined && !live[id].error && !live[id].waits;

function plateWords({ live, status, file }: OrderView, { id, state }: Plate): string {
  const now = live[id];
  const printer = printerName(now?.printer) ?? 'the printer';
  switch (state) {
    case 'todo':
      return now?.waits ? `Its file is on ${printer}: start it there, or send it again` : '';
    case 'printed':
      return 'Printed';
    case 'stopped':
      return 'The print was stopped';
    case 'failed':
      return 'The printer stopped with a problem';
    case 'unknown':
      return "Pelmora isn't sure how the print ended: look at the printer";
    case 'printing':
      // Who moved the order judges its print from then on.
      if (!now && !isPrinting({ status, file }))
        return 'It was still printing when the order was moved: look at the printer';
      if (!now) return "Sent from another computer, which says when it's printed";
      if (now.waits) return `Waits for its turn on ${printer}`;
      if (now.error) return `${printer}: ${now.error}`;
      if (!now.state) return `Sent to ${printer} · checking how it's going…`;
      return [
        printer,
        now.state,
        now.progress != null && `${Math.round(now.progress)}%`,
        now.minutesLeft != null && `${hm(now.minutesLeft / 60)} left`,
      ]
        .filter(Boolean)
        .join(' · ');
  }
}
