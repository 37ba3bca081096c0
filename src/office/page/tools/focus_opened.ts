const FIRST =
  '[autofocus], button:not(:disabled, [tabindex="-1"]), input:not([type="hidden"], :disabled), select:not(:disabled), textarea:not(:disabled), [tabindex="0"]';

/**
 * Moves the focus into the window that a tool opens. The window may take a while to appear, so this tries
 * several times.
 */
export function focusOpened(menu: HTMLElement): void {
  let done = false;
  for (const wait of [0, 120, 400, 1000])
    setTimeout(() => {
      done ||= focusWindow(menu);
    }, wait);
}

function focusWindow(menu: HTMLElement): boolean {
  const at = document.activeElement;
  if (at && at !== document.body && !menu.contains(at)) return true;
  const open = [...document.querySelectorAll<HTMLElement>('.modal, [role="dialog"]')].filter(
    (box) => !box.closest('[hidden]') && box.getClientRects().length > 0,
  );
  const box = open.at(-1);
  if (!box) return false;
  const first = box.querySelector<HTMLElement>(FIRST) ?? box;
  if (first === box && !box.hasAttribute('tabindex')) box.tabIndex = -1;
  first.focus({ preventScroll: true });
  return true;
}
