import { deflateSync } from 'node:zlib';
import { beforeAll, describe, expect, it } from 'vitest';
import { readFonts } from '../back/fonts.js';
import { check } from './cut2d/check.js';
import { isLight, sizeText, viewSvg } from './job.js';
import type { Sheet } from './sheet.js';
import { setFontBytes } from './text.js';
import { answer, type CutRequest } from './work.js';

beforeAll(() => setFontBytes(readFonts()));

const ask = (op: string, ...args: unknown[]) =>
  answer({ seq: 7, op: op as CutRequest['op'], args }, (bytes) => deflateSync(bytes));

const sheet = (...colors: string[]): Sheet => ({
  W: 12.345,
  H: 10,
  layers: colors.map((color, i) => ({
    id: `${i}`,
    name: '',
    color,
    rings: [
      {
        hole: false,
        pts: [
          [-0.001, 0],
          [7, 0],
          [7, 12.5],
        ],
      },
    ],
  })),
});

describe('the jobs of the cut-file worker', () => {
  it('write sizes in millimeters and inches', () => {
    expect(sizeText(120, 48)).toBe('120 × 48 mm (4.72 × 1.89 in)');
    expect(sizeText(100, 50.8)).toBe('100 × 50.8 mm (3.94 × 2 in)');
  });

  it('draw a preview without a fixed size', () => {
    expect(viewSvg(sheet('#ff0000'), 1)).toBe(
      '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 12.3 10">' +
        '<path fill="#ff0000" fill-rule="evenodd" d="M0 0L7 0L7 12.5Z"/></svg>',
    );
  });

  it.each([
    [['#ffffff'], true],
    [['#cfe8f7'], true],
    [['#f5c518'], false],
    [['#ffffff', '#1f1f1f'], false],
    [[], false],
  ])('know whether %j needs a dark background: %s', (colors, light) => {
    expect(isLight(sheet(...colors))).toBe(light);
  });

  it('make all the files of a design', () => {
    const made = ask('files', 'bday-cake-name', { name: 'Zoë', candles: 2 }, 100);
    expect(made).toMatchObject({
      seq: 7,
      ok: true,
      r: { base: 'zoe-2-birthday-cake-with-a-name', dpi: 300 },
    });
    const { svg, dxf, png, how } = (made as { r: Record<string, string> }).r;
    expect(check(svg).ok).toBe(true);
    expect(dxf.endsWith('0\r\nEOF\r\n')).toBe(true);
    expect(png.slice(1, 4)).toEqual(Uint8Array.of(80, 78, 71));
    const lines = how.split('\r\n');
    expect(lines[0]).toBe('Birthday cake with a name: made with Pelmora (Cut-file library)');
    expect(lines[1]).toMatch(/^Size: 100 × [\d.]+ mm \(3.94 × [\d.]+ in\)\. 5 layers, one per color: Cake/);
    expect(lines).toHaveLength(10);
  });

  it('make files with engravings that are too fine for a blade', () => {
    expect(ask('files', 'pet-round-tag', { name: 'Jürgen', phone: '555-0186 8689' }, 20)).toMatchObject({
      ok: true,
    });
  });

  it('return a preview with the number of pieces in each layer', () => {
    expect(ask('preview', 'bday-letter-banner', { words: 'a b c' })).toMatchObject({
      ok: true,
      r: { ok: true, dark: false, pieces: [3, 3], values: { words: 'a b c', font: 'luckiest-guy' } },
    });
  });

  it('mark which error messages are meant for the owner', () => {
    expect(ask('preview', 'nothing')).toEqual({
      seq: 7,
      ok: false,
      plain: true,
      message: "That template isn't in the library.",
    });
    expect(ask('dance')).toMatchObject({ ok: false, plain: false, message: 'unknown job' });
    expect(ask('thumbs', ['nothing', 'bday-crown-name'])).toMatchObject({
      ok: true,
      r: [
        { id: 'nothing', error: expect.any(String) },
        { id: 'bday-crown-name', dark: false },
      ],
    });
  });
});
