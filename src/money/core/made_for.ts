import { fnv1a } from '../../personalize/core/text.js';
import type { AskedItem, MadeFor, ShopBook, ShopOrder } from './book.js';
import type { MadePiece } from './counts.js';
import type { WantedPiece } from './order_pieces.js';
import { isShipped, keyOf, refundForPieces, wantedIn, type OrderItem, type Refunded } from './orders.js';
import { isToPrint, materialOf, nextPlate, type Filaments } from './plates.js';

/*
 * A print file remembers which pieces it holds, and what its order asked for when it was made (`MadeFor`). If the
 * order asks for something else later, the file is outdated and has to be made again.
 */

type Asking = Pick<ShopOrder, 'items' | 'note'> & Refunded;
type Products = readonly Pick<ShopBook['products'][number], 'id' | 'model'>[];

/** Returns what to store with a print file that holds these pieces. */
export function madeForPieces(order: Asking, pieces: readonly WantedPiece[], products: Products): MadeFor {
  const isOneProduct = new Set(order.items.map(keyOf)).size === 1;
  const countOf = (product: string, all: readonly (OrderItem | WantedPiece)[]) =>
    all.reduce((sum, one) => sum + (keyOf(one) !== product ? 0 : 'qty' in one ? one.qty : one.count), 0);
  const items = wantedIn(order.items);
  // If a product has more or fewer pieces than were ordered, a code may have been counted for the wrong product.
  const isEven = items.every((item) => countOf(keyOf(item), items) === countOf(keyOf(item), pieces));
  const codedProducts = new Set(pieces.filter(({ code, count }) => code !== null && count > 0).map(keyOf));
  const isProductSure = ({ code, ...piece }: WantedPiece): boolean =>
    code === null ||
    isOneProduct ||
    (isEven && codedProducts.size === 1) ||
    items.some((item) => keyOf(item) === keyOf(piece) && item.codes.includes(code));
  const isFromFile = (item: OrderItem) =>
    pieces.some((piece) => piece.code === null && piece.count > 0 && keyOf(piece) === keyOf(item));
  return {
    ...askedFor(order, products, isFromFile),
    pieces: pieces.map((piece) => {
      const { code, design, name, productId, count } = piece;
      return { code, name, productId, count, ...(isProductSure(piece) && { design }) };
    }),
  };
}

/** `isFromFile`: whether an item is made from its product's own 3D file, and not from a buyer's code. */
function askedFor(
  order: Asking,
  products: Products,
  isFromFile: (item: OrderItem) => boolean,
): Omit<MadeFor, 'pieces'> {
  const { items, note } = order;
  const refund = refundForPieces(order);
  return {
    note: hashOf([...codesAndCountsIn(note), ...(refund > 0 ? [`-${refund}`] : [])]),
    items: wantedIn(items).map((item) => ({
      count: item.qty,
      names: hashOf(codesAndCountsIn(item.variations)),
      file: isFromFile(item) ? endOf(products.find(({ id }) => id === item.productId)?.model) : '',
    })),
  };
}

/** Returns the buyers' codes in a text, and counts such as "2x". Without a code there are no counts either. */
const codesAndCountsIn = (text: string): string[] =>
  (/qx ?[\dil|]/i.test(text) && text.match(/qx ?[\dil|]\S*|\d+ ?[x×]/gi)) || [];

const hashOf = (texts: readonly string[]): string =>
  texts.length > 0 ? fnv1a(texts.join('\n')).toString(36) : '';

/** Returns the end of a path, which is the same on all of the seller's computers. */
const endOf = (model: string | null | undefined): string => model?.split(/[\\/]/).slice(-2).join('/') ?? '';

export const FILE_OUTDATED = 'The order, or one of its pieces, was changed after its file was made.';

/** Whether the pieces in an order's print file still have to be printed or sent. */
export const isFileNeeded = ({ file, status }: Pick<ShopOrder, 'file' | 'status'>): boolean =>
  file !== null && status !== 'cancelled' && (!isShipped(status) || file.again === true);

/**
 * Whether an order now needs other pieces than its print file holds, or another filament than the file is for. A
 * product that was added or removed since changes neither. `mended`: ids of orders with a piece that the seller has
 * changed in the 3D Workshop since.
 */
export function isOutdated(
  order: Asking & Pick<ShopOrder, 'id' | 'file' | 'status'>,
  book: Filaments & { mended?: readonly string[] },
): boolean {
  const { id, file, items } = order;
  if (!file || !isFileNeeded(order)) return false;
  if (book.mended?.includes(id)) return true;
  const hasOtherPieces = file.madeFor
    ? !asksForSame(
        file.madeFor,
        askedFor(order, book.products, () => true),
      )
    : refundForPieces(order) > 0;
  if (hasOtherPieces) return true;
  // Once all plates are on a printer, another filament is too late.
  const mayChangeFilament = isToPrint(order) && nextPlate(file) !== undefined;
  const materials = file.plates.map(({ material }) => material);
  return mayChangeFilament && !isPrintedIn(materialsOf(items, book), materials);
}

function asksForSame(before: MadeFor, now: Omit<MadeFor, 'pieces'>): boolean {
  if (before.note !== now.note || before.items.length !== now.items.length) return false;
  const left = [...now.items];
  // Items with a known 3D file are matched first, because an item without one matches any file.
  return before.items
    .toSorted((a, b) => b.file.localeCompare(a.file))
    .every(({ count, names, file }) => {
      const isAlike = (item: AskedItem) => item.count === count && item.names === names;
      const exact = left.findIndex((item) => isAlike(item) && item.file === file);
      const match =
        exact >= 0 ? exact : left.findIndex((item) => isAlike(item) && (file === '' || item.file === ''));
      if (match >= 0) left.splice(match, 1);
      return match >= 0;
    });
}

/** Returns the pieces in an order's print file. Null if they aren't known, or if the order needs others now. */
export function piecesInFile(
  order: Parameters<typeof isOutdated>[0],
  book: Parameters<typeof isOutdated>[1],
): MadePiece[] | null {
  const pieces = order.file?.madeFor?.pieces ?? [];
  const isKnown = pieces.length > 0 && pieces.every(({ design }) => design !== '');
  return isKnown && !isOutdated(order, { ...book, mended: [] }) ? pieces : null;
}

/** Returns the materials of an order's pieces, as far as their products' recipes name any. */
export const materialsOf = (items: readonly OrderItem[], book: Filaments): string[] => [
  ...new Set(wantedIn(items).flatMap(({ productId }) => materialOf(productId, book) || [])),
];

/**
 * Whether an order's plates are made for the materials that its pieces need. A plate without a material fits if all
 * pieces need the same one.
 */
function isPrintedIn(needed: readonly string[], plates: readonly string[]): boolean {
  const isFor = (plate: string, material: string) =>
    plate === '' ? needed.length < 2 : plate.split(' / ').includes(material);
  return (
    needed.length === 0 ||
    (needed.every((material) => plates.some((plate) => isFor(plate, material))) &&
      plates.every((plate) => needed.some((material) => isFor(plate, material))))
  );
}
