import { linHex } from '../../editor/core/mesh.js';

type Three = [number, number, number];

const COLOR = /\b(oklab|oklch|lab|lch|color)\(([^()]{1,99})\)/gi;
/** How much 100% are, and degrees of each unit. */
const WHOLE: Record<string, Three> = {
  oklab: [1, 0.4, 0.4],
  oklch: [1, 0.4, 1],
  lab: [100, 125, 125],
  lch: [100, 150, 1],
};
const DEGREES: Record<string, number> = { rad: 180 / Math.PI, turn: 360, grad: 0.9 };

/** The colors that style sheets have learned of late, as those that everything reads. What isn't known stays. */
export const plainColors = (drawing: string): string =>
  drawing.replace(COLOR, (written: string, kind: string, inside: string) => {
    const [values = '', solid = '1'] = inside.toLowerCase().split('/');
    const words = values.trim().split(/\s+/);
    const name = kind.toLowerCase();
    const space = name === 'color' ? words.shift()! : name;
    const light = SPACES.get(space)?.(words.map((word, i) => amount(word, WHOLE[space]?.[i])) as Three);
    const share = amount(solid.trim(), 1);
    if (words.length !== 3 || !light || !Number.isFinite(share + light[0] + light[1] + light[2]))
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

/** To the light of red, green and blue on a screen. */
const SPACES = new Map<string, (values: Three) => Three>([
  ['oklab', fromOklab],
  ['oklch', (values) => fromOklab(unturned(values))],
  ['lab', fromLab],
  ['lch', (values) => fromLab(unturned(values))],
  ['srgb', (values) => values.map(lightOf) as Three],
  ['srgb-linear', (values) => values],
  [
    'display-p3',
    (values) =>
      times(values.map(lightOf) as Three, [
        [1.2249402, -0.2249402, 0],
        [-0.042057, 1.042057, 0],
        [-0.0196376, -0.078636, 1.0982736],
      ]),
  ],
]);

const times = (v: Three, rows: [Three, Three, Three]) =>
  rows.map((row) => row[0] * v[0] + row[1] * v[1] + row[2] * v[2]) as Three;

const lightOf = (shade: number) => (shade <= 0.04045 ? shade / 12.92 : ((shade + 0.055) / 1.055) ** 2.4);

function unturned([light, chroma, degrees]: Three): Three {
  const turn = (degrees * Math.PI) / 180;
  return [light, chroma * Math.cos(turn), chroma * Math.sin(turn)];
}

function fromOklab(values: Three): Three {
  const cones = times(values, [
    [1, 0.3963378, 0.2158038],
    [1, -0.1055613, -0.0638542],
    [1, -0.0894842, -1.2914855],
  ]);
  return times(cones.map((cone) => cone ** 3) as Three, [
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
  // Paper is looked at in a warmer light than a screen's.
  return times(
    [0.96422 * x50, y50, 0.82521 * z50],
    [
      [3.1338561, -1.6168667, -0.4906146],
      [-0.9787684, 1.9161415, 0.033454],
      [0.0719453, -0.2289914, 1.4052427],
    ],
  );
}
