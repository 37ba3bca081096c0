/**
 * Returns a number from 0 up to 1 that looks random but is always the same for the same position. Different values of
 * `purpose` give independent numbers.
 */
export function chance(x: number, y: number, purpose = 0): number {
  let n = Math.imul(x | 0, 0x27d4eb2d) ^ Math.imul(y | 0, 0x165667b1) ^ Math.imul(purpose + 1, 0x9e3779b1);
  n = Math.imul(n ^ (n >>> 15), 0x85ebca6b);
  n = Math.imul(n ^ (n >>> 13), 0xc2b2ae35);
  return ((n ^ (n >>> 16)) >>> 0) / 2 ** 32;
}

const BAYER = [0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5];

/** Whether this pixel is painted when a `share` (0 to 1) of all pixels should be, spread evenly (ordered dithering). */
export function dithered(x: number, y: number, share: number): boolean {
  return share * 16 > BAYER[(y & 3) * 4 + (x & 3)]! + 0.5;
}
