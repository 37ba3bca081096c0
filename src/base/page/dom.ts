export { esc } from '../core/esc.js';

/** The first element of the page that matches; say what it is: `$<HTMLInputElement>('#name')`. */
export function $<E extends HTMLElement = HTMLElement>(selector: string): E {
  return document.querySelector(selector) as E;
}

type Tag<S extends string> = S extends `${infer T}${'.' | '#'}${string}` ? Tag<T> : S;
type Built<S extends string> =
  Tag<S> extends keyof HTMLElementTagNameMap ? HTMLElementTagNameMap[Tag<S>] : HTMLElement;

export type Child = Node | string | number | false | null | undefined | Child[];
type Props = { [K in keyof HTMLElementEventMap as `on${K}`]?: (event: HTMLElementEventMap[K]) => void } & {
  [name: string]: unknown;
};

/**
 * Builds an element. Text is always text, so values from anywhere are safe here:
 *
 *     h('button.btn.primary#send', { disabled: busy, onclick: send }, 'Send to ', agent.name)
 *
 * Props are attributes; `on...` functions are listeners; false, null and undefined leave a prop out.
 */
export function h<S extends string>(what: S, props: Props = {}, ...children: Child[]): Built<S> {
  const [tag = 'div', ...marks] = what.split(/(?=[.#])/);
  const element = document.createElement(tag);
  for (const mark of marks) {
    if (mark[0] === '#') element.id = mark.slice(1);
    else element.classList.add(mark.slice(1));
  }
  for (const [name, value] of Object.entries(props)) {
    if (value == null || value === false) continue;
    if (typeof value === 'function') element.addEventListener(name.slice(2), value as (e: Event) => void);
    else if (name === 'class') element.classList.add(...String(value).split(' ').filter(Boolean));
    else if (name === 'value' || name === 'checked') Reflect.set(element, name, value);
    else element.setAttribute(name, value === true ? '' : String(value));
  }
  add(element, children);
  return element as unknown as Built<S>;
}

/**
 * Puts new content into an element in place of the old. Whoever works by keyboard stays on the button at the same
 * place.
 */
export function fill<E extends Element>(element: E, ...children: Child[]): E {
  const at = [...element.querySelectorAll('button')].findIndex((button) => button === document.activeElement);
  element.replaceChildren();
  add(element, children);
  if (at >= 0) [...element.querySelectorAll('button')][at]?.focus({ preventScroll: true });
  return element;
}

function add(element: Element, children: Child[]): void {
  for (const child of children) {
    if (Array.isArray(child)) add(element, child);
    else if (child != null && child !== false) element.append(child instanceof Node ? child : String(child));
  }
}
