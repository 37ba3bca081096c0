import type { Point } from '../geom/shape.js';
import type { Sheet } from '../sheet.js';
import { rgbOf } from './format.js';

/** The AutoCAD Color Index and the colors it stands for. */
const ACI: readonly (readonly [number: number, red: number, green: number, blue: number])[] = [
  [1, 255, 0, 0],
  [2, 255, 255, 0],
  [3, 0, 255, 0],
  [4, 0, 255, 255],
  [5, 0, 0, 255],
  [6, 255, 0, 255],
  [7, 255, 255, 255],
  [8, 128, 128, 128],
  [9, 192, 192, 192],
  [30, 255, 127, 0],
  [250, 51, 51, 51],
];

/** Returns the nearest color number. Near-black becomes 7, which is visible on any background. */
export function aci([r, g, b]: readonly [number, number, number]): number {
  if (r + g + b < 60) return 7;
  const distances = ACI.map(([, red, green, blue]) => (r - red) ** 2 + (g - green) ** 2 + (b - blue) ** 2);
  return ACI[distances.indexOf(Math.min(...distances))][0];
}

export function dxfName(text: string): string {
  const name = text
    .toUpperCase()
    .replace(/[^A-Z0-9_-]+/g, '-')
    .replace(/^-+|-+$/g, '');
  return name.slice(0, 31) || 'LAYER';
}

export interface DxfLayer {
  name: string;
  aci: number;
  /** Closed outlines in mm, y pointing down. */
  loops: readonly (readonly Point[])[];
}

type Pair = readonly [code: number, value: string | number];

const at = (x: string, y: string): Pair[] => [
  [10, x],
  [20, y],
  [30, '0.0'],
];
const ORIGIN = at('0.0', '0.0');
const section = (name: string, inside: readonly Pair[]): Pair[] => [
  [0, 'SECTION'],
  [2, name],
  ...inside,
  [0, 'ENDSEC'],
];
const table = (name: string, count: number, inside: readonly Pair[]): Pair[] => [
  [0, 'TABLE'],
  [2, name],
  [70, count],
  ...inside,
  [0, 'ENDTAB'],
];
const layerEntry = ({ name, aci: color }: Omit<DxfLayer, 'loops'>): Pair[] => [
  [0, 'LAYER'],
  [2, name],
  [70, 0],
  [62, color],
  [6, 'CONTINUOUS'],
];

function polyline({ name, aci: color }: DxfLayer, loop: readonly Point[], H: number): Pair[] {
  return [
    [0, 'POLYLINE'],
    [8, name],
    [62, color],
    [66, 1],
    ...ORIGIN,
    [70, 1],
    ...loop.flatMap(([x, y]): Pair[] => [[0, 'VERTEX'], [8, name], ...at(x.toFixed(4), (H - y).toFixed(4))]),
    [0, 'SEQEND'],
    [8, name],
  ];
}

/** Returns an AutoCAD R12 drawing in millimeters: closed polylines, with the y axis pointing up. */
export function writeDxf(W: number, H: number, layers: readonly DxfLayer[]): string {
  const pairs: Pair[] = [
    ...section('HEADER', [
      [9, '$ACADVER'],
      [1, 'AC1009'],
      [9, '$INSBASE'],
      ...ORIGIN,
      [9, '$EXTMIN'],
      ...ORIGIN,
      [9, '$EXTMAX'],
      ...at(W.toFixed(4), H.toFixed(4)),
      [9, '$INSUNITS'],
      [70, 4],
      [9, '$MEASUREMENT'],
      [70, 1],
    ]),
    ...section('TABLES', [
      ...table('LTYPE', 1, [
        [0, 'LTYPE'],
        [2, 'CONTINUOUS'],
        [70, 0],
        [3, 'Solid line'],
        [72, 65],
        [73, 0],
        [40, '0.0'],
      ]),
      ...table('LAYER', layers.length + 1, [{ name: '0', aci: 7 }, ...layers].flatMap(layerEntry)),
    ]),
    ...section('BLOCKS', []),
    ...section(
      'ENTITIES',
      layers.flatMap((layer) => layer.loops.flatMap((loop) => polyline(layer, loop, H))),
    ),
    [0, 'EOF'],
  ];
  return pairs.map(([code, value]) => `${code}\r\n${value}\r\n`).join('');
}

export function dxf(sheet: Sheet): { text: string; loops: number } {
  const layers = sheet.layers
    .filter((layer) => layer.rings.length > 0)
    .map(({ id, color, rings }): DxfLayer => {
      const loops = rings.map((ring) => ring.pts).filter((pts) => pts.length > 2);
      return { name: dxfName(id), aci: aci(rgbOf(color)), loops };
    });
  return {
    text: writeDxf(sheet.W, sheet.H, layers),
    loops: layers.reduce((sum, layer) => sum + layer.loops.length, 0),
  };
}
