/*
 * Draws plants, Halloween figures, animals, weather and landscape. Many motifs are built around
 * the origin and then moved, but those made of circles and rays, such as the flower, the sun and
 * the rainbow, are drawn directly at their center. Where two colors meet, one part is often cut
 * along a slightly enlarged copy of the other, which leaves a gap between them. The result is a
 * single shape, an object of named parts or, for the rainbow, a list of bands.
 */
import type { Shape } from '../geom/clip.js';
import { arcPts, bez, quad } from '../geom/curves.js';
import { circle, ellipse, poly, rect } from '../geom/figures.js';
import { diff, inter, mirror, move, offset, rotate, stroke, union, type Point } from '../geom/shape.js';
import { closed, opened, placeParts, pol, sym, times } from './tools.js';

/** A pointed leaf, which is upright by default. */
export function leaf(cx: number, cy: number, len: number, wid: number, rot = 0, { vein = true } = {}): Shape {
  const edge = bez([0, -len / 2], [0.55 * wid, -0.25 * len], [0.6 * wid, 0.15 * len], [0, len / 2]);
  const line = [
    [0, -0.32 * len],
    [0, 0.4 * len],
  ] as const;
  const whole = poly(sym(edge));
  // The vein stops short of both ends, so the leaf stays in one piece. It is never thinner than
  // 0.6 mm: a leaf 5 mm wide would otherwise get 0.4 mm.
  const drawn = vein ? diff(whole, stroke(line, Math.max(0.6, 0.08 * wid))) : whole;
  return move(rotate(drawn, rot), cx, cy);
}

export function maple(cx: number, cy: number, h: number): Shape {
  const u = h / 2;
  // This is the right half from the top point down, as `sym` needs it. It ends at x = 0.04,
  // slightly wider than half the stem, which starts inside the leaf and so joins it.
  const half = times(u, [
    [0, -1],
    [0.12, -0.62],
    [0.32, -0.74],
    [0.27, -0.4],
    [0.62, -0.5],
    [0.52, -0.3],
    [0.9, -0.18],
    [0.66, 0.05],
    [0.78, 0.2],
    [0.36, 0.2],
    [0.42, 0.42],
    [0.06, 0.32],
    [0.04, 0.62],
  ]);
  const stem = stroke(
    [
      [0, 0.3 * u],
      [0, u],
    ],
    0.07 * u,
  );
  return move(union(poly(sym(half)), stem), cx, cy);
}

export function acorn(cx: number, cy: number, h: number): { nut: Shape; cap: Shape } {
  const u = h / 2;
  const point = poly(
    times(u, [
      [-0.3, 0.5],
      [0, 1],
      [0.3, 0.5],
    ]),
  );
  const nut = union(ellipse(0, 0.25 * u, 0.48 * u, 0.55 * u), point);
  // The rectangle keeps only the part of the ellipse above -0.12u, and the rounded bar covers that
  // straight cut as a rim.
  const cap = union(
    inter(ellipse(0, -0.18 * u, 0.62 * u, 0.42 * u), rect(-u, -u, 2 * u, 0.88 * u)),
    rect(-0.62 * u, -0.2 * u, 1.24 * u, 0.12 * u, 0.06 * u),
    stroke(
      times(u, [
        [0, -0.55],
        [0.12, -0.85],
      ]),
      0.12 * u,
    ),
  );
  // The nut loses everything under the cap and a margin of 0.03u around it, which is 0.9 mm at h =
  // 60.
  return placeParts({ nut: diff(nut, offset(cap, 0.03 * u)), cap }, cx, cy);
}

