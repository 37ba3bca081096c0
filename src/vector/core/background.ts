import { d2, labOf, type Rgb } from './color.js';

export type BackgroundInfo =
  /** `alpha`: the picture is transparent around its design. `none`: it has no plain background. */
  | { mode: 'alpha' | 'none' }
  /** A plain color. `thr` is the Lab distance from it up to which a pixel is background. */
  | { mode: 'color'; color: Rgb; lab: Float64Array; thr: number };

/** Pixels with less alpha than this are background. */
export const CLEAR = 128;
/**
 * Pixels within a certain Lab distance of the background's color are background. This distance is LEAST for a perfectly
 * even background, and up to SAME for an uneven one.
 */
export const SAME = 12;
const LEAST = 6;

/** Yields the pixels of a narrow band along the picture's four edges. */
function* border(w: number, h: number): Generator<number> {
  const bandWidth = Math.max(1, Math.min(3, Math.floor(Math.min(w, h) / 50)));
  for (let y = 0; y < h; y++) {
    const isWholeRow = y < bandWidth || y >= h - bandWidth;
    for (let x = 0; x < w; x++) {
      if (!isWholeRow && x === bandWidth && w - bandWidth > bandWidth) x = w - bandWidth;
      yield y * w + x;
    }
  }
}

const bin = (rgba: Uint8Array, i: number) =>
  ((rgba[i] >> 4) << 8) | ((rgba[i + 1] >> 4) << 4) | (rgba[i + 2] >> 4);

/** Looks for a plain background along the picture's border. */
export function findBackground(rgba: Uint8Array, w: number, h: number): BackgroundInfo {
  const band = [...border(w, h)].map((pixel) => pixel * 4);
  const opaque = band.filter((i) => rgba[i + 3] >= CLEAR);
  if (band.length - opaque.length >= band.length / 4) return { mode: 'alpha' };

  const counts = new Uint32Array(4096);
  for (const i of opaque) counts[bin(rgba, i)]++;
  const fullest = counts.indexOf(counts.reduce((most, count) => Math.max(most, count), 0));
  const mostFrequent = opaque.filter((i) => bin(rgba, i) === fullest);
  const mean = (channel: number) =>
    Math.round(mostFrequent.reduce((sum, i) => sum + rgba[i + channel], 0) / mostFrequent.length);
  const color: Rgb = [mean(0), mean(1), mean(2)];

  const lab = new Float64Array(3);
  labOf(...color, lab);
  const distance = distancesFrom(lab);
  const near = opaque.filter((i) => distance(rgba, i) <= SAME);
  if (near.length < 0.6 * band.length) return { mode: 'none' };
  // Pale colors of the design can be close to the background, too. So the limit depends on how even the background
  // is.
  const uneven = near.map((i) => distance(rgba, i)).toSorted((a, b) => a - b)[Math.floor(near.length * 0.95)];
  return { mode: 'color', color, lab, thr: Math.min(SAME, Math.max(LEAST, 1.5 * uneven + 3)) };
}

/**
 * Returns a function that computes a pixel's Lab distance from one color. It caches the results, because pictures
 * repeat their colors.
 */
export function distancesFrom(lab: Float64Array): (rgba: Uint8Array, i: number) => number {
  const known = new Float32Array(1 << 24);
  const pixel = new Float64Array(3);
  return (rgba, i) => {
    const color = (rgba[i] << 16) | (rgba[i + 1] << 8) | rgba[i + 2];
    if (known[color] === 0) {
      labOf(rgba[i], rgba[i + 1], rgba[i + 2], pixel);
      known[color] = Math.sqrt(d2(pixel, 0, lab, 0)) + 1;
    }
    return known[color] - 1;
  };
}
