/*
 * Checks the forms of the makers and the functions that prepare their values. The first tests
 * compare the real catalog, loaded once below, with the group tables, the example pictures and the
 * code that has to read each field. The next ones follow the owner's printer and prices through
 * withPrinter() and withPrices() into the defaults that sanitize() returns. The last ones use
 * small made-up makers and fields to pin down how invalid input is dropped or repaired.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { loadCatalog } from '../back/catalog.js';
import type { Size } from '../../models/core/model.js';
import { PRINTERS } from '../../printer/core/tables.js';
import { cleanSettings } from '../../money/back/records.js';
import { catalogOf, GROUPS } from './catalog.js';
import type { MakerDescriptor, MakerField } from './channels.js';
import { sanitize, withPrices, withPrinter } from './values.js';

const makers = await loadCatalog();

it('every maker has a complete and consistent form', async () => {
  const tables = GROUPS.map(async (name) => {
    const file = `./makers/${name}.js`;
    return ((await import(file)) as { default: MakerDescriptor[] }).default;
  });
  // Compares with the tables as they are written, so the test fails if loading drops or changes a
  // maker, or if the order differs from that of GROUPS.
  expect(makers).toEqual((await Promise.all(tables)).flat());
  for (const maker of makers) {
    const values = sanitize(maker, {});
    // Each default has to be valid in its field, and each condition has to name an existing field.
    for (const { key, default: first, show } of maker.fields) {
      // The id and key are the same on both sides, and are there only so that a failure names the
      // field.
      expect([maker.id, key, values[key]]).toEqual([maker.id, key, first]);
      for (const other of Object.keys(show ?? {})) expect(values, `${maker.id}.${key}`).toHaveProperty(other);
    }
  }
});

it('every maker has an example picture, except the one that is coming soon', () => {
  const isDrawn = (id: string) => existsSync(join(import.meta.dirname, `../page/assets/${id}.jpg`));
  const missing = makers.flatMap(({ id }) => (isDrawn(id) ? [] : [id]));
  // The list has to match exactly, so it also needs a change once photo_enlarge gets its picture.
  expect(missing, 'Run "npm run makers -- pictures".').toEqual(['photo_enlarge']);
});

it('every field is used by its maker', () => {
  const root = join(import.meta.dirname, '../..');
  const textOf = (path: string) => readFileSync(join(root, path), 'utf8');
  // Makers with fields that are read in TypeScript, in addition to their Python file.
  const prepared: Record<string, string[]> = {
    qr_plaque: ['studio/core/qr.ts'],
    remodel: ['studio/core/plan/remodel.ts'],
  };
  const ignored = makers
    .filter(({ local }) => !local)
    .flatMap(({ id, fields }) => {
      const files = [`engine/blender/makers/${id}.py`, 'studio/core/values.ts', ...(prepared[id] ?? [])];
      const code = files.map(textOf).join();
      // The fields of the printer tests begin with "t_", which their code removes.
      const isRead = ({ key }: MakerField) => new RegExp(`\\b${key.replace(/^t_/, '')}\\b`).test(code);
      // A key counts only as a whole word. An underscore is part of a word, so "bed_w" in the code
      // is no use of a field named "bed".
      return fields.filter((field) => !isRead(field)).map(({ key }) => `${id}.${key}`);
    });
  expect(ignored, 'engine/blender/makers/ has to make something of it.').toEqual([]);
});

it("makers use the owner's printer until another one is picked", () => {
  // Returns the bed size that the batch_plate form ends up with, for an owner's printer and the
  // values entered in the form.
  const bed = (own: Parameters<typeof withPrinter>[1], given: object) => {
    const plate = withPrinter(makers, own).find(({ id }) => id === 'batch_plate')!;
    const { bed_w, bed_d, bed_h } = sanitize(plate, given);
    return [bed_w, bed_d, bed_h];
  };
  const mini = { id: 'mini', bed: PRINTERS.mini.bed };
  const other = { id: 'generic', bed: [150, 160, 170] as Size };
  expect(bed(mini, {})).toEqual([180, 180, 180]);
  expect(bed(other, {})).toEqual([150, 160, 170]);
  // A printer picked in the form wins over the owner's own, and in the next case "custom" takes
  // the three typed sizes instead.
  expect(bed(other, { bed: 'mk4' })).toEqual([250, 210, 220]);
  expect(bed(mini, { bed: 'custom', bed_w: 100, bed_d: 100, bed_h: 90 })).toEqual([100, 100, 90]);
  const speeds = [mini, other, { id: 'bambu_a1', bed: PRINTERS.bambu_a1.bed }].map(
    (own) =>
      sanitize(
        withPrinter(makers, own).find(({ id }) => id === 'print_cost')!,
        {},
      ).speed,
  );
  expect(speeds).toEqual(['normal', 'fast', 'fast']);
});

it('the price maker uses the prices that the owner has set in My shop', () => {
  const defaults = (prices: object) =>
    sanitize(
      withPrices(makers, cleanSettings(prices)).find(({ id }) => id === 'print_cost')!,
      {},
    );
  // Setting only the currency must leave each other default alone. The code NZD arrives in the
  // form as the symbol NZ$.
  expect(defaults({ currency: 'NZD' })).toEqual({ ...defaults({}), currency: 'NZ$' });
  expect(defaults({})).toMatchObject({ currency: '$', price_kg: 20, kwh: 0.2, labour_rate: 15 });
  const own = { currency: 'EUR', priceKg: 28, kwh: 0.38, labourRate: 22, power: 90, failure: 8 };
  // The settings and the form use different names for the same price, such as priceKg and
  // price_kg, so this also checks that they are matched up.
  expect(defaults(own)).toMatchObject({ currency: '€', price_kg: 28, kwh: 0.38, labour_rate: 22, power: 90 });
});

it('drops invalid makers, and the second of two with the same id', () => {
  const maker = { id: 'logo_maker', title: 'First', group: 'logo', needs: 'picture' };
  // Only the first key is valid. A bad field is dropped by itself, and its maker stays.
  const fields = [{ key: 'Size' }, { key: 'a-b' }, { key: 'x'.repeat(41) }, null];
  const found = catalogOf([
    [{ ...maker, fields }, { ...maker, id: 'x' }, 7],
    'no list',
    [
      { ...maker, title: 'Second' },
      { ...maker, id: 'other', group: 'test' },
    ],
  ]);
  // The first of two makers with the same id wins, even though the second is in another list. The
  // unknown need "picture" becomes "none", while the unknown group "test" costs the maker its
  // place.
  expect(found).toEqual([{ ...maker, needs: 'none', fields: [{ key: 'Size' }] }]);
});

/**
 * Numbers outside the range move to its nearest end: "12,5" is read as 12.5 and raised to 30, and
 * "250mm" is lowered to 200. Input that isn't a number gives the default of 50. If true counted as
 * 1 or null as 0, the result would be 30.
 */
