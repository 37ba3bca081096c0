import { describe, expect, it } from 'vitest';
import { complete, normalizeField } from './fields.js';
import { catalog, readTemplates } from './library.js';
import type { FieldRecord, TemplateRecord } from './template.js';

const read = (record: Partial<TemplateRecord>) =>
  readTemplates([
    {
      id: 'tests',
      label: 'Tests',
      file: () => [{ id: 'a-test', name: 'Test', fields: [], build: () => [], ...record }],
    },
  ])[0];

describe('the catalog', () => {
  it.each([
    [100, 40, 400],
    [160, 64, 600],
    [30, 20, 120],
  ])('allows a template of %d mm to be from %d to %d mm long', (size, min, max) => {
    expect(read({ size })).toMatchObject({ size, min, max });
  });

  it.each<[string, Partial<TemplateRecord>]>([
    ['bad or repeated template id No', { id: 'No' }],
    ['bad category for a-test', { cat: 'none' }],
    ['bad field key in a-test', { fields: [{ key: 'Name', label: '' }] }],
    ['choice without options in a-test', { fields: [{ key: 'a', type: 'choice', label: '' }] }],
  ])('refuses a file with a %s', (fault, record) => {
    expect(() => read(record)).toThrow(`cutlib: ${fault}`);
  });

  it('contains everything about the templates except their drawing code', () => {
    const { cats, templates } = catalog();
    expect(structuredClone(templates)).toEqual(templates);
    expect(cats.reduce((sum, cat) => sum + cat.count, 0)).toBe(templates.length);
  });
});

describe("a customer's values", () => {
  const value = (field: Omit<FieldRecord, 'key' | 'label'>, ...given: unknown[]) => {
    const whole = normalizeField({ key: 'v', label: 'V', ...field }, 'test');
    return complete([whole], given.length > 0 ? { v: given[0] } : [])['v'];
  };
  const text = { def: 'Ava', max: 12 };
  const age = { type: 'number', def: 200, min: 0, max: 120 } as const;
  const pick = {
    type: 'choice',
    options: [
      ['0', 'Zero'],
      ['1', 'One'],
    ],
    def: '7',
  } as const;

  it.each([
    [text, 'a\u200Bb\u202E c', 'a b c'],
    [text, 'Weih\u00ADnachten', 'Weihnachten'],
    [text, '0123456789abcdef', '0123456789ab'],
    [text, '  ', 'Ava'],
    [{ ...text, optional: true }, ' ', ''],
    [text, 12, '12'],
    [{ def: 'x'.repeat(99), max: 100 }, 'y'.repeat(99), 'y'.repeat(60)],
    [{ def: '', max: 0 }, 'y'.repeat(99), 'y'.repeat(20)],
    [{ def: '', max: -5 }, 'yyy', 'y'],
    [age, 7.5, 8],
    [age, '-3', 0],
    [age, 'old', 120],
    [pick, '1', '1'],
    [pick, 1, '0'],
    [{ type: 'font' as const, def: 'bebas' }, 'arial', 'bebas'],
    [{ type: 'font' as const }, 'lobster', 'lobster'],
  ])('%j takes %j as %j', (field, given, taken) => {
    expect(value(field, given)).toBe(taken);
  });

  it("are the template's defaults if none are given", () => {
    expect([text, age, pick].map((field) => value(field))).toEqual(['Ava', 120, '0']);
  });
});
