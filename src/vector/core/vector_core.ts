import { fillPolys } from '../../cutlib/core/cut2d/fill.js';
import { encodePng, type Deflate } from '../../base/core/png.js';
import { PlainError } from '../../base/core/plain_error.js';
import { findBackground } from './background.js';
import { colourName, hex, type Rgb } from './colour.js';
import { writeDxf, writeSvg, type ColourLayer, type CutLine } from './files.js';
import { BG, boundsOf, cut as cutOut, despeckle, dropTinyColours, LEAST, smoothLabels } from './labels.js';
import { evenLight } from './light.js';
import { DETAIL, options, PRESETS } from './options.js';
import { orient } from './orientation.js';
import { polygons, previewPixels, printPixels } from './paint.js';
import { EMPTY_MSG, quantize } from './quantize.js';
import { summaryOf, type VectorizeResult } from './result.js';
import { solid } from './see_through.js';
import { flattenSub, mapSub, polyArea, type SubPath } from './shapes.js';
import { blurRGBA, resample, workingSize } from './soften.js';
import { stickerMask } from './sticker.js';
import {
  imagetracerTrace,
  vtracerTrace,
  type FallbackTracer,
  type TracedShape,
  type TracerExports,
  type TraceSettings,
} from './tracers.js';

export interface VectorizeInput {
  w: number;
  h: number;
  /** Straight RGBA, rows from the top. */
  rgba: Uint8Array;
  /** The EXIF orientation of the picture's file. */
  orientation: number;
}

export interface VectorizeEnv {
  wasm: TracerExports | null;
  imagetracer: FallbackTracer | null;
  deflate: Deflate;
  progress?(text: string): void;
  /** Replaces single settings of the detail level. */
  cfg?: Partial<TraceSettings & { dupDE: number }>;
}

const UNREADABLE = "That picture can't be read. Save it again as a PNG or JPG and try again.";
const MOST_PIXELS = 60_000_000;
const MM_PER_INCH = 25.4;
/** The longer sides, in pixels, of the PNG and of the preview. */
const PNG_MAX = 4000;
const PREVIEW_PX = 1000;
/** Background around the design while it is traced. */
const BORDER = 2;
/** Empty space around everything on the sheet. */
const MARGIN_MM = 1;

