export { esc } from '../core/esc.js';

/** The first element of the page that matches; say what it is: `$<HTMLInputElement>('#name')`. */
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
 * Builds an element that stays. Text is always text, so values from anywhere are safe here:
 *
 *     h('button.btn.primary#send', { disabled: busy, onclick: send }, 'Send to ', agent.name)
 *     h('p.hint', 'Without props they are simply left out.')
 *
 * Props are attributes; `on...` functions are listeners, `text` is the content; false, null and undefined leave a prop out.
 * What is drawn again when something changes is made with `draw` and `el` in draw.ts instead.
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

/** 'button.btn.primary#send' taken apart. What isn't written so is a plain div. */
export function readWhat(what: string): { tag: string; id?: string; classes: string[] } {
  const [tag, ...marks] = /^[a-z0-9]+([.#][\w-]+)*$/i.test(what) ? what.split(/(?=[.#])/) : ['div'];
  return {
    tag,
    id: marks.findLast((mark) => mark[0] === '#')?.slice(1),
    classes: marks.filter((mark) => mark[0] === '.').map((mark) => mark.slice(1)),
  };
}

/** Props, when there are any, come before the children. */
export function apart<C>([first, ...others]: unknown[], isChild: (first: object) => boolean): [Props, C[]] {
  const hasProps = typeof first === 'object' && first !== null && !Array.isArray(first) && !isChild(first);
  return hasProps ? [first as Props, others as C[]] : [{}, [first, ...others] as C[]];
}

/**
 * Puts new content into an element in place of the old. Whoever works by keyboard stays on the button at the same
 * place.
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
