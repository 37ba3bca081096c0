/*
 * Builds winter and Christmas designs from simple figures, curves and strokes, with sizes given as
 * fractions of one or two overall measures. Most functions draw around the origin, with negative y
 * towards the top, and move the finished drawing to (cx, cy) only as the last step, so mirroring
 * and turning can rely on the axis x = 0. Designs with several colors return named parts that
 * share one placement. Where parts meet, some functions cut a gap or a matching edge into one of
 * them, while others let the parts lie on top. Curve helpers may append to an array passed in, so
 * the order of those calls is the order of the outline.
 */
import type { Shape } from '../geom/clip.js';
import { arcPts, bez, quad } from '../geom/curves.js';
import { circle, ellipse, poly, rect, regular, ringShape, star } from '../geom/figures.js';
import {
  diff,
  inter,
  mirror,
  move,
  offset,
  radial,
  rotate,
  stroke,
  union,
  type Point,
} from '../geom/shape.js';
import { closed, opened, placeParts, pol, sym, times } from './tools.js';

/**
 * The patterns of a snowflake's arms. For each branch: how far out it is, how long it is, and its angle to the arm in
 * degrees.
 */
const FLAKES: readonly { pen: number; branches: readonly (readonly [number, number, number])[] }[] = [
  {
    pen: 0.085,
    branches: [
      [0.36, 0.3, 50],
      [0.62, 0.24, 50],
      [0.8, 0.13, 50],
    ],
  },
  {
    pen: 0.075,
    branches: [
      [0.45, 0.38, 45],
      [0.75, 0.2, 45],
    ],
  },
  {
    pen: 0.09,
    branches: [
      [0.3, 0.2, 60],
      [0.55, 0.3, 40],
      [0.78, 0.16, 40],
    ],
  },
  { pen: 0.08, branches: [[0.5, 0.32, 60]] },
];

/** `v` is the pattern: 0 classic, 1 feathery, 2 lacy, 3 simple. */
export function snowflake(cx: number, cy: number, r: number, v = 0): Shape {
  // Wraps any whole number to 0–3, negative ones too: -1 gives 3, and 4 gives 0.
  const k = ((v % 4) + 4) % 4;
  const { pen, branches } = FLAKES[k];
  const p = pen * r;
  const spine = stroke(
    [
      [0, 0],
      [0, -0.93 * r],
    ],
    p,
  );
  // Each branch pair is a single bent stroke: from one tip to the joint on the arm and on to the
  // mirrored tip. The arm points to -90 degrees, so subtracting 90 makes `deg` relative to it.
  // With r = 100, the branch [0.36, 0.3, 50] has its joint at (0, -36) and its tips near (±23,
  // -55.3).
  const pairs = branches.map(([out, len, deg]) => {
    const [x, y] = pol(0, -out * r, len * r, deg - 90);
    return stroke(
      [
        [x, y],
        [0, -out * r],
        [-x, y],
      ],
      0.9 * p,
    );
  });
  const arm = union(spine, ...pairs, flakeTip(r, k));
  const hub = k % 2 ? regular(0, 0, 0.2 * r, 6) : circle(0, 0, 0.16 * r);
  const whole = union(radial(arm, 6, 0, 0), hub);
  // The hole of pattern 2 has to be cut last. All six spines start at the center, so a hole made
  // in the hub alone would be filled again by the union.
  return move(k === 2 ? diff(whole, regular(0, 0, 0.1 * r, 6)) : whole, cx, cy);
}

/**
 * Returns the ornament at the outer end of an arm, or an empty shape for pattern 2. The diamonds
 * are squares turned by 45 degrees about their own center, so they extend half a diagonal: for
 * pattern 0 that is 0.93 r + 0.127 r, a little more than `r`.
 */
function flakeTip(r: number, k: number): Shape {
  const diamond = (y: number, side: number, corner: number): Shape =>
    rotate(rect(-side / 2, y - side / 2, side, side, corner), 45, 0, y);
  if (k === 0) return diamond(-0.93 * r, 0.18 * r, 0);
  if (k === 1) return circle(0, -0.93 * r, 0.09 * r);
  return k === 3 ? diamond(-0.9 * r, 0.26 * r, 0.04 * r) : [];
}

