import { redrawNow } from '../state.js';

const PANEL = '#workshop .print-tab';
/** The selected printer, or the button that adds the first one. */
export const YOUR_PRINTERS = ':is(.printer input:checked, #wpAdd)';

/** Scrolls to a part of the Print panel. In a low window, the result of a click can be below the edge. */
export function scrollToPart(what: string): HTMLElement | undefined {
  redrawNow();
  const parts = document.querySelectorAll<HTMLElement>(`${PANEL} ${what}`);
  const part = [...parts].find((part) => part.checkVisibility());
  part?.scrollIntoView({ block: 'nearest' });
  return part;
}

/**
 * Scrolls to what the owner needs next and gives it the focus. The focus stays where it is if the owner has gone on
 * elsewhere.
 */
export function focusNext(what: string): void {
  const at = document.activeElement;
  const here = at === document.body || at?.closest(PANEL);
  const next = scrollToPart(what);
  if (here) next?.focus({ preventScroll: true });
}
