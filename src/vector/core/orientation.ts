import { latin1 } from '../../base/core/bytes.js';

/**
 * Returns the EXIF orientation of a JPEG or PNG, from 1 to 8. Returns 1 ("as stored") if the file has none or is
 * damaged.
 */
export function exifOrientation(bytes: Uint8Array): number {
  if (bytes.length >= 8 && bytes[0] === 0x89 && bytes[1] === 0x50) return pngOrientation(bytes);
  if (bytes.length < 4 || bytes[0] !== 0xff || bytes[1] !== 0xd8) return 1;
  let at = 2;
  for (let step = 0; step < 64 && at + 4 <= bytes.length; step++) {
    if (bytes[at] !== 0xff) return 1;
    const marker = bytes[at + 1];
    if (marker === 0xff) at += 1;
    else if (marker === 0xd8 || marker === 0x01 || (marker >= 0xd0 && marker <= 0xd7)) at += 2;
    else if (marker === 0xda || marker === 0xd9) return 1;
    else {
      const length = (bytes[at + 2] << 8) | bytes[at + 3];
      const end = at + 2 + length;
      if (length < 2 || end > bytes.length) return 1;
      const exif =
        length >= 16 && 'Exif\0\0'.split('').every((char, i) => bytes[at + 4 + i] === char.charCodeAt(0));
      if (marker === 0xe1 && exif) return tiffOrientation(bytes.subarray(at + 10, end));
      at = end;
    }
  }
  return 1;
}

/** A phone's photo that was saved as PNG keeps its EXIF orientation, and browsers apply it. */
function pngOrientation(bytes: Uint8Array): number {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  for (let at = 8; at + 8 <= bytes.length;) {
    const length = view.getUint32(at);
    const kind = latin1(bytes.subarray(at + 4, at + 8));
    const end = at + 8 + length;
    if (kind === 'IDAT' || end > bytes.length) return 1;
    if (kind === 'eXIf') return length >= 10 ? tiffOrientation(bytes.subarray(at + 8, end)) : 1;
    at = end + 4;
  }
  return 1;
}

const ORIENTATION_TAG = 0x0112;
const SHORT = 3;

function tiffOrientation(tiff: Uint8Array): number {
  const view = new DataView(tiff.buffer, tiff.byteOffset, tiff.byteLength);
  const order = view.getUint16(0);
  if (order !== 0x4949 && order !== 0x4d4d) return 1;
  const little = order === 0x4949;
  const directory = view.getUint32(4, little);
  if (view.getUint16(2, little) !== 42 || directory < 8 || directory + 2 > tiff.length) return 1;
  const entries = view.getUint16(directory, little);
  if (entries > 512) return 1;
  for (let i = 0, at = directory + 2; i < entries; i++, at += 12) {
    if (at + 12 > tiff.length) return 1;
    if (view.getUint16(at, little) !== ORIENTATION_TAG) continue;
    if (view.getUint16(at + 2, little) !== SHORT || view.getUint32(at + 4, little) !== 1) return 1;
    const value = view.getUint16(at + 8, little);
    return value >= 1 && value <= 8 ? value : 1;
  }
  return 1;
}

/**
 * Turns decoded pixels upright. Each pixel takes 4 bytes, and `pixels` has to start at a multiple of 4 in its buffer.
 */
export function orient(
  pixels: Uint8Array,
  w: number,
  h: number,
  orientation: number,
): { w: number; h: number; rgba: Uint8Array } {
  const source = new Uint32Array(pixels.buffer, pixels.byteOffset, w * h);
  const swap = orientation >= 5;
  const [ow, oh] = swap ? [h, w] : [w, h];
  const out = new Uint32Array(w * h);
  // Whether the stored picture's columns (x) and rows (y) are read in reverse.
  const flipX = [2, 3, 7, 8].includes(orientation);
  const flipY = [3, 4, 6, 7].includes(orientation);
  for (let y = 0, i = 0; y < oh; y++)
    for (let x = 0; x < ow; x++, i++) {
      const sx = swap ? y : x;
      const sy = swap ? x : y;
      out[i] = source[(flipY ? h - 1 - sy : sy) * w + (flipX ? w - 1 - sx : sx)];
    }
  return { w: ow, h: oh, rgba: new Uint8Array(out.buffer) };
}
