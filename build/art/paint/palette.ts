/**
 * The palette of all pictures. Each material has eight tones, from its outline (0) to its highlight (7). Light and
 * shadow only change the tone, so every pixel keeps a palette color.
 * A color is a number: `PAL.oak + 4` is tone 4 of oak. 0 is transparent.
 */
const ANCHORS = {
  clear: ['#000000', '#000000', '#000000'],
  steel: ['#15142b', '#6f7690', '#f2f5fa'],
  stone: ['#241c2c', '#9a8f93', '#f7efe4'],
  paper: ['#4b3140', '#dcc6a4', '#fffcf2'],
  plaster: ['#4a2f42', '#e0b98f', '#fff3d8'],
  oak: ['#351a22', '#c08146', '#ffdf9e'],
  walnut: ['#21101c', '#80492f', '#dca26c'],
  brick: ['#34141f', '#b3604a', '#f8c59b'],
  navy: ['#0c0f28', '#2f4582', '#a9c8f0'],
  sky: ['#15284f', '#4f9bd0', '#e4f8ff'],
  teal: ['#0b2534', '#2c8f8a', '#c4f4dd'],
  mint: ['#1f3b44', '#86bfa4', '#e8fbe0'],
  leaf: ['#0d2422', '#47984a', '#e0f28c'],
  grass: ['#16322b', '#6da14c', '#d3e283'],
  red: ['#330b1e', '#c43f3e', '#ffb79c'],
  orange: ['#3f1418', '#e27a34', '#ffe3a0'],
  gold: ['#43220f', '#e3ab37', '#fff7bd'],
  pink: ['#3a1233', '#de6c90', '#ffdde0'],
  violet: ['#1b1239', '#7c57b3', '#e2d0ff'],
  lilac: ['#33284f', '#a99ac2', '#f4eefc'],
  glow: ['#0a1c33', '#2fb4c8', '#e0fff4'],
  fair: ['#55242b', '#f2b592', '#fff0dc'],
  tan: ['#471d22', '#d8935f', '#ffdcae'],
  brown: ['#321319', '#a5613c', '#ecb583'],
  deep: ['#220d15', '#74412d', '#c98a60'],
  raven: ['#0b0a18', '#302c48', '#9491bd'],
  chestnut: ['#1f0d14', '#693a28', '#cf8f5a'],
  copper: ['#36100f', '#bd5424', '#ffb768'],
  blond: ['#46240f', '#dfa645', '#fff2ae'],
  silver: ['#2b2840', '#a3a3b8', '#ffffff'],
} satisfies Record<string, [dark: string, middle: string, light: string]>;

export type Material = keyof typeof ANCHORS;

type Rgb = [r: number, g: number, b: number];

const MIDDLE = 4;

const materials = Object.keys(ANCHORS) as Material[];
export const PAL = Object.fromEntries(materials.map((m, i) => [m, i * 8])) as Record<Material, number>;

/** Red, green, blue and alpha of each color number. */
export const RGBA: readonly (readonly [number, number, number, number])[] = materials.flatMap((m) => {
  const [dark, middle, light] = ANCHORS[m].map(toLab);
  return Array.from({ length: 8 }, (_, tone) => {
    const rgb =
      tone <= MIDDLE ? mix(dark!, middle!, tone / MIDDLE) : mix(middle!, light!, (tone - MIDDLE) / 3);
    return [...fromLab(rgb), m === 'clear' ? 0 : 255] as const;
  });
});

/** Returns the color of the same material that is `tones` lighter, or darker if negative. */
export function lighter(color: number, tones: number): number {
  if (color < 8) return color;
  return (color & ~7) | Math.max(0, Math.min(7, (color & 7) + tones));
}

function mix(a: Rgb, b: Rgb, t: number): Rgb {
  return [a[0] + (b[0] - a[0]) * t, a[1] + (b[1] - a[1]) * t, a[2] + (b[2] - a[2]) * t];
}

// Mixing in Oklab makes the steps between tones look equally large.
function toLab(hex: string): Rgb {
  const [r, g, b] = [1, 3, 5].map((i) => {
    const v = parseInt(hex.slice(i, i + 2), 16) / 255;
    return v <= 0.04045 ? v / 12.92 : ((v + 0.055) / 1.055) ** 2.4;
  }) as Rgb;
  const l = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b);
  const m = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b);
  const s = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b);
  return [
    0.2104542553 * l + 0.793617785 * m - 0.0040720468 * s,
    1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s,
    0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s,
  ];
}

function fromLab([L, a, b]: Rgb): Rgb {
  const l = (L + 0.3963377774 * a + 0.2158037573 * b) ** 3;
  const m = (L - 0.1055613458 * a - 0.0638541728 * b) ** 3;
  const s = (L - 0.0894841775 * a - 1.291485548 * b) ** 3;
  return [
    4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s,
    -1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s,
    -0.0041960863 * l - 0.7034186147 * m + 1.707614701 * s,
  ].map((v) => {
    const c = v <= 0.0031308 ? 12.92 * v : 1.055 * v ** (1 / 2.4) - 0.055;
    return Math.max(0, Math.min(255, Math.round(c * 255)));
  }) as Rgb;
}
