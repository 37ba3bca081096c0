/*
 * Draws household, food, animal and school motifs from simple figures that are joined, cut and
 * clipped. Each function builds its motif around the origin and moves it to (cx, cy) as the last
 * step, because the mirroring and turning before that work about the origin. Coordinates are
 * mostly fractions of `u`, half the given width or height, and y grows downward. Motifs with
 * several colors pass all their parts through `placeParts`, so the parts keep their positions
 * relative to each other.
 */
import type { Shape } from '../geom/clip.js';
import { arcPts, bez } from '../geom/curves.js';
import { circle, drop, ellipse, poly, rect, ringShape } from '../geom/figures.js';
import { diff, inter, mirror, move, offset, rotate, stroke, union, type Point } from '../geom/shape.js';
import { leaf } from './outdoor.js';
import { closed, opened, placeParts, sym, times } from './tools.js';

/**
 * The figures overlap on purpose, so that the union is one piece: the walls start at -0.1u, above
 * the roof's lower edge at -0.05u, and the chimney's foot is inside the roof. The door ends at
 * 0.32u + 0.53u = 0.85u, which is also the bottom of the walls, so it is open at the bottom.
 * Without `holes` the plain silhouette is returned.
 */
export function house(cx: number, cy: number, w: number, { holes = true } = {}): Shape {
  const u = w / 2;
  const whole = union(
    poly(
      times(u, [
        [-1, -0.05],
        [0, -0.85],
        [1, -0.05],
      ]),
    ),
    rect(-0.78 * u, -0.1 * u, 1.56 * u, 0.95 * u),
    rect(0.4 * u, -0.75 * u, 0.2 * u, 0.5 * u),
  );
  const door = rect(-0.16 * u, 0.32 * u, 0.32 * u, 0.53 * u, 0.1 * u);
  const pane = rect(-0.6 * u, 0.1 * u, 0.3 * u, 0.28 * u, 0.03 * u);
  return move(holes ? diff(whole, door, pane, mirror(pane)) : whole, cx, cy);
}

export function mug(cx: number, cy: number, w: number): { mug: Shape; steam: Shape } {
  const u = w / 2;
  const cup = union(
    rect(-0.6 * u, -0.25 * u, 1.1 * u, u, 0.12 * u),
    ringShape(0.55 * u, 0.22 * u, 0.3 * u, 0.16 * u),
  );
  // The wisps end at -0.35u and the cup starts at -0.25u, so the steam stays clear of the mug.
  const wisps = [-0.3, 0, 0.3].map((x) =>
    stroke(
      bez([x * u, -0.35 * u], [(x + 0.12) * u, -0.5 * u], [(x - 0.12) * u, -0.62 * u], [x * u, -0.8 * u]),
      0.07 * u,
    ),
  );
  return placeParts({ mug: cup, steam: union(...wisps) }, cx, cy);
}

export function mustache(cx: number, cy: number, w: number): Shape {
  const u = w / 2;
  const p = (x: number, y: number): Point => [x * u, y * u];
  // `sym` needs the right half from top to bottom. Each later `bez` call appends to `half` and
  // starts where the previous curve ended, so the order of the calls is the order of the outline.
  const half = bez(p(0, -0.12), p(0.2, -0.36), p(0.5, -0.3), p(0.62, -0.04));
  bez(p(0.62, -0.04), p(0.72, 0.1), p(0.92, 0.08), p(1, -0.12), half);
  bez(p(1, -0.12), p(0.96, 0.2), p(0.7, 0.3), p(0.5, 0.18), half);
  bez(p(0.5, 0.18), p(0.3, 0.06), p(0.15, 0.08), p(0, 0.14), half);
  return move(poly(sym(half)), cx, cy);
}

