import { fillPolys } from '../../cutlib/core/cut2d/fill.js';
import { encodePng, type Deflate } from '../../base/core/png.js';
import { PlainError } from '../../base/core/plain_error.js';
import { findBackground } from './background.js';
import { colourName, hex, type Rgb } from './color.js';
import { writeDxf, writeSvg, type ColourLayer, type CutLine } from './files.js';
import { BG, boundsOf, crop, despeckle, dropTinyColours, LEAST, smoothLabels, type Box } from './labels.js';
import { evenLight } from './light.js';
import { DETAIL, options, PRESETS, type VectorOptions } from './options.js';
import { orient } from './orientation.js';
import { polygons, previewPixels, printPixels } from './paint.js';
import { EMPTY_MSG, quantize } from './quantize.js';
import { summaryOf, type VectorizeResult } from './result.js';
import { solid } from './see_through.js';
import { flattenSub, mapSub, polyArea, type SubPath } from './shapes.js';
import { sharpenEdges, resample, workingSize } from './sharpen.js';
import { stickerMask } from './sticker.js';
import {
  imagetracerTrace,
  vtracerTrace,
  type FallbackTracer,
  type TracedShape,
  type TracerExports,
  type TraceSettings,
} from './tracers.js';

interface Pixels {
  w: number;
  h: number;
  /** RGBA with straight alpha, top row first. */
  rgba: Uint8Array;
}

export interface VectorizeInput extends Pixels {
  /** The picture's EXIF orientation, from 1 to 8. */
  orientation: number;
}

export interface VectorizeEnv {
  wasm: TracerExports | null;
  imagetracer: FallbackTracer | null;
  deflate: Deflate;
  progress?(text: string): void;
  /** Overrides some settings of the detail level. */
  cfg?: Partial<TraceSettings & { dupDE: number }>;
}

const UNREADABLE = "That picture can't be read. Save it again as a PNG or JPG and try again.";
const MOST_PIXELS = 60_000_000;
const MM_PER_INCH = 25.4;
/** Pixels along the longer side: at most PNG_MAX in the PNG, and PREVIEW_PX in the preview. */
const PNG_MAX = 4000;
const PREVIEW_PX = 1000;
/** Pixels of background on each side of the design while it is traced. */
const BORDER = 2;
/** Empty margin on each side of the sheet. */
const MARGIN_MM = 1;

