import { linHex } from '../../editor/core/mesh.js';

type Three = [number, number, number];

const COLOR = /\b(oklab|oklch|lab|lch|color)\(([^()]{1,99})\)/gi;
/** What 100% means for each component of a color. */
const FULL: Record<string, Three> = {
  oklab: [1, 0.4, 0.4],
  oklch: [1, 0.4, 1],
  lab: [100, 125, 125],
  lch: [100, 150, 1],
};
const DEGREES: Record<string, number> = { rad: 180 / Math.PI, turn: 360, grad: 0.9 };

/**
 * Replaces newer CSS colors, such as "oklch(70% 0.1 200)", with hex or rgba() colors, which all programs can read.
 * Colors in an unknown format stay as they are.
 */
export const plainColors = (drawing: string): string =>
  drawing.replace(COLOR, (written: string, kind: string, inside: string) => {
    const [values = '', solid = '1'] = inside.toLowerCase().split('/');
    const components = values.trim().split(/\s+/);
    const name = kind.toLowerCase();
    const space = name === 'color' ? components.shift()! : name;
    const light = SPACES.get(space)?.(components.map((word, i) => amount(word, FULL[space]?.[i])) as Three);
    const share = amount(solid.trim(), 1);
    if (components.length !== 3 || !light || !Number.isFinite(share + light[0] + light[1] + light[2]))
      return written;
    const hex = linHex(light);
    const [r, g, b] = [1, 3, 5].map((at) => parseInt(hex.slice(at, at + 2), 16));
    return share < 1 ? `rgba(${r},${g},${b},${Math.max(0, share)})` : hex;
  });

function amount(word: string, whole = 1): number {
  const [, number, unit] = /^([-+]?[\d.]+(?:e[-+]?\d+)?)(%|[a-z]*)$/.exec(word) ?? [];
  if (word === 'none') return 0;
  return Number(number) * (unit === '%' ? whole / 100 : (DEGREES[unit!] ?? 1));
}

/** Functions that convert each color space to linear RGB. */
const SPACES = new Map<string, (values: Three) => Three>([
  ['oklab', fromOklab],
  ['oklch', (values) => fromOklab(fromPolar(values))],
  ['lab', fromLab],
  ['lch', (values) => fromLab(fromPolar(values))],
  ['srgb', (values) => values.map(linearOf) as Three],
  ['srgb-linear', (values) => values],
  [
    'display-p3',
    (values) =>
      multiply(values.map(linearOf) as Three, [
        [1.2249402, -0.2249402, 0],
        [-0.042057, 1.042057, 0],
        [-0.0196376, -0.078636, 1.0982736],
      ]),
  ],
]);

const multiply = (v: Three, rows: [Three, Three, Three]) =>
  rows.map((row) => row[0] * v[0] + row[1] * v[1] + row[2] * v[2]) as Three;

const linearOf = (shade: number) => (shade <= 0.04045 ? shade / 12.92 : ((shade + 0.055) / 1.055) ** 2.4);

function fromPolar([light, chroma, degrees]: Three): Three {
  const turn = (degrees * Math.PI) / 180;
  return [light, chroma * Math.cos(turn), chroma * Math.sin(turn)];
}

function fromOklab(values: Three): Three {
  const cones = multiply(values, [
    [1, 0.3963378, 0.2158038],
    [1, -0.1055613, -0.0638542],
    [1, -0.0894842, -1.2914855],
  ]);
  return multiply(cones.map((cone) => cone ** 3) as Three, [
    [4.0767417, -3.3077116, 0.2309699],
    [-1.268438, 2.6097574, -0.3413194],
    [-0.0041961, -0.7034186, 1.7076147],
  ]);
}

function fromLab([light, a, b]: Three): Three {
  const y = (light + 16) / 116;
  const [x50, y50, z50] = [y + a / 500, y, y - b / 200].map((t) =>
    t > 6 / 29 ? t ** 3 : ((116 * t - 16) * 27) / 24389,
  ) as Three;
  // Lab colors refer to a warmer white (D50) than that of screens (D65).
  return multiply(
    [0.96422 * x50, y50, 0.82521 * z50],
    [
      [3.1338561, -1.6168667, -0.4906146],
      [-0.9787684, 1.9161415, 0.033454],
      [0.0719453, -0.2289914, 1.4052427],
    ],
  );
}
