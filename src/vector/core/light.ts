import { CLEAR } from './background.js';

/** Number of samples along each side of the picture. */
const GRID = 96;
/** Width of the picture's border, in samples. */
const BORDER_WIDTH = 2;
const BORDER_SAMPLES = GRID ** 2 - (GRID - 2 * BORDER_WIDTH) ** 2;
/**
 * The paper's color is estimated in several rounds. Each entry is the greatest difference in any color channel at
 * which a sample still counts as paper in that round.
 */
const LIMITS = [80, 40, 20, 20, 14, 14, 14];
/** The first rounds use only the picture's border, where a drawing always shows its paper. */
const BORDER_ROUNDS = 3;
/** Uneven light darkens all color channels alike: their factors differ by less than TINT, and none is below DARKEST. */
const [TINT, DARKEST] = [0.1, 0.35];
/** Even a flat page varies by this much (of 255) in a JPG. Nothing is corrected below that. */
const LEAST_DROP = 10;

/** Side length, in pixels, of the blocks that are corrected by one factor. */
const BLOCK = 8;

type Surface = (x: number, y: number) => number;

/**
 * Evens out the light on a photographed drawing. The paper is always darker on one side, and would otherwise be
 * traced as a color of the design. Returns `rgba` itself if the picture is no such photo.
 */
export function evenLight(rgba: Uint8Array, w: number, h: number): Uint8Array {
  const paper = paperOf(rgba, w, h);
  if (!paper) return rgba;
  const places = [-1, -0.5, 0, 0.5, 1].flatMap((y) => [-1, -0.5, 0, 0.5, 1].map((x) => [x, y] as const));
  const best = paper.map((channel) => Math.max(...places.map(([x, y]) => channel(x, y))));
  const light = places.map(([x, y]) => paper.map((channel, c) => channel(x, y) / best[c]!));
  const darkest = Math.min(...light.flat());
  const drop = Math.max(...light.flatMap((parts) => parts.map((part, c) => best[c]! * (1 - part))));
  const isLight = light.every((parts) => Math.max(...parts) - Math.min(...parts) < TINT);
  if (!isLight || darkest < DARKEST || drop < LEAST_DROP) return rgba;

  const out = new Uint8ClampedArray(rgba);
  for (let top = 0; top < h; top += BLOCK)
    for (let left = 0; left < w; left += BLOCK) {
      const factors = paper.map(
        (channel, c) => best[c]! / channel((2 * left + BLOCK) / w - 1, (2 * top + BLOCK) / h - 1),
      );
      for (let y = top; y < Math.min(h, top + BLOCK); y++)
        for (let x = left; x < Math.min(w, left + BLOCK); x++)
          for (let c = 0, i = (y * w + x) * 4; c < 3; c++) out[i + c] = rgba[i + c] * factors[c]!;
    }
  return new Uint8Array(out.buffer);
}

/**
 * Estimates the color of the empty paper everywhere in the picture. Returns one function per color channel, of x and
 * y from -1 to 1, or null if the border shows no paper.
 */
function paperOf(rgba: Uint8Array, w: number, h: number): Surface[] | null {
  const samples = Array.from({ length: GRID * GRID }, (_, n) => {
    const [column, row] = [n % GRID, Math.floor(n / GRID)];
    const [x, y] = [Math.floor(((column + 0.5) * w) / GRID), Math.floor(((row + 0.5) * h) / GRID)];
    const isOutside = Math.min(column, row, GRID - 1 - column, GRID - 1 - row) < BORDER_WIDTH;
    return { x: (2 * x) / w - 1, y: (2 * y) / h - 1, i: (y * w + x) * 4, isOutside };
  }).filter(({ i }) => rgba[i + 3] >= CLEAR);
  const border = samples.filter(({ isOutside }) => isOutside);

  let found = [0, 1, 2].map((c): Surface => {
    const middle = border.map(({ i }) => rgba[i + c]).toSorted((a, b) => a - b)[border.length >> 1]!;
    return () => middle;
  });
  for (const [round, limit] of LIMITS.entries()) {
    const used = (round < BORDER_ROUNDS ? border : samples).filter(({ x, y, i }) =>
      found.every((channel, c) => Math.abs(channel(x, y) - rgba[i + c]) <= limit),
    );
    if (used.filter(({ isOutside }) => isOutside).length < 0.6 * BORDER_SAMPLES) return null;
    found = [0, 1, 2].map((c) => surface(used.map(({ x, y, i }) => [x, y, rgba[i + c]])));
  }
  return found;
}

/** The powers of x and y in each term of a polynomial of degree 4. Light doesn't change more sharply than that. */
const POWERS = [0, 1, 2, 3, 4].flatMap((sum) =>
  Array.from({ length: sum + 1 }, (_, y) => [sum - y, y] as const),
);
const terms = (x: number, y: number): number[] => POWERS.map(([a, b]) => x ** a * y ** b);
/** A slight pull that keeps the surface flat where a large design hides the paper. */
const FLAT = 1e-3;

/** Finds the smooth surface closest to the values, by least squares. */
function surface(values: readonly (readonly [x: number, y: number, value: number])[]): Surface {
  const size = POWERS.length;
  const rows = POWERS.map(([a, b], r) => {
    const row = new Float64Array(size + 1);
    if (a + b > 2) row[r] = FLAT * values.length;
    return row;
  });
  for (const [x, y, value] of values) {
    const at = [...terms(x, y), value];
    for (let r = 0; r < size; r++) for (let c = 0; c <= size; c++) rows[r]![c] += at[r]! * at[c]!;
  }
  for (const [r, row] of rows.entries()) {
    const pivot = row[r] || 1;
    for (let c = 0; c <= size; c++) row[c] /= pivot;
    for (const other of rows) {
      const part = other[r];
      if (other !== row) for (let c = 0; c <= size; c++) other[c] -= part * row[c];
    }
  }
  return (x, y) =>
    Math.min(
      255,
      terms(x, y).reduce((sum, term, r) => sum + term * rows[r]![size], 0),
    );
}
