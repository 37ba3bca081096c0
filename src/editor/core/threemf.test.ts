/*
 * Follows colored triangles through the whole export: corners are welded, colors become filaments
 * and parts, and these are written as the members of a 3MF package. The assertions look at the
 * text of single members, so they depend on the exact order and spelling of attributes. One test
 * goes the other way, reading a 3MF and writing it again in the `ranges` form. The remaining ones
 * check color names, the limit on filaments and the cleaning of titles on their own.
 */
import { describe, expect, test } from 'vitest';
import { colorNames, filamentsFor } from './filaments.js';
import { NOTHING, type ColorTris } from './mesh.js';
import { printModel } from './print_model.js';
import { cleanTitle, modelTo3mf, type Members } from './threemf.js';
import { read3mf } from './threemf_reader.js';
import { weld } from './weld.js';

/** A right triangle with legs of the given length. */
const triangle = (size: number, z = 0) => Float32Array.from([0, 0, z, size, 0, z, 0, size, z]);
/**
 * Fails with a TypeError if the package has no member of that name.
 */
const member = (members: Members, name: string) =>
  Buffer.from(members.find((m) => m.name === name)!.data).toString();
const packed = (colors: ColorTris[], title: string) => modelTo3mf(printModel(colors), title, 'components');
const model = (members: Members) => member(members, '3D/3dmodel.model');

test("corners at the same position are merged, and collapsed triangles aren't counted", () => {
  const mesh = weld(
    Float32Array.from([0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 0, -0, 1, 1, 0, 0, 1, 0, 5, 5, 5, 5, 5, 5, 1, 0, 0]),
  );
  expect(mesh).toMatchObject({ nv: 5, nt: 2 });
  // The collapsed triangle 4 4 1 stays in `tri` although `nt` is only 2, so code that walks `tri`
  // must skip such triangles itself. The corner with -0 gets number 1, like the one with 0.
  expect([...mesh.tri]).toEqual([0, 1, 2, 1, 3, 2, 4, 4, 1]);
});

test('a model of one color becomes one object, with rounded numbers', () => {
  // The numbers are rounded to four decimals. -0.00004 would become -0, which has to be written as
  // a plain 0.
  const f = Float32Array.from([12.34567, 2, -0.00004, 1, 0, 0, 0, 1, 0]);
  const members = packed([{ f, hex: '' }], 'A "big" <dragon>\n');
  expect(members.map((m) => m.name)).toEqual(['[Content_Types].xml', '_rels/.rels', '3D/3dmodel.model']);
  expect(model(members)).toContain(
    '<object id="1" name="A big dragon" type="model"><mesh><vertices>\n<vertex x="12.3457" y="2" z="0"/>',
  );
  // Nine zeros are one collapsed triangle, so no part is left to write.
  expect(() => packed([{ f: new Float32Array(9), hex: '' }], '')).toThrow(NOTHING);
});

test('several colors become parts with a filament each, the largest first, and the lowest stands on the bed', () => {
  const members = packed(
    [
      { f: triangle(3, 5), hex: '#ff0000' },
      { f: triangle(1, 7), hex: '#CC0000' },
      { f: triangle(9, 6), hex: '#0000FF' },
    ],
    'Toy',
  );
  const settings = member(members, 'Metadata/model_settings.config');
  // The first pair is the whole object, which takes the filament of its first part. After that,
  // "Red 2" is the name of the second red, and the 3 that follows is its filament.
  expect(settings.match(/value="[^"]+"/g)).toEqual(
    ['Toy', '1', 'Blue', '1', 'Red', '2', 'Red 2', '3'].map((value) => `value="${value}"`),
  );
  const heights = [...model(members).matchAll(/z="([^"]+)"/g)].map((m) => m[1]);
  // The lowest corner of all parts is at 5, so 5 is subtracted everywhere: blue goes from 6 to 1,
  // the first red from 5 to 0 and the second from 7 to 2. Shifting each part by its own lowest
  // corner would pull them out of place.
  expect(heights).toEqual(['1', '1', '1', '0', '0', '0', '2', '2', '2']);
  expect(model(members)).toContain(
    '<components><component objectid="2"/><component objectid="3"/><component objectid="4"/></components>',
  );
});

test('a color that has only collapsed triangles is left out', () => {
  const members = packed(
    [
      { f: triangle(1, 5), hex: '#FF0000' },
      { f: new Float32Array(9), hex: '#00FF00' },
    ],
    '',
  );
  // With one part left, the plain form is used: it has no settings member, and its heights aren't
  // shifted, so z stays 5.
  expect(members).toHaveLength(3);
  expect(model(members)).toContain('z="5"');
});