/** Turns one picture into a layered SVG, a DXF, a PNG and a preview, with a cut line for stickers. */
export function vectorize(input: VectorizeInput, opts: unknown, env: VectorizeEnv): VectorizeResult {
  const began = Date.now();
  const chosen = options(opts);
  const preset = PRESETS[chosen.preset];
  const detail = DETAIL[chosen.detail];
  const report = (text: string) => env.progress?.(text);

  const picture = upright(input, report);
  const design = findDesign(picture, chosen, env);
  const { labels, palette, designW, designH, mmPerPx } = design;
  const [w, h] = [designW + 2 * BORDER, designH + 2 * BORDER];

  report('Tracing the shapes');
  const { corner, length, splice } = detail;
  const cfg: TraceSettings = { corner, length, splice, speck: 0, ...env.cfg };
  const { shapes, engine } = trace(labels, w, h, palette, cfg, chosen.engine, env);

  let cutOutline: SubPath | null = null;
  if (preset.contour) {
    report('Adding the sticker cut line');
    cutOutline = cutLine(shapes, w, h, chosen.contour_mm, mmPerPx, engine === 'vtracer', env);
  }

  report('Writing the SVG, DXF and PNG');
  const subsOf = new Map<number, SubPath[]>();
  for (const { label, subs } of shapes) subsOf.set(label, [...(subsOf.get(label) ?? []), ...subs]);
  const used = [...subsOf].filter(([label, subs]) => subs.length > 0 && labels.includes(label));
  if (used.length === 0) throw new PlainError(EMPTY_MSG);

  const traced = used.flatMap(([, subs]) => subs);
  const sheet = sheetAround(designW, designH, traced, cutOutline);
  const side = (extent: number) =>
    // Subtract a little before rounding up. Floating-point sums can be slightly above a whole number, which would add
    // another 0.01 mm.
    Math.ceil((extent * mmPerPx + 2 * MARGIN_MM) * 100 - 1e-4) / 100;
  const [sheetW, sheetH] = [side(sheet.right - sheet.left), side(sheet.bottom - sheet.top)];
  const toMm = (sub: SubPath) =>
    mapSub(sub, (x, y) => [(x - sheet.left) * mmPerPx + MARGIN_MM, (y - sheet.top) * mmPerPx + MARGIN_MM]);

  const layers = nameLayers(used, palette).map((layer) => ({ ...layer, subs: layer.subs.map(toMm) }));
  const cut: CutLine | null = cutOutline && { subs: [toMm(cutOutline)] };

  const svg = writeSvg(sheetW, sheetH, layers, cut);
  const dxf = writeDxf(sheetW, sheetH, layers, cut, 0.02);
  const dpi = Math.max(30, Math.min(300, Math.floor(PNG_MAX / (Math.max(sheetW, sheetH) / MM_PER_INCH))));
  const pxPerMm = dpi / MM_PER_INCH;
  const [pngW, pngH] = [sheetW, sheetH].map((mm) => Math.max(1, Math.round(mm * pxPerMm)));
  const png = encodePng(printPixels(layers, cut, pngW, pngH, pxPerMm), pngW, pngH, env.deflate, dpi);
  const previewPicture = previewPixels(layers, cut, sheetW, sheetH, PREVIEW_PX);
  const preview = encodePng(previewPicture.rgba, previewPicture.W, previewPicture.H, env.deflate);

  const outlines = layers.flatMap((layer) => layer.subs);
  const [width, height] = [designW * mmPerPx, designH * mmPerPx];
  const tenth = (value: number) => Math.round(value * 10) / 10;
  const stats: VectorizeResult['stats'] = {
    engine,
    colors: layers.length,
    palette: layers.map((layer) => layer.hex),
    shapes: outlines.length,
    nodes: Math.round(
      outlines.reduce((sum, { spline, pts }) => sum + (spline ? (pts.length - 2) / 6 : pts.length / 2), 0),
    ),
    specks: design.specks,
    size_mm: [tenth(width), tenth(height)],
    sheet_mm: [sheetW, sheetH],
    dxf_loops: dxf.loops,
    png_px: [pngW, pngH],
    dpi,
    work_px: design.workingPx,
    background: design.background,
    ms: Date.now() - began,
  };
  return {
    svg,
    dxf: dxf.text,
    png,
    preview,
    base: preset.base,
    title: preset.title,
    summary: summaryOf(
      { layers, cut, width, height, sheetW, sheetH },
      chosen,
      preset.contour,
      stats,
      picture,
    ),
    stats,
  };
}

/** The pixels of a design, cut out of its picture and labeled by color. */
interface FoundDesign {
  /** A label raster with BORDER pixels of background on each side of the design. */
  labels: Uint8Array;
  palette: readonly Rgb[];
  /** The design's size in pixels, without the border. */
  designW: number;
  designH: number;
  mmPerPx: number;
  specks: number;
  background: VectorizeResult['stats']['background'];
  /** Size of the whole picture after it was resized. */
  workingPx: [number, number];
}

