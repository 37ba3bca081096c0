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
import type { MadePiece } from '../core/counts.js';
import { editTimes, withEdits } from '../core/edits.js';
import { FILE_OUTDATED, madeForPieces, materialsOf } from '../core/made_for.js';
import { pickKey, productMatcher, withItemRemembered } from '../core/match.js';
import { isBefore, isShipped, isStep, PRINTED, STEPS } from '../core/orders.js';
import { reprintId } from '../core/plate_id.js';
import { canBePrinted, isPrinted, isToPrint } from '../core/plates.js';
import { progressElsewhere } from '../core/progress_elsewhere.js';
import { asEarlierFile, updateStock, withPrintEntry, withRunningPrints } from './enter_stock.js';
import { filamentsOf } from './needs.js';
import { notHere } from './not_here.js';
import { changeOrder, findOrders, linkOrders, withOrder } from './orders.js';
import { cleanOrder, cleanPlate } from './records.js';
import { savedOrder } from './save_order.js';
import type { Shop } from './shop.js';

type Calls = Pick<
  MoneyCalls,
  | 'orders'
  | 'order_save'
  | 'order_remove'
  | 'order_status'
  | 'order_link'
  | 'order_printer'
  | 'order_pieces'
  | 'order_filaments'
  | 'order_file'
  | 'plate_sliced'
  | 'plate_is'
  | 'plate_job'
>;

