import { PlainError } from '../../base/core/plain_error.js';
import type { NeedOf, PrinterApi } from '../../printer/back/api.js';
import type { PrintFor } from '../../printer/core/channels.js';
import { isComing, type Print } from '../../printer/core/prints.js';
import type { Plate, PlateState, ShopOrder } from '../core/book.js';
import { isBefore, PRINTED, type PlateLive } from '../core/orders.js';
import { rootOf } from '../core/plate_id.js';
import { isPrinted, isPrinting, isToPrint, unseenOf, withUnseen } from '../core/plates.js';
import { Farm } from './printer_poller.js';
import { withPrintWatchResult } from '../core/merge_orders.js';
import { runningPrints, lastPrintOf } from '../core/stock_entries.js';
import { editTimes } from '../core/edits.js';
import { changeOrder } from './orders.js';
import { withPrintEntry } from './enter_stock.js';
import type { Shop } from './shop.js';

/**
 * Updates the plates of orders from the printer module's record of prints. That record outlives restarts, so prints
 * from before a restart are caught up, too. Printers are only polled to keep the record up to date.
 */
export class Follower {
  private readonly poller: Farm;

  constructor(
    private readonly shop: Shop,
    private readonly printers: Pick<
      PrinterApi,
      'prints' | 'onPrint' | 'onOthersLook' | 'answerNeeds' | 'status'
    >,
  ) {
    this.poller = new Farm({
      targets: () => [...new Set(this.awaited().map(({ printer }) => printer))],
      status: (printer) => printers.status(printer),
      onStatus: (status, printer) => {
        const { print, state, progress, minutesLeft } = status;
        // Tries again what couldn't be saved before, for example because another program blocked the book's file.
        this.catchUp();
        // A printer that is off can't tell how the print went, so the seller has to say. It's shown like a printer
        // that doesn't answer.
        const off = state === 'Not connected to the printer';
        this.report(printer, ({ id }) => ({
          error: off ? 'The printer is off or not connected.' : null,
          ...(id === print?.id && { state, progress, minutesLeft }),
        }));
      },
      onError: (error, printer) => {
        const sentence = error instanceof PlainError ? error.message : "The printer didn't answer.";
        this.report(printer, () => ({ error: sentence.slice(0, 200) }));
      },
    });
    printers.onPrint(() => this.catchUp());
    printers.onOthersLook((file, failed) => this.noteWatchResult(file, failed));
    printers.answerNeeds((whose) => this.needOf(whose));
  }

  /** Must be called after orders have changed, because other printers may have to be polled now. */
  wake(): void {
    const { live } = this.shop;
    const before = new Map(live);
    live.clear();
    for (const { printer, started, for: whose } of this.awaited()) {
      const last = before.get(whose!.plate);
      const waits = started === null;
      const same = last?.printer === printer && last.waits === waits;
      live.set(whose!.plate, same ? last : { printer, waits, error: null });
    }
    this.poller.wake();
  }

  stop(): void {
    this.poller.stop();
  }

  /** Updates the orders from the record of prints. */
  catchUp(): void {
    for (const [order, prints] of this.byOrder(this.record()))
      try {
        this.updateOrder(order, prints);
      } catch (error) {
        // The next call finds the same prints and tries again.
        this.shop.log('money prints', error);
      }
    this.wake();
  }

