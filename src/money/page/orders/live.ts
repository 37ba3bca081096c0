import { el, type Drawn } from '../../../base/page/draw.js';
import type { Plate } from '../../core/book.js';
import type { OrderView } from '../../core/channels.js';
import { FILE_OUTDATED, isOutdated } from '../../core/made_for.js';
import { isFinished, PRINTED, STEPS } from '../../core/orders.js';
import { isHalfPrinted, isPrinted, isPrinting, isToPrint, nextPlate } from '../../core/plates.js';
import { shop } from '../state.js';
import { duration } from '../words.js';

const printerName = (id?: string | null) => shop().printers.find((one) => one.id === id)?.name;

export function printProgress(order: OrderView): Drawn {
  const { file, printer } = order;
  const plates = file?.plates ?? [];
  const printed = plates.filter(({ state }) => state === 'printed');
  const active = plates.filter((plate) => plate.state !== 'printed' && plateWords(order, plate));
  const words =
    printed.length > 0
      ? printedWords(order)
      : active.length === 0 &&
        `${printer ? `On ${printerName(printer) ?? 'its printer'}` : 'Printing'} · move it to ${STEPS[PRINTED].word} when it's finished`;
  return el(
    'div.order-live',
    { key: 'live' },
    words && el('p', { key: 'words' }, words),
    active.map((plate) => {
      const name = plates.length > 1 && plateName(plates, plate);
      return plateProgress(order, plate, name ? `${name}: ` : '');
    }),
  );
}

/** The progress of an order that was finished already and is printed again, e.g. because the parcel got lost. */
export const reprintProgress = (order: OrderView): Drawn =>
  el(
    'div.order-live',
    { key: 'live' },
    order.file!.plates.map((plate) => plateProgress(order, plate, 'Once more: ')),
  );

/**
 * Returns e.g. "Plate 2" or, with `withTotal`, "Plate 2 of 3". Returns an empty string if the file has a single plate.
 * Plates with `extra` aren't counted: another computer printed them without knowing this file.
 */
export function plateName(plates: readonly Plate[], plate: Plate, withTotal = false): string {
  const counted = plates.filter(({ extra }) => !extra);
  if (plate.extra) return 'Printed once more';
  return counted.length > 1
    ? `Plate ${counted.indexOf(plate) + 1}${withTotal ? ` of ${counted.length}` : ''}`
    : '';
}

/**
 * Returns a warning if the order was changed after its file was made, or an empty string. Without the warning, a
 * buyer who has corrected a name would still get the old one.
 */
export function outdatedWarning(order: OrderView): string {
  if (!isOutdated(order, shop())) return '';
  return !isToPrint(order)
    ? `${FILE_OUTDATED} Compare the piece with the order before you ship it.`
    : `${FILE_OUTDATED} Make the file again.`;
}

/**
 * Returns a message for each product in the order's file whose 3D file has a newer version, as long as the order can
 * still be printed from that.
 */
export function newerVersionNotes(order: OrderView): string[] {
  const { file } = order;
  if (!isToPrint(order) || !nextPlate(file) || outdatedWarning(order)) return [];
  const productIds = file!.madeFor?.pieces.flatMap(({ code, productId }) => (code === null ? productId : []));
  return shop().products.flatMap(({ id, newer }) => (newer && productIds?.includes(id) ? newer : []));
}

/**
 * Returns a warning if a shipped order has unprinted plates, or an empty string. This happens because an imported
 * orders file marks an order as shipped as soon as its label is bought. There is no warning if the seller had already
 * moved the order past Printing: then the pieces exist.
 */
export function unprintedWarning({ status, history, file }: OrderView): string {
  if (status !== 'shipped' || isToPrint({ status, file })) return '';
  if (isFinished(history.at(-2)?.s ?? 'new') || !isHalfPrinted(file)) return '';
  const { plates } = file!;
  const unprinted = plates.flatMap(({ state }, i) => (state === 'printed' ? [] : [i + 1]));
  const which =
    unprinted.length > 1
      ? `${unprinted.length} of ${plates.length} plates are`
      : plates.length > 1
        ? `Plate ${unprinted[0]} of ${plates.length} is`
        : 'Its plate is';
  return `${which} still unprinted. To finish the order, move it back to Printing.`;
}

/** Returns e.g. "Plate 1 of 3 is printed". */
function printedWords(order: OrderView): string {
  const file = order.file!;
  const plates = file.plates.filter(({ extra }) => !extra);
  if (isPrinted(file))
    return isOutdated(order, shop()) ? 'Printed' : `It's printed · move it to ${STEPS[PRINTED].word}`;
  const printed = plates.flatMap(({ state }, i) => (state === 'printed' ? [i + 1] : []));
  return printed.length === 1
    ? `Plate ${printed[0]} of ${plates.length} is printed`
    : `${printed.length} of ${plates.length} plates are printed`;
}

/** A plate's state in words, with a progress bar if its printer reports the progress. */
export function plateProgress(order: OrderView, plate: Plate, prefix = ''): Drawn {
  const live = order.live[plate.id];
  const words = plateWords(order, plate);
  const progress = plate.state === 'printing' && !live?.error ? live?.progress : null;
  return [
    progress != null &&
      el('progress.progress', { key: `${plate.id} bar`, value: progress / 100, 'aria-label': 'Printed' }),
    el('p', { key: plate.id, class: isBad(order, plate) ? 'message bad' : '' }, prefix, words || 'To print'),
  ];
}

const isBad = ({ live }: OrderView, { id, state }: Plate): boolean =>
  ['stopped', 'failed', 'unknown'].includes(state) || (state === 'printing' && Boolean(live[id]?.error));

/** Whether a printer reports the progress of this plate. If not, only the seller can say how the print ended. */
export const isFollowed = ({ live }: OrderView, { id, state }: Plate): boolean =>
  state === 'printing' && live[id] !== undefined && !live[id].error && !live[id].waits;

function plateWords({ live, status, file }: OrderView, { id, state }: Plate): string {
  const report = live[id];
  const printer = printerName(report?.printer) ?? 'the printer';
  switch (state) {
    case 'todo':
      return report?.waits ? `Its file is on ${printer}: start it there, or send it again` : '';
    case 'printed':
      return 'Printed';
    case 'stopped':
      return 'The print was stopped';
    case 'failed':
      return 'The printer stopped with a problem';
    case 'unknown':
      return "Pelmora isn't sure how the print ended: look at the printer";
    case 'printing':
      // No printer reports on this plate anymore, because the order was moved out of Printing.
      if (!report && !isPrinting({ status, file }))
        return 'It was still printing when the order was moved: look at the printer';
      if (!report) return "Sent from another computer, which says when it's printed";
      if (report.waits) return `Waits for its turn on ${printer}`;
      if (report.error) return `${printer}: ${report.error}`;
      if (!report.state) return `Sent to ${printer} · checking how it's going…`;
      return [
        printer,
        report.state,
        report.progress != null && `${Math.round(report.progress)}%`,
        report.minutesLeft != null && `${duration(report.minutesLeft / 60)} left`,
      ]
        .filter(Boolean)
        .join(' · ');
  }
}
