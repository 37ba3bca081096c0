/**
 * Draws the entries anew but keeps every element that would come out the same: the owner may be typing feedback
 * in one of them, or selecting its text, while a new result arrives.
 */
export function keepingList(list: HTMLElement): (entries: HTMLElement[]) => void {
  let shown = new Map<string, { drawn: string; element: HTMLElement }>();
  return (entries) => {
    const next: typeof shown = new Map();
    for (const fresh of entries) {
      const uid = fresh.dataset.uid ?? '';
      const old = shown.get(uid);
      const drawn = fresh.outerHTML;
      if (old?.drawn === drawn) next.set(uid, old);
      else {
        if (old) keepPlace(old.element, fresh);
        next.set(uid, { drawn, element: fresh });
      }
    }
    for (const [uid, { element }] of shown) if (next.get(uid)?.element !== element) element.remove();
    let at = list.firstElementChild;
    for (const { element } of next.values())
      if (element === at) at = at.nextElementSibling;
      else list.insertBefore(element, at);
    shown = next;
  };
}

/** Hands over the feedback that is being typed, and the focus; where its button is gone, to the entry's first. */
function keepPlace(old: HTMLElement, fresh: HTMLElement): void {
  const [from, to] = [old, fresh].map((entry) => entry.querySelector<HTMLElement>('.entry-feedback'));
  if (from && to && !from.hidden) {
    to.hidden = false;
    to.querySelector('textarea')!.value = from.querySelector('textarea')!.value;
  }
  const at = document.activeElement;
  if (!(at instanceof HTMLElement) || !old.contains(at)) return;
  const same = at instanceof HTMLTextAreaElement ? 'textarea' : `button[data-act="${at.dataset.act}"]`;
  const next = fresh.querySelector<HTMLElement>(same) ?? fresh.querySelector('button');
  queueMicrotask(() => next?.focus({ preventScroll: true }));
}