export function pumpkin(
  cx: number,
  cy: number,
  w: number,
  { face = false } = {},
): { pumpkin: Shape; stem: Shape } {
  const u = w / 2;
  const lobe = (x: number, y: number, rx: number, ry: number): Shape => ellipse(x * u, y * u, rx * u, ry * u);
  const body = union(
    lobe(0, 0, 0.42, 0.62),
    lobe(-0.38, 0.03, 0.48, 0.57),
    lobe(0.38, 0.03, 0.48, 0.57),
    lobe(-0.62, 0.06, 0.36, 0.5),
    lobe(0.62, 0.06, 0.36, 0.5),
  );
  const stalk = stroke(
    times(u, [
      [0, -0.5],
      [0.04, -0.72],
      [0.16, -0.86],
    ]),
    0.16 * u,
    { cap: 'butt' },
  );
  const stem = union(stalk, leaf(-0.28 * u, -0.7 * u, 0.4 * u, 0.2 * u, -60, { vein: false }));
  // The face or the ridges are cut out last, after the rounding, so the corners of the eyes and
  // teeth stay sharp.
  const cuts = face ? pumpkinFace(u) : pumpkinRidges(u);
  // Cutting out the stem would leave a thin spike next to it, so round the corners.
  const round = opened(diff(body, offset(stem, 0.02 * u)), 0.02 * u);
  return placeParts({ pumpkin: diff(round, cuts), stem }, cx, cy);
}

/**
 * Both ridges end inside the body, so they are slots that don't divide the pumpkin.
 */
function pumpkinRidges(u: number): Shape {
  const line = bez([-0.32 * u, -0.38 * u], [-0.5 * u, -0.1 * u], [-0.5 * u, 0.25 * u], [-0.34 * u, 0.5 * u]);
  const ridge = stroke(line, 0.04 * u);
  return union(ridge, mirror(ridge));
}

function pumpkinFace(u: number): Shape {
  const eye = poly(
    times(u, [
      [-0.42, -0.04],
      [-0.12, -0.04],
      [-0.27, -0.3],
    ]),
  );
  const nose = poly(
    times(u, [
      [0, 0.02],
      [0.08, 0.12],
      [-0.08, 0.12],
    ]),
  );
  // A wider ellipse taken from the top leaves a crescent. What is taken out of the grin stays
  // pumpkin, so the three rectangles become teeth. They start above the crescent's upper edge and
  // therefore hang from the pumpkin instead of floating loose.
  const grin = diff(
    ellipse(0, 0.22 * u, 0.48 * u, 0.2 * u),
    ellipse(0, 0.1 * u, 0.52 * u, 0.16 * u),
    rect(-0.22 * u, 0.22 * u, 0.1 * u, 0.12 * u),
    rect(0.12 * u, 0.22 * u, 0.1 * u, 0.12 * u),
    rect(-0.06 * u, 0.2 * u, 0.12 * u, 0.08 * u),
  );
  return union(eye, mirror(eye), nose, grin);
}

export function bat(cx: number, cy: number, w: number): Shape {
  const u = w / 2;
  // The points run from the upper inner end of the right wing around to the lower one. `sym` then
  // makes one outline of both wings, joined across the middle, where the body and head cover it.
  const wing = times(u, [
    [0.12, -0.1],
    [0.3, -0.3],
    [0.62, -0.38],
    [0.86, -0.3],
    [1, -0.1],
    [0.86, -0.08],
    [0.78, 0.1],
    [0.62, 0],
    [0.5, 0.18],
    [0.36, 0.06],
    [0.2, 0.22],
    [0.1, 0.06],
  ]);
  const ear = poly(
    times(u, [
      [-0.1, -0.2],
      [-0.08, -0.36],
      [-0.01, -0.24],
    ]),
  );
  const drawn = union(
    closed(poly(sym(wing)), 0.015 * u),
    ellipse(0, 0.06 * u, 0.13 * u, 0.22 * u),
    circle(0, -0.17 * u, 0.11 * u),
    ear,
    mirror(ear),
  );
  return move(drawn, cx, cy);
}

