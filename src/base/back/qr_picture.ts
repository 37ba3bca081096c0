import { deflateSync } from 'node:zlib';
import { encode } from 'uqr';
import { encodePng } from '../core/png.js';

interface QrLook {
  /**
   * Pixels per side. Without it, each module (one square of the code) is one pixel, and the page enlarges it with
   * sharpQr().
   */
  width?: number;
  /** Width of the white border, in modules. */
  quiet: number;
  /** Error correction: how much of the code may be damaged, "L" 7 % or "M" 15 %. */
  ecc: 'L' | 'M';
}

/**
 * Draws a QR code as a PNG. Every module is the same whole number of pixels wide, because phones fail to read large
 * codes with uneven modules.
 */
export function qrPicture(link: string, { width, quiet, ecc }: QrLook): Uint8Array {
  const { size, data } = encode(link, { ecc, border: quiet });
  const side = width ?? size;
  const module = Math.floor(side / size);
  const edge = Math.floor((side - module * size) / 2);
  const pixels = new Uint8Array(side * side * 4).fill(255);
  for (let y = 0; y < module * size; y++) {
    const row = data[Math.floor(y / module)]!;
    for (let x = 0; x < module * size; x++)
      if (row[Math.floor(x / module)]) pixels.set([0, 0, 0], ((y + edge) * side + x + edge) * 4);
  }
  return encodePng(pixels, side, side, deflateSync);
}
