import { readdirSync } from 'node:fs';
import { basename, dirname } from 'node:path';
import { fields, list } from '../../base/core/read.js';
import type { Product } from '../core/book.js';

const VERSION = /^model(?:_v(\d+))?\.stl$/i;
const versionOf = (name: string): number => {
  const found = VERSION.exec(name);
  return found ? Number(found[1] ?? 1) : 0;
};

/**
 * What to tell of a print file whose products were changed in the 3D Workshop since their 3D files were picked. Which
 * version is sold only the seller knows: the newest may be a trial.
 */
export function earlierVersions(madeFor: unknown, products: readonly Product[]): string {
  const plain = list(fields(madeFor).pieces)
    .map(fields)
    .filter(({ code, count }) => code === null && Number(count) > 0);
  return products
    .filter(({ id }) => plain.some(({ productId }) => productId === id))
    .flatMap(({ name, model }) => {
      const newest = model && newerThan(model);
      return newest
        ? `"${name}" is in this file as it was before you changed it in the 3D Workshop. To print the new version, click "Change file" under Products and pick ${newest} in the folder "${basename(dirname(model))}".`
        : [];
    })
    .join(' ');
}

function newerThan(file: string): string | null {
  const own = versionOf(basename(file));
  if (own === 0) return null;
  try {
    const [newest = ''] = readdirSync(dirname(file)).toSorted((a, b) => versionOf(b) - versionOf(a));
    return versionOf(newest) > own ? newest : null;
  } catch {
    return null;
  }
}
