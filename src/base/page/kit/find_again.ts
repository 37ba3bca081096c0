/**
 * What had the focus may have been drawn anew meanwhile, as a card that has moved on, or lie in a menu that has closed:
 * then it is the card's new place, or the button that opens the menu.
 */
export function findAgain(element: HTMLElement): HTMLElement | null {
  if (element === document.body) return null;
  const { id, dataset } = element;
  const now = element.isConnected
    ? element
    : id
      ? document.getElementById(id)
      : dataset.id && document.querySelector<HTMLElement>(`[data-id="${CSS.escape(dataset.id)}"]`);
  if (!now) return null;
  if (now.checkVisibility()) return now;
  const menu = now.closest('[hidden]')?.id;
  const opener = menu && document.querySelector<HTMLElement>(`[aria-controls="${CSS.escape(menu)}"]`);
  return opener && opener.checkVisibility() ? opener : null;
}
