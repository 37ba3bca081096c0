import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { readFonts } from '../../src/cutlib/back/fonts.js';
import { fillPolys } from '../../src/cutlib/core/cut2d/fill.js';
import { circle, rect, ringShape, star } from '../../src/cutlib/core/geom/figures.js';
import { offset, rotate, stroke, toRings, union, xor, type Shape } from '../../src/cutlib/core/geom.js';
import { fitText, setFontBytes } from '../../src/cutlib/core/text.js';
import { BG } from '../../src/vector/core/labels.js';
import { DETAIL } from '../../src/vector/core/options.js';
import { flattenSub, type SubPath } from '../../src/vector/core/shapes.js';
import {
  imagetracerTrace,
  vtracerTrace,
  type FallbackTracer,
  type TracedShape,
  type TracerExports,
} from '../../src/vector/core/tracers.js';
import { apt, hasApt } from '../apt.js';
import { tracers } from '../tracers.js';
import { middle } from './measure.js';

/** Compares Pelmora's tracer with two well-known ones, on drawings whose exact outlines are known. */

const SIDE = 2000;
type Polygon = number[];

const polygons = (shape: Shape): Polygon[] => toRings(shape, 0.01).map(({ pts }) => pts.flat());

function drawings(): Record<string, Polygon[]> {
  setFontBytes(readFonts());
  const words = ['montserrat', 'great-vibes', 'lobster', 'roboto-slab'].map((font, i) =>
    fitText('Rose & Fern 1987', font, 60, 60 + i * 480, 1880, 400),
  );
  const badge = xor(ringShape(700, 700, 600, 470), star(700, 700, 400, 180, 7));
  const plate = offset(rect(1450, 200, 400, 700), 60);
  const slats = [0, 9, 33, 61].map((turn, i) =>
    rotate(rect(300, 1500 + i * 90, 700, 12), turn / 4, 650, 1500),
  );
  const dots = [6, 12, 25, 50].map((r, i) => circle(1300 + i * 160, 1700, r));
  const wave = stroke(
    Array.from({ length: 80 }, (_, i) => [1200 + i * 9, 1300 + 120 * Math.sin(i / 9)]),
    60,
  );
  return {
    'words, 2000 px': polygons(union(...words)),
    'logo, 2000 px': polygons(union(badge, plate, wave, ...slats, ...dots)),
  };
}

function labelsOf(drawing: readonly Polygon[]): Uint8Array {
  const labels = new Uint8Array(SIDE * SIDE).fill(BG);
  fillPolys(drawing, SIDE, SIDE, (pixel, part) => {
    if (part >= 0.5) labels[pixel] = 0;
  });
  return labels;
}

/**
 * A tracer's result and the processor time it took, in milliseconds. Elapsed time would depend on what else the
 * computer is doing.
 */
interface Traced {
  subs: SubPath[];
  ms: number;
}

function timed(run: () => TracedShape[]): Traced {
  const from = process.cpuUsage();
  const subs = run().flatMap((shape) => shape.subs);
  const { user, system } = process.cpuUsage(from);
  return { subs, ms: (user + system) / 1000 };
}

function potrace(labels: Uint8Array): Traced {
  const bits = Buffer.alloc((SIDE / 8) * SIDE);
  labels.forEach((label, i) => {
    if (label === 0) bits[i >> 3] |= 128 >> (i & 7);
  });
  const input = Buffer.concat([Buffer.from(`P4\n${SIDE} ${SIDE}\n`), bits]);
  const command = "TIMEFORMAT='%3U %3S'; time potrace -b svg --flat -o - -";
  const { stdout, stderr } = spawnSync('bash', ['-c', command], { input, maxBuffer: 1 << 28 });
  const [user, system] = stderr.toString().trim().split(' ').map(Number);
  return { subs: readPotrace(stdout.toString()), ms: (user + system) * 1000 };
}

/**
 * Reads Potrace's SVG paths. Their units are tenths of a pixel measured from the bottom, and each point is relative
 * to the previous one.
 */
function readPotrace(svg: string): SubPath[] {
  const data = svg.match(/ d="([^"]+)"/)![1];
  const out: SubPath[] = [];
  let [x, y] = [0, 0];
  let pts: number[] = [];
  for (const [, command, text] of data.matchAll(/([Mmclz])([^Mmclz]*)/g)) {
    const numbers = (text.match(/-?[\d.]+/g) ?? []).map(Number);
    if (command === 'z') {
      const placed = Float64Array.from(pts, (v, i) => (i % 2 ? SIDE - v / 10 : v / 10));
      out.push({ spline: true, pts: placed });
    } else if (/m/i.test(command)) {
      [x, y] = command === 'M' ? numbers : [x + numbers[0], y + numbers[1]];
      pts = [x, y];
    } else
      for (let i = 0; i < numbers.length; i += command === 'c' ? 6 : 2) {
        const points = numbers.slice(i, i + (command === 'c' ? 6 : 2)).map((v, k) => v + (k % 2 ? y : x));
        const [endX, endY] = points.slice(-2);
        if (command === 'c') pts.push(...points);
        else
          pts.push(
            (2 * x + endX) / 3,
            (2 * y + endY) / 3,
            (x + 2 * endX) / 3,
            (y + 2 * endY) / 3,
            endX,
            endY,
          );
        [x, y] = [endX, endY];
      }
  }
  return out;
}

