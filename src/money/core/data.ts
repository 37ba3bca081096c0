import { dataFile, record, some } from '../../base/core/data_file.js';

const LISTS = ['spools', 'parts', 'packaging', 'gone', 'products', 'orders', 'removed', 'alerted'];

export const SHOP_BOOK = dataFile({
  name: 'money.json',
  backup: 'money',
  sync: 'shop',
  largestMiB: 64,
  accepts: record(
    LISTS,
    ['settings', 'fees'],
    ({ v }) => v === undefined || (Number.isInteger(v) && Number(v) >= 0 && Number(v) <= 999),
  ),
  // Version 0 had `sales` and `stock`.
  holds: ({ orders, sales, products, spools, stock, parts, packaging }) => [
    some(orders ?? sales, 'order'),
    some(products, 'product'),
    some(spools ?? stock, 'spool'),
    some(parts, 'part'),
    some(packaging, 'packaging item'),
  ],
});
