/*
 * Makes seats and tables as `Piece` values whose `draw` paints from the far parts to the near
 * ones. The same parts therefore come in a different order depending on the side that is seen: a
 * back is painted before the seat from the front, but after it from behind. Sizes and colors are
 * fixed when a piece is made. Both tables finish by calling `lay`, which puts the `on` items over
 * the finished top.
 */
import { PAL, lighter, type Material } from '../paint/palette.js';
import { shape } from '../paint/shape.js';
import { block, grain, type Piece } from './piece.js';
import { lay, type Laid } from './desks.js';

/** A sofa from the front. */
export function sofa(w: number, color: Material, cushion: Material = 'gold'): Piece {
  const cloth = PAL[color] + 4;
  return {
    w,
    d: 22,
    h: 24,
    draw: (c) => {
      shape(c, (s) => s.soft(3, -42, w - 6, 26, cloth, 3), { round: 3 });
      // The 18 pixels are for the arms, and a seat is about 36 wide, with at least one seat. With
      // w = 80 the remaining 62 pixels give two seats of 31, starting at 9 and 40.
      const seats = Math.max(1, Math.round((w - 18) / 36));
      const each = (w - 18) / seats;
      for (let i = 0; i < seats; i++) {
        const x = Math.round(9 + i * each);
        shape(c, (s) => s.soft(x, -38, Math.round(each), 17, lighter(cloth, 0), 2));
        shape(c, (s) => s.soft(x, -23, Math.round(each), 11, lighter(cloth, 1), 2));
      }
      c.rect(4, -12, w - 8, 9, cloth & ~7);
      c.rect(5, -12, w - 10, 8, lighter(cloth, -1));
      c.rect(5, -5, w - 10, 1, lighter(cloth, -2));
      // The arms come after the cushions and cover their outer ends by a pixel.
      for (const x of [0, w - 10]) shape(c, (s) => s.soft(x, -28, 10, 25, cloth, 2));
      for (const x of [3, w - 6]) c.rect(x, -3, 3, 3, PAL.walnut + 1);
      shape(c, (s) => s.soft(12, -35, 13, 12, PAL[cushion] + 5, 2));
      c.line(15, -31, 21, -27, PAL[cushion] + 3);
    },
  };
}

/** A sofa or armchair from the side. Whoever sits in it faces in the direction `faces`. */
export function sideSofa(length: number, color: Material, faces: 'left' | 'right'): Piece {
  const cloth = PAL[color] + 4;
  return {
    w: 32,
    d: length,
    h: 20,
    draw: (c) => {
      const right = faces === 'right';
      // Mirrors a span within the 32 pixel width when the sofa faces left. The backrest at 0 with
      // width 12 then starts at 20. Positions must go through this helper, or the part stays on
      // the wrong side.
      const x = (at: number, w: number): number => (right ? at : 32 - at - w);
      shape(c, (s) => s.soft(x(0, 12), -length - 18, 12, length + 14, lighter(cloth, 1), 2));
      shape(c, (s) => s.soft(x(0, 12), -16, 12, 14, lighter(cloth, -1), 1));
      const seats = Math.max(1, Math.round(length / 30));
      // Rounding down can leave a few pixels over. A length of 61 gives two seats of 27 that end
      // at -13, and the near arm, painted later from -18, hides the rest.
      const each = Math.floor((length - 6) / seats);
      for (let i = 0; i < seats; i++)
        shape(c, (s) => s.soft(x(11, 19), -length - 6 + i * each, 19, each, lighter(cloth, 1), 2));
      shape(c, (s) => s.soft(x(3, 28), -length - 14, 28, 9, cloth, 2));
      shape(c, (s) => s.soft(x(3, 29), -18, 29, 8, lighter(cloth, 1), 2));
      shape(c, (s) => s.soft(x(3, 29), -12, 29, 10, cloth, 1));
    },
  };
}

/** An armchair from behind. */
export function backChair(color: Material, w = 30): Piece {
  const cloth = PAL[color] + 4;
  return {
    w,
    d: 16,
    h: 22,
    draw: (c) => {
      shape(c, (s) => s.soft(3, -30, w - 6, 12, lighter(cloth, 1), 2));
      for (const x of [0, w - 7]) shape(c, (s) => s.soft(x, -32, 7, 28, cloth, 2));
      // The viewer is behind the chair, so the back comes after the arms and the seat's far edge
      // and covers most of them.
      shape(c, (s) => s.soft(2, -28, w - 4, 26, cloth, 3), { round: 3 });
      c.rect(6, -25, w - 12, 1, lighter(cloth, 1));
      for (const x of [4, w - 7]) c.rect(x, -2, 3, 2, PAL.walnut + 1);
    },
  };
}

