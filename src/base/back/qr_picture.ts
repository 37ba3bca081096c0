import { deflateSync } from 'node:zlib';
import { encode } from 'uqr';
import { encodePng } from '../core/png.js';

interface QrLook {
  /** Pixels a side. Without it a module is one pixel, for sharpQr() to enlarge on the page. */
  width?: number;
  /** Modules of white around it. */
  quiet: number;
  /** How much of it may be damaged: "L" 7 %, "M" 15 %. */
  ecc: 'L' | 'M';
}

/** A QR code as a PNG picture. Its modules are whole pixels: with uneven ones phones fail on large codes. */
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
