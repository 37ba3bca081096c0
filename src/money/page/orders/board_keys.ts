import { goBack, goOn } from './order_card.js';
import { showWhole } from './column_part.js';
import type { Column } from '../../core/orders.js';
import { openOrder } from './open_order.js';
import { orderOf, own, ST, stepOf } from '../state.js';

/** Arrows go from card to card; with Shift, left and right move the card itself. */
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
    void (event.key === 'ArrowRight' ? goOn : goBack)(order);
    // The card that has moved is another element, and the panel may have taken the focus.
    if (ST.order !== id) focusCard(id);
    return;
  }
  if (event.key === 'Enter' || event.key === ' ') {
    event.preventDefault();
    void openOrder(id);
    return;
  }
  if (event.key === 'End') showWhole(stepOf(order) as Column);
  const to = neighbour(card, event.key);
  if (to === undefined) return;
  event.preventDefault();
  if (to) focusCard(to);
}

/** Undefined for keys that go nowhere; null at the board's edge. */
function neighbour(card: HTMLElement, key: string): string | null | undefined {
  const columns = [...document.querySelectorAll('#shopBox .column > ul')].map((list) => [
    ...list.querySelectorAll<HTMLElement>('.order-card'),
  ]);
  const at = columns.findIndex((cards) => cards.includes(card));
  const place = columns[at]!.indexOf(card);
  const beside = (cards: HTMLElement[] | undefined) => cards?.[Math.min(place, cards.length - 1)];
  const to = {
    ArrowDown: () => columns[at]![place + 1],
    ArrowUp: () => columns[at]![place - 1],
    ArrowRight: () => beside(columns[at + 1]),
    ArrowLeft: () => beside(columns[at - 1]),
    Home: () => columns[at]![0],
    End: () => columns[at]!.at(-1),
  }[key];
  return to && (to()?.dataset.id ?? null);
}

function focusCard(id: string): void {
  ST.card = id;
  own.redraw();
  document.querySelector<HTMLElement>(`#shopBox .order-card[data-id="${id}"]`)?.focus();
}
