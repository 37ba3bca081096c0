/*
 * Draws tags, banners, gifts, cake and other party motifs, and spaces points along a heart. Most
 * shapes are built around the origin and moved at the end. Colored parts either lie on top of each
 * other, like the stripes on the hat, or are separated by a small gap that is cut from the lower
 * part. Sizes are in mm, so a minimum such as the one for the balloon's string holds at any scale.
 */
import type { Shape } from '../geom/clip.js';
import { bez } from '../geom/curves.js';
import { circle, drop, ellipse, heartAt, poly, rect, ringShape } from '../geom/figures.js';
import { diff, inter, mirror, move, offset, rotate, stroke, union, type Point } from '../geom/shape.js';
import { closed, opened, placeParts } from './tools.js';

/** A gift tag with its point on the left. */
export function tag(cx: number, cy: number, w: number, h: number, { hole = true, r = 0 } = {}): Shape {
  const c = 0.32 * h;
  const outline = poly([
    [-w / 2 + c, -h / 2],
    [w / 2, -h / 2],
    [w / 2, h / 2],
    [-w / 2 + c, h / 2],
    [-w / 2, 0],
  ]);
  // An `r` of 0 selects the default of 0.06h, so it doesn't turn the rounding off.
  const soft = opened(outline, r || 0.06 * h);
  // With w = 80 and h = 40, the point is 12.8 long, and the hole has radius 3.2 and is centered
  // 9.6 from the tip.
  return move(hole ? diff(soft, circle(-w / 2 + 0.75 * c, 0, 0.08 * h)) : soft, cx, cy);
}

export function pennant(
  cx: number,
  cy: number,
  w: number,
  h: number,
  { notch = true, holes = true } = {},
): Shape {
  const top: Point[] = [
    [-w / 2, -h / 2],
    [w / 2, -h / 2],
  ];
  // The top runs from left to right, so the tail must run back from right to left, or the outline
  // would cross itself. The notch's depth depends on the width: 32 mm at w = 100.
  const tail: Point[] = notch
    ? [
        [w / 2, h / 2],
        [0, h / 2 - 0.32 * w],
        [-w / 2, h / 2],
      ]
    : [[0, h / 2]];
  const flag = poly([...top, ...tail]);
  if (!holes) return move(flag, cx, cy);
  const hole = (x: number): Shape => circle(x, -h / 2 + 0.12 * w, 0.05 * w);
  return move(diff(flag, hole(-0.32 * w), hole(0.32 * w)), cx, cy);
}

/** A ribbon with room for a text. */
export function ribbon(cx: number, cy: number, w: number, h: number): Shape {
  // The band overlaps each tail by 0.7h, so the union is one piece. The tails hang 0.22h lower,
  // which keeps them visible below it.
  const band = rect(-w / 2 + 0.4 * h, -h / 2, w - 0.8 * h, h);
  const tail = poly([
    [-w / 2, -0.28 * h],
    [-w / 2 + 1.1 * h, -0.28 * h],
    [-w / 2 + 1.1 * h, 0.72 * h],
    [-w / 2, 0.72 * h],
    [-w / 2 + 0.35 * h, 0.22 * h],
  ]);
  return move(union(band, tail, mirror(tail)), cx, cy);
}

/** An arrow from (x0, y0) to (x1, y1), with a shaft `t` thick. */
export function arrow(x0: number, y0: number, x1: number, y1: number, t: number): Shape {
  // The arrow is drawn along the x axis from the origin, then turned, then moved to its start; the
  // turn must come first. Head and feathers are sized by `t` alone, so the length must be more
  // than 3.3t for any shaft to remain.
  const length = Math.hypot(x1 - x0, y1 - y0);
  const head = poly([
    [length + 0.5 * t, 0],
    [length - 3 * t, 1.8 * t],
    [length - 2.2 * t, 0],
    [length - 3 * t, -1.8 * t],
  ]);
  const shaft = stroke(
    [
      [t, 0],
      [length - 2.3 * t, 0],
    ],
    t,
    { cap: 'butt' },
  );
  const feather = (side: number): Shape =>
    poly([
      [0, 0],
      [2.5 * t, 0],
      [1.2 * t, side * 1.6 * t],
      [-1.3 * t, side * 1.6 * t],
    ]);
  const flat = union(head, shaft, feather(-1), feather(1));
  return move(rotate(flat, (Math.atan2(y1 - y0, x1 - x0) * 180) / Math.PI), x0, y0);
}

