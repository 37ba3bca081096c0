import * as A from './art.js';
import * as G from './geom.js';
import type { Point, Shape } from './geom.js';
import * as T from './text.js';

/** Common colors of vinyl and cardstock. */
const C = {
  red: '#c62828',
  darkRed: '#8e1b22',
  green: '#2e7d32',
  darkGreen: '#1b5e20',
  gold: '#c9a227',
  white: '#ffffff',
  black: '#1f1f1f',
  silver: '#9ea7b0',
  blue: '#1e63b5',
  navy: '#1c2c5b',
  sky: '#6cb4ee',
  ice: '#cfe8f7',
  pink: '#ec5f8c',
  blush: '#f5b8c8',
  rose: '#b5174e',
  purple: '#6a3fa0',
  lavender: '#b9a3dd',
  orange: '#ef7d1a',
  yellow: '#f5c518',
  brown: '#7a4a24',
  tan: '#d8b98a',
  cream: '#f3e9d2',
  teal: '#11847e',
  mint: '#7fd1b9',
  gray: '#6b7280',
  charcoal: '#33373d',
  peach: '#f6a77f',
  coral: '#f0645a',
} as const;

export interface DesignLayer {
  name: string;
  /** "#rrggbb" */
  color: string;
  shape: Shape;
  /**
   * Set if owners may also cut this layer out and glue it on, instead of engraving it. Its lines then have to be wide
   * enough for that.
   */
  cut?: true;
}

/** The size of a text in the drawing, for the warnings about text that is too small to cut. */
export interface SetWords {
  /** Area of the text's smallest piece, such as a dot or an accent. */
  smallestPiece: number;
  /** Height and font of the text. Missing for text on a circle. */
  fitted?: { h: number; font: string };
  /** Entries of a list for which the drawing has no room. */
  over?: readonly string[];
}

/** The texts of the design that is being drawn. `renderTemplate` empties the list first and reads it afterwards. */
const notes: SetWords[] = [];

function note(words: Shape, fitted?: SetWords['fitted']): Shape {
  const smallestPiece = Math.min(...G.pieces(words).map(([outer]) => G.area([outer])));
  if (words.length > 0) notes.push({ smallestPiece, fitted });
  return words;
}

function L(name: string, color: string, shape: Shape): DesignLayer {
  return { name, color, shape };
}

/** Returns a text on one line, as large as the box allows. */
function fit(
  str: string,
  font: string,
  x: number,
  y: number,
  w: number,
  h: number,
  options: T.Cleaning & T.Fitting = {},
): Shape {
  const words = T.clean(str, font, options);
  const s = T.fitText(words, font, x, y, w, h, options);
  if (s.length === 0) return s;
  return note(s, { h: G.bbox(s).h, font });
}

/** Like `fit`, but makes the text smaller if it would otherwise stick out of the shape `room`. */
function within(room: Shape, ...[str, font, x, y, w, h, options = {}]: Parameters<typeof fit>): Shape {
  const words = T.fitText(T.clean(str, font, options), font, x, y, w, h, options);
  const [cx, cy] = [x + w * (options.ax ?? 0.5), y + h * (options.ay ?? 0.5)];
  const isInside = (k: number): boolean => G.area(G.diff(G.scale(words, k, cx, cy), room)) < 0.01;
  let [fits, most] = [isInside(1) ? 1 : 0, 1];
  for (let i = 0; i < 6 && fits < 1; i++) {
    const k = (fits + most) / 2;
    if (isInside(k)) fits = k;
    else most = k;
  }
  const k = fits || 0.5;
  return fit(str, font, cx - (cx - x) * k, cy - (cy - y) * k, w * k, h * k, {
    ...options,
    maxSize: (options.maxSize ?? Infinity) * k,
  });
}

/** Moves `s` in the direction (dx, dy), just far enough to be `gap` mm away from `from`. */
function clear(s: Shape, from: Shape, [dx, dy]: Point, gap = 1.2): Shape {
  const around = G.offset(from, gap);
  const isClear = (d: number): boolean => G.inter(G.move(s, dx * d, dy * d), around).length === 0;
  if (s.length === 0 || isClear(0)) return s;
  let [near, far] = [0, 1];
  while (!isClear(far) && far < 500) [near, far] = [far, 2 * far];
  while (far - near > 0.1) {
    const d = (near + far) / 2;
    if (isClear(d)) far = d;
    else near = d;
  }
  return G.move(s, dx * far, dy * far);
}

