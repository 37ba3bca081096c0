import type { VNode } from 'preact';
import { readAmount, readPieces } from '../../core/amount.js';
import { h } from '../dom.js';
import { draw, el, type Drawn } from '../draw.js';
import { nameField } from './name_field.js';

export { focusWrong } from './name_field.js';

/**
 * A labelled field around an input, select or textarea. `error` is the sentence about what is wrong with it now; give
 * '' while all is well, so that the place is there when it speaks.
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
  /** Null: nothing there yet. */
  value: number | null;
  /** While it is typed, null when there is no such number; once more, set right, when the field is left. */
  onvalue: (value: number | null) => void;
  min?: number;
  max?: number;
  decimals?: number;
  /** Pieces of something that may be counted in kilos, with three decimals. */
  isPieces?: boolean;
  /** How far an arrow key goes, with Shift ten times as far. */
  step?: number;
  /** What "10%" is a part of. */
  whole?: number;
  /** What it goes back to when it is left without a number; else it stays empty. */
  usual?: number;
  /** After the number: "g", "mm", "%". */
  unit?: string;
  /** Before it: "$". */
  before?: string;
  about?: Drawn;
  error?: string;
  id?: string;
  placeholder?: string;
  disabled?: boolean;
  required?: boolean;
}

/**
 * A number as people write it: with a point or a comma, "1,250", in millimeters also "16 1/4 in". Redraws don't touch it
 * while somebody types. No field is `type="number"`: the browser would swallow the comma.
 */
export function numberOf(parts: NumberParts): VNode {
  return fieldOf(parts.label, box(parts), parts.about, parts.error);
}

/** A price in the owner's currency, such as 'USD'; with more `decimals` where cents are too coarse. */
export function moneyOf({ currency = 'USD', ...parts }: NumberParts & { currency?: string }): VNode {
  return numberOf({ ...coin(currency), ...parts });
}

/** A number in a row or table that says what it is: the label is only told. */
export function numberIn({ label, ...parts }: NumberParts & { label: string }): VNode {
  return box(parts, label);
}

export function moneyIn({
  currency = 'USD',
  ...parts
}: NumberParts & { label: string; currency?: string }): VNode {
  return numberIn({ ...parts, ...coin(currency) });
}

/** The same in a form that is built once: it holds its own value, and comes back to the last one that was set. */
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
  // Of money finer than cents, "0.155" but "0.20".
  const shown = (n: number | null) =>
    n === null
      ? ''
      : isMoney
        ? n.toFixed(decimals).replace(/(?<=\.\d\d)0$/, '')
        : String(+n.toFixed(decimals));
  const read = ({ value: typed }: HTMLInputElement) => {
    if (isPieces) return readPieces(typed);
    const amount = readAmount(typed, unit, decimals < 3 && (isMoney || decimals === 0));
    return amount !== null && whole !== undefined && typed.includes('%') ? (amount / 100) * whole : amount;
  };
  return el(
    'span.amount',
    {
      // On the box around it: a field with an `oninput` of its own would be drawn over while "12." is being typed.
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
        // Fields for hours and minutes read no minus: one less than nothing would be one.
        field.value = String(Math.max(min, (read(field) ?? value ?? 0) + by * (event.shiftKey ? 10 : 1)));
        field.dispatchEvent(new Event('change', { bubbles: true }));
      },
      'aria-invalid': name && error ? 'true' : undefined,
    }),
    unit && el('i', { 'aria-hidden': 'true' }, unit),
  );
}

/** On or off, at once. */
export function switchOf(
  label: Drawn,
  on: boolean,
  onchange: (on: boolean) => void,
  about?: Drawn,
  more: Record<string, unknown> = {},
): VNode {
  return el(
    'label.switch',
    el('input', { type: 'checkbox', role: 'switch', checked: on, onchange: told(onchange), ...more }),
    el('span', label, about != null && el('small', about)),
  );
}

/** A check box: part of a form. */
export function tickOf(
  label: Drawn,
  on: boolean,
  onchange: (on: boolean) => void,
  about?: Drawn,
  more: Record<string, unknown> = {},
): VNode {
  return el(
    'label.check',
    el('input', { type: 'checkbox', checked: on, onchange: told(onchange), ...more }),
    el('span', label, about != null && el('small', about)),
  );
}

const told = (onchange: (on: boolean) => void) => (event: Event) =>
  onchange((event.target as HTMLInputElement).checked);
