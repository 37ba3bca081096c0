import { basename, dirname } from 'node:path';
import { fields, list } from '../../base/core/read.js';
import { newerVersion } from '../../models/back/api.js';
import type { Product } from '../core/book.js';

/** A model's mini or plate beside these has no versions of its own. */
const VERSION = /^model(?:_v\d+)?\.stl$/i;

/**
 * What to tell of a print file whose products were changed in the 3D Workshop since their 3D files were picked. Which
 * version is sold only the seller knows: the newest may be a trial.
 */
export async function earlierVersions(madeFor: unknown, products: readonly Product[]): Promise<string> {
  const plain = list(fields(madeFor).pieces)
    .map(fields)
    .filter(({ code, count }) => code === null && Number(count) > 0);
  const notes = products
    .filter(({ id }) => plain.some(({ productId }) => productId === id))
    .map(async ({ name, model }) => {
      const newest = model && VERSION.test(basename(model)) && (await newerVersion(model))?.stl;
      return newest
        ? `"${name}" is in this file as it was before you changed it in the 3D Workshop. To print the new version, click "Change file" under Products and pick ${basename(newest)} in the folder "${basename(dirname(model))}".`
        : '';
    });
  return (await Promise.all(notes)).filter(Boolean).join(' ');
}
