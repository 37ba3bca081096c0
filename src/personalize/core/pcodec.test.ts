import { describe as suite, expect, test } from 'vitest';
import { toUtf8 } from '../../base/core/bytes.js';
import { bitsTo32, b32norm, crc16, fromUtf8 } from './text.js';
import * as codec from './pcodec.js';

const tag = { name: 'Tag', texts: [{ label: 'Name', max: 12 }] };
const gifts = codec.checkOffer({ id: '0a1b2c3d4e5f', title: 'Gifts', designs: [tag] });
const packed = 'AQobLD1OXwVHaWZ0cwABAANUYWcAAAAAAQROYW1lDAEAZbk';

const rich = codec.checkOffer({
  id: '0a1b2c3d4e5f',
  title: 'Gifts',
  palette: [
    { hex: '#FFFFFF', name: 'White' },
    { hex: '#000000', name: 'Black' },
    { hex: '#facc15' },
    { hex: '#1d4ed8', name: 'Blue' },
  ],
  designs: [
    tag,
    {
      name: 'Sign',
      shape: 'sign',
      fonts: ['lobster', 'montserrat', 'pacifico'],
      colors: [
        { label: 'Base color', opts: [3, 2, 1, 0] },
        { label: 'Text color', role: 'text', opts: [0] },
      ],
      sizes: ['Small', 'Large'],
      checks: ['Gift box'],
      texts: [{ label: 'Name', max: 12 }],
    },
  ],
});
const choice = { d: 1, font: 2, colors: [3, 0], selects: [], size: 1, checks: [true], texts: ['Ava Rose'] };

suite('text layer', () => {
  test('seller texts lose invisible characters and are never cut inside a character', () => {
    expect(codec.cleanStr('  Ava\u202eRose\tand  co  ', 60)).toBe('Ava Rose and co');
    expect(codec.cleanStr('ab😀c', 3)).toBe('ab😀');
    expect(codec.cleanStr('a\ud83d b', 9)).toBe('a b');
    expect(codec.cleanStr('\u0007 \u200b', 9)).toBe('');
  });

  test('quotes, dashes and spaces in buyer texts become plain ones', () => {
    expect(codec.normText('\u201cAva\u2019s\u201d  one \u2014 two\u2026')).toBe(`"Ava's" one - two...`);
  });

  test('a phone number that a buyer copied from their contacts can be printed', () => {
    expect(codec.normText('Max\v\u202a+1 555-0123\u202c \u200e')).toBe('Max +1 555-0123');
  });

  test.each([
    ['', '.'],
    ['Zoë & Co.', 'Zo.C3.AB_.26_Co.2E'],
  ])('%j is encoded as %j and decoded again', (text, part) => {
    expect(codec.escText(text)).toBe(part);
    expect(codec.unescText(part)).toBe(text);
  });

  test('an invalid text part of a code is rejected', () => {
    for (const part of ['A.4', '.C3', 'a-b', '', 7, 'x'.repeat(101)])
      expect(codec.unescText(part)).toBeNull();
  });

  test('invalid UTF-8 is rejected', () => {
    for (const bytes of [
      [0xc0, 0x80],
      [0xed, 0xa0, 0x80],
      [0xf4, 0x90, 0x80, 0x80],
      [0xe2, 0x82],
    ])
      expect(fromUtf8(bytes)).toBeNull();
    expect(fromUtf8([0xf0, 0x9f, 0x98, 0x80])).toBe('😀');
  });

  test('checksums have their published values', () => {
    expect(codec.crc10('123456789')).toBe('CS');
    expect(crc16(toUtf8('123456789'), 9)).toBe(0x29b1);
    expect(codec.hash20('0a1b2c3d4e5f')).toBe('TYE5');
    expect([1, 2, 4, 5, 16, 17].map(codec.nbits)).toEqual([0, 1, 2, 3, 4, 5]);
    expect([bitsTo32(''), bitsTo32('1101111'), b32norm('o1lI')]).toEqual(['0', 'VR', '0111']);
    expect(codec.b64enc(toUtf8('abc'))).toBe('YWJj');
    expect([codec.b64dec('A'), codec.b64dec('')]).toEqual([null, []]);
    expect(codec.contrast('#ffffff', '#000000')).toBeCloseTo(21);
  });
});

