import type { Props } from './dom.js';

/*
 * Events redraw forms while somebody types in them. A field that tells what is typed (`oninput`) shows exactly what
 * is drawn; the others keep the owner's words until what is drawn for them has changed, and never lose them in the
 * middle of typing.
 */

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/** Fields in which something was typed that is no change yet. */
const half = new WeakSet<EventTarget>();
const drawnLast = new WeakMap<Field, unknown>();
/** Fields whose own `ref` knows them: with every redraw it would take the focus back to them. */
const met = new WeakSet<Field>();

document.addEventListener('input', ({ target }) => target && half.add(target), true);
document.addEventListener('change', ({ target }) => target && half.delete(target), true);
document.addEventListener(
  'focusout',
  ({ target }) => {
    // A field that is moved by a redraw loses the focus for a moment only.
    queueMicrotask(() => {
      if (target && target !== document.activeElement) half.delete(target);
    });
  },
  true,
);

const TEXT = 'input:not([type=checkbox], [type=radio], [type=range], [type=color]), textarea';

/** The field in which the owner may be writing: what is done only then takes nobody's keys, and opens nothing by itself. */
export function fieldInUse(): HTMLInputElement | HTMLTextAreaElement | null {
  const at = document.activeElement;
  return at?.matches(TEXT) ? (at as HTMLInputElement | HTMLTextAreaElement) : null;
}

/*
 * A field tells its change when it is left, and what is drawn for that may push the button that was pressed from under
 * the pointer. The browser then clicks what holds both places.
 */
let pressed: { on: HTMLElement; x: number; y: number } | null = null;

document.addEventListener(
  'mousedown',
  ({ target, button, clientX: x, clientY: y }) => {
    const on = button === 0 && fieldInUse() ? (target as Element).closest('button') : null;
    pressed = on && { on, x, y };
  },
  true,
);
document.addEventListener(
  'click',
  (event) => {
    if (!pressed) return;
    const { on, x, y } = pressed;
    pressed = null;
    const isHeldStill = Math.hypot(event.clientX - x, event.clientY - y) < 5;
    // The change may also have closed its dialog, or brought up a question over it.
    const isThere = on.checkVisibility() && !on.closest('[inert]');
    if (!isHeldStill || !isThere || on.contains(event.target as Node)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    on.click();
  },
  true,
);

export function keepTyped(tag: string, props: Props): Props {
  if (!/^(input|select|textarea)$/.test(tag) || props.oninput) return props;
  const name = /^(radio|checkbox)$/.test(String(props.type)) ? 'checked' : 'value';
  if (props[name] == null) return props;
  const { [name]: value, ref, ...others } = props;
  return {
    ...others,
    ref(field: Field | null) {
      if (!field) return;
      show(field, name, value, Boolean(props.onchange));
      if (met.has(field)) return;
      met.add(field);
      (ref as ((field: Field) => void) | undefined)?.(field);
    },
  };
}

function show(field: Field, name: 'value' | 'checked', value: unknown, always: boolean): void {
  const same = drawnLast.get(field) === value;
  drawnLast.set(field, value);
  if (half.has(field) || (same && !always)) return;
  const now = name === 'value' ? String(value) : Boolean(value);
  if (Reflect.get(field, name) === now) return;
  Reflect.set(field, name, now);
  // A choice whose options are still to come is made when they are there.
  if (Reflect.get(field, name) !== now) drawnLast.delete(field);
}
