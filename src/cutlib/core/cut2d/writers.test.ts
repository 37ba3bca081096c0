import { deflateSync } from 'node:zlib';
import sharp from 'sharp';
import { describe, expect, it } from 'vitest';
import type { Point } from '../geom.js';
import type { Sheet, SheetLayer } from '../sheet.js';
import { aci, dxf, dxfName } from './dxf.js';
import { rgbOf } from './format.js';
import { png, raster } from './png.js';
import { escXml, svg } from './svg.js';

const layer = (id: string, color: string, ...rings: Point[][]): SheetLayer => ({
  id,
  name: id,
  color,
  rings: rings.map((pts) => ({ hole: false, pts })),
});
const box = (x: number, y: number, w: number, h: number): Point[] => [
  [x, y],
  [x + w, y],
  [x + w, y + h],
  [x, y + h],
];
const triangle: Point[] = [
  [1, -0.004],
  [11, 1],
  [11, 6.5],
];
const sheet: Sheet = {
  W: 12,
  H: 7.5,
  layers: [layer('layer-1-red', '#FF0000', triangle), layer('layer-2-bad', 'red', triangle.slice(1))],
};

describe('the cut files', () => {
  it('are an SVG with plain paths in millimeters', () => {
    expect(svg(sheet, { note: 'A <note> -- "here"' }))
      .toBe(`<?xml version="1.0" encoding="UTF-8" standalone="no"?>
<svg xmlns="http://www.w3.org/2000/svg" version="1.1" width="12mm" height="7.5mm" viewBox="0 0 12 7.5">
  <!-- A &lt;note&gt; - - &quot;here&quot; Sizes are in millimeters: 1 unit = 1 mm. -->
  <g id="layer-1-red" fill="#ff0000" fill-rule="evenodd" stroke="none">
    <path fill="#ff0000" d="M1 0L11 1L11 6.5Z"/>
  </g>
</svg>
`);
    expect(escXml('a---b----')).not.toContain('--');
  });

  it('are a DXF with closed lines and the y axis pointing up', () => {
    const { text, loops } = dxf(sheet);
    const zero = '10,0.0,20,0.0,30,0.0';
    const vertex = (x: string, y: string): string => `0,VERTEX,8,LAYER-1-RED,10,${x},20,${y},30,0.0`;
    const entry = (name: string, color: number): string => `0,LAYER,2,${name},70,0,62,${color},6,CONTINUOUS`;
    expect(loops).toBe(1);
    expect(text.split('\r\n').join(',')).toBe(
      [
        `0,SECTION,2,HEADER,9,$ACADVER,1,AC1009,9,$INSBASE,${zero},9,$EXTMIN,${zero}`,
        '9,$EXTMAX,10,12.0000,20,7.5000,30,0.0,9,$INSUNITS,70,4,9,$MEASUREMENT,70,1,0,ENDSEC',
        '0,SECTION,2,TABLES,0,TABLE,2,LTYPE,70,1,0,LTYPE,2,CONTINUOUS,70,0,3,Solid line,72,65,73,0,40,0.0',
        `0,ENDTAB,0,TABLE,2,LAYER,70,3,${entry('0', 7)},${entry('LAYER-1-RED', 1)},${entry('LAYER-2-BAD', 7)}`,
        '0,ENDTAB,0,ENDSEC,0,SECTION,2,BLOCKS,0,ENDSEC,0,SECTION,2,ENTITIES',
        `0,POLYLINE,8,LAYER-1-RED,62,1,66,1,${zero},70,1`,
        vertex('1.0000', '7.5040'),
        vertex('11.0000', '6.5000'),
        vertex('11.0000', '1.0000'),
        '0,SEQEND,8,LAYER-1-RED,0,ENDSEC,0,EOF,',
      ].join(','),
    );
  });

  it.each([
    ['#ffffff', 7],
    ['#101010', 7],
    ['#222222', 250],
    ['#2e7d32', 250],
    ['#e63946', 1],
    ['#1565c0', 5],
    ['#ffd54f', 2],
    ['#ff8a65', 30],
    ['#777777', 8],
    ['#f48fb1', 9],
  ])('show %s as color %d in a DXF', (color, number) => {
    expect(aci(rgbOf(color))).toBe(number);
  });

  it('have DXF layer names that every program accepts', () => {
    expect(dxfName('-Gräte 1_a-')).toBe('GR-TE-1_A');
    expect(dxfName('x'.repeat(40))).toHaveLength(31);
    expect(dxfName('é')).toBe('LAYER');
  });
});

describe('the transparent picture', () => {
  const deflate = (bytes: Uint8Array): Uint8Array => deflateSync(bytes);

  it.each([
    [338, 300],
    [339, 299],
    [602, 168],
  ])('of a sheet %d mm long has %d dpi', (W, dpi) => {
    const made = png({ W, H: 1, layers: [] }, deflate);
    expect(made.dpi).toBe(dpi);
    expect(made.W).toBeLessThanOrEqual(4000);
  });

  it('shows the layers on top of each other, with their holes', async () => {
    const layers = [
      layer('a', '#ff0000', box(0, 0, 6, 4), box(4, 1, 1, 1)),
      layer('b', '#0000ff', box(0, 0, 2, 2), box(7, 0, 0.5, 9)),
    ];
    const made = png({ W: 8, H: 4, layers }, deflate, { dpi: 50.8 });
    const { data, info } = await sharp(made.png).raw().toBuffer({ resolveWithObject: true });
    expect(info).toMatchObject({ width: 16, height: 8, channels: 4 });
    expect((await sharp(made.png).metadata()).density).toBe(51);
    const at = (x: number, y: number): number[] => [...data.subarray((y * 16 + x) * 4).subarray(0, 4)];
    expect(at(1, 1)).toEqual([0, 0, 255, 255]);
    expect(at(5, 1)).toEqual([255, 0, 0, 255]);
    expect(at(8, 2)).toEqual([0, 0, 0, 0]);
    expect(at(15, 0)).toEqual([0, 0, 0, 0]);
  });

  it('has soft edges with the full color', () => {
    const half = { W: 1, H: 1, layers: [layer('a', '#ff8000', box(0.25, 0, 0.5, 1))] };
    expect([...raster(half, 1).px]).toEqual([255, 128, 0, 128]);
  });
});
