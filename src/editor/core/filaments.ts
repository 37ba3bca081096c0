import { GREY, type ColorTris, type TriList } from './mesh.js';

/** The most filaments that slicers accept. */
const MAX_FILAMENTS = 16;

export function triArea(f: TriList): number {
  let sum = 0;
  for (let i = 0; i < f.length; i += 9) {
    const [ux, uy, uz] = [f[i + 3] - f[i], f[i + 4] - f[i + 1], f[i + 5] - f[i + 2]];
    const [vx, vy, vz] = [f[i + 6] - f[i], f[i + 7] - f[i + 1], f[i + 8] - f[i + 2]];
    sum += Math.hypot(uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx) / 2;
  }
  return sum;
}

const rgb = (hex: string) => [1, 3, 5].map((at) => parseInt(hex.slice(at, at + 2), 16));

export interface Filaments {
  /** The color of each filament. The one with the largest surface comes first. */
  hexes: string[];
  /** Returns the number of the filament that a color is printed with, from 0. */
  of: (hex: string) => number;
}

/**
 * Gives each color a filament. If there are too many colors, those with the smallest surface share the filament of
 * the nearest color.
 */
export function filamentsFor(colors: readonly ColorTris[]): Filaments {
  const areas = new Map<string, number>();
  for (const { f, hex } of colors)
    if (f.length) areas.set(validColor(hex), (areas.get(validColor(hex)) ?? 0) + triArea(f));
  const sorted = [...areas].toSorted(([, a], [, b]) => b - a).map(([hex]) => hex);
  const hexes = sorted.slice(0, MAX_FILAMENTS);
  const numbers = new Map(hexes.map((hex, k) => [hex, k]));
  for (const extra of sorted.slice(MAX_FILAMENTS)) {
    const distance = (hex: string) => rgb(hex).reduce((sum, c, i) => sum + (c - rgb(extra)[i]) ** 2, 0);
    const near = hexes.reduce((best, hex) => (distance(hex) < distance(best) ? hex : best));
    numbers.set(extra, numbers.get(near)!);
  }
  return { hexes, of: (hex) => numbers.get(validColor(hex))! };
}

const validColor = (hex: string) => (/^#[0-9a-f]{6}$/i.test(hex) ? hex.toUpperCase() : GREY);

export function joined(lists: readonly TriList[]): TriList {
  if (lists.length === 1) return lists[0];
  const out = new Float32Array(lists.reduce((sum, f) => sum + f.length, 0));
  let at = 0;
  for (const f of lists) {
    out.set(f, at);
    at += f.length;
  }
  return out;
}

/** Returns plain names for the parts in the slicer: "Red", "Red 2". */
export function colorNames(hexes: readonly string[]): string[] {
  const seen = new Map<string, number>();
  return hexes.map((hex) => {
    const name = colorName(hex);
    const n = (seen.get(name) ?? 0) + 1;
    seen.set(name, n);
    return n === 1 ? name : `${name} ${n}`;
  });
}

const HUES: readonly [below: number, name: string][] = [
  [165, 'Green'],
  [195, 'Teal'],
  [255, 'Blue'],
  [290, 'Purple'],
  [335, 'Pink'],
];

function colorName(hex: string): string {
  const [r, g, b] = rgb(hex).map((c) => c / 255);
  const max = Math.max(r, g, b);
  const min = Math.min(r, g, b);
  const l = (max + min) / 2;
  const d = max - min;
  if (d < 0.1 || d / (1 - Math.abs(2 * l - 1) || 1) < 0.15)
    return l < 0.2 ? 'Black' : l > 0.85 ? 'White' : 'Gray';
  const h = max === r ? ((g - b) / d) % 6 : max === g ? (b - r) / d + 2 : (r - g) / d + 4;
  const hue = (60 * h + 360) % 360;
  if (hue < 15 || hue >= 335) return l < 0.3 ? 'Dark red' : l > 0.75 ? 'Pink' : 'Red';
  if (l > 0.8 && d < 0.25 && hue >= 20 && hue < 68) return 'Cream';
  if (l > 0.6 && d < 0.35 && hue >= 20 && hue < 50) return 'Beige';
  if (hue < 40) return l < 0.35 ? 'Brown' : 'Orange';
  if (hue < 68) return l < 0.3 ? 'Olive' : 'Yellow';
  return HUES.find(([below]) => hue < below)![1];
}
