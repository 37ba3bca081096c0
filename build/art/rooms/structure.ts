/*
 * Paints floors and builds walls. A floor is a rectangle filled pixel by pixel by the texture
 * function for its kind, which returns a palette index. Walls aren't painted at once: `wallAcross`
 * and `wallAlong` return placed pieces with a `draw` function, so the scene can sort them among
 * the furniture and draw them in their turn. Inside `draw`, the origin is the lower left corner of
 * the wall's front, and up is negative.
 */
import { chance } from '../paint/chance.js';
import type { Canvas } from '../paint/canvas.js';
import { PAL, lighter, type Material } from '../paint/palette.js';
import type { Piece, Placed } from '../furniture/piece.js';

export interface Floor {
  x0: number;
  y0: number;
  /**
   * Exclusive, like y1: the last column painted is x1 - 1.
   */
  x1: number;
  y1: number;
  kind: 'planks' | 'parquet' | 'tiles' | 'carpet' | 'paving' | 'slabs' | 'boards' | 'grass';
  color: Material;
  /**
   * Only the tiles use it, for every other tile; without it, all tiles have the main color.
   */
  second?: Material;
}

export function paintFloor(c: Canvas, f: Floor): void {
  const paint = FLOORS[f.kind];
  c.rect(f.x0, f.y0, f.x1 - f.x0, f.y1 - f.y0, (x, y) => paint(x, y, f));
}

type Texture = (x: number, y: number, f: Floor) => number;

/**
 * The textures get map coordinates, so the patterns of two adjoining floors of the same kind line
 * up. Only the boards measure from the floor's own corners. The textures count on `chance` to
 * return the same number for the same arguments; otherwise the pixels of one board or stone
 * wouldn't agree with each other.
 */
const FLOORS: Record<Floor['kind'], Texture> = {
  planks: (x, y, { color }) => {
    const row = Math.floor(y / 9);
    const length = 64;
    // Shifts each row of planks by its own random amount, so the joints don't line up from row to
    // row.
    const at = x + Math.floor(chance(row, 0, 1) * length);
    const board = Math.floor(at / length);
    const base = PAL[color] + 5;
    if (y % 9 === 0) return base - 1;
    if (at % length === 0) return base - 1;
    // Some boards have more dark strokes than others. That looks better than boards of different colors.
    const dark = chance(row, board, 2) < 0.3;
    // One number for 13 pixels in a row gives strokes of that length, and y * 5 moves their start
    // from line to line.
    const stroke = chance(Math.floor((at + y * 5) / 13), y, 3);
    return stroke < (dark && y % 2 === 0 ? 0.42 : 0.04) ? base - 1 : base;
  },
  parquet: (x, y, { color }) => {
    const cell = 16;
    const turned = (Math.floor(x / cell) + Math.floor(y / cell)) % 2 === 0;
    // u runs across the staves, which are 4 wide, and v runs along them. Swapping the two in every
    // other cell turns the staves by a quarter.
    const u = turned ? x % cell : y % cell;
    const v = turned ? y % cell : x % cell;
    const base = PAL[color] + 5;
    if (v === 0 || u % 4 === 0) return base - 1;
    // Each cell has four staves, so cell * 4 plus 0 to 3 gives each stave its own number. About
    // one in six gets a dashed line along its middle.
    const stave = chance(Math.floor(x / cell) * 4 + (u >> 2), Math.floor(y / cell), 6);
    return stave < 0.16 && v % 5 > 1 && u % 4 === 2 ? base - 1 : base;
  },
  tiles: (x, y, { color, second = color }) => {
    const cell = 24;
    const odd = (Math.floor(x / cell) + Math.floor(y / cell)) % 2 === 0;
    const base = PAL[odd ? color : second] + 5;
    if (x % cell === 0 || y % cell === 0) return PAL[color] + 4;
    if ((x % cell === 2 && y % cell < 7) || (y % cell === 2 && x % cell < 10)) return base + 1;
    return chance(x, y, 9) < 0.008 ? base - 1 : base;
  },
  carpet: (x, y, { color }) => {
    const base = PAL[color] + 5;
    return (x + y * 2) % 4 === 0 && chance(x >> 1, y >> 1, 12) < 0.55 ? base - 1 : base;
  },
  paving: (x, y, { color }) => {
    const row = Math.floor(y / 12);
    // Moves every other row by 10, half the width of a stone.
    const at = x + (row % 2) * 10;
    const base = PAL[color] + 5;
    if (y % 12 === 0 || at % 20 === 0) return base - 2;
    if (y % 12 === 1 || at % 20 === 1) return base + 1;
    return chance(Math.floor(at / 20), row, 3) < 0.3 ? base - (chance(x, y) < 0.5 ? 1 : 0) : base;
  },
  slabs: (x, y, { color }) => {
    const base = PAL[color] + 5;
    if (x % 48 === 0 || y % 40 === 0) return base - 1;
    if (x % 48 === 1 || y % 40 === 1) return base + 1;
    return chance(x, y, 14) < 0.02 ? base - 1 : base;
  },
  boards: (x, y, { x0, y0, x1, y1, color }) => {
    const edge = x === x0 || y === y0 || x === x1 - 1 || y === y1 - 1;
    // The light line lies one pixel in from the edge and follows the longer side of the floor.
    return PAL[color] + (edge ? 2 : (x1 - x0 > y1 - y0 ? y - y0 : x - x0) === 1 ? 6 : 4);
  },
  grass: (x, y, { color }) => {
    const base = PAL[color] + 4;
    // The waves make large soft patches. Where they are high, only every other pixel is lighter,
    // which blurs the patch's edge.
    const patch = Math.sin(x * 0.05 + Math.sin(y * 0.07) * 2) + Math.sin(y * 0.06 + x * 0.02);
    // Two rows share a number, so a blade of grass is two pixels high.
    const blade = chance(x, y >> 1, 5);
    if (blade < 0.05) return base + 1;
    if (blade > 0.95) return base - 1;
    return patch > 0.9 && (x + y) % 2 === 0 ? base + 1 : base;
  },
};

