import { joinBytes, toUtf8 } from './bytes.js';
import { crc32 } from './crc32.js';

/** Compresses bytes to a zlib stream, like Node's `deflateSync`. */
export type Deflate = (bytes: Uint8Array) => Uint8Array;

const SIGNATURE = Uint8Array.of(137, 80, 78, 71, 13, 10, 26, 10);

function bigEndian(...values: number[]): Uint8Array {
  const out = new Uint8Array(values.length * 4);
  const view = new DataView(out.buffer);
  values.forEach((value, i) => view.setUint32(i * 4, value));
  return out;
}

function chunk(type: string, data: Uint8Array): Uint8Array {
  const name = toUtf8(type);
  return joinBytes([bigEndian(data.length), name, data, bigEndian(crc32(data, crc32(name)))]);
}

/** A PNG file of straight (not premultiplied) RGBA pixels, rows from the top. */
export function encodePng(
  rgba: Uint8Array,
  width: number,
  height: number,
  deflate: Deflate,
  dpi = 0,
): Uint8Array {
  const row = width * 4;
  const raw = new Uint8Array((row + 1) * height);
  for (let y = 0; y < height; y++) {
    raw.set(rgba.subarray(y * row, (y + 1) * row), y * (row + 1) + 1);
  }
  const perMetre = Math.round(dpi / 0.0254);
  return joinBytes([
    SIGNATURE,
    chunk('IHDR', joinBytes([bigEndian(width, height), Uint8Array.of(8, 6, 0, 0, 0)])),
    ...(dpi ? [chunk('pHYs', joinBytes([bigEndian(perMetre, perMetre), Uint8Array.of(1)]))] : []),
    chunk('IDAT', deflate(raw)),
    chunk('IEND', new Uint8Array()),
  ]);
}
