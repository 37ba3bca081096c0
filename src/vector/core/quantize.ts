import { PlainError } from '../../base/core/plain_error.js';
import { CLEAR, distancesFrom, SAME, type BackgroundInfo } from './background.js';
import { d2, labOf, type Rgb } from './color.js';
import { BG } from './labels.js';

export const EMPTY_MSG =
  'No design was found in that picture. Use one with a clear shape on a plain background, or choose to keep the background.';

const SEED = 1_234_567;
const SAMPLES = 60_000;
const ROUNDS = 12;
/** A color at most this far (in Lab) from the straight line between its two neighbors is only their blurred edge. */
const FRINGE = 12;
/** JPG artifacts on a dark or vivid background differ from its color by up to this Lab distance. */
const ARTIFACTS = 20;

/** Returns a generator of random numbers from 0 to below 1. The same seed always gives the same numbers. */
export function rng(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** Reduces a picture to a few colors. Returns a label raster and its palette, which starts with the most-used color. */
export function quantize(
  rgba: Uint8Array,
  w: number,
  h: number,
  bg: BackgroundInfo,
  maxColors: number,
  keepBg: boolean,
  dupDE = 10,
): { labels: Uint8Array; palette: Rgb[] } {
  const plain = !keepBg && bg.mode === 'color' ? bg : null;
  const design = new Uint8Array(w * h);
  const distance = plain && distancesFrom(plain.lab);
  let size = 0;
  for (let i = 0; i < design.length; i++) {
    if (rgba[i * 4 + 3] < CLEAR || (plain && distance!(rgba, i * 4) <= plain.thr)) continue;
    design[i] = 1;
    size++;
  }
  if (size < Math.max(16, 0.0005 * w * h)) throw new PlainError(EMPTY_MSG);

  const samples = sample(rgba, w, h, design, size);
  const centers = cluster(samples, Math.min(maxColors, samples.length / 3));
  const labels = merge(rgba, w, h, design, size, centers, plain?.lab ?? null, dupDE);
  return { labels, palette: order(rgba, labels, centers.length / 3) };
}

/**
 * Takes color samples (in Lab) from all over the design. Avoids the blurred edges between colors, if the design has
 * enough flat areas.
 */
function sample(rgba: Uint8Array, w: number, h: number, design: Uint8Array, size: number): Float32Array {
  const flat = new Uint8Array(w * h);
  let count = 0;
  const near = (a: number, b: number) =>
    design[b] === 1 &&
    Math.abs(rgba[a * 4] - rgba[b * 4]) +
      Math.abs(rgba[a * 4 + 1] - rgba[b * 4 + 1]) +
      Math.abs(rgba[a * 4 + 2] - rgba[b * 4 + 2]) <=
      30;
  for (let y = 1; y < h - 1; y++)
    for (let x = 1; x < w - 1; x++) {
      const i = y * w + x;
      if (design[i] && near(i, i - 1) && near(i, i + 1) && near(i, i - w) && near(i, i + w)) {
        flat[i] = 1;
        count++;
      }
    }
  const enough = count >= Math.max(64, 0.05 * size);
  const pool = enough ? flat : design;
  const stride = Math.max(1, Math.floor((enough ? count : size) / SAMPLES));
  const out = new Float32Array(Math.ceil((enough ? count : size) / stride) * 3);
  for (let i = 0, seen = 0, at = 0; i < pool.length; i++) {
    if (!pool[i] || seen++ % stride !== 0) continue;
    labOf(rgba[i * 4], rgba[i * 4 + 1], rgba[i * 4 + 2], out, at);
    at += 3;
  }
  return out;
}

/** Finds the main colors with k-means: k-means++ picks the first centers, and Lloyd's algorithm improves them. */
function cluster(samples: Float32Array, K: number): Float64Array {
  const count = samples.length / 3;
  const centers = new Float64Array(K * 3);
  const random = rng(SEED);
  const take = (k: number, from: ArrayLike<number>, i: number) => {
    for (let c = 0; c < 3; c++) centers[k * 3 + c] = from[i * 3 + c];
  };
  take(0, samples, Math.floor(random() * count));
  const near = new Float64Array(count).fill(Infinity);
  for (let k = 1; k < K; k++) {
    let total = 0;
    for (let i = 0; i < count; i++) {
      near[i] = Math.min(near[i], d2(samples, i * 3, centers, (k - 1) * 3));
      total += near[i];
    }
    if (total === 0) {
      take(k, centers, 0);
      continue;
    }
    let rest = random() * total;
    let chosen = 0;
    while (chosen < count - 1 && (rest -= near[chosen]) > 0) chosen++;
    take(k, samples, chosen);
  }

  const member = new Uint8Array(count);
  for (let round = 1; round <= 12; round++) {
    const sums = new Float64Array(K * 4);
    let moved = false;
    for (let i = 0; i < count; i++) {
      let [best, least] = [0, Infinity];
      for (let k = 0; k < K; k++) {
        const far = d2(samples, i * 3, centers, k * 3);
        if (far < least) [best, least] = [k, far];
      }
      if (member[i] !== best) moved = true;
      member[i] = best;
      for (let c = 0; c < 3; c++) sums[best * 4 + c] += samples[i * 3 + c];
      sums[best * 4 + 3]++;
    }
    for (let k = 0; k < K; k++)
      if (sums[k * 4 + 3] > 0)
        for (let c = 0; c < 3; c++) centers[k * 3 + c] = sums[k * 4 + c] / sums[k * 4 + 3];
    if (round >= 4 && !moved) break;
  }
  return centers;
}

const bin = (rgba: Uint8Array, i: number) =>
  ((rgba[i] >> 2) << 12) | ((rgba[i + 1] >> 2) << 6) | (rgba[i + 2] >> 2);

/**
 * Gives every pixel of the design the nearest remaining color, or the background's label if the background is nearer.
 */
function assign(
  labels: Uint8Array,
  bins: Int32Array,
  centers: Float64Array,
  remaining: readonly number[],
  background: Float64Array | null,
): void {
  const UNKNOWN = 254;
  const known = new Uint8Array(1 << 18).fill(UNKNOWN);
  const lab = new Float64Array(3);
  const nearest = (key: number) => {
    labOf(((key >> 12) << 2) + 2, (((key >> 6) & 63) << 2) + 2, ((key & 63) << 2) + 2, lab);
    let [best, least] = [BG, Infinity];
    for (const k of remaining) {
      const far = d2(lab, 0, centers, k * 3);
      if (far < least) [best, least] = [k, far];
    }
    return background && d2(lab, 0, background, 0) < least ? BG : best;
  };
  for (let i = 0; i < labels.length; i++) {
    const key = bins[i];
    if (key < 0) continue;
    if (known[key] === UNKNOWN) known[key] = nearest(key);
    labels[i] = known[key];
  }
}

/** Counts the pixels of each label, those at an edge, and how often each two labels touch. */
function survey(labels: Uint8Array, w: number, h: number) {
  const sizes = new Uint32Array(256);
  const edge = new Uint32Array(256);
  const pairs = new Uint32Array(256 * 256);
  const last = w * (h - 1);
  for (let i = 0, x = 0; i < labels.length; i++, x = x === w - 1 ? 0 : x + 1) {
    const own = labels[i];
    sizes[own]++;
    const right = x < w - 1 ? labels[i + 1] : own;
    const below = i < last ? labels[i + w] : own;
    if (right !== own) {
      pairs[own * 256 + right]++;
      pairs[right * 256 + own]++;
    }
    if (below !== own) {
      pairs[own * 256 + below]++;
      pairs[below * 256 + own]++;
    }
    if (
      right !== own ||
      below !== own ||
      (x > 0 && labels[i - 1] !== own) ||
      (i >= w && labels[i - w] !== own)
    )
      edge[own]++;
  }
  return { sizes, edge, pairs };
}

/**
 * Labels the picture, and removes the colors that aren't the design's own: duplicates, blurred edges, JPG artifacts
 * and colors with hardly any pixels. Removes one color per round.
 */
function merge(
  rgba: Uint8Array,
  w: number,
  h: number,
  design: Uint8Array,
  size: number,
  centers: Float64Array,
  background: Float64Array | null,
  dupDE: number,
): Uint8Array {
  const bins = new Int32Array(w * h);
  for (let i = 0; i < bins.length; i++) bins[i] = design[i] ? bin(rgba, i * 4) : -1;
  const labels = new Uint8Array(w * h).fill(BG);
  let remaining = Array.from({ length: centers.length / 3 }, (_, k) => k);
  assign(labels, bins, centers, remaining, background);

  for (let round = 0; round < ROUNDS && remaining.length > 1; round++) {
    const { sizes, edge, pairs } = survey(labels, w, h);
    let drop = -1;
    const twins = closest(centers, remaining, dupDE);
    if (twins) {
      const [a, b] = twins;
      drop = sizes[a] < sizes[b] ? a : b;
      const stays = drop === a ? b : a;
      const both = sizes[a] + sizes[b];
      if (both > 0)
        for (let c = 0; c < 3; c++)
          centers[stays * 3 + c] =
            (centers[stays * 3 + c] * sizes[stays] + centers[drop * 3 + c] * sizes[drop]) / both;
    } else {
      const isFringe = (k: number): boolean => {
        // JPG artifacts around the design are close to the background's color and scattered in tiny pieces.
        const fromBackground = background ? Math.sqrt(d2(centers, k * 3, background, 0)) : Infinity;
        if (fromBackground < SAME && edge[k] * 8 > sizes[k]) return true;
        if (edge[k] * 2 <= sizes[k]) return false;
        if (fromBackground < ARTIFACTS) return true;
        const touched = [...remaining, ...(background ? [BG] : [])]
          .filter((other) => other !== k && pairs[k * 256 + other] > 0)
          .sort((a, b) => pairs[k * 256 + b] - pairs[k * 256 + a] || a - b);
        if (touched.length < 2) return false;
        const [A, B] = touched.map((label) =>
          label === BG ? background! : centers.subarray(label * 3, label * 3 + 3),
        );
        return isBetween(centers.subarray(k * 3, k * 3 + 3), A, B);
      };
      for (const k of remaining)
        if ((sizes[k] < 0.001 * size || isFringe(k)) && (drop < 0 || sizes[k] < sizes[drop])) drop = k;
    }
    if (drop < 0) break;
    remaining = remaining.filter((k) => k !== drop);
    assign(labels, bins, centers, remaining, background);
  }
  return labels;
}

/** Returns the two remaining colors that are closest to each other, or null if no two are closer than the limit. */
function closest(
  centers: Float64Array,
  remaining: readonly number[],
  limit: number,
): [number, number] | null {
  let found: [number, number] | null = null;
  let least = limit * limit;
  remaining.forEach((a, i) => {
    for (const b of remaining.slice(i + 1)) {
      const far = d2(centers, a * 3, centers, b * 3);
      if (far < least) [found, least] = [[a, b], far];
    }
  });
  return found;
}

/** Whether F lies near the segment from A to B, and not at its ends. */
function isBetween(F: ArrayLike<number>, A: ArrayLike<number>, B: ArrayLike<number>): boolean {
  const along = [0, 1, 2].reduce((sum, c) => sum + (F[c] - A[c]) * (B[c] - A[c]), 0);
  const t = along / (d2(A, 0, B, 0) || 1);
  if (t <= 0.05 || t >= 0.95) return false;
  const on = [0, 1, 2].map((c) => A[c] + t * (B[c] - A[c]));
  return d2(F, 0, on, 0) < FRINGE * FRINGE;
}

/**
 * Renumbers the labels, so that the most-used one comes first. Returns the palette: the mean color of each label's
 * pixels.
 */
function order(rgba: Uint8Array, labels: Uint8Array, K: number): Rgb[] {
  const sums = new Float64Array(K * 4);
  for (let i = 0; i < labels.length; i++) {
    const k = labels[i];
    if (k === BG) continue;
    for (let c = 0; c < 3; c++) sums[k * 4 + c] += rgba[i * 4 + c];
    sums[k * 4 + 3]++;
  }
  const used = Array.from({ length: K }, (_, k) => k)
    .filter((k) => sums[k * 4 + 3] > 0)
    .sort((a, b) => sums[b * 4 + 3] - sums[a * 4 + 3] || a - b);
  const renumbered = new Uint8Array(256).fill(BG);
  used.forEach((k, i) => (renumbered[k] = i));
  for (let i = 0; i < labels.length; i++) labels[i] = renumbered[labels[i]];
  const mean = (k: number, c: number) => Math.round(sums[k * 4 + c] / sums[k * 4 + 3]);
  return used.map((k): Rgb => [mean(k, 0), mean(k, 1), mean(k, 2)]);
}