export interface Wall {
  /** The wall's front runs from x0 to x1 and stands on y. `gaps` are its openings. */
  x0: number;
  x1: number;
  y: number;
  /**
   * The height of the front, without the top surface, which adds THICK pixels above it on the map.
   */
  h: number;
  color: Material;
  /** The material of the lower part. */
  panel?: Material;
  glass?: boolean;
  gaps?: [x0: number, x1: number][];
  /** The end that is visible because it borders on an opening. */
  ends?: 'left' | 'right';
}

const THICK = 8;

/** Returns the sections of a wall from left to right, between its doors. */
export function wallAcross(w: Wall): Placed[] {
  // Lists the start and end of each section in turn. A wall from 0 to 200 with gaps [40, 60] and
  // [100, 120] gives 0, 40, 60, 100, 120, 200, and so the sections 0–40, 60–100 and 120–200. The
  // gaps must be in order from left to right and must not overlap, or a width becomes negative.
  const ends = [w.x0, ...(w.gaps ?? []).flat(), w.x1];
  const pieces: Placed[] = [];
  for (let i = 0; i < ends.length; i += 2) {
    const from = ends[i]!;
    const width = ends[i + 1]! - from;
    pieces.push({
      piece: across(w, width, i > 0 || w.ends === 'left', i + 2 < ends.length || w.ends === 'right'),
      x: from,
      y: w.y,
    });
  }
  return pieces;
}