/** Turns one picture into a layered SVG, a DXF, a PNG and a preview, with a cut line for stickers. */
export function vectorize(input: VectorizeInput, opts: unknown, env: VectorizeEnv): VectorizeResult {
  const began = Date.now();
  const o = options(opts);
  const preset = PRESETS[o.preset];
  const detail = DETAIL[o.detail];
  const say = (text: string) => env.progress?.(text);

  const picture = upright(input, say);
  const [W, H] = workingSize(picture.w, picture.h);
  const drawn = solid(picture.rgba, picture.w, picture.h);
  const working = resample(drawn, picture.w, picture.h, W, H);

  say('Finding the background and colors');
  // Enlarging widens the blur at edges.
  const enlarged = Math.max(1, W / picture.w);
  const blurred = blurRGBA(working, W, H, Math.round(detail.blur * Math.sqrt(enlarged)));
  const soft = o.background === 'remove' ? evenLight(blurred, W, H) : blurred;
  const background = findBackground(soft, W, H);
  const found = quantize(
    soft,
    W,
    H,
    background,
    o.colors,
    o.background === 'keep',
    env.cfg?.dupDE || detail.dupDE,
  );

  const longest = (): number => {
    const box = boundsOf(found.labels, W, H);
    if (!box) throw new PlainError(EMPTY_MSG);
    return Math.max(box.right - box.left, box.bottom - box.top);
  };
  const roughMm = o.size / longest();
  say('Cleaning up specks');
  if (detail.smooth) smoothLabels(found.labels, W, H, detail.smooth);
  const smallest = Math.max(
    LEAST,
    Math.round(W * H * detail.speckRel),
    Math.round(detail.speckMm2 / roughMm ** 2),
  );
  const specks =
    despeckle(found.labels, W, H, smallest) +
    dropTinyColours(found.labels, W, H, found.palette.length, 0.003);

  const mmPerPx = o.size / longest();
  const box = boundsOf(found.labels, W, H)!;
  const [designW, designH] = [box.right - box.left, box.bottom - box.top];
  const [w, h] = [designW + 2 * BORDER, designH + 2 * BORDER];
  const labels = cutOut(found.labels, W, box, BORDER);

  say('Tracing the shapes');
  const { corner, length, splice } = detail;
  const cfg: TraceSettings = { corner, length, splice, speck: 0, ...env.cfg };
  const { shapes, engine } = trace(labels, w, h, found.palette, cfg, o.engine, env);

  let outline: SubPath | null = null;
  if (preset.contour) {
    say('Adding the sticker cut line');
    outline = cutLine(shapes, w, h, o.contour_mm, mmPerPx, engine === 'vtracer', env);
  }

  say('Writing the SVG, DXF and PNG');
  const subsOf = new Map<number, SubPath[]>();
  for (const { label, subs } of shapes) subsOf.set(label, [...(subsOf.get(label) ?? []), ...subs]);
  const used = [...subsOf].filter(([label, subs]) => subs.length > 0 && labels.includes(label));
  if (used.length === 0) throw new PlainError(EMPTY_MSG);

  const sheet = { left: BORDER, top: BORDER, right: BORDER + designW, bottom: BORDER + designH };
  const widen = (sub: SubPath, tol: number) => {
    const points = flattenSub(sub, tol);
    for (let i = 0; i < points.length; i += 2) {
      sheet.left = Math.min(sheet.left, points[i]);
      sheet.right = Math.max(sheet.right, points[i]);
      sheet.top = Math.min(sheet.top, points[i + 1]);
      sheet.bottom = Math.max(sheet.bottom, points[i + 1]);
    }
  };
  for (const [, subs] of used) for (const sub of subs) widen(sub, 0.1);
  if (outline) widen(outline, 0.25);
  const side = (extent: number) =>
    // A hair less first: sums of fractions come out a little above the whole number they mean.
    Math.ceil((extent * mmPerPx + 2 * MARGIN_MM) * 100 - 1e-4) / 100;
  const [sheetW, sheetH] = [side(sheet.right - sheet.left), side(sheet.bottom - sheet.top)];
  const toMm = (sub: SubPath) =>
    mapSub(sub, (x, y) => [(x - sheet.left) * mmPerPx + MARGIN_MM, (y - sheet.top) * mmPerPx + MARGIN_MM]);

  const layers = nameLayers(used, found.palette).map((layer) => ({ ...layer, subs: layer.subs.map(toMm) }));
  const cut: CutLine | null = outline && { subs: [toMm(outline)] };

  const svg = writeSvg(sheetW, sheetH, layers, cut);
  const dxf = writeDxf(sheetW, sheetH, layers, cut, 0.02);
  const dpi = Math.max(30, Math.min(300, Math.floor(PNG_MAX / (Math.max(sheetW, sheetH) / MM_PER_INCH))));
  const perMm = dpi / MM_PER_INCH;
  const [pngW, pngH] = [sheetW, sheetH].map((mm) => Math.max(1, Math.round(mm * perMm)));
  const png = encodePng(printPixels(layers, cut, pngW, pngH, perMm), pngW, pngH, env.deflate, dpi);
  const shown = previewPixels(layers, cut, sheetW, sheetH, PREVIEW_PX);
  const preview = encodePng(shown.rgba, shown.W, shown.H, env.deflate);

  const all = layers.flatMap((layer) => layer.subs);
  const [width, height] = [designW * mmPerPx, designH * mmPerPx];
  const tenth = (value: number) => Math.round(value * 10) / 10;
  const stats: VectorizeResult['stats'] = {
    engine,
    colors: layers.length,
    palette: layers.map((layer) => layer.hex),
    shapes: all.length,
    nodes: Math.round(
      all.reduce((sum, { spline, pts }) => sum + (spline ? (pts.length - 2) / 6 : pts.length / 2), 0),
    ),
    specks,
    size_mm: [tenth(width), tenth(height)],
    sheet_mm: [sheetW, sheetH],
    dxf_loops: dxf.loops,
    png_px: [pngW, pngH],
    dpi,
    work_px: [W, H],
    background: background.mode,
    ms: Date.now() - began,
  };
  const design = { layers, cut, width, height, sheetW, sheetH };
  return {
    svg,
    dxf: dxf.text,
    png,
    preview,
    base: preset.base,
    title: preset.title,
    summary: summaryOf(design, o, preset.contour, stats, picture),
    stats,
  };
}

/** The picture as it is meant to be seen. Phones store photos sideways. */
function upright(
  { w, h, rgba, orientation }: VectorizeInput,
  say: (text: string) => void,
): { w: number; h: number; rgba: Uint8Array } {
  const bytes = w * h * 4;
  if (!(w > 0 && h > 0) || w * h > MOST_PIXELS || !rgba || rgba.length < bytes)
    throw new PlainError(UNREADABLE);
  say('Getting your picture ready');
  const aligned = rgba.byteOffset % 4 === 0 ? rgba.subarray(0, bytes) : rgba.slice(0, bytes);
  const turned = Number.isInteger(orientation) && orientation >= 2 && orientation <= 8;
  return turned ? orient(aligned, w, h, orientation) : { w, h, rgba: aligned };
}

