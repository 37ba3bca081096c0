import type { Props } from './dom.js';

/*
 * Events redraw forms while somebody types in them. A field with `oninput` always shows exactly the value that is
 * drawn. Any other field keeps what the owner typed until another value is drawn, and it never changes while somebody
 * is typing.
 */

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/** Fields with typed text for which no change event has fired yet. */
const uncommitted = new WeakSet<EventTarget>();
const drawnLast = new WeakMap<Field, unknown>();
/** Fields whose own `ref` has been called. Calling it at every redraw would move the focus back to them. */
const refCalled = new WeakSet<Field>();

document.addEventListener('input', ({ target }) => target && uncommitted.add(target), true);
document.addEventListener('change', ({ target }) => target && uncommitted.delete(target), true);
document.addEventListener(
  'focusout',
  ({ target }) => {
    // A field that a redraw moves loses the focus only for a moment.
    queueMicrotask(() => {
      if (target && target !== document.activeElement) uncommitted.delete(target);
    });
  },
  true,
);

const TEXT = 'input:not([type=checkbox], [type=radio], [type=range], [type=color]), textarea';

/**
 * Returns the text field that has the focus, or null. Check it before you react to a key or open something unasked,
 * because the owner may be typing.
 */
export function fieldInUse(): HTMLInputElement | HTMLTextAreaElement | null {
  const at = document.activeElement;
  return at?.matches(TEXT) ? (at as HTMLInputElement | HTMLTextAreaElement) : null;
}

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
      if (refCalled.has(field)) return;
      refCalled.add(field);
      (ref as ((field: Field) => void) | undefined)?.(field);
    },
  };
}

function show(field: Field, name: 'value' | 'checked', value: unknown, always: boolean): void {
  const isSame = drawnLast.get(field) === value;
  drawnLast.set(field, value);
  if (uncommitted.has(field) || (isSame && !always)) return;
  const now = name === 'value' ? String(value) : Boolean(value);
  if (Reflect.get(field, name) === now) return;
  Reflect.set(field, name, now);
  // A select can't take a value whose option doesn't exist yet. Forgetting the value makes the next redraw set it.
  if (Reflect.get(field, name) !== now) drawnLast.delete(field);
}
