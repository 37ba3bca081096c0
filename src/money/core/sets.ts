import type { OrderFile } from './book.js';
import { wantedOf } from './orders.js';
import { choiceIn } from './said.js';

/** So many pieces of a product. */
export interface Sold {
  productId?: string | null;
  qty: number;
  canceled?: number;
  variations?: string;
}

/** Of how many pieces each one sold was made, where its buyer chose that: "Set of 3". A recipe tells of one piece. */
export function eachOf(
  { items = [], file }: { items?: readonly Sold[]; file?: OrderFile | null },
  { productId, variations = '' }: Sold,
): number {
  const sumOf = <T extends Pick<Sold, 'productId'>>(all: readonly T[], countOf: (one: T) => number) =>
    all.reduce((sum, one) => sum + (one.productId === productId ? countOf(one) : 0), 0);
  const each = sumOf(file?.madeFor?.pieces ?? [], ({ count }) => count) / sumOf(items, wantedOf);
  const numbers = each > 1 ? choiceIn(variations, []).chosen.match(/\d+/g) : null;
  return numbers?.includes(`${each}`) ? each : 1;
}
