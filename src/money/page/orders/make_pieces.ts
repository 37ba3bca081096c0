import { PlainError } from '../../../base/core/plain_error.js';
import { attempt } from '../../../base/page/attempt.js';
import { calls } from '../../../base/page/bridge.js';
import { coloredFile } from '../../../models/core/model.js';
import type { PersonalizeCalls } from '../../../personalize/core/channels.js';
import { doubtQuestion, doubtsOf } from '../../../personalize/core/doubts.js';
import type { OrderRow, ReadyRow } from '../../../personalize/core/order_row.js';
import { madeDoubt, pieceFile } from '../../../personalize/page/api.js';
import type { OrderView } from '../../core/channels.js';
import { piecesInFile } from '../../core/made_for.js';
import type { WantedPiece } from '../../core/order_pieces.js';
import { refundForPieces } from '../../core/orders.js';
import { back, change, own, shop } from '../state.js';
import { choosePieces } from './choose_pieces.js';
import { orThrow } from './or_throw.js';
import type { MadePiece } from '../../core/counts.js';

const personalize = calls<PersonalizeCalls>('personalize');
const UNREAD = "The personalization code can't be read.";

interface Piece extends WantedPiece {
  stl: string;
  /** The same piece as a file with its colors. */
  colored?: string | null;
  /** The piece's name on its plate. */
  title: string;
}

/**
 * Returns the pieces for the order's print file, and makes those that don't exist yet. `doubts` are messages for the
 * seller.
 */
export async function makePieces(
  order: OrderView,
  onProgress: (line: string) => void,
): Promise<{ pieces: Piece[]; doubts: string[] }> {
  const chosen = await chosenPieces(order);
  const toMake: (WantedPiece & { row: ReadyRow })[] = [];
  const pieces: Piece[] = [];
  const doubts: string[] = [];
  for (const { row, ...piece } of chosen)
    if (piece.code === null) pieces.push(productPiece(piece));
    else toMake.push({ ...piece, row: await confirmedRow(piece.code, row) });
  for (const { row, ...piece } of toMake) {
    onProgress(`Making ${row.designName}…`);
    // The piece may exist already, made in Sell personalized. When the order's file is made again, the piece is made
    // anew, unless the seller has changed it by hand: those changes must not be lost.
    const existing = row.made?.stl && (!order.file || row.changed) ? { files: row.made } : null;
    const { files } = existing ?? orThrow(await pieceFile(row, onProgress), "The file couldn't be made.");
    if (!files.stl) throw new PlainError("The file couldn't be saved.");
    pieces.push({ ...piece, stl: files.stl, colored: coloredFile(files), title: row.designName });
    doubts.push(await madeDoubt(row, files, order.id));
  }
  if (pieces.length === 0) throw new PlainError('This order has nothing to print.');
  return { pieces, doubts };
}

/**
 * Returns the order's pieces with their decoded codes. If it isn't clear which pieces the order needs, the seller is
 * asked how many of each to make.
 */
async function chosenPieces(order: OrderView): Promise<(WantedPiece & { row?: OrderRow })[]> {
  const { id, note } = order;
  const answer = orThrow(await attempt(back.order_pieces(id)), UNREAD);
  const { pieces, doubt } = answer;
  const decoded: (WantedPiece & { row?: OrderRow })[] = [];
  for (const piece of pieces) {
    if (piece.code === null) decoded.push(piece);
    else
      decoded.push({ ...piece, row: orThrow(await attempt(personalize.decode(piece.code)), UNREAD).rows[0] });
  }
  const nothingMakeable = !pieces.some(isMakeable);
  // If no piece can be made, there is nothing to choose from, and `doubt` says what is missing. But after a refund,
  // `doubt` may only mention the refund. Then the pieces are returned, and making them throws an error that says what
  // is missing.
  if (doubt && nothingMakeable && refundForPieces(order) === 0) throw new PlainError(doubt);
  const question = [reprintQuestion(order), doubt].filter(Boolean).join(' ');
  if (!question || nothingMakeable) return decoded;
  const earlierCounts = countsInFile(order, pieces);
  const choices = decoded.map(({ row, ...piece }, i) => ({
    label: row?.texts?.filter(Boolean).join(', ') || row?.designName || piece.code || piece.name,
    about: aboutOf(piece, row),
    picture: row?.preview,
    count: earlierCounts?.[i] ?? piece.count,
  }));
  const chosen = await choosePieces({ ...answer, doubt: question }, note, choices);
  if (!chosen) throw new PlainError(`Nothing was made. ${doubt ?? ''}`.trim());
  for (const product of chosen.settled) await change(back.product_save({ id: product, nameOptional: true }));
  return decoded.map((piece, i) => ({ ...piece, count: chosen.counts[i]! })).filter(({ count }) => count > 0);
}

