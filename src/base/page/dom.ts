export { esc } from '../core/esc.js';

/** Returns the first matching element of the page. Name its type: `$<HTMLInputElement>('#name')`. */
export function $<E extends HTMLElement = HTMLElement>(selector: string): E {
  return document.querySelector(selector) as E;
}

type Tag<S extends string> = S extends `${infer T}${'.' | '#'}${string}` ? Tag<T> : S;
export type Built<S extends string> =
  Tag<S> extends keyof HTMLElementTagNameMap ? HTMLElementTagNameMap[Tag<S>] : HTMLElement;

export type Child = Node | string | number | false | null | undefined | Child[];
export type Props = {
  [K in keyof HTMLElementEventMap as `on${K}`]?: (event: HTMLElementEventMap[K]) => void;
} & { [name: string]: unknown };

/**
 * Builds an element once. Text is always inserted as text, never as HTML, so values from anywhere are safe here:
 *
 *     h('button.btn.primary#send', { disabled: busy, onclick: send }, 'Send to ', agent.name)
 *     h('p.hint', 'The props may be left out.')
 *
 * Props are attributes, except that `on...` functions are listeners and `text` is the text content. A prop that is
 * false, null or undefined is left out. For content that changes, use `draw` and `el` from draw.ts instead.
 */
export function h<S extends string>(what: S, ...rest: [Props, ...Child[]] | Child[]): Built<S> {
  const { tag, id, classes } = readWhat(what);
  const element = document.createElement(tag);
  if (id) element.id = id;
  element.classList.add(...classes);
  const [props, children] = apart<Child>(rest, (first) => first instanceof Node);
  for (const [name, value] of Object.entries(props)) {
    if (value == null || value === false) continue;
    if (typeof value === 'function' && name.startsWith('on'))
      element.addEventListener(name.slice(2), value as (e: Event) => void);
    else if (name === 'text') element.textContent = String(value);
    else if (name === 'class') element.classList.add(...String(value).split(/\s+/).filter(Boolean));
    else if (name === 'value' || name === 'checked') Reflect.set(element, name, value);
    else element.setAttribute(name, value === true ? '' : String(value));
  }
  add(element, children);
  return element as unknown as Built<S>;
}

/** Splits 'button.btn.primary#send' into its parts. Anything that isn't in this form becomes a plain div. */
export function readWhat(what: string): { tag: string; id?: string; classes: string[] } {
  const [tag, ...marks] = /^[a-z0-9]+([.#][\w-]+)*$/i.test(what) ? what.split(/(?=[.#])/) : ['div'];
  return {
    tag,
    id: marks.findLast((mark) => mark[0] === '#')?.slice(1),
    classes: marks.filter((mark) => mark[0] === '.').map((mark) => mark.slice(1)),
  };
}

/** Separates the props, if there are any, from the children after them. */
export function apart<C>([first, ...others]: unknown[], isChild: (first: object) => boolean): [Props, C[]] {
  const hasProps = typeof first === 'object' && first !== null && !Array.isArray(first) && !isChild(first);
  return hasProps ? [first as Props, others as C[]] : [{}, [first, ...others] as C[]];
}

/**
 * Replaces an element's content. If one of its buttons had the focus, the new button at the same position gets it, for
 * people who use the keyboard.
 */
export function fill<E extends Element>(element: E, ...children: Child[]): E {
  const at = [...element.querySelectorAll('button')].findIndex((button) => button === document.activeElement);
  element.replaceChildren();
  add(element, children);
  if (at < 0) return element;
  const buttons = [...element.querySelectorAll('button')];
  buttons[Math.min(at, buttons.length - 1)]?.focus({ preventScroll: true });
  return element;
}

function add(element: Element, children: Child[]): void {
  for (const child of children) {
    if (Array.isArray(child)) add(element, child);
    else if (child != null && child !== false) element.append(child instanceof Node ? child : String(child));
  }
}
