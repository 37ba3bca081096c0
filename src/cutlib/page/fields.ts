import { el, type Drawn } from '../../base/page/draw.js';
import { fieldOf, numberOf } from '../../base/page/kit/form.js';
import type { TemplateField } from '../core/catalog.js';

type Value = string | number;

/** Text fields with at most this many characters share a row. */
const SHORT = 8;

/** Returns the form field for one field of a template. `change` is called with each valid value. */
export function fieldFor(
  field: TemplateField,
  value: Value,
  fonts: readonly { id: string; label: string }[],
  change: (value: Value) => void,
): Drawn {
  const { key, label } = field;
  const id = `cutlF_${key}`;
  switch (field.type) {
    case 'text':
      return textField(field, String(value), change);
    case 'number': {
      const { min, max } = field;
      const onvalue = (n: number | null) => n !== null && change(n);
      return numberOf({ id, label, value: Number(value), min, max, decimals: 0, usual: field.def, onvalue });
    }
    case 'font':
    case 'choice': {
      const options =
        field.type === 'choice' ? field.options : fonts.map((font) => [font.id, font.label] as const);
      return fieldOf(
        label,
        el(
          'select',
          { id, value, onchange: ({ target }: Event) => change((target as HTMLSelectElement).value) },
          options.map(([option, words]) => el('option', { value: option }, words)),
        ),
      );
    }
  }
}

function textField(
  { key, label, max, optional, hint }: TemplateField & { type: 'text' },
  value: string,
  change: (value: Value) => void,
): Drawn {
  const typed = [...value].length;
  const full = typed >= max;
  return el(
    'label.field',
    { class: max > SHORT ? 'whole' : '' },
    el(
      'span.cut-words',
      label,
      el('small.num', { 'aria-hidden': 'true', class: full ? 'full' : '' }, `${typed}/${max}`),
    ),
    el('input', {
      id: `cutlF_${key}`,
      value,
      maxlength: max,
      placeholder: optional ? '(optional)' : '',
      spellcheck: false,
      autocomplete: 'off',
      oninput: ({ target }: Event) => change((target as HTMLInputElement).value),
    }),
    full &&
      max > 1 &&
      el(
        'small',
        `That's the most letters this one fits (${max}). Shorten the words if the end got cut off.`,
      ),
    hint && el('small', hint),
  );
}
