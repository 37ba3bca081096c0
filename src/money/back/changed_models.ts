import { basename, dirname } from 'node:path';
import { changedPieces, newerPlate, newerVersion } from '../../models/back/api.js';
import { folderOf } from '../../models/core/model.js';
import type { Plate, Product, ShopBook } from '../core/book.js';
import { isHeld } from '../core/made_for.js';
import { anew } from '../core/plate_id.js';
import { isLeft, isToPrint } from '../core/plates.js';

/** Plates that their seller has changed in the 3D Workshop before they were printed, by the ids that they had. */
export async function changedPlates({ orders }: ShopBook): Promise<ReadonlyMap<string, Plate>> {
  const open = orders.filter(isToPrint).flatMap(({ file }) => file?.plates ?? []);
  const found = open.filter(isLeft).map(async (plate): Promise<[string, Plate][]> => {
    const newest = plate.stl && (await newerPlate(plate.stl));
    if (!newest) return [];
    const { id, name, material } = plate;
    // Its project tells the pieces apart by colors that nobody chose.
    const files = { stl: newest.stl, colored: newest.threemf ?? null };
    const rest = { sliced: null, grams: null, seconds: null, state: 'todo' } as const;
    return [[id, { id: anew(id), name, material, ...files, ...rest }]];
  });
  return new Map((await Promise.all(found)).flat());
}

/** One may have gone to its printer since they were looked for. */
export function withPlates(book: ShopBook, changed: ReadonlyMap<string, Plate>): ShopBook {
  const orders = book.orders.map((order) => {
    if (!order.file?.plates.some(({ id }) => changed.has(id))) return order;
    const plates = order.file.plates.map((plate) => (isLeft(plate) && changed.get(plate.id)) || plate);
    return { ...order, file: { ...order.file, plates } };
  });
  return { ...book, orders };
}

/** Orders whose file holds a buyer's piece as it was before its seller changed it in the 3D Workshop. */
export async function mendedOrders({ orders, products }: ShopBook): Promise<string[]> {
  const sold = new Set(products.flatMap(({ model }) => (model ? folderOf(model) : [])));
  const held = orders.filter(
    (order) => isHeld(order) && order.file!.madeFor?.pieces.some(({ code }) => code !== null),
  );
  const found = held.map(async ({ id, file }) => {
    const changed = await changedPieces(file!.plates.flatMap(({ stl }) => stl || []));
    // Which version of a product is sold, its seller says there.
    return changed.some((piece) => !sold.has(folderOf(piece))) ? id : [];
  });
  return (await Promise.all(found)).flat();
}

/**
 * What to tell of a product that was changed in the 3D Workshop since its 3D file was picked. Which version is sold only the
 * seller knows: the newest may be a trial.
 */
export async function newerModel({ name, model }: Product): Promise<string> {
  const newest = model && (await newerVersion(model))?.stl;
  return newest
    ? `"${name}" is in this file as it was before you changed it in the 3D Workshop. To print the new version, click "Change file" under Products and pick ${basename(newest)} in the folder "${basename(dirname(model))}".`
    : '';
}
