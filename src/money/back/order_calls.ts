import { existsSync } from 'node:fs';
import { basename, dirname } from 'node:path';
import type { ModuleContext } from '../../base/back/context.js';
import type { Handlers } from '../../base/core/channels.js';
import { listed } from '../../base/core/listed.js';
import { PlainError } from '../../base/core/plain_error.js';
import { fields, list, text } from '../../base/core/read.js';
import { coloredBeside } from '../../models/back/api.js';
import { codeReader } from '../../personalize/back/api.js';
import { printers } from '../../printer/back/api.js';
import { elsewhere } from '../../sync/back/api.js';
import type { Plate, ShopOrder } from '../core/book.js';
import type { MoneyCalls } from '../core/channels.js';
import { r2 } from '../core/moneycalc.js';
import { CHANGED, madeOf, materialsOf } from '../core/made_for.js';
import { isBefore, isShipped, isStep, PRINTED, STEPS, type OrderItem } from '../core/orders.js';
import { isLeft, isPrinted, isToPrint } from '../core/plates.js';
import { anew } from '../core/plate_id.js';
import { goneOn } from '../core/gone_on.js';
import { CORRECTED, numberOf, outOf } from '../core/same_order.js';
import { matcher, pickOf, remembering } from '../core/match.js';
import { usedBy } from '../core/used.js';
import { timesOf, wrote } from '../core/written.js';
import { notHere } from './not_here.js';
import { withCodes } from './order_codes.js';
import {
  asDecided,
  changeOrder,
  findOrders,
  linkOrders,
  newOrderId,
  onStep,
  withOrder,
  withRemoved,
} from './orders.js';
import { CAP, cleanItem, cleanOrder, cleanPlate } from './records.js';
import type { Shop } from './shop.js';
import { madeBefore, withGoing, withPrint, withStock } from './used.js';
import { day } from './values.js';

type Calls = Pick<
  MoneyCalls,
  | 'orders'
  | 'order_save'
  | 'order_remove'
  | 'order_status'
  | 'order_link'
  | 'order_printer'
  | 'order_pieces'
  | 'order_file'
  | 'plate_sliced'
  | 'plate_is'
  | 'plate_job'
>;

/** What the seller may type; everything else about an order changes by its steps. */
const TYPED = [
  'source',
  'ref',
  'buyer',
  'shipping',
  'tax',
  'discount',
  'offsite',
  'note',
  'tracking',
] as const;

