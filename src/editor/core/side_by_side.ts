import type { ColorTris } from './mesh.js';

/** In millimetres. The engine leaves 8 between cut pieces; what stands closer belongs together. */
const GAP = 4;
const WIDEST = 100_000;

/** Cut pieces that lie in rows on the plate, each on its own: first the rows are told apart, then what is in them. */
export function sideBySide(colors: ColorTris[], axis = 1, left = 2): ColorTris[][] {
  if (left === 0) return [colors];
  const bands = bandsOf(colors, axis);
  return bands.length > 1
    ? bands.flatMap((band) => sideBySide(band, 1 - axis, 1))
    : sideBySide(colors, 1 - axis, left - 1);
}

/** Parted wherever a gap runs across everything. */
function bandsOf(colors: ColorTris[], axis: number): ColorTris[][] {
  let [low, high] = [Infinity, -Infinity];
  for (const { f } of colors)
    for (let i = axis; i < f.length; i += 3) {
      low = Math.min(low, f[i]);
      high = Math.max(high, f[i]);
    }
  if (!(high - low < WIDEST)) return [colors];
  // One entry a millimetre.
  const band = new Uint32Array(Math.floor(high - low) + 1);
  for (const { f } of colors)
    for (let i = axis; i < f.length; i += 9)
      band.fill(
        1,
        Math.floor(Math.min(f[i], f[i + 3], f[i + 6]) - low),
        Math.floor(Math.max(f[i], f[i + 3], f[i + 6]) - low) + 1,
      );
  let count = 1;
  for (let at = 0, empty = 0; at < band.length; at++) {
    if (band[at] === 0) empty++;
    else {
      if (empty >= GAP) count++;
      empty = 0;
      band[at] = count;
    }
  }
  if (count === 1) return [colors];
  const bands = Array.from({ length: count }, (): ColorTris[] => []);
  for (const color of colors) {
    const { f } = color;
    const bandOf = (i: number) => band[Math.floor(f[i + axis] - low)] - 1;
    const sizes = new Uint32Array(count);
    for (let i = 0; i < f.length; i += 9) sizes[bandOf(i)] += 9;
    const parts = [...sizes].map((size) => new Float32Array(size));
    const at = new Uint32Array(count);
    for (let i = 0; i < f.length; i += 9) {
      const k = bandOf(i);
      parts[k].set(f.subarray(i, i + 9), at[k]);
      at[k] += 9;
    }
    parts.forEach((part, k) => part.length > 0 && bands[k].push({ ...color, f: part }));
  }
  return bands;
}