/** A necktie. The stripes are only below the knot. */
export function tie(cx: number, cy: number, h: number): { tie: Shape; stripes: Shape } {
  const u = h / 2;
  const knot = poly(
    times(u, [
      [-0.16, -1],
      [0.16, -1],
      [0.1, -0.72],
      [-0.1, -0.72],
    ]),
  );
  const blade = poly(
    times(u, [
      [-0.1, -0.7],
      [0.1, -0.7],
      [0.3, 0.7],
      [0, 1],
      [-0.3, 0.7],
    ]),
  );
  // The 13 bands lie 0.3u apart, from -1.8u to 1.8u. No point of the blade is farther than about u
  // from the origin, so bands 2u long still cross its full width after the turn. Clipping to the
  // blade keeps them off the knot. The stripes are not cut out of `tie`; they lie on top of it.
  const bands = Array.from({ length: 13 }, (_, i) => rect(-u, 0.3 * u * (i - 6), 2 * u, 0.1 * u));
  const stripes = inter(blade, rotate(union(...bands), -30));
  return placeParts({ tie: union(knot, blade), stripes }, cx, cy);
}

/** A spoon and a fork, crossed. */
export function cutlery(cx: number, cy: number, h: number): Shape {
  const u = h / 2;
  const line = (x: number, top: number, bottom: number, w: number): Shape =>
    stroke(
      [
        [x * u, top * u],
        [x * u, bottom * u],
      ],
      w * u,
    );
  const handle = line(0, -0.4, 0.95, 0.09);
  const spoon = union(ellipse(0, -0.62 * u, 0.17 * u, 0.3 * u), handle);
  // The outer and inner tines are 0.085u apart and 0.05u thick, which leaves gaps of 0.035u. At h
  // = 100 that is 1.75 mm, so thicker tines would soon merge.
  const tines = [-0.13, -0.045, 0.045, 0.13].map((x) => line(x, -0.95, -0.55, 0.05));
  const fork = union(rect(-0.17 * u, -0.62 * u, 0.34 * u, 0.3 * u, 0.08 * u), handle, ...tines);
  return move(union(rotate(spoon, -30), rotate(fork, 30)), cx, cy);
}

export function flame(cx: number, cy: number, h: number): Shape {
  const u = h / 2;
  const p = (x: number, y: number): Point => [x * u, y * u];
  // Four curves make one closed loop: each starts at the end of the one before, and the last
  // returns to (0, 1).
  const edge = bez(p(0, 1), p(-0.75, 1), p(-0.7, 0.1), p(-0.3, -0.35));
  bez(p(-0.3, -0.35), p(-0.25, -0.05), p(-0.1, -0.1), p(-0.05, -1), edge);
  bez(p(-0.05, -1), p(0.5, -0.5), p(0.75, 0.2), p(0.45, 0.7), edge);
  bez(p(0.45, 0.7), p(0.3, 0.95), p(0.15, 1), p(0, 1), edge);
  return move(diff(poly(edge), drop(0, 0.45 * u, 0.5 * u, 0.75 * u)), cx, cy);
}

export function catFace(cx: number, cy: number, w: number, { holes = true } = {}): Shape {
  const u = w / 2;
  const ear = poly(
    times(u, [
      [-0.86, -0.05],
      [-0.72, -0.95],
      [-0.2, -0.6],
    ]),
  );
  // The ears are joined to the head before the rounding, so their tips are rounded too. Eyes and
  // nose are cut out later and keep their exact form.
  const head = opened(union(ellipse(0, 0.1 * u, 0.95 * u, 0.78 * u), ear, mirror(ear)), 0.05 * u);
  const eye = ellipse(0.36 * u, 0, 0.12 * u, 0.17 * u);
  const nose = poly(
    times(u, [
      [-0.1, 0.22],
      [0.1, 0.22],
      [0, 0.33],
    ]),
  );
  return move(holes ? diff(head, eye, mirror(eye), nose) : head, cx, cy);
}

/** A pad and four toes, each a piece of its own. */
export function paw(cx: number, cy: number, w: number, rot = 0): Shape {
  const u = w / 2;
  const oval = (x: number, y: number, rx: number, ry: number, turn = 0): Shape =>
    ellipse(x * u, y * u, rx * u, ry * u, turn);
  const pad = union(oval(0, 0.34, 0.5, 0.4), oval(-0.32, 0.5, 0.26, 0.24), oval(0.32, 0.5, 0.26, 0.24));
  const toes = union(oval(0.72, -0.12, 0.2, 0.27, 20), oval(0.27, -0.52, 0.21, 0.29, 6));
  // The turn comes before the move, so the paw turns about its own center and not about the origin
  // of the drawing. Only the pad is rounded.
  return move(rotate(union(opened(pad, 0.04 * u), toes, mirror(toes)), rot), cx, cy);
}

