import type { Size } from '../../models/core/model.js';
import type { OrderFile, Plate, ShopBook, ShopOrder } from './book.js';
import type { ShopPrinter } from './channels.js';
import { inUse } from './in_use.js';
import { isFinished, isOpen } from './orders.js';
import { printOf } from './used.js';

export const isPrinted = ({ plates }: OrderFile): boolean =>
  plates.every(({ state, extra }) => extra || state === 'printed');

/** Whether its plates may be sent to a printer: one that was sent is made once more for the same buyer. */
export const isToPrint = ({ status, file }: Pick<ShopOrder, 'status' | 'file'>): boolean =>
  isOpen(status) || file?.again === true;

/** Whether its printers are followed. */
export const isPrinting = ({ status, file }: Pick<ShopOrder, 'status' | 'file'>): boolean =>
  status === 'printing' || (file?.again === true && isFinished(status));

/** A printer is at work on it. */
export const isOnPrinter = ({ file }: Pick<ShopOrder, 'file'>): boolean =>
  file?.plates.some(({ state }) => state === 'printing') === true;

/** A plate was sent to a printer, however it came out. */
export const isStarted = (file: OrderFile | null): file is OrderFile =>
  file?.plates.some(({ state }) => state !== 'todo') === true;

/** Its printing has begun, perhaps with an earlier file. */
export const hasBegun = (file: OrderFile | null): file is OrderFile =>
  file?.begun !== undefined || isStarted(file);

/** The same, and it has not come to an end. */
export const isHalfPrinted = (file: OrderFile | null): boolean => hasBegun(file) && !isPrinted(file);

/** Whether it may still be sent to a printer. */
export const isLeft = ({ state }: Plate): boolean => state !== 'printed' && state !== 'printing';

/** The plate to print now. One that may be printed already comes last. */
export const nextPlate = (file: OrderFile | null): Plate | undefined =>
  (['todo', 'stopped', 'failed', 'unknown'] as const)
    .map((state) => file?.plates.find((plate) => plate.state === state && !plate.extra))
    .find(Boolean);

/** The print of a plate that may have been good, though nobody saw it end. */
export const unseenOf = (plate: Plate): string | undefined =>
  plate.state === 'unknown' ? printOf(plate) : plate.unseen;

/** No other print but a good one tells how that one was: only the seller can. */
export function withUnseen(plate: Plate, print: string | undefined): Plate {
  if (!print || plate.state === 'printed' || plate.state === 'unknown') return plate;
  return plate.state === 'printing' ? { ...plate, unseen: print } : { ...plate, state: 'unknown', print };
}

/** The order's printer. Who has a single one needn't pick it. */
export const printerOf = <P extends { id: string }>(
  order: Pick<ShopOrder, 'printer'> | null,
  printers: readonly P[],
): P | undefined =>
  printers.find(({ id }) => id === order?.printer) ?? (printers.length === 1 ? printers[0] : undefined);

/** What its pieces are laid out as: in a folder of that name, on the bed of its printer where that is known. */
export const layoutOf = (
  order: Pick<ShopOrder, 'ref' | 'printer'>,
  printers: readonly ShopPrinter[],
): { title: string; bed: Size | null; printer?: string } => {
  const chosen = printerOf(order, printers);
  return {
    title: `order ${order.ref}`.trim(),
    bed: chosen?.preset?.bed ?? null,
    printer: chosen?.name,
  };
};

/** The slicer's filament for a plate's material: "ASA" is among its "ABS / ASA". Undefined where it has none. */
export const filamentFor = (
  material: string,
  filaments: readonly { id: string; name: string }[],
): string | undefined =>
  filaments.find(({ name }) => name === material || name.split(' / ').includes(material))?.id;

/** What tells of which material a product is: also a roll that is used up and removed from the stock. */
export type Filaments = Pick<ShopBook, 'products' | 'spools'> & Partial<Pick<ShopBook, 'gone'>>;

/** The material that a product is mostly made of; empty where its recipe doesn't tell. */
export function materialOf(productId: string | null, book: Filaments): string {
  const lines = book.products.find(({ id }) => id === productId)?.recipe.colors ?? [];
  const [most] = lines.toSorted((a, b) => b.grams - a.grams);
  const spool = most && (inUse(book, 'spools', most.spool) ?? most.spool);
  const material = [...book.spools, ...(book.gone ?? [])].find(({ id }) => id === spool)?.material;
  return material && material !== 'Other' ? material : '';
}

/** The pieces with the material that each is printed of. Where a recipe doesn't tell, a piece goes with the others. */
export function withMaterials<P extends { productId: string | null }>(
  pieces: readonly P[],
  book: Filaments,
): (P & { material: string })[] {
  const materials = pieces.map(({ productId }) => materialOf(productId, book));
  const usual = materials.find(Boolean) ?? '';
  return pieces.map((piece, i) => ({ ...piece, material: materials[i] || usual }));
}
