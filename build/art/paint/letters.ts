import type { Canvas } from './canvas.js';

const FONT: Record<string, string> = {
  A: '.##.#..######..##..#',
  E: '#####...###.#...####',
  L: '#...#...#...#...####',
  M: '#..######..##..##..#',
  O: '.##.#..##..##..#.##.',
  P: '###.#..####.#...#...',
  R: '###.#..####.#.#.#..#',
};

/** Writes in letters four pixels wide and five high. */
export function write(
  c: Canvas,
  text: string,
  x: number,
  y: number,
  color: number,
  shadow = 0,
  size = 1,
): void {
  [...text].forEach((letter, i) => {
    const rows = FONT[letter];
    if (!rows) return;
    for (let j = 0; j < 20; j++) {
      if (rows[j] !== '#') continue;
      const px = x + (i * 6 + (j % 4)) * size;
      const py = y + Math.floor(j / 4) * size;
      if (shadow) c.rect(px + 1, py + 1, size, size, shadow);
      c.rect(px, py, size, size, color);
    }
  });
}

/** Six pixels wide and eight high, with strokes of two: a door's number has to be read in a small window too. */
const DIGITS = [
  '.####. ###### ##..## ##..## ##..## ##..## ###### .####.',
  '..##.. .###.. ####.. ..##.. ..##.. ..##.. ###### ######',
  '#####. ###### ....## ..#### .####. ###... ###### ######',
  '#####. ###### ....## ..###. ..#### ....## ###### #####.',
  '##..## ##..## ##..## ###### ###### ....## ....## ....##',
  '###### ###### ##.... #####. ###### ....## ###### #####.',
  '.##### ###### ##.... #####. ###### ##..## ###### .####.',
  '###### ###### ....## ...### ..###. ..##.. ..##.. ..##..',
  '.####. ###### ##..## .####. ###### ##..## ###### .####.',
  '.####. ###### ##..## ###### .##### ....## ###### #####.',
];

/** Writes a number, seven pixels for each digit. */
export function writeNumber(c: Canvas, digits: string, x: number, y: number, color: number): void {
  [...digits].forEach((digit, i) => c.art(x + i * 7, y, DIGITS[Number(digit)]!.split(' '), { '#': color }));
}
