/** Scrolls to what a click has opened, because it may lie below the edge of the panel. */

const shown = new WeakSet<Element>();

/** A `ref` for an element that appears after a click. Scrolls to it once. */
export function scrollOnce(element: Element | null): void {
  if (!element || shown.has(element)) return;
  shown.add(element);
  element.scrollIntoView({ block: 'nearest' });
}

/**
 * Scrolls to sections that the owner has unfolded. Others unfold by themselves when a part is selected, and nothing
 * should scroll then.
 */
export function followFolds(root: HTMLElement): void {
  const follow = ({ target }: Event) => {
    if (target instanceof HTMLDetailsElement && target.open && target.contains(document.activeElement))
      target.scrollIntoView({ block: 'nearest' });
  };
  root.addEventListener('toggle', follow, true);
}
