import type { OrderView } from '../../core/channels.js';
import type { Column } from '../../core/orders.js';
import { own, ST } from '../state.js';

/*
 * A column may hold hundreds of cards, and a slow computer would take seconds to draw them all. So a column draws
 * only its first cards, and more when the seller scrolls or moves down with the keyboard.
 */

const BATCH = 25;
const drawnCounts = new Map<Column, number>();

export function cardsToDraw(step: Column, orders: readonly OrderView[]): readonly OrderView[] {
  const focused = orders.findIndex(({ id }) => id === ST.card);
  const opened = orders.findIndex(({ id }) => id === ST.order);
  return orders.slice(0, Math.max(drawnCounts.get(step) ?? BATCH, focused + BATCH, opened + BATCH));
}

export function drawMore(step: Column, { currentTarget }: Event): void {
  const { scrollTop, clientHeight, scrollHeight } = currentTarget as HTMLElement;
  const shown = (currentTarget as HTMLElement).childElementCount;
  if (scrollHeight - scrollTop - clientHeight > 2 * clientHeight || (drawnCounts.get(step) ?? BATCH) > shown)
    return;
  drawnCounts.set(step, shown + BATCH);
  own.redraw();
}

export function drawAll(step: Column): void {
  drawnCounts.set(step, Infinity);
  own.redraw();
}
