import { orderOf, own, reload, show, ST } from '../state.js';

/** Opens the order's panel on the board. If the order has left the board, it is loaded first. */
export async function openOrder(id: string): Promise<void> {
  show({ tab: 'orders', order: id, card: id });
  if (!orderOf(id)) await reload();
  cardOf(id)?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}

/** Opens the order's panel with the focus in the field for the tracking number. */
export async function openShipping(id: string): Promise<void> {
  await openOrder(id);
  document.querySelector<HTMLElement>('#shopTracking')?.focus();
}

export function closeOrder(): void {
  const id = ST.order;
  ST.order = null;
  own.redraw();
  // The focus returns to the button that opened the panel. If that is on another tab, the order's card gets the focus.
  setTimeout(() => {
    if (document.activeElement === document.body) cardOf(id)?.focus();
  });
}

const cardOf = (id: string | null) =>
  document.querySelector<HTMLElement>(`#shopBox .order-card[data-id="${id}"]`);
