import { BG } from './labels.js';

/** Computes the area inside a sticker's cut line. A mask holds one byte per pixel: 1 if the pixel is set, 0 if not. */

const FAR = 1e20;

/**
 * Returns each pixel's exact squared distance to the nearest set pixel (the distance transform of Felzenszwalb and
 * Huttenlocher).
 */
export function edt(mask: Uint8Array, w: number, h: number): Float64Array {
  const out = new Float64Array(w * h);
  // First pass, along each column: the number of rows to the nearest set pixel.
  for (let i = 0; i < out.length; i++) out[i] = mask[i] ? 0 : i < w ? FAR : out[i - w] + 1;
  for (let i = out.length - w - 1; i >= 0; i--) if (out[i + w] + 1 < out[i]) out[i] = out[i + w] + 1;

  const heights = new Float64Array(w);
  const parabolas = new Int32Array(w);
  const from = new Float64Array(w + 1);
  for (let start = 0; start < out.length; start += w) {
    // Second pass, along each row: the lower envelope of one parabola per pixel.
    let last = -1;
    for (let q = 0; q < w; q++) {
      const rows = out[start + q];
      if (rows >= FAR) continue;
      heights[q] = rows * rows;
      let meet = -Infinity;
      while (last >= 0) {
        const p = parabolas[last];
        meet = (heights[q] + q * q - heights[p] - p * p) / (2 * (q - p));
        if (meet > from[last]) break;
        last--;
      }
      parabolas[++last] = q;
      from[last] = last === 0 ? -Infinity : meet;
    }
    if (last < 0) {
      out.fill(FAR, start, start + w);
      continue;
    }
    from[last + 1] = Infinity;
    for (let q = 0, k = 0; q < w; q++) {
      while (from[k + 1] < q) k++;
      const p = parabolas[k];
      out[start + q] = (q - p) * (q - p) + heights[p];
    }
  }
  return out;
}

function within(distances: Float64Array, r: number): Uint8Array {
  const out = new Uint8Array(distances.length);
  for (let i = 0; i < out.length; i++) if (distances[i] <= r * r) out[i] = 1;
  return out;
}

export function grow(mask: Uint8Array, w: number, h: number, r: number): Uint8Array {
  return within(edt(mask, w, h), r);
}

const inverse = (mask: Uint8Array) => mask.map((set) => 1 - set);

export function shrink(mask: Uint8Array, w: number, h: number, r: number): Uint8Array {
  return inverse(grow(inverse(mask), w, h, r));
}

/**
 * Flood fill: spreads from the pixels on the stack to each direct neighbor that `take` accepts. Returns how many
 * pixels it reached.
 */
function flood(stack: number[], w: number, h: number, take: (pixel: number) => boolean): number {
  let count = 0;
  while (stack.length > 0) {
    const pixel = stack.pop()!;
    count++;
    const x = pixel % w;
    if (x > 0 && take(pixel - 1)) stack.push(pixel - 1);
    if (x < w - 1 && take(pixel + 1)) stack.push(pixel + 1);
    if (pixel >= w && take(pixel - w)) stack.push(pixel - w);
    if (pixel < w * (h - 1) && take(pixel + w)) stack.push(pixel + w);
  }
  return count;
}

export function fillHoles(mask: Uint8Array, w: number, h: number): Uint8Array {
  const out = new Uint8Array(w * h).fill(1);
  const take = (pixel: number) => {
    if (mask[pixel] || !out[pixel]) return false;
    out[pixel] = 0;
    return true;
  };
  const stack: number[] = [];
  const start = (pixel: number) => {
    if (take(pixel)) stack.push(pixel);
  };
  for (let x = 0; x < w; x++) {
    start(x);
    start((h - 1) * w + x);
  }
  for (let y = 0; y < h; y++) {
    start(y * w);
    start(y * w + w - 1);
  }
  flood(stack, w, h, take);
  return out;
}

/**
 * Finds the mask's separate pieces. `ids` holds the piece of each pixel, or -1 where nothing is set. `sizes` holds
 * the number of pixels of each piece.
 */
export function pieces(
  mask: Uint8Array,
  w: number,
  h: number,
): { ids: Int32Array; sizes: number[]; count: number } {
  const ids = new Int32Array(w * h).fill(-1);
  const sizes: number[] = [];
  for (let i = 0; i < mask.length; i++) {
    if (!mask[i] || ids[i] >= 0) continue;
    const id = sizes.length;
    ids[i] = id;
    sizes.push(
      flood([i], w, h, (pixel) => {
        if (!mask[pixel] || ids[pixel] >= 0) return false;
        ids[pixel] = id;
        return true;
      }),
    );
  }
  return { ids, sizes, count: sizes.length };
}

