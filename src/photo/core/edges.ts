/**
 * Aligns a model's rough mask with the edges in the photo, using a guided filter. Around each pixel, the filter looks
 * for the mix of red, green and blue that comes closest to the mask. That mix has sharp edges wherever the photo has
 * them.
 */

/** Radius of the area around a pixel, as a fraction of the photo's longer side. */
const AROUND = 1 / 150;
/** Color differences (variance) up to this size count as noise. */
const NOISE = 1e-4;
/**
 * How well the colors must match the mask for the filter to be used: not at all below DOUBTFUL, and fully from
 * CERTAIN on. A white product on white matches badly.
 */
const DOUBTFUL = 0.25;
const CERTAIN = 0.75;

type Plane = Float32Array;

const times = (a: Plane, b: Plane): Plane => a.map((value, i) => value * b[i]);

/** Returns the average of the square around each pixel. At the border, only the part inside the picture counts. */
function means(from: Plane, w: number, h: number, r: number): Plane {
  const rows = new Float32Array(w * h);
  const out = new Float32Array(w * h);
  for (let y = 0, row = 0; y < h; y++, row += w) {
    let sum = 0;
    for (let x = 0; x < Math.min(r, w); x++) sum += from[row + x];
    for (let x = 0; x < w; x++) {
      if (x + r < w) sum += from[row + x + r];
      if (x > r) sum -= from[row + x - r - 1];
      rows[row + x] = sum / (Math.min(w - 1, x + r) - Math.max(0, x - r) + 1);
    }
  }
  const sums = new Float64Array(w);
  const add = (y: number, sign: number) => {
    for (let x = 0, i = y * w; x < w; x++, i++) sums[x] += sign * rows[i];
  };
  for (let y = 0; y < Math.min(r, h); y++) add(y, 1);
  for (let y = 0; y < h; y++) {
    if (y + r < h) add(y + r, 1);
    if (y > r) add(y - r - 1, -1);
    const count = Math.min(h - 1, y + r) - Math.max(0, y - r) + 1;
    for (let x = 0, i = y * w; x < w; x++, i++) out[i] = sums[x] / count;
  }
  return out;
}

/**
 * Returns the mask aligned with the edges of the photo. Both are RGBA pixels of the same size, with the mask in the
 * alpha channel.
 */
export function followEdges(
  mask: Uint8ClampedArray,
  photo: Uint8ClampedArray,
  w: number,
  h: number,
): Uint8ClampedArray {
  const r = Math.max(2, Math.round(Math.max(w, h) * AROUND));
  const mean = (plane: Plane) => means(plane, w, h, r);
  const channel = (rgba: Uint8ClampedArray, c: number) =>
    Float32Array.from({ length: w * h }, (_, i) => rgba[i * 4 + c] / 255);
  const [red, green, blue] = [0, 1, 2].map((c) => channel(photo, c));
  const alpha = channel(mask, 3);
  const [mr, mg, mb, ma] = [red, green, blue, alpha].map(mean);
  const [rr, rg, rb] = [red, green, blue].map((other) => mean(times(red, other)));
  const [gg, gb] = [green, blue].map((other) => mean(times(green, other)));
  const bb = mean(times(blue, blue));
  const [ra, ga, ba, aa] = [red, green, blue, alpha].map((other) => mean(times(alpha, other)));

  // For each pixel, the least-squares fit of the mask to the colors around it: three weights, an offset, and how much
  // of the mask the fit explains (1 is all of it).
  const [wr, wg, wb, rest, explained] = Array.from({ length: 5 }, () => new Float32Array(w * h));
  for (let i = 0; i < alpha.length; i++) {
    const a = rr[i] - mr[i] * mr[i] + NOISE;
    const b = rg[i] - mr[i] * mg[i];
    const c = rb[i] - mr[i] * mb[i];
    const d = gg[i] - mg[i] * mg[i] + NOISE;
    const e = gb[i] - mg[i] * mb[i];
    const f = bb[i] - mb[i] * mb[i] + NOISE;
    const x = ra[i] - mr[i] * ma[i];
    const y = ga[i] - mg[i] * ma[i];
    const z = ba[i] - mb[i] * ma[i];
    const [xx, xy, xz] = [d * f - e * e, c * e - b * f, b * e - c * d];
    const [yy, yz, zz] = [a * f - c * c, b * c - a * e, a * d - b * b];
    const determinant = a * xx + b * xy + c * xz;
    wr[i] = (xx * x + xy * y + xz * z) / determinant;
    wg[i] = (xy * x + yy * y + yz * z) / determinant;
    wb[i] = (xz * x + yz * y + zz * z) / determinant;
    rest[i] = ma[i] - wr[i] * mr[i] - wg[i] * mg[i] - wb[i] * mb[i];
    const varied = aa[i] - ma[i] * ma[i];
    explained[i] = varied > 1e-4 ? (wr[i] * x + wg[i] * y + wb[i] * z) / varied : 1;
  }
  const [vr, vg, vb, left, sure] = [wr, wg, wb, rest, explained].map(mean);
  const out = mask.slice();
  for (let i = 0; i < alpha.length; i++) {
    const followed = vr[i] * red[i] + vg[i] * green[i] + vb[i] * blue[i] + left[i];
    const part = Math.min(1, Math.max(0, (sure[i] - DOUBTFUL) / (CERTAIN - DOUBTFUL)));
    out[i * 4 + 3] = 255 * (alpha[i] + (followed - alpha[i]) * part);
  }
  return out;
}