/**
 * The knobs have radius q and their centers are q inside the box, so the bone fills w × h exactly.
 * With w = 60 and h = 30, q is 9.6 and the centers are at (±20.4, ±5.4). The bar runs between
 * those centers, so w must be more than 0.64h.
 */
export function bone(cx: number, cy: number, w: number, h: number): Shape {
  const q = 0.32 * h;
  const [x, y] = [w / 2 - q, h / 2 - q];
  const whole = union(
    rect(-x, -0.26 * h, 2 * x, 0.52 * h),
    circle(-x, -y, q),
    circle(x, -y, q),
    circle(-x, y, q),
    circle(x, y, q),
  );
  return move(opened(whole, 0.04 * h), cx, cy);
}

export function fish(cx: number, cy: number, w: number): Shape {
  const u = w / 2;
  const tail = poly(
    times(u, [
      [-0.55, 0],
      [-1, -0.36],
      [-0.9, 0],
      [-1, 0.36],
    ]),
  );
  const fins = opened(
    union(
      poly(
        times(u, [
          [-0.46, -0.2],
          [-0.38, -0.6],
          [0.2, -0.28],
        ]),
      ),
      poly(
        times(u, [
          [-0.3, 0.2],
          [-0.3, 0.54],
          [0.06, 0.3],
        ]),
      ),
    ),
    0.04 * u,
  );
  // The eye and the gill line are both inside the body's edge, so they become holes and don't
  // split the fish. The corners where the fins meet the body are inside the ellipse, which joins
  // them to it.
  const drawn = diff(
    union(ellipse(-0.1 * u, 0, 0.62 * u, 0.38 * u), tail, fins),
    circle(0.29 * u, -0.09 * u, 0.06 * u),
    stroke(arcPts(-0.22 * u, 0, 0.3 * u, -40, 40), 0.05 * u),
  );
  return move(drawn, cx, cy);
}

export function apple(cx: number, cy: number, w: number): { apple: Shape; leaf: Shape } {
  const u = w / 2;
  const body = diff(
    union(
      circle(-0.36 * u, 0.08 * u, 0.6 * u),
      circle(0.36 * u, 0.08 * u, 0.6 * u),
      ellipse(0, 0.32 * u, 0.6 * u, 0.5 * u),
    ),
    circle(0, -0.62 * u, 0.16 * u),
  );
  const stem = stroke(
    times(u, [
      [0, -0.42],
      [0.05, -0.75],
    ]),
    0.1 * u,
  );
  // The notch between the two upper circles is rounded before the stem is added, so the rounding
  // can't alter the stem.
  const parts = {
    apple: union(closed(body, 0.06 * u), stem),
    leaf: leaf(0.32 * u, -0.72 * u, 0.5 * u, 0.26 * u, 60, { vein: false }),
  };
  return placeParts(parts, cx, cy);
}

/** A pencil with its point to the right. */
export function pencil(
  cx: number,
  cy: number,
  w: number,
  h: number,
): { wood: Shape; tip: Shape; lead: Shape; eraser: Shape; band: Shape } {
  // The parts meet end to end. With w = 100 and h = 10, the band spans -42 to -37.5, the wood
  // -37.5 to 36, the tip 36 to 45.8 and the lead 45.8 to 50. The wood's length is w - 2.65h, so w
  // must be greater than 2.65h. The eraser reaches under the band and is cut there.
  const [x0, x1] = [-w / 2, w / 2];
  const band = rect(x0 + 0.8 * h, -0.54 * h, 0.45 * h, 1.08 * h);
  const parts = {
    wood: rect(x0 + 1.25 * h, -h / 2, w - 2.65 * h, h),
    tip: poly([
      [x1 - 1.4 * h, -h / 2],
      [x1 - 0.42 * h, -0.15 * h],
      [x1 - 0.42 * h, 0.15 * h],
      [x1 - 1.4 * h, h / 2],
    ]),
    lead: poly([
      [x1 - 0.42 * h, -0.15 * h],
      [x1, 0],
      [x1 - 0.42 * h, 0.15 * h],
    ]),
    eraser: diff(rect(x0, -h / 2, h, h, 0.25 * h), band),
    band,
  };
  return placeParts(parts, cx, cy);
}

