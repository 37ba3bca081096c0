/**
 * A label raster holds one byte a pixel: the place of its colour in the palette, or BG. Here it is cleaned, in place.
 */
export const BG = 255;
/** Fewer pixels are noise, whatever the picture holds. */
export const LEAST = 4;

/** The 4-neighbours of a pixel that lie inside the picture. */
export function eachSide(pixel: number, w: number, h: number, visit: (other: number) => void): void {
  const x = pixel % w;
  if (x > 0) visit(pixel - 1);
  if (x < w - 1) visit(pixel + 1);
  if (pixel >= w) visit(pixel - w);
  if (pixel < w * (h - 1)) visit(pixel + w);
}

/** A 3 × 3 majority filter: a pixel follows six of its neighbours that agree. */
export function smoothLabels(labels: Uint8Array, w: number, h: number, passes: number): void {
  const around = [-w - 1, -w, -w + 1, -1, 1, w - 1, w, w + 1];
  for (let pass = 0; pass < passes; pass++) {
    const before = labels.slice();
    for (let y = 1; y < h - 1; y++)
      for (let x = 1; x < w - 1; x++) {
        const i = y * w + x;
        // Three that agree with the pixel leave no six others; and of six that agree one is among any three.
        const own = before[i];
        if (before[i - 1] === own && before[i + 1] === own && before[i - w] === own) continue;
        for (let k = 0; k < 3; k++) {
          const label = before[i + around[k]];
          let same = 0;
          for (let n = 0; n < 8; n++) if (before[i + around[n]] === label) same++;
          if (same < 6) continue;
          labels[i] = label;
          break;
        }
      }
  }
}

/** Finds the pieces of equal label that `wanted` picks, in the order of their first pixels. */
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

  /** The pixels of the piece that begins here; null when it was found before. Valid until the next call. */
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

/** The label that most pixels beside the piece have, the lowest of equal ones; -1 without any that counts. */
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

/** How much of a line's square width a dot beside it has at least, and how many of its own widths away it stands at most. */
const DOT = { share: 0.5, away: 3 };
/** With more specks than that a picture is a photo's noise, of which some always lies beside something thin. */
const NOISY = 1000;

/**
 * Marks the pieces under `minArea` pixels that the picture means: they are about as wide as the lines beside them, as the
 * dots of an i, a full stop or the eye of an e in small words.
 */
function dots(labels: Uint8Array, w: number, h: number, minArea: number): Uint8Array {
  const pieceOf = new Int32Array(w * h);
  // How wide each piece's line is, squared; Infinity for what isn't kept. The first number stands for none.
  const square = [Infinity];
  const small: { id: number; pixels: Int32Array }[] = [];
  let specks = 0;
  const found = new Pieces(w, h);
  for (let i = 0; i < labels.length; i++) {
    const pixels = found.from(i, labels);
    if (!pixels) continue;
    const id = square.length;
    for (const pixel of pixels) pieceOf[pixel] = id;
    const kept = pixels.length >= minArea;
    square.push(kept ? lineWidth(pixels, labels, w, h) ** 2 : Infinity);
    if (!kept) specks++;
    if (!kept && pixels.length >= LEAST) small.push({ id, pixels: pixels.slice() });
  }

  const meant = new Uint8Array(w * h);
  // The stem of an i comes before its dot.
  for (const { id, pixels } of small.sort((a, b) => b.pixels.length - a.pixels.length)) {
    const room = Math.ceil(DOT.away * Math.sqrt(pixels.length));
    const box = { left: w, top: Math.floor(pixels[0] / w), right: 0, bottom: 0 };
    for (const pixel of pixels) {
      box.left = Math.min(box.left, pixel % w);
      box.right = Math.max(box.right, pixel % w);
      box.bottom = Math.max(box.bottom, Math.floor(pixel / w));
    }
    const most = pixels.length / DOT.share;
    search: for (let y = Math.max(0, box.top - room); y <= Math.min(h - 1, box.bottom + room); y++)
      for (let x = Math.max(0, box.left - room); x <= Math.min(w - 1, box.right + room); x++) {
        if (square[pieceOf[y * w + x]] > most) continue;
        for (const pixel of pixels) meant[pixel] = 1;
        specks--;
        square[id] = lineWidth(pixels, labels, w, h) ** 2;
        break search;
      }
  }
  return specks > NOISY ? meant.fill(0) : meant;
}

function lineWidth(piece: Int32Array, labels: Uint8Array, w: number, h: number): number {
  let edge = 0;
  for (const pixel of piece)
    eachSide(pixel, w, h, (other) => (edge += labels[other] === labels[pixel] ? 0 : 1));
  return (2 * piece.length) / Math.max(edge, 1);
}

/**
 * Gives pieces under `minArea` pixels the label around them, unless they belong to lines as thin as they are; answers how
 * many changed.
 */
export function despeckle(labels: Uint8Array, w: number, h: number, minArea: number): number {
  const meant = dots(labels, w, h, minArea);
  let changed = 0;
  for (let pass = 0; pass < 3; pass++) {
    const specks: Int32Array[] = [];
    const pieces = new Pieces(w, h);
    for (let i = 0; i < labels.length; i++) {
      const piece = pieces.from(i, labels);
      if (piece && piece.length < minArea && !meant[i]) specks.push(piece.slice());
    }
    let now = 0;
    for (const speck of specks) {
      const own = labels[speck[0]];
      const label = surrounding(speck, labels, w, h, (other) => other !== own);
      if (label < 0) continue;
      for (const pixel of speck) labels[pixel] = label;
      now++;
    }
    changed += now;
    if (now === 0) break;
  }
  return changed;
}

/** False colours lie in strips along edges. What is wider is a small part of the design: a nose, a heart. */
const STRIP = 8;

/** Repaints the pieces of false colours, which have under a part of the design; answers how many. */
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
    let waiting = false;
    const pieces = new Pieces(w, h);
    for (let i = 0; i < labels.length; i++) {
      if (!tiny[labels[i]]) continue;
      const piece = pieces.from(i, labels);
      if (!piece) continue;
      const label = surrounding(piece, labels, w, h, (other) => !tiny[other]);
      if (label < 0) waiting = true;
      else {
        for (const pixel of piece) labels[pixel] = label;
        painted++;
      }
    }
    if (!waiting) break;
  }
  return painted;
}

export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** The design's bounds, right and bottom not included; null without a design. */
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

/** The raster cut to a box, with a border of background around it. */
export function cut(labels: Uint8Array, w: number, box: Box, border: number): Uint8Array {
  const width = box.right - box.left + 2 * border;
  const out = new Uint8Array(width * (box.bottom - box.top + 2 * border)).fill(BG);
  for (let y = box.top; y < box.bottom; y++)
    out.set(labels.subarray(y * w + box.left, y * w + box.right), (y - box.top + border) * width + border);
  return out;
}