/**
 * Returns a question if some plates are printed already, or an empty string. If only one piece broke, the new file
 * shouldn't contain all of them again.
 */
function reprintQuestion({ file }: OrderView): string {
  const startedCount =
    file?.plates.filter(({ state }) => state === 'printed' || state === 'printing').length ?? 0;
  if (startedCount === 0) return '';
  return startedCount === file!.plates.length
    ? 'This order is printed, or being printed. How many of each do you want to print once more?'
    : `${startedCount} of this order's ${file!.plates.length} plates ${startedCount === 1 ? 'is' : 'are'} printed, or being printed. The new file takes the place of the others: keep all that is still missing.`;
}

const isMakeable = ({ code, productId }: WantedPiece): boolean =>
  code !== null || shop().products.some(({ id, model }) => id === productId && model !== null);

function aboutOf(piece: WantedPiece, row: OrderRow | undefined): string {
  if (!isMakeable(piece)) return 'It has no code and no 3D file yet';
  if (piece.code === null) return "From its product's 3D file";
  return row?.ok ? piece.name : `${piece.name}: the code can't be used`;
}

/**
 * Returns how many of each piece the existing file has, as a suggestion for the new one. Returns null if there is no
 * file, or if the order has changed since.
 */
function countsInFile(order: OrderView, pieces: readonly WantedPiece[]): number[] | null {
  const existing = piecesInFile(order, shop());
  const isSame = (a: MadePiece) => (b: MadePiece) => a.code === b.code && a.name === b.name;
  if (!existing?.every((one) => pieces.some(isSame(one)))) return null;
  return pieces.map((piece) => existing.find(isSame(piece))?.count ?? 0);
}

/** Returns the decoded code. If something about it is doubtful, the seller has to confirm it first. */
async function confirmedRow(code: string, row: OrderRow | undefined): Promise<ReadyRow> {
  if (!row?.ok) {
    const advice = row?.typo
      ? " Ask your buyer for it, and paste the right one into the order's note (Edit order)."
      : '';
    throw new PlainError(`Code ${code}: ${row?.error ?? "It can't be read."}${advice}`);
  }
  if (!row.flagged || row.made) return row;
  if (await own.office.confirm(doubtQuestion(row))) return row;
  throw new PlainError(`"${row.texts.filter(Boolean).join(', ')}" wasn't made. ${doubtsOf(row).join(' ')}`);
}

function productPiece(piece: WantedPiece): Piece {
  const { name, productId } = piece;
  const { products, board } = shop();
  const product = products.find(({ id }) => id === productId);
  const codeHint = board.some(({ codes }) => codes.length > 0)
    ? " If your buyer personalized it, paste their code into the order's note instead (Edit order)."
    : '';
  if (!product)
    throw new PlainError(
      `"${name}" isn't linked to a product yet. Pick its product under Items, or make a new one from it.${codeHint}`,
    );
  if (!product.model)
    throw new PlainError(`"${product.name}" has no 3D file yet. Add one under Products.${codeHint}`);
  return { ...piece, stl: product.model, title: product.name };
}
