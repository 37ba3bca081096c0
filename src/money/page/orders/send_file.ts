import { sysText } from '../../../base/core/system_words.js';
import { PlainError } from '../../../base/core/plain_error.js';
import { attempt } from '../../../base/page/attempt.js';
import { calls, on } from '../../../base/page/bridge.js';
import { PRINTER_PROGRESS, type PrinterCalls } from '../../../printer/core/channels.js';
import { queuedWords, trustPlace } from '../../../printer/core/words.js';
import { isAlike } from '../../../printer/core/tables.js';
import type { OrderView, ShopPrinter } from '../../core/channels.js';
import { isOutdated } from '../../core/made_for.js';
import { PRINTED, STEPS } from '../../core/orders.js';
import { isToPrint, nextPlate } from '../../core/plates.js';
import { slicersHere, usualSlicer } from '../../../printer/page/api.js';
import { sliceNext } from './make_file.js';
import { wanted } from './wanted.js';
import { setWork, work } from './work.js';
import { back, orderOf, printerOf, shop, ST, stepOf } from '../state.js';
import { toast } from '../toast.js';

const printer = calls<PrinterCalls>('printer');

/** Printer to the order that is being sent to it. */
const SENDING = new Map<string, string>();
/** By order: the sliced file whose gap its seller was told of as they sent it. */
const TOLD = new Map<string, string>();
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
  // Another filament has to be loaded first.
  const material = plates.some((plate) => plate.material !== next.material) && next.material;
  const which = `plate ${plates.indexOf(next) + 1}${material ? ` (${material})` : ''}`;
  return `Send ${plates.length > 1 ? `${which} ` : ''}to ${name}`;
}

/** Sends the order's next plate to its printer, and starts it. */
export async function sendOrder(id: string): Promise<void> {
  const chosen = printerOf(orderOf(id));
  if (!chosen || ST.work.get(id)?.is === 'busy') return;
  const { name, kind } = chosen;
  // Later on its card says something else.
  const told = ST.work.get(id)?.is === 'failed' && TOLD.get(id);
  await work(id, `Sending to ${name}…`, 'Something went wrong. Try again.', async (tell) => {
    const plate = nextPlate(orderOf(id)?.file ?? null);
    if (!plate) throw new PlainError("All of this order's plates are printed, or being printed.");
    const jobOf = async () =>
      wanted(await attempt(back.plate_job(id, plate.id)), 'Something went wrong. Try again.');
    const sliced = await jobOf();
    let { job, gap } = sliced;
    let advice = '';
    if (!job || (chosen.preset?.printer && !isAlike(sliced, chosen.preset))) {
      // Only the first plate is sliced ahead, and sliced files are cleared at each start.
      const next = await sliceNext(id, tell);
      ({ job, gap } = await jobOf());
      if (!next.sliced || !job) throw new PlainError(next.note);
      advice = next.note;
      tell(`Sending to ${name}…`);
    }
    if (gap && told !== job) {
      TOLD.set(id, job);
      throw new PlainError(`${gap} To print it as it is, send it again.`);
    }
    SENDING.set(chosen.id, id);
    try {
      const whose = { order: id, plate: plate.id };
      const sent = await attempt(printer.send(chosen.id, job, { start: true, for: whose }));
      if (!sent.ok) {
        const why = sent.error || 'Something went wrong.';
        const code = 'code' in sent ? sent.code : undefined;
        const developer =
          kind === 'bambu' && !/^(?:ABORT$|CERT_|DEVELOPER$)/.test(code ?? '')
            ? ' On newer Bambu firmware, starting prints from other apps needs Developer Mode.'
            : '';
        throw new PlainError(why + trustPlace(why, code) + developer);
      }
      const good = sent.started
        ? `Sent to ${name}. Pelmora checks on it every 20 seconds and moves the order to ${STEPS[PRINTED].word} when everything is printed.`
        : sent.queued && queuedWords(name);
      if (good) return `${good} ${advice}`.trim();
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

/** Without a wanted one, the slicer that the owner uses. */
export async function openSlicer(order: OrderView, want?: 'bambu'): Promise<void> {
  const { ref, file } = order;
  const { stl, colored } = nextPlate(file) ?? file?.plates[0] ?? {};
  if (!stl) return;
  const { preset } = printerOf(order) ?? {};
  const found = want
    ? (await slicersHere()).list.find(({ id }) => id === want)
    : await usualSlicer(preset?.printer);
  const slicer = found?.id;
  if (!slicer)
    return toast(
      want
        ? sysText`Bambu Studio wasn't found on this PC. It's free from Bambu Lab's website. Or use Open in my slicer.`
        : sysText`No slicer was found on this PC. Use Show in folder instead.`,
      'bad',
    );
  const sorry = "The slicer couldn't be opened.";
  const answer = await attempt(
    plm.slicer.open({
      files: colored ? [colored, stl] : [stl],
      title: `order ${ref}`.trim(),
      slicer,
      ...(preset?.bed && { bed: preset.bed }),
    }),
    sorry,
  );
  if (!answer.ok) toast(answer.error || sorry, 'bad');
}