/**
 * `h` is the height of the oval only: the string hangs down to 1.05h below the center. It starts
 * inside the knot, so the two parts overlap.
 */
export function balloon(cx: number, cy: number, w: number, h: number): { balloon: Shape; string: Shape } {
  const knot = poly([
    [0, 0.47 * h],
    [0.09 * w, 0.57 * h],
    [-0.09 * w, 0.57 * h],
  ]);
  const line = bez([0, 0.55 * h], [0.15 * w, 0.75 * h], [-0.15 * w, 0.85 * h], [0, 1.05 * h]);
  const string = stroke(line, Math.max(0.8, 0.025 * w));
  return placeParts({ balloon: union(ellipse(0, 0, w / 2, h / 2), knot), string }, cx, cy);
}

export function partyHat(cx: number, cy: number, h: number): { hat: Shape; trim: Shape } {
  const u = h / 2;
  const cone = poly([
    [0, -0.8 * u],
    [0.55 * u, u],
    [-0.55 * u, u],
  ]);
  // The last stripe reaches 1.02u, just past the cone's base at u, and is clipped there with the
  // others.
  const stripes = [0, 1, 2, 3].map((i) => rect(-u, -0.4 * u + 0.42 * u * i, 2 * u, 0.16 * u));
  const trim = union(inter(cone, union(...stripes)), circle(0, -0.85 * u, 0.16 * u));
  // The hat is cut a little wider than the ball, 0.18u against 0.16u, which leaves a gap. The
  // stripes are not cut out; they lie on the hat.
  return placeParts({ hat: diff(cone, circle(0, -0.85 * u, 0.18 * u)), trim }, cx, cy);
}

export function giftBox(cx: number, cy: number, w: number): { box: Shape; ribbon: Shape } {
  const u = w / 2;
  const box = union(
    rect(-0.82 * u, -0.25 * u, 1.64 * u, 1.05 * u),
    rect(-0.95 * u, -0.45 * u, 1.9 * u, 0.28 * u),
  );
  // The horizontal band has the height and position of the lid, so the whole lid becomes ribbon.
  // The vertical band then splits the rest of the box into two panels.
  const bands = union(rect(-0.12 * u, -u, 0.24 * u, 2 * u), rect(-u, -0.45 * u, 2 * u, 0.28 * u));
  const loop = (x: number, turn: number): Shape =>
    diff(ellipse(x, -0.62 * u, 0.32 * u, 0.18 * u, turn), ellipse(x, -0.62 * u, 0.15 * u, 0.07 * u, turn));
  const bow = union(loop(-0.3 * u, 20), loop(0.3 * u, -20), circle(0, -0.5 * u, 0.1 * u));
  const tied = union(inter(box, bands), bow);
  return placeParts({ box: diff(box, offset(tied, 0.015 * u)), ribbon: tied }, cx, cy);
}

