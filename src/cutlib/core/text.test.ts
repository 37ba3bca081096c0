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
    // A phone number as phones copy it.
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
    // So small that its lines grow.
    const small = G.bbox(fitText('Olivia', font, 0, 0, 12, 30));
    expect([small.cx, small.cy]).toEqual([expect.closeTo(6, 2), expect.closeTo(15, 2)]);
  });

  it('borrow what their font lacks from another, as tall as the rest', () => {
    const [own, borrowed] = ['BE', 'ЖЕ'].map((words) => G.bbox(line(words, 'bebas', 50).shape));
    expect(borrowed.h / own.h).toBeCloseTo(1, 1);
  });

  it('borrow a letter together with its accent', () => {
    const [plain, accented] = ['Ọ', 'Ọ̀'].map((words) => G.bbox(line(words, 'bebas', 50).shape));
    expect(accented.w).toBeCloseTo(plain.w, 1);
  });

  it('have exactly the signs that every page is told of', () => {
    // The last few stand for what is missing.
    const seen = (code: number): boolean => code < 0xfff0 && /[^\p{C}]/u.test(String.fromCodePoint(code));
    const drawn = new Set(FONTS.flatMap(({ id }) => font(id).characterSet).filter(seen));
    const told = FONT_SIGNS.trim()
      .split(/\s+/)
      .flatMap((range) => {
        const [from, to = from] = range.split('-').map((code) => parseInt(code, 16));
        return Array.from({ length: to! - from! + 1 }, (_, i) => from! + i);
      });
    expect(new Set(told.filter(seen))).toEqual(drawn);
  });

  it('stand still where there is nothing to set or no room', () => {
    expect(fitText('', 'bebas', 0, 0, 10, 10)).toEqual([]);
    expect(fitText('a', 'bebas', 0, 0, 0, 10)).toEqual([]);
  });

  it('stand under each other', () => {
    const two = fitText('Wide words\nI', 'montserrat', 0, 0, 100, 100, { align: 'left' });
    const parts = G.pieces(two).map((piece) => G.bbox(piece));
    const lowest = parts.reduce((low, box) => (box.y > low.y ? box : low));
    expect(lowest.x).toBeCloseTo(0, 1);
    expect(G.bbox(two).w).toBeCloseTo(100, 1);
  });

  it('are welded where letters run into each other', () => {
    expect(G.pieces(line('lll', 'pacifico', 50).shape)).toHaveLength(1);
  });

  it('are as wide as their letters with the room between them', () => {
    expect(width('', 'bebas', 10)).toBe(0);
    expect(width('A', 'bebas', 10, 1)).toBe(width('A', 'bebas', 10));
    expect(width('II', 'bebas', 10, 1)).toBeCloseTo(2 * width('I', 'bebas', 10) + 10);
    // Kerning draws these two together.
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
