import { deflateSync } from 'node:zlib';
import { encode } from 'uqr';
import { encodePng } from '../core/png.js';

export interface QrLook {
  /** Pixels a side. */
  width: number;
  /** Modules of white around it. */
  quiet: number;
  /** How much of it may be damaged: "L" 7 %, "M" 15 %. */
  ecc: 'L' | 'M';
  dark: readonly [red: number, green: number, blue: number];
}

/** A QR code as a PNG picture. */
export function qrPicture(link: string, { width, quiet, ecc, dark }: QrLook): Uint8Array {
  const { size, data } = encode(link, { ecc, border: quiet });
  const pixels = new Uint8Array(width * width * 4).fill(255);
  const moduleAt = (pixel: number) => Math.floor((pixel * size) / width);
  for (let y = 0; y < width; y++) {
    const row = data[moduleAt(y)]!;
    for (let x = 0; x < width; x++) if (row[moduleAt(x)]) pixels.set(dark, (y * width + x) * 4);
  }
  return encodePng(pixels, width, width, deflateSync);
}