function across(wall: Wall, w: number, postLeft: boolean, postRight: boolean): Piece {
  const { h, color, panel = 'oak', glass } = wall;
  return {
    w,
    d: THICK,
    h,
    draw: (c) => {
      const face = PAL[color] + 5;
      if (glass) paintGlass(c, w, h);
      else {
        c.rect(0, -h, w, h, face);
        for (let x = 6; x < w; x += 12) c.rect(x, 2 - h, 1, h - 16, lighter(face, (x / 12) % 2 ? 0 : -1));
        c.rect(0, -h, w, 3, lighter(face, -2));
        c.rect(0, 3 - h, w, 2, lighter(face, -1));
      }
      // A third of the height, but at most 13, which is reached at h = 39. A low wall with h 30
      // gets 10.
      const skirt = Math.min(13, Math.floor(h / 3));
      const wood = PAL[panel] + 4;
      c.rect(0, -skirt, w, skirt, wood);
      c.rect(0, -skirt - 1, w, 1, lighter(wood, 2));
      c.rect(0, -skirt, w, 1, lighter(wood, -2));
      // Draws only panels that fit completely. A section with w 60 gets three, at 5, 23 and 41;
      // narrow sections get none.
      for (let x = 5; x + 14 < w - 3; x += 18) {
        c.frame(x, 3 - skirt, 14, skirt - 6, lighter(wood, -1));
        c.rect(x, skirt > 9 ? -4 : -3, 14, 1, lighter(wood, 1));
      }
      c.rect(0, -2, w, 2, lighter(wood, -3));
      cap(c, 0, -h - THICK, w, THICK);
      // Posts come last, because they cover the ends of both the front and the top.
      for (const [on, x] of [
        [postLeft, 0],
        [postRight, w - 4],
      ] as const)
        if (on) {
          c.rect(x, -h - THICK, 4, h + THICK, PAL.walnut + 1);
          c.rect(x + 1, 1 - h - THICK, 2, h + THICK - 2, PAL.walnut + 4);
          c.rect(x + 1, 1 - h - THICK, 2, THICK - 1, PAL.walnut + 5);
        }
    },
  };
}

function paintGlass(c: Canvas, w: number, h: number): void {
  // Tints what is already on the canvas instead of painting over it, so things behind the glass
  // stay visible. That works only if they are drawn before the wall, which the sorting by y
  // ensures.
  for (let y = -h; y < -8; y++)
    for (let x = 0; x < w; x++) {
      // y is negative here, and % would then give negative results in JavaScript; adding 400 keeps
      // the sum positive for walls up to that height.
      const streak = (x + y + 400) % 46;
      c.tint(x, y, streak < 5 || streak === 8 ? 2 : (x + y) % 2 ? 1 : 0);
    }
  for (let x = 0; x < w; x += 34) c.rect(x, -h, 2, h, PAL.navy + 2);
  // The bars above come every 34 pixels and rarely end exactly at the right edge, so that edge
  // gets its own.
  c.rect(w - 2, -h, 2, h, PAL.navy + 2);
  c.rect(0, -h, w, 1, PAL.navy + 1);
}

function cap(c: Canvas, x: number, y: number, w: number, d: number): void {
  c.rect(x, y, w, d, PAL.paper + 6);
  c.rect(x, y, w, 1, PAL.walnut + 1);
  c.rect(x, y + 1, w, 1, PAL.paper + 7);
  c.rect(x, y + d - 1, w, 1, PAL.walnut + 1);
}

/** Returns a wall that runs away from the viewer, who sees its top and its narrow front end. */
export function wallAlong(x: number, y0: number, y1: number, h: number): Placed {
  // The piece stands at y1, its front end, and reaches back by d. It is therefore drawn after
  // everything beside it that stands farther back.
  return {
    x,
    y: y1,
    piece: {
      w: THICK,
      d: y1 - y0,
      h,
      draw: (c) => {
        const length = y1 - y0;
        c.rect(0, -length - h, THICK, length, PAL.paper + 6);
        c.rect(1, -length - h, 1, length, PAL.paper + 7);
        c.rect(0, -length - h, 1, length, PAL.walnut + 1);
        c.rect(THICK - 1, -length - h, 1, length, PAL.walnut + 1);
        c.rect(0, -h, THICK, h, PAL.plaster + 2);
        c.rect(1, -h, THICK - 2, h - 2, PAL.plaster + 4);
        c.rect(0, -h, THICK, 1, PAL.walnut + 1);
      },
    },
  };
}
