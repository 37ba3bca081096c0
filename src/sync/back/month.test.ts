import { expect, test } from 'vitest';
import { startServices } from '../../../e2e/services/services.js';
import { good, openShop } from '../../money/fixtures/open_shop.js';
import {
  etsyItems,
  etsyOrders,
  GOODS,
  stockUp,
  sumOf,
  tiktok,
  type Sale,
} from '../../money/fixtures/sales.js';
import { openComputer, pair } from '../fixtures/open_computer.js';

const FILES = { items: etsyItems, orders: etsyOrders, tiktok };
type File = keyof typeof FILES;

test.each([3, 15])(
  'after a month of work on both computers, sales, costs and stock are right (seed %i)',
  async (seed) => {
    const services = await startServices();
    let dice = seed * 7919;
    const roll = (sides: number) => (dice = (dice * 48_271) % 2_147_483_647) % sides;
    const computers = [
      openComputer(services, 'aaaa'),
      openComputer(services, 'bbbb', { settings: {} }),
    ] as const;
    const [first, second] = computers;
    const shopOf = (computer: typeof first) => openShop(computer.dir);
    const { spool } = await stockUp(shopOf(first));
    await pair(first, second);
    await second.restart();

    const sales: Sale[] = [];
    /** The order numbers that each computer has finished. No computer finishes an order twice. */
    const finished = new Map(computers.map((computer) => [computer, new Set<string>()]));
    let refilledGrams = 0;
    const bringIn = async (computer: typeof first, file: File) => {
      const inFile = sales.filter(({ source, cancelled }) =>
        file === 'tiktok' ? source === 'tiktok' : source === 'etsy' && !cancelled,
      );
      if (inFile.length > 0) await shopOf(computer).bringIn(FILES[file](inFile.toReversed()));
    };
    const exchange = async () => {
      for (const computer of [first, second, first, second, first]) await computer.restart();
    };

    for (let i = 1; i <= 25; i++) {
      const day = `2026-09-${String(i).padStart(2, '0')}`;
      for (let n = roll(4); n > 0; n--)
        sales.push({
          source: roll(3) ? 'etsy' : 'tiktok',
          ref: `${800_000 + sales.length}`,
          day,
          what: roll(2) ? 'Vase' : 'Tag',
          qty: 1 + roll(3),
          shipping: 399 * roll(2),
          refund: 0,
          cancelled: false,
          shipped: '',
        });
      for (const sale of sales) {
        const chance = roll(30);
        if (chance === 0) sale.refund = 300;
        if (chance === 1 && !sale.cancelled) sale.shipped = day;
        if (chance === 2 && sale.source === 'tiktok' && !sale.shipped) sale.cancelled = true;
      }
      for (const computer of computers) {
        if (roll(3) === 0) await bringIn(computer, (['items', 'orders', 'tiktok'] as const)[roll(3)]!);
        const { calls } = shopOf(computer);
        for (const { id, ref, status, items } of good(await calls.orders()).orders)
          if (status === 'new' && items[0]!.productId && !finished.get(computer)!.has(ref) && roll(5) === 0) {
            good(await calls.order_status(id, 'done'));
            finished.get(computer)!.add(ref);
          }
        if (roll(6) === 0) {
          good(await calls.stock_add('spools', spool, 100));
          refilledGrams += 100;
        }
        if (roll(4) === 0) await computer.restart();
      }
      if (i % 8 === 0) await exchange();
    }
    await exchange();
    for (const file of ['tiktok', 'orders', 'items'] as const) await bringIn(computers[roll(2)]!, file);
    await exchange();

    const notCanceled = sales.filter(({ cancelled }) => !cancelled);
    const grams = notCanceled
      .filter(({ ref }) => [...finished.values()].some((refs) => refs.has(ref)))
      .reduce((sum, { what, qty }) => sum + GOODS[what].grams * qty, 0);
    for (const computer of computers) {
      const { reports, spools, orderCount } = good(await shopOf(computer).calls.state());
      const { sales: count, revenue, fees, costs } = reports.all;
      expect({ count, revenue, fees, costs }).toEqual(sumOf(notCanceled));
      expect(orderCount).toBe(sales.length);
      expect(spools[0]!.grams).toBe((100_000 + refilledGrams * 100 - grams) / 100);
    }
    await services.close();
  },
);
