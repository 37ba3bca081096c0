/** Resizes a picture for tracing and makes its blurred edges sharp. */

const LONGEST_SIDE = 2000;
/** The most that a picture is enlarged. More would only invent details. */
const MOST_ENLARGED = 2;

/**
 * Returns the size at which a picture is traced. Small pictures are enlarged, because that makes their outlines
 * several times more accurate.
 */
export function workingSize(w: number, h: number): [W: number, H: number] {
  const k = Math.min(MOST_ENLARGED, LONGEST_SIDE / Math.max(w, h));
  return [Math.max(1, Math.round(w * k)), Math.max(1, Math.round(h * k))];
}

function bicubic(x: number): number {
  const t = Math.abs(x);
  if (t < 1) return 1.5 * t ** 3 - 2.5 * t ** 2 + 1;
  return t < 2 ? -0.5 * t ** 3 + 2.5 * t ** 2 - 4 * t + 2 : 0;
}

/**
 * For each new pixel along one side: the first old pixel that contributes to it, and the weights of the `taps` old
 * pixels from there on.
 */
function weights(from: number, to: number): { first: Int32Array; parts: Float32Array; taps: number } {
  const scale = from / to;
  const reach = Math.max(1, scale);
  const taps = Math.ceil(2 * reach) * 2 + 1;
  const first = new Int32Array(to);
  const parts = new Float32Array(to * taps);
  for (let i = 0; i < to; i++) {
    const center = (i + 0.5) * scale - 0.5;
    first[i] = Math.ceil(center - 2 * reach);
    let sum = 0;
    for (let k = 0; k < taps; k++) sum += parts[i * taps + k] = bicubic((first[i] + k - center) / reach);
    for (let k = 0; k < taps; k++) parts[i * taps + k] /= sum;
  }
  return { first, parts, taps };
}

const clampIndex = (at: number, count: number) => (at < 0 ? 0 : at >= count ? count - 1 : at);

/** Resizes RGBA pixels with straight alpha. Transparent pixels don't bleed their color into their neighbors. */
export function resample(rgba: Uint8Array, w: number, h: number, W: number, H: number): Uint8Array {
  if (w === W && h === H) return rgba;
  const premultiplied = new Float32Array(w * h * 4);
  for (let i = 0; i < premultiplied.length; i += 4) {
    const alpha = rgba[i + 3] / 255;
    for (let c = 0; c < 3; c++) premultiplied[i + c] = rgba[i + c] * alpha;
    premultiplied[i + 3] = rgba[i + 3];
  }
  const stretched = new Float32Array(W * h * 4);
  const across = weights(w, W);
  for (let y = 0; y < h; y++)
    for (let x = 0; x < W; x++) {
      const out = (y * W + x) * 4;
      for (let k = 0; k < across.taps; k++) {
        const part = across.parts[x * across.taps + k];
        if (part === 0) continue;
        const i = (y * w + clampIndex(across.first[x] + k, w)) * 4;
        stretched[out] += premultiplied[i] * part;
        stretched[out + 1] += premultiplied[i + 1] * part;
        stretched[out + 2] += premultiplied[i + 2] * part;
        stretched[out + 3] += premultiplied[i + 3] * part;
      }
    }
  const out = new Uint8ClampedArray(W * H * 4);
  const down = weights(h, H);
  const row = new Float32Array(W * 4);
  for (let y = 0; y < H; y++) {
    row.fill(0);
    for (let k = 0; k < down.taps; k++) {
      const part = down.parts[y * down.taps + k];
      if (part === 0) continue;
      const from = clampIndex(down.first[y] + k, h) * W * 4;
      for (let i = 0; i < row.length; i++) row[i] += stretched[from + i] * part;
    }
    for (let i = 0, at = y * W * 4; i < row.length; i += 4, at += 4) {
      const alpha = row[i + 3];
      if (alpha < 0.5) continue;
      const unmultiply = alpha < 255 ? 255 / alpha : 1;
      out[at] = row[i] * unmultiply;
      out[at + 1] = row[i + 1] * unmultiply;
      out[at + 2] = row[i + 2] * unmultiply;
      out[at + 3] = alpha;
    }
  }
  return new Uint8Array(out.buffer);
}

/** Two pixels count as different if the differences of their channels add up to more than this. */
const DIFFER = 30;

/**
 * Makes blurred edges sharp: a pixel between two colors takes the nearer one. Otherwise the mixed colors along the
 * edges would count as colors of the design.
 */
export function sharpenEdges(rgba: Uint8Array, w: number, h: number, radius: number): Uint8Array {
  const out = rgba.slice();
  const pixels = new Uint32Array(rgba.buffer, rgba.byteOffset, w * h);
  const result = new Uint32Array(out.buffer);
  // Compare the colors multiplied by their alpha. A translucent edge pixel has the design's full color, and would
  // otherwise always be assigned to the design.
  const premultiplied = rgba.slice();
  for (let i = 0; i < premultiplied.length; i += 4)
    if (rgba[i + 3] < 255)
      for (let c = 0; c < 3; c++) premultiplied[i + c] = (rgba[i + c] * rgba[i + 3]) / 255;
  const difference = (a: number, b: number) =>
    Math.abs(premultiplied[a * 4] - premultiplied[b * 4]) +
    Math.abs(premultiplied[a * 4 + 1] - premultiplied[b * 4 + 1]) +
    Math.abs(premultiplied[a * 4 + 2] - premultiplied[b * 4 + 2]) +
    Math.abs(premultiplied[a * 4 + 3] - premultiplied[b * 4 + 3]);
  const directions = [radius, radius * w, radius * (w + 1), radius * (w - 1)];
  for (let y = radius; y < h - radius; y++)
    for (let x = radius; x < w - radius; x++) {
      const i = y * w + x;
      let greatest = DIFFER;
      for (let d = 0; d < 4; d++) {
        const [a, b] = [i - directions[d], i + directions[d]];
        if (pixels[a] === pixels[b]) continue;
        const ab = difference(a, b);
        if (ab <= greatest) continue;
        const [da, db] = [difference(i, a), difference(i, b)];
        if (da + db > 1.15 * ab + 6) continue;
        greatest = ab;
        result[i] = pixels[da <= db ? a : b];
      }
    }
  return out;
}