/** `follow` reads the printers' record again. */
export function orderCalls(
  shop: Shop,
  ctx: Pick<ModuleContext, 'inModels'>,
  follow: () => void,
): Handlers<Calls> {
  const put = (order: ShopOrder) => {
    shop.change(withOrder(shop.book, order));
    return { ok: true as const, order: shop.view(order) };
  };

  return {
    orders: (search) => {
      const found = findOrders(shop.book.orders, null, text(search));
      return { ok: true, orders: found.slice(-300).map((order) => shop.view(order)) };
    },

    async order_save(form) {
      const codesIn = await codeReader();
      shop.store.check();
      const now = shop.now();
      const typed = fields(form);
      const known = shop.book.orders.find(({ id }) => id === typed.id);
      const typedAs = !known && numberOf({ source: text(typed.source), ref: text(typed.ref) });
      // One that was removed is the same again, and was printed all the same.
      const book = typedAs ? withRemoved(shop.book, (one) => numberOf(one) === typedAs, now) : shop.book;
      const old = known ?? book.orders[shop.book.orders.length];
      if (!old && book.orders.length >= CAP.orders)
        throw new PlainError(`Your shop book holds ${CAP.orders} orders.`);
      const start = old ?? {
        source: 'manual',
        history: [{ s: 'new', at: now }],
        added: now,
        refunded: 0,
      };
      const wanted = TYPED.filter((key) => typed[key] != null).map((key) => [key, typed[key]]);
      const cleaned = cleanOrder(
        {
          ...start,
          ...Object.fromEntries(wanted),
          date: day(typed.date) ?? old?.date,
          ...('feesOverride' in typed && { feesOverride: typed.feesOverride }),
          items: Array.isArray(typed.items) ? items(typed.items, old) : old?.items,
        },
        now,
      );
      const coded = withCodes(cleaned, codesIn, old);
      if (coded.items.length === 0) throw new PlainError('Add at least one item.');
      const number = numberOf(coded);
      const renumbered = number && (!old || numberOf(old) !== number);
      if (renumbered && book.orders.some((one) => numberOf(one) === number))
        throw new PlainError(`Order #${coded.ref} is in your shop book already.`);
      // An amount that is typed as it was is meant so: neither a file nor another computer may know better.
      const isTyped = (field: (typeof TYPED)[number] | 'date' | 'items' | 'feesOverride') =>
        field in typed &&
        (typeof typed[field] === 'number' || told(coded, field) !== (old && told(old, field)));
      const fieldsTyped = ([...TYPED, 'date', 'items', 'feesOverride'] as const).filter(isTyped);
      const isLinkedAnew = old?.items.some(({ productId }, i) => productId !== coded.items[i]?.productId);
      const picks = coded.items.flatMap((item, i) => {
        const isPicked = item.productId && item.productId === fields(list(typed.items)[i]).productId;
        return isPicked && item.productId !== old?.items[i]?.productId ? pickOf(item) : [];
      });
      let order = wrote(coded, [...fieldsTyped, ...(isLinkedAnew ? ['products'] : []), ...picks], now);
      order.byHand = [...new Set([...(old?.byHand ?? []), ...CORRECTED.filter(isTyped)])];
      if ('discount' in typed) order.discountTyped = order.discount;
      if (old && old.source !== 'manual' && isTyped('items'))
        order.soldFor ??= r2(old.items.reduce((sum, { total }) => sum + total, 0));
      // No orders file asks about them again.
      for (const code of old?.codes ?? [])
        if (!order.codes.includes(code)) order.doubts = { ...order.doubts, [outOf(code)]: '' };
      if (typed.settled === true) order = asDecided(order, now);
      if (old) {
        shop.change(changeOrder(book, old, known ? order : onStep(order, 'new', now)));
        return { ok: true, order: shop.view(shop.order(old.id)) };
      }
      order.id = newOrderId(order, new Set([...book.orders, ...book.removed].map(({ id }) => id)));
      shop.change({ ...book, orders: [...book.orders, order] });
      return { ok: true, order: shop.view(order) };
    },

    order_remove(id) {
      shop.store.check();
      const order = shop.book.orders.find((one) => one.id === id);
      if (order) shop.remove(order);
      return { ok: true };
    },

    order_status: (id, step) => ({ ok: true, ...shop.move(shop.order(id), step) }),

    order_link(id, index, productId, remember) {
      shop.store.check();
      const { book } = shop;
      const order = shop.order(id);
      const item = typeof index === 'number' ? order.items[index] : undefined;
      if (!item) throw new PlainError("That item isn't in the order.");
      const product = book.products.find((one) => one.id === productId);
      if (productId && !product) throw new PlainError("That product isn't saved anymore.");

      const to = product?.id ?? null;
      const linked = order.items.map((one) => (one === item ? { ...one, productId: to } : one));
      const before = timesOf(order, pickOf(item)).at(-1);
      const slip = before && matcher(book.products)(item) === item.productId ? item.productId : null;
      const pick = pickOf(item, to === null);
      const changed = wrote({ ...order, items: linked }, ['products', pick], shop.now());
      let next = changeOrder(book, order, changed);
      if (remember === true && (to ?? slip)) {
        // Where its listing has sold on as that since, other sizes may well be it.
        const isSold = book.orders.some(
          ({ added, items }) =>
            added > before! && items.some((one) => one.name === item.name && one.productId === slip),
        );
        const products = remembering(book.products, to, item, isSold ? null : slip);
        next = linkOrders(next, products, [to], { at: timesOf(changed, pick).at(-1), before }).book;
      }
      shop.change(next);
      return { ok: true, order: shop.view(shop.order(id)) };
    },

    order_printer(id, printer) {
      shop.store.check();
      const order = shop.order(id);
      const saved = printer ? savedPrinter(printer) : null;
      return {
        ...put(wrote({ ...order, printer: saved }, ['printer'], shop.now())),
        preset: saved ? (printers()?.presetFor(saved) ?? null) : null,
      };
    },

    order_pieces: async (id) => ({ ok: true, ...(await shop.pieces())(shop.order(id)) }),

    order_file(id, made, madeFor, from) {
      shop.store.check();
      const order = shop.order(id);
      const { status } = order;
      if (isStep(from) && isBefore(from, 'printing') && !isBefore(status, 'printing'))
        throw new PlainError(
          `This order went on to "${STEPS[status].word}" while its file was made. Make the file again only if a piece is missing.`,
        );
      const materials = materialsOf(order.items, shop.book);
      const [only = ''] = materials;
      const plates = list(made).map((value) => {
        const { stl, colored, material } = fields(value);
        if (material == null && materials.length > 1)
          throw new PlainError(`These pieces need different plates: ${listed(materials)}.`);
        const path = ctx.inModels(stl);
        const inColors = colored ? ctx.inModels(colored) : path && coloredBeside(path);
        if (!path || (colored && !inColors)) throw new PlainError("That file isn't in your Models folder.");
        return cleanPlate({
          stl: path,
          colored: inColors,
          name: basename(dirname(path)),
          material: material ?? only,
        });
      });
      if (plates.length === 0) throw new PlainError('This order has nothing to print.');
      const [, over] = withStock(shop.book, order, withGoing(shop.book, order));
      const { used, earlier } = madeBefore(over);
      const file = {
        madeFor: madeFor ?? madeOf(order, [], shop.book.products),
        plates,
        again: isShipped(order.status),
        earlier,
        begun: order.file?.begun,
      };
      const changed = cleanOrder({ ...order, used, file });
      const saved =
        order.status !== 'file' && isBefore(order.status, 'cancelled')
          ? shop.move(changed, 'file')
          : { low: shop.change(changeOrder(shop.book, order, changed)), order: shop.view(shop.order(id)) };
      return { ok: true, ...saved };
    },

    plate_sliced(id, plate, sliced) {
      const { job, grams, seconds, material } = fields(sliced);
      const made = typeof job === 'string' && /^[0-9a-f]{18}$/.test(job) ? printers()?.job(job) : null;
      if (!made) throw new PlainError('The sliced file is gone. Slice it again.');
      const more = (amount: unknown) => (Number(amount) > 0 ? amount : null);
      return put(
        withPlate(shop.order(id), plate, (old) =>
          cleanPlate({
            ...old,
            sliced: job,
            name: made.name,
            grams: more(grams),
            seconds: more(seconds),
            material,
          }),
        ),
      );
    },

    plate_is(id, plate, state) {
      const old = shop.order(id);
      // The word that it was printed is taken back; a print that a printer made goes by a name of its own.
      const { [String(plate)]: _, ...used } = old.used;
      let order = withPlate({ ...old, used }, plate, (one) =>
        state === 'printed'
          ? { ...one, state }
          : { ...one, id: anew(one.id), state: 'todo', print: undefined, unseen: undefined },
      );
      // A print that goes on takes its filament all the same.
      const good =
        order.file!.plates.find(({ id: own }) => own === plate) ??
        old.file!.plates.find((one) => one.id === plate && one.state === 'printing');
      if (good) {
        const file = { ...order.file!, begun: order.file!.begun ?? shop.now() };
        order = withPrint(shop.book, { ...order, file }, good);
      }
      const done = isPrinted(order.file!) && isToPrint(order) && !shop.isOutdated(order);
      if (done) return { ok: true, order: shop.move(order, PRINTED).order };
      shop.change(changeOrder(shop.book, old, order));
      follow();
      return { ok: true, order: shop.view(shop.order(id)) };
    },

    async plate_job(id, plate) {
      const there = await elsewhere().order(shop.order(id).id);
      await shop.lookAtModels();
      const order = shop.order(id);
      const why = goneOn(order, there);
      if (why) {
        elsewhere().changed();
        throw new PlainError(why);
      }
      if (shop.isOutdated(order)) throw new PlainError(`${CHANGED} Make the file again.`);
      const found = order.file?.plates.find((one) => one.id === plate);
      if (!found || !isLeft(found))
        throw new PlainError(
          'That plate is being printed already, or was made anew. Look at the order again.',
        );
      const job = found.sliced === null ? null : printers()?.job(found.sliced);
      if (!job && found.stl && !existsSync(found.stl)) throw notHere('make the file again');
      return {
        ok: true,
        job: job ? found.sliced : null,
        printer: job?.printer ?? null,
        bed: job?.bed ?? null,
        gap: job?.gap,
      };
    },
  };

  function items(typed: unknown, old?: ShopOrder): OrderItem[] {
    const find = matcher(shop.book.products);
    return list(typed)
      .slice(0, CAP.items)
      .map((value) => {
        const item = cleanItem(value);
        const known = shop.book.products.some(({ id }) => id === item.productId);
        const total = fields(value).total == null ? r2(item.unit * item.qty) : item.total;
        // What took stock goes on telling of which product it was, also when that is gone.
        const gone =
          old && usedBy(old).length > 0 && old.items.some(({ productId }) => productId === item.productId);
        return {
          ...item,
          total,
          productId: known ? item.productId : (find(item) ?? (gone ? item.productId : null)),
        };
      });
  }
}

const told = (order: ShopOrder, field: keyof ShopOrder): string =>
  field === 'items'
    ? JSON.stringify(order.items.map(({ name, qty, total, canceled = 0 }) => [name, qty, total, canceled]))
    : String(order[field]);

function savedPrinter(id: unknown): string {
  const saved = printers()
    ?.list()
    .find((printer) => printer.id === id);
  if (!saved) throw new PlainError("That printer isn't saved anymore.");
  return saved.id;
}

function withPlate(order: ShopOrder, id: unknown, change: (plate: Plate) => Plate): ShopOrder {
  const { file } = order;
  if (!file?.plates.some((plate) => plate.id === id))
    throw new PlainError("The order's file was made anew meanwhile. Look at the order again.");
  const plates = file.plates.map((plate) => (plate.id === id ? change(plate) : plate));
  return { ...order, file: { ...file, plates } };
}
