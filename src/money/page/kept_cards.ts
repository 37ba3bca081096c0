import type { Drawn } from '../../base/page/draw.js';
import type { OrderView, ShopState } from '../core/channels.js';
import { shop, ST, stepOf } from './state.js';

/*
 * The board has hundreds of cards, and one that shows nothing new is the very drawing of before: that costs nothing.
 */

const cards = new WeakMap<OrderView, { shows: string; drawn: Drawn }>();

export function keptCard(order: OrderView, make: () => Drawn): Drawn {
  const { id } = order;
  const shows = [
    stepOf(order),
    id === ST.card,
    id === ST.order,
    JSON.stringify(ST.work.get(id)),
    around(),
  ].join();
  const before = cards.get(order);
  if (before?.shows === shows) return before.drawn;
  const drawn = make();
  cards.set(order, { shows, drawn });
  return drawn;
}

let last: { of: ShopState; is: string; version: number } | undefined;

/** Another number once something that cards show beside their order is new: filament's colors, printers' names. */
function around(): number {
  const now = shop();
  if (last?.of !== now) {
    const { products, spools, printers, today } = now;
    const colors = products.map(({ id, recipe }) => [id, recipe.colors.map(({ spool }) => spool)]);
    const is = JSON.stringify([
      colors,
      spools.map(({ id, hex }) => [id, hex]),
      printers.map(({ id, name }) => [id, name]),
      today,
    ]);
    const version = (last?.version ?? 0) + (last?.is === is ? 0 : 1);
    last = { of: now, is, version };
  }
  return last.version;
}
