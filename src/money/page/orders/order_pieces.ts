import { attempt } from '../../../base/page/attempt.js';
import { calls } from '../../../base/page/bridge.js';
import { coloredFile } from '../../../models/core/model.js';
import type { PersonalizeCalls } from '../../../personalize/core/channels.js';
import { doubtQuestion, doubtsOf } from '../../../personalize/core/doubts.js';
import type { OrderRow, ReadyRow } from '../../../personalize/core/order_row.js';
import { pieceFile } from '../../../personalize/page/api.js';
import type { OrderView } from '../../core/channels.js';
import type { OrderItem } from '../../core/orders.js';
import { own, shop } from '../state.js';
import { wanted } from './wanted.js';
import { withNotesCodes } from './whose_codes.js';

const personalize = calls<PersonalizeCalls>('personalize');

interface Piece {
  stl: string;
  /** The same with its colors. */
  colored?: string | null;
  name: string;
  count: number;
}

/** What the order's print file has to hold, made where it isn't yet. */
export async function piecesOf(
  order: OrderView,
  tell: (line: string) => void,
): Promise<{ pieces: Piece[]; left: string[] }> {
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
