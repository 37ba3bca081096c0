import { leftOut } from '../../base/core/lettering.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { segments } from '../../base/page/kit/choose.js';
import { numberIn } from '../../base/page/kit/form.js';
import type { FieldValue, MakerField } from '../core/channels.js';
import { applies, read, valueOf, wrongText } from '../core/values.js';
import type { StudioView } from './view.js';

export type Fonts = readonly (readonly [id: string, label: string, file: string])[];

const MOST_SEGMENTS = 4;
const LONGEST_SEGMENT = 16;
const NO_SPELLING = ['url', 'password'];

const typedIn = ({ target }: Event) => (target as HTMLInputElement).value;

/** Draws the fields that matter with the current values. Hidden fields keep their values. */
export function fieldsOf(view: StudioView, fonts: Fonts, changed: () => void): Drawn {
  const shown = view.d.fields.filter((field) => stuShowIf(field, view.vals));
  return shown.map((field) => {
    const set = (value: FieldValue) => {
      view.vals[field.key] = value;
      changed();
    };
    return stuField(field, view, fonts, set);
  });
}

export const stuShowIf = ({ show }: MakerField, values: StudioView['vals']): boolean => applies(show, values);

type Set = (value: FieldValue) => void;

function stuField(field: MakerField, view: StudioView, fonts: Fonts, set: Set): Drawn {
  const { key, type } = field;
  const value = view.vals[key] ?? '';
  const id = `stuF_${key}`;
  const oninput = (event: Event) => set(typedIn(event));
  const usesFont = view.d.fields.some((one) => one.type === 'font' && stuShowIf(one, view.vals));
  const words = String(value);
  const problem = wrongText(field, view.vals);
  const missing = usesFont && leftOut(words);
  const note = problem
    ? el('small.message.bad', { role: 'status' }, problem)
    : missing && el('small.hint', missing);
  switch (type) {
    case 'number':
      return box(field, '', numberBox(field, value, id, set));
    case 'color':
      return box(field, '', colorBox(field, view, id, set));
    case 'check': {
      const checked = String(value) === 'true';
      const onchange = ({ target }: Event) => set((target as HTMLInputElement).checked);
      return el(
        'div.stu-switch',
        { key, 'data-k': key },
        el('label.switch', el('input', { id, type: 'checkbox', checked, onchange }), el('span', field.label)),
      );
    }
    case 'select':
      return choice(field, value, id, set);
    case 'font': {
      const options = fonts.map(([font, label]) => ({
        id: font,
        label: el('span', { style: { fontFamily: `"plmf-${font}", var(--font)` } }, label),
      }));
      return radios(field, options, value, 'stu-fonts', set);
    }
    case 'textarea':
      return box(
        field,
        'whole',
        el('textarea.input', {
          id,
          rows: 3,
          placeholder: field.placeholder,
          value,
          oninput,
        }),
        note,
      );
    default:
      return box(
        field,
        '',
        el('input.input', {
          id,
          placeholder: field.placeholder,
          spellcheck: !NO_SPELLING.includes(key),
          autocomplete: 'off',
          value,
          oninput,
        }),
        note,
      );
  }
}

function box({ key, label }: MakerField, look: string, control: Drawn, note?: Drawn): Drawn {
  return el(
    'div.field',
    { key, class: look, 'data-k': key },
    el('label.stu-label', { for: `stuF_${key}` }, label),
    control,
    note,
  );
}

function numberBox(field: MakerField, value: FieldValue, id: string, set: Set): Drawn {
  const { label, min = -Infinity, max, step = 1, unit, isMoney, default: usual } = field;
  // A number without a unit counts things, so it has no decimals. Small steps, such as those of layers, need three.
  const decimals = step < 0.1 ? 3 : unit || isMoney || step % 1 ? 2 : 0;
  return numberIn({
    id,
    label,
    value: [read(value), Number(usual)].find(Number.isFinite) ?? 0,
    min,
    max,
    step,
    unit,
    decimals,
    usual: Number(usual),
    onvalue: (n) => n !== null && set(n),
  });
}

function colorBox({ key, label }: MakerField, view: StudioView, id: string, set: Set): Drawn {
  const now = String(view.vals[key]);
  const value = /^#[0-9a-f]{6}$/i.test(now) ? now : '#888888';
  return el(
    'div.stu-color',
    el('input', { id, type: 'color', value, oninput: (event: Event) => set(typedIn(event)) }),
    el('input.input', {
      maxlength: 7,
      spellcheck: false,
      'aria-label': `${label} hex code`,
      value: view.typed[key] ?? value,
      oninput(event: Event) {
        const text = (view.typed[key] = typedIn(event));
        const digits = /^#?([0-9a-f]{6})$/i.exec(text.trim())?.[1];
        set(digits ? `#${digits.toLowerCase()}` : value);
      },
      onchange() {
        delete view.typed[key];
        set(String(view.vals[key]));
      },
    }),
  );
}

function choice(field: MakerField, value: FieldValue, id: string, set: Set): Drawn {
  const options = (field.options ?? []).map((option) => ({
    id: String(valueOf(option)),
    label: String(typeof option === 'object' ? option[1] : option),
  }));
  if (options.length <= MOST_SEGMENTS && options.every(({ label }) => label.length <= LONGEST_SEGMENT))
    return radios(field, options, value, 'large', set);
  return box(
    field,
    '',
    el(
      'select.input',
      { id, value: String(value), onchange: (event: Event) => set(typedIn(event)) },
      options.map((option) => el('option', { key: option.id, value: option.id }, option.label)),
    ),
  );
}

function radios(
  { key, label }: MakerField,
  options: { id: string; label: Drawn }[],
  value: FieldValue,
  look: string,
  set: Set,
): Drawn {
  return el(
    'div.field',
    { key, 'data-k': key, class: options.length > 2 ? 'whole' : '' },
    el('span', label),
    segments(label, options, String(value), set, { id: `stuF_${key}`, look }),
  );
}
