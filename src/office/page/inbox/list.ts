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
      else next.set(uid, { drawn, element: old ? keepTyped(old.element, fresh) : fresh });
    }
    for (const [uid, { element }] of shown) if (next.get(uid)?.element !== element) element.remove();
    let at = list.firstElementChild;
    for (const { element } of next.values())
      if (element === at) at = at.nextElementSibling;
      else list.insertBefore(element, at);
    shown = next;
  };
}

function keepTyped(old: HTMLElement, fresh: HTMLElement): HTMLElement {
  const [from, to] = [old, fresh].map((entry) => entry.querySelector<HTMLElement>('.entry-feedback'));
  if (!from || !to || from.hidden) return fresh;
  to.hidden = false;
  const [typed, box] = [from, to].map((part) => part.querySelector('textarea')!);
  box!.value = typed!.value;
  if (document.activeElement === typed) queueMicrotask(() => box!.focus());
  return fresh;
}
