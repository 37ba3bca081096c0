import { attempt } from '../../../base/page/attempt.js';
import { calls } from '../../../base/page/bridge.js';
import type { Result } from '../../../base/core/result.js';
import { coloredFile } from '../../../models/core/model.js';
import type { PersonalizeCalls } from '../../../personalize/core/channels.js';
import { doubtQuestion, doubtsOf } from '../../../personalize/core/doubts.js';
import type { OrderRow, ReadyRow } from '../../../personalize/core/order_row.js';
import { pieceFile } from '../../../personalize/page/api.js';
import type { PrinterCalls } from '../../../printer/core/channels.js';
import { onPlates } from '../../../studio/page/api.js';
import type { OrderView, ShopPrinter } from '../../core/channels.js';
import type { OrderItem } from '../../core/orders.js';
import { back, orderOf, own, printerOf, reload, settled, shop, ST, whileBusy, type Work } from '../state.js';
import { withNotesCodes } from './whose_codes.js';

const personalize = calls<PersonalizeCalls>('personalize');
const printer = calls<PrinterCalls>('printer');

interface Piece {
  stl: string;
  /** The same with its colors. */
  colored?: string | null;
  name: string;
  count: number;
}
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
    const { pieces, left } = await piecesOf(order, tell);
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
    return left.length > 0
      ? `${note} The codes in the note weren't made, as they name no item: paste them into Sell personalized.`.trim()
      : note;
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

export function wanted<T extends object>(answer: Result<T>, sorry: string): { ok: true } & T {
  if (!answer.ok) throw new Error(answer.error || sorry);
  return answer;
}

async function piecesOf(order: OrderView, tell: Tell): Promise<{ pieces: Piece[]; left: string[] }> {
  const rows = new Map<string, OrderRow>();
  for (const code of order.codes) {
    const answer = wanted(await attempt(personalize.decode(code)), "The personalization code can't be read.");
    if (answer.rows[0]) rows.set(code, answer.rows[0]);
  }
  const hasFile = (item: OrderItem) => Boolean(productOf(item)?.model);
  const { items, left } = withNotesCodes(order, (code) => rows.get(code)?.ok === true, hasFile);
  if (left.length > 0 && items.some((item) => item.codes.length === 0 && !hasFile(item)))
    throw new Error(
      "The note's code doesn't say which item it is for. Give the other items a product with a 3D file (under Items): the code then belongs to the one that is left.",
    );
  const ready: { row: ReadyRow; count: number }[] = [];
  const pieces: Piece[] = [];
  for (const item of items) {
    const { codes, qty } = item;
    if (codes.length === 0) pieces.push(productPiece(item));
    for (const code of codes)
      ready.push({ row: await agreedTo(code, rows.get(code)), count: codes.length === 1 ? qty : 1 });
  }
  for (const { row, count } of ready) {
    tell(`Making ${row.designName}…`);
    // Made in Sell personalized already, perhaps. Who makes the order's file again wants a new one.
    const made = !order.file && row.made?.stl ? { files: row.made } : null;
    const { files } = made ?? wanted(await pieceFile(row, tell), "The file couldn't be made.");
    if (!files.stl) throw new Error("The file couldn't be saved.");
    pieces.push({ stl: files.stl, colored: coloredFile(files), name: row.designName, count });
  }
  if (pieces.length === 0) throw new Error('This order has nothing to print.');
  return { pieces, left };
}

/** What a code asks for, once the seller has looked at what is doubtful about it. */
async function agreedTo(code: string, row: OrderRow | undefined): Promise<ReadyRow> {
  if (!row?.ok) {
    const way = row?.typo
      ? " Ask your buyer for it, and paste the right one into the order's note (Edit order)."
      : '';
    throw new Error(`Code ${code}: ${row?.error ?? "It can't be read."}${way}`);
  }
  if (!row.flagged || row.made) return row;
  if (await own.office.confirm(doubtQuestion(row))) return row;
  throw new Error(`"${row.texts.filter(Boolean).join(', ')}" wasn't made. ${doubtsOf(row).join(' ')}`);
}

const productOf = ({ productId }: OrderItem) => shop().products.find(({ id }) => id === productId);

function productPiece(item: OrderItem): Piece {
  const { name, qty } = item;
  const product = productOf(item);
  if (!product) throw new Error(`"${name}" isn't linked to a product yet. Pick its product under Items.`);
  if (!product.model) throw new Error(`"${product.name}" has no 3D file yet. Add one under Products.`);
  return { stl: product.model, name: product.name, count: qty };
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
