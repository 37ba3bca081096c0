import type { Deflate } from '../../base/core/png.js';
import { LICENCE, type CutPreview, type Thumb } from './catalog.js';
import { check, ringArea } from './cut2d/check.js';
import { dxf } from './cut2d/dxf.js';
import { fmt, MM_PER_INCH, pathData, rgbOf } from './cut2d/format.js';
import { png } from './cut2d/png.js';
import { svg } from './cut2d/svg.js';
import { PlainError } from '../../base/core/plain_error.js';
import { render, type DesignSheet } from './render.js';
import type { Sheet } from './sheet.js';

export { catalog } from './library.js';

export function sizeText(w: number, h: number): string {
  return `${fmt(w, 1)} × ${fmt(h, 1)} mm (${fmt(w / MM_PER_INCH)} × ${fmt(h / MM_PER_INCH)} in)`;
}

/** Returns the preview for the page. It has no width and height, so that the page can scale it. */
export function viewSvg(sheet: Sheet, decimals = 2): string {
  const layers = sheet.layers.map(
    ({ color, rings }) => `<path fill="${color}" fill-rule="evenodd" d="${pathData(rings, decimals)}"/>`,
  );
  const box = `0 0 ${fmt(sheet.W, decimals)} ${fmt(sheet.H, decimals)}`;
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${box}">${layers.join('')}</svg>`;
}

/** Whether a design is so light that it needs a dark background. */
export function isLight(sheet: Sheet): boolean {
  let [total, brightness] = [0, 0];
  for (const { color, rings } of sheet.layers) {
    const size = rings.reduce((sum, { hole, pts }) => {
      const area = Math.abs(ringArea(pts));
      return hole ? sum - area : sum + area;
    }, 0);
    const [r, g, b] = rgbOf(color);
    total += size;
    brightness += (size * (0.2126 * r + 0.7152 * g + 0.0722 * b)) / 255;
  }
  return total > 0 && brightness / total > 0.82;
}

export function thumb(id: string): Thumb {
  const sheet = render(id);
  return { id, svg: viewSvg(sheet, sheet.W > 150 ? 1 : 2), dark: isLight(sheet) };
}

export function preview(id: string, values: unknown, size?: number): CutPreview {
  const sheet = render(id, values, { size });
  return {
    ok: true,
    id,
    svg: viewSvg(sheet),
    dark: isLight(sheet),
    size: sheet.size,
    sizeText: sizeText(...sheet.size),
    warnings: sheet.warnings,
    values: sheet.values,
    layers: sheet.layers.map(({ name, color }) => ({ name, color })),
    pieces: sheet.layers.map(({ rings }) => rings.filter((ring) => !ring.hole).length),
    title: sheet.title,
  };
}

/** Everything that an export saves to the owner's folder. */
export interface CutFileSet {
  base: string;
  title: string;
  svg: string;
  dxf: string;
  png: Uint8Array;
  dpi: number;
  /** The contents of "How to cut.txt". */
  how: string;
  sizeText: string;
  warnings: string[];
}

export function files(id: string, values: unknown, size: number | undefined, compress: Deflate): CutFileSet {
  const sheet = render(id, values, { size });
  const text = svg(sheet);
  // Rounding to the file's 0.01 mm grid can make the smallest pieces even smaller.
  if (!check(text, { minArea: 0.6 * sheet.speck }).ok) {
    throw new PlainError("That design didn't come out clean enough to cut. Try other words or another size.");
  }
  const picture = png(sheet, compress, { maxPx: 4000, dpi: 300 });
  return {
    base: sheet.base,
    title: sheet.title,
    svg: text,
    dxf: dxf(sheet).text,
    png: picture.png,
    dpi: picture.dpi,
    how: howToCut(sheet, picture.dpi),
    sizeText: sizeText(...sheet.size),
    warnings: sheet.warnings,
  };
}

function howToCut(sheet: DesignSheet, dpi: number): string {
  const n = sheet.layers.length;
  const list = sheet.layers.map(({ name, color }) => `${name} (${color})`).join(', ');
  const layers = n > 1 ? `${n} layers, one per color: ${list}.` : `One layer: ${list}.`;
  return [
    `${sheet.title}: made with Pelmora (Cut-file library)`,
    `Size: ${sizeText(...sheet.size)}. ${layers}`,
    '',
    'Cricut Design Space: New project > Upload > Upload image > pick the .svg file > Upload. It comes in at this size; each color is its own layer.',
    'Silhouette Studio (the free Basic edition): File > Open > pick the .dxf file. Designer edition and up can open the .svg too.',
    'Laser cutters (LightBurn, xTool, Glowforge and others): import the .svg or the .dxf. Sizes are in millimeters.',
    `Print then cut, or stickers: use the .png (see-through, ${dpi} DPI).`,
    '',
    LICENCE,
    '',
  ].join('\r\n');
}
