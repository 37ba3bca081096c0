import { aci, writeDxf as dxfText, type DxfLayer } from '../../cutlib/core/cut2d/dxf.js';
import { fmt } from '../../cutlib/core/cut2d/format.js';
import type { Rgb } from './color.js';
import { flattenSub, pathData, type SubPath } from './shapes.js';

/** One color of the finished design. Its outlines are in mm on the sheet. */
export interface ColourLayer {
  rgb: Rgb;
  hex: string;
  name: string;
  /** Names of the layer in the SVG (`id`) and in the DXF (`dxf`). */
  id: string;
  dxf: string;
  subs: SubPath[];
}

export interface CutLine {
  subs: [SubPath];
}

const MAGENTA = '#ff00ff';

/** Returns an SVG with one layer per color, which opens at its true size. */
export function writeSvg(W: number, H: number, layers: readonly ColourLayer[], cut: CutLine | null): string {
  const [w, h] = [fmt(W), fmt(H)];
  return [
    '<?xml version="1.0" encoding="UTF-8" standalone="no"?>',
    `<svg xmlns="http://www.w3.org/2000/svg" version="1.1" width="${w}mm" height="${h}mm" viewBox="0 0 ${w} ${h}">`,
    '  <!-- Made with Pelmora (Image to SVG). Sizes are in millimeters: 1 unit = 1 mm. -->',
    ...layers.flatMap(({ id, hex, subs }) => [
      `  <g id="${id}" fill="${hex}" fill-rule="evenodd" stroke="none">`,
      `    <path fill="${hex}" d="${pathData(subs)}"/>`,
      '  </g>',
    ]),
    ...(cut
      ? [
          `  <g id="cut-line" fill="none" stroke="${MAGENTA}" stroke-width="0.25">`,
          `    <path fill="none" stroke="${MAGENTA}" d="${pathData(cut.subs)}"/>`,
          '  </g>',
        ]
      : []),
    '</svg>',
    '',
  ].join('\n');
}

export function writeDxf(
  W: number,
  H: number,
  layers: readonly ColourLayer[],
  cut: CutLine | null,
  tol: number,
): { text: string; loops: number } {
  const loopsOf = (subs: readonly SubPath[]): DxfLayer['loops'] =>
    subs
      .map((sub) => flattenSub(sub, tol))
      .filter((points) => points.length >= 6)
      .map((points) =>
        Array.from({ length: points.length / 2 }, (_, i) => [points[2 * i], points[2 * i + 1]]),
      );
  const dxfLayers: DxfLayer[] = layers.map(({ dxf, rgb, subs }) => ({
    name: dxf,
    aci: aci(rgb),
    loops: loopsOf(subs),
  }));
  if (cut) dxfLayers.push({ name: 'CUT-LINE', aci: 6, loops: loopsOf(cut.subs) });
  return {
    text: dxfText(W, H, dxfLayers),
    loops: dxfLayers.reduce((sum, { loops }) => sum + loops.length, 0),
  };
}
