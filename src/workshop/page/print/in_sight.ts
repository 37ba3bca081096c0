import { redrawNow } from '../state.js';

const PANEL = '#workshop .print-tab';
/** The chosen one, or the button that adds the first. */
export const YOUR_PRINTERS = ':is(.printer input:checked, #wpAdd)';

/** What came of a press is below the edge in a low window: it is brought into sight. */
export function showPart(what: string): HTMLElement | undefined {
  redrawNow();
  const parts = document.querySelectorAll<HTMLElement>(`${PANEL} ${what}`);
  const part = [...parts].find((one) => one.checkVisibility());
  part?.scrollIntoView({ block: 'nearest' });
  return part;
}

/** The next thing to press, for who works by keyboard; whoever went on elsewhere meanwhile stays there. */
export function goOnAt(what: string): void {
  const at = document.activeElement;
  const here = at === document.body || at?.closest(PANEL);
  const next = showPart(what);
  if (here) next?.focus({ preventScroll: true });
}
