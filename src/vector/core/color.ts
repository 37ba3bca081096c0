/** Compares colors as people see them (in the CIE L*a*b* color space), and names them for the layers. */

export type Rgb = readonly [red: number, green: number, blue: number];

const LINEAR = Float64Array.from({ length: 256 }, (_, value) => {
  const part = value / 255;
  return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
});
const curve = (t: number) => (t > 216 / 24389 ? Math.cbrt(t) : (t * 24389) / 27 / 116 + 16 / 116);

/** Writes the L*, a* and b* of an sRGB color (with white point D65) to `out`, from index `at` on. */
export function labOf(r: number, g: number, b: number, out: Float32Array | Float64Array, at = 0): void {
  const [red, green, blue] = [LINEAR[r], LINEAR[g], LINEAR[b]];
  const x = curve((0.4124564 * red + 0.3575761 * green + 0.1804375 * blue) / 0.95047);
  const y = curve(0.2126729 * red + 0.7151522 * green + 0.072175 * blue);
  const z = curve((0.0193339 * red + 0.119192 * green + 0.9503041 * blue) / 1.08883);
  out[at] = 116 * y - 16;
  out[at + 1] = 500 * (x - y);
  out[at + 2] = 200 * (y - z);
}

/** Returns the squared distance between the color at index i of A and the one at index j of B. */
export function d2(A: ArrayLike<number>, i: number, B: ArrayLike<number>, j: number): number {
  const [l, a, b] = [A[i] - B[j], A[i + 1] - B[j + 1], A[i + 2] - B[j + 2]];
  return l * l + a * a + b * b;
}

const NAMES: readonly (readonly [name: string, ...rgb: Rgb])[] = [
  ['black', 20, 20, 20],
  ['white', 250, 250, 250],
  ['gray', 128, 128, 128],
  ['light gray', 200, 200, 200],
  ['dark gray', 70, 70, 70],
  ['red', 220, 30, 40],
  ['dark red', 130, 20, 30],
  ['pink', 245, 150, 180],
  ['orange', 245, 130, 30],
  ['yellow', 250, 215, 40],
  ['gold', 200, 160, 60],
  ['brown', 120, 75, 40],
  ['tan', 210, 180, 140],
  ['green', 40, 160, 70],
  ['dark green', 20, 90, 45],
  ['light green', 150, 220, 120],
  ['teal', 20, 140, 140],
  ['blue', 30, 90, 200],
  ['navy', 20, 35, 90],
  ['light blue', 130, 190, 240],
  ['purple', 120, 60, 170],
  ['lavender', 190, 160, 230],
  ['magenta', 220, 40, 160],
];

export function indexOfSmallest(values: readonly number[]): number {
  return values.indexOf(Math.min(...values));
}

export function colourName([r, g, b]: Rgb): string {
  const lab = new Float64Array(6);
  labOf(r, g, b, lab);
  const distances = NAMES.map(([, red, green, blue]) => {
    labOf(red, green, blue, lab, 3);
    return d2(lab, 0, lab, 3);
  });
  return NAMES[indexOfSmallest(distances)][0];
}

export function hex(rgb: Rgb): string {
  return `#${rgb.map((part) => part.toString(16).padStart(2, '0')).join('')}`;
}

export function rgbDistance2(a: Rgb, b: Rgb): number {
  return (a[0] - b[0]) ** 2 + (a[1] - b[1]) ** 2 + (a[2] - b[2]) ** 2;
}

const KEY_COLORS: readonly Rgb[] = [
  [255, 0, 255],
  [0, 255, 0],
  [0, 255, 255],
  [255, 255, 0],
  [0, 0, 255],
  [255, 0, 0],
  [128, 0, 128],
  [0, 128, 128],
];

/**
 * Picks the color that stands for the background in the tracers' picture: the one farthest from all colors of the
 * palette.
 */
export function keyColour(palette: readonly Rgb[]): Rgb {
  const near = KEY_COLORS.map((key) => Math.min(...palette.map((rgb) => rgbDistance2(key, rgb))));
  const farthest = Math.max(...near);
  if (farthest === 0) throw new Error('no key color');
  return KEY_COLORS[near.indexOf(farthest)];
}
