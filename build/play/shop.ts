import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { dayKey } from '../../src/base/core/dates.js';
import type { OrderView } from '../../src/money/core/channels.js';
import { madeOf } from '../../src/money/core/made_for.js';
import { isOpen, STATUSES, type StockKind } from '../../src/money/core/orders.js';
import { good, openShop } from '../../src/money/fixtures/open_shop.js';
import type { Chance, Room } from './play.js';
import { FILES, processing, type Sale } from './shop/market.js';
import { asked, Notebook, Order, type Line, type Product, type Use } from './shop/notebook.js';

const cents = (amount: number) => Math.round(amount * 100) / 100;
/** Etsy's orders file doesn't say what was sold. */
const UNNAMED: Product = { id: '', name: 'Etsy order', price: 10, hours: 0, uses: [] };
const today = () => dayKey(Date.now());

/** My shop: orders come in, are changed, made, printed and sent, while stock is bought and used up. */
export const room: Room = async () => {
  let shop = openShop();
  const { dir } = shop;
  const notes = new Notebook();
  const { things, products, orders } = notes;
  const market: Sale[] = [];

  async function buy(kind: StockKind, name: string, had: number, price: number) {
    const form =
      kind === 'spools' ? { color: name, grams: had, costPerKg: price } : { name, qty: had, unitCost: price };
    const { id } = good(await shop.calls.stock_save(kind, form)).item;
    const thing = { id, kind, name, had, price };
    things.push(thing);
    return thing;
  }
  async function invent(name: string, price: number, hours: number, uses: Use[]) {
    const of = (kind: StockKind) => uses.filter(({ thing }) => thing.kind === kind);
    const counted = (kind: StockKind) => of(kind).map(({ thing, amount }) => ({ id: thing.id, qty: amount }));
    const colors = of('spools').map(({ thing, amount }) => ({ spool: thing.id, grams: amount }));
    const recipe = { colors, parts: counted('parts'), packaging: counted('packaging'), hours };
    const { id } = good(await shop.calls.product_save({ name, price, recipe })).product;
    products.push({ id, name, price, hours, uses });
  }
  const teal = await buy('spools', 'Teal', 300, 20);
  await buy('spools', 'Black', 1000, 30);
  const magnet = { thing: await buy('parts', 'Magnet', 20, 0.1), amount: 1 };
  const box = { thing: await buy('packaging', 'Box', 50, 0.5), amount: 1 };
  await invent('Vase', 25, 2, [{ thing: teal, amount: 30.25 }, magnet, box]);
  await invent('Tag', 8, 0.25, [{ thing: teal, amount: 4.07 }, box]);

  function basket(chance: Chance): Line[] {
    const bought = chance.is(0.4) ? products : [chance.one(products)];
    return bought.map((product) => {
      const qty = chance.whole(1, 3);
      return { product, qty, total: cents(product.price * qty), color: chance.is(0.3) ? 'Black' : '' };
    });
  }
  const seen = async ({ id }: Order) => good(await shop.calls.orders(id)).orders[0]!;
  /** Something that is done to one of the orders. */
  const toOrder =
    (isFit: (order: Order) => boolean, act: (order: Order, chance: Chance) => Promise<string>) =>
    async (chance: Chance) => {
      const fit = orders.filter((order) => !order.isRemoved && isFit(order));
      if (fit.length === 0) return 'no such order';
      const order = chance.one(fit);
      return `${order.ref} ${await act(order, chance)}`;
    };
  const any = () => true;

  async function bringIn(kind: keyof typeof FILES, sales: Sale[]) {
    await shop.bringIn(FILES[kind](sales));
    for (const sale of sales) {
      const { ref, source, shipping, discount, refund } = sale;
      let order = orders.find((one) => one.ref === ref);
      if (!order) {
        order = new Order(source, ref, [], shipping, discount);
        order.id = good(await shop.calls.orders(ref)).orders[0]!.id;
        order.step = sale.shipped ? 'shipped' : 'new';
        orders.push(order);
      }
      order.isRemoved = false;
      const isNamed = order.lines.some(({ product }) => product !== UNNAMED);
      if (kind !== 'Etsy orders' && !isNamed) {
        order.lines = sale.lines.map((line) => ({ ...line }));
        if (order.isDone && order.isOurs) order.used = notes.needed(order);
      } else if (order.lines.length === 0) {
        const total = sale.lines.reduce((sum, line) => sum + line.total, 0);
        const qty = sale.lines.reduce((sum, line) => sum + line.qty, 0);
        order.lines = [{ product: UNNAMED, qty, total, color: '' }];
      }
      if (sale.canceled) notes.move(order, 'cancelled');
      else if (sale.shipped) notes.ship(order);
      if (kind !== 'Etsy items') order.refund = refund;
      if (kind === 'Etsy orders') order.fee = processing(sale);
    }
  }

  return {
    deeds: {
      async sell(chance) {
        const order = new Order(
          'manual',
          `M${orders.length}`,
          basket(chance),
          chance.one([0, 4.5]),
          chance.one([0, 2]),
        );
        const { ref, lines, shipping, discount } = order;
        const items = lines.map(({ product, qty, total, color }) => {
          return {
            name: product.name,
            productId: product.id,
            qty,
            total,
            variations: color && `Color:${color}`,
          };
        });
        order.id = good(await shop.calls.order_save({ ref, shipping, discount, items })).order.id;
        orders.push(order);
        return `${ref}: ${asked(lines)}`;
      },
      async sellOnline(chance) {
        const source = chance.one(['etsy', 'tiktok'] as const);
        const ref = `${700_000 + market.length}`;
        const [shipping, discount] = [chance.one([0, 4.5]), chance.one([0, 2])];
        const lines = basket(chance);
        market.push({
          source,
          ref,
          day: today(),
          lines,
          shipping,
          discount,
          refund: 0,
          shipped: '',
          canceled: '',
        });
        return `${source} ${ref}: ${asked(lines)}`;
      },
      async marketplace(chance) {
        const going = market.filter(({ canceled }) => !canceled);
        if (going.length === 0) return 'nothing happens';
        const sale = chance.one(going);
        const what = chance.one(
          sale.source === 'etsy' ? ['shipped', 'refund'] : ['shipped', 'refund', 'canceled'],
        );
        Object.assign(sale, { [what]: what === 'refund' ? 3 : today() });
        return `${sale.ref} ${what}`;
      },
      async bringIn(chance) {
        const kind = chance.one(Object.keys(FILES) as (keyof typeof FILES)[]);
        const there = market.filter(({ source }) => (source === 'tiktok') === (kind === 'TikTok'));
        const some = chance.is(0.5) ? there : there.filter(() => chance.is(0.5));
        if (some.length === 0) return 'no file';
        await bringIn(kind, some);
        return `${kind}: ${some.map(({ ref }) => ref).join(', ')}`;
      },
      move: toOrder(any, async (order, chance) => {
        const step = chance.one(STATUSES);
        good(await shop.calls.order_status(order.id, step));
        notes.move(order, step);
        return `is ${step}`;
      }),
      edit: toOrder(any, async (order, chance) => {
        const line = chance.one(order.lines);
        line.qty = chance.whole(1, 5);
        line.total = cents(line.product.price * line.qty);
        const { items } = await seen(order);
        const changed = items.map((item, i) => {
          const { qty, total } = order.lines[i]!;
          return { ...item, qty, total };
        });
        good(await shop.calls.order_save({ id: order.id, items: changed }));
        if (order.isDone && order.isOurs) order.used = notes.needed(order);
        return `has ${line.qty} ${line.product.name} now`;
      }),
      remove: toOrder(any, async (order) => {
        good(await shop.calls.order_remove(order.id));
        order.isRemoved = true;
        return 'is removed';
      }),
      file: toOrder(
        ({ step }) => step !== 'cancelled' && step !== 'shipped',
        async (order, chance) => {
          const view = await seen(order);
          const { pieces } = good(await shop.calls.order_pieces(order.id));
          const plates = Array.from({ length: chance.whole(1, 3) }, (_, i) => ({
            stl: join(dir, 'Models', order.ref, `${i}.stl`),
          }));
          good(await shop.calls.order_file(order.id, plates, madeOf(view, pieces, []), view.status));
          notes.make(order, plates.length);
          return `gets ${plates.length} plates`;
        },
      ),
      print: toOrder(
        ({ step, plates }) => isOpen(step) && plates.some(({ state }) => state !== 'printed'),
        async (order) => {
          const next = order.plates.findIndex(({ state }) => state !== 'printed');
          const { file } = await seen(order);
          good(await shop.calls.plate_is(order.id, file!.plates[next]!.id, 'printed'));
          notes.print(order, order.plates[next]!);
          return `has plate ${next + 1} printed`;
        },
      ),
      async buy(chance) {
        const { kind, name, price } = chance.one(things);
        await buy(kind, name, kind === 'spools' ? 200 : 10, cents(price * chance.one([1, 2])));
        return name;
      },
      async refill(chance) {
        const thing = chance.one(things.filter(({ gone }) => !gone));
        const more = chance.whole(-10, 50);
        good(await shop.calls.stock_add(thing.kind, thing.id, more));
        thing.had += more;
        return `${more} ${thing.name}`;
      },
      async restart() {
        shop.quit();
        shop = openShop(dir);
        return 'Pelmora';
      },
    },

    async faults() {
      const found: string[] = [];
      const expect = (what: string, is: unknown, wanted: unknown) => {
        const isRight =
          typeof is === 'number' && typeof wanted === 'number'
            ? Math.abs(is - wanted) < 0.011
            : is === wanted;
        if (!isRight) found.push(`${what}: ${String(is)} instead of ${String(wanted)}`);
      };
      const state = good(await shop.calls.state());
      const all = good(await shop.calls.orders('')).orders;
      const own = orders.filter(({ isRemoved }) => !isRemoved);
      expect(
        'orders',
        all
          .map(({ ref }) => ref)
          .toSorted()
          .join(),
        own
          .map(({ ref }) => ref)
          .toSorted()
          .join(),
      );
      for (const order of own) {
        const view = all.find(({ id }) => id === order.id);
        if (!view) continue;
        expect(`step of "${order.ref}"`, view.status, order.step);
        const money = notes.money(order);
        for (const what of ['revenue', 'fees', 'costs'] as const)
          expect(`${what} of "${order.ref}"`, view.money[what], money[what]);
      }
      const stock = [...state.spools, ...state.parts, ...state.packaging];
      for (const thing of things.filter(({ gone }) => !gone)) {
        const item = stock.find(({ id }) => id === thing.id)!;
        expect(`${thing.name} left`, 'grams' in item ? item.grams : item.qty, notes.left(thing));
      }
      const { report } = good(await shop.calls.report(null, null));
      const counted = all.filter(({ status }) => status !== 'cancelled');
      for (const what of ['revenue', 'fees', 'costs', 'profit'] as const) {
        const sum = (sums: number, { money }: OrderView) => sums + money[what];
        expect(`${what} in all`, report[what], counted.reduce(sum, 0));
      }
      expect('log', shop.logged.join('\n'), '');
      return found;
    },
    async close() {
      shop.quit();
      rmSync(dir, { recursive: true });
    },
  };
};
