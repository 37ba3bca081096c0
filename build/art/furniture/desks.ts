import type { Canvas } from '../paint/canvas.js';
import { PAL, lighter, type Material } from '../paint/palette.js';
import { shape } from '../paint/shape.js';
import { block, grain, type Piece } from './piece.js';
import type { Thing } from './on_desk.js';

/** A thing on a table top. `x` and `y` place its foot, from the top's back left corner. */
export type Laid = [thing: Thing, x: number, y: number];

export interface DeskStyle {
  w: number;
  d?: number;
  h?: number;
  wood?: Material;
  /** The panel between the legs. */
  panel?: Material;
  drawers?: 'left' | 'right' | 'both' | 'none';
  on?: Laid[];
}

/** An office desk, seen from the visitor's side. */
export function desk({
  w,
  d = 24,
  h = 20,
  wood = 'oak',
  panel = wood,
  drawers = 'left',
  on = [],
}: DeskStyle): Piece {
  return {
    w,
    d,
    h,
    draw: (c) => {
      block(c, 2, 0, w - 4, d, h, PAL[panel] + 3);
      if (drawers !== 'none') {
        if (drawers !== 'right') drawerStack(c, 3, h, PAL[wood] + 4);
        if (drawers !== 'left') drawerStack(c, w - 25, h, PAL[wood] + 4);
      }
      top(c, w, d, h, PAL[wood] + 5);
      lay(c, on, d, h);
    },
  };
}

function top(c: Canvas, w: number, d: number, h: number, color: number): void {
  c.soft(0, -d - h, w, d + 4, color & ~7);
  c.rect(1, 1 - d - h, w - 2, d - 1, color);
  grain(c, 1, 1 - d - h, w - 2, d - 1, w);
  c.rect(1, 1 - d - h, w - 2, 1, lighter(color, 1));
  c.rect(1, -h, w - 2, 1, lighter(color, 1));
  c.rect(1, 1 - h, w - 2, 2, lighter(color, -2));
}

function drawerStack(c: Canvas, x: number, h: number, color: number): void {
  const each = Math.floor((h - 5) / 2);
  for (let i = 0; i < 2; i++) {
    const y = 4 - h + i * each;
    c.rect(x, y, 22, each, color & ~7);
    c.rect(x + 1, y, 20, each - 1, color);
    c.rect(x + 1, y, 20, 1, lighter(color, 1));
    c.row(x + 9, y + 3, PAL.gold + 6, PAL.gold + 6, PAL.gold + 5, PAL.gold + 4);
  }
}

export function lay(c: Canvas, on: Laid[], d: number, h: number): void {
  for (const [thing, x, y] of on) {
    for (let i = 0; i < 8; i++) c.tint(x + i + 3, y - d - h, -1);
    thing(c.at(x, y - d - h));
  }
}

/** An office chair behind a person, so that only its edges are visible. */
export function officeChair(color: Material): Piece {
  return {
    w: 30,
    d: 8,
    h: 26,
    passable: true,
    draw: (c) => {
      const cloth = PAL[color] + 4;
      c.rect(13, -8, 4, 6, PAL.steel + 1);
      c.soft(5, -4, 20, 4, PAL.steel + 1);
      // Narrow at the top, because next to a face it would look like hair.
      shape(c, (s) => s.soft(6, -35, 18, 12, cloth, 3));
      shape(c, (s) => s.soft(2, -14, 26, 9, cloth - 1, 2));
      shape(c, (s) => s.soft(2, -25, 26, 13, cloth, 3));
      c.rect(6, -22, 18, 1, cloth + 1);
      c.rect(6, -17, 18, 1, cloth - 1);
      for (const x of [-1, 26]) shape(c, (s) => s.soft(x, -13, 5, 4, PAL.steel + 3), { round: 1 });
    },
  };
}
