import type { Canvas } from './canvas.js';

/** Strokes of two pixels, and twice as large on the wall: the name has to be read in a small window too. */
const LETTERS: Record<string, string> = {
  A: '.####. ###### ##..## ##..## ###### ###### ##..## ##..##',
  E: '###### ###### ##.... #####. #####. ##.... ###### ######',
  L: '##.... ##.... ##.... ##.... ##.... ##.... ###### ######',
  M: '##....## ###..### ######## ######## ##.##.## ##....## ##....## ##....##',
  O: '.####. ###### ##..## ##..## ##..## ##..## ###### .####.',
  P: '#####. ###### ##..## ##..## ###### #####. ##.... ##....',
  R: '#####. ###### ##..## ##..## ###### #####. ##.##. ##..##',
};

/** Writes capitals sixteen pixels high. */
export function write(c: Canvas, text: string, x: number, y: number, color: number, shadow: number): void {
  for (const letter of text) {
    const rows = LETTERS[letter]!.split(' ');
    for (const [offset, paint] of [
      [1, shadow],
      [0, color],
    ] as const)
      rows.forEach((row, j) =>
        [...row].forEach(
          (dot, i) => dot === '#' && c.rect(x + 2 * i + offset, y + 2 * j + offset, 2, 2, paint),
        ),
      );
    x += 2 * rows[0]!.length + 4;
  }
}

/** Seven pixels wide and ten high, with strokes of two: a door's number has to be read in a small window too. */
const DIGITS = [
  '.#####. ####### ##...## ##...## ##...## ##...## ##...## ##...## ####### .#####.',
  '...##.. ..###.. .####.. .####.. ...##.. ...##.. ...##.. ...##.. .###### .######',
  '######. ####### .....## .....## ..##### .#####. ####... ####... ####### #######',
  '######. ####### .....## .....## ..####. ..##### .....## .....## ####### ######.',
  '##...## ##...## ##...## ##...## ####### ####### .....## .....## .....## .....##',
  '####### ####### ##..... ##..... ######. ####### .....## .....## ####### ######.',
  '.###### ####### ##..... ##..... ######. ####### ##...## ##...## ####### .#####.',
  '####### ####### .....## .....## ....### ..####. ..###.. ..###.. ..###.. ..###..',
  '.#####. ####### ##...## ##...## .#####. ####### ##...## ##...## ####### .#####.',
  '.#####. ####### ##...## ##...## ####### .###### .....## .....## ####### ######.',
];

/** Writes a number, eight pixels for each digit. */
export function writeNumber(c: Canvas, digits: string, x: number, y: number, color: number): void {
  [...digits].forEach((digit, i) => c.art(x + i * 8, y, DIGITS[Number(digit)]!.split(' '), { '#': color }));
}
