import type { Canvas } from '../paint/canvas.js';
import { lighter } from '../paint/palette.js';
import { chance } from '../paint/chance.js';

/**
 * Something that stands in a room. It covers `w` × `d` pixels of the floor. It is drawn from the left end of its
 * front edge: x goes to the right, and higher parts have a negative y.
 */
export interface Piece {
  w: number;
  d: number;
  /** The height in pixels, which determines the length of the shadow. */
  h: number;
  draw: (c: Canvas) => void;
  /** Whether the shadow is oval. */
  round?: boolean;
  /**
   * Whether people can walk through it, such as rugs, lamps above a table, or chairs that roll away when somebody
   * gets up.
   */
  passable?: boolean;
}

export interface Placed {
  piece: Piece;
  x: number;
  /** The front edge on the floor. Pieces with a larger y are closer to the viewer and hide those behind them. */
  y: number;
}

export const put = (piece: Piece, x: number, y: number): Placed => ({ piece, x, y });

/** A box seen from above at an angle: its lit top and, below that, its front. */
export function block(
  c: Canvas,
  x: number,
  y: number,
  w: number,
  d: number,
  h: number,
  color: number,
  top = lighter(color, 1),
): void {
  c.soft(x, y - d - h, w, d + h, color & ~7);
  c.rect(x + 1, y - d - h + 1, w - 2, d - 1, top);
  c.rect(x + 1, y - d - h + 1, w - 2, 1, lighter(top, 1));
  c.rect(x + 1, y - h, w - 2, 1, lighter(top, 1));
  c.rect(x + 1, y - h + 1, w - 2, h - 2, color);
  c.rect(x + 1, y - h + 1, w - 2, 1, lighter(color, -2));
  if (h > 8) {
    c.rect(x + w - 3, y - h + 2, 2, h - 3, lighter(color, -1));
    c.rect(x + 1, y - 3, w - 2, 2, lighter(color, -1));
  }
}

/** Draws the grain of wood. */
export function grain(c: Canvas, x: number, y: number, w: number, h: number, seed: number): void {
  for (let j = 1; j < h; j += 3)
    for (let i = 0; i < w; i += 11) {
      const r = chance(i, j, seed);
      const length = 3 + Math.floor(r * 7);
      for (let k = 0; k < length && i + k < w; k++) if (r < 0.6) c.tint(x + i + k, y + j, -1);
    }
}