suite('offer link', () => {
  test('an offer is encoded as before and decoded without loss', () => {
    expect(codec.packOffer(gifts)).toBe(packed);
    expect(codec.unpackOffer(packed)).toEqual({ ok: true, offer: gifts });
    expect(codec.unpackOffer(codec.packOffer(rich))).toEqual({ ok: true, offer: rich });
  });

  const sealed = (change: (bytes: number[]) => void) => {
    const bytes = codec.b64dec(packed)!.slice(0, -2);
    change(bytes);
    const crc = crc16(bytes, bytes.length);
    return codec.b64enc([...bytes, crc >> 8, crc & 255]);
  };
  test.each([
    ['nothing', '', 'link_missing'],
    ['too long', 'A'.repeat(8001), 'link_big'],
    ['one changed character', packed.replace('Tag', 'Tbg').replace('YWc', 'YWd'), 'link_bad'],
    ['a newer version, its check unknown', codec.b64enc([2, ...Array(20).fill(0)]), 'link_version'],
    ['version 0', codec.b64enc(Array(20).fill(0)), 'link_bad'],
    ['a byte too many', sealed((b) => b.push(0)), 'link_bad'],
    ['a text box of 41', sealed((b) => (b[b.length - 3] = 41)), 'link_bad'],
  ])('a link is rejected: %s', (_name, text, code) => {
    expect(codec.unpackOffer(text)).toMatchObject({ ok: false, code, error: codec.ERR[code as 'link_bad'] });
  });

  test('the encoded offer is found in a link', () => {
    const link = codec.linkFor(gifts, 'https://shop.example/p');
    expect(link).toBe(`https://shop.example/p#o=${packed}`);
    expect([link, `x=1&o=${packed}`, `o=${packed}`].map(codec.fromHash)).toEqual([packed, packed, packed]);
    expect(codec.fromHash('https://x.example/#no=abc')).toBe('');
  });

  test.each([
    [null, 'The offer is empty.'],
    [{ id: 'x' }, 'The offer has no valid id.'],
    [{ id: gifts.id, designs: [] }, 'Add 1 to 16 designs.'],
    [
      { id: gifts.id, designs: [{ name: 'A', sizes: ['S'] }] },
      '"A": sizes need 2 to 4 named choices (or none).',
    ],
    [{ id: gifts.id, designs: [{ fonts: ['pacifico', 'pacifico'] }] }, '"Design 1": a font isn\'t valid.'],
    [{ id: gifts.id, designs: [{ colors: [{ opts: [0] }] }] }, '"Design 1": a color choice isn\'t valid.'],
    [
      { id: gifts.id, designs: [{ texts: [{ max: 40 }, { max: 21 }] }] },
      '"Design 1": text boxes can allow 60 characters in all.',
    ],
  ])('%j is rejected with a message for the seller', (offer, sentence) => {
    expect(() => codec.checkOffer(offer)).toThrow(sentence);
  });

  test('an offer that is too big for one link is rejected', () => {
    const designs = Array.from({ length: 16 }, () => ({
      selects: Array.from({ length: 3 }, () => ({ opts: Array(8).fill('é'.repeat(30)) })),
    }));
    expect(() => codec.packOffer({ id: gifts.id, designs })).toThrow('This offer is too big for one link.');
  });
});

