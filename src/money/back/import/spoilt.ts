import { clean } from './cells.js';

const AGAIN = 'Download the file again and import it without opening it in a spreadsheet.';

export function spoiltAmount(cell: string): string {
  return `A spreadsheet changed an amount in this row (it shows as "${clean(cell, 30)}"). ${AGAIN}`;
}

/** Returns a remark about orders with an amount that can't be read. */
export function unsure(orders: number): string[] {
  if (orders === 0) return [];
  const which = orders === 1 ? '1 order' : `${orders} orders`;
  return [
    `A spreadsheet changed the shipping, tax or discount of ${which}, so ${orders === 1 ? 'it counts' : 'they count'} as 0. ${AGAIN}`,
  ];
}

/**
 * Returns a remark about items with a shortened SKU, such as 4.00638E+12. Other products may have the same shortened
 * SKU, so it isn't used.
 */
export function shortenedSkus(items: number): string[] {
  if (items === 0) return [];
  const [which, them] = items === 1 ? ['1 item', 'it is'] : [`${items} items`, 'they are'];
  return [`A spreadsheet shortened the SKU of ${which}, so ${them} known by name only. ${AGAIN}`];
}

/**
 * Returns a remark if a program has changed the file's dates. A download covers one year at most, so its dates can't
 * be further apart.
 */
export function movedDates(first: string, last: string): string[] {
  const apart = Date.parse(last) - Date.parse(first);
  return apart > 2 * 366 * 86_400_000
    ? [`The dates run from ${first} to ${last}: a spreadsheet seems to have changed them. ${AGAIN}`]
    : [];
}