/** A dining chair. `from` is the side that the viewer sees. */
export function chair(color: Material, from: 'front' | 'back' | 'left' | 'right' = 'front'): Piece {
  const wood = PAL[color] + 4;
  return {
    w: 20,
    d: 12,
    h: 16,
    passable: true,
    draw: (c) => {
      for (const x of [2, 15]) c.rect(x, -9, 3, 9, wood - 3);
      // From behind, the seat comes first and the backrest covers it. Returning here keeps the
      // seat below from being painted over the backrest.
      if (from === 'back') {
        shape(c, (s) => s.soft(1, -22, 18, 10, wood + 1, 2));
        shape(c, (s) => s.soft(1, -28, 18, 17, wood, 2));
        c.rect(4, -24, 12, 1, wood - 2);
        c.rect(4, -20, 12, 1, wood - 2);
        return;
      }
      if (from === 'front') {
        shape(c, (s) => s.soft(1, -32, 18, 16, wood, 2));
        c.rect(5, -28, 10, 1, wood - 2);
      }
      shape(c, (s) => s.soft(1, -20, 18, 13, wood + 1, 2));
      if (from === 'left' || from === 'right') {
        // With 'right' the backrest stands at the left edge, with 'left' at the right edge. It
        // comes after the seat because it overlaps the seat's end.
        const x = from === 'right' ? 0 : 15;
        shape(c, (s) => s.soft(x, -34, 5, 26, wood, 1));
      }
    },
  };
}

export function stool(color: Material): Piece {
  return {
    w: 28,
    d: 10,
    h: 20,
    passable: true,
    round: true,
    draw: (c) => {
      // Neighboring lines in different tones make up one leg, and the legs spread towards the
      // floor. Their tops at -18 disappear under the seat, which is painted last.
      for (const [x, to, tone] of [
        [6, 2, 2],
        [7, 3, 4],
        [20, 24, 4],
        [21, 25, 1],
      ] as const)
        c.line(x, -18, to, -1, PAL.steel + tone);
      c.rect(4, -8, 20, 2, PAL.steel + 4);
      c.rect(4, -6, 20, 1, PAL.steel + 1);
      shape(c, (s) => s.soft(0, -26, 28, 9, PAL[color] + 4, 2));
      c.rect(3, -25, 22, 1, PAL[color] + 6);
    },
  };
}

/**
 * `w` and `d` are the size of the top as well as the footprint, and `h` is how far the top is
 * above the floor. `table` fills in 17, oak and an empty list for what is left out.
 */
export interface TableStyle {
  w: number;
  d: number;
  h?: number;
  wood?: Material;
  on?: Laid[];
}

export function table({ w, d, h = 17, wood = 'oak', on = [] }: TableStyle): Piece {
  const color = PAL[wood] + 5;
  return {
    w,
    d,
    h,
    draw: (c) => {
      for (const x of [3, w - 7]) {
        c.rect(x, -h, 4, h, PAL[wood] + 1);
        c.rect(x + 1, -h, 2, h - 1, PAL[wood] + 3);
      }
      // The dark shape is 6 rows deeper than `d` so that it shows below the surface as the front
      // edge. With d = 20 and h = 17 it covers -37 to -12, and the surface covers -36 to -17.
      c.soft(0, -d - h, w, d + 6, color & ~7, 2);
      c.soft(1, 1 - d - h, w - 2, d, color, 2);
      grain(c, 2, 1 - d - h, w - 4, d - 1, w + d);
      c.rect(3, 1 - d - h, w - 6, 1, lighter(color, 1));
      c.rect(2, 1 - h, w - 4, 3, lighter(color, -2));
      c.rect(2, -h, w - 4, 1, lighter(color, 1));
      lay(c, on, d, h);
    },
  };
}

export function roundTable(r: number, wood: Material = 'oak', on: Laid[] = [], h = 17): Piece {
  const color = PAL[wood] + 5;
  // The top is a circle seen at an angle, so its depth is squeezed: r = 20 gives a half depth of
  // 12 and a footprint of 40 by 24.
  const deep = Math.round(r * 0.62);
  return {
    w: 2 * r,
    d: 2 * deep,
    h,
    round: true,
    draw: (c) => {
      const y = -deep - h;
      c.soft(r - 10, -deep - 3, 20, 6, PAL[wood] + 1, 2);
      c.rect(r - 3, y, 6, h, PAL[wood] + 2);
      // The first two ellipses lie lower and remain visible as the thickness of the top once the
      // next ones cover them. The center is r - 0.5 because the pixels run from 0 to 2r - 1.
      c.ellipse(r - 0.5, y + 4, r, deep, color & ~7);
      c.ellipse(r - 0.5, y + 3, r - 1, deep - 0.5, lighter(color, -2));
      c.ellipse(r - 0.5, y, r, deep, color & ~7);
      c.ellipse(r - 0.5, y, r - 1, deep - 1, lighter(color, 1));
      c.ellipse(r, y + 0.7, r - 2, deep - 1.6, color);
      lay(c, on, 2 * deep, h);
    },
  };
}

export function pouf(color: Material): Piece {
  return {
    w: 22,
    d: 14,
    h: 10,
    draw: (c) => {
      // The body is 24 pixels tall in the picture, the depth of 14 plus the height of 10, since
      // both the top and the front are visible.
      shape(c, (s) => s.soft(0, -24, 22, 24, PAL[color] + 4, 3));
      c.soft(2, -22, 18, 11, PAL[color] + 5, 2);
      c.set(10, -17, PAL[color] + 2);
    },
  };
}

export function bench(w: number, wood: Material, pad: Material): Piece {
  return {
    w,
    d: 14,
    h: 12,
    draw: (c) => {
      // The wooden box is 10 high, and the pad starts 3 pixels above its back edge, so it hides
      // most of the box's top but leaves the front visible.
      block(c, 0, 0, w, 14, 10, PAL[wood] + 3);
      shape(c, (s) => s.soft(0, -27, w, 15, PAL[pad] + 5, 2));
    },
  };
}
