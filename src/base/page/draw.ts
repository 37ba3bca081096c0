import { createElement, isValidElement, render, type ComponentChild, type VNode } from 'preact';
import { apart, readWhat, type Built, type Props } from './dom.js';
import { keepTyped } from './typed.js';

/**
 * What `el` accepts as a child. A Node is an element that was built once and is reused, such as a canvas or a 3D view.
 */
export type Drawn = Omit<VNode, 'ref' | 'key'> | Node | string | number | false | null | undefined | Drawn[];

type DrawnProps<E> = Props & {
  /** Identifies an entry of a list. Give one to everything that can be moved, added or removed. */
  key?: string | number;
  /**
   * Called with the element once it is in the page, and with null when it is removed. For a field without `oninput`, it
   * is called only once.
   */
  ref?: (element: E | null) => void;
};

/**
 * Draws the content of an element. Call it again after a change: only what differs is touched, so focus, scroll
 * position, typed text and open folds stay.
 *
 *     const list = h('ul.stack');
 *     whenChanged('team', () => draw(list, agents.map(({ id, name }) => el('li.card', { key: id }, name))));
 *
 * - Nothing but `draw` may put children into the element.
 * - A field with `oninput` always shows exactly its `value`, so store there what is typed. Without `oninput`, the typed
 *   text stays, however often the form is drawn again, until another `value` is drawn. When the form shows another
 *   record or starts over, give it another `key`.
 * - The result of `el` may be stored and drawn again. Drawing the same object takes no time.
 */
export function draw(into: Element, ...content: Drawn[]): void {
  if (drawing.has(into)) return void drawing.set(into, content);
  const at = document.activeElement;
  const before = at !== into && into.contains(at) ? focusableIn(into) : [];
  const row = before.length > 0 ? at!.closest<HTMLElement>('li, tr') : null;
  const scrollPositions = scrolledIn(into);
  try {
    for (let due: Drawn[] | undefined = content; due; due = drawing.get(into)) {
      drawing.set(into, undefined);
      render(due.map(child), into);
    }
  } finally {
    drawing.delete(into);
  }
  for (const [part, top, side] of scrollPositions) if (top && !part.scrollTop) part.scrollTo(side, top);
  if (!at || (before.length === 0 && at !== document.body)) return;
  // The new content may have taken the focus itself, such as a question or a field to type in.
  if (document.activeElement !== at && document.activeElement !== document.body) return;
  if (before.length > 0 && at.checkVisibility()) {
    // Moving an element in the page takes the focus away from it.
    if (document.activeElement !== at) (at as HTMLElement).focus({ preventScroll: true });
    return;
  }
  // The button that had the focus is gone. For people who use the keyboard, something near it gets the focus.
  const next = shownAgain(into) ?? rowItself(into, row) ?? nearest(into, before, at);
  if (before.length > 0 && at.isConnected) hiddenFocus.set(into, at as HTMLElement);
  next?.focus({ preventScroll: true });
}

/**
 * Elements that are being drawn, each with the content to draw into it next. Removing a field while somebody types in
 * it fires its change event, which may call `draw` again, and Preact can't start a new render during another one.
 */
const drawing = new Map<Element, Drawn[] | undefined>();

/** The element that had the focus when it was hidden. It gets the focus again when it reappears. */
const hiddenFocus = new WeakMap<Element, HTMLElement>();

function shownAgain(into: Element): HTMLElement | undefined {
  const stop = hiddenFocus.get(into);
  if (!stop?.checkVisibility()) return undefined;
  hiddenFocus.delete(into);
  return stop;
}

/**
 * If the row still exists, the row itself gets the focus, not its next button. Otherwise a second Enter would do
 * something else to the row, such as remove it.
 */
function rowItself(into: Element, row: HTMLElement | null): HTMLElement | undefined {
  if (!row || row === into || !into.contains(row) || !row.checkVisibility()) return undefined;
  row.tabIndex = -1;
  return row;
}

/** Elements that were scrolled. Moving one in the page resets its scroll position. */
const scrolled = new Set<Element>();
document.addEventListener(
  'scroll',
  ({ target }) => {
    if (target instanceof Element) scrolled.add(target);
  },
  true,
);

function scrolledIn(into: Element): [part: Element, top: number, side: number][] {
  for (const part of scrolled) if (!part.isConnected) scrolled.delete(part);
  return [...scrolled]
    .filter((part) => into.contains(part) && part !== into)
    .map((part) => [part, part.scrollTop, part.scrollLeft]);
}

/** Returns the nearest element to focus: one that followed the removed button, else a new one, else one before it. */
function nearest(into: Element, before: HTMLElement[], gone: Element): HTMLElement | undefined {
  const place = before.findIndex((stop) => stop === gone);
  if (place < 0) return undefined;
  const fresh = focusableIn(into).filter((stop) => !before.includes(stop));
  const near = [...before.slice(place + 1), ...fresh, ...before.slice(0, place).reverse()];
  return near.find((stop) => stop.checkVisibility());
}

function focusableIn(inside: Element): HTMLElement[] {
  return [
    ...inside.querySelectorAll<HTMLElement>('button, input, select, textarea, a[href], [tabindex]'),
  ].filter((stop) => stop.tabIndex >= 0);
}

/** Describes an element for `draw`, which compares it with what is in the page. It takes the same arguments as `h`. */
export function el<S extends string>(what: S, ...rest: [DrawnProps<Built<S>>, ...Drawn[]] | Drawn[]): VNode {
  const { tag, id, classes } = readWhat(what);
  const [{ class: more, ...props }, children] = apart<Drawn>(rest, isChild);
  const look = [...classes, more].filter(Boolean).join(' ');
  return createElement(
    tag,
    { ...(id && { id }), ...(look && { class: look }), ...keepTyped(tag, props) },
    ...children.map(child),
  );
}

/** Inserts HTML that our own code wrote, such as a formatted answer. Draws nothing if it is empty. */
export function markup(html: string | undefined, what = 'div.kept', key?: string): Drawn {
  return html ? el(what, { key, dangerouslySetInnerHTML: { __html: html } }) : null;
}

const isChild = (first: object) => first instanceof Node || isValidElement(first);

function child(it: Drawn): ComponentChild {
  if (Array.isArray(it)) return it.map(child);
  if (it instanceof Node) return kept(it);
  // A damaged file may have an object in place of a text. Preact would attach its tree to the object, which could then
  // never be saved again.
  return typeof it === 'object' && !isValidElement(it) ? null : it;
}

/** Wraps an element that was built once. The wrapper has no box of its own, see .kept. */
function kept(node: Node): VNode {
  return el('div.kept', {
    ref: (place) => {
      if (place && place.firstChild !== node) place.replaceChildren(node);
    },
  });
}
