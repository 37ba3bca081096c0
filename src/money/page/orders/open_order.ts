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
  // The panel may have been opened by a button on another tab, which can't get the focus back. Then the order's card
  // gets it.
  setTimeout(() => {
    if (document.activeElement === document.body) cardOf(id)?.focus();
  });
}

const cardOf = (id: string | null) =>
  document.querySelector<HTMLElement>(`#shopBox .order-card[data-id="${id}"]`);
