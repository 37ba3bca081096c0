/*
 * Checks the text of an SVG cut file with regular expressions and turns its paths back into rings
 * of points. `check` first searches the whole text for unwanted content, then reads the sheet
 * size, and then goes through the layers. Each path passes through `checkPath` and `parseD`, and
 * the rings of a layer are tested for crossings together. Problems are collected rather than
 * thrown, so one call can report several.
 */
import { crossings } from '../crossings.js';
import type { Point } from '../geom/shape.js';
import { HEX } from './format.js';

const MOST_PROBLEMS = 40;
/** Greatest rounding error of an area, in mm². Areas on the 0.01 mm grid are never that close to each other. */
const SUM_ERROR = 1e-6;
const HEADER = '<?xml version="1.0" encoding="UTF-8"';
/**
 * The lookahead requires the element name to end there, so a longer name that merely starts with
 * `use` doesn't match.
 */
const FOREIGN =
  /<(?:image|text|tspan|use|style|script|foreignObject|clipPath|mask|defs|symbol|font|pattern|linearGradient|radialGradient)(?![\w:.-])/i;
/**
 * Works only after `check` has removed comments and the whitespace between tags, since the paths
 * must follow each other directly.
 */
const LAYER = /<g(\s[^>]*)>((?:<path\s[^>]*\/>)+)<\/g>/g;

export interface CheckedLayer {
  id: string;
  fill: string;
  rings: Point[][];
}

export interface CheckResult {
  ok: boolean;
  problems: string[];
  W: number;
  H: number;
  layers: CheckedLayer[];
}