export function tree(
  cx: number,
  cy: number,
  w: number,
  h: number,
  { tiers = 3, trunk = true, starTop = false } = {},
): Shape {
  const block = trunk ? 0.88 * h : h;
  // The last bough ends at (tiers + 0.6) steps, which is exactly `block`. With h = 100, three
  // tiers and a trunk, a step is 24.4, and the boughs span 0–39.1, 24.4–63.6 and 48.9–88 from the
  // top. The overlap of 0.6 steps holds them together.
  const step = block / (tiers + 0.6);
  const top = -h / 2;
  const boughs = Array.from({ length: tiers }, (_, i) => {
    const half = ((w / 2) * (i + 1)) / tiers;
    return poly([
      [0, top + i * step],
      [half, top + (i + 1.6) * step],
      [-half, top + (i + 1.6) * step],
    ]);
  });
  // The trunk starts 0.02 h inside the lowest bough, so that they join, and ends at exactly h / 2.
  // The star is centered on the treetop and therefore adds to the height beyond `h`.
  const drawn = union(
    opened(union(...boughs), 0.03 * w),
    trunk ? rect(-0.08 * w, top + block - 0.02 * h, 0.16 * w, 0.14 * h, 0.02 * w) : [],
    starTop ? star(0, top, 0.13 * w, 0.055 * w) : [],
  );
  return move(drawn, cx, cy);
}

/** A ball for a Christmas tree. (cx, cy) is the center of the ball without its loop. */
export function bauble(cx: number, cy: number, r: number, { loop = true } = {}): Shape {
  // The pieces overlap to form one shape: the cap goes down to -0.92 r inside the ball, and the
  // loop's outer edge to -1.14 r inside the cap. The loop's hole ends at -1.195 r, just above the
  // cap at -1.17 r, so it stays open.
  const drawn = union(
    circle(0, 0, r),
    rect(-0.2 * r, -1.17 * r, 0.4 * r, 0.25 * r, 0.04 * r),
    loop ? ringShape(0, -1.27 * r, 0.13 * r, 0.075 * r) : [],
  );
  return move(drawn, cx, cy);
}

/** A holly leaf along the x axis, with the end of its stem at the origin. */
export function hollyLeaf(len: number, wid: number): Shape {
  const tips: Point[] = [
    [0.03 * len, 0.08 * wid],
    [0.2 * len, 0.44 * wid],
    [0.46 * len, 0.54 * wid],
    [0.72 * len, 0.42 * wid],
    [len, 0],
  ];
  const edge: Point[] = [tips[0]];
  // The control point has only half the mean y of the two tips, which pulls the edge inward and
  // leaves spikes at the tips. Between 0.44 and 0.54 wid it lies at 0.245 wid.
  for (let i = 1; i < tips.length; i++) {
    const [a, b] = [tips[i - 1], tips[i]];
    quad(a, [(a[0] + b[0]) / 2, (a[1] + b[1]) / 4], b, edge);
  }
  // `toReversed` makes a copy, because `edge` is still needed in its own order: the outline runs
  // out along the mirrored upper half and returns along the lower one.
  const lower = edge.toReversed();
  return poly([[0, 0], ...edge.map(([x, y]): Point => [x, -y]), ...lower]);
}

export function holly(
  cx: number,
  cy: number,
  w: number,
  { berries = true, veins = true } = {},
): { leaves: Shape; berries: Shape } {
  const len = 0.48 * w;
  const blade = hollyLeaf(len, 0.3 * w);
  const vein = stroke(
    [
      [0.14 * len, 0],
      [0.84 * len, 0],
    ],
    0.02 * w,
  );
  // Shifting before turning moves the leaf along its own axis, away from the center where the two
  // stems would meet.
  const right = rotate(move(veins ? diff(blade, vein) : blade, 0.03 * w, 0), -22);
  const dots = berries
    ? union(
        circle(-0.06 * w, -0.07 * w, 0.075 * w),
        circle(0.07 * w, -0.06 * w, 0.075 * w),
        circle(0, 0.04 * w, 0.075 * w),
      )
    : [];
  // The berries are cut out of the leaves with a margin of 0.015 w. Without berries `dots` is
  // empty, and the leaves stay whole.
  const leaves = diff(union(right, mirror(right)), offset(dots, 0.015 * w));
  return placeParts({ leaves, berries: dots }, cx, cy);
}

