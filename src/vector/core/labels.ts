/** A label raster holds one byte per pixel: the index of its color in the palette, or BG for the background. */
export const BG = 255;
/** A piece with fewer pixels than this is always noise. */
export const LEAST = 4;

/** Calls `visit` for the pixels to the left, to the right, above and below that lie inside the picture. */
export function eachSide(pixel: number, w: number, h: number, visit: (other: number) => void): void {
  const x = pixel % w;
  if (x > 0) visit(pixel - 1);
  if (x < w - 1) visit(pixel + 1);
  if (pixel >= w) visit(pixel - w);
  if (pixel < w * (h - 1)) visit(pixel + w);
}

/** A 3 × 3 majority filter: a pixel takes the label that at least six of its eight neighbors have. */
export function smoothLabels(labels: Uint8Array, w: number, h: number, passes: number): void {
  const around = [-w - 1, -w, -w + 1, -1, 1, w - 1, w, w + 1];
  for (let pass = 0; pass < passes; pass++) {
    const before = labels.slice();
    for (let y = 1; y < h - 1; y++)
      for (let x = 1; x < w - 1; x++) {
        const i = y * w + x;
        // Two shortcuts: if three neighbors have the pixel's own label, no six others can agree. And if six agree, at
        // least one of them is among any three.
        const own = before[i];
        if (before[i - 1] === own && before[i + 1] === own && before[i - w] === own) continue;
        for (let k = 0; k < 3; k++) {
          const label = before[i + around[k]];
          let agreeing = 0;
          for (let n = 0; n < 8; n++) if (before[i + around[n]] === label) agreeing++;
          if (agreeing < 6) continue;
          labels[i] = label;
          break;
        }
      }
  }
}

/** Finds the connected pieces of equal label, each one only once. */
export class Pieces {
  private readonly seen: Uint8Array;
  private readonly stack: Int32Array;

  constructor(
    private readonly w: number,
    private readonly h: number,
  ) {
    this.seen = new Uint8Array(w * h);
    this.stack = new Int32Array(w * h);
  }

  /**
   * Returns the pixels of the piece around `start`, or null if that piece was found before. The next call overwrites
   * them.
   */
  from(start: number, labels: Uint8Array): Int32Array | null {
    const { w, h, seen, stack } = this;
    if (seen[start]) return null;
    const label = labels[start];
    const last = w * (h - 1);
    let count = 1;
    seen[start] = 1;
    stack[0] = start;
    for (let next = 0; next < count; next++) {
      const pixel = stack[next];
      const x = pixel % w;
      if (x > 0 && !seen[pixel - 1] && labels[pixel - 1] === label) seen[(stack[count++] = pixel - 1)] = 1;
      if (x < w - 1 && !seen[pixel + 1] && labels[pixel + 1] === label)
        seen[(stack[count++] = pixel + 1)] = 1;
      if (pixel >= w && !seen[pixel - w] && labels[pixel - w] === label)
        seen[(stack[count++] = pixel - w)] = 1;
      if (pixel < last && !seen[pixel + w] && labels[pixel + w] === label)
        seen[(stack[count++] = pixel + w)] = 1;
    }
    return stack.subarray(0, count);
  }
}

/**
 * Returns the label that most pixels next to the piece have, or -1 if there are none. Only labels that `counts`
 * accepts are considered.
 */
function surrounding(
  piece: ArrayLike<number>,
  labels: Uint8Array,
  w: number,
  h: number,
  counts: (label: number) => boolean,
): number {
  const found = new Uint32Array(256);
  for (let i = 0; i < piece.length; i++)
    eachSide(piece[i], w, h, (other) => {
      if (counts(labels[other])) found[labels[other]]++;
    });
  const most = found.reduce((a, b) => Math.max(a, b), 0);
  return most === 0 ? -1 : found.indexOf(most);
}

/**
 * Tells which small pieces are dots of the design, such as that of an i. There must be a line at most `away` times the
 * dot's width away. The dot must have at least `share` times the area of a square as wide as that line.
 */
const DOT = { share: 0.5, away: 3 };
/**
 * A picture with more specks than this is a noisy photo, where some noise always lies next to a thin line. So none of
 * its specks counts as a dot.
 */
const NOISY = 1000;

/**
 * Marks the pieces under `minArea` pixels that belong to the design: the dot of an i, a period, or the hole of an e
 * in small text. They are about as wide as the lines next to them.
 */
