import { beforeAll, describe, expect, it } from 'vitest';
import { FONT_SIGNS } from '../../base/core/font_signs.js';
import { FONTS } from '../../base/core/fonts.js';
import { readFonts } from '../back/fonts.js';
import * as G from './geom.js';
import { arcText, clean, fitText, font, line, setFontBytes, width } from './text.js';

beforeAll(() => setFontBytes(readFonts()));

describe('words to cut', () => {
  it.each([
    ['“Hi” – it’s\u00A0me…', 'montserrat', '"Hi" - it\'s me...'],
    // Phones copy phone numbers with this special hyphen.
    ['555\u20110123', 'montserrat', '555-0123'],
    ['Zoë Ạ 🎂 b', 'luckiest-guy', 'ZOË Ạ B'],
    ['Đurđa Мария', 'permanent-marker', 'Đurđa Мария'],
    ['Straße', 'bebas', 'STRASSE'],
    ['a\u0000 \t b\n', 'montserrat', 'a b'],
    ['\u0007', 'montserrat', ''],
    ['日本', 'pacifico', ''],
    ['x'.repeat(70), 'lobster', 'x'.repeat(60)],
  ])('%j in %s become %j', (words, font, cut) => {
    expect(clean(words, font)).toBe(cut);
  });

  it.each(FONTS.map((font) => font.id))('fill their box in %s', (font) => {
    const box = G.bbox(fitText('Olivia', font, 10, 20, 100, 500));
    expect(box.w).toBeCloseTo(100, 1);
    expect(box.x).toBeCloseTo(10, 1);
    expect(box.cy).toBeCloseTo(270, 1);
    // Small text is centered, too.
    const small = G.bbox(fitText('Olivia', font, 0, 0, 12, 30));
    expect(small).toMatchObject({ cx: expect.closeTo(6, 2), cy: expect.closeTo(15, 2) });
  });

  it('take missing letters from another font, at the same height', () => {
    const [own, borrowed] = ['BE', 'ЖЕ'].map((words) => G.bbox(line(words, 'bebas', 50).shape));
    expect(borrowed.h / own.h).toBeCloseTo(1, 1);
  });

  it('take a letter and its accent from the same font', () => {
    const [plain, accented] = ['Ọ', 'Ọ̀'].map((words) => G.bbox(line(words, 'bebas', 50).shape));
    expect(accented.w).toBeCloseTo(plain.w, 1);
  });

  it('can have exactly the characters in FONT_SIGNS', () => {
    // Characters from U+FFF0 on only stand for missing ones.
    const isVisible = (code: number): boolean =>
      code < 0xfff0 && /[^\p{C}]/u.test(String.fromCodePoint(code));
    const available = new Set(FONTS.flatMap(({ id }) => font(id).characterSet).filter(isVisible));
    const listed = FONT_SIGNS.trim()
      .split(/\s+/)
      .flatMap((range) => {
        const [from, to = from] = range.split('-').map((code) => parseInt(code, 16));
        return Array.from({ length: to! - from! + 1 }, (_, i) => from! + i);
      });
    expect(new Set(listed.filter(isVisible))).toEqual(available);
  });

  it('are empty if there is no text or no room', () => {
    expect(fitText('', 'bebas', 0, 0, 10, 10)).toEqual([]);
    expect(fitText('a', 'bebas', 0, 0, 0, 10)).toEqual([]);
  });

  it('can have several lines', () => {
    const two = fitText('Wide words\nI', 'montserrat', 0, 0, 100, 100, { align: 'left' });
    const parts = G.pieces(two).map((piece) => G.bbox(piece));
    const lowest = parts.reduce((low, box) => (box.y > low.y ? box : low));
    expect(lowest.x).toBeCloseTo(0, 1);
    expect(G.bbox(two).w).toBeCloseTo(100, 1);
  });

  it('are merged where letters overlap', () => {
    expect(G.pieces(line('lll', 'pacifico', 50).shape)).toHaveLength(1);
  });

  it('are as wide as their letters and the space between them', () => {
    expect(width('', 'bebas', 10)).toBe(0);
    expect(width('A', 'bebas', 10, 1)).toBe(width('A', 'bebas', 10));
    expect(width('II', 'bebas', 10, 1)).toBeCloseTo(2 * width('I', 'bebas', 10) + 10);
    // Kerning moves these two letters closer together.
    expect(width('AV', 'montserrat', 10)).toBeLessThan(
      width('A', 'montserrat', 10) + width('V', 'montserrat', 10),
    );
  });

  it('stand upright at the top and at the bottom of a circle', () => {
    const top = G.bbox(arcText('MOM', 'montserrat', 0, 0, 50, 10));
    expect(top.cx).toBeCloseTo(0, 1);
    expect(top.y1).toBeGreaterThan(-50.1);
    expect(top.y).toBeLessThan(-56);
    const bottom = G.bbox(arcText('MOM', 'montserrat', 0, 0, 50, 10, { side: 'bottom' }));
    expect(bottom.cx).toBeCloseTo(0, 1);
    expect(bottom.y1).toBeCloseTo(50, 0);
    expect(bottom.y).toBeGreaterThan(40);
  });
});