function trace(
  labels: Uint8Array,
  w: number,
  h: number,
  palette: readonly Rgb[],
  cfg: TraceSettings,
  wanted: 'auto' | 'vtracer' | 'imagetracer',
  { wasm, imagetracer }: VectorizeEnv,
): { shapes: TracedShape[]; engine: 'vtracer' | 'imagetracer' } {
  if (wasm && wanted !== 'imagetracer')
    try {
      return { shapes: vtracerTrace(wasm, labels, w, h, palette, cfg), engine: 'vtracer' };
    } catch (error) {
      if (wanted === 'vtracer') throw error;
    }
  if (!imagetracer) throw new Error('no tracer available');
  return {
    shapes: imagetracerTrace(imagetracer, labels, w, h, palette, { speck: 0 }),
    engine: 'imagetracer',
  };
}

const BLACK: Rgb = [0, 0, 0];
const CUT_SETTINGS: TraceSettings = { corner: 135, length: 8, splice: 60, speck: 0 };

/** Pixels of the mask across the space around the design: with fewer its line would run unevenly. */
const ACROSS = 8;
/** For wide spaces finer masks than so many pixels a mm would only take longer. */
const FINE = 8;
const MOST_MASK_PIXELS = 6_000_000;

/** One closed line around the whole design, in the raster's pixels; null when it can't be traced. */
function cutLine(
  design: readonly TracedShape[],
  w: number,
  h: number,
  spaceMm: number,
  mmPerPx: number,
  mainTracer: boolean,
  { wasm, imagetracer }: VectorizeEnv,
): SubPath | null {
  const space = spaceMm / mmPerPx;
  const room = Math.ceil(2.5 * space + 2 / mmPerPx) + 6;
  const [wide, high] = [w + 2 * room, h + 2 * room];
  const f = Math.min(Math.max(FINE, ACROSS / spaceMm) * mmPerPx, Math.sqrt(MOST_MASK_PIXELS / (wide * high)));
  const [W, H] = [Math.ceil(wide * f), Math.ceil(high * f)];
  const covered = new Float32Array(W * H);
  for (const { subs } of design)
    fillPolys(polygons(subs, f, -room, -room, 0.2), W, H, (pixel, part) => (covered[pixel] += part));
  // The mask's pixels may be larger: a line one pixel wide covers only a part of one, and half as much of each of two.
  const least = Math.min(0.5, 0.4 * f);
  const canvas = Uint8Array.from(covered, (part) => (part < least ? BG : 0));
  const inside = stickerMask(canvas, W, H, space * f, f / mmPerPx).map((set) => (set ? 0 : BG));

  let shapes: TracedShape[] | null = null;
  if (mainTracer && wasm)
    try {
      shapes = vtracerTrace(wasm, inside, W, H, [BLACK], CUT_SETTINGS);
    } catch {
      // The second tracer takes over.
    }
  if (!shapes && imagetracer)
    try {
      shapes = imagetracerTrace(imagetracer, inside, W, H, [BLACK], { speck: 0 });
    } catch {
      // The design itself is done: it is worth more than its cut line.
    }

  let largest: SubPath | null = null;
  let most = -1;
  for (const traced of (shapes ?? []).flatMap(({ subs }) => subs)) {
    const sub = mapSub(traced, (x, y) => [x / f - room, y / f - room]);
    const area = Math.abs(polyArea(flattenSub(sub, 0.5)));
    if (area > most) [largest, most] = [sub, area];
  }
  return largest;
}

/** The layers from the largest to the smallest, each named after its colour. */
function nameLayers(
  used: readonly [label: number, subs: SubPath[]][],
  palette: readonly Rgb[],
): ColourLayer[] {
  const area = (subs: SubPath[]) =>
    Math.abs(subs.reduce((sum, sub) => sum + polyArea(flattenSub(sub, 1)), 0));
  const sorted = used
    .map(([label, subs]) => ({ label, subs, area: area(subs) }))
    .sort((a, b) => b.area - a.area || a.label - b.label);
  const times = new Map<string, number>();
  return sorted.map(({ label, subs }, i) => {
    const rgb = palette[label];
    const name = colourName(rgb);
    const nth = (times.get(name) ?? 0) + 1;
    times.set(name, nth);
    const slug = name.replace(/\s+/g, '-') + (nth > 1 ? `-${nth}` : '');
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
