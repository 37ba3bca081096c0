import { own, orderOf, reload, show, ST } from '../state.js';

/** Opens the order's panel on the board; an order that has left the board is fetched. */
export async function openOrder(id: string): Promise<void> {
  show({ tab: 'orders', order: id, card: id });
  if (!orderOf(id)) await reload();
  cardOf(id)?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}

/** The panel's tracking field, where the packed order's number is to be typed. */
export async function openShipping(id: string): Promise<void> {
  await openOrder(id);
  document.querySelector<HTMLElement>('#shopTracking')?.focus();
}

export function closeOrder(): void {
  const id = ST.order;
  ST.order = null;
  own.redraw();
  // What opened it may be on another tab.
  setTimeout(() => {
    if (document.activeElement === document.body) cardOf(id)?.focus();
  });
}

const cardOf = (id: string | null) =>
  document.querySelector<HTMLElement>(`#shopBox .order-card[data-id="${id}"]`);