/** Returns the font size, in mm per em, of a text that was fitted into a box. */
function sizeOf(words: Shape, str: string, font: string, spacing?: number): number {
  return G.bbox(words).w / T.width(str, font, 1, spacing);
}

/**
 * Returns a list of names, one below the other from `y` on and `step` mm apart. All are centered and have the same
 * font size.
 */
function list(
  names: readonly string[],
  font: string,
  y: number,
  w: number,
  h: number,
  step: number,
  options: T.Cleaning = {},
): Shape[] {
  const rows = names.map((name) => T.clean(name, font, options)).filter((name) => name !== '');
  const size = Math.min(...rows.map((name) => sizeOf(T.fitText(name, font, 0, 0, w, h), name, font)));
  let above: Shape = [];
  return rows.map((name, i) => {
    const row = on(name, font, size, 0, y + step * i + (h + T.capHeight(font, size)) / 2);
    // Keep the accents in this row away from the row above.
    return (above = clear(row, above, [0, 1]));
  });
}

/** Returns a text on a baseline, centered at `cx`. `size` is in mm per em. */
function on(str: string, font: string, size: number, cx: number, baseline: number): Shape {
  const s = T.line(T.clean(str, font), font, size).shape;
  const box = G.bbox(s);
  return note(G.move(s, cx - box.cx, baseline), { h: box.h, font });
}

interface ArcOptions extends T.Cleaning, T.ArcSetting {
  /** Greatest distance of the text from the center, in mm. Accents and descenders count, too. */
  inside?: number;
}

/** Returns a text along a circle. `size` is in mm per em. */
function arc(
  str: string,
  font: string,
  cx: number,
  cy: number,
  r: number,
  size: number,
  options: ArcOptions = {},
): Shape {
  return note(T.arcText(T.clean(str, font, options), font, cx, cy, r, size, options));
}

/** Like `arc`, but small enough to span at most `maxDeg` degrees. */
function arcFit(
  str: string,
  font: string,
  cx: number,
  cy: number,
  r: number,
  size: number,
  maxDeg: number,
  options: ArcOptions = {},
): Shape {
  const words = T.clean(str, font, options);
  if (words === '') return [];
  const textWidth = T.width(words, font, size, options.spacing ?? 0.04);
  const draw = (radius: number): Shape => {
    const maxWidth = (maxDeg * Math.PI * radius) / 180;
    return T.arcText(
      words,
      font,
      cx,
      cy,
      radius,
      textWidth > maxWidth ? (size * maxWidth) / textWidth : size,
      options,
    );
  };
  const excess = farthest(draw(r), cx, cy) - (options.inside ?? Infinity);
  return note(draw(excess > 0 ? r - excess : r));
}

const farthest = (s: Shape, cx: number, cy: number): number =>
  Math.max(0, ...s.flatMap((path) => path.map(({ X, Y }) => Math.hypot(X / G.K - cx, Y / G.K - cy))));

/** Removes the slivers and tiny pieces that remain when another shape is cut out of this one. */
function sturdy(s: Shape): Shape {
  const left = G.pieces(A.opened(s, 0.4));
  const most = Math.max(...left.map(G.area));
  return left.filter((piece) => G.area(piece) > 0.02 * most).flat();
}

/** Fills the holes of a shape. */
function solid(s: Shape): Shape {
  return G.union(G.pieces(s).map(([outer]) => outer));
}

/**
 * Returns a shape without holes to put behind `s`. It reaches `d` mm beyond `s`, and gaps under about 2 × `close` are
 * filled.
 */
function backing(s: Shape, d: number, close = 0): Shape {
  return solid(close ? G.offset(G.offset(s, d + close), -close) : G.offset(s, d));
}

function joined(s: Shape): boolean {
  return G.pieces(s).length < 2;
}

const MOST_BARS = 30;

/**
 * Connects loose pieces with bars `w` mm wide, so that nothing falls out of a cut. Pieces that only touch, or are
 * connected by less than about half of `w`, are loose too.
 */
function joinAll(s: Shape, w = 3): Shape {
  const whole = tieAll(s, w);
  const cores = G.pieces(G.offset(whole, -0.3 * w)).filter(([outer]) => G.area([outer]) > w * w);
  return cores.length < 2 ? whole : G.union(whole, tieAll(cores.flat(), w));
}

function tieAll(s: Shape, w: number): Shape {
  let out = s;
  for (let i = 0; i < MOST_BARS; i++) {
    const outers = G.pieces(out).map(([outer]) => outer);
    if (outers.length < 2) break;
    out = G.union(out, tie(outers, w));
  }
  return out;
}

