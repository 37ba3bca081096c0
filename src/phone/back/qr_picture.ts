import { deflateSync } from 'node:zlib';
import { encode } from 'uqr';
import { encodePng } from '../../base/core/png.js';

const SIDE = 420;
const DARK = [0x12, 0x1a, 0x31, 255];
const LIGHT = [255, 255, 255, 255];

/** The code as a PNG data URL. */
export function qrPicture(link: string): string {
  const { size, data } = encode(link, { ecc: 'M', border: 1 });
  const pixels = new Uint8Array(SIDE * SIDE * 4);
  for (let y = 0, i = 0; y < SIDE; y++)
    for (let x = 0; x < SIDE; x++, i += 4) {
      const dark = data[Math.floor((y * size) / SIDE)]![Math.floor((x * size) / SIDE)];
      pixels.set(dark ? DARK : LIGHT, i);
    }
  const png = encodePng(pixels, SIDE, SIDE, (bytes) => deflateSync(bytes));
  return `data:image/png;base64,${Buffer.from(png).toString('base64')}`;
}
