/** Fits one cubic curve to a stretch of border points. */

export const TOLERANCE: f64 = 0.7;
const SAMPLES: i32 = 14;
/**
 * The fit is improved in up to four rounds. Each entry is the limit after one round: the fit is given up if a sample
 * is farther from the curve. The limits are squared distances, in squares of TOLERANCE.
 */
const ROUND_LIMITS: StaticArray<f64> = [10, 2.5, 1.4, 1];

/** Result of a successful `fit`: the two control points between the curve's ends. */
export let ax: f64 = 0;
export let ay: f64 = 0;
export let bx: f64 = 0;
export let by: f64 = 0;

const sampleX = new StaticArray<f64>(SAMPLES);
const sampleY = new StaticArray<f64>(SAMPLES);
const sampleT = new StaticArray<f64>(SAMPLES);
let samples: i32 = 0;

/**
 * Weight of a slight pull toward a straight line. With few points, a control point without a given direction could
 * otherwise end up anywhere.
 */
const PULL: f64 = 1e-3;

/**
 * Fits a curve from (x0, y0) to (x3, y3) to the border points `from` to `to` - 1. Returns false if no curve stays
 * within the tolerance.
 *
 * `lengths` holds each point's distance along the border. (dx0, dy0) and (dx3, dy3) are the curve's directions at its
 * ends. (0, 0) leaves a direction free, for an end in a corner.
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
  samples = min(SAMPLES, to - from);
  if (samples < 1) {
    // There are no points in between, so use a straight line.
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
  const apart = <f64>(to - from) / <f64>samples;
  const scale = 1 / whole;
  for (let i: i32 = 0; i < samples; i++) {
    const at = from + <i32>((<f64>i + 0.5) * apart);
    sampleX[i] = xs[at];
    sampleY[i] = ys[at];
    sampleT[i] = (lengths[at] - begin) * scale;
  }

  for (let round: i32 = 0; round < ROUND_LIMITS.length; round++) {
    if (!placeHandles(x0, y0, dx0, dy0, x3 - x0, y3 - y0, dx3, dy3)) return false;
    const most = ROUND_LIMITS[round] * TOLERANCE * TOLERANCE;
    const far = farthest(x0, y0, x3, y3, most);
    if (far <= TOLERANCE * TOLERANCE) return !strays(x0, y0, x3, y3, whole);
    if (far > most) return false;
  }
  return false;
}

/**
 * Places the curve's two control points, the handles, by least squares over all samples. The curve starts at (x0, y0)
 * and ends at (x0 + ex, y0 + ey). A handle with a given direction may only move along it. Returns false if it would
 * have to move backward.
 */
