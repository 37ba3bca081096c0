import { basename, dirname } from 'node:path';
import { changedPieces, newerPlate, newerVersion } from '../../models/back/api.js';
import { folderOf } from '../../models/core/model.js';
import type { Plate, Product, ShopBook } from '../core/book.js';
import { isFileNeeded } from '../core/made_for.js';
import { reprintId } from '../core/plate_id.js';
import { canBePrinted, isToPrint } from '../core/plates.js';

/**
 * Finds unprinted plates that the seller has changed in the 3D Workshop. Returns their new versions, by the plates'
 * old ids.
 */
export async function changedPlates({ orders }: ShopBook): Promise<ReadonlyMap<string, Plate>> {
  const plates = orders.filter(isToPrint).flatMap(({ file }) => file?.plates ?? []);
  const changed = plates.filter(canBePrinted).map(async (plate): Promise<[string, Plate][]> => {
    const newest = plate.stl && (await newerPlate(plate.stl));
    if (!newest) return [];
    const { id, name, material, color } = plate;
    // Only a 3MF file counts as colored. In the 3D Workshop's own files, colors just tell the pieces of a plate apart,
    // and nobody chose them.
    const files = { stl: newest.stl, colored: newest.threemf ?? null };
    const rest = { sliced: null, grams: null, seconds: null, state: 'todo' } as const;
    return [[id, { id: reprintId(id), name, material, color, ...files, ...rest }]];
  });
  return new Map((await Promise.all(changed)).flat());
}

/** Replaces these plates in their orders. A plate that went to a printer in the meantime stays as it is. */
export function withPlates(book: ShopBook, changed: ReadonlyMap<string, Plate>): ShopBook {
  const orders = book.orders.map((order) => {
    if (!order.file?.plates.some(({ id }) => changed.has(id))) return order;
    const plates = order.file.plates.map((plate) => (canBePrinted(plate) && changed.get(plate.id)) || plate);
    return { ...order, file: { ...order.file, plates } };
  });
  return { ...book, orders };
}

/**
 * Returns the ids of orders with a personalized piece that the seller has changed in the 3D Workshop after the print
 * file was made.
 */
export async function mendedOrders({ orders, products }: ShopBook): Promise<string[]> {
  const sold = new Set(products.flatMap(({ model }) => (model ? folderOf(model) : [])));
  const withCodes = orders.filter(
    (order) => isFileNeeded(order) && order.file!.madeFor?.pieces.some(({ code }) => code !== null),
  );
  const changedIds = withCodes.map(async ({ id, file }) => {
    const changed = await changedPieces(file!.plates.flatMap(({ stl }) => stl || []));
    // Changing a product's own model doesn't count. The seller chooses under Products which version is sold.
    return changed.some((piece) => !sold.has(folderOf(piece))) ? id : [];
  });
  return (await Promise.all(changedIds)).flat();
}

/**
 * Returns a message for the seller if a product was changed in the 3D Workshop after its 3D file was picked. The file
 * isn't replaced automatically, because the newest version may be a trial.
 */
export async function newerModel({ name, model }: Product): Promise<string> {
  const newest = model && (await newerVersion(model))?.stl;
  return newest
    ? `"${name}" is in this file as it was before you changed it in the 3D Workshop. To print the new version, click "Change file" under Products and pick ${basename(newest)} in the folder "${basename(dirname(model))}".`
    : '';
}
