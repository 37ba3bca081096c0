/** Fits one cubic curve to a stretch of border points. */

export const TOLERANCE: f64 = 0.7;
const SAMPLES: i32 = 20;

/** The curve's control points after a fit that succeeded. */
export let ax: f64 = 0;
export let ay: f64 = 0;
export let bx: f64 = 0;
export let by: f64 = 0;

const sampleX = new StaticArray<f64>(SAMPLES);
const sampleY = new StaticArray<f64>(SAMPLES);
const sampleT = new StaticArray<f64>(SAMPLES);
let samples: i32 = 0;

/** Up to four unknowns, each row followed by its right side. */
const rows = new StaticArray<f64>(4 * 5);
const inX = new StaticArray<f64>(4);
const inY = new StaticArray<f64>(4);

function addEquation(parts: StaticArray<f64>, unknowns: i32, rest: f64): void {
  for (let i: i32 = 0; i < unknowns; i++) {
    for (let j: i32 = 0; j < unknowns; j++) rows[i * 5 + j] += parts[i] * parts[j];
    rows[i * 5 + 4] += parts[i] * rest;
  }
}

function solve(unknowns: i32): bool {
  for (let i: i32 = 0; i < unknowns; i++) {
    const pivot = rows[i * 5 + i];
    if (pivot < 1e-9) return false;
    for (let k: i32 = 0; k < unknowns; k++) {
      if (k === i) continue;
      const part = rows[k * 5 + i] / pivot;
      if (part === 0) continue;
      for (let j = i; j < unknowns; j++) rows[k * 5 + j] -= part * rows[i * 5 + j];
      rows[k * 5 + 4] -= part * rows[i * 5 + 4];
    }
  }
  for (let i: i32 = 0; i < unknowns; i++) rows[i * 5 + 4] /= rows[i * 5 + i];
  return true;
}

/**
 * Fits a curve from (x0, y0) to (x3, y3) to the points from..to (the end not included). `lengths` tells how far
 * along the border each lies. A direction of (0, 0) is free: the curve starts or ends in a corner there.
 */
