/** Nine 32-bit floats a triangle: x, y and z of its three corners, in millimetres for our own files. */
export type TriList = Float32Array;
export type Point3 = [x: number, y: number, z: number];

/** The triangles of one colour, "#RRGGBB". */
export interface ColorTris {
  f: TriList;
  hex: string;
}

export const UNREADABLE = "That model file can't be read.";
export const NOTHING = "There's nothing printable in the model yet.";
/** The colour of faces without a known material. */
export const GREY = '#CCCCCC';

/** The numbers as 32-bit floats; one that doesn't fit makes the file unreadable. */
export function floats(values: ArrayLike<number>): TriList {
  const out = Float32Array.from(values);
  if (!out.every(Number.isFinite)) throw new Error(UNREADABLE);
  return out;
}

/** A linear colour as "#RRGGBB". */
export function linHex(rgb: readonly unknown[]): string {
  const digits = [0, 1, 2].map((i) => {
    const c = Math.min(1, Math.max(0, Number(rgb[i]) || 0));
    const s = c <= 0.0031308 ? c * 12.92 : 1.055 * c ** (1 / 2.4) - 0.055;
    return Math.round(s * 255)
      .toString(16)
      .padStart(2, '0');
  });
  return `#${digits.join('').toUpperCase()}`;
}
