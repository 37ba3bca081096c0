export const BACKGROUNDS = Object.freeze(['transparent', 'white', 'color', 'wood', 'marble'] as const);

function hash2(x: number, y: number, seed: number): number {
  let h = Math.imul(x, 374761393) + Math.imul(y, 668265263) + Math.imul(seed, 1442695041);
  h = Math.imul(h ^ (h >>> 13), 1274126177);
  return ((h ^ (h >>> 16)) >>> 0) / 4294967296;
}

/** Smooth noise between 0 and 1. The same seed gives the same noise on every computer. */
export function noise(x: number, y: number, seed: number): number {
  const xi = Math.floor(x);
  const yi = Math.floor(y);
  const u = (x - xi) ** 2 * (3 - 2 * (x - xi));
  const v = (y - yi) ** 2 * (3 - 2 * (y - yi));
  const a = hash2(xi, yi, seed);
  const b = hash2(xi + 1, yi, seed);
  const c = hash2(xi, yi + 1, seed);
  const d = hash2(xi + 1, yi + 1, seed);
  return a + (b - a) * u + (c - a) * v + (a - b - c + d) * u * v;
}

function fbm(x: number, y: number, seed: number, octaves: number): number {
  let sum = 0;
  for (let i = 0, a = 0.5, f = 1; i < octaves; i++, a /= 2, f *= 2)
    sum += a * noise(x * f, y * f, seed + 17 * i);
  return sum;
}

export function hexRgb(text: string): [number, number, number] {
  const hex = /^#?([0-9a-f]{6})$/i.exec(text)?.[1] ?? 'f3efe8';
  return [0, 2, 4].map((at) => parseInt(hex.slice(at, at + 2), 16)) as [number, number, number];
}

export function backdrop(
  kind: string,
  width: number,
  height: number,
  colour = '',
  seed = 7,
): Uint8ClampedArray {
  const out = new Uint8ClampedArray(width * height * 4);
  const scale = 1 / Math.max(width, height);
  const base = kind === 'color' ? hexRgb(colour) : [255, 255, 255];
  for (let y = 0, at = 0; y < height; y++) {
    const v = y * scale;
    const fall = 1 - 0.035 * (2 * Math.abs(v - 0.45)) ** 2;
    for (let x = 0; x < width; x++, at += 4) {
      const u = x * scale;
      if (kind === 'wood') {
        const ring = 0.5 * Math.sin((34 * v + 6 * fbm(3 * u, 40 * v, seed, 4)) * Math.PI) + 0.5;
        const t = 0.55 + 0.25 * ring + 0.2 * fbm(60 * u, 900 * v, seed + 3, 2);
        out[at] = 120 + 78 * t;
        out[at + 1] = 78 + 52 * t;
        out[at + 2] = 44 + 30 * t;
      } else if (kind === 'marble') {
        const v1 = Math.abs(Math.sin((1.4 * u + 0.8 * v + 2.6 * fbm(2.2 * u, 2.2 * v, seed, 5)) * Math.PI));
        const v2 = Math.abs(
          Math.sin((0.6 * u - 1.1 * v + 2.2 * fbm(2.8 * u + 5, 2.8 * v, seed + 9, 4)) * Math.PI),
        );
        const dark =
          0.42 * (1 - v1) ** 18 + 0.22 * (1 - v2) ** 26 + 0.07 * (fbm(5 * u, 5 * v, seed + 5, 3) - 0.5);
        out[at] = 247 - 125 * dark;
        out[at + 1] = 246 - 122 * dark;
        out[at + 2] = 244 - 112 * dark;
      } else for (let c = 0; c < 3; c++) out[at + c] = kind === 'white' ? 255 : base[c] * fall;
      out[at + 3] = 255;
    }
  }
  return out;
}
