import type { OrderView } from '../../core/channels.js';
import type { Column } from '../../core/orders.js';
import { own, ST } from '../state.js';

/*
 * A column may hold hundreds of cards, and a slow computer would take seconds to make them all. It begins with as many
 * as anybody sees, and goes on where it is scrolled or walked through by keyboard.
 */

const FIRST = 25;
const parts = new Map<Column, number>();

export function partOf(step: Column, orders: readonly OrderView[]): readonly OrderView[] {
  const reached = orders.findIndex(({ id }) => id === ST.card);
  const opened = orders.findIndex(({ id }) => id === ST.order);
  return orders.slice(0, Math.max(parts.get(step) ?? FIRST, reached + FIRST, opened + FIRST));
}

export function goesOn(step: Column, { currentTarget }: Event): void {
  const { scrollTop, clientHeight, scrollHeight } = currentTarget as HTMLElement;
  const shown = (currentTarget as HTMLElement).childElementCount;
  if (scrollHeight - scrollTop - clientHeight > 2 * clientHeight || (parts.get(step) ?? FIRST) > shown)
    return;
  parts.set(step, shown + FIRST);
  own.redraw();
}

export function showWhole(step: Column): void {
  parts.set(step, Infinity);
  own.redraw();
}
