import type { Paths } from '../../base/core/data_file.js';
import type { ShopBook } from '../core/book.js';
import type { Pace } from './pace.js';
import { BOOK_VERSION } from '../core/book_version.js';

const BLOCK = 250;
const COMMA = Buffer.from(',');
/**
 * A cache of orders as JSON, in blocks of 250, by the first order of each block. Most changes touch one block, so
 * saving stays fast after years of orders.
 */
const cache = new WeakMap<object, { orders: ShopBook['orders']; bytes: Uint8Array }>();

/** Returns the book as JSON. */
export function bookBytes({ orders, alerted, ...rest }: ShopBook, paths: Paths, saved: Date): Uint8Array[] {
  const start = JSON.stringify({ ...paths.toFile(rest), v: BOOK_VERSION }).slice(0, -1);
  const blocks = blocksOf(orders).flatMap((block, i) =>
    i > 0 ? [COMMA, blockBytes(block, paths)] : [blockBytes(block, paths)],
  );
  return [
    Buffer.from(`${start},"orders":[`),
    ...blocks,
    Buffer.from(`],${JSON.stringify({ alerted, saved }).slice(1)}`),
  ];
}

/** Fills the cache in advance, so that saving many new orders takes no longer than saving one. */
export async function prepareBytes({ orders }: ShopBook, paths: Paths, pace: Pace): Promise<void> {
  for (const [i, block] of blocksOf(orders).entries()) {
    blockBytes(block, paths);
    await pace((i * BLOCK) / orders.length);
  }
}

function blocksOf(orders: ShopBook['orders']): ShopBook['orders'][] {
  return Array.from({ length: Math.ceil(orders.length / BLOCK) }, (_, i) =>
    orders.slice(i * BLOCK, (i + 1) * BLOCK),
  );
}

function blockBytes(orders: ShopBook['orders'], { toFile }: Paths): Uint8Array {
  const cached = cache.get(orders[0]!);
  if (cached?.orders.length === orders.length && orders.every((order, i) => order === cached.orders[i]))
    return cached.bytes;
  const bytes = Buffer.from(JSON.stringify(toFile(orders)).slice(1, -1));
  cache.set(orders[0]!, { orders, bytes });
  return bytes;
}
