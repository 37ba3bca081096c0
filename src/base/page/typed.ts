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
