import { Pieces } from '../../vector/core/labels.js';

/** Pixels up to this alpha count as empty. */
const FAINT = 24;
/**
 * A piece smaller than this fraction of the largest one may be a crumb. It may also be real, like an ear stud beside
 * its box.
 */
const CRUMB = 0.002;
/** A piece that may be a crumb is kept if any of its pixels has at least this alpha: the model is sure of it. */
const SURE = 160;
/**
 * Smaller pieces are always removed. The limit is a number of pixels or a fraction of the picture, whichever is
 * larger.
 */
const SPECK = { pixels: 6, part: 0.00004 };

/**
 * Removes crumbs from the mask: small pieces that a model leaves far from the product. If they counted as part of it,
 * the product would be shown much too small in its photo.
 */
export function dropCrumbs(mask: Uint8ClampedArray, w: number, h: number): void {
  const solid = Uint8Array.from(mask, (alpha) => (alpha > FAINT ? 1 : 0));
  const finder = new Pieces(w, h);
  const pieces: Int32Array[] = [];
  for (let i = 0; i < solid.length; i++) {
    const piece = solid[i] ? finder.from(i, solid) : null;
    if (piece) pieces.push(piece.slice());
  }
  const largest = pieces.reduce((most, piece) => Math.max(most, piece.length), 0);
  const speck = Math.max(SPECK.pixels, SPECK.part * w * h);
  for (const piece of pieces) {
    if (piece.length >= largest * CRUMB) continue;
    if (piece.length < speck || piece.every((pixel) => mask[pixel]! < SURE))
      for (const pixel of piece) mask[pixel] = 0;
  }
}