export function candyCane(cx: number, cy: number, h: number): { cane: Shape; stripes: Shape } {
  const p = 0.13 * h;
  const q = 0.17 * h;
  // The center of the hook. The outer edge of the stroke lies q + p / 2 above it, which puts the
  // top of the cane at exactly -h / 2.
  const top = -h / 2 + p / 2 + q;
  const cane = stroke([[-q, h / 2 - p / 2], ...arcPts(0, top, q, 180, 360), [q, top + 0.55 * q]], p);
  // The bands are centered from -15 p to 15 p, or ±1.95 h, so they still cover the whole cane
  // after the turn. `inter` then trims them to its outline.
  const bands = Array.from({ length: 21 }, (_, i) => rect(-h, 1.5 * p * (i - 10), 2 * h, 0.62 * p));
  return placeParts({ cane, stripes: inter(cane, rotate(union(...bands), -35)) }, cx, cy);
}

/** `mitten` is the whole mitten, and `body` the mitten without its cuff. */
export function mitten(
  cx: number,
  cy: number,
  h: number,
  { cuff = true } = {},
): { mitten: Shape; cuff: Shape; body: Shape } {
  const w = 0.6 * h;
  const body = closed(
    union(
      rect(-w / 2, -h / 2, w, 0.78 * h, w / 2),
      ellipse(-0.56 * w, -0.04 * h, 0.25 * w, 0.12 * h, -55),
      rect(-w / 2, -0.06 * h, 0.3 * w, 0.3 * h),
    ),
    0.03 * h,
  );
  // The cuff runs from 0.22 h to 0.5 h and hides the rounded lower end of the hand at 0.28 h.
  // Without it, `mitten` is the same as `body` and ends there.
  const band = cuff ? rect(-0.58 * w, 0.22 * h, 1.16 * w, 0.28 * h, 0.04 * h) : [];
  return placeParts({ mitten: union(body, band), cuff: band, body }, cx, cy);
}

/** `stocking` is the whole shape. The other parts lie on top of it. */
export function stocking(
  cx: number,
  cy: number,
  h: number,
): { stocking: Shape; cuff: Shape; heel: Shape; toe: Shape } {
  const w = 0.36 * h;
  const leg = stroke(
    times(h, [
      [0, -0.28],
      [0, 0.14],
      [0.06, 0.27],
      [0.3, 0.29],
    ]),
    w,
  );
  // Extends the leg up to -0.36 h at full width, so that it reaches under the cuff, whose lower
  // edge is at -0.28 h.
  const body = union(leg, rect(-w / 2, -0.36 * h, w, 0.2 * h));
  const cuff = rect(-0.62 * w, -h / 2, 1.24 * w, 0.22 * h, 0.03 * h);
  // Heel and toe are circles trimmed to `body`, so they follow its outline and can't stick out.
  const parts = {
    stocking: union(body, cuff),
    cuff,
    heel: inter(body, circle(-0.1 * w, 0.31 * h, 0.42 * w)),
    toe: inter(body, circle(0.38 * h, 0.3 * h, 0.42 * w)),
  };
  return placeParts(parts, cx, cy);
}

