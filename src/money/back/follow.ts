import { PlainError } from '../../base/core/plain_error.js';
import type { NeedOf, PrinterApi } from '../../printer/back/api.js';
import type { PrintFor } from '../../printer/core/channels.js';
import { isComing, type Print } from '../../printer/core/prints.js';
import type { Plate, PlateState, ShopOrder } from '../core/book.js';
import { isBefore, PRINTED, type PlateLive } from '../core/orders.js';
import { rootOf } from '../core/plate_id.js';
import { isPrinted, isPrinting, isToPrint, unseenOf, withUnseen } from '../core/plates.js';
import { Farm } from './farm.js';
import { withLook } from '../core/joined_order.js';
import { goingOf, printOf } from '../core/used.js';
import { timesOf } from '../core/written.js';
import { changeOrder } from './orders.js';
import { withPrint } from './used.js';
import type { Shop } from './shop.js';

/**
 * Keeps the orders' plates as the printers' record has them. Printers are asked only to keep that record true: whatever
 * was missed, as while Pelmora was closed, is made up for by reading it again.
 */
export class Follower {
  private readonly farm: Farm;

  constructor(
    private readonly shop: Shop,
    private readonly printers: Pick<
      PrinterApi,
      'prints' | 'onPrint' | 'onOthersLook' | 'answerNeeds' | 'status'
    >,
  ) {
    this.farm = new Farm({
      targets: () => [...new Set(this.awaited().map(({ printer }) => printer))],
      status: (printer) => printers.status(printer),
      onStatus: (status, printer) => {
        const { print, state, progress, minutesLeft } = status;
        // What couldn't be saved before.
        this.catchUp();
        // As good as no answer: how the print went, only the seller can say.
        const off = state === 'Not connected to the printer';
        this.tell(printer, ({ id }) => ({
          error: off ? 'The printer is off or not connected.' : null,
          ...(id === print?.id && { state, progress, minutesLeft }),
        }));
      },
      onError: (error, printer) => {
        const sentence = error instanceof PlainError ? error.message : "The printer didn't answer.";
        this.tell(printer, () => ({ error: sentence.slice(0, 200) }));
      },
    });
    printers.onPrint(() => this.catchUp());
    printers.onOthersLook((file, failed) => this.noteLook(file, failed));
    printers.answerNeeds((whose) => this.needOf(whose));
  }

