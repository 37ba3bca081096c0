/*
 * Wraps each offscreen canvas with its context, so that pictures pass between decoding, scaling,
 * pixel work and encoding in one form. Scaling draws onto a new canvas and leaves the source as it
 * was.
 */
import { PlainError } from '../../../base/core/plain_error.js';

/** Decodes, resizes and encodes pictures, using offscreen canvases. */

export interface Canvas {
  canvas: OffscreenCanvas;
  ctx: OffscreenCanvasRenderingContext2D;
}

export function newCanvas(width: number, height: number): Canvas {
  const canvas = new OffscreenCanvas(width, height);
  // Pixels are read back often here, and this option makes the browser favour quick reads over
  // fast drawing.
  const ctx = canvas.getContext('2d', { willReadFrequently: true })!;
  ctx.imageSmoothingEnabled = true;
  ctx.imageSmoothingQuality = 'high';
  return { canvas, ctx };
}

export function resized(picture: CanvasImageSource, width: number, height: number): Canvas {
  const result = newCanvas(width, height);
  result.ctx.drawImage(picture, 0, 0, width, height);
  return result;
}

export function fromPixels(pixels: Uint8ClampedArray, width: number, height: number): Canvas {
  const result = newCanvas(width, height);
  // Replaces pixels, including their alpha, instead of blending them. The array must hold exactly
  // width × height × 4 values, or `ImageData` throws.
  result.ctx.putImageData(new ImageData(pixels as Uint8ClampedArray<ArrayBuffer>, width, height), 0, 0);
  return result;
}

export const pixelsOf = ({ canvas, ctx }: Canvas): Uint8ClampedArray =>
  ctx.getImageData(0, 0, canvas.width, canvas.height).data;

/**
 * Decodes a picture file and turns it upright. If its longer side is over `cap` pixels, the picture is scaled down; 0
 * means no limit.
 */
export async function decode(bytes: Uint8Array, cap: number): Promise<Canvas> {
  const picture = await createImageBitmap(new Blob([bytes as Uint8Array<ArrayBuffer>]), {
    imageOrientation: 'from-image',
    premultiplyAlpha: 'none',
  }).catch(() => {
    throw new PlainError("That picture can't be read. Save it again as a PNG or JPG and try again.");
  });
  // With a cap of 4000, a photo of 6000 × 3000 gets k = 2/3 and becomes 4000 × 2000. Smaller
  // photos keep their size, as k never exceeds 1.
  const k = cap > 0 ? Math.min(1, cap / Math.max(picture.width, picture.height)) : 1;
  const side = (length: number) => Math.max(1, Math.round(length * k));
  const result = resized(picture, side(picture.width), side(picture.height));
  // Frees the bitmap's memory at once, which must wait until it has been drawn.
  picture.close();
  return result;
}

export async function encode(
  { canvas }: Canvas,
  type: 'png' | 'jpeg',
  quality?: number,
): Promise<Uint8Array> {
  // The quality has no effect on PNG, which is lossless.
  const blob = await canvas.convertToBlob({ type: `image/${type}`, quality });
  return new Uint8Array(await blob.arrayBuffer());
}

const PREVIEW_SIDE = 640;

export function preview({ canvas }: Canvas): Promise<Uint8Array> {
  const { width, height } = canvas;
  const k = Math.min(1, PREVIEW_SIDE / Math.max(width, height));
  // A very thin picture would otherwise be 0 pixels wide.
  const side = (length: number) => Math.max(1, Math.round(length * k));
  return encode(resized(canvas, side(width), side(height)), 'png');
}
