import { d2, labOf, type Rgb } from './colour.js';

export type BackgroundInfo =
  /** The picture is see-through around its design, or has no plain background. */
  | { mode: 'alpha' | 'none' }
  /** A plain colour, with the Lab distance up to which a pixel belongs to it. */
  | { mode: 'color'; color: Rgb; lab: Float64Array; thr: number };

/** Pixels with less alpha are background. */
export const CLEAR = 128;
/** Lab distances up to which a colour may still be the paper's: in an uneven picture, and in any. */
export const SAME = 12;
const LEAST = 6;

/** The pixels along the picture's four edges, each once. */
function* border(w: number, h: number): Generator<number> {
  const wide = Math.max(1, Math.min(3, Math.floor(Math.min(w, h) / 50)));
  for (let y = 0; y < h; y++) {
    const whole = y < wide || y >= h - wide;
    for (let x = 0; x < w; x++) {
      if (!whole && x === wide && w - wide > wide) x = w - wide;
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
  const same = opaque.filter((i) => bin(rgba, i) === fullest);
  const mean = (channel: number) =>
    Math.round(same.reduce((sum, i) => sum + rgba[i + channel], 0) / same.length);
  const color: Rgb = [mean(0), mean(1), mean(2)];

  const lab = new Float64Array(3);
  labOf(...color, lab);
  const distance = distancesFrom(lab);
  const near = opaque.filter((i) => distance(rgba, i) <= SAME);
  if (near.length < 0.6 * band.length) return { mode: 'none' };
  // Pale colours of the design are near the paper too: only what looks like its border goes.
  const uneven = near.map((i) => distance(rgba, i)).toSorted((a, b) => a - b)[Math.floor(near.length * 0.95)];
  return { mode: 'color', color, lab, thr: Math.min(SAME, Math.max(LEAST, 1.5 * uneven + 3)) };
}

/** Lab distances from one colour. Pictures repeat their colours: each is worked out once. */
export function distancesFrom(lab: Float64Array): (rgba: Uint8Array, i: number) => number {
  const known = new Float32Array(1 << 24);
  const pixel = new Float64Array(3);
  return (rgba, i) => {
    const colour = (rgba[i] << 16) | (rgba[i + 1] << 8) | rgba[i + 2];
    if (known[colour] === 0) {
      labOf(rgba[i], rgba[i + 1], rgba[i + 2], pixel);
      known[colour] = Math.sqrt(d2(pixel, 0, lab, 0)) + 1;
    }
    return known[colour] - 1;
  };
}
