import type { Canvas } from './canvas.js';

const FONT: Record<string, string> = {
  A: '.##.#..######..##..#',
  E: '#####...###.#...####',
  L: '#...#...#...#...####',
  M: '#..######..##..##..#',
  O: '.##.#..##..##..#.##.',
  P: '###.#..####.#...#...',
  R: '###.#..####.#.#.#..#',
  '0': '.##.#..##..##..#.##.',
  '1': '..#..##...#...#..###',
  '2': '###....#.##.#...####',
  '3': '###....#.##....####.',
  '4': '#..##..#####...#...#',
  '5': '#####...###....####.',
  '6': '.##.#...###.#..#.##.',
  '7': '####...#..#..#...#..',
  '8': '.##.#..#.##.#..#.##.',
  '9': '.##.#..#.###...#.##.',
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
