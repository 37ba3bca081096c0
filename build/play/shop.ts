import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { dayKey } from '../../src/base/core/dates.js';
import { madeForPieces } from '../../src/money/core/made_for.js';
import { isOpen, isShipped, STATUSES } from '../../src/money/core/orders.js';
import { nextPlate } from '../../src/money/core/plates.js';
import { good, openShop } from '../../src/money/fixtures/open_shop.js';
import { etsyItems, etsyOrders, stockUp, tiktok, type Sale } from '../../src/money/fixtures/sales.js';
import { offerPrinters, type PrinterApi } from '../../src/printer/back/api.js';
import type { Print } from '../../src/printer/core/prints.js';
import { Note, type Plate } from './order_note.js';
import type { Chance, Room } from './play.js';

const FILES = { 'Etsy items': etsyItems, 'Etsy orders': etsyOrders, TikTok: tiktok };
const COLORS = ['White', 'Blue', 'Red'] as const;
type Color = (typeof COLORS)[number];

/**
 * Random tests of My shop. Orders come in, are changed, printed and shipped. A `Note` for each order has what its
 * status, money and stock should be, and is compared with My shop after each action.
 */
export const room: Room = async () => {
  let shop = openShop();
  const { dir } = shop;
  const { spool, magnet } = await stockUp(shop);
  good(await shop.calls.stock_save('spools', { id: spool, color: 'White' }));
  const stock = { magnets: 50, White: 1000, Blue: 0, Red: 0 };
  const buyRoll = async (color: Color) => {
    good(await shop.calls.stock_save('spools', { color, grams: 1000, costPerKg: 20 }));
    stock[color] += 1000;
  };
  for (const color of COLORS.slice(1)) await buyRoll(color);
  const market: ReturnType<typeof newSale>[] = [];
  const notes: Note[] = [];
  const jobs: { print: Print; note: Note; plate: Plate }[] = [];
  let onPrint: (print: Print) => void = () => {};
  offerPrinters({
    list: () => [],
    prints: () => jobs.map(({ print }) => print),
    onPrint: (listener: typeof onPrint) => void (onPrint = listener),
    onOthersLook() {},
    answerNeeds() {},
    status: () => new Promise(() => {}),
  } as unknown as PrinterApi);

  const newSale = (chance: Chance, source: Sale['source']) => {
    const colors = chance.one([['White'], ['Blue'], ['Blue', 'Red']]);
    const sale: Sale = {
      source,
      ref: `${700_000 + market.length + notes.length * 1000}`,
      day: dayKey(),
      what: chance.one(['Vase', 'Tag']),
      qty: colors.length * chance.whole(1, 3),
      shipping: chance.one([0, 450]),
      refund: 0,
      cancelled: false,
      shipped: '',
    };
    return { ...sale, colors };
  };
  const orderOf = async ({ id }: Note) => good(await shop.calls.orders(id)).orders[0]!;
  /**
   * Returns an action on a random order that fits. Often it is the newest one, because many faults only show after
   * several changes to the same order.
   */
  const toOrder =
    (isFit: (note: Note) => boolean, act: (note: Note, chance: Chance) => Promise<string>) =>
    async (chance: Chance) => {
      const fit = notes.filter((note) => !note.isRemoved && isFit(note));
      if (fit.length === 0) return 'no such order';
      const note = chance.is(0.6) ? fit.at(-1)! : chance.one(fit);
      return `${note.sale.ref} ${await act(note, chance)}`;
    };

  return {
    actions: {
      /** Adds an order by hand. It may be one that an orders file will contain later, too. */
      async sell(chance) {
        const online = market.find((sale) => notes.every(({ sale: { ref } }) => ref !== sale.ref));
        const sale = online && chance.is(0.5) ? { ...online, refund: 0 } : newSale(chance, 'manual');
        const { source, ref, what: name, colors, shipping } = sale;
        const note = new Note(sale);
        const qty = sale.qty / colors.length;
        const total = (note.good.price * qty) / 100;
        const items = colors.map((color) => ({ name, variations: `Color: ${color}`, qty, total }));
        const typed = { source, ref, shipping: shipping / 100, items };
        note.id = good(await shop.calls.order_save(typed)).order.id;
        notes.push(note);
        return `${ref}: ${sale.qty} ${name}, ${colors.join(' and ')}`;
      },
      async sellOnline(chance) {
        const sale = newSale(chance, chance.one(['etsy', 'tiktok']));
        market.push(sale);
        return `${sale.source} ${sale.ref}: ${sale.qty} ${sale.what}, ${sale.colors.join(' and ')}`;
      },
      async marketplace(chance) {
        const sale = market.length > 0 && chance.one(market);
        if (!sale || sale.cancelled) return 'nothing happens';
        // Etsy's files don't list canceled orders.
        const what = chance.one(
          sale.source === 'etsy' ? ['shipped', 'refund'] : ['shipped', 'refund', 'cancelled'],
        );
        Object.assign(sale, { [what]: { shipped: dayKey(), refund: 300, cancelled: true }[what] });
        return `${sale.ref} ${what}`;
      },
      async bringIn(chance) {
        const kind = chance.one(Object.keys(FILES) as (keyof typeof FILES)[]);
        const all = market.filter(({ source }) => (source === 'tiktok') === (kind === 'TikTok'));
        const sales = chance.is(0.5) ? all : all.filter(() => chance.is(0.5));
        if (sales.length === 0) return 'no file';
        await shop.bringIn(FILES[kind](sales));
        for (const sale of sales) {
          let note = notes.find(({ sale: { ref } }) => ref === sale.ref);
          if (!note) {
            notes.push((note = new Note({ ...sale, refund: 0 })));
            note.id = good(await shop.calls.orders(sale.ref)).orders[0]!.id;
            note.isNamed = false;
          }
          note.isRemoved = false;
          if (kind !== 'Etsy items') note.sale.refund = sale.refund;
          if (kind !== 'Etsy orders') note.isNamed = true;
          if (sale.cancelled) note.move('cancelled');
          else if (sale.shipped) note.ship();
        }
        return `${kind}: ${sales.map(({ ref }) => ref).join(', ')}`;
      },
      move: toOrder(
        () => true,
        async (note, chance) => {
          const step = chance.one(STATUSES.filter((one) => one !== note.step));
          good(await shop.calls.order_status(note.id, step));
          note.move(step);
          return `is ${step}`;
        },
      ),
      edit: toOrder(
        ({ sale, isNamed }) => isNamed && sale.refund === 0,
        async (note, chance) => {
          const qty = chance.whole(1, 5);
          const total = (note.good.price * qty) / 100;
          const items = (await orderOf(note)).items.map((item) => ({ ...item, qty, total }));
          good(await shop.calls.order_save({ id: note.id, items }));
          note.sale.qty = qty * items.length;
          return `has ${note.sale.qty} now`;
        },
      ),
      remove: toOrder(
        () => true,
        async (note) => {
          good(await shop.calls.order_remove(note.id));
          note.leavePrinter();
          note.isRemoved = true;
          return 'is removed';
        },
      ),
      file: toOrder(
        ({ step, isNamed }) => isNamed && step !== 'cancelled' && !isShipped(step),
        async (note, chance) => {
          const order = await orderOf(note);
          const { pieces } = good(await shop.calls.order_pieces(note.id));
          const stl = join(dir, 'Models', note.sale.ref, 'plate.stl');
          const plates = Array.from({ length: chance.whole(1, 3) }, () => ({ stl }));
          good(await shop.calls.order_file(note.id, plates, madeForPieces(order, pieces, []), order.status));
          note.make(plates.length);
          return `gets ${plates.length} plates`;
        },
      ),
      send: toOrder(
        ({ step, heldFor, asked, plates }) =>
          isOpen(step) && heldFor === asked && plates.some(({ state }) => !state.startsWith('print')),
        async (note) => {
          const { file } = await orderOf(note);
          const next = nextPlate(file)!;
          good(await shop.calls.plate_job(note.id, next.id));
          const [id, now] = [`print${jobs.length}`, Date.now()];
          const printFor = { order: note.id, plate: next.id };
          const print = {
            id,
            printer: 'pr',
            for: printFor,
            sent: now,
            started: now,
            seen: true,
            ended: null,
          } as Print;
          const plate = note.plates[file!.plates.indexOf(next)]!;
          jobs.push({ print, note, plate });
          onPrint(print);
          note.waste(plate);
          note.isBegun = true;
          Object.assign(plate, { state: 'printing', print: id });
          note.step = 'printing';
          return `prints plate ${note.plates.indexOf(plate) + 1}`;
        },
      ),
      async printer(chance) {
        const running = jobs.filter(({ print }) => !print.ended);
        if (running.length === 0) return 'rests';
        const { print, note, plate } = chance.one(running);
        const how = chance.one(['done', 'done', 'stopped', 'failed', 'unknown'] as const);
        print.ended = { how, at: Date.now(), progress: how === 'failed' ? 40 : null };
        onPrint(print);
        if (note.plates.includes(plate) && plate.state === 'printing' && plate.print === print.id) {
          plate.state = how === 'done' ? 'printed' : how;
          plate.part ||= { done: 1, stopped: 1, failed: 0.4, unknown: 0 }[how];
          note.look(note.step === 'printing' && !note.isRemoved);
        }
        return `${how} with a plate of ${note.sale.ref}`;
      },
      say: toOrder(
        ({ step, plates }) => isOpen(step) && plates.length > 0,
        async (note, chance) => {
          const place = chance.whole(0, note.plates.length - 1);
          const plate = note.plates[place]!;
          const word = plate.state === 'printed' || chance.is(0.2) ? 'todo' : 'printed';
          good(await shop.calls.plate_is(note.id, (await orderOf(note)).file!.plates[place]!.id, word));
          if (word === 'printed' || plate.state === 'printing') plate.part = 1;
          if (word === 'todo' && plate.print) note.waste(plate);
          if (word === 'todo') Object.assign(plate, { part: 0, print: '' });
          note.isBegun ||= word === 'printed';
          plate.state = word;
          note.look(true);
          return `has plate ${place + 1} ${word}`;
        },
      ),
      async refill(chance) {
        const { id, color } = chance.one(good(await shop.calls.state()).spools);
        const [grams, magnets] = [chance.whole(-900, 500), chance.whole(-5, 20)];
        good(await shop.calls.stock_add('spools', id, grams));
        good(await shop.calls.stock_add('parts', magnet, magnets));
        stock[color as Color] += grams;
        stock.magnets += magnets;
        return `${grams} g of ${color} and ${magnets} magnets`;
      },
      async buy(chance) {
        const color = chance.one(COLORS);
        await buyRoll(color);
        return `another roll of ${color}`;
      },
      /** Renames a product. Orders keep its old name. */
      async rename(chance) {
        const sold = notes.filter(({ isNamed, isRemoved }) => isNamed && !isRemoved);
        if (sold.length === 0) return 'nothing was sold';
        const { what } = chance.one(sold).sale;
        const { id } = good(await shop.calls.state()).products.find(({ name }) => name.startsWith(what))!;
        const name = `${what} ${chance.whole(1, 99)}`;
        good(await shop.calls.product_save({ id, name, price: chance.whole(5, 50) }));
        return `${what} is ${name}`;
      },
      async restart() {
        shop.quit();
        shop = openShop(dir);
        return 'Pelmora';
      },
    },

    async faults() {
      const found: string[] = [];
      const compare = (what: string, actual: number | string, expected: number | string) => {
        if (typeof actual === 'string' ? actual !== expected : !(Math.abs(actual - Number(expected)) < 0.011))
          found.push(`${what}: ${actual} instead of ${expected}`);
      };
      const { spools, parts } = good(await shop.calls.state());
      const { orders } = good(await shop.calls.orders(''));
      const { report } = good(await shop.calls.report(null, null));
      const present = notes.filter(({ isRemoved }) => !isRemoved);
      const refs = (all: { ref: string }[]) =>
        all
          .map(({ ref }) => ref)
          .toSorted()
          .join();
      compare('orders', refs(orders), refs(present.map(({ sale }) => sale)));
      for (const note of present) {
        const order = orders.find(({ id }) => id === note.id);
        if (!order) continue;
        compare(`step of "${order.ref}"`, order.status, note.step);
        compare(`revenue of "${order.ref}"`, order.money.revenue, note.revenue);
        compare(`costs of "${order.ref}"`, order.money.costs, note.costs);
      }
      const sum = (amounts: number[]) => amounts.reduce((all, one) => all + one, 0);
      for (const color of COLORS) {
        const left = spools.filter((spool) => spool.color === color).map(({ grams }) => grams);
        const used = notes.map(({ grams, sale: { colors = [] } }) =>
          colors.includes(color) ? grams / colors.length : 0,
        );
        compare(`grams of ${color}`, sum(left), stock[color] - sum(used));
      }
      const magnetsUsed = notes.filter(({ isDone }) => isDone).map(({ magnets }) => magnets);
      compare('magnets', parts[0]!.qty, stock.magnets - sum(magnetsUsed));
      const counted = orders.filter(({ status }) => status !== 'cancelled').map(({ money }) => money);
      for (const what of ['revenue', 'fees', 'costs', 'profit'] as const)
        compare(`${what} in all`, report[what], sum(counted.map((money) => money[what])));
      compare('log', shop.logged.join('\n'), '');
      return found;
    },
    async close() {
      shop.quit();
      rmSync(dir, { recursive: true });
    },
  };
};
