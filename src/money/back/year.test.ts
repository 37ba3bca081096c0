import { afterEach, expect, test, vi } from 'vitest';
import { dayKey } from '../../base/core/dates.js';
import { good, openShop } from '../fixtures/open_shop.js';
import { etsyItems, etsyOrders, GOODS, stockUp, sumOf, tiktok, type Sale } from '../fixtures/sales.js';

interface Tracked extends Sale {
  step: 'unseen' | 'new' | 'done' | 'shipped';
}

afterEach(() => void vi.useRealTimers());

test('after a year of sales, refunds, reprints and overlapping imports, the totals are what simple arithmetic gives', async () => {
  const DAY = 86_400_000;
  const start = new Date(2026, 0, 1, 12).getTime();
  vi.useFakeTimers({ toFake: ['Date'], now: start });
  let dice = 7;
  const roll = (sides: number) => (dice = (dice * 48_271) % 2_147_483_647) % sides;

  let shop = openShop();
  const { dir } = shop;
  const { spool, magnet } = await stockUp(shop);

  const sales: Tracked[] = [];
  const stock = { grams: 100_000, magnets: 50 };
  const use = ({ what, qty }: Sale, sign: 1 | -1) => {
    stock.grams -= sign * GOODS[what].grams * qty;
    stock.magnets -= sign * GOODS[what].magnets * qty;
  };
  const idOf = async (sale: Sale) => good(await shop.calls.orders(sale.ref)).orders[0]!.id;
  const move = async (sale: Sale, step: 'printing' | 'done' | 'shipped' | 'cancelled') =>
    good(await shop.calls.order_status(await idOf(sale), step));

  for (let i = 0; i < 365; i++) {
    const now = start + i * DAY;
    vi.setSystemTime(now);
    const today = dayKey(now);
    if (i % 9 === 8) shop = openShop(dir);

    for (let n = roll(4); n > 0; n--) {
      const sale: Tracked = {
        source: (['etsy', 'tiktok', 'manual'] as const)[roll(3)]!,
        ref: `${700_000 + sales.length}`,
        day: today,
        what: roll(2) ? 'Vase' : 'Tag',
        qty: 1 + roll(3),
        shipping: 399 * roll(2),
        refund: 0,
        cancelled: false,
        shipped: '',
        step: 'unseen',
      };
      sales.push(sale);
      if (sale.source !== 'manual') continue;
      const { ref, what: name, qty, shipping } = sale;
      const item = { name, qty, total: (GOODS[name].price * qty) / 100 };
      good(await shop.calls.order_save({ ref, shipping: shipping / 100, items: [item] }));
      sale.step = 'new';
    }

    for (const sale of sales.slice(-60)) {
      const chance = roll(10);
      if (sale.cancelled) continue;
      if (sale.step === 'new' && chance < 5) {
        await move(sale, 'done');
        use(sale, 1);
        sale.step = 'done';
        if (chance > 0) continue;
        // The piece broke and is printed again. What the first print used is gone.
        await move(sale, 'printing');
        await move(sale, 'done');
        good(await shop.calls.stock_add('spools', spool, -12.5));
        stock.grams -= 1250;
      } else if (sale.step === 'done' && chance < 5) {
        await move(sale, 'shipped');
        sale.step = 'shipped';
        sale.shipped = today;
      } else if (sale.step === 'shipped' && chance === 9 && roll(8) === 0 && sale.source !== 'manual') {
        sale.refund = 300;
      } else if (chance === 8 && roll(12) === 0 && sale.step !== 'unseen' && sale.step !== 'shipped') {
        // A marketplace's cancellation comes with the next file. The seller only moves typed sales and Etsy's orders.
        sale.cancelled = true;
        if (sale.source !== 'tiktok') {
          await move(sale, 'cancelled');
          if (sale.step === 'done') use(sale, -1);
        }
      }
    }
    if (stock.grams < 50_000) {
      good(await shop.calls.stock_add('spools', spool, 1000));
      good(await shop.calls.stock_add('parts', magnet, 25));
      stock.grams += 100_000;
      stock.magnets += 25;
    }

    const first = new Date(now).getDate() === 1;
    if (i % 7 === 6 || first) {
      const since = dayKey(now - (first ? 80 : 20) * DAY);
      const recent = sales.filter(({ day }) => day >= since);
      const of = (source: Sale['source']) => recent.filter((sale) => sale.source === source);
      if (of('etsy').length > 0) await shop.bringIn(etsyItems(of('etsy').filter((sale) => !sale.cancelled)));
      if (of('tiktok').length > 0) await shop.bringIn(tiktok(of('tiktok')));
      if (first) await shop.bringIn(etsyOrders(of('etsy').filter((sale) => !sale.cancelled)));
      for (const sale of recent) {
        if (sale.step === 'unseen') sale.step = 'new';
        // The file cancels the order, which returns its stock.
        if (sale.cancelled && sale.source === 'tiktok' && sale.step === 'done') use(sale, -1);
        if (sale.cancelled) sale.step = 'new';
      }
    }

    if (!first || i === 0) continue;
    // Refunds also change earlier months, so all of them are compared.
    for (let month = 0; month < new Date(now).getMonth(); month++) {
      const from = dayKey(new Date(2026, month, 1));
      const to = dayKey(new Date(2026, month + 1, 0));
      const { report } = good(await shop.calls.report(from, to));
      const { sales: count, revenue, fees, costs, profit } = report;
      const counted = sales.filter(({ day, cancelled }) => !cancelled && day >= from && day <= to);
      expect({ from, count, revenue, fees, costs }).toEqual({ from, ...sumOf(counted) });
      expect(Math.abs(profit - (revenue - fees - costs))).toBeLessThan(0.005 * count);
    }
    const { spools, parts } = good(await shop.calls.state());
    expect([spools[0]!.grams, parts[0]!.qty]).toEqual([stock.grams / 100, stock.magnets]);
  }
  expect(sales.filter(({ refund }) => refund > 0).length).toBeGreaterThan(9);
  expect(sales.filter(({ cancelled }) => cancelled).length).toBeGreaterThan(9);
  expect(shop.logged).toEqual([]);
});