/** A cake with two tiers and dripping icing. The flames don't touch the candles. */
export function cake(
  cx: number,
  cy: number,
  w: number,
  { candles = 3 } = {},
): { cake: Shape; icing: Shape; candles: Shape; flames: Shape } {
  const u = w / 2;
  const tiers = union(
    rect(-u, 0.15 * u, 2 * u, 0.6 * u, 0.06 * u),
    rect(-0.7 * u, -0.35 * u, 1.4 * u, 0.55 * u, 0.06 * u),
  );
  const drips = (half: number, y: number, n: number): Shape => {
    // Odd points hang lower, so n = 10 gives five drips. An even `n` makes both ends short.
    const edge = Array.from({ length: n + 1 }, (_, i): Point => [
      -half + (2 * half * i) / n,
      y + (i % 2 ? 0.12 : 0.04) * u,
    ]);
    return closed(poly([[-half, y - 0.05 * u], ...edge, [half, y - 0.05 * u]]), 0.03 * u);
  };
  // The icing starts above the tiers and is clipped to them, with 0.005u to spare.
  const icing = inter(union(drips(u, 0.15 * u, 10), drips(0.7 * u, -0.35 * u, 8)), offset(tiers, 0.005 * u));
  // Many candles need more space than a few, or they would merge.
  const wide = Math.max(0.8, 0.15 * (candles - 1)) * u;
  const xs = Array.from({ length: candles }, (_, i) =>
    candles === 1 ? 0 : -wide / 2 + (wide * i) / (candles - 1),
  );
  const parts = {
    cake: diff(tiers, offset(icing, 0.012 * u)),
    icing,
    candles: union(...xs.map((x) => rect(x - 0.05 * u, -0.72 * u, 0.1 * u, 0.38 * u, 0.02 * u))),
    flames: union(...xs.map((x) => drop(x, -0.86 * u, 0.12 * u, 0.2 * u))),
  };
  return placeParts(parts, cx, cy);
}

export function crown(cx: number, cy: number, w: number, { jewels = true } = {}): Shape {
  const u = w / 2;
  const band = poly([
    [-u, -0.2 * u],
    [-0.5 * u, 0.15 * u],
    [0, -0.45 * u],
    [0.5 * u, 0.15 * u],
    [u, -0.2 * u],
    [0.8 * u, 0.55 * u],
    [-0.8 * u, 0.55 * u],
  ]);
  const ball = (x: number, y: number): Shape => circle(x, y, 0.1 * u);
  // The balls overlap the three points of the band, so they stay attached.
  const whole = union(band, ball(-u, -0.26 * u), ball(0, -0.52 * u), ball(u, -0.26 * u));
  const holes = [
    circle(0, 0.3 * u, 0.09 * u),
    circle(-0.45 * u, 0.36 * u, 0.06 * u),
    circle(0.45 * u, 0.36 * u, 0.06 * u),
  ];
  return move(jewels ? diff(whole, ...holes) : whole, cx, cy);
}

/** Returns `n` evenly spaced points along a heart, clockwise on screen from the notch at its top. */
export function heartPoints(cx: number, cy: number, w: number, n: number): Point[] {
  const m = 2000;
  const curve = Array.from({ length: m }, (_, i) => heartAt((2 * Math.PI * i) / m));
  const lengths = [0];
  // `lengths[i]` is the distance along the curve to sample i. The index wraps at m to close the
  // heart, so `lengths[m]` is its full length.
  for (let i = 1; i <= m; i++) {
    const [a, b] = [curve[i - 1], curve[i % m]];
    lengths.push(lengths[i - 1] + Math.hypot(b[0] - a[0], b[1] - a[1]));
  }
  const k = w / 32;
  let j = 0;
  return Array.from({ length: n }, (_, i): Point => {
    const wanted = (lengths[m] * i) / n;
    // `wanted` only grows, so `j` never has to go back. It stays below `lengths[m]`, which keeps
    // `j` inside the curve. The sample just before the wanted distance is used, without
    // interpolation.
    while (lengths[j + 1] < wanted) j++;
    const [x, y] = curve[j];
    return [cx + x * k, cy + (y + 2.5) * k];
  });
}

/** Two linked rings, their bands `t` wide. */
export function rings2(cx: number, cy: number, w: number, t: number): Shape {
  // The centers are 1.24r apart, less than 2r, so the rings cross. At w = 100, r is 30 and the
  // pair is 97.2 wide. `t` must be less than r.
  const r = 0.3 * w;
  const ring = (x: number): Shape => ringShape(x, cy, r, r - t);
  return union(ring(cx - 0.62 * r), ring(cx + 0.62 * r));
}