test('the things and their paint are read from an older file of a Studio maker', () => {
  const corners = [0, 1, 2].map((i) => `<vertex x="${i}.0000" y="${i * i}.0000" z="0.0000"/>`).join('');
  // `pindex` counts from 0, so "1" means filament 2. A triangle with its own color overrides that
  // of the object.
  const thing = (id: number, name: string, look = '') =>
    `<object id="${id}" type="model" name=${name} pid="1" pindex="1"><mesh><vertices>${corners}</vertices><triangles><triangle v1="0" v2="1" v3="2"/><triangle v1="0" v2="2" v3="1"${look}/></triangles></mesh></object>`;
  const xml = (application: string) =>
    Buffer.from(
      `<model><metadata name="Application">${application}</metadata><resources><basematerials id="1"><base name="Filament 1" displaycolor="#FF0000FF"/><base name="Filament 2" displaycolor="#0000FFFF"/></basematerials>${thing(2, `'The "A" &amp; B'`)}${thing(3, '"C"', ' pid="1" p1="0" paint_color="4"')}</resources><build><item objectid="2"/><item objectid="3"/></build></model>`,
    );
  const settings = Buffer.from(
    '<config><object id="2"><metadata type="object" key="name" value="A"/></object></config>',
  );
  const read = read3mf(xml('Pelmora'), settings)!;
  // The paint of C is 2, 1: its first triangle inherits filament 2 from the object, and the second
  // has code "4", which stands for filament 1. Without any such triangle, `paint` stays undefined.
  // The name comes from the model's own attribute, with its entity decoded, not from the settings.
  expect(read.things.map(({ name, parts }) => [name, parts[0].filament, parts[0].paint])).toEqual([
    ['The "A" & B', 2, undefined],
    ['C', 2, Uint8Array.of(2, 1)],
  ]);
  const ranges = member(modelTo3mf(read, 'Two', 'ranges'), 'Metadata/Slic3r_PE_model.config');
  // Triangles are numbered anew in each object, so both objects have a range from 0 to 1.
  expect(ranges.match(/<volume firstid="0" lastid="1">/g)).toHaveLength(2);
  expect(read3mf(xml('Another program'), settings)).toBeNull();
});

describe('filaments', () => {
  test('the seventeenth color shares the filament of the nearest color', () => {
    // The legs shrink from 20 to 4, so the seventeenth color has the smallest triangle. It would
    // repeat #300000, the color at index 3, and is therefore changed to #310000, one step away.
    const colors = Array.from({ length: 17 }, (_, i) => ({
      f: triangle(20 - i),
      hex: `#${(i === 16 ? 0x30 : i * 16).toString(16).padStart(2, '0')}0000`.replace(
        '#300000',
        i === 16 ? '#310000' : '#300000',
      ),
    }));
    const { hexes, of } = filamentsFor(colors);
    expect(hexes).toHaveLength(16);
    expect(hexes[of('#310000')]).toBe('#300000');
  });

  // #F7C6D0 becomes "Pink 2" because #800080 has already taken "Pink". Brightness matters as well
  // as hue: #FF8800 is orange, but the much darker #552200 is brown.
  test('colors have plain names', () => {
    expect(
      colorNames([
        '#800080',
        '#2B2B33',
        '#E0E0E0',
        '#FF8800',
        '#552200',
        '#00AA00',
        '#FFFF00',
        '#00FFFF',
        '#F3E8D3',
        '#F7C6D0',
        '#D2B48C',
      ]),
    ).toEqual([
      'Pink',
      'Black',
      'White',
      'Orange',
      'Brown',
      'Green',
      'Yellow',
      'Teal',
      'Cream',
      'Pink 2',
      'Beige',
    ]);
  });
});

// The emoji takes two UTF-16 units, so the cut at 80 would leave half of it behind; that half is
// dropped, which leaves 79 characters. A title that isn't a string, or of which nothing remains,
// becomes "Model".
test.each([
  ['x'.repeat(100), 'x'.repeat(80)],
  [`${'x'.repeat(79)}😀`, 'x'.repeat(79)],
  ['<>&\ufffe\ud800', 'Model'],
  [undefined, 'Model'],
])('title %j', (title, clean) => {
  expect(cleanTitle(title)).toBe(clean);
});
