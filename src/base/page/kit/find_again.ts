/**
 * Finds an element that had the focus, even if it has been drawn again or hidden since. A card that was moved is found
 * by its id. For an entry of a closed menu, the result is the button that opens the menu.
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