  private updateOrder(order: ShopOrder, prints: readonly Print[]): void {
    const { file, status } = order;
    const plates = file?.plates.map((plate) => withPrintsOf(plate, prints, order)) ?? [];
    const changed = plates.filter(({ state }, i) => state !== file!.plates[i]!.state);
    const { shop } = this;
    const begun = file?.begun ?? Math.min(...prints.map(({ sent }) => sent));
    let next: ShopOrder = { ...order, file: { ...file!, plates, begun } };
    for (const { id, ended, for: whose } of prints) {
      if (!ended || order.used[id]) continue;
      const plate = plates.find((one) => rootOf(one.id) === rootOf(whose!.plate))!;
      next = withPrintEntry(shop.book, next, plate, partOf(ended), id);
    }
    if (changed.length === 0 && next.used === order.used) return;
    // `extra` plates belong to another computer's print file. They are only kept while their prints run.
    const keptPlates = plates.filter((plate) => !plate.extra || runningPrints(plate, next.used).length > 0);
    next = { ...next, file: { ...next.file!, plates: keptPlates } };

    const hasStarted = changed.some(
      ({ id, state }) => state !== 'todo' && plateIn(order, id)?.state !== 'printing',
    );
    const step = hasStarted && isBefore(status, 'printing') ? 'printing' : status;
    const isReady = isPrinting({ ...next, status: step }) && isPrinted(next.file!);
    // The order is only moved to Done automatically if its printed pieces are still those that it asks for.
    if (isReady && !wasRemovedMeanwhile(order, changed, prints) && !shop.isOutdated(next))
      shop.move(next, PRINTED, true);
    else if (step !== status) shop.move(next, step, true);
    else {
      shop.change(changeOrder(shop.book, order, next));
      shop.emit({ what: 'changed', order: order.id, status, auto: false });
    }
    // Forget the printer's last report, because it was about an earlier print.
    for (const { id } of changed) shop.live.delete(id);
  }

  /**
   * Called when Print watch on this computer has checked a print that another computer sent. That computer doesn't get
   * the result, and would mark the order as done although the print has failed. So the result is noted in the order.
   */
  private noteWatchResult(file: string, failed: boolean): void {
    const { shop } = this;
    const ofFile = (plate: Plate) =>
      [lastPrintOf(plate), ...(plate.alsoPrints ?? [])].find((print) => file.includes(`-${print}`));
    try {
      for (const order of shop.book.orders) {
        const print = order.file?.plates.map(ofFile).find(Boolean);
        const next = print ? withPrintWatchResult(order, print, failed, shop.now()) : order;
        if (next === order) continue;
        shop.change(changeOrder(shop.book, order, next));
        shop.emit({ what: 'changed', order: order.id, status: order.status, auto: false });
      }
    } catch (error) {
      shop.log('money prints', error);
    }
  }

  private needOf({ order: id, plate: wanted }: PrintFor): ReturnType<NeedOf> {
    const { store, book } = this.shop;
    // A book that can't be read may still have the order, so its files must stay on the printers.
    if (store.readOnlyMsg) return 'awaited';
    const order = book.orders.find((one) => plateIn(one, wanted));
    if (order?.status === 'cancelled') return 'dropped';
    if (order) return isToPrint(order) && plateIn(order, wanted)!.state !== 'printed' ? 'awaited' : 'over';
    const others = [...book.orders, ...book.removed.filter(isToPrint)];
    return others.some((one) => one.id === id) ? 'dropped' : 'over';
  }

  /**
   * Returns the prints that can still change the state of their plates. After the seller has moved an order out of
   * Printing, its running prints aren't followed anymore: the seller decides.
   */
  private awaited(): Print[] {
    const open = this.record().filter(({ ended }) => ended?.how !== 'done');
    return this.byOrder(open).flatMap(([order, prints]) =>
      prints.filter((print) => {
        const plate = plateIn(order, print.for!.plate);
        if (!plate || plate.state === 'printed') return false;
        // A print that is no longer needed is followed until it ends or somebody stops it.
        const isUnneeded = plate.extra || order.status === 'cancelled';
        if (isComing(print)) return plate.state === 'printing' && (isUnneeded || isPrinting(order));
        // The print has ended, but the book couldn't be saved then.
        if (plate.state === 'printing') return plate.print === print.id;
        // A stopped print may be started again on the printer itself.
        return isPrinting(order) || (!print.ended && isBefore(order.status, 'printing'));
      }),
    );
  }

  /**
   * Returns the record of prints. It's empty while another program blocks the record's file, so that My shop still
   * works.
   */
  private record(): Print[] {
    try {
      return this.printers.prints();
    } catch (error) {
      this.shop.log('money prints', error);
      return [];
    }
  }

