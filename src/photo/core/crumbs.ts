import { Pieces } from '../../vector/core/labels.js';

/** Fainter pixels are nothing yet. */
const FAINT = 24;
/** A piece under this part of the largest may be a mistake of the model, or an ear stud beside its box. */
const CRUMB = 0.002;
/** Of a stud the model is sure. */
const SURE = 160;
/** So few pixels, or such a part of the picture, show nothing at all. */
const SPECK = { pixels: 6, part: 0.00004 };

/**
 * Clears, in place, the crumbs that a model leaves far from the product: a few pixels would count as its edge and
 * make the product small in its photo.
 */
export function dropCrumbs(mask: Uint8ClampedArray, w: number, h: number): void {
  const solid = Uint8Array.from(mask, (alpha) => (alpha > FAINT ? 1 : 0));
  const all = new Pieces(w, h);
  const found: Int32Array[] = [];
  for (let i = 0; i < solid.length; i++) {
    const piece = solid[i] ? all.from(i, solid) : null;
    if (piece) found.push(piece.slice());
  }
  const largest = found.reduce((most, piece) => Math.max(most, piece.length), 0);
  const speck = Math.max(SPECK.pixels, SPECK.part * w * h);
  for (const piece of found) {
    if (piece.length >= largest * CRUMB) continue;
    if (piece.length < speck || piece.every((pixel) => mask[pixel]! < SURE))
      for (const pixel of piece) mask[pixel] = 0;
  }
}