function placeHandles(x0: f64, y0: f64, dx0: f64, dy0: f64, ex: f64, ey: f64, dx3: f64, dy3: f64): bool {
  // The terms of the least-squares equations, summed over all samples.
  let aa = PULL;
  let ab: f64 = 0;
  let bb = PULL;
  let aX: f64 = 0;
  let aY: f64 = 0;
  let bX: f64 = 0;
  let bY: f64 = 0;
  for (let i: i32 = 0; i < samples; i++) {
    const t = sampleT[i];
    const s = 1 - t;
    const st = 3 * s * t;
    const a = st * s;
    const b = st * t;
    const end = t * t * t;
    const x = sampleX[i] - x0 - end * ex;
    const y = sampleY[i] - y0 - end * ey;
    aa += a * a;
    ab += a * b;
    bb += b * b;
    aX += a * x;
    aY += a * y;
    bX += b * x;
    bY += b * y;
  }
  const third = Math.sqrt(ex * ex + ey * ey) / 3;
  const free0 = dx0 === 0 && dy0 === 0;
  const free3 = dx3 === 0 && dy3 === 0;
  if (free0) {
    aX += (PULL * ex) / 3;
    aY += (PULL * ey) / 3;
  }
  if (free3) {
    bX += (PULL * ex * 2) / 3;
    bY += (PULL * ey * 2) / 3;
  }
  if (free0 && free3) {
    const whole = aa * bb - ab * ab;
    ax = x0 + (aX * bb - bX * ab) / whole;
    ay = y0 + (aY * bb - bY * ab) / whole;
    bx = x0 + (bX * aa - aX * ab) / whole;
    by = y0 + (bY * aa - aY * ab) / whole;
    return true;
  }
  if (free0) {
    const uX = (aX - ab * ex) / aa;
    const uY = (aY - ab * ey) / aa;
    const b = bb - PULL;
    const rest = dx3 * (ab * uX + b * ex - bX) + dy3 * (ab * uY + b * ey - bY);
    const back = (PULL * third + rest) / (bb - (ab * ab) / aa);
    if (back <= 0) return false;
    bx = x0 + ex - back * dx3;
    by = y0 + ey - back * dy3;
    ax = x0 + uX + (ab / aa) * back * dx3;
    ay = y0 + uY + (ab / aa) * back * dy3;
    return true;
  }
  if (free3) {
    const rest = dx0 * (aX - (ab * bX) / bb) + dy0 * (aY - (ab * bY) / bb);
    const on = (PULL * third + rest) / (aa - (ab * ab) / bb);
    if (on <= 0) return false;
    ax = x0 + on * dx0;
    ay = y0 + on * dy0;
    bx = x0 + (bX - ab * on * dx0) / bb;
    by = y0 + (bY - ab * on * dy0) / bb;
    return true;
  }
  const turned = -ab * (dx0 * dx3 + dy0 * dy3);
  const a = PULL * third + dx0 * (aX - ab * ex) + dy0 * (aY - ab * ey);
  const b = PULL * third - dx3 * (bX - (bb - PULL) * ex) - dy3 * (bY - (bb - PULL) * ey);
  const whole = aa * bb - turned * turned;
  const on = (a * bb - b * turned) / whole;
  const back = (b * aa - a * turned) / whole;
  if (on <= 0 || back <= 0) return false;
  ax = x0 + on * dx0;
  ay = y0 + on * dy0;
  bx = x0 + ex - back * dx3;
  by = y0 + ey - back * dy3;
  return true;
}

/**
 * Whether a control point is so far from its end of the curve, compared to the border, that the curve would form a
 * loop or a spike.
 */
function strays(x0: f64, y0: f64, x3: f64, y3: f64, whole: f64): bool {
  const a = (ax - x0) * (ax - x0) + (ay - y0) * (ay - y0);
  const b = (bx - x3) * (bx - x3) + (by - y3) * (by - y3);
  return max(a, b) > whole * whole * 0.7;
}

/**
 * Returns the largest squared distance of a sample from the curve, or the first one above `limit`. Also moves each
 * sample to the nearest point of the curve, for the next round of fitting.
 */
function farthest(x0: f64, y0: f64, x3: f64, y3: f64, limit: f64): f64 {
  // The coefficients of the curve as a polynomial in t.
  const x1 = 3 * (ax - x0);
  const y1 = 3 * (ay - y0);
  const x2 = 3 * (bx - ax) - x1;
  const y2 = 3 * (by - ay) - y1;
  const cx = x3 - x0 - x1 - x2;
  const cy = y3 - y0 - y1 - y2;
  let most: f64 = 0;
  for (let i: i32 = 0; i < samples; i++) {
    const t = sampleT[i];
    const ex = ((cx * t + x2) * t + x1) * t + x0 - sampleX[i];
    const ey = ((cy * t + y2) * t + y1) * t + y0 - sampleY[i];
    const vx = (3 * cx * t + 2 * x2) * t + x1;
    const vy = (3 * cy * t + 2 * y2) * t + y1;
    const speed2 = vx * vx + vy * vy;
    let off = ex * ex + ey * ey;
    if (speed2 > 1e-9) {
      const along = ex * vx + ey * vy;
      const back = along / speed2;
      off -= along * back;
      sampleT[i] = min(1, max(0, t - back));
    }
    if (off > most) most = off;
    if (off > limit) return off;
  }
  return most;
}
