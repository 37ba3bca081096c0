/** Chance that falls the same way every time: a number from 0 up to 1 for a place (and a purpose). */
export function chance(x: number, y: number, purpose = 0): number {
  let n = Math.imul(x | 0, 0x27d4eb2d) ^ Math.imul(y | 0, 0x165667b1) ^ Math.imul(purpose + 1, 0x9e3779b1);
  n = Math.imul(n ^ (n >>> 15), 0x85ebca6b);
  n = Math.imul(n ^ (n >>> 13), 0xc2b2ae35);
  return ((n ^ (n >>> 16)) >>> 0) / 2 ** 32;
}

const BAYER = [0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5];

/** Whether a share (0 to 1) of the pixels covers this one, in the even pattern of a 4 by 4 raster. */
export function dithered(x: number, y: number, share: number): boolean {
  return share * 16 > BAYER[(y & 3) * 4 + (x & 3)]! + 0.5;
}