/** `follow` updates the orders from the printers' record of prints. */
export function orderCalls(
  shop: Shop,
  ctx: Pick<ModuleContext, 'inModels'>,
  follow: () => void,
): Handlers<Calls> {
  const save = (order: ShopOrder) => {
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
      const { book, id } = savedOrder(shop.book, fields(form), codesIn, shop.now());
      shop.change(book);
      return { ok: true, order: shop.view(shop.order(id)) };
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

      const picked = product?.id ?? null;
      const key = pickKey(item, picked === null);
      const items = order.items.map((one) => (one === item ? { ...one, productId: picked } : one));
      const changed = withEdits({ ...order, items }, ['products', key], shop.now());
      // If the seller picked a product for this item before, they correct that pick now.
      const correctedAt = editTimes(order, pickKey(item)).at(-1);
      const isRemembered = productMatcher(book.products)(item) === item.productId;
      const mistake = correctedAt && isRemembered ? item.productId : null;
      let next = changeOrder(book, order, changed);
      if (remember === true && (picked || mistake)) {
        // If the listing was sold as the wrongly picked product again since, that product may be right for its other
        // sizes.
        const isSoldSince = book.orders.some(
          ({ added, items: sold }) =>
            added > correctedAt! && sold.some((one) => one.name === item.name && one.productId === mistake),
        );
        const products = withItemRemembered(book.products, picked, item, isSoldSince ? null : mistake);
        next = linkOrders(next, products, [picked], {
          answeredAt: editTimes(changed, key).at(-1),
          correctedAt,
        }).book;
      }
      shop.change(next);
      return { ok: true, order: shop.view(shop.order(id)) };
    },

    order_printer(id, printer) {
      shop.store.check();
      const order = shop.order(id);
      const saved = printer ? savedPrinter(printer) : null;
      return {
        ...save(withEdits({ ...order, printer: saved }, ['printer'], shop.now())),
        preset: saved ? (printers()?.presetFor(saved) ?? null) : null,
      };
    },

    order_pieces: async (id) => ({ ok: true, ...(await shop.pieces())(shop.order(id)) }),

    order_filaments: (id, pieces) => ({
      ok: true,
      filaments: filamentsOf(shop.book, shop.order(id), list(pieces) as MadePiece[], elsewhere().isOn()),
    }),

    order_file(id, made, madeFor, from) {
      shop.store.check();
      const order = shop.order(id);
      const { status } = order;
      if (isStep(from) && isBefore(from, 'printing') && !isBefore(status, 'printing'))
        throw new PlainError(
          `This order went on to "${STEPS[status].word}" while its file was made. Make the file again only if a piece is missing.`,
        );
      const plates = platesFor(order, list(made));
      // The old file's prints may still be running. Nobody will see how they end, so they count as complete.
      const [, ended] = updateStock(shop.book, order, withRunningPrints(shop.book, order));
      const { used, earlier } = asEarlierFile(ended);
      const file = {
        madeFor: madeFor ?? madeForPieces(order, [], shop.book.products),
        plates,
        again: isShipped(status),
        earlier,
        begun: order.file?.begun,
      };
      const changed = cleanOrder({ ...order, used, file });
      const saved =
        status !== 'file' && isBefore(status, 'cancelled')
          ? shop.move(changed, 'file')
          : { low: shop.change(changeOrder(shop.book, order, changed)), order: shop.view(shop.order(id)) };
      return { ok: true, ...saved };
    },

    plate_sliced(id, plate, sliced) {
      const { job, grams, seconds, material } = fields(sliced);
      const slicedJob = typeof job === 'string' && /^[0-9a-f]{18}$/.test(job) ? printers()?.job(job) : null;
      if (!slicedJob) throw new PlainError('The sliced file is gone. Slice it again.');
      const positive = (amount: unknown) => (Number(amount) > 0 ? amount : null);
      return save(
        withPlate(shop.order(id), plate, (old) =>
          cleanPlate({
            ...old,
            sliced: job,
            name: slicedJob.name,
            grams: positive(grams),
            seconds: positive(seconds),
            material,
          }),
        ),
      );
    },

    plate_is(id, plate, state) {
      const old = shop.order(id);
      // If only the seller said that the plate was printed, its entry of used stock has the plate's id as its key.
      // It's removed here, and added again below if the plate is printed. Entries of real prints have the prints' ids,
      // and stay.
      const { [String(plate)]: _, ...used } = old.used;
      let order = withPlate({ ...old, used }, plate, (one) =>
        state === 'printed'
          ? { ...one, state }
          : { ...one, id: reprintId(one.id), state: 'todo', print: undefined, unseen: undefined },
      );
      // If the seller wants the plate printed again while a printer is still at work on it, the running print uses
      // filament, too.
      const printed =
        order.file!.plates.find((one) => one.id === plate) ??
        old.file!.plates.find((one) => one.id === plate && one.state === 'printing');
      if (printed) {
        const file = { ...order.file!, begun: order.file!.begun ?? shop.now() };
        order = withPrintEntry(shop.book, { ...order, file }, printed);
      }
      const isReady = isPrinted(order.file!) && isToPrint(order) && !shop.isOutdated(order);
      if (isReady) return { ok: true, order: shop.move(order, PRINTED).order };
      shop.change(changeOrder(shop.book, old, order));
      follow();
      return { ok: true, order: shop.view(shop.order(id)) };
    },

    async plate_job(id, plate) {
      const onOtherComputer = await elsewhere().order(shop.order(id).id);
      await shop.lookAtModels();
      const order = shop.order(id);
      const reason = progressElsewhere(order, onOtherComputer);
      if (reason) {
        elsewhere().changed();
        throw new PlainError(reason);
      }
      if (shop.isOutdated(order)) throw new PlainError(`${FILE_OUTDATED} Make the file again.`);
      const toPrint = order.file?.plates.find((one) => one.id === plate);
      if (!toPrint || !canBePrinted(toPrint))
        throw new PlainError(
          'That plate is being printed already, or was made anew. Look at the order again.',
        );
      const job = toPrint.sliced === null ? null : printers()?.job(toPrint.sliced);
      if (!job && toPrint.stl && !existsSync(toPrint.stl)) throw notHere('make the file again');
      return {
        ok: true,
        job: job ? toPrint.sliced : null,
        printer: job?.printer ?? null,
        bed: job?.bed ?? null,
        gap: job?.gap,
        unsupported: job?.unsupported,
      };
    },
  };

  function platesFor(order: ShopOrder, made: unknown[]): Plate[] {
    if (made.length === 0) throw new PlainError('This order has nothing to print.');
    const materials = materialsOf(order.items, shop.book);
    return made.map((value) => {
      const { stl, colored, material, color } = fields(value);
      if (material == null && materials.length > 1)
        throw new PlainError(`These pieces need different plates: ${listed(materials)}.`);
      const path = ctx.inModels(stl);
      const inColors = colored ? ctx.inModels(colored) : path && coloredBeside(path);
      if (!path || (colored && !inColors)) throw new PlainError("That file isn't in your Models folder.");
      return cleanPlate({
        stl: path,
        colored: inColors,
        name: basename(dirname(path)),
        material: material ?? materials[0] ?? '',
        color,
      });
    });
  }
}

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
