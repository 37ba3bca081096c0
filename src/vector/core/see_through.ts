import { CLEAR } from './background.js';
import { eachSide, Pieces } from './labels.js';

/**
 * Pixels with less alpha than this are practically invisible. There is an edge where alpha differs by more than this
 * between the two sides of a pixel.
 */
const FAINT = 40;
const OPAQUE = 230;
/** Width of an edge, in pixels, on either side of its middle. */
const REACH = 3;
/** Translucent areas below this share of the picture are ignored: they are the soft fringe of a cut-out photo. */
const SMALLEST = 1e-4;

const [EDGE, AREA, NOTHING] = [0, 1, 2];

/**
 * Makes the translucent areas of a design opaque, in the color that they show on white, and removes its soft shadows
 * and glows. An area of the design has an even alpha or ends at an edge. A shadow has a single color and fades out.
 */
export function solid(rgba: Uint8Array, w: number, h: number): Uint8Array {
  const alpha = new Uint8Array(w * h);
  let [design, shadow, translucent] = [0, 0, 0];
  for (let i = 0; i < alpha.length; i++) {
    alpha[i] = rgba[i * 4 + 3];
    if (alpha[i] >= OPAQUE) design++;
    else if (alpha[i] >= FAINT) translucent++;
  }
  const least = SMALLEST * w * h;
  if (translucent < least) return rgba;

  // For each pixel, the alpha that it would have if the design covered it completely (`full`), and if the design
  // didn't cover it at all (`none`).
  const full = new Uint8Array(w * h).fill(255);
  const none = new Uint8Array(w * h);
  const cover = (level: Uint8Array, { pixels, edge }: Part) => {
    for (const pixel of pixels) level[pixel] = alpha[pixel];
    for (const [pixel, beside] of edge) level[pixel] = beside;
  };
  const out = rgba.slice();
  const kinds = kindsOf(alpha, w, h);
  const soft: Part[] = [];
  const pieces = new Pieces(w, h);
  for (let i = 0; i < alpha.length; i++) {
    const pixels = kinds[i] === AREA ? pieces.from(i, kinds) : null;
    if (!pixels || pixels.length < least) continue;
    const counts = new Uint32Array(256);
    for (const pixel of pixels) counts[alpha[pixel]]++;
    const opaque = counts.subarray(OPAQUE).reduce((sum, n) => sum + n, 0);
    if (opaque > 0.1 * pixels.length) continue;
    const part = partOf(pixels, alpha, kinds, w, h);
    const even = counts.reduce((sum, n) => sum + (n > 0.1 * pixels.length ? n : 0), 0);
    if (even > 0.8 * pixels.length || part.falls > part.fades) {
      cover(full, part);
      evenOut(out, pixels);
      design += pixels.length;
    } else if (opaque === 0) soft.push({ ...part, pixels: pixels.slice() });
  }
  for (const part of soft) {
    // A soft part that touches a translucent area of the design is no shadow, but a place where such areas overlap.
    const isInside = !part.isOpen && [...part.edge.keys()].some((pixel) => full[pixel] < 255);
    if (isInside) cover(full, part);
    else if (evenOut(out, part.pixels)) {
      cover(none, part);
      for (const pixel of part.pixels) if (alpha[pixel] >= CLEAR) shadow++;
    }
  }
  // If most of the design is soft, such as smoke or a watercolor, it is no shadow and stays.
  if (shadow > design) none.fill(0);

  for (let i = 0; i < alpha.length; i++) {
    if (full[i] === 255 && none[i] === 0) continue;
    const part = (alpha[i] - none[i]) / Math.max(1, full[i] - none[i]);
    out[i * 4 + 3] = Math.round(255 * Math.min(1, Math.max(0, part)));
    if (full[i] === 255) continue;
    const ink = Math.max(alpha[i], full[i]) / 255;
    for (let c = i * 4; c < i * 4 + 3; c++) out[c] = Math.round(255 + (out[c] - 255) * ink);
  }
  return out;
}

function kindsOf(alpha: Uint8Array, w: number, h: number): Uint8Array {
  const kinds = new Uint8Array(w * h);
  for (let y = 0, i = 0; y < h; y++)
    for (let x = 0; x < w; x++, i++) {
      const across = x > 0 && x < w - 1 ? alpha[i + 1] - alpha[i - 1] : 0;
      const down = y > 0 && y < h - 1 ? alpha[i + w] - alpha[i - w] : 0;
      const isEdge = across * across + down * down > FAINT * FAINT;
      kinds[i] = isEdge ? EDGE : alpha[i] < FAINT ? NOTHING : AREA;
    }
  return kinds;
}

/** Greatest error, per color channel, that the file's rounding causes in translucent pixels. */
const ROUNDED = 4;

/**
 * Evens out colors that differ only by the file's rounding. That error changes with alpha, so a fading area would
 * otherwise come out in stripes. Returns whether the area has a single color.
 */
function evenOut(rgba: Uint8Array, pixels: Int32Array): boolean {
  let others = 0;
  for (let c = 0; c < 3; c++) {
    const mean = Math.round(pixels.reduce((sum, pixel) => sum + rgba[pixel * 4 + c], 0) / pixels.length);
    for (const pixel of pixels)
      if (Math.abs(rgba[pixel * 4 + c] - mean) <= ROUNDED) rgba[pixel * 4 + c] = mean;
      else others++;
  }
  return others < 0.3 * pixels.length;
}

interface Part {
  pixels: Int32Array;
  /** The pixels of the edge around the part, each with the alpha that the part has next to it. */
  edge: Map<number, number>;
  /** In how many pixels of the edge the alpha drops sharply, and in how many it fades. */
  falls: number;
  fades: number;
  /** Whether the part fades out completely somewhere. */
  isOpen: boolean;
}

function partOf(pixels: Int32Array, alpha: Uint8Array, kinds: Uint8Array, w: number, h: number): Part {
  const edge = new Map<number, number>();
  let [falls, fades, isOpen] = [0, 0, false];
  let front: Iterable<number> = pixels;
  for (let step = 0; step < REACH; step++) {
    const next: number[] = [];
    for (const pixel of front)
      eachSide(pixel, w, h, (other) => {
        if (step === 0 && kinds[other] === NOTHING) {
          isOpen = true;
          fades++;
        }
        if (kinds[other] !== EDGE || edge.has(other)) return;
        const beside = edge.get(pixel) ?? alpha[pixel];
        const fall = alpha[pixel] - alpha[other];
        if (fall > 0.25 * beside) falls++;
        else if (fall > 0.1 * beside) fades++;
        edge.set(other, beside);
        next.push(other);
      });
    front = next;
  }
  return { pixels, edge, falls, fades, isOpen };
}
