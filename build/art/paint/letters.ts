import type { Canvas } from './canvas.js';

/** The strokes are two pixels wide and drawn at double size, so that the name stays readable in a small window. */
const LETTERS: Record<string, string> = {
  A: '.####. ###### ##..## ##..## ###### ###### ##..## ##..##',
  E: '###### ###### ##.... #####. #####. ##.... ###### ######',
  L: '##.... ##.... ##.... ##.... ##.... ##.... ###### ######',
  M: '##....## ###..### ######## ######## ##.##.## ##....## ##....## ##....##',
  O: '.####. ###### ##..## ##..## ##..## ##..## ###### .####.',
  P: '#####. ###### ##..## ##..## ###### #####. ##.... ##....',
  R: '#####. ###### ##..## ##..## ###### #####. ##.##. ##..##',
};

/** Writes capital letters, 16 pixels high. */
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

/** Digits of 7 × 10 pixels. The strokes are two pixels wide, so that door numbers stay readable in a small window. */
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

/** Writes a number. Each digit is 8 pixels wide, including its gap. */
export function writeNumber(c: Canvas, digits: string, x: number, y: number, color: number): void {
  [...digits].forEach((digit, i) => c.art(x + i * 8, y, DIGITS[Number(digit)]!.split(' '), { '#': color }));
}