suite('buyer code', () => {
  test.each([
    [gifts, { d: 0, texts: ['Ava Rose'] }, 'QX1-TYE5-0-Ava_Rose-CE'],
    [rich, choice, 'QX1-TYE5-VR-Ava_Rose-V5'],
    [rich, { ...choice, texts: ['Zoë'] }, 'QX1-TYE5-VR-Zo.C3.AB-EY'],
  ])('a choice is encoded as before and decoded again', (offer, made, code) => {
    expect(codec.encodeCode(offer, made)).toMatchObject({ ok: true, code });
    expect(codec.decodeCode(code, [offer])).toMatchObject({ ok: true, code, choice: made });
  });

  test('a code is also read in lower case and with a period behind it', () => {
    for (const typed of ['qx1-tye5-vr-Ava_Rose-v5', ' QX1-TYE5-VR-Ava_Rose-V5. '])
      expect(codec.decodeCode(typed, [rich])).toMatchObject({ ok: true, code: 'QX1-TYE5-VR-Ava_Rose-V5' });
  });

  const signed = (body: string) => `${body}-${codec.crc10(`${rich.id}:${body}`)}`;
  test.each([
    ['QX1-TYE5-VR-ava_Rose-V5', 'bad_crc'],
    ['QX1-TYE5-VR-Ava_Rose-V5--', 'format'],
    ['QX1-0000-VR-Ava_Rose-V5', 'unknown_offer'],
    ['x'.repeat(101), 'too_long'],
    [signed('QX1-TYE5-VR0-Ava_Rose'), 'range'],
    [signed('QX1-TYE5-VS-Ava_Rose'), 'range'],
    [signed('QX1-TYE5-VR'), 'text_count'],
    [signed('QX1-TYE5-VR-Ava__Rose'), 'text_bad'],
    [signed('QX1-TYE5-VR-.F0.9F.98.80'), 'text_chars'],
    [signed('QX1-TYE5-VR-.'), 'text_missing'],
  ])('%s is rejected as %s', (code, why) => {
    expect(codec.decodeCode(code, [rich])).toMatchObject({ ok: false, code: why });
  });

  test('for a code from a newer version, the error asks for an update', () => {
    expect(codec.decodeCode('QX2-TYE5-0-NQ', [gifts])).toMatchObject({
      code: 'format',
      error: expect.stringContaining('newer version'),
    });
  });

  test('an error about a text names its text box', () => {
    const make = (text: string) => codec.encodeCode(gifts, { d: 0, texts: [text] });
    expect(make('Thirteen char')).toMatchObject({ code: 'text_long', field: 0 });
    expect(make('Ava 😀')).toMatchObject({ code: 'text_chars', field: 0, chars: ['😀'] });
    expect(codec.encodeCode(rich, { ...choice, colors: [4, 0] })).toMatchObject({ code: 'range' });
  });

  test('codes are found in an order text, without duplicates', () => {
    const code = 'QX1-TYE5-VR-Ava_Rose-V5';
    expect(codec.findCodes(`Thanks! ${code}, and again ${code}.`)).toEqual([code]);
    expect(codec.findCodes(`QX1-TYE5-0-NQ${'-_'.repeat(200_000)}x`)).toHaveLength(1);
    const many = Array.from({ length: 30 }, (_, i) => `QX1-TYE5-${i}-NQ`).join('\n');
    expect(codec.findCodes(many, 20)).toHaveLength(20);
  });

  test('a preview starts with a text color that can be read', () => {
    const start = (base: number, opts: number[]) =>
      codec.defaultChoice(
        codec.checkOffer({
          id: rich.id,
          palette: rich.palette,
          designs: [{ colors: [{ opts: [base] }, { role: 'text', opts }] }],
        }),
        0,
      ).colors[1];
    expect([start(0, [0, 1]), start(0, [0, 2]), start(1, [0, 3])]).toEqual([1, 0, 0]);
  });

  test('a choice is described in words', () => {
    expect(codec.describe(rich, choice).map((row) => `${row.label}: ${row.value}`)).toEqual([
      'Design: Sign',
      'Name: Ava Rose',
      'Font: Retro script',
      'Base color: Blue',
      'Size: Large',
      'Gift box: Yes',
    ]);
    expect(codec.colorsOf(rich, choice)).toEqual({ base: '#1d4ed8', text: '#ffffff' });
  });
});
