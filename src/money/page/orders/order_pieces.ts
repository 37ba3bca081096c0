import { PlainError } from '../../../base/core/plain_error.js';
import { attempt } from '../../../base/page/attempt.js';
import { calls } from '../../../base/page/bridge.js';
import { coloredFile } from '../../../models/core/model.js';
import type { PersonalizeCalls } from '../../../personalize/core/channels.js';
import { doubtQuestion, doubtsOf } from '../../../personalize/core/doubts.js';
import type { OrderRow, ReadyRow } from '../../../personalize/core/order_row.js';
import { pieceFile } from '../../../personalize/page/api.js';
import type { OrderView } from '../../core/channels.js';
import type { WantedPiece } from '../../core/order_pieces.js';
import { back, own, shop } from '../state.js';
import { choosePieces } from './choose_pieces.js';
import { wanted } from './wanted.js';

const personalize = calls<PersonalizeCalls>('personalize');
const UNREAD = "The personalization code can't be read.";

interface Piece {
  stl: string;
  /** The same with its colors. */
  colored?: string | null;
  name: string;
  count: number;
  /** What it is sold as. */
  productId: string | null;
}

/** What the order's print file has to hold, made where it isn't yet. */
export async function piecesOf(order: OrderView, tell: (line: string) => void): Promise<Piece[]> {
  const chosen = await chosenPieces(order);
  const ready: (Pick<Piece, 'count' | 'productId'> & { row: ReadyRow })[] = [];
  const pieces: Piece[] = [];
  for (const { code, row, ...piece } of chosen)
    if (code === null) pieces.push(productPiece(piece));
    else ready.push({ ...piece, row: await agreedTo(code, row) });
  for (const { row, count, productId } of ready) {
    tell(`Making ${row.designName}…`);
    // Made in Sell personalized already, perhaps. Who makes the order's file again wants a new one.
    const made = !order.file && row.made?.stl ? { files: row.made } : null;
    const { files } = made ?? wanted(await pieceFile(row, tell), "The file couldn't be made.");
    if (!files.stl) throw new PlainError("The file couldn't be saved.");
    pieces.push({ stl: files.stl, colored: coloredFile(files), name: row.designName, count, productId });
  }
  if (pieces.length === 0) throw new PlainError('This order has nothing to print.');
  return pieces;
}

/** The order's pieces with what their codes ask for. Where that is in doubt, the seller says how many of each. */
async function chosenPieces({ id, note }: OrderView): Promise<(WantedPiece & { row?: OrderRow })[]> {
  const { pieces, doubt, missing } = wanted(await attempt(back.order_pieces(id)), UNREAD);
  if (missing) throw new PlainError(missing);
  const read: (WantedPiece & { row?: OrderRow })[] = [];
  for (const piece of pieces) {
    if (piece.code === null) read.push(piece);
    else read.push({ ...piece, row: wanted(await attempt(personalize.decode(piece.code)), UNREAD).rows[0] });
  }
  if (!doubt) return read;
  const choices = read.map(({ code, row, name, count }) => ({
    label: row?.texts?.filter(Boolean).join(', ') || row?.designName || code || name,
    about: code === null ? "From its product's 3D file" : row?.ok ? name : `${name}: the code can't be used`,
    picture: row?.preview,
    count,
  }));
  const counts = await choosePieces(doubt, note, choices);
  if (!counts) throw new PlainError(`Nothing was made. ${doubt}`);
  return read.map((piece, i) => ({ ...piece, count: counts[i]! })).filter(({ count }) => count > 0);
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

function productPiece({ name, productId, count }: Omit<WantedPiece, 'code'>): Piece {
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
  return { stl: product.model, name: product.name, count, productId };
}
