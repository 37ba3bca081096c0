import { GREY, type ColorTris, type TriList } from './mesh.js';

/** Slicers take at most this many filaments. */
const MOST = 16;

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

/** One entry a colour, the one with the most surface first; colours beyond the last filament join the nearest. */
export function filamentOrder(colors: readonly ColorTris[]): ColorTris[] {
  const groups = new Map<string, { hex: string; lists: TriList[]; area: number }>();
  for (const { f, hex } of colors) {
    if (!f.length) continue;
    const key = /^#[0-9a-f]{6}$/i.test(hex) ? hex.toUpperCase() : GREY;
    const group = groups.get(key) ?? { hex: key, lists: [], area: 0 };
    group.lists.push(f);
    group.area += triArea(f);
    groups.set(key, group);
  }
  const sorted = [...groups.values()].toSorted((a, b) => b.area - a.area);
  const kept = sorted.slice(0, MOST);
  for (const extra of sorted.slice(MOST)) {
    const distance = (hex: string) => rgb(hex).reduce((sum, c, i) => sum + (c - rgb(extra.hex)[i]) ** 2, 0);
    kept
      .reduce((near, group) => (distance(group.hex) < distance(near.hex) ? group : near))
      .lists.push(...extra.lists);
  }
  return kept.map(({ hex, lists }) => ({ hex, f: lists.length === 1 ? lists[0] : joined(lists) }));
}

function joined(lists: readonly TriList[]): TriList {
  const out = new Float32Array(lists.reduce((sum, f) => sum + f.length, 0));
  let at = 0;
  for (const f of lists) {
    out.set(f, at);
    at += f.length;
  }
  return out;
}

/** Plain names for the parts in the slicer: "Red", "Red 2". */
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
    return l < 0.18 ? 'Black' : l > 0.85 ? 'White' : 'Gray';
  const h = max === r ? ((g - b) / d) % 6 : max === g ? (b - r) / d + 2 : (r - g) / d + 4;
  const hue = (60 * h + 360) % 360;
  if (hue < 15 || hue >= 335) return l < 0.3 ? 'Dark red' : 'Red';
  if (hue < 40) return l < 0.35 ? 'Brown' : 'Orange';
  if (hue < 68) return l < 0.3 ? 'Olive' : 'Yellow';
  return HUES.find(([below]) => hue < below)![1];
}