  /** Orders have changed: other printers may be at work on them. */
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
    this.farm.wake();
  }

  stop(): void {
    this.farm.stop();
  }

  /** Puts into the book what the record knows better. */
  catchUp(): void {
    for (const [order, prints] of this.byOrder(this.record()))
      try {
        this.keepUp(order, prints);
      } catch (error) {
        // The next look at the record finds the same.
        this.shop.log('money prints', error);
      }
    this.wake();
  }

  private keepUp(order: ShopOrder, prints: readonly Print[]): void {
    const { file, status } = order;
    const plates = file?.plates.map((plate) => asPrinted(plate, prints, order)) ?? [];
    const changed = plates.filter(({ state }, i) => state !== file!.plates[i]!.state);
    const { shop } = this;
    const begun = file?.begun ?? Math.min(...prints.map(({ sent }) => sent));
    let next: ShopOrder = { ...order, file: { ...file!, plates, begun } };
    for (const { id, ended, for: whose } of prints) {
      if (!ended || order.used[id]) continue;
      const plate = plates.find((one) => rootOf(one.id) === rootOf(whose!.plate))!;
      next = withPrint(shop.book, next, plate, partOf(ended), id);
    }
    if (changed.length === 0 && next.used === order.used) return;
    // What another computer's file was printed for beside this one.
    const left = plates.filter((plate) => !plate.extra || goingOf(plate, next.used).length > 0);
    next = { ...next, file: { ...next.file!, plates: left } };

    const began = changed.some(
      ({ id, state }) => state !== 'todo' && plateIn(order, id)?.state !== 'printing',
    );
    const step = began && isBefore(status, 'printing') ? 'printing' : status;
    // It was removed while it printed, and came back later: another computer may have changed what it asks for.
    const back = timesOf(order, 'back').at(-1) ?? Infinity;
    const isBack = prints.some(
      ({ id, ended }) =>
        ended && ended.at < back && order.forgone?.includes(id) && changed.some(({ print }) => print === id),
    );
    // What is printed isn't always what the order asks for by now.
    if (isPrinting({ ...next, status: step }) && isPrinted(next.file!) && !isBack && !shop.isOutdated(next))
      shop.move(next, PRINTED, true);
    else if (step !== status) shop.move(next, step, true);
    else {
      shop.change(changeOrder(shop.book, order, next));
      shop.emit({ what: 'changed', order: order.id, status, auto: false });
    }
    // What its printer said was about an earlier print.
    for (const { id } of changed) shop.live.delete(id);
  }

  /** Print watch runs here, and the print was sent from another computer: that one would call its order done. */
  private noteLook(file: string, failed: boolean): void {
    const { shop } = this;
    const ofFile = (plate: Plate) =>
      [printOf(plate), ...(plate.alsoPrints ?? [])].find((print) => file.includes(`-${print}`));
    try {
      for (const order of shop.book.orders) {
        const print = order.file?.plates.map(ofFile).find(Boolean);
        const next = print ? withLook(order, print, failed, shop.now()) : order;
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
    // A book that can't be read now knows no order.
    if (store.readOnlyMsg) return 'awaited';
    const order = book.orders.find((one) => plateIn(one, wanted));
    if (order?.status === 'cancelled') return 'dropped';
    if (order) return isToPrint(order) && plateIn(order, wanted)!.state !== 'printed' ? 'awaited' : 'over';
    const others = [...book.orders, ...book.removed.filter(isToPrint)];
    return others.some((one) => one.id === id) ? 'dropped' : 'over';
  }

  /** Prints that still decide about a plate. Once the seller has moved an order on or back, they judge it themselves. */
  private awaited(): Print[] {
    const open = this.record().filter(({ ended }) => ended?.how !== 'done');
    return this.byOrder(open).flatMap(([order, prints]) =>
      prints.filter((print) => {
        const plate = plateIn(order, print.for!.plate);
        if (!plate || plate.state === 'printed') return false;
        // What is printed in vain is followed until it ends, or somebody has stopped it.
        const isVain = plate.extra || order.status === 'cancelled';
        if (isComing(print)) return plate.state === 'printing' && (isVain || isPrinting(order));
        // When it ended, the book couldn't be written.
        if (plate.state === 'printing') return plate.print === print.id;
        // One that was stopped may be started again on the printer itself.
        return isPrinting(order) || (!print.ended && isBefore(order.status, 'printing'));
      }),
    );
  }

  /** My shop opens also while another program holds the record's file. */
  private record(): Print[] {
    try {
      return this.printers.prints();
    } catch (error) {
      this.shop.log('money prints', error);
      return [];
    }
  }

  private byOrder(prints: readonly Print[]): [ShopOrder, Print[]][] {
    // By their plates: an order that two computers took in may have got the other one's id since.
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

  private tell(printer: string, news: (print: Print) => Partial<PlateLive>): void {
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

const plateIn = ({ file }: ShopOrder, plate: string): Plate | undefined =>
  file?.plates.find(({ id }) => id === plate);

/** How a plate is after all prints that were made of it. What is printed stays so, whatever comes after. */
function asPrinted(plate: Plate, prints: readonly Print[], order: ShopOrder): Plate {
  const own = prints.filter((print) => print.for!.plate === plate.id);
  if (plate.state === 'printed' || own.length === 0) return plate;
  const unseen = unseenOf(plate) ?? own.find(({ ended }) => ended?.how === 'unknown')?.id;
  return withUnseen(asSeen(plate, own, order), unseen);
}

function asSeen(plate: Plate, own: readonly Print[], order: ShopOrder): Plate {
  const as = (state: PlateState, { id }: Print): Plate => {
    if (state === plate.state) return plate;
    const { alsoPrints: _, unseen: __, ...one } = plate;
    // What another computer still makes of it.
    const also = goingOf(plate, order.used).filter((print) => print !== id);
    return { ...one, state, print: id, ...(also.length > 0 && { alsoPrints: also.sort() }) };
  };
  const done = own.find(({ ended }) => ended?.how === 'done');
  if (done) return as('printed', done);
  const coming = own.find(isComing);
  if (coming) return as('printing', coming);
  // Sent again from another computer, which knows how that goes.
  if (plate.print && !own.some(({ id }) => id === plate.print)) return plate;
  const last = own.reduce((latest, print) => (at(print) > at(latest) ? print : latest));
  return as((last.ended?.how as PlateState | undefined) ?? 'todo', last);
}

/** Where nobody knows how far it came, the book must not promise filament that is gone. */
const partOf = ({ how, progress }: NonNullable<Print['ended']>): number =>
  how === 'done' ? 1 : (progress ?? (how === 'unknown' ? 0 : 100)) / 100;

const at = ({ ended, started, sent }: Print): number => ended?.at ?? started ?? sent;
