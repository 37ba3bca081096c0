import { deflateSync } from 'node:zlib';
import { encode } from 'uqr';
import { encodePng } from '../../base/core/png.js';

/** The largest QR code holds 2,953 bytes. */
const MOST_BYTES = 2900;
const DARK = 0x11;

export const fitsQr = (link: string): boolean => Buffer.byteLength(link) <= MOST_BYTES;

/** A PNG picture of the link, `quiet` modules of white around it. */
export function qrPicture(link: string, width: number, quiet: number): Uint8Array {
  const { size, data } = encode(link, { ecc: 'L', border: quiet });
  const pixels = new Uint8Array(width * width * 4).fill(255);
  const moduleAt = (pixel: number) => Math.floor((pixel * size) / width);
  for (let y = 0; y < width; y++) {
    const row = data[moduleAt(y)];
    for (let x = 0; x < width; x++)
      if (row[moduleAt(x)]) pixels.fill(DARK, (y * width + x) * 4, (y * width + x) * 4 + 3);
  }
  return encodePng(pixels, width, width, deflateSync);
}