/** Returns a bar from the smallest piece to its nearest neighbor. */
function tie(outers: Shape, w: number): Shape {
  const areas = outers.map((outer) => G.area([outer]));
  const smallest = areas.indexOf(Math.min(...areas));
  const samples = outers.map((outer) => {
    const step = Math.max(1, Math.floor(outer.length / 160));
    return outer.filter((_, i) => i % step === 0).map(({ X, Y }): Point => [X / G.K, Y / G.K]);
  });
  let [from, to, least]: [Point, Point, number] = [[0, 0], [0, 0], Infinity];
  samples.forEach((others, i) => {
    if (i === smallest) return;
    for (const a of samples[smallest]) {
      for (const b of others) {
        const apart = Math.hypot(b[0] - a[0], b[1] - a[1]);
        if (apart < least) [from, to, least] = [a, b, apart];
      }
    }
  });
  // Pieces that touch in a point have no direction between them, so any will do.
  const [ux, uy] = least > 0 ? [(to[0] - from[0]) / least, (to[1] - from[1]) / least] : [1, 0];
  const bite = 0.6 * w;
  return G.stroke(
    [
      [from[0] - ux * bite, from[1] - uy * bite],
      [to[0] + ux * bite, to[1] + uy * bite],
    ],
    w,
  );
}

/**
 * Returns a single piece that lies under all parts, to glue them on. Without it, parts cut from cardstock would fall
 * apart.
 */
function under(...parts: Shape[]): Shape {
  return joinAll(G.offset(G.offset(G.union(...parts), 0.6), -0.6), 2.5);
}

/** Returns a ring to hang a piece by: a hole of radius `r` with a rim `w` mm wide. */
function hangRing(cx: number, cy: number, r: number, w: number): Shape {
  return G.ringShape(cx, cy, r + w, r);
}

export interface Stakes {
  n?: number;
  w?: number;
  len?: number;
  /** Distance of the outer stakes from the edges of the design, as a share of its width. */
  inset?: number;
  /** How far the stakes reach up into the design, in mm. */
  overlap?: number;
}

/** Returns the pointed stakes under a cake topper. Each one is long enough to reach the part of the design above it. */
function stakes(s: Shape, { n = 2, w = 6, len = 70, inset = 0.22, overlap = 6 }: Stakes = {}): Shape {
  const b = G.bbox(s);
  return G.union(
    ...Array.from({ length: n }, (_, i) => {
      const x = n === 1 ? b.cx : b.x + b.w * inset + (b.w * (1 - 2 * inset) * i) / (n - 1);
      const above = G.bbox(G.inter(s, G.rect(x - w / 2, b.y, w, b.h)));
      const top = above.empty ? b.y1 - overlap : Math.max(above.y1 - overlap, above.y + 0.5);
      return G.poly([
        [x - w / 2, top],
        [x + w / 2, top],
        [x + w / 2, b.y1 + len - w],
        [x, b.y1 + len],
        [x - w / 2, b.y1 + len - w],
      ]);
    }),
  );
}

/** Returns a design with its stakes, always in one piece. */
function onStakes(bk: Shape, options: Stakes = {}): Shape {
  const w = options.w ?? 6;
  const b = G.bbox(bk);
  const standing = G.union(bk, stakes(bk, options));
  const bar = G.rect(b.x + 0.12 * b.w, b.y1 - 0.9 * w, 0.76 * b.w, 0.9 * w, 0.3 * w);
  return joinAll(joined(standing) ? standing : G.union(standing, bar), 4);
}

/** Arranges the shapes in rows. Each is centered in a cell as large as the largest shape. */
function grid(shapes: readonly Shape[], cols: number, gap = 4): Shape[] {
  const boxes = shapes.map(G.bbox);
  const w = Math.max(...boxes.map((b) => b.w));
  const h = Math.max(...boxes.map((b) => b.h));
  return shapes.map((s, i) => {
    const b = boxes[i];
    const [x, y] = [(i % cols) * (w + gap), Math.floor(i / cols) * (h + gap)];
    return G.move(s, x + (w - b.w) / 2 - b.x, y + (h - b.h) / 2 - b.y);
  });
}

/** The functions that template files draw with. */
export const kit = {
  notes,
  G,
  T,
  A,
  C,
  fit,
  within,
  list,
  on,
  clear,
  arc,
  arcFit,
  solid,
  sturdy,
  backing,
  joined,
  joinAll,
  under,
  hangRing,
  stakes,
  onStakes,
  L,
  grid,
};
export type TemplateKit = typeof kit;
