import { FONTS } from '../../src/base/core/fonts.js';
import type { Values } from '../../src/cutlib/core/catalog.js';
import type { Template } from '../../src/cutlib/core/library.js';
import { render } from '../../src/cutlib/core/render.js';
import { faultsOf, templates, THIN } from '../../src/cutlib/fixtures/faults.js';

/**
 * Names that are hard to cut: very short and very long, with descenders, accents, apostrophes or letters that few
 * fonts have.
 */
const NAMES = ['Mia', 'Q', "O'Brien", 'Đurđa', 'Мария', 'Peggy', 'Nguyễn', 'Maximilian Wolf'];
const LIST = 'Al, Christopher, Peggy-Sue';

function tries({ fields }: Template): { what: string; values: Values }[] {
  const texts = fields.filter(({ type }) => type === 'text');
  const typed = (name: string): Values =>
    Object.fromEntries(texts.map(({ key, label }) => [key, label.includes('commas') ? LIST : name]));
  const found = [{ what: 'as it is', values: {} as Values }];
  const add = (values: Values) =>
    found.push({
      what: Object.entries(values)
        .map((pair) => pair.join('='))
        .join(' '),
      values,
    });
  if (texts.length > 0) {
    NAMES.forEach((name) => add(typed(name)));
    for (const { key } of texts.filter(({ optional }) => optional)) add({ [key]: '' });
  }
  for (const field of fields) {
    if (field.type === 'font')
      for (const { id } of FONTS) {
        if (id !== field.def) add({ [field.key]: id });
        add({ ...typed('Peggy'), [field.key]: id });
      }
    if (field.type === 'choice') for (const [value] of field.options) add({ [field.key]: value });
    if (field.type === 'number')
      for (const n of [field.min, field.min + 1, 9, Math.round(field.max / 2), field.max])
        add({ [field.key]: n });
  }
  return found;
}

/** Renders a template with each of its choices. Returns its faults, each with the choices that cause it. */
export function sweep(id: string): string[] {
  const template = templates.find((one) => one.id === id)!;
  const faults = new Map<string, string[]>();
  for (const { what, values } of tries(template))
    for (const fault of new Set(faultsOf(template, values)))
      // Lines that are too thin don't count if the owner is warned about them, as with long words.
      if (!fault.endsWith(THIN) || render(id, values).warnings.length === 0)
        faults.set(fault, [...(faults.get(fault) ?? []), what]);
  return [...faults].map(([fault, when]) => `${id}: ${fault} [${when.join('; ')}]`);
}
