/** Brings a picture to the size that is worked with, and its edges from a blur to a step. */

const LONGEST = 2000;
/** Enlarging more than that only invents outlines. */
const MOST = 2;

/** Small pictures are enlarged: their outlines come out several times truer. */
export function workingSize(w: number, h: number): [W: number, H: number] {
  const k = Math.min(MOST, LONGEST / Math.max(w, h));
  return [Math.max(1, Math.round(w * k)), Math.max(1, Math.round(h * k))];
}

function bicubic(x: number): number {
  const t = Math.abs(x);
  if (t < 1) return 1.5 * t ** 3 - 2.5 * t ** 2 + 1;
  return t < 2 ? -0.5 * t ** 3 + 2.5 * t ** 2 - 4 * t + 2 : 0;
}

/** For each new pixel along one side: the first old pixel that counts, and the weights from there on. */
function weights(from: number, to: number): { first: Int32Array; parts: Float32Array; taps: number } {
  const scale = from / to;
  const wide = Math.max(1, scale);
  const taps = Math.ceil(2 * wide) * 2 + 1;
  const first = new Int32Array(to);
  const parts = new Float32Array(to * taps);
  for (let i = 0; i < to; i++) {
    const centre = (i + 0.5) * scale - 0.5;
    first[i] = Math.ceil(centre - 2 * wide);
    let sum = 0;
    for (let k = 0; k < taps; k++) sum += parts[i * taps + k] = bicubic((first[i] + k - centre) / wide);
    for (let k = 0; k < taps; k++) parts[i * taps + k] /= sum;
  }
  return { first, parts, taps };
}

const inside = (at: number, count: number) => (at < 0 ? 0 : at >= count ? count - 1 : at);

/** Brings straight RGBA to another size. See-through pixels lend no colour to their neighbours. */
export function resample(rgba: Uint8Array, w: number, h: number, W: number, H: number): Uint8Array {
  if (w === W && h === H) return rgba;
  const mixed = new Float32Array(w * h * 4);
  for (let i = 0; i < mixed.length; i += 4) {
    const alpha = rgba[i + 3] / 255;
    for (let c = 0; c < 3; c++) mixed[i + c] = rgba[i + c] * alpha;
    mixed[i + 3] = rgba[i + 3];
  }
  const wide = new Float32Array(W * h * 4);
  const across = weights(w, W);
  for (let y = 0; y < h; y++)
    for (let x = 0; x < W; x++) {
      const out = (y * W + x) * 4;
      for (let k = 0; k < across.taps; k++) {
        const part = across.parts[x * across.taps + k];
        if (part === 0) continue;
        const i = (y * w + inside(across.first[x] + k, w)) * 4;
        wide[out] += mixed[i] * part;
        wide[out + 1] += mixed[i + 1] * part;
        wide[out + 2] += mixed[i + 2] * part;
        wide[out + 3] += mixed[i + 3] * part;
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
      const from = inside(down.first[y] + k, h) * W * 4;
      for (let i = 0; i < row.length; i++) row[i] += wide[from + i] * part;
    }
    for (let i = 0, at = y * W * 4; i < row.length; i += 4, at += 4) {
      const alpha = row[i + 3];
      if (alpha < 0.5) continue;
      const back = alpha < 255 ? 255 / alpha : 1;
      out[at] = row[i] * back;
      out[at + 1] = row[i + 1] * back;
      out[at + 2] = row[i + 2] * back;
      out[at + 3] = alpha;
    }
  }
  return new Uint8Array(out.buffer);
}

/** Two pixels differ when their channels do by more than this in all. */
const DIFFER = 30;

/**
 * Softens a picture without mixing its colours: a pixel between two colours takes the nearer one. A blur would
 * leave fringes there that look like colours of their own.
 */
export function blurRGBA(rgba: Uint8Array, w: number, h: number, radius: number): Uint8Array {
  const out = rgba.slice();
  const pixels = new Uint32Array(rgba.buffer, rgba.byteOffset, w * h);
  const result = new Uint32Array(out.buffer);
  // A see-through edge has the design's full colour and would always pass for the design.
  const shown = rgba.slice();
  for (let i = 0; i < shown.length; i += 4)
    if (rgba[i + 3] < 255) for (let c = 0; c < 3; c++) shown[i + c] = (rgba[i + c] * rgba[i + 3]) / 255;
  const apart = (a: number, b: number) =>
    Math.abs(shown[a * 4] - shown[b * 4]) +
    Math.abs(shown[a * 4 + 1] - shown[b * 4 + 1]) +
    Math.abs(shown[a * 4 + 2] - shown[b * 4 + 2]) +
    Math.abs(shown[a * 4 + 3] - shown[b * 4 + 3]);
  const directions = [radius, radius * w, radius * (w + 1), radius * (w - 1)];
  for (let y = radius; y < h - radius; y++)
    for (let x = radius; x < w - radius; x++) {
      const i = y * w + x;
      let most = DIFFER;
      for (let d = 0; d < 4; d++) {
        const [a, b] = [i - directions[d], i + directions[d]];
        if (pixels[a] === pixels[b]) continue;
        const ab = apart(a, b);
        if (ab <= most) continue;
        const [da, db] = [apart(i, a), apart(i, b)];
        if (da + db > 1.15 * ab + 6) continue;
        most = ab;
        result[i] = pixels[da <= db ? a : b];
      }
    }
  return out;
}
