import { PlainError } from '../../../base/core/plain_error.js';
import { attempt } from '../../../base/page/attempt.js';
import { calls } from '../../../base/page/bridge.js';
import { coloredFile } from '../../../models/core/model.js';
import type { PersonalizeCalls } from '../../../personalize/core/channels.js';
import { doubtQuestion, doubtsOf } from '../../../personalize/core/doubts.js';
import type { OrderRow, ReadyRow } from '../../../personalize/core/order_row.js';
import { madeDoubt, pieceFile } from '../../../personalize/page/api.js';
import type { OrderView } from '../../core/channels.js';
import { heldBy } from '../../core/made_for.js';
import type { WantedPiece } from '../../core/order_pieces.js';
import { refundForPieces } from '../../core/orders.js';
import { back, change, own, shop } from '../state.js';
import { choosePieces } from './choose_pieces.js';
import { wanted } from './wanted.js';
import type { MadePiece } from '../../core/counts.js';

const personalize = calls<PersonalizeCalls>('personalize');
const UNREAD = "The personalization code can't be read.";

interface Piece extends WantedPiece {
  stl: string;
  /** The same with its colors. */
  colored?: string | null;
  /** What it is called on its plate. */
  title: string;
}

/** What the order's print file has to hold, made where it isn't yet, and what its seller should know of it. */
export async function piecesOf(
  order: OrderView,
  tell: (line: string) => void,
): Promise<{ pieces: Piece[]; doubts: string[] }> {
  const chosen = await chosenPieces(order);
  const ready: (WantedPiece & { row: ReadyRow })[] = [];
  const pieces: Piece[] = [];
  const doubts: string[] = [];
  for (const { row, ...piece } of chosen)
    if (piece.code === null) pieces.push(productPiece(piece));
    else ready.push({ ...piece, row: await agreedTo(piece.code, row) });
  for (const { row, ...piece } of ready) {
    tell(`Making ${row.designName}…`);
    // Made in Sell personalized already, perhaps. Who makes the order's file again wants a new one, but not without
    // their own changes.
    const made = row.made?.stl && (!order.file || row.changed) ? { files: row.made } : null;
    const { files } = made ?? wanted(await pieceFile(row, tell), "The file couldn't be made.");
    if (!files.stl) throw new PlainError("The file couldn't be saved.");
    pieces.push({ ...piece, stl: files.stl, colored: coloredFile(files), title: row.designName });
    doubts.push(await madeDoubt(row, files, order.id));
  }
  if (pieces.length === 0) throw new PlainError('This order has nothing to print.');
  return { pieces, doubts };
}

/** The order's pieces with what their codes ask for. Where that is in doubt, the seller says how many of each. */
async function chosenPieces(order: OrderView): Promise<(WantedPiece & { row?: OrderRow })[]> {
  const { id, note } = order;
  const answer = wanted(await attempt(back.order_pieces(id)), UNREAD);
  const { pieces, doubt } = answer;
  const read: (WantedPiece & { row?: OrderRow })[] = [];
  for (const piece of pieces) {
    if (piece.code === null) read.push(piece);
    else read.push({ ...piece, row: wanted(await attempt(personalize.decode(piece.code)), UNREAD).rows[0] });
  }
  const isStuck = !pieces.some(isMakeable);
  // Nothing to choose from: the code is missing, or a 3D file, as making it will say.
  if (doubt && isStuck && refundForPieces(order) === 0) throw new PlainError(doubt);
  const why = [printedSoFar(order), doubt].filter(Boolean).join(' ');
  if (!why || isStuck) return read;
  const before = chosenBefore(order, pieces);
  const choices = read.map(({ row, ...piece }, i) => ({
    label: row?.texts?.filter(Boolean).join(', ') || row?.designName || piece.code || piece.name,
    about: aboutOf(piece, row),
    picture: row?.preview,
    count: before?.[i] ?? piece.count,
  }));
  const chosen = await choosePieces({ ...answer, doubt: why }, note, choices);
  if (!chosen) throw new PlainError(`Nothing was made. ${doubt ?? ''}`.trim());
  for (const product of chosen.settled) await change(back.product_save({ id: product, nameOptional: true }));
  return read.map((piece, i) => ({ ...piece, count: chosen.counts[i]! })).filter(({ count }) => count > 0);
}

/** Perhaps one of many broke: a new file needn't hold all of them once more. */
function printedSoFar({ file }: OrderView): string {
  const begun = file?.plates.filter(({ state }) => state === 'printed' || state === 'printing').length ?? 0;
  if (begun === 0) return '';
  return begun === file!.plates.length
    ? 'This order is printed, or being printed. How many of each do you want to print once more?'
    : `${begun} of this order's ${file!.plates.length} plates ${begun === 1 ? 'is' : 'are'} printed, or being printed. The new file takes the place of the others: keep all that is still missing.`;
}

const isMakeable = ({ code, productId }: WantedPiece): boolean =>
  code !== null || shop().products.some(({ id, model }) => id === productId && model !== null);

function aboutOf(piece: WantedPiece, row: OrderRow | undefined): string {
  if (!isMakeable(piece)) return 'It has no code and no 3D file yet';
  if (piece.code === null) return "From its product's 3D file";
  return row?.ok ? piece.name : `${piece.name}: the code can't be used`;
}

/** How many of each the seller has chosen for the file that is there, while the order is still the same. */
function chosenBefore(order: OrderView, pieces: readonly WantedPiece[]): number[] | null {
  const made = heldBy(order, shop());
  const isSame = (a: MadePiece) => (b: MadePiece) => a.code === b.code && a.name === b.name;
  if (!made?.every((one) => pieces.some(isSame(one)))) return null;
  return pieces.map((piece) => made.find(isSame(piece))?.count ?? 0);
}

/** What a code asks for, once the seller has looked at what is doubtful about it. */
async function agreedTo(code: string, row: OrderRow | undefined): Promise<ReadyRow> {
  if (!row?.ok) {
    const way = row?.typo
      ? " Ask your buyer for it, and paste the right one into the order's note (Edit order)."
      : '';
    throw new PlainError(`Code ${code}: ${row?.error ?? "It can't be read."}${way}`);
  }
  if (!row.flagged || row.made) return row;
  if (await own.office.confirm(doubtQuestion(row))) return row;
  throw new PlainError(`"${row.texts.filter(Boolean).join(', ')}" wasn't made. ${doubtsOf(row).join(' ')}`);
}

function productPiece(piece: WantedPiece): Piece {
  const { name, productId } = piece;
  const { products, board } = shop();
  const product = products.find(({ id }) => id === productId);
  const orCode = board.some(({ codes }) => codes.length > 0)
    ? " If your buyer personalized it, paste their code into the order's note instead (Edit order)."
    : '';
  if (!product)
    throw new PlainError(
      `"${name}" isn't linked to a product yet. Pick its product under Items, or make a new one from it.${orCode}`,
    );
  if (!product.model)
    throw new PlainError(`"${product.name}" has no 3D file yet. Add one under Products.${orCode}`);
  return { ...piece, stl: product.model, title: product.name };
}
