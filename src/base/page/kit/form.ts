import type { VNode } from 'preact';
import { readAmount, readPieces, withDecimalPoint } from '../../core/amount.js';
import { h } from '../dom.js';
import { draw, el, type Drawn } from '../draw.js';
import { nameField } from './name_field.js';

export { focusWrong } from './name_field.js';

/**
 * A field with a label, around an input, select or textarea. `error` says what is wrong with its value. Pass '' while
 * nothing is wrong, because screen readers only read an error that appears in an existing element.
 */
export function fieldOf(label: Drawn, control: Drawn, about?: Drawn, error?: string): VNode {
  return el(
    'label.field',
    { ref: (field) => field && nameField(field, error === undefined ? undefined : error !== '') },
    el('span', label),
    control,
    about != null && el('small', about),
    error !== undefined && el('small.message.bad', { key: 'error', role: 'status' }, error),
  );
}

export interface NumberParts {
  label: Drawn;
  /** Null while there is none. */
  value: number | null;
  /**
   * Called with every change while somebody types, with null if the text is no valid number. Called again with the
   * corrected value when the field is left.
   */
  onvalue: (value: number | null) => void;
  min?: number;
  max?: number;
  decimals?: number;
  /** The quantity of a part, which may be counted in kilos: up to three decimals. */
  isPieces?: boolean;
  /** How much an arrow key changes the value. With Shift, it is ten times as much. */
  step?: number;
  /** The amount that "100%" stands for, so that "10%" can be typed. */
  whole?: number;
  /** The value that the field gets when it is left without a number. If there is none, the field stays empty. */
  usual?: number;
  /** Shown after the number: "g", "mm", "%". */
  unit?: string;
  /** Shown before the number: "$". */
  before?: string;
  about?: Drawn;
  error?: string;
  id?: string;
  placeholder?: string;
  disabled?: boolean;
  required?: boolean;
}

/**
 * A field for a number as people write it: with a point or a comma, "1,250", and in millimeters also "16 1/4 in".
 * Redrawing doesn't disturb somebody who is typing. Don't use `type="number"` anywhere, because the browser would drop
 * the comma.
 */
export function numberOf(parts: NumberParts): VNode {
  return fieldOf(parts.label, box(parts), parts.about, parts.error);
}

/** A field for a price. `currency` is a code such as 'USD'. Pass more `decimals` where cents are too coarse. */
export function moneyOf({ currency = 'USD', ...parts }: NumberParts & { currency?: string }): VNode {
  return numberOf({ ...coin(currency), ...parts });
}

/** A number field for a row or table that already shows what the number means. Only screen readers get the label. */
export function numberIn({ label, ...parts }: NumberParts & { label: string }): VNode {
  return box(parts, label);
}

export function moneyIn({
  currency = 'USD',
  ...parts
}: NumberParts & { label: string; currency?: string }): VNode {
  return numberIn({ ...coin(currency), ...parts });
}

/**
 * A number field for a form that is built once. It stores its own value. If it is left without a number, it returns to
 * the last value that was set.
 */
export function numberBox(parts: Omit<NumberParts, 'label' | 'value' | 'onvalue'> & { isMoney?: boolean }) {
  let now: number | null = null;
  const field = h('span');
  return {
    field,
    get value() {
      return now;
    },
    set value(value) {
      now = value;
      draw(field, box({ usual: value ?? undefined, ...parts, value, onvalue: (typed) => (now = typed) }));
    },
  };
}

function coin(currency: string): { before: string; decimals: number; isMoney: true } {
  const format = new Intl.NumberFormat('en-US', { style: 'currency', currency });
  const before = format.formatToParts(1).find(({ type }) => type === 'currency')?.value ?? currency;
  return { before, decimals: format.resolvedOptions().maximumFractionDigits ?? 2, isMoney: true };
}

function box(parts: Omit<NumberParts, 'label'> & { isMoney?: boolean }, name?: string): VNode {
  const { isPieces, value, onvalue, min = 0, max = Infinity, step = 1, usual = null } = parts;
  const { decimals = isPieces ? 3 : 2 } = parts;
  const { isMoney, whole, unit, before, error, id, placeholder, disabled, required } = parts;
  // Prices finer than a cent lose the zeros that they don't need: "0.155", but "0.20".
  const shown = (n: number | null) =>
    n === null
      ? ''
      : isMoney
        ? n.toFixed(decimals).replace(/(?<=\.\d\d)0+$/, '')
        : String(+n.toFixed(decimals));
  const read = ({ value: typed }: HTMLInputElement) => {
    if (isPieces) return readPieces(typed, navigator.language);
    const isCoarse = decimals !== 3 && (isMoney || decimals === 0);
    const text = isCoarse ? typed : withDecimalPoint(typed, navigator.language);
    const amount = readAmount(text, unit, isCoarse);
    return amount !== null && whole !== undefined && typed.includes('%') ? (amount / 100) * whole : amount;
  };
  return el(
    'span.amount',
    {
      // The listener is on the element around the field. A field with an `oninput` of its own would be overwritten
      // while "12." is being typed.
      oninput({ target }: Event) {
        const typed = read(target as HTMLInputElement);
        onvalue(typed !== null && typed >= min && typed <= max ? typed : null);
      },
    },
    before && el('i', { 'aria-hidden': 'true' }, before),
    el('input.input', {
      id,
      inputmode: 'decimal',
      autocomplete: 'off',
      value: shown(value),
      placeholder,
      disabled,
      required,
      'aria-label': name,
      onchange({ target }: Event) {
        const field = target as HTMLInputElement;
        const typed = read(field);
        const kept = typed === null ? usual : Number(Math.min(max, Math.max(min, typed)).toFixed(decimals));
        field.value = shown(kept);
        onvalue(kept);
      },
      onkeydown(event: KeyboardEvent) {
        const by = { ArrowUp: step, ArrowDown: -step }[event.key];
        if (!by) return;
        event.preventDefault();
        const field = event.target as HTMLInputElement;
        // The value never goes below `min`. Fields for hours and minutes ignore a minus sign, so -1 would be read as 1.
        field.value = String(Math.max(min, (read(field) ?? value ?? 0) + by * (event.shiftKey ? 10 : 1)));
        field.dispatchEvent(new Event('change', { bubbles: true }));
      },
      'aria-invalid': name && error ? 'true' : undefined,
    }),
    unit && el('i', { 'aria-hidden': 'true' }, unit),
  );
}

/** A switch, for a setting that changes at once. */
export function switchOf(
  label: Drawn,
  on: boolean,
  onchange: (on: boolean) => void,
  about?: Drawn,
  more: Record<string, unknown> = {},
): VNode {
  return el(
    'label.switch',
    el('input', { type: 'checkbox', role: 'switch', checked: on, onchange: passChecked(onchange), ...more }),
    el('span', label, about != null && el('small', about)),
  );
}

/** A check box, for a choice that is part of a form. */
export function tickOf(
  label: Drawn,
  on: boolean,
  onchange: (on: boolean) => void,
  about?: Drawn,
  more: Record<string, unknown> = {},
): VNode {
  return el(
    'label.check',
    el('input', { type: 'checkbox', checked: on, onchange: passChecked(onchange), ...more }),
    el('span', label, about != null && el('small', about)),
  );
}

const passChecked = (onchange: (on: boolean) => void) => (event: Event) =>
  onchange((event.target as HTMLInputElement).checked);
