import { createElement, isValidElement, render, type ComponentChild, type VNode } from 'preact';
import { apart, readWhat, type Built, type Props } from './dom.js';
import { keepTyped } from './typed.js';

/** What `el` takes as a child. A Node is an element that was built once and stays itself: a canvas, a 3D view. */
export type Drawn = Omit<VNode, 'ref' | 'key'> | Node | string | number | false | null | undefined | Drawn[];

type DrawnProps<E> = Props & {
  /** Which thing of a list this is. Give one to everything that can move, come or go. */
  key?: string | number;
  /** Gets the element once it is in the page, and null when it goes; a field without `oninput` comes only once. */
  ref?: (element: E | null) => void;
};

/**
 * Draws the content of an element, and after a change draws it again: only what came out differently is touched, so
 * focus, scroll, typed text and open folds stay.
 *
 *     const list = h('ul.stack');
 *     whenChanged('team', () => draw(list, agents.map(({ id, name }) => el('li.card', { key: id }, name))));
 *
 * - The element belongs to `draw` alone; nothing else may put children into it.
 * - A field that has `oninput` always shows exactly its `value`: remember there what is typed. Without `oninput` the
 *   owner's words stay, however often events draw the form again, until another `value` is drawn. A form that now
 *   shows another thing, or begins anew, gets another `key`.
 * - What came out of `el` may be kept and drawn again: the same object costs nothing.
 */
export function draw(into: Element, ...content: Drawn[]): void {
  if (drawing.has(into)) return void drawing.set(into, content);
  const at = document.activeElement;
  const before = at !== into && into.contains(at) ? stops(into) : [];
  const row = before.length > 0 ? at!.closest<HTMLElement>('li, tr') : null;
  const places = scrolledIn(into);
  try {
    for (let due: Drawn[] | undefined = content; due; due = drawing.get(into)) {
      drawing.set(into, undefined);
      render(due.map(child), into);
    }
  } finally {
    drawing.delete(into);
  }
  for (const [part, top, side] of places) if (top && !part.scrollTop) part.scrollTo(side, top);
  if (!at || (before.length === 0 && at !== document.body)) return;
  // What was just drawn may have taken the focus: a question, a field to type in.
  if (document.activeElement !== at && document.activeElement !== document.body) return;
  if (before.length > 0 && at.checkVisibility()) {
    // An element that had to move has lost the focus on the way.
    if (document.activeElement !== at) (at as HTMLElement).focus({ preventScroll: true });
    return;
  }
  // The button that had the focus is gone: who works by keyboard goes on near it.
  const next = comeBack(into) ?? stay(into, row) ?? nearest(into, before, at);
  if (before.length > 0 && at.isConnected) left.set(into, at as HTMLElement);
  next?.focus({ preventScroll: true });
}

/**
 * What is being drawn, and what is to be drawn there next: a field that goes while somebody types in it still tells its
 * change, which may draw again. Preact can't do that in the middle.
 */
const drawing = new Map<Element, Drawn[] | undefined>();

/** What had the focus when it was hidden, for the way back. */
const left = new WeakMap<Element, HTMLElement>();

function comeBack(into: Element): HTMLElement | undefined {
  const stop = left.get(into);
  if (!stop?.checkVisibility()) return undefined;
  left.delete(into);
  return stop;
}

/**
 * A row that is still there keeps the focus, and not its next button: a second Enter would do something else to it,
 * such as remove it.
 */
function stay(into: Element, row: HTMLElement | null): HTMLElement | undefined {
  if (!row || row === into || !into.contains(row) || !row.checkVisibility()) return undefined;
  row.tabIndex = -1;
  return row;
}

/** Parts that were scrolled. One that has to move loses its place on the way. */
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

/** What stood after the button, else what came instead, else what stood before it. */
function nearest(into: Element, before: HTMLElement[], gone: Element): HTMLElement | undefined {
  const place = before.findIndex((stop) => stop === gone);
  if (place < 0) return undefined;
  const fresh = stops(into).filter((stop) => !before.includes(stop));
  const near = [...before.slice(place + 1), ...fresh, ...before.slice(0, place).reverse()];
  return near.find((stop) => stop.checkVisibility());
}

function stops(inside: Element): HTMLElement[] {
  return [
    ...inside.querySelectorAll<HTMLElement>('button, input, select, textarea, a[href], [tabindex]'),
  ].filter((stop) => stop.tabIndex >= 0);
}

/** What to draw: like `h`, but a description that `draw` compares with what is there. */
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

/** Markup that our own code wrote, such as formatted answers; without any there is nothing. */
export function markup(html: string | undefined, what = 'div.kept', key?: string): Drawn {
  return html ? el(what, { key, dangerouslySetInnerHTML: { __html: html } }) : null;
}

const isChild = (first: object) => first instanceof Node || isValidElement(first);

function child(it: Drawn): ComponentChild {
  if (Array.isArray(it)) return it.map(child);
  if (it instanceof Node) return kept(it);
  // A damaged file may hold a record for a text. Preact would tie its tree to it, and it could never be saved again.
  return typeof it === 'object' && !isValidElement(it) ? null : it;
}

/** The wrapper has no box of its own, see .kept. */
function kept(node: Node): VNode {
  return el('div.kept', {
    ref: (place) => {
      if (place && place.firstChild !== node) place.replaceChildren(node);
    },
  });
}