const number = { type: 'number', default: 50, min: 30, max: 200 } as const;
/**
 * An option is either a plain value or a pair of value and label. The text "2" has to come back as
 * the number 2, the value in the option itself.
 */
const choice = { type: 'select', default: 'b', options: ['a', ['b', 'B'], [2, 'Two']] } as const;
/**
 * Each case has a field, the given value and the expected one. Text is cut by whole characters, so
 * the emoji counts as one of three although it takes two units in a JavaScript string. Without a
 * max, text ends at 200 characters, and even a max of 9000 allows only 5000. A text field turns
 * line breaks and tabs into a space, while a textarea keeps its line breaks as \n.
 */
const cases: [Partial<MakerField>, unknown, unknown][] = [
  [number, '12,5', 30],
  [number, '250mm', 200],
  [number, '', 50],
  [number, true, 50],
  [number, null, 50],
  [{ type: 'check' }, 'yes', false],
  [{ type: 'check', default: true }, undefined, true],
  [choice, 'c', 'b'],
  [choice, '2', 2],
  [{ type: 'select', options: [] }, 'x', ''],
  [{ type: 'color' }, '#AABBCC', '#aabbcc'],
  [{ type: 'color', default: '#abc' }, 'red', '#888888'],
  [{ type: 'font', default: 'lobster' }, 'arial', 'lobster'],
  [{ type: 'text', max: 3 }, 'a😀bc', 'a😀b'],
  [{ type: 'text' }, 'a\r\n\tb\u0007\ud800', 'a b'],
  [{ type: 'textarea' }, 'a\r\nb', 'a\nb'],
  [{ type: 'text' }, 'x'.repeat(300), 'x'.repeat(200)],
  [{ type: 'text', max: 9000 }, 'x'.repeat(6000), 'x'.repeat(5000)],
];
it.each(cases)('cleans a value of %j: %j', (field, given, clean) => {
  const fields = [{ key: 'k', label: '', ...field } as MakerField];
  // The key "other" belongs to no field and must not get through.
  expect(sanitize({ fields }, { k: given, other: 1 })).toEqual({ k: clean });
});

it('keeps the size in which a product was sold', () => {
  const fields = [{ key: 'k', label: '', ...number }];
  // With as_sold, 250 stays although the field ends at 200, and the mark itself isn't part of the
  // result.
  expect(sanitize({ fields }, { k: 250, as_sold: true })).toEqual({ k: 250 });
});
