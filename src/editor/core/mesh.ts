import { PlainError } from '../../base/core/plain_error.js';

/** Nine floats per triangle: x, y and z of its three corners. Files that Pelmora wrote are in millimeters. */
export type TriList = Float32Array;
export type Point3 = [x: number, y: number, z: number];

/** The triangles of one color, "#RRGGBB". */
export interface ColorTris {
  f: TriList;
  hex: string;
}

export const UNREADABLE = "That model file can't be read.";
export const NOTHING = "There's nothing printable in the model yet.";
/** The color of faces without a known material. */
export const GREY = '#CCCCCC';

/** Collects triangles one corner at a time. A plain array with all numbers of a large model would need gigabytes. */
export class TriGatherer {
  private values = new Float32Array(9 * 1024);
  length = 0;

  add(x: number, y: number, z: number): void {
    if (this.length === this.values.length) {
      const larger = new Float32Array(2 * this.length);
      larger.set(this.values);
      this.values = larger;
    }
    this.values[this.length++] = x;
    this.values[this.length++] = y;
    this.values[this.length++] = z;
  }

  /** Returns the triangles. Throws if a value isn't a number or is too large for 32 bits. */
  done(): TriList {
    return readable(this.values.subarray(0, this.length));
  }
}

export function readable(values: TriList): TriList {
  for (let i = 0; i < values.length; i++) if (!Number.isFinite(values[i])) throw new PlainError(UNREADABLE);
  return values;
}

/** Converts a color from linear RGB (0 to 1) to "#RRGGBB" in sRGB. */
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
