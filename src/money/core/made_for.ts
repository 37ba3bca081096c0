import { fnv1a } from '../../personalize/core/text.js';
import type { AskedItem, MadeFor, ShopBook, ShopOrder } from './book.js';
import type { WantedPiece } from './order_pieces.js';
import { isShipped, keyOf, refundForPieces, wantedIn, type OrderItem, type Refunded } from './orders.js';
import { isToPrint, materialOf, nextPlate, type Filaments } from './plates.js';
import type { MadePiece } from './counts.js';

type Asking = Pick<ShopOrder, 'items' | 'note'> & Refunded;
type Products = readonly Pick<ShopBook['products'][number], 'id' | 'model'>[];

/** To be kept with a file that is made of these pieces. */
export function madeOf(order: Asking, pieces: readonly WantedPiece[], products: Products): MadeFor {
  const isOne = new Set(order.items.map(keyOf)).size === 1;
  const sumOf = (all: readonly (OrderItem | WantedPiece)[], of: string) =>
    all.reduce((sum, one) => sum + (keyOf(one) !== of ? 0 : 'qty' in one ? one.qty : one.count), 0);
  const items = wantedIn(order.items);
  // One product's code may have been counted for another.
  const isEven = items.every((item) => sumOf(items, keyOf(item)) === sumOf(pieces, keyOf(item)));
  const coded = new Set(pieces.filter(({ code, count }) => code !== null && count > 0).map(keyOf));
  const isSure = ({ code, ...piece }: WantedPiece): boolean =>
    code === null ||
    isOne ||
    (isEven && coded.size === 1) ||
    items.some((item) => keyOf(item) === keyOf(piece) && item.codes.includes(code));
  return {
    ...askedFor(order, products, (item) =>
      pieces.some((piece) => piece.code === null && piece.count > 0 && keyOf(piece) === keyOf(item)),
    ),
    pieces: pieces.map((piece) => {
      const { code, design, name, productId, count } = piece;
      return { code, name, productId, count, ...(isSure(piece) && { design }) };
    }),
  };
}

function askedFor(
  order: Asking,
  products: Products,
  isPlain: (item: OrderItem) => boolean,
): Omit<MadeFor, 'pieces'> {
  const { items, note } = order;
  const refund = refundForPieces(order);
  return {
    note: shortened([...namesIn(note), ...(refund > 0 ? [`-${refund}`] : [])]),
    items: wantedIn(items).map((item) => ({
      count: item.qty,
      names: shortened(namesIn(item.variations)),
      file: isPlain(item) ? fileOf(products.find(({ id }) => id === item.productId)?.model) : '',
    })),
  };
}

/** Buyers' codes as they stand there, and "2x" before one. */
export const namesIn = (text: string): string[] =>
  (/qx ?[\dil|]/i.test(text) && text.match(/qx ?[\dil|]\S*|\d+ ?[x×]/gi)) || [];

const shortened = (names: readonly string[]): string =>
  names.length > 0 ? fnv1a(names.join('\n')).toString(36) : '';

/** The same on every computer of the owner's. */
const fileOf = (model: string | null | undefined): string => model?.split(/[\\/]/).slice(-2).join('/') ?? '';

export const CHANGED = 'The order, or one of its pieces, was changed after its file was made.';

/** Whether what its file holds is still to be printed or sent. */
export const isHeld = ({ file, status }: Pick<ShopOrder, 'file' | 'status'>): boolean =>
  file !== null && status !== 'cancelled' && (!isShipped(status) || file.again === true);

/**
 * Whether the order needs other pieces by now than its file holds, or another filament than that is for. A product that
 * is new or gone changes neither. `mended`: orders whose pieces were changed since by hand.
 */
export function isOutdated(
  order: Asking & Pick<ShopOrder, 'id' | 'file' | 'status'>,
  book: Filaments & { mended?: readonly string[] },
): boolean {
  const { id, file, items } = order;
  if (!file || !isHeld(order)) return false;
  if (book.mended?.includes(id)) return true;
  const made = file.madeFor;
  if (
    made
      ? !isSame(
          made,
          askedFor(order, book.products, () => true),
        )
      : refundForPieces(order) > 0
  )
    return true;
  const isBegun = !isToPrint(order) || !nextPlate(file);
  return (
    !isBegun &&
    !isOf(
      materialsOf(items, book),
      file.plates.map(({ material }) => material),
    )
  );
}

function isSame(made: MadeFor, now: Omit<MadeFor, 'pieces'>): boolean {
  if (made.note !== now.note || made.items.length !== now.items.length) return false;
  const left = [...now.items];
  // Those whose 3D file is known have less to choose from.
  return made.items
    .toSorted((a, b) => b.file.localeCompare(a.file))
    .every(({ count, names, file }) => {
      const isFree = (one: AskedItem) => one.count === count && one.names === names;
      const same = left.findIndex((one) => isFree(one) && one.file === file);
      const place =
        same >= 0 ? same : left.findIndex((one) => isFree(one) && (file === '' || one.file === ''));
      if (place >= 0) left.splice(place, 1);
      return place >= 0;
    });
}

/** The pieces that the order's file holds; null where nobody knows, or where the order needs others by now. */
export function heldBy(
  order: Parameters<typeof isOutdated>[0],
  book: Parameters<typeof isOutdated>[1],
): MadePiece[] | null {
  const pieces = order.file?.madeFor?.pieces ?? [];
  const isKnown = pieces.length > 0 && pieces.every(({ design }) => design !== '');
  return isKnown && !isOutdated(order, { ...book, mended: [] }) ? pieces : null;
}

/** The materials that the order's pieces are made of, as far as their recipes tell. */
export const materialsOf = (items: readonly OrderItem[], book: Filaments): string[] => [
  ...new Set(wantedIn(items).flatMap(({ productId }) => materialOf(productId, book) || [])),
];

/** Whether plates of these materials are what such pieces need. One without any takes the order's, if that is a single one. */
function isOf(needed: readonly string[], plates: readonly string[]): boolean {
  const isFor = (plate: string, material: string) =>
    plate === '' ? needed.length < 2 : plate.split(' / ').includes(material);
  return (
    needed.length === 0 ||
    (needed.every((material) => plates.some((plate) => isFor(plate, material))) &&
      plates.every((plate) => needed.some((material) => isFor(plate, material))))
  );
}
