import { sysText } from '../../../base/core/system_words.js';
import { PlainError } from '../../../base/core/plain_error.js';
import type { Failure } from '../../../base/core/result.js';
import { attempt } from '../../../base/page/attempt.js';
import { calls, on } from '../../../base/page/bridge.js';
import { PRINTER_PROGRESS, type PrinterCalls, type PrinterKind } from '../../../printer/core/channels.js';
import { queuedWords, trustPlace } from '../../../printer/core/words.js';
import { isAlike } from '../../../printer/core/tables.js';
import type { OrderView, ShopPrinter } from '../../core/channels.js';
import { isOutdated } from '../../core/made_for.js';
import { PRINTED, STEPS } from '../../core/orders.js';
import { isToPrint, nextPlate } from '../../core/plates.js';
import { slicersHere, usualSlicer } from '../../../printer/page/api.js';
import { riskOf, sliceNext } from './make_file.js';
import { orThrow } from './or_throw.js';
import { runJob, setWork } from './work.js';
import { back, orderOf, printerOf, shop, ST, stepOf } from '../state.js';
import { toast } from '../toast.js';

const printer = calls<PrinterCalls>('printer');

/** The orders that are being sent right now, by printer id. */
const SENDING = new Map<string, string>();
/** By the job of a sliced file: why its print may fail. Empty once the seller has chosen to print it as it is. */
const warnings = new Map<string, string>();
/** By order id: the plate that the last warning on the order's card is about. */
const warnedPlates = new Map<string, string>();
on(PRINTER_PROGRESS, (event) => {
  const order = event.what === 'send' && SENDING.get(event.id);
  if (order) setWork(order, { is: 'busy', line: `Sending… ${Math.round(event.pct)}%` });
});

export const mayPrint = (order: OrderView): boolean => isToPrint({ ...order, status: stepOf(order) });

export const canSend = (order: OrderView): boolean =>
  mayPrint(order) && nextPlate(order.file) !== undefined && !isOutdated(order, shop());

export function sendLabel({ file }: OrderView, { name }: ShopPrinter): string {
  const { plates } = file!;
  const next = nextPlate(file)!;
  // If the plates take different filaments, the label names the one to load first. A plate that is sent from here is
  // printed in its main color.
  const isMixed = plates.some(({ color, material }) => color || material !== next.material);
  const filament = [next.color?.split(' + ')[0], next.material].filter(Boolean).join(' ');
  const plateName = `plate ${plates.indexOf(next) + 1}${isMixed && filament ? ` (${filament})` : ''}`;
  return `Send ${plates.length > 1 ? `${plateName} ` : ''}to ${name}`;
}

/** Sends the order's next plate to its printer and starts the print. */
export async function sendOrder(id: string): Promise<void> {
  const chosen = printerOf(orderOf(id));
  const work = ST.work.get(id);
  if (!chosen || work?.is === 'busy') return;
  const { name, kind } = chosen;
  // The seller has read the warning only if the order's card still shows it.
  const shown = work?.is === 'failed' ? work.error : '';
  await runJob(id, `Sending to ${name}…`, 'Something went wrong. Try again.', async (onProgress) => {
    const plate = nextPlate(orderOf(id)?.file ?? null);
    if (!plate) throw new PlainError("All of this order's plates are printed, or being printed.");
    const loadJob = async () =>
      orThrow(await attempt(back.plate_job(id, plate.id)), 'Something went wrong. Try again.');
    const sliced = await loadJob();
    let { job } = sliced;
    let risk = riskOf(sliced);
    let warning = (job && warnings.get(job)) ?? risk;
    let advice = '';
    if (!job || (chosen.preset?.printer && !isAlike(sliced, chosen.preset))) {
      // Only one plate is sliced in advance, and sliced files are deleted whenever Pelmora starts.
      const next = await sliceNext(id, onProgress);
      ({ job } = await loadJob());
      if (!next.sliced || !job) throw new PlainError(next.note);
      advice = next.note;
      risk = next.risk ?? '';
      warning = risk && next.note;
      onProgress(`Sending to ${name}…`);
    }
    if (warning && !(shown.startsWith(risk) && warnedPlates.get(id) === plate.id)) {
      warnings.set(job, warning);
      warnedPlates.set(id, plate.id);
      throw new PlainError(`${warning} To print it as it is, send it again.`);
    }
    warnings.set(job, '');
    SENDING.set(chosen.id, id);
    try {
      const plateOf = { order: id, plate: plate.id };
      const sent = await attempt(printer.send(chosen.id, job, { start: true, for: plateOf }));
      if (!sent.ok) throw new PlainError(whyNotSent(sent, kind));
      const success = sent.started
        ? `Sent to ${name}. Pelmora checks on it every 20 seconds and moves the order to ${STEPS[PRINTED].word} when everything is printed.`
        : sent.queued && queuedWords(name);
      if (success) return `${success} ${advice}`.trim();
      throw new PlainError(
        sent.busy
          ? `${name} is busy with another print, so this one didn't start. Its file is on the printer: start it there later, or send it again. Pelmora follows it either way.`
          : `The file is on ${name}, but the print didn't start. Look at the printer, then start it there or send it again. Pelmora follows it either way.`,
      );
    } finally {
      SENDING.delete(chosen.id);
    }
  });
}

function whyNotSent({ error, code = '' }: Failure & { code?: string }, kind: PrinterKind): string {
  const reason = error || 'Something went wrong.';
  const developerHint =
    kind === 'bambu' && !/^(?:ABORT$|CERT_|DEVELOPER$)/.test(code)
      ? ' On newer Bambu firmware, starting prints from other apps needs Developer Mode.'
      : '';
  return reason + trustPlace(reason, code) + developerHint;
}

/** Opens the next plate in the slicer `wantedId`, or in the one that the owner usually uses. */
export async function openSlicer(order: OrderView, wantedId?: 'bambu'): Promise<void> {
  const { ref, file } = order;
  const { stl, colored } = nextPlate(file) ?? file?.plates[0] ?? {};
  if (!stl) return;
  const { preset } = printerOf(order) ?? {};
  const found = wantedId
    ? (await slicersHere()).list.find(({ id }) => id === wantedId)
    : await usualSlicer(preset?.printer);
  const slicer = found?.id;
  if (!slicer)
    return toast(
      wantedId
        ? sysText`Bambu Studio wasn't found on this PC. It's free from Bambu Lab's website. Or use Open in my slicer.`
        : sysText`No slicer was found on this PC. Use Show in folder instead.`,
      'bad',
    );
  const defaultError = "The slicer couldn't be opened.";
  const answer = await attempt(
    plm.slicer.open({
      files: colored ? [colored, stl] : [stl],
      title: `order ${ref}`.trim(),
      slicer,
      ...(preset?.bed && { bed: preset.bed }),
    }),
    defaultError,
  );
  if (!answer.ok) toast(answer.error || defaultError, 'bad');
}