export function gingerbread(cx: number, cy: number, h: number): { body: Shape; icing: Shape } {
  const u = h / 2;
  const pair = (s: Shape): Shape => union(s, mirror(s));
  // Takes points and line width in units of half the height, and scales both by `u`.
  const line = (w: number, ...pts: Point[]): Shape => stroke(times(u, pts), w * u);
  const body = union(
    circle(0, -0.62 * u, 0.36 * u),
    ellipse(0, 0.08 * u, 0.38 * u, 0.5 * u),
    pair(line(0.32, [-0.78, -0.12], [-0.2, -0.22])),
    pair(line(0.34, [-0.18, 0.3], [-0.42, 0.83])),
  );

  const pen = 0.055;
  // Draws n + 1 points between `a` and `b`, alternately 0.06 to either side of the straight line.
  // (-dy, dx) is at right angles to it and `length` long, hence the division. `a` and `b` must
  // differ, or it divides by zero.
  const zigzag = (a: Point, b: Point, n = 3): Shape => {
    const [dx, dy] = [b[0] - a[0], b[1] - a[1]];
    const length = Math.hypot(dx, dy);
    const pts = Array.from({ length: n + 1 }, (_, i): Point => {
      const side = (i % 2 ? 0.06 : -0.06) / length;
      return [a[0] + (dx * i) / n - dy * side, a[1] + (dy * i) / n + dx * side];
    });
    return line(pen, ...pts);
  };
  // The zigzags of the right side are written out, because they aren't mirror images: the left
  // arm's starts above its center line at y = -0.179, the right arm's below it at -0.061. Using
  // `pair` would change the drawing.
  const icing = union(
    zigzag([-0.72, -0.12], [-0.5, -0.16]),
    zigzag([0.72, -0.12], [0.5, -0.16]),
    zigzag([-0.38, 0.72], [-0.3, 0.55]),
    zigzag([0.38, 0.72], [0.3, 0.55]),
    circle(0, -0.05 * u, 0.07 * u),
    circle(0, 0.17 * u, 0.07 * u),
    pair(circle(0.13 * u, -0.7 * u, 0.06 * u)),
    stroke(arcPts(0, -0.62 * u, 0.18 * u, 30, 150), pen * u),
  );
  return placeParts({ body, icing }, cx, cy);
}

export function snowman(
  cx: number,
  cy: number,
  h: number,
): { snow: Shape; hat: Shape; nose: Shape; coal: Shape } {
  const u = h / 2;
  const ball = (x: number, y: number, r: number): Shape => circle(x * u, y * u, r * u);
  const hat = union(
    rect(-0.32 * u, -0.8 * u, 0.64 * u, 0.08 * u, 0.03 * u),
    rect(-0.2 * u, -u, 0.4 * u, 0.22 * u, 0.02 * u),
  );
  const balls = union(ball(0, 0.5, 0.46), ball(0, -0.1, 0.34), ball(0, -0.55, 0.25));
  // Only the hat gets a gap of 0.02 u in the snow. Nose and coal lie on top of the uncut balls.
  const parts = {
    snow: diff(balls, offset(hat, 0.02 * u)),
    hat,
    nose: poly(
      times(u, [
        [0.02, -0.6],
        [0.3, -0.53],
        [0.02, -0.5],
      ]),
    ),
    coal: union(
      ball(-0.09, -0.62, 0.04),
      ball(0.1, -0.62, 0.04),
      ball(0, -0.2, 0.05),
      ball(0, -0.02, 0.05),
      ball(0, 0.3, 0.05),
    ),
  };
  return placeParts(parts, cx, cy);
}

export function bell(cx: number, cy: number, h: number): { bell: Shape } {
  // The curve is drawn for a bell of height 1 and scaled later, so 0.02 / h becomes 0.02 after the
  // multiplication by `h`.
  const side = bez([0, -0.42], [0.16, -0.42], [0.2, -0.3], [0.22, -0.1], undefined, 0.02 / h);
  // Called for its effect on `side`: it appends the lower curve, which must start where the first
  // one ended.
  bez([0.22, -0.1], [0.24, 0.12], [0.34, 0.24], [0.42, 0.3], side, 0.02 / h);
  const cup = poly(sym(times(h, [...side, [0.42, 0.36], [0, 0.36]])));
  const whole = union(cup, circle(0, 0.4 * h, 0.08 * h), ringShape(0, -0.46 * h, 0.06 * h, 0.035 * h));
  return placeParts({ bell: whole }, cx, cy);
}

