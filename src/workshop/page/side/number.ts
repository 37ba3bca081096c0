import type { VNode } from 'preact';
import { readAmount, withDecimalPoint } from '../../../base/core/amount.js';
import { el } from '../../../base/page/draw.js';
import { redraw } from '../state.js';

/** The text that is being typed. Redrawing must not replace it. */
let typed: { id: string; text: string } | null = null;

export const isTyped = () => typed !== null;

/**
 * A field for a number with its unit. `onchange` is called when the owner presses Enter, leaves the field, or presses
 * the up or down arrow.
 */
export function numberField(parts: {
  id: string;
  label: string;
  value: number;
  unit?: string;
  min?: number;
  max?: number;
  step?: number;
  onchange: (value: number) => void;
}): VNode {
  const { id, label, value, unit = 'mm', min, max, step = 1, onchange } = parts;
  const shown = String(+value.toFixed(Math.abs(value) < 10 ? 2 : 1));
  const read = (event: Event) => (event.target as HTMLInputElement).value;
  const amountIn = (text: string) => readAmount(withDecimalPoint(text, navigator.language), unit);
  return el(
    'label.number',
    { key: id },
    el('span', label),
    el(
      'span.with-unit',
      el('input.input', {
        type: 'text',
        inputmode: 'decimal',
        autocomplete: 'off',
        value: typed?.id === id ? typed.text : shown,
        onfocus: (event) => (event.target as HTMLInputElement).select(),
        oninput: (event) => (typed = { id, text: read(event) }),
        onchange: (event) => take(read(event)),
        onblur: () => {
          typed = null;
          redraw();
        },
        onkeydown: (event) => {
          const by = { ArrowUp: step, ArrowDown: -step }[event.key];
          if (by) {
            event.preventDefault();
            take(String((amountIn(read(event)) ?? value) + by * (event.shiftKey ? 10 : 1)));
          }
          if (event.key !== 'Escape' || !typed) return;
          event.stopPropagation();
          event.preventDefault();
          typed = null;
          redraw();
        },
      }),
      el('i', { 'aria-hidden': 'true' }, unit),
    ),
  );

  function take(text: string): void {
    typed = null;
    const amount = amountIn(text);
    // A size of 0 is a typing mistake, so it is ignored.
    if (amount !== null && (amount > 0 || !min || min <= 0)) {
      const fits = Math.min(max ?? Infinity, Math.max(min ?? -Infinity, amount));
      if (fits !== Number(shown)) onchange(fits);
    }
    redraw();
  }
}
