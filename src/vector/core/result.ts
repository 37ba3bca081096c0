import type { ColourLayer, CutLine } from './files.js';
import type { VectorOptions } from './options.js';

/** The result of tracing a picture, and the summary that the owner reads. */

export interface VectorizeStats {
  engine: 'vtracer' | 'imagetracer';
  colors: number;
  /** The colors of the layers, as #rrggbb. */
  palette: string[];
  shapes: number;
  nodes: number;
  /** Number of small pieces that were removed. */
  specks: number;
  /** Width and height of the design alone, and of the sheet, which includes the cut line and a margin. */
  size_mm: [number, number];
  sheet_mm: [number, number];
  dxf_loops: number;
  png_px: [number, number];
  dpi: number;
  work_px: [number, number];
  background: 'alpha' | 'color' | 'none';
  ms: number;
}

export interface VectorizeResult {
  svg: string;
  dxf: string;
  png: Uint8Array;
  preview: Uint8Array;
  base: string;
  title: string;
  summary: string;
  stats: VectorizeStats;
}

export interface Design {
  layers: readonly ColourLayer[];
  cut: CutLine | null;
  /** All sizes are in mm. The sheet includes the cut line and a margin. */
  width: number;
  height: number;
  sheetW: number;
  sheetH: number;
}

const MANY_SHAPES = 1500;
/**
 * Least length of a picture's longer side, in pixels, for accurate curves. The owner is told if a picture is smaller.
 */
const ENOUGH = 600;
const mm = (value: number) => String(Math.round(value * 10) / 10);
const inch = (value: number) => String(Number((value / 25.4).toFixed(2)));
const both = (w: number, h: number) => `${mm(w)} × ${mm(h)} mm (${inch(w)} × ${inch(h)} in)`;
const count = (n: number) => n.toLocaleString('en-US');

/** The lines that the owner reads under the result. */
export function summaryOf(
  { layers, cut, width, height, sheetW, sheetH }: Design,
  opts: VectorOptions,
  contour: boolean,
  stats: Pick<VectorizeStats, 'shapes' | 'specks' | 'background' | 'dpi'>,
  picture: { w: number; h: number },
): string {
  const { shapes, specks, background, dpi } = stats;
  const n = layers.length;
  const names = layers.map((layer) => layer.name).join(', ');
  const each = opts.preset === 'cut' ? ', each on its own layer' : '';
  const lines = [`- ${both(width, height)}, ${n} color${n === 1 ? '' : 's'}${each}: ${names}.`];
  if (cut)
    lines.push(
      `- Cut line ${mm(opts.contour_mm)} mm (${inch(opts.contour_mm)} in) around it, in magenta. Sticker ${both(sheetW - 2, sheetH - 2)}.`,
    );
  else if (contour)
    lines.push("- The cut line couldn't be made this time. Try again with a bit more space around it.");
  lines.push(
    `- SVG for Cricut, Silhouette Designer, Inkscape. DXF for Silhouette Basic and lasers. PNG ${cut ? 'to print' : 'see-through'} at ${dpi} DPI.`,
  );
  if (Math.max(picture.w, picture.h) < ENOUGH)
    lines.push(
      `- Your picture is small (${picture.w} × ${picture.h} px), so fine lines and small letters may be off. For cleaner ones, use a picture of ${ENOUGH} px or more on its longest side.`,
    );
  if (specks > 0)
    lines.push(
      `- Left out ${count(specks)} tiny speck${specks === 1 ? '' : 's'}, so it's easier to cut and weed.`,
    );
  if (background === 'none' && opts.background === 'remove')
    lines.push('- No plain background found, so all of the picture was traced.');
  if (shapes > MANY_SHAPES)
    lines.push(
      `- This one has ${count(shapes)} shapes. If Design Space is slow with it, pick fewer colors or 'Less detail'.`,
    );
  return lines.join('\n');
}