/** Separates the design from its background, reduces it to a few colors and removes specks. */
function findDesign(picture: Pixels, chosen: VectorOptions, env: VectorizeEnv): FoundDesign {
  const detail = DETAIL[chosen.detail];
  const [W, H] = workingSize(picture.w, picture.h);
  const opaque = solid(picture.rgba, picture.w, picture.h);
  const working = resample(opaque, picture.w, picture.h, W, H);

  env.progress?.('Finding the background and colors');
  // Enlarging the picture makes its blurred edges wider.
  const enlarged = Math.max(1, W / picture.w);
  const sharp = sharpenEdges(working, W, H, Math.round(detail.blurredEdge * Math.sqrt(enlarged)));
  const even = chosen.background === 'remove' ? evenLight(sharp, W, H) : sharp;
  const background = findBackground(even, W, H);
  const found = quantize(
    even,
    W,
    H,
    background,
    chosen.colors,
    chosen.background === 'keep',
    env.cfg?.dupDE || detail.dupDE,
  );

  const longest = (): number => {
    const box = boundsOf(found.labels, W, H);
    if (!box) throw new PlainError(EMPTY_MSG);
    return Math.max(box.right - box.left, box.bottom - box.top);
  };
  const roughMmPerPx = chosen.size / longest();
  env.progress?.('Cleaning up specks');
  if (detail.smooth) smoothLabels(found.labels, W, H, detail.smooth);
  const smallest = Math.max(
    LEAST,
    Math.round(W * H * detail.speckRel),
    Math.round(detail.speckMm2 / roughMmPerPx ** 2),
  );
  const specks =
    despeckle(found.labels, W, H, smallest) +
    dropTinyColours(found.labels, W, H, found.palette.length, 0.003);

  const mmPerPx = chosen.size / longest();
  const box = boundsOf(found.labels, W, H)!;
  const [designW, designH] = [box.right - box.left, box.bottom - box.top];
  return {
    labels: crop(found.labels, W, box, BORDER),
    palette: found.palette,
    designW,
    designH,
    mmPerPx,
    specks,
    background: background.mode,
    workingPx: [W, H],
  };
}

/** Returns the part of the label raster that the sheet shows. Curves may reach slightly beyond the design's pixels. */
function sheetAround(
  designW: number,
  designH: number,
  outlines: readonly SubPath[],
  cutOutline: SubPath | null,
): Box {
  const sheet = { left: BORDER, top: BORDER, right: BORDER + designW, bottom: BORDER + designH };
  const growSheet = (sub: SubPath, tol: number) => {
    const points = flattenSub(sub, tol);
    for (let i = 0; i < points.length; i += 2) {
      sheet.left = Math.min(sheet.left, points[i]);
      sheet.right = Math.max(sheet.right, points[i]);
      sheet.top = Math.min(sheet.top, points[i + 1]);
      sheet.bottom = Math.max(sheet.bottom, points[i + 1]);
    }
  };
  for (const sub of outlines) growSheet(sub, 0.1);
  if (cutOutline) growSheet(cutOutline, 0.25);
  return sheet;
}

/** Returns the picture turned upright. Phones store photos sideways. */
function upright({ w, h, rgba, orientation }: VectorizeInput, report: (text: string) => void): Pixels {
  const bytes = w * h * 4;
  if (!(w > 0 && h > 0) || w * h > MOST_PIXELS || !rgba || rgba.length < bytes)
    throw new PlainError(UNREADABLE);
  report('Getting your picture ready');
  const aligned = rgba.byteOffset % 4 === 0 ? rgba.subarray(0, bytes) : rgba.slice(0, bytes);
  const needsTurning = Number.isInteger(orientation) && orientation >= 2 && orientation <= 8;
  return needsTurning ? orient(aligned, w, h, orientation) : { w, h, rgba: aligned };
}

function trace(
  labels: Uint8Array,
  w: number,
  h: number,
  palette: readonly Rgb[],
  cfg: TraceSettings,
  choice: 'auto' | 'vtracer' | 'imagetracer',
  { wasm, imagetracer }: VectorizeEnv,
): { shapes: TracedShape[]; engine: 'vtracer' | 'imagetracer' } {
  if (wasm && choice !== 'imagetracer')
    try {
      return { shapes: vtracerTrace(wasm, labels, w, h, palette, cfg), engine: 'vtracer' };
    } catch (error) {
      if (choice === 'vtracer') throw error;
    }
  if (!imagetracer) throw new Error('no tracer available');
  return {
    shapes: imagetracerTrace(imagetracer, labels, w, h, palette, { speck: 0 }),
    engine: 'imagetracer',
  };
}

const BLACK: Rgb = [0, 0, 0];
const CUT_SETTINGS: TraceSettings = { corner: 135, length: 8, splice: 60, speck: 0 };