/** Checks a finished cut file, and lists everything that a cutter or its software may fail on. */
export function check(text: string, { minArea = 0.2 }: { minArea?: number } = {}): CheckResult {
  const problems: string[] = [];
  // Drops further problems once the list is full. `ok` stays correct, as it only depends on the
  // list being empty.
  const add = (problem: string): void => {
    if (problems.length < MOST_PROBLEMS) problems.push(problem);
  };

  if (!text.startsWith(HEADER)) add('no XML header');
  if (/transform/i.test(text)) add('a transform');
  if (FOREIGN.test(text)) add('a picture, text, style or reference');
  if (/base64|xlink|href|url\(/i.test(text)) add('something embedded or linked');

  const start = /<svg(\s[^>]*)>/.exec(text);
  if (!start) return { ok: false, problems: ['no <svg>'], W: NaN, H: NaN, layers: [] };
  const [width, height] = [attribute(start[1], 'width') ?? '', attribute(start[1], 'height') ?? ''];
  const [W, H] = [parseFloat(width), parseFloat(height)];
  if (![width, height].every((size) => /^[\d.]+mm$/.test(size))) add('width/height not in mm');
  const view = (attribute(start[1], 'viewBox') ?? '').split(' ').map(Number);
  // A missing viewBox gives one number instead of four. If the width or height is NaN, no viewBox
  // can match, and this is reported as well.
  if (view.length !== 4 || ![0, 0, W, H].every((n, i) => view[i] === n)) {
    add('viewBox is not 0 0 W H (1 unit = 1 mm)');
  }

  // Without a closing tag `end` is 0, the body is empty, and the file is reported as having no
  // layers.
  const end = Math.max(text.lastIndexOf('</svg>'), 0);
  const body = text
    .slice(start.index + start[0].length, end)
    .replace(/<!--[\s\S]*?-->/g, '')
    .replace(/>\s+</g, '><')
    .trim();
  const layers: CheckedLayer[] = [];
  let readTo = 0;
  for (const found of body.matchAll(LAYER)) {
    // `matchAll` silently skips text that doesn't match, so each layer must start where the last
    // one ended. With "x<g" at the start of the body, the match is at 1 while `readTo` is 0.
    if (found.index !== readTo) add('something between the layers');
    readTo = found.index + found[0].length;

    const id = attribute(found[1], 'id') ?? '';
    const fill = attribute(found[1], 'fill') ?? '';
    if (!id || layers.some((layer) => layer.id === id)) add('a layer without its own id');
    const addHere = (problem: string): void => add(`layer ${id}: ${problem}`);
    if (!HEX.test(fill)) addHere('fill is not a colour');
    const rings = [...found[2].matchAll(/<path(\s[^>]*)\/>/g)].flatMap(([, attributes]) =>
      checkPath(attributes, { W, H, minArea, say: addHere }),
    );
    if (rings.length === 0) addHere('empty');
    // Compares rings within this layer only; shapes of different layers may overlap.
    for (const { kind, at } of crossings(rings)) {
      addHere(`edges ${kind} near ${at[0]},${at[1]} mm`);
    }
    layers.push({ id, fill, rings });
  }
  if (readTo !== body.length) add('something other than layers of paths in the SVG');
  if (layers.length === 0) add('no layers');
  return { ok: problems.length === 0, problems, W, H, layers };
}

/**
 * The whitespace before the name keeps `id` from matching the end of a longer name such as
 * `data-id`.
 */
function attribute(attributes: string, name: string): string | undefined {
  return new RegExp(`\\s${name}="([^"]*)"`).exec(attributes)?.[1];
}

interface Rules {
  W: number;
  H: number;
  minArea: number;
  say: (problem: string) => void;
}

/** Checks one path, and returns its closed outlines with three or more points. */
function checkPath(attributes: string, { W, H, minArea, say }: Rules): Point[][] {
  // Sorted, so the order of the attributes doesn't matter. A missing one is reported too.
  const names = [...attributes.matchAll(/([a-z-]+)="/g)].map((m) => m[1]).sort();
  if (names.join(',') !== 'd,fill') say(`path has other attributes (${names.join(',')})`);
  const parsed = parseD(attribute(attributes, 'd') ?? '');
  if (!parsed) {
    say('bad path data');
    return [];
  }
  if (!parsed.closedAll) say('an open path');

  const rings: Point[][] = [];
  for (const { pts, closed } of parsed.rings) {
    if (!closed) continue;
    if (pts.length < 3) {
      say('a path with under 3 points');
      continue;
    }
    const size = Math.abs(ringArea(pts));
    // The tolerance keeps an outline of exactly `minArea` from being reported because of rounding.
    // A speck still counts as a ring.
    if (size < minArea - SUM_ERROR) say(`a speck of ${size.toFixed(3)} mm² at ${pts[0][0]},${pts[0][1]}`);
    // Comparisons with NaN are false, so a coordinate that isn't a number is reported here.
    const inside = ([x, y]: Point): boolean => x >= 0 && x <= W && y >= 0 && y <= H;
    if (!pts.every(inside)) say('goes outside the sheet');
    rings.push(pts);
  }
  return rings;
}

export interface ParsedPath {
  rings: { pts: Point[]; closed: boolean }[];
  closedAll: boolean;
}

/** Parses the path commands M, L and Z, which are all that Pelmora writes. Returns null if the data is invalid. */
export function parseD(d: string): ParsedPath | null {
  const rings: ParsedPath['rings'] = [];
  let open: ParsedPath['rings'][number] | undefined;
  for (const [command] of d.matchAll(/[MLZ][^MLZ]*/g)) {
    const numbers = (
      command
        .slice(1)
        .trim()
        .match(/[^\s,]+/g) ?? []
    ).map(Number);
    if (command[0] === 'M') {
      open = { pts: [[numbers[0] ?? NaN, numbers[1] ?? NaN]], closed: false };
      rings.push(open);
    } else if (!open) {
      return null;
    } else if (command[0] === 'L') {
      // One L may carry several points: "L1 2 3 4" adds two.
      for (let i = 1; i < numbers.length; i += 2) open.pts.push([numbers[i - 1], numbers[i]]);
    } else {
      open.closed = true;
      // After Z there is no current ring, so an L or Z without a new M makes the path invalid.
      open = undefined;
    }
  }
  return { rings, closedAll: rings.every((ring) => ring.closed) };
}

/** Returns the signed area: positive for a ring that runs clockwise on screen. */
export function ringArea(pts: readonly Point[]): number {
  // Uses the shoelace formula, with the modulo joining the last point to the first. The square 0,0
  // 1,0 1,1 0,1 sums to 2 and gives 1. An empty ring gives 0.
  return (
    pts.reduce((sum, [x, y], i) => {
      const [nx, ny] = pts[(i + 1) % pts.length];
      return sum + x * ny - nx * y;
    }, 0) / 2
  );
}
