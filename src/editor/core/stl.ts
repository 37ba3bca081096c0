import { latin1 } from '../../base/core/bytes.js';
import { PlainError } from '../../base/core/plain_error.js';
import { readable, TriGatherer, UNREADABLE, type TriList } from './mesh.js';

const HEADER = 84;
const TRIANGLE = 50;

export function readStl(bytes: Uint8Array): TriList {
  const head = latin1(bytes.subarray(0, 1024));
  // Binary files may begin with "solid", too, so check their size first.
  const isText =
    !isBinaryStl(bytes) && /^\s*solid\b/i.test(head) && /\b(?:facet|vertex)\b|endsolid/i.test(head);
  return !isText && bytes.length >= HEADER + TRIANGLE ? readBinary(bytes) : readText(latin1(bytes));
}

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

/**
 * Whether the file is a binary STL whose size matches its number of triangles. The first 84 bytes are enough if
 * `size` is given.
 */
export const isBinaryStl = (bytes: Uint8Array, size = bytes.length): boolean =>
  size >= HEADER && size === HEADER + TRIANGLE * viewOf(bytes).getUint32(80, true);

function readBinary(bytes: Uint8Array): TriList {
  const view = viewOf(bytes);
  // Some programs write 0 as the count, or add bytes at the end.
  const fit = Math.floor((bytes.length - HEADER) / TRIANGLE);
  const stated = view.getUint32(80, true);
  const count = stated >= 1 && stated <= fit ? stated : fit;
  const out = new Float32Array(count * 9);
  for (let i = 0, k = 0; i < count; i++)
    for (let at = HEADER + i * TRIANGLE + 12, end = at + 36; at < end; at += 4)
      out[k++] = view.getFloat32(at, true);
  return readable(out);
}

function readText(text: string): TriList {
  const corners = new TriGatherer();
  for (const [, x, y, z] of text.matchAll(/vertex\s+(\S+)\s+(\S+)\s+(\S+)/gi))
    corners.add(Number(x), Number(y), Number(z));
  if (!corners.length || corners.length % 9) throw new PlainError(UNREADABLE);
  return corners.done();
}

/**
 * Writes a binary STL. It needs normals: without them, some slicers mistake a model with round sizes for a text file,
 * and fail.
 */
export function stlBytes(f: TriList): Uint8Array {
  const count = f.length / 9;
  const bytes = new Uint8Array(HEADER + count * TRIANGLE);
  const view = new DataView(bytes.buffer);
  view.setUint32(80, count, true);
  for (let i = 0; i < count; i++) {
    const at = HEADER + i * TRIANGLE;
    normalOf(f, 9 * i).forEach((value, k) => view.setFloat32(at + 4 * k, value, true));
    for (let k = 0; k < 9; k++) view.setFloat32(at + 12 + 4 * k, f[9 * i + k], true);
  }
  return bytes;
}

function normalOf(f: TriList, i: number): [number, number, number] {
  const [ax, ay, az] = [f[i + 3] - f[i], f[i + 4] - f[i + 1], f[i + 5] - f[i + 2]];
  const [bx, by, bz] = [f[i + 6] - f[i], f[i + 7] - f[i + 1], f[i + 8] - f[i + 2]];
  const [x, y, z] = [ay * bz - az * by, az * bx - ax * bz, ax * by - ay * bx];
  const length = Math.hypot(x, y, z);
  return length > 0 ? [x / length, y / length, z / length] : [0, 0, 1];
}