export function fit(
  xs: Float64Array,
  ys: Float64Array,
  lengths: Float64Array,
  from: i32,
  to: i32,
  x0: f64,
  y0: f64,
  dx0: f64,
  dy0: f64,
  x3: f64,
  y3: f64,
  dx3: f64,
  dy3: f64,
): bool {
  const chord = Math.sqrt((x3 - x0) * (x3 - x0) + (y3 - y0) * (y3 - y0));
  const free0 = dx0 === 0 && dy0 === 0;
  const free3 = dx3 === 0 && dy3 === 0;
  samples = min(SAMPLES, to - from);
  if (samples < 1) {
    // So short that its ends say it all.
    ax = x0 + (x3 - x0) / 3;
    ay = y0 + (y3 - y0) / 3;
    bx = x3 - (x3 - x0) / 3;
    by = y3 - (y3 - y0) / 3;
    return true;
  }
  const begin =
    lengths[from] - Math.sqrt((xs[from] - x0) * (xs[from] - x0) + (ys[from] - y0) * (ys[from] - y0));
  const last = to - 1;
  const end =
    lengths[last] + Math.sqrt((xs[last] - x3) * (xs[last] - x3) + (ys[last] - y3) * (ys[last] - y3));
  const whole = end - begin;
  if (whole <= 0) return false;
  for (let i: i32 = 0; i < samples; i++) {
    const at = from + <i32>(((<f64>i + 0.5) * <f64>(to - from)) / <f64>samples);
    sampleX[i] = xs[at];
    sampleY[i] = ys[at];
    sampleT[i] = (lengths[at] - begin) / whole;
  }

  const first = free0 ? 2 : 1;
  const unknowns = first + (free3 ? 2 : 1);
  for (let round: i32 = 0; round < 4; round++) {
    for (let i: i32 = 0; i < 20; i++) rows[i] = 0;
    for (let i: i32 = 0; i < samples; i++) {
      const t = sampleT[i];
      const s = 1 - t;
      const b1 = 3 * t * s * s;
      const b2 = 3 * t * t * s;
      let b0 = s * s * s;
      let b3 = t * t * t;
      inX[0] = b1;
      inY[0] = 0;
      if (free0) {
        inX[1] = 0;
        inY[1] = b1;
      } else {
        inX[0] = b1 * dx0;
        inY[0] = b1 * dy0;
        b0 += b1;
      }
      if (free3) {
        inX[first] = b2;
        inY[first] = 0;
        inX[first + 1] = 0;
        inY[first + 1] = b2;
      } else {
        inX[first] = -b2 * dx3;
        inY[first] = -b2 * dy3;
        b3 += b2;
      }
      addEquation(inX, unknowns, sampleX[i] - b0 * x0 - b3 * x3);
      addEquation(inY, unknowns, sampleY[i] - b0 * y0 - b3 * y3);
    }
    // With few points a free handle could lie anywhere: a faint pull holds it near the straight line.
    const pull = 1e-3;
    for (let i: i32 = 0; i < unknowns; i++) rows[i * 5 + i] += pull;
    if (free0) {
      rows[4] += pull * (x0 + (x3 - x0) / 3);
      rows[9] += pull * (y0 + (y3 - y0) / 3);
    } else rows[4] += (pull * chord) / 3;
    if (free3) {
      rows[first * 5 + 4] += pull * (x3 - (x3 - x0) / 3);
      rows[first * 5 + 9] += pull * (y3 - (y3 - y0) / 3);
    } else rows[first * 5 + 4] += (pull * chord) / 3;
    if (!solve(unknowns)) return false;

    if (free0) {
      ax = rows[4];
      ay = rows[9];
    } else {
      if (rows[4] <= 0) return false;
      ax = x0 + rows[4] * dx0;
      ay = y0 + rows[4] * dy0;
    }
    if (free3) {
      bx = rows[first * 5 + 4];
      by = rows[first * 5 + 9];
    } else {
      if (rows[first * 5 + 4] <= 0) return false;
      bx = x3 - rows[first * 5 + 4] * dx3;
      by = y3 - rows[first * 5 + 4] * dy3;
    }

    const far = farthest(x0, y0, x3, y3);
    if (far <= TOLERANCE * TOLERANCE) return !strays(x0, y0, x3, y3, whole);
    // Moving the samples along the curve helps a little each time, never that much.
    if (far > 36 * TOLERANCE * TOLERANCE || (round > 0 && far > 4 * TOLERANCE * TOLERANCE)) return false;
  }
  return false;
}

/** A handle longer than the border itself makes a loop or a spike. */
function strays(x0: f64, y0: f64, x3: f64, y3: f64, whole: f64): bool {
  const a = (ax - x0) * (ax - x0) + (ay - y0) * (ay - y0);
  const b = (bx - x3) * (bx - x3) + (by - y3) * (by - y3);
  return max(a, b) > whole * whole * 0.7;
}

/** The largest square distance of a sample from the curve; moves each sample to its nearest place on the way. */
function farthest(x0: f64, y0: f64, x3: f64, y3: f64): f64 {
  let most: f64 = 0;
  for (let i: i32 = 0; i < samples; i++) {
    const t = sampleT[i];
    const s = 1 - t;
    const ex = s * s * s * x0 + 3 * t * s * s * ax + 3 * t * t * s * bx + t * t * t * x3 - sampleX[i];
    const ey = s * s * s * y0 + 3 * t * s * s * ay + 3 * t * t * s * by + t * t * t * y3 - sampleY[i];
    const vx = 3 * (s * s * (ax - x0) + 2 * t * s * (bx - ax) + t * t * (x3 - bx));
    const vy = 3 * (s * s * (ay - y0) + 2 * t * s * (by - ay) + t * t * (y3 - by));
    const speed2 = vx * vx + vy * vy;
    const along = ex * vx + ey * vy;
    const off = speed2 > 1e-9 ? ex * ex + ey * ey - (along * along) / speed2 : ex * ex + ey * ey;
    if (off > most) most = off;
    if (speed2 > 1e-9) sampleT[i] = min(1, max(0, t - along / speed2));
  }
  return most;
}
