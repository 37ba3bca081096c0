import { beforeAll, describe, expect, it } from 'vitest';
import { readFonts } from '../back/fonts.js';
import { kit, type DesignLayer } from './helpers.js';
import { readTemplates, type Template } from './library.js';
import { render, renderTemplate } from './render.js';
import type { TemplateRecord } from './template.js';
import { setFontBytes } from './text.js';

const { G, L, fit } = kit;
beforeAll(() => setFontBytes(readFonts()));

function drawing(layers: () => DesignLayer[], more: Partial<TemplateRecord> = {}): Template {
  const record = { id: 'a-test', name: 'Test sign', fields: [], build: layers, ...more };
  return readTemplates([{ id: 'tests', label: '', file: () => [record] }])[0];
}
const bar = G.rect(-20, 7, 50, 20);
const speck = G.rect(0, 10, 0.1, 0.1);

describe('rendering', () => {
  it('scales the longest side to the size and leaves a margin of 1 mm', () => {
    const sheet = renderTemplate(
      drawing(() => [L('A', '#fff', bar)]),
      {},
      { size: 120 },
    );
    expect(sheet).toMatchObject({ size: [120, 48], W: 122, H: 50 });
    expect(sheet.layers[0].rings[0].pts).toContainEqual([1, 1]);
    expect(sheet.layers[0].rings[0].pts).toContainEqual([121, 49]);
  });

  it('keeps the size within what the template allows', () => {
    const template = drawing(() => [L('A', '', bar)], { size: 50 });
    const sizes = [undefined, 0, -5, NaN, 10, 9999].map(
      (size) => renderTemplate(template, {}, { size }).size[0],
    );
    expect(sizes).toEqual([50, 50, 50, 50, 20, 200]);
  });

  it("doesn't enlarge the sheet because of a rounding error", () => {
    const template = drawing(() => [L('A', '', G.rect(0, 0, 55, 55))], { size: 55 });
    expect(renderTemplate(template)).toMatchObject({ W: 57, H: 57 });
  });

  it('leaves out layers without anything to cut', () => {
    const layers = (middle: typeof bar): string[] =>
      renderTemplate(
        drawing(() => [L('Top layer', '#ABCDEF', bar), L('B', 'red', middle), L('Größe', 'red', bar)]),
      ).layers.map(({ id, color }) => `${id} ${color}`);
    expect(layers(speck)).toEqual(['layer-1-top-layer #abcdef', 'layer-3-gro-e #222222']);
    expect(layers([])).toEqual(['layer-1-top-layer #abcdef', 'layer-2-gro-e #222222']);
  });

  it('explains why there is nothing to cut', () => {
    expect(() => render('no-such')).toThrow("That template isn't in the library.");
    expect(() => renderTemplate(drawing(() => [L('A', '', [])]))).toThrow(
      'Type something in the boxes first.',
    );
    const dust = (): DesignLayer[] => [L('A', '', G.union(speck, G.move(speck, 90, 0)))];
    expect(() => renderTemplate(drawing(dust))).toThrow('That came out too small to cut.');
  });

  it.each([
    ['vinyl', 'bebas', 2, '2 mm (0.08 in)'],
    ['laser', 'bebas', 2, undefined],
    ['vinyl', 'great-vibes', 4, '4 mm (0.16 in)'],
    ['vinyl', 'bebas', 4, undefined],
  ] as const)('warns about small text: %s in %s, %d mm', (use, font, h, warned) => {
    const layers = (): DesignLayer[] => [L('A', '', G.union(bar, fit('I', font, -10, 10, 30, h)))];
    const { warnings } = renderTemplate(drawing(layers, { use, size: 50 }));
    expect(warnings).toEqual(
      warned ? [expect.stringContaining(`Some words come out only ${warned} tall.`)] : [],
    );
  });

  it.each([
    ['decal-tumbler-monogram', 'Jürgen', 30, true],
    ['decal-tumbler-monogram', 'Jürgen', 90, false],
    ['decal-tumbler-monogram', 'Amelia', 30, false],
    // A laser engraves dots that a blade can't cut.
    ['key-initial-circle', 'Jürgen', 39, false],
  ])('warns if %s with %s at %d mm loses its dots: %s', (id, name, size, lost) => {
    const { warnings } = render(id, { name }, { size });
    expect(warnings.some((text) => text.startsWith('Some dots or accents'))).toBe(lost);
  });

  it('keeps all dots of a name', () => {
    const { layers } = render('wed-place-card', { name: 'Benedikt Brückner' });
    const pieces = layers[1]!.rings.filter(({ hole }) => !hole).map(({ pts }) => G.area(G.fromRings([pts])));
    expect(pieces.filter((area) => area < 1)).toHaveLength(3);
  });

  it("names the files after the customer's words and the template", () => {
    expect(render('bday-crown-name', { name: 'Zoë & Co' }).base).toBe('zoe-co-crown-with-a-name');
    // The number is in the file name, because a wedding needs a dozen of these signs.
    expect(render('wed-table-number', { num: 7 }).base).toBe('table-7-table-number-sign');
    expect(render('bday-big-number-topper', { age: 7 }).base).toBe('7-big-number-cake-topper');
  });
});
