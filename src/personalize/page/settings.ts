import { wontFit } from '../../base/core/lettering.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { fieldOf, numberIn, numberOf, switchOf, tickOf } from '../../base/page/kit/form.js';
import {
  fixedOf,
  isOpen,
  keepFixed,
  letChoose,
  setFixed,
  setSizes,
  textCap,
  toggleChoice,
  type Draft,
  type DraftDesign,
} from '../core/draft.js';
import {
  changesShape,
  fontIdsOf,
  isFontField,
  isMultiline,
  isTextField,
  sizeLabel,
  type Setting,
} from '../core/source.js';
import { FONTS, LIM } from '../core/tables.js';
import { own } from './state.js';
import { swatchOf } from './swatch.js';

const KINDS = ['text', 'textarea', 'font', 'color', 'select', 'number', 'check'];
const typed = ({ target }: Event) => (target as HTMLInputElement).value;

/** Why a setting couldn't be given to buyers, by the ids of the design and the setting. */
const refused = new Map<string, string>();

/** Shows the settings of a design. Each has a switch that decides whether the seller or the buyer sets it. */
export function settings(draft: Draft, design: DraftDesign): Drawn {
  const fields = design.src.fields.filter((field) => KINDS.includes(field.type) && isOpen(design, field));
  return el(
    'div.design-settings',
    fields.map((field) => row(draft, design, field)),
  );
}

function row(draft: Draft, design: DraftDesign, field: Setting): Drawn {
  const id = `${design.n} ${field.key}`;
  const chosen = buyersPart(draft, design, field);
  const words = isTextField(field)
    ? 'Buyer types it'
    : isFontField(field)
      ? 'Buyer picks the font'
      : field.type === 'number'
        ? 'Buyer picks the size'
        : 'Buyer picks';
  const onswitch = (on: boolean) => {
    refused.clear();
    if (on) refused.set(id, letChoose(draft, design, field));
    else keepFixed(design, field.key);
    own.redraw();
  };
  const why = refused.get(id);
  return el(
    'div.setting',
    { key: field.key },
    el(
      'div',
      el('b', field.label),
      mayChoose(design, field)
        ? switchOf(words, chosen !== null, onswitch, undefined, { 'aria-label': `${field.label}: ${words}` })
        : el('p.hint', 'Set by you'),
      el('p.message.bad', { role: 'status' }, why),
    ),
    el('div.row', chosen ?? [el('span.hint', 'Fixed:'), fixedPart(design, field)]),
  );
}

/** Whether buyers may choose this setting. They can choose only one number for each design: a length in millimeters. */
function mayChoose({ size }: DraftDesign, { key, type, unit }: Setting): boolean {
  return type !== 'number' || (unit === 'mm' && (!size || size.field === key));
}

/** The fields for what buyers may choose, or null if the seller decides this setting. */
function buyersPart(draft: Draft, design: DraftDesign, field: Setting): Drawn {
  const { key, type } = field;
  const find = <T extends { field: string }>(all: readonly T[]) => all.find((one) => one.field === key);

  const text = find(design.texts);
  if (text) {
    const cap = textCap(field);
    return [
      labelOf(text),
      numberOf({
        label: `Max letters (1-${cap})`,
        value: text.max,
        min: 1,
        max: cap,
        decimals: 0,
        onvalue: (max) => changed(() => (text.max = Math.min(cap, Math.max(1, Math.round(max ?? 1))))),
      }),
      !field.needed && tickOf('Must be filled in', text.req, (req) => changed(() => (text.req = req))),
    ];
  }
  if (design.font?.field === key) return fontButtons(design.font, fontIdsOf(field));
  const color = find(design.colors);
  if (color)
    return [
      labelOf(color),
      el(
        'div.swatches.small',
        draft.palette.map((one, place) =>
          swatchOf(one, color.opts.includes(place), () =>
            changed(() => {
              const others = color.opts.filter((opt) => opt !== place);
              color.opts = (others.length < color.opts.length ? others : [...others, place]).toSorted(
                (a, b) => a - b,
              );
            }),
          ),
        ),
      ),
    ];
  const select = find(design.selects);
  if (select)
    return [
      labelOf(select),
      choiceTicks(design, select, field),
      design.src.kind === 'maker' &&
        changesShape(key) &&
        el('p.hint.whole', "Buyers' preview shows the first one."),
    ];
  if (type === 'number' && design.size?.field === key) return sizeFields(design, field);
  const check = find(design.checks);
  return check ? labelOf(check) : null;
}

