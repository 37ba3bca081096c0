/**
 * Converts pictures to model inputs, and model outputs to masks and pixels. Tensors are planar: first all red values,
 * then all green, then all blue.
 */
type Three = readonly [number, number, number];

export function toTensor(
  rgba: ArrayLike<number>,
  w: number,
  h: number,
  mean: Three,
  std: Three,
): Float32Array {
  const plane = w * h;
  const out = new Float32Array(3 * plane);
  for (let c = 0; c < 3; c++)
    for (let i = 0; i < plane; i++) out[c * plane + i] = (rgba[i * 4 + c] / 255 - mean[c]) / std[c];
  return out;
}

function rangeOf(data: ArrayLike<number>, count: number): [low: number, high: number] {
  let [low, high] = [Infinity, -Infinity];
  for (let i = 0; i < count; i++) {
    if (data[i] < low) low = data[i];
    if (data[i] > high) high = data[i];
  }
  return [low, high];
}

/** Whether a model's output is the same for every pixel. A graphics card that has failed returns such outputs. */
export function isFlat(data: ArrayLike<number>, count: number): boolean {
  return !differ(rangeOf(data, count));
}

const differ = ([low, high]: [low: number, high: number]) => high - low > 1e-6;

export function toMask(data: ArrayLike<number>, count: number, post: string): Uint8ClampedArray {
  const out = new Uint8ClampedArray(count);
  if (post === 'sigmoid') {
    for (let i = 0; i < count; i++) out[i] = Math.round(255 / (1 + Math.exp(-data[i])));
    return out;
  }
  const range = rangeOf(data, count);
  const [low, high] = range;
  if (differ(range))
    for (let i = 0; i < count; i++) out[i] = Math.round(((data[i] - low) / (high - low)) * 255);
  return out;
}

/**
 * Returns the alpha values with firmer edges: nearly transparent pixels become transparent, and nearly solid ones
 * solid.
 */
export function refineAlpha(alpha: ArrayLike<number>, low = 0.06, high = 0.94): Uint8ClampedArray {
  const [from, to] = [255 * low, 255 * high];
  return Uint8ClampedArray.from({ length: alpha.length }, (_, i) => {
    const t = Math.min(1, Math.max(0, (alpha[i] - from) / (to - from)));
    return Math.round(255 * t * t * (3 - 2 * t));
  });
}

const float = new Float32Array(1);
const bits = new Uint32Array(float.buffer);

/**
 * Converts to half precision (16 bits). Ties are rounded away from zero, as they were when the models were exported.
 */
export function toHalf(value: number): number {
  float[0] = value;
  const sign = (bits[0] >>> 16) & 0x8000;
  const exponent = ((bits[0] >>> 23) & 0xff) - 112;
  const fraction = bits[0] & 0x7fffff;
  if (exponent <= 0) {
    if (exponent < -10) return sign;
    const shift = 14 - exponent;
    return sign | (((fraction | 0x800000) + (1 << (shift - 1))) >> shift);
  }
  if (exponent >= 31) return sign | 0x7c00 | (exponent === 143 && fraction ? 0x200 : 0);
  const half = sign | (exponent << 10) | (fraction >> 13);
  return fraction & 0x1000 ? half + 1 : half;
}

export function fromHalf(half: number): number {
  const sign = half & 0x8000 ? -1 : 1;
  const exponent = (half >> 10) & 31;
  const fraction = half & 1023;
  if (exponent === 0) return sign * fraction * 2 ** -24;
  if (exponent === 31) return fraction ? NaN : sign * Infinity;
  return sign * (1 + fraction / 1024) * 2 ** (exponent - 15);
}

export function halfArray(values: ArrayLike<number>): Uint16Array {
  return Uint16Array.from(values, toHalf);
}

export function floatArray(halves: ArrayLike<number>): Float32Array {
  return Float32Array.from(halves, fromHalf);
}