/** Draws a bar with round ends from (ax, ay) to (bx, by) into the mask. */
export function capsule(
  mask: Uint8Array,
  w: number,
  h: number,
  ax: number,
  ay: number,
  bx: number,
  by: number,
  r: number,
): void {
  const [dx, dy] = [bx - ax, by - ay];
  const length2 = dx * dx + dy * dy || 1;
  const [left, right] = [
    Math.max(0, Math.floor(Math.min(ax, bx) - r)),
    Math.min(w - 1, Math.max(ax, bx) + r),
  ];
  const [top, bottom] = [
    Math.max(0, Math.floor(Math.min(ay, by) - r)),
    Math.min(h - 1, Math.max(ay, by) + r),
  ];
  for (let y = top; y <= bottom; y++)
    for (let x = left; x <= right; x++) {
      const t = Math.min(1, Math.max(0, ((x - ax) * dx + (y - ay) * dy) / length2));
      if ((ax + t * dx - x) ** 2 + (ay + t * dy - y) ** 2 <= r * r) mask[y * w + x] = 1;
    }
}

const MOST_EDGE_PIXELS = 3000;

/**
 * Returns the design grown by r pixels, with its holes filled and its pieces joined, so that a single cut line goes
 * around all of it.
 */
export function stickerMask(
  labels: Uint8Array,
  w: number,
  h: number,
  r: number,
  pxPerMm: number,
): Uint8Array {
  const design = labels.map((label) => (label === BG ? 0 : 1));
  let mask = fillHoles(grow(design, w, h, r), w, h);
  const space = r / pxPerMm;
  if (pieces(mask, w, h).count > 1) mask = closeGaps(mask, w, h, 1.5 * space + 2, pxPerMm);
  const bar = Math.max(1.5, (Math.max(2, space) * pxPerMm) / 2);
  if (join(mask, w, h, bar)) mask = fillHoles(mask, w, h);
  return mask;
}

/**
 * Closes the gaps between pieces, with the smallest radius that joins them all. If none does, it uses 1 mm, which
 * closes gaps of up to 2 mm.
 */
function closeGaps(mask: Uint8Array, w: number, h: number, limit: number, pxPerMm: number): Uint8Array {
  const close = (mm: number) => fillHoles(shrink(grow(mask, w, h, mm * pxPerMm), w, h, mm * pxPerMm), w, h);
  const radii = [1, 2, 3.5, 5, limit];
  let first: Uint8Array | undefined;
  for (const mm of radii) {
    if (mm > limit) break;
    const closed = close(mm);
    if (pieces(closed, w, h).count === 1) return closed;
    first ??= closed;
  }
  return first ?? close(1);
}

interface EdgePixel {
  x: number;
  y: number;
  id: number;
  /** The nearest pixel of the pieces already joined, and its squared distance. */
  to?: EdgePixel;
  far: number;
}

/**
 * Joins all pieces with bars: starts with the largest piece and always adds the nearest one. Returns false if there
 * was only one piece.
 */
function join(mask: Uint8Array, w: number, h: number, r: number): boolean {
  const { ids, sizes, count } = pieces(mask, w, h);
  if (count < 2) return false;
  const edge: number[] = [];
  for (let i = 0; i < ids.length; i++) {
    if (ids[i] < 0) continue;
    const x = i % w;
    const inner =
      x > 0 &&
      x < w - 1 &&
      i >= w &&
      i < w * (h - 1) &&
      ids[i - 1] >= 0 &&
      ids[i + 1] >= 0 &&
      ids[i - w] >= 0 &&
      ids[i + w] >= 0;
    if (!inner) edge.push(i);
  }
  const stride = Math.max(1, Math.floor(edge.length / MOST_EDGE_PIXELS));
  const seen = new Uint32Array(count);
  let remaining = edge
    .filter((i) => seen[ids[i]]++ % stride === 0)
    .map((i): EdgePixel => ({ x: i % w, y: Math.floor(i / w), id: ids[i], far: Infinity }));
  let joined = sizes.indexOf(sizes.reduce((a, b) => Math.max(a, b)));
  for (;;) {
    const joinedPixels = remaining.filter(({ id }) => id === joined);
    remaining = remaining.filter(({ id }) => id !== joined);
    if (remaining.length === 0) return true;
    let next = remaining[0];
    for (const pixel of remaining) {
      for (const to of joinedPixels) {
        const far = (pixel.x - to.x) ** 2 + (pixel.y - to.y) ** 2;
        if (far < pixel.far) Object.assign(pixel, { to, far });
      }
      if (pixel.far < next.far) next = pixel;
    }
    capsule(mask, w, h, next.to!.x, next.to!.y, next.x, next.y, r);
    joined = next.id;
  }
}
