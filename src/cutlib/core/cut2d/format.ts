import type { CutRing } from '../geom/rings.js';

export const MM_PER_INCH = 25.4;
export const HEX = /^#[0-9a-f]{6}$/i;

export function rgbOf(color: string): [red: number, green: number, blue: number] {
  if (!HEX.test(color)) return [0, 0, 0];
  const value = parseInt(color.slice(1), 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
}

/** Returns a number as short text, rounded to `decimals`: 1.50 becomes "1.5". */
export function fmt(value: number, decimals = 2): string {
  const k = 10 ** decimals;
  return String(Math.round(value * k) / k);
}

export function pathData(rings: readonly Pick<CutRing, 'pts'>[], decimals = 2): string {
  return rings
    .filter(({ pts }) => pts.length > 2)
    .map(({ pts }) => `M${pts.map(([x, y]) => `${fmt(x, decimals)} ${fmt(y, decimals)}`).join('L')}Z`)
    .join('');
}