export function bow(cx: number, cy: number, w: number): Shape {
  const u = w / 2;
  const loop = diff(
    ellipse(0.48 * u, -0.12 * u, 0.5 * u, 0.3 * u, -18),
    ellipse(0.5 * u, -0.12 * u, 0.26 * u, 0.12 * u, -18),
  );
  const tail = poly(
    times(u, [
      [0.06, 0.05],
      [0.55, 0.7],
      [0.38, 0.62],
      [0.3, 0.78],
      [-0.04, 0.12],
    ]),
  );
  const right = union(loop, tail);
  // The two halves barely meet at x = 0, so the knot is what holds the bow together.
  const knot = rect(-0.14 * u, -0.26 * u, 0.28 * u, 0.32 * u, 0.08 * u);
  return move(union(right, mirror(right), knot), cx, cy);
}

export function santaHat(cx: number, cy: number, w: number): { hat: Shape; trim: Shape } {
  const tip: Point = [0.42 * w, -0.22 * w];
  const edge = bez([-0.42 * w, 0.12 * w], [-0.38 * w, -0.3 * w], [0, -0.42 * w], tip);
  // Continues `edge` from the tip down to the brim. The outline closes along y = 0.12 w, which the
  // trim covers.
  const hat = poly(bez(tip, [0.2 * w, -0.18 * w], [0.32 * w, 0], [0.42 * w, 0.12 * w], edge));
  const trim = union(rect(-0.5 * w, 0.06 * w, w, 0.2 * w, 0.1 * w), circle(0.44 * w, -0.22 * w, 0.1 * w));
  return placeParts({ hat: diff(hat, trim), trim }, cx, cy);
}

export function wreath(cx: number, cy: number, r: number, { leaves = 30, size = 1 } = {}): Shape {
  const leaf = (radius: number, at: number, tilt: number): Shape =>
    ellipse(...pol(0, 0, radius, at), 0.17 * r * size, 0.065 * r * size, tilt);
  // The inner leaves are shifted by half a step, 6 degrees for 30 leaves, and both rows lean 32
  // degrees from the tangent, in opposite directions. At size 1 they overlap the ring; below about
  // half that size they no longer reach it.
  const both = Array.from({ length: leaves }, (_, i) => {
    const a = (360 * i) / leaves;
    return [leaf(1.07 * r, a, a + 122), leaf(0.85 * r, a + 180 / leaves, a + 58)];
  });
  return move(union(ringShape(0, 0, 1.02 * r, 0.9 * r), ...both.flat()), cx, cy);
}

/** A disc with `n` round bumps, exactly `r` in radius. */
export function scallop(cx: number, cy: number, r: number, n = 16, depth = 0.1): Shape {
  // The factor 1.08 makes neighboring bumps overlap. For r = 10 and n = 16, `b` is 2.11 and the
  // centers are 3.08 apart, less than two radii. Centers at r - b put the outermost points at `r`.
  const b = 1.08 * r * Math.sin(Math.PI / n);
  const bumps = Array.from({ length: n }, (_, i) => circle(...pol(cx, cy, r - b, (360 * i) / n - 90), b));
  return union(circle(cx, cy, r * (1 - depth)), ...bumps);
}

/** A sprig along a circle, from angle `a0` to `a1`. Most of its leaves don't touch the stem. */
export function laurel(
  cx: number,
  cy: number,
  r: number,
  a0: number,
  a1: number,
  { n = 9, leaf = 0.16, stem = 0.018 } = {},
): Shape {
  const dir = a1 > a0 ? 1 : -1;
  const pairs = Array.from({ length: n }, (_, i) => {
    // Dividing by n + 0.4 stops the last pair short of `a1`, at 9 / 9.4 of the way by default,
    // which leaves room for the end leaf.
    const a = a0 + ((a1 - a0) * (i + 1)) / (n + 0.4);
    return [-1, 1].map((side) =>
      ellipse(
        ...pol(cx, cy, r + side * 0.42 * leaf * r, a - 2 * dir),
        0.5 * leaf * r,
        0.2 * leaf * r,
        a + 90 - 30 * side * dir,
      ),
    );
  });
  const end = ellipse(...pol(cx, cy, r, a1), 0.45 * leaf * r, 0.2 * leaf * r, a1 + 90);
  return union(stroke(arcPts(cx, cy, r, a0, a1), r * stem), ...pairs.flat(), end);
}
