import { attempt } from '../../../base/page/attempt.js';
import { calls } from '../../../base/page/bridge.js';
import type { PrinterCalls } from '../../../printer/core/channels.js';
import { onPlates } from '../../../studio/page/api.js';
import type { OrderView, ShopPrinter } from '../../core/channels.js';
import { back, orderOf, own, printerOf, reload, settled, shop, ST, whileBusy, type Work } from '../state.js';
import { piecesOf } from './order_pieces.js';
import { wanted } from './wanted.js';

const printer = calls<PrinterCalls>('printer');

type Tell = (line: string) => void;

export function setWork(id: string, work: Work): void {
  ST.work.set(id, work);
  own.redraw();
}

/** Makes everything that the order needs into one print file, sliced where its printer is known. */
export async function makeFile(id: string): Promise<void> {
  if (!orderOf(id) || ST.work.get(id)?.is === 'busy') return;
  await work(id, 'Getting the designs ready…', "The file couldn't be made.", async (tell) => {
    await settled();
    const order = orderOf(id);
    if (!order) throw new Error("That order isn't in your list anymore.");
    const pieces = await piecesOf(order, tell);
    const title = `order ${order.ref}`.trim();
    const { stl, colored, plates } = wanted(
      await onPlates(pieces, { title, bed: printerOf(order)?.preset?.bed }, tell),
      "The pieces couldn't be arranged on the plate.",
    );
    platesOf.set(id, plates);
    // Chosen while the pieces were made, perhaps.
    const sliced = await slice(order, stl, printerOf(orderOf(id)), plates, tell);
    const { note, ...file } = sliced;
    wanted(await attempt(back.order_file(id, { stl, colored, ...file })), "The file couldn't be made.");
    return note;
  });
}

/** How many plates the print files fill that were made since Pelmora started. */
export const platesOf = new Map<string, number>();

/** Slices the file that is there for the order's printer, which was chosen later or changed. */
export async function sliceFile(id: string): Promise<void> {
  if (!orderOf(id)?.file?.stl || ST.work.get(id)?.is === 'busy') return;
  await work(id, 'Slicing…', "Slicing didn't work.", (tell) => sliceAgain(id, tell));
}

/** The answer is what the seller should know, as why it couldn't be sliced. */
export async function sliceAgain(id: string, tell: Tell): Promise<string> {
  await settled();
  const order = orderOf(id);
  if (!order?.file?.stl) throw new Error("That order isn't in your list anymore.");
  const { stl, colored } = order.file;
  const { note, ...sliced } = await slice(order, stl, printerOf(order), platesOf.get(id) ?? 1, tell);
  wanted(await attempt(back.order_file(id, { stl, colored, ...sliced })), "Slicing didn't work.");
  return note;
}

/** Runs a job for an order; what it returns is the note, what it throws the sentence on the card. */
export async function work(
  id: string,
  first: string,
  sorry: string,
  job: (tell: Tell) => Promise<string>,
): Promise<void> {
  const tell = (line: string) => setWork(id, { is: 'busy', line });
  tell(first);
  await whileBusy(async () => {
    try {
      const note = await job(tell);
      await reload();
      setWork(id, { is: 'done', note });
    } catch (error) {
      setWork(id, { is: 'failed', error: (error instanceof Error && error.message) || sorry });
      await reload();
    }
  });
}

interface SlicedFile {
  job?: string;
  grams?: number | null;
  seconds?: number | null;
  note: string;
}

/** A file that can't be sliced here is still one that the owner's own slicer can open. */
async function slice(
  { ref }: OrderView,
  stl: string,
  chosen: ShopPrinter | undefined,
  plates: number,
  tell: Tell,
): Promise<SlicedFile> {
  const more = (first: string) =>
    plates > 1
      ? `This order needs ${plates} plates. ${first}; the other plates are in the same folder (Show in folder).`
      : '';
  const model = chosen?.preset?.printer;
  if (!model) {
    const hint =
      shop().printers.length > 0
        ? 'Pick a printer above to slice it too.'
        : 'The print file is ready: open it in your slicer, or save a printer in 3D Workshop > Print to send files from here.';
    return { note: `${more('This is plate 1')} ${hint}`.trim() };
  }
  tell(`Slicing for ${chosen.name}…`);
  const presets = await attempt(printer.presets());
  const answer = await attempt(
    printer.slice({
      files: [stl],
      preset: { ...(presets.ok && presets.last), printer: model },
      title: `order-${ref || 'file'}`,
    }),
  );
  if (answer.ok) {
    const { job, grams, seconds } = answer;
    return { job, grams, seconds, note: more('Plate 1 is sliced') };
  }
  const why = answer.error || 'Something went wrong.';
  const none = 'code' in answer && (answer.code === 'NO_SLICER' || answer.code === 'OLD_SLICER');
  return {
    note: `${none ? '' : "Slicing didn't work: "}${why} The print file is ready: open it in your slicer.`,
  };
}