export function ghost(
  cx: number,
  cy: number,
  h: number,
  { face = true } = {},
): { ghost: Shape; face: Shape } {
  const u = h / 2;
  const b = 0.78 * u;
  // The circles are centered just below the hem at 0.75u, so they cut almost half circles out of
  // it. The arms are joined after that and can't be cut by them.
  const bites = [-0.66, 0, 0.66].map((x) => circle(x * b, 0.78 * u, 0.2 * b));
  const arm = ellipse(-1.02 * b, 0.05 * u, 0.34 * b, 0.14 * b, -35);
  const body = union(
    diff(union(circle(0, -0.25 * u, b), rect(-b, -0.25 * u, 2 * b, u)), ...bites),
    arm,
    mirror(arm),
  );
  // Without a face, the empty shape cuts nothing out of the ghost, and the `face` part is empty as
  // well.
  const look = face
    ? union(
        ellipse(-0.35 * b, -0.32 * u, 0.13 * b, 0.2 * b),
        ellipse(0.35 * b, -0.32 * u, 0.13 * b, 0.2 * b),
        ellipse(0, 0.02 * u, 0.16 * b, 0.22 * b),
      )
    : [];
  return placeParts({ ghost: diff(body, look), face: look }, cx, cy);
}

export function witchHat(cx: number, cy: number, w: number): { hat: Shape; band: Shape } {
  const u = w / 2;
  const tip: Point = [0.5 * u, -0.9 * u];
  const edge = bez([-0.5 * u, 0.3 * u], [-0.3 * u, -0.2 * u], [-0.1 * u, -0.5 * u], tip);
  const cone = poly(bez(tip, [0.2 * u, -0.5 * u], [0.36 * u, -0.1 * u], [0.5 * u, 0.3 * u], edge));
  // Clipping a bar to the cone gives the band the cone's slanted sides. It spans the full width,
  // so the hat consists of two pieces: the top of the cone and the brim.
  const band = inter(cone, rect(-u, 0.12 * u, w, 0.14 * u));
  const hat = diff(union(cone, ellipse(0, 0.32 * u, u, 0.14 * u)), offset(band, 0.012 * u));
  return placeParts({ hat, band }, cx, cy);
}

/** A spider web in a corner: it fills the quarter to the right of and below (cx, cy). */
export function web(cx: number, cy: number, r: number, { t = 0.022 } = {}): Shape {
  const pen = r * t;
  const spokes = Array.from({ length: 7 }, (_, i) => stroke([[0, 0], pol(0, 0, r, 15 * i)], pen));
  const threads = [1, 2, 3, 4].map((k) => {
    // The outermost thread is at 4 / 4.3 = 0.93r, so the spokes reach past it.
    const radius = (r * k) / 4.3;
    const line = [pol(0, 0, radius, 0)];
    for (let i = 0; i < 6; i++) {
      // The control point is nearer to the center than the ends, so the thread sags inward between
      // two spokes. Each curve starts at the last point of `line`, which is why the list begins
      // with a point.
      const sag = pol(0, 0, 0.84 * radius, 15 * i + 7.5);
      quad(line[line.length - 1], sag, pol(0, 0, radius, 15 * (i + 1)), line);
    }
    return stroke(line, pen);
  });
  return move(union(...spokes, ...threads), cx, cy);
}

/** A crescent that opens to the right. */
export function moon(cx: number, cy: number, r: number): Shape {
  return diff(circle(cx, cy, r), circle(cx + 0.42 * r, cy - 0.18 * r, 0.86 * r));
}

/** A sitting cat, seen from behind. */
export function cat(cx: number, cy: number, h: number): Shape {
  const u = h / 2;
  const ear = poly(
    times(u, [
      [-0.32, -0.6],
      [-0.28, -0.98],
      [-0.05, -0.78],
    ]),
  );
  const tail = bez([0.35 * u, 0.85 * u], [0.95 * u, 0.95 * u], [0.95 * u, 0.2 * u], [0.7 * u, 0.05 * u]);
  const drawn = union(
    ellipse(0, 0.35 * u, 0.5 * u, 0.62 * u),
    circle(0, -0.5 * u, 0.33 * u),
    ear,
    mirror(ear),
    stroke(tail, 0.12 * u),
  );
  return move(drawn, cx, cy);
}

