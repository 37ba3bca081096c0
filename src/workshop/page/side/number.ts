import type { VNode } from 'preact';
import { readAmount } from '../../../base/core/amount.js';
import { el } from '../../../base/page/draw.js';
import { redraw } from '../state.js';

/** What is being typed, which must not be drawn over. */
let typed: { id: string; text: string } | null = null;

export const isTyped = () => typed !== null;

/** A number with its unit. One change when it is done: Enter, Tab, or a click elsewhere; the arrows count too. */
export function numberField(parts: {
  id: string;
  label: string;
  value: number;
  unit?: string;
  min?: number;
  max?: number;
  step?: number;
  disabled?: boolean;
  onchange: (value: number) => void;
}): VNode {
  const { id, label, value, unit = 'mm', min, max, step = 1, disabled, onchange } = parts;
  const shown = String(+value.toFixed(Math.abs(value) < 10 ? 2 : 1));
  const read = (event: Event) => (event.target as HTMLInputElement).value;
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
        disabled,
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
            take(String((readAmount(read(event), unit) ?? value) + by * (event.shiftKey ? 10 : 1)));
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
    const given = readAmount(text, unit);
    // A size of nothing is a slip of the finger.
    if (given !== null && (given > 0 || !min || min <= 0)) {
      const fits = Math.min(max ?? Infinity, Math.max(min ?? -Infinity, given));
      if (fits !== Number(shown)) onchange(fits);
    }
    redraw();
  }
}
