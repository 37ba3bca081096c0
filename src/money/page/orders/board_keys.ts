import { moveBack, moveForward } from './order_card.js';
import { drawAll } from './column_part.js';
import type { Column } from '../../core/orders.js';
import { openOrder } from './open_order.js';
import { orderOf, own, ST, stepOf } from '../state.js';

/** Arrow keys move the focus between cards. With Shift, left and right move the card itself to the next column. */
export function boardKeys(event: KeyboardEvent): void {
  const card = event.target as HTMLElement;
  const { id } = card.dataset;
  if (!id || !card.classList.contains('order-card') || event.ctrlKey || event.altKey || event.metaKey) return;
  const order = orderOf(id);
  if (!order) return;
  if (event.shiftKey) {
    if (event.key !== 'ArrowRight' && event.key !== 'ArrowLeft') return;
    event.preventDefault();
    if (event.repeat) return;
    void (event.key === 'ArrowRight' ? moveForward : moveBack)(order);
    // In its new column, the card is a new element, so it has to be focused again. If the move has opened the order's
    // panel, the focus belongs there.
    if (ST.order !== id) focusCard(id);
    return;
  }
  if (event.key === 'Enter' || event.key === ' ') {
    event.preventDefault();
    void openOrder(id);
    return;
  }
  if (event.key === 'End') drawAll(stepOf(order) as Column);
  const next = cardTowards(card, event.key);
  if (next === undefined) return;
  event.preventDefault();
  if (next) focusCard(next);
}

/**
 * Returns the id of the card that this key leads to. Null: there is no card in that direction. Undefined: the key has
 * nothing to do with the board.
 */
function cardTowards(card: HTMLElement, key: string): string | null | undefined {
  const columns = [...document.querySelectorAll('#shopBox .column > ul')].map((list) => [
    ...list.querySelectorAll<HTMLElement>('.order-card'),
  ]);
  const column = columns.findIndex((cards) => cards.includes(card));
  const row = columns[column]!.indexOf(card);
  const cardBeside = (cards: HTMLElement[] | undefined) => cards?.[Math.min(row, cards.length - 1)];
  const towards = {
    ArrowDown: () => columns[column]![row + 1],
    ArrowUp: () => columns[column]![row - 1],
    ArrowRight: () => cardBeside(columns[column + 1]),
    ArrowLeft: () => cardBeside(columns[column - 1]),
    Home: () => columns[column]![0],
    End: () => columns[column]!.at(-1),
  }[key];
  return towards && (towards()?.dataset.id ?? null);
}

function focusCard(id: string): void {
  ST.card = id;
  own.redraw();
  document.querySelector<HTMLElement>(`#shopBox .order-card[data-id="${id}"]`)?.focus();
}