/**
 * Each oval is turned along its own direction, and `rot` = -90 puts the first one at the top. Five
 * petals are 72 degrees apart. The hole, 0.2r, is smaller than the middle disc, 0.35r, so a ring
 * is left that holds the petals together.
 */
export function flower(
  cx: number,
  cy: number,
  r: number,
  { petals = 5, hole = true, rot = -90 } = {},
): Shape {
  const ring = Array.from({ length: petals }, (_, i) => {
    const a = rot + (360 * i) / petals;
    return ellipse(...pol(cx, cy, 0.52 * r, a), 0.5 * r, 0.32 * r, a);
  });
  const whole = union(...ring, circle(cx, cy, 0.35 * r));
  return hole ? diff(whole, circle(cx, cy, 0.2 * r)) : whole;
}

/** A sun whose rays don't touch the disc. */
export function sun(cx: number, cy: number, r: number, { rays = 12 } = {}): Shape {
  // A ray is 18 degrees wide at its base. Twelve rays are 30 degrees apart, which leaves 12 free;
  // from 20 rays on the bases meet. The tips reach 1.62r, so the sun is larger than `r` suggests.
  const beams = Array.from({ length: rays }, (_, i) => {
    const a = (360 * i) / rays;
    return poly([pol(cx, cy, 1.15 * r, a - 9), pol(cx, cy, 1.62 * r, a), pol(cx, cy, 1.15 * r, a + 9)]);
  });
  return union(circle(cx, cy, r), ...beams);
}

export function cloud(cx: number, cy: number, w: number): Shape {
  const u = w / 2;
  // The rectangle fills the dips between the circles and gives the cloud a level base at 0.44u,
  // the lowest point of the left circle.
  const drawn = union(
    circle(-0.5 * u, 0.08 * u, 0.36 * u),
    circle(-0.08 * u, -0.18 * u, 0.48 * u),
    circle(0.46 * u, 0.02 * u, 0.4 * u),
    rect(-0.5 * u, 0.02 * u, u, 0.42 * u, 0.1 * u),
  );
  return move(drawn, cx, cy);
}

/** Two mountain peaks. `all` includes the snow. */
export function mountains(
  cx: number,
  cy: number,
  w: number,
  h: number,
): { mountains: Shape; snow: Shape; all: Shape } {
  const sized = (pts: readonly Point[]): Shape => poly(pts.map(([x, y]): Point => [x * w, y * h]));
  const all = union(
    sized([
      [-0.5, 0.5],
      [-0.18, -0.5],
      [0.15, 0.5],
    ]),
    sized([
      [-0.05, 0.5],
      [0.24, -0.18],
      [0.5, 0.5],
    ]),
  );
  const caps = union(
    sized([
      [-0.18, -0.5],
      [-0.27, -0.22],
      [-0.2, -0.28],
      [-0.15, -0.2],
      [-0.1, -0.25],
    ]),
    sized([
      [0.24, -0.18],
      [0.17, 0],
      [0.22, -0.04],
      [0.27, 0],
      [0.3, -0.03],
    ]),
  );
  // The snow is cut out without a gap. Use `all` as a base layer to put the snow on.
  return placeParts({ mountains: diff(all, caps), snow: caps, all }, cx, cy);
}

/** Returns one shape for each band, starting with the outermost. The arch stands on the line y = cy. */
export function rainbow(cx: number, cy: number, w: number, bands = 4, gap = 0): Shape[] {
  const r = w / 2;
  // The bands share the outer 62% of the radius. With w = 100 and 4 bands, each is 7.75 mm wide,
  // and the first runs from 50 to 42.25. A gap of 1 moves its inner edge to 43.25.
  const t = (0.62 * r) / bands;
  return Array.from({ length: bands }, (_, i) => {
    const [ro, ri] = [r - i * t, r - (i + 1) * t + gap];
    // A gap as wide as the band leaves nothing to draw. The empty shape keeps the list at one
    // entry per band.
    if (ri >= ro) return [];
    return stroke(arcPts(cx, cy, (ro + ri) / 2, 180, 360), ro - ri);
  });
}
