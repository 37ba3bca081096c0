/** What a click has opened in the panel may lie below its end. */

const shown = new WeakSet<Element>();

/** A `ref` for it: scrolls there once, when it comes. */
export function inSight(element: Element | null): void {
  if (!element || shown.has(element)) return;
  shown.add(element);
  element.scrollIntoView({ block: 'nearest' });
}

/** Folds open by themselves, too, when a part is chosen: only the owner's own click counts. */
export function followFolds(root: HTMLElement): void {
  const follow = ({ target }: Event) => {
    if (target instanceof HTMLDetailsElement && target.open && target.contains(document.activeElement))
      target.scrollIntoView({ block: 'nearest' });
  };
  root.addEventListener('toggle', follow, true);
}