export function gradCap(cx: number, cy: number, w: number): { cap: Shape; tassel: Shape } {
  const u = w / 2;
  const board = poly(
    times(u, [
      [-1, -0.12],
      [0, -0.5],
      [1, -0.12],
      [0, 0.24],
    ]),
  );
  // The points go around the crown in order: the arc from 60 to 120 degrees runs from right to
  // left along the bottom.
  const crown = poly([
    ...times(u, [
      [-0.58, 0],
      [0.58, 0],
      [0.55, 0.42],
    ]),
    ...arcPts(0, 0.12 * u, 0.62 * u, 60, 120),
    [-0.55 * u, 0.42 * u],
  ]);
  const cord = stroke(
    times(u, [
      [0, -0.12],
      [0.72, -0.06],
      [0.76, 0.36],
    ]),
    0.035 * u,
  );
  const fringe = poly(
    times(u, [
      [0.7, 0.32],
      [0.82, 0.32],
      [0.86, 0.62],
      [0.66, 0.62],
    ]),
  );
  const tassel = union(cord, fringe, circle(0, -0.12 * u, 0.05 * u));
  // The cap is cut along a slightly larger tassel, which leaves a gap between the two: 1.25 mm at
  // w = 100.
  return placeParts({ cap: diff(union(board, crown), offset(tassel, 0.025 * u)), tassel }, cx, cy);
}

export function book(cx: number, cy: number, w: number): Shape {
  const u = w / 2;
  const p = (x: number, y: number): Point => [x * u, y * u];
  const edge = bez(p(0, -0.28), p(0.3, -0.42), p(0.7, -0.42), p(1, -0.3));
  edge.push(p(1, 0.42));
  const page = poly(bez(p(1, 0.42), p(0.7, 0.32), p(0.3, 0.32), p(0, 0.46), edge));
  // The gutter runs past the pages at both ends, so it separates them into two pieces.
  const gutter = stroke([p(0, -0.5), p(0, 0.6)], 0.05 * u);
  return move(diff(union(page, mirror(page)), gutter), cx, cy);
}

export function ruler(cx: number, cy: number, w: number, h: number, { ticks = true } = {}): Shape {
  const whole = rect(-w / 2, -h / 2, w, h, 0.08 * h);
  if (!ticks) return move(whole, cx, cy);
  // Marks are about 0.16h apart, stretched to fit evenly, so they are not a scale in mm. With w =
  // 150 and h = 25, 138 / 4 gives n = 34, hence 35 marks 4.06 mm apart. At least 1 prevents a
  // division by zero below.
  const n = Math.max(1, Math.floor((0.92 * w) / (0.16 * h)));
  const slots = Array.from({ length: n + 1 }, (_, i) => {
    const x = -0.46 * w + (0.92 * w * i) / n;
    const depth = (i % 5 ? 0.2 : 0.38) * h;
    // The slot starts 1 mm above the edge, so that it surely cuts through it. The extra 1 in its
    // height keeps the depth right.
    return rect(x - 0.02 * h, -h / 2 - 1, 0.04 * h, depth + 1);
  });
  return move(diff(whole, ...slots), cx, cy);
}

/** `body` is the whole crayon; `crayon` has its label cut out. */
export function crayon(
  cx: number,
  cy: number,
  w: number,
  h: number,
): { crayon: Shape; label: Shape; body: Shape } {
  const tip = poly([
    [w / 2 - 1.1 * h, -0.42 * h],
    [w / 2, -0.1 * h],
    [w / 2, 0.1 * h],
    [w / 2 - 1.1 * h, 0.42 * h],
  ]);
  const body = union(rect(-w / 2, -h / 2, w - 1.1 * h, h, 0.12 * h), tip);
  // The label leaves 0.8h of the straight part on the left and h on the right, so w must be more
  // than 2.9h.
  const label = rect(-w / 2 + 0.8 * h, -0.36 * h, w - 2.9 * h, 0.72 * h, 0.08 * h);
  return placeParts({ crayon: diff(body, label), label, body }, cx, cy);
}