function changed(change: () => unknown): void {
  change();
  own.redraw();
}

function labelOf(choice: { label: string }): Drawn {
  return fieldOf(
    'Label',
    el('input', {
      value: choice.label,
      maxlength: LIM.label,
      oninput: (event: Event) => changed(() => (choice.label = typed(event))),
    }),
  );
}

function fontButtons(font: { ids: string[] }, all: readonly string[]): Drawn {
  return el(
    'div.fonts',
    { role: 'group', 'aria-label': 'Fonts buyers may choose' },
    all.map((id) => {
      const on = font.ids.includes(id);
      const onclick = () =>
        changed(() => (font.ids = on ? font.ids.filter((one) => one !== id) : [...font.ids, id]));
      return el(
        'button.swatch',
        {
          key: id,
          type: 'button',
          'aria-pressed': String(on),
          style: { fontFamily: `"plmf-${id}", sans-serif` },
          onclick,
        },
        fontName(id),
      );
    }),
  );
}

const fontName = (id: string) => FONTS.find((font) => font.id === id)?.label ?? id;

function choiceTicks(design: DraftDesign, { values }: DraftDesign['selects'][number], field: Setting): Drawn {
  return el(
    'div.row',
    field.options?.map(([value, label]) => {
      const on = values.includes(value);
      const change = () => changed(() => toggleChoice(design, field, value));
      return tickOf(label, on, change, undefined, { disabled: !on && values.length >= LIM.selOpts });
    }),
  );
}

function sizeFields(design: DraftDesign, field: Setting): Drawn {
  const { min, max, unit } = field;
  const first = design.size?.values[0] ?? Number(field.default);
  return [
    ...design.sizes.map((size, i) =>
      numberOf({
        label: `Size ${i + 1}${i > 1 ? ' (optional)' : ''}`,
        value: size,
        min,
        max,
        unit,
        onvalue: (value) => changed(() => setSizes(design, field, design.sizes.with(i, value))),
      }),
    ),
    el('p.hint.whole', `${min}-${max} mm. Buyers see e.g. "${sizeLabel(first, unit)}".`),
  ];
}

/** The field for a setting that the seller decides. */
function fixedPart(design: DraftDesign, field: Setting): Drawn {
  const { type, label, min, max, unit, options = [] } = field;
  const value = fixedOf(design, field);
  const set = (to: string | number | boolean) => changed(() => setFixed(design, field, to));
  if (type === 'number') {
    const inches = unit === 'mm' && `(${(Number(value) / 25.4).toFixed(2)} in)`;
    const onvalue = (n: number | null) => n !== null && n >= (min ?? n) && n <= (max ?? n) && set(n);
    return [
      numberIn({ label, value: Number(value), min, max, unit, onvalue }),
      inches && el('span.hint', inches),
    ];
  }
  if (type === 'color') {
    const hex = /^#[0-9a-f]{6}$/i.test(String(value)) ? String(value) : '#888888';
    const oninput = (event: Event) => set(typed(event).toLowerCase());
    return el('input.color-box', { type: 'color', 'aria-label': label, value: hex, oninput });
  }
  if (type === 'check') return tickOf('On', value === true, set, undefined, { 'aria-label': label });
  if (type === 'select' || type === 'font') {
    const all = type === 'font' ? FONTS.map(({ id }) => [id, fontName(id)]) : options;
    return el(
      'select.input',
      { 'aria-label': label, value: String(value), onchange: (event: Event) => set(typed(event)) },
      all.map(([one, words]) => el('option', { value: one }, words)),
    );
  }
  const text = String(value);
  const why = text.trim() && wontFit(text, field);
  return [
    el(isMultiline(field) ? 'textarea.input' : 'input.input', {
      'aria-label': label,
      placeholder: field.default ? `e.g. ${field.default}` : undefined,
      value: text,
      oninput: (event: Event) => set(typed(event)),
    }),
    why && el('p.message.bad.whole', why),
  ];
}
