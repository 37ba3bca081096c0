import type { Piece, Placed } from '../furniture/piece.js';
import { put } from '../furniture/piece.js';
import { speckle } from '../furniture/plants.js';
import { chance } from '../paint/chance.js';
import { PAL, type Material } from '../paint/palette.js';
import { shape } from '../paint/shape.js';

function tree(size: number, seed: number): Piece {
  return {
    w: 14,
    d: 8,
    h: 40,
    draw: (c) => {
      shape(c, (s) => s.rect(3, -20, 8, 20, PAL.walnut + 3));
      shape(
        c,
        (s) => {
          s.ellipse(7, -28 - size * 0.4, size, size * 0.85, PAL.leaf + 4);
          s.ellipse(7 - size * 0.5, -24, size * 0.7, size * 0.6, PAL.leaf + 4);
          s.ellipse(7 + size * 0.5, -24, size * 0.7, size * 0.6, PAL.leaf + 4);
        },
        { round: 4 },
      );
      speckle(c, 7, -27 - size * 0.3, size * 0.9, size * 0.8, 'leaf', seed);
    },
  };
}

function bush(w: number, flowers?: Material): Piece {
  return {
    w,
    d: 10,
    h: 12,
    draw: (c) => {
      shape(
        c,
        (s) => {
          for (let x = 6; x < w - 3; x += 8) s.ellipse(x, -8 - chance(x, w) * 3, 8, 8, PAL.grass + 3);
        },
        { round: 3 },
      );
      speckle(c, w / 2, -9, w / 2 - 3, 6, 'grass', w);
      if (flowers)
        for (let x = 3; x < w - 3; x += 7)
          c.row(x, -6 - Math.floor(chance(x, 1, w) * 9), PAL[flowers] + 5, PAL[flowers] + 6);
    },
  };
}

const FLOWERS: (Material | undefined)[] = ['pink', undefined, 'gold', undefined, 'paper', 'red', undefined];

/** Trees and hedges around the house. */
export const GARDEN: Placed[] = [
  ...Array.from({ length: 26 }, (_, i) =>
    i % 3 === 1
      ? put(tree(17 + Math.floor(chance(i, 1) * 6), i), i * 60 + 10, 46)
      : put(bush(44, FLOWERS[i % 7]), i * 60 + Math.floor(chance(i, 2) * 10), 44),
  ),
  ...[130, 210, 290, 370, 560, 650, 740, 830, 920].map((y, i) => put(bush(36, FLOWERS[i % 7]), 2, y)),
  ...[100, 190, 280, 370, 460, 550, 640, 730, 820, 910].map((y, i) =>
    put(bush(30, FLOWERS[(i + 3) % 7]), 1504, y),
  ),
  ...Array.from({ length: 24 }, (_, i) => put(bush(48, FLOWERS[(i + 2) % 7]), i * 64 + 6, 1020)),
];