function findDots(labels: Uint8Array, w: number, h: number, minArea: number): Uint8Array {
  const pieceOf = new Int32Array(w * h);
  // The squared line width of each piece; Infinity for pieces that aren't kept. Index 0 stands for no piece.
  const squareWidths = [Infinity];
  const small: { id: number; pixels: Int32Array }[] = [];
  let specks = 0;
  const found = new Pieces(w, h);
  for (let i = 0; i < labels.length; i++) {
    const pixels = found.from(i, labels);
    if (!pixels) continue;
    const id = squareWidths.length;
    for (const pixel of pixels) pieceOf[pixel] = id;
    const isKept = pixels.length >= minArea;
    squareWidths.push(isKept ? lineWidth(pixels, labels, w, h) ** 2 : Infinity);
    if (!isKept) specks++;
    if (!isKept && pixels.length >= LEAST) small.push({ id, pixels: pixels.slice() });
  }

  const isDot = new Uint8Array(w * h);
  // Start with the largest: the stem of a small i has to be marked before its dot, which needs a line next to it.
  for (const { id, pixels } of small.sort((a, b) => b.pixels.length - a.pixels.length)) {
    const reach = Math.ceil(DOT.away * Math.sqrt(pixels.length));
    const box = { left: w, top: Math.floor(pixels[0] / w), right: 0, bottom: 0 };
    for (const pixel of pixels) {
      box.left = Math.min(box.left, pixel % w);
      box.right = Math.max(box.right, pixel % w);
      box.bottom = Math.max(box.bottom, Math.floor(pixel / w));
    }
    const widest = pixels.length / DOT.share;
    search: for (let y = Math.max(0, box.top - reach); y <= Math.min(h - 1, box.bottom + reach); y++)
      for (let x = Math.max(0, box.left - reach); x <= Math.min(w - 1, box.right + reach); x++) {
        if (squareWidths[pieceOf[y * w + x]] > widest) continue;
        for (const pixel of pixels) isDot[pixel] = 1;
        specks--;
        squareWidths[id] = lineWidth(pixels, labels, w, h) ** 2;
        break search;
      }
  }
  return specks > NOISY ? isDot.fill(0) : isDot;
}

function lineWidth(piece: Int32Array, labels: Uint8Array, w: number, h: number): number {
  let edge = 0;
  for (const pixel of piece)
    eachSide(pixel, w, h, (other) => (edge += labels[other] === labels[pixel] ? 0 : 1));
  return (2 * piece.length) / Math.max(edge, 1);
}

/**
 * Removes specks: gives pieces under `minArea` pixels the label around them, unless they are dots. Returns how many
 * pieces changed.
 */
export function despeckle(labels: Uint8Array, w: number, h: number, minArea: number): number {
  const isDot = findDots(labels, w, h, minArea);
  let changed = 0;
  for (let pass = 0; pass < 3; pass++) {
    const specks: Int32Array[] = [];
    const pieces = new Pieces(w, h);
    for (let i = 0; i < labels.length; i++) {
      const piece = pieces.from(i, labels);
      if (piece && piece.length < minArea && !isDot[i]) specks.push(piece.slice());
    }
    let changedNow = 0;
    for (const speck of specks) {
      const own = labels[speck[0]];
      const label = surrounding(speck, labels, w, h, (other) => other !== own);
      if (label < 0) continue;
      for (const pixel of speck) labels[pixel] = label;
      changedNow++;
    }
    changed += changedNow;
    if (changedNow === 0) break;
  }
  return changed;
}

/**
 * A false color comes from blurred edges, and lies along them in strips up to this wide (in pixels). Anything wider
 * is a small part of the design, such as a nose or a heart.
 */
const STRIP = 8;

/**
 * Removes the false colors that cover less than `frac` of the design: their pieces get the label around them. `K` is
 * the number of colors. Returns how many pieces changed.
 */
export function dropTinyColours(labels: Uint8Array, w: number, h: number, K: number, frac: number): number {
  const sizes = new Uint32Array(256);
  for (const label of labels) sizes[label]++;
  const design = labels.length - sizes[BG];
  const tiny = new Uint8Array(256);
  for (let k = 0; k < K; k++) if (sizes[k] > 0 && sizes[k] < frac * design) tiny[k] = 1;
  const found = new Pieces(w, h);
  for (let i = 0; i < labels.length; i++) {
    const piece = tiny[labels[i]] ? found.from(i, labels) : null;
    if (piece && lineWidth(piece, labels, w, h) > STRIP) tiny[labels[i]] = 0;
  }
  const count = tiny.reduce((sum, one) => sum + one, 0);
  if (count === 0 || count >= K) return 0;

  let painted = 0;
  for (let round = 0; round < 6; round++) {
    let isUnfinished = false;
    const pieces = new Pieces(w, h);
    for (let i = 0; i < labels.length; i++) {
      if (!tiny[labels[i]]) continue;
      const piece = pieces.from(i, labels);
      if (!piece) continue;
      const label = surrounding(piece, labels, w, h, (other) => !tiny[other]);
      if (label < 0) isUnfinished = true;
      else {
        for (const pixel of piece) labels[pixel] = label;
        painted++;
      }
    }
    if (!isUnfinished) break;
  }
  return painted;
}

export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** Returns the design's bounding box, or null if there is only background. `right` and `bottom` lie just outside. */
export function boundsOf(labels: Uint8Array, w: number, h: number): Box | null {
  const box = { left: w, top: h, right: 0, bottom: 0 };
  for (let y = 0, i = 0; y < h; y++)
    for (let x = 0; x < w; x++, i++) {
      if (labels[i] === BG) continue;
      if (x < box.left) box.left = x;
      if (x >= box.right) box.right = x + 1;
      if (y < box.top) box.top = y;
      box.bottom = y + 1;
    }
  return box.right > 0 ? box : null;
}

/** Returns the part of the raster inside a box, with `border` pixels of background on each side. */
export function crop(labels: Uint8Array, w: number, box: Box, border: number): Uint8Array {
  const width = box.right - box.left + 2 * border;
  const out = new Uint8Array(width * (box.bottom - box.top + 2 * border)).fill(BG);
  for (let y = box.top; y < box.bottom; y++)
    out.set(labels.subarray(y * w + box.left, y * w + box.right), (y - box.top + border) * width + border);
  return out;
}
