import { basename, dirname } from 'node:path';
import { changedPieces, newerVersion } from '../../models/back/api.js';
import { folderOf } from '../../models/core/model.js';
import type { Product, ShopBook } from '../core/book.js';
import { isHeld } from '../core/made_for.js';

/** Orders whose file holds a buyer's piece as it was before its seller changed it in the 3D Workshop. */
export async function mendedOrders({ orders, products }: ShopBook): Promise<string[]> {
  const sold = new Set(products.flatMap(({ model }) => (model ? folderOf(model) : [])));
  const held = orders.filter(
    (order) => isHeld(order) && order.file!.madeFor?.pieces.some(({ code }) => code !== null),
  );
  const found = held.map(async ({ id, file }) => {
    const changed = await Promise.all(file!.plates.flatMap(({ stl }) => (stl ? changedPieces(stl) : [])));
    // Which version of a product is sold, its seller says there.
    return changed.flat().some((piece) => !sold.has(folderOf(piece))) ? id : [];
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
