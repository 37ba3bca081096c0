import { PlainError } from '../../base/core/plain_error.js';
import type { PrinterStatus } from '../../printer/core/channels.js';
import type { ShopOrder } from '../core/book.js';
import type { OrderLive } from '../core/orders.js';
import { Farm, type Target } from './farm.js';
import type { Shop } from './shop.js';

const isPrinting = ({ status, sent, printer }: ShopOrder): boolean =>
  status === 'printing' && sent && printer !== null;

/** Each printer with the orders it prints, as far as they were sent from here. */
function targets(orders: readonly ShopOrder[]): Target[] {
  const byPrinter = new Map<string, string[]>();
  for (const order of orders.filter(isPrinting))
    byPrinter.set(order.printer!, [...(byPrinter.get(order.printer!) ?? []), order.id]);
  return [...byPrinter].map(([printer, ids]) => ({ printer, orders: ids }));
}

/** Keeps the orders' print status, and moves an order on when its printer has finished it. */
export function followPrinters(shop: Shop, status: (printer: string) => Promise<PrinterStatus>): Farm {
  /** Those of the target that are still on that printer: the seller may have moved one while it was asked. */
  const still = ({ printer, orders }: Target) =>
    shop.book.orders.filter(
      (order) => order.printer === printer && isPrinting(order) && orders.includes(order.id),
    );
  const tell = (order: string, live: OrderLive) => {
    shop.live.set(order, live);
    shop.emit({ what: 'live', order, live });
  };

  return new Farm({
    targets: () => targets(shop.book.orders),
    status,
    onStatus(answer, target) {
      const { printing, progress, minutesLeft } = answer;
      for (const order of still(target)) {
        const last = shop.live.get(order.id);
        const file = last?.file ?? (printing ? answer.file : null);
        // The printer has gone on to another print, which says nothing about this one.
        const other = file !== null && answer.file !== null && answer.file !== file;
        const seen = last?.seen || printing;
        const over = seen && (!printing || other);
        const atEnd = other
          ? !last?.problem && (last?.minutesLeft ?? Infinity) <= 1
          : answer.state === 'Finished' || (progress ?? 0) >= 99.5;
        // Only what was seen printing: "Finished" may be about the print before.
        if (over && atEnd && finish(order)) continue;
        const problem = over && !atEnd;
        // Some printers are simply ready again after a print was canceled.
        const state = problem && (other || answer.state === 'Ready') ? 'Stopped' : answer.state;
        const idle = !seen && last?.state !== undefined;
        const at = shop.now();
        tell(order.id, { state, progress, minutesLeft, file, at, seen, problem, idle, error: null });
      }
    },
    onError(error, target, fails) {
      const sentence = error instanceof PlainError ? error.message : "The printer didn't answer.";
      for (const order of still(target))
        tell(order.id, { ...shop.live.get(order.id), at: shop.now(), fails, error: sentence.slice(0, 200) });
    },
  });

  /** A book that can't be saved now is tried again with the printer's next answer. */
  function finish(order: ShopOrder): boolean {
    try {
      shop.move(order, 'done', true);
      return true;
    } catch (error) {
      shop.log('money farm', error);
      return false;
    }
  }
}
