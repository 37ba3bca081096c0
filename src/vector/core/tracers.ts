import { keyColour, indexOfSmallest, rgbDistance2, type Rgb } from './color.js';
import { BG } from './labels.js';
import type { SubPath } from './shapes.js';

/**
 * Calls the main tracer and the fallback tracer. Both get the labels as a picture of plain colors, where a color of
 * its own (the key color) stands for the background.
 */

export interface TracedShape {
  /** Index of the shape's color in the palette. Never the background. */
  label: number;
  subs: SubPath[];
}

export interface TraceSettings {
  /**
   * The outline gets a corner where it turns by at least `corner` degrees, if the turn (in radians) times the shorter
   * adjacent edge (in pixels) reaches `length`. From `splice` degrees on, shorter edges are enough.
   */
  corner: number;
  length: number;
  splice: number;
  /** Loops with an area under this many pixels are left out. */
  speck: number;
}

export function labelImage(
  labels: Uint8Array,
  w: number,
  h: number,
  palette: readonly Rgb[],
  key: Rgb,
  /** The buffer to write the picture to. */
  out = new Uint8Array(w * h * 4),
): Uint8Array {
  const colors = new Uint32Array(256);
  const pixel = new Uint8Array(4);
  const pack = (rgb: Rgb) => {
    pixel.set([...rgb, 255]);
    return new Uint32Array(pixel.buffer)[0];
  };
  const background = pack(key);
  colors.fill(background);
  palette.forEach((rgb, k) => (colors[k] = pack(rgb)));
  const pixels = new Uint32Array(out.buffer, out.byteOffset, w * h);
  pixels.fill(background);
  for (let i = 0; i < pixels.length; i++) if (labels[i] !== BG) pixels[i] = colors[labels[i]];
  return out;
}

/**
 * Returns the label of a traced color, or BG for the background. Tracers may return slightly different colors than
 * they got.
 */
export function nearestLabel(rgb: Rgb, palette: readonly Rgb[], key: Rgb): number {
  const distances = palette.map((color) => rgbDistance2(rgb, color));
  const toKey = rgbDistance2(rgb, key);
  return toKey === 0 || toKey < Math.min(...distances) ? BG : indexOfSmallest(distances);
}

/** The exports of the main tracer, which is a WebAssembly module. */
export interface TracerExports {
  memory: { readonly buffer: ArrayBuffer };
  plm_alloc(bytes: number): number;
  plm_free(address: number, bytes: number): void;
  plm_trace(address: number, w: number, h: number, ...settings: number[]): number;
  plm_out_ptr(): number;
  plm_out_len(): number;
  plm_out_clear(): void;
}

export function vtracerTrace(
  tracer: TracerExports,
  labels: Uint8Array,
  w: number,
  h: number,
  palette: readonly Rgb[],
  cfg: TraceSettings,
): TracedShape[] {
  const key = keyColour(palette);
  const bytes = w * h * 4;
  const address = tracer.plm_alloc(bytes);
  if (address === 0) throw new Error('out of memory');
  let failed: number;
  try {
    labelImage(labels, w, h, palette, key, new Uint8Array(tracer.memory.buffer, address, bytes));
    const { corner, length, splice, speck } = cfg;
    failed = tracer.plm_trace(address, w, h, 1, 2, speck || 0, 8, 1, corner, length, 10, splice);
  } finally {
    tracer.plm_free(address, bytes);
  }
  if (failed !== 0) throw new Error(`vtracer failed ${failed}`);
  // Create a new view: the memory may have grown during tracing, and older views of it would be empty.
  const answer = new Float64Array(tracer.memory.buffer, tracer.plm_out_ptr(), tracer.plm_out_len()).slice();
  tracer.plm_out_clear();
  return readShapes(answer, palette, key);
}

function readShapes(answer: Float64Array, palette: readonly Rgb[], key: Rgb): TracedShape[] {
  const out: TracedShape[] = [];
  let at = 0;
  const next = () => answer[at++];
  for (let shapes = next(); shapes > 0; shapes--) {
    const label = nearestLabel([next(), next(), next()], palette, key);
    const subs: SubPath[] = [];
    for (let count = next(); count > 0; count--) {
      const spline = next() === 1;
      const numbers = 2 * next();
      subs.push({ spline, pts: answer.slice(at, at + numbers) });
      at += numbers;
    }
    if (label !== BG) out.push({ label, subs });
  }
  return out;
}

/** The part of the fallback tracer's interface that is used here. */
export interface FallbackTracer {
  imagedataToTracedata(
    picture: { width: number; height: number; data: Uint8Array },
    settings: Record<string, unknown>,
  ): {
    palette: { r: number; g: number; b: number }[];
    layers: { segments: FallbackSegment[] }[][];
  };
}
interface FallbackSegment {
  type: string;
  x1: number;
  y1: number;
  x2: number;
  y2: number;
  x3?: number;
  y3?: number;
}

export function imagetracerTrace(
  tracer: FallbackTracer,
  labels: Uint8Array,
  w: number,
  h: number,
  palette: readonly Rgb[],
  { speck }: Pick<TraceSettings, 'speck'>,
): TracedShape[] {
  const key = keyColour(palette);
  const pal = [...palette, key].map(([r, g, b]) => ({ r, g, b, a: 255 }));
  const traced = tracer.imagedataToTracedata(
    { width: w, height: h, data: labelImage(labels, w, h, palette, key) },
    {
      pal,
      numberofcolors: pal.length,
      colorsampling: 0,
      colorquantcycles: 1,
      mincolorratio: 0,
      blurradius: 0,
      pathomit: Math.max(0, Math.round(speck || 0)),
      ltres: 1,
      qtres: 1,
      rightangleenhance: true,
      linefilter: false,
      layering: 0,
      roundcoords: 3,
    },
  );
  return traced.palette.flatMap(({ r, g, b }, i) => {
    const label = nearestLabel([r, g, b], palette, key);
    const subs = (traced.layers[i] ?? []).filter((path) => path.segments.length > 0).map(subOf);
    return label === BG || subs.length === 0 ? [] : [{ label, subs }];
  });
}

function subOf({ segments }: { segments: FallbackSegment[] }): SubPath {
  const pts = [segments[0].x1, segments[0].y1];
  const spline = segments.some((s) => s.type === 'Q');
  for (const { type, x1, y1, x2, y2, x3 = 0, y3 = 0 } of segments) {
    if (type === 'Q')
      pts.push(
        x1 + (2 / 3) * (x2 - x1),
        y1 + (2 / 3) * (y2 - y1),
        x3 + (2 / 3) * (x2 - x3),
        y3 + (2 / 3) * (y2 - y3),
        x3,
        y3,
      );
    else if (spline)
      pts.push(
        x1 + (x2 - x1) / 3,
        y1 + (y2 - y1) / 3,
        x1 + (2 / 3) * (x2 - x1),
        y1 + (2 / 3) * (y2 - y1),
        x2,
        y2,
      );
    else pts.push(x2, y2);
  }
  return { spline, pts: Float64Array.from(pts) };
}
