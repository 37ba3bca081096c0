import type { Size } from '../../models/core/model.js';
import type { OrderFile, Plate, ShopBook, ShopOrder } from './book.js';
import type { ShopPrinter } from './channels.js';
import { stockInUse } from './recipe_stock.js';
import { isFinished, isOpen } from './orders.js';
import { lastPrintOf } from './stock_entries.js';

export const isPrinted = ({ plates }: OrderFile): boolean =>
  plates.every(({ state, extra }) => extra || state === 'printed');

/**
 * Whether plates of the order may be sent to a printer. That includes an order that was sent already, if something is
 * printed once more for its buyer.
 */
export const isToPrint = ({ status, file }: Pick<ShopOrder, 'status' | 'file'>): boolean =>
  isOpen(status) || file?.again === true;

/** Whether the printers decide about the order's next step. */
export const isPrinting = ({ status, file }: Pick<ShopOrder, 'status' | 'file'>): boolean =>
  status === 'printing' || (file?.again === true && isFinished(status));

export const isOnPrinter = ({ file }: Pick<ShopOrder, 'file'>): boolean =>
  file?.plates.some(({ state }) => state === 'printing') === true;

/** Whether any plate was sent to a printer. Its print may have failed. */
export const isStarted = (file: OrderFile | null): file is OrderFile =>
  file?.plates.some(({ state }) => state !== 'todo') === true;

/** Whether anything was printed for the order, perhaps from an earlier print file. */
export const hasBegun = (file: OrderFile | null): file is OrderFile =>
  file?.begun !== undefined || isStarted(file);

export const isHalfPrinted = (file: OrderFile | null): boolean => hasBegun(file) && !isPrinted(file);

export const canBePrinted = ({ state }: Plate): boolean => state !== 'printed' && state !== 'printing';

/** Returns the plate to print next. A plate that may be printed already ("unknown") comes last. */
export const nextPlate = (file: OrderFile | null): Plate | undefined =>
  (['todo', 'stopped', 'failed', 'unknown'] as const)
    .map((state) => file?.plates.find((plate) => plate.state === state && !plate.extra))
    .find(Boolean);

/** Returns the plate's print whose end nobody saw. It may have been good. */
export const unseenOf = (plate: Plate): string | undefined =>
  plate.state === 'unknown' ? lastPrintOf(plate) : plate.unseen;

/**
 * Marks a plate's print as one whose end nobody saw. The seller has to say how it ended, unless the plate was printed
 * well since.
 */
export function withUnseen(plate: Plate, print: string | undefined): Plate {
  if (!print || plate.state === 'printed' || plate.state === 'unknown') return plate;
  return plate.state === 'printing' ? { ...plate, unseen: print } : { ...plate, state: 'unknown', print };
}

/** Returns the order's printer. If the seller has only one printer, it needn't be picked. */
export const printerOf = <P extends { id: string }>(
  order: Pick<ShopOrder, 'printer'> | null,
  printers: readonly P[],
): P | undefined =>
  printers.find(({ id }) => id === order?.printer) ?? (printers.length === 1 ? printers[0] : undefined);

/** Returns how the order's pieces are laid out: the name of their folder, and the bed of the printer if it's known. */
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

/** Returns the slicer's filament for a plate's material: "ABS / ASA" for "ASA". Undefined if there's none. */
export const filamentFor = (
  material: string,
  filaments: readonly { id: string; name: string }[],
): string | undefined =>
  filaments.find(({ name }) => name === material || name.split(' / ').includes(material))?.id;

/** What is needed to find a product's material. `gone` tells it for a roll that was removed. */
export type Filaments = Pick<ShopBook, 'products' | 'spools'> & Partial<Pick<ShopBook, 'gone'>>;

/** Returns the material that a product is mostly made of. Empty if its recipe names none. */
export function materialOf(productId: string | null, book: Filaments): string {
  const lines = book.products.find(({ id }) => id === productId)?.recipe.colors ?? [];
  const [mainLine] = lines.toSorted((a, b) => b.grams - a.grams);
  const spool = mainLine && (stockInUse(book, 'spools', mainLine.spool) ?? mainLine.spool);
  const material = [...book.spools, ...(book.gone ?? [])].find(({ id }) => id === spool)?.material;
  return material && material !== 'Other' ? material : '';
}

/** Returns the pieces with their materials. A piece whose recipe names none gets the material of the others. */
export function withMaterials<P extends { productId: string | null }>(
  pieces: readonly P[],
  book: Filaments,
): (P & { material: string })[] {
  const materials = pieces.map(({ productId }) => materialOf(productId, book));
  const usual = materials.find(Boolean) ?? '';
  return pieces.map((piece, i) => ({ ...piece, material: materials[i] || usual }));
}