/**
 * Points along closed polygons, at most a quarter of a pixel apart, stored by position so that the nearest one is
 * found quickly.
 */
class Outline {
  private readonly cells = new Map<number, number[]>();
  readonly points: number[] = [];

  constructor(drawing: readonly (readonly number[])[]) {
    for (const polygon of drawing)
      for (let i = 0, n = polygon.length; i < n; i += 2) {
        const [x0, y0, x1, y1] = [polygon[i], polygon[i + 1], polygon[(i + 2) % n], polygon[(i + 3) % n]];
        const steps = Math.ceil(Math.hypot(x1 - x0, y1 - y0) * 4) || 1;
        for (let k = 0; k < steps; k++) {
          const [x, y] = [x0 + ((x1 - x0) * k) / steps, y0 + ((y1 - y0) * k) / steps];
          this.points.push(x, y);
          const cell = this.cellOf(x, y);
          const pointsInCell = this.cells.get(cell);
          if (pointsInCell) pointsInCell.push(x, y);
          else this.cells.set(cell, [x, y]);
        }
      }
  }

  private cellOf(x: number, y: number): number {
    return Math.floor(y / 4) * 10_000 + Math.floor(x / 4);
  }

  distance(x: number, y: number): number {
    let least = Infinity;
    for (const row of [-1, 0, 1])
      for (const column of [-1, 0, 1]) {
        const near = this.cells.get(this.cellOf(x, y) + row * 10_000 + column) ?? [];
        for (let i = 0; i < near.length; i += 2)
          least = Math.min(least, Math.hypot(near[i] - x, near[i + 1] - y));
      }
    return Math.min(least, 4);
  }
}

/** Returns the sharp corners of a drawing's outline, leaving out those with a very short side. */
function cornersOf(drawing: readonly Polygon[]): [number, number][] {
  const out: [number, number][] = [];
  for (const p of drawing)
    for (let i = 0, n = p.length; i < n; i += 2) {
      const [ax, ay] = [p[i] - p[(i + n - 2) % n], p[i + 1] - p[(i + n - 1) % n]];
      const [bx, by] = [p[(i + 2) % n] - p[i], p[(i + 3) % n] - p[i + 1]];
      const turn = Math.abs(Math.atan2(ax * by - ay * bx, ax * bx + ay * by));
      if (turn > 0.6 && Math.min(Math.hypot(ax, ay), Math.hypot(bx, by)) > 8) out.push([p[i], p[i + 1]]);
    }
  return out;
}

function judge(subs: readonly SubPath[], truth: Outline, corners: readonly [number, number][]) {
  const curves = subs.reduce(
    (sum, { spline, pts }) => sum + (spline ? (pts.length - 2) / 6 : pts.length / 2),
    0,
  );
  const traced = new Outline(subs.map((sub) => flattenSub(sub, 0.05)));
  let sum = 0;
  for (let i = 0; i < traced.points.length; i += 2)
    sum += truth.distance(traced.points[i], traced.points[i + 1]);
  const kept = corners.filter(([x, y]) => traced.distance(x, y) < 0.75).length;
  return { curves, off: (sum / traced.points.length) * 2, kept: kept / corners.length };
}

const RUNS = 7;

/**
 * Returns the lines to print: for each drawing and tracer the number of curves, the distance from the exact outline,
 * the corners that were kept and the time.
 */
export async function tracing(): Promise<string[]> {
  if (spawnSync('potrace', ['--version']).error && hasApt()) apt('install', '-y', '-qq', 'potrace');
  const wasm = new WebAssembly.Module(readFileSync(join(await tracers(), 'main.wasm')));
  const fallback = createRequire(import.meta.url)('imagetracerjs') as FallbackTracer;
  const { corner, length, splice } = DETAIL.normal;
  const cfg = { corner, length, splice, speck: 0 };
  const black = [[0, 0, 0]] as const;
  const tracer = new WebAssembly.Instance(wasm).exports as unknown as TracerExports;
  const all: Record<string, (labels: Uint8Array) => Traced> = {
    ours: (labels) => timed(() => vtracerTrace(tracer, labels, SIDE, SIDE, black, cfg)),
    imagetracerjs: (labels) => timed(() => imagetracerTrace(fallback, labels, SIDE, SIDE, black, cfg)),
  };
  if (!spawnSync('potrace', ['--version']).error) all.potrace = potrace;

  const lines: string[] = [];
  for (const [what, drawing] of Object.entries(drawings())) {
    const labels = labelsOf(drawing);
    const truth = new Outline(drawing);
    const corners = cornersOf(drawing);
    // The tracers take turns, so that a busy moment of the computer slows all of them.
    const runs = Array.from({ length: RUNS }, () => Object.values(all).map((run) => run(labels)));
    for (const [i, name] of Object.keys(all).entries()) {
      const { subs } = runs[0][i];
      const ms = middle(runs.map((one) => one[i].ms));
      const { curves, off, kept } = judge(subs, truth, corners);
      lines.push(
        `Trace ${what}, ${name}`.padEnd(40) +
          `${ms.toFixed(0).padStart(5)} ms ${String(curves).padStart(6)} curves, ${off.toFixed(2)} px off, ${(kept * 100).toFixed(0)} % of ${corners.length} corners`,
      );
    }
  }
  return lines;
}