  private byOrder(prints: readonly Print[]): [ShopOrder, Print[]][] {
    // Orders are found by their plates, because an order's id may change when two computers' versions of it are
    // merged.
    const found = new Map<string, Print[]>();
    for (const print of prints) {
      const plate = rootOf(print.for!.plate);
      found.set(plate, [...(found.get(plate) ?? []), print]);
    }
    if (found.size === 0) return [];
    return this.shop.book.orders.flatMap((order) => {
      const own = order.file?.plates.flatMap(({ id }) => found.get(rootOf(id)) ?? []) ?? [];
      return own.length > 0 ? [[order, own]] : [];
    });
  }

  private report(printer: string, news: (print: Print) => Partial<PlateLive>): void {
    const { live, emit } = this.shop;
    for (const print of this.awaited()) {
      const { order, plate } = print.for!;
      const last = live.get(plate);
      if (last?.printer !== printer || print.printer !== printer) continue;
      const now = { ...last, ...news(print) };
      live.set(plate, now);
      emit({ what: 'live', order, plate, live: now });
    }
  }
}

/**
 * Whether the order was removed while these plates were being printed, and restored later. Then it isn't moved to Done
 * automatically, because another computer may have changed what it asks for.
 */
function wasRemovedMeanwhile(order: ShopOrder, plates: readonly Plate[], prints: readonly Print[]): boolean {
  const restoredAt = editTimes(order, 'back').at(-1) ?? Infinity;
  return prints.some(
    ({ id, ended }) =>
      ended &&
      ended.at < restoredAt &&
      order.forgone?.includes(id) &&
      plates.some(({ print }) => print === id),
  );
}

const plateIn = ({ file }: ShopOrder, plate: string): Plate | undefined =>
  file?.plates.find(({ id }) => id === plate);

/** Returns a plate with its state after all its prints. A printed plate stays printed, whatever its later prints do. */
function withPrintsOf(plate: Plate, prints: readonly Print[], order: ShopOrder): Plate {
  const own = prints.filter((print) => print.for!.plate === plate.id);
  if (plate.state === 'printed' || own.length === 0) return plate;
  const unseen = unseenOf(plate) ?? own.find(({ ended }) => ended?.how === 'unknown')?.id;
  return withUnseen(asSeen(plate, own, order), unseen);
}

function asSeen(plate: Plate, own: readonly Print[], order: ShopOrder): Plate {
  const withState = (state: PlateState, { id }: Print): Plate => {
    if (state === plate.state) return plate;
    const { alsoPrints: _, unseen: __, ...one } = plate;
    // These prints were sent from other computers, and are still running.
    const also = runningPrints(plate, order.used).filter((print) => print !== id);
    return { ...one, state, print: id, ...(also.length > 0 && { alsoPrints: also.sort() }) };
  };
  const done = own.find(({ ended }) => ended?.how === 'done');
  if (done) return withState('printed', done);
  const coming = own.find(isComing);
  if (coming) return withState('printing', coming);
  // The plate's last print was sent from another computer. Only that computer knows how it went.
  if (plate.print && !own.some(({ id }) => id === plate.print)) return plate;
  const last = own.reduce((latest, print) => (at(print) > at(latest) ? print : latest));
  return withState((last.ended?.how as PlateState | undefined) ?? 'todo', last);
}

/**
 * Returns how much of a plate's filament a print has used, from 0 to 1. A stopped or failed print without known
 * progress counts as complete. Otherwise the book would promise filament that may be gone. A print whose end nobody
 * saw, and without known progress, counts as 0 until the seller says how it went.
 */
const partOf = ({ how, progress }: NonNullable<Print['ended']>): number =>
  how === 'done' ? 1 : (progress ?? (how === 'unknown' ? 0 : 100)) / 100;

const at = ({ ended, started, sent }: Print): number => ended?.at ?? started ?? sent;