/**
 * The cut line is traced from a mask, which has at least this many pixels between the design and the cut line. With
 * fewer, the line would be uneven.
 */
const LEAST_PIXELS_ACROSS = 8;
/** Pixels of the mask per mm, unless a small distance needs more. More would only take longer. */
const PIXELS_PER_MM = 8;
const MOST_MASK_PIXELS = 6_000_000;

/** Returns one closed line around the whole design, in pixels of the label raster, or null if it can't be traced. */
function cutLine(
  design: readonly TracedShape[],
  w: number,
  h: number,
  spaceMm: number,
  mmPerPx: number,
  useMainTracer: boolean,
  { wasm, imagetracer }: VectorizeEnv,
): SubPath | null {
  const space = spaceMm / mmPerPx;
  const margin = Math.ceil(2.5 * space + 2 / mmPerPx) + 6;
  const [canvasW, canvasH] = [w + 2 * margin, h + 2 * margin];
  const scale = Math.min(
    Math.max(PIXELS_PER_MM, LEAST_PIXELS_ACROSS / spaceMm) * mmPerPx,
    Math.sqrt(MOST_MASK_PIXELS / (canvasW * canvasH)),
  );
  const [W, H] = [Math.ceil(canvasW * scale), Math.ceil(canvasH * scale)];
  const covered = new Float32Array(W * H);
  for (const { subs } of design)
    fillPolys(polygons(subs, scale, -margin, -margin, 0.2), W, H, (pixel, part) => (covered[pixel] += part));
  // A pixel of the mask may be larger than one of the design. A line one pixel wide then covers only part of a mask
  // pixel, or lies half in each of two. These have to count as covered, too.
  const least = Math.min(0.5, 0.4 * scale);
  const canvas = Uint8Array.from(covered, (part) => (part < least ? BG : 0));
  const inside = stickerMask(canvas, W, H, space * scale, scale / mmPerPx).map((set) => (set ? 0 : BG));

  let shapes: TracedShape[] | null = null;
  if (useMainTracer && wasm)
    try {
      shapes = vtracerTrace(wasm, inside, W, H, [BLACK], CUT_SETTINGS);
    } catch {
      // Try the fallback tracer next.
    }
  if (!shapes && imagetracer)
    try {
      shapes = imagetracerTrace(imagetracer, inside, W, H, [BLACK], { speck: 0 });
    } catch {
      // Return the design without a cut line, which is better than nothing.
    }

  let largest: SubPath | null = null;
  let largestArea = -1;
  for (const traced of (shapes ?? []).flatMap(({ subs }) => subs)) {
    const sub = mapSub(traced, (x, y) => [x / scale - margin, y / scale - margin]);
    const area = Math.abs(polyArea(flattenSub(sub, 0.5)));
    if (area > largestArea) [largest, largestArea] = [sub, area];
  }
  return largest;
}

/** Returns the layers from the largest to the smallest, each named after its color. */
function nameLayers(
  used: readonly [label: number, subs: SubPath[]][],
  palette: readonly Rgb[],
): ColourLayer[] {
  const area = (subs: SubPath[]) =>
    Math.abs(subs.reduce((sum, sub) => sum + polyArea(flattenSub(sub, 1)), 0));
  const sorted = used
    .map(([label, subs]) => ({ label, subs, area: area(subs) }))
    .sort((a, b) => b.area - a.area || a.label - b.label);
  const countOf = new Map<string, number>();
  return sorted.map(({ label, subs }, i) => {
    const rgb = palette[label];
    const name = colourName(rgb);
    const count = (countOf.get(name) ?? 0) + 1;
    countOf.set(name, count);
    const slug = name.replace(/\s+/g, '-') + (count > 1 ? `-${count}` : '');
    return {
      rgb,
      hex: hex(rgb),
      name,
      id: `color-${i + 1}-${slug}`,
      dxf: `COLOR-${i + 1}-${slug.toUpperCase()}`,
      subs,
    };
  });
}
