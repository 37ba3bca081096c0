import { beforeAll, describe, expect, it } from 'vitest';
import { readFonts } from '../../back/fonts.js';
import { complete } from '../fields.js';
import { kit } from '../helpers.js';
import { check } from '../cut2d/check.js';
import { svg } from '../cut2d/svg.js';
import { load } from '../library.js';
import { render, type DesignSheet } from '../render.js';
import { setFontBytes } from '../text.js';

beforeAll(() => setFontBytes(readFonts()));
const { G } = kit;

const pieces = (sheet: DesignSheet): number[] =>
  sheet.layers.map(({ rings }) => rings.filter((ring) => !ring.hole).length);

describe('the templates', () => {
  it.each(load().map((template) => [template.id, template.pieces] as const))('%s cuts cleanly', (id, n) => {
    const sheet = render(id);
    expect(check(svg(sheet)).problems).toEqual([]);
    expect(sheet.warnings).toEqual([]);
    if (n) expect(pieces(sheet)[0]).toBe(n);
  });

  it('draw earrings at their true size', () => {
    const sheet = render('ear-teardrop-cutout');
    expect(sheet).toMatchObject({ W: 62, size: [60, 40] });
    const hole = check(svg(sheet)).layers[0].rings.map((ring) => ring.map(([x]) => x));
    const widths = hole.map((xs) => Math.max(...xs) - Math.min(...xs));
    expect(widths.filter((w) => Math.abs(w - 1.6) < 0.03)).toHaveLength(2);
  });

  it.each([
    ['pet-bone-tag', { phone: '+1 (555) 555-0199' }],
    ['pet-round-tag', { phone: '+1 (555) 555-0199' }],
    ['wed-save-the-date', { date: 'September 12, 2026' }],
  ])('%s has room for all of %j', (id, typed) => {
    expect(render(id, typed).values).toMatchObject(typed);
  });

  it.each<[string, Record<string, unknown>, number[]]>([
    ['bday-letter-banner', { words: 'a b c' }, [3, 3]],
    ['bday-letter-banner', { words: 'Ọ́' }, [1, 3]],
    ['pet-paw-trail', { count: 20 }, [60]],
    ['dad-papa-name', { words: 'I', kids: 'I,, I, I,I,I,I,I,' }, [7]],
    ['home-pantry-labels', { items: 'I,I,I,I,I,I,I,I,I,I', font: 'bebas' }, [8]],
    ['key-dog-tag', { line1: 'I', line2: '', line3: 'I' }, [1, 2]],
    ['hw-spider-web-corners', {}, [2]],
  ])('%s with %j has the right number of pieces', (id, values, expected) => {
    expect(pieces(render(id, values))).toEqual(expected);
  });

  it.each([
    [9, 1],
    [10, 2],
  ])('put an age of %d on %d stakes', (age, stakes) => {
    const sheet = render('bday-big-number-topper', { age });
    const ys = sheet.layers[0].rings.flatMap((ring) => ring.pts.map(([, y]) => y));
    expect(ys.filter((y) => y === Math.max(...ys))).toHaveLength(stakes);
  });

  it.each([
    ['wed-mr-mrs-topper', { name: 'Montgomery-Johnson' }],
    ['wed-mr-mrs-topper', { name: 'Li' }],
    ['bday-cheers-years-topper', { age: 100 }],
    ['bday-name-age-topper', { name: 'Christopher', age: 1 }],
  ])('%s with %j is at least 5 mm wide wherever two parts are connected', (id, values) => {
    const { fields, build } = load().find((template) => template.id === id)!;
    const [backing] = build(complete(fields, values));
    expect(G.pieces(G.offset(backing!.shape, -2.5))).toHaveLength(1);
  });

  it('name the entries that a list has no room for', () => {
    const { warnings } = render('mom-kids-names', { kids: 'Ava, Liam, Noah, Mia, Eva, Zoe' });
    expect(warnings).toEqual(['There is no room left for Zoe.']);
  });

  it('ask for words if no letter can be cut', () => {
    for (const id of ['bday-letter-banner', 'key-name-script', 'home-pantry-labels', 'wed-mr-mrs-topper']) {
      const values = { words: '日本', name: '日本', top: '日本', items: ', ,' };
      expect(() => render(id, values), id).toThrow('Type something in the boxes first.');
    }
  });
});
