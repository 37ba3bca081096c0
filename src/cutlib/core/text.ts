import { create, type Font, type Glyph, type Outline } from 'fontkit';
import { DEFAULT_FONT, FONTS } from '../../base/core/fonts.js';
import { drawable } from '../../base/core/lettering.js';
import { TOL, type Shape } from './geom/clip.js';
import { bez, quad } from './geom/curves.js';
import { bbox, fromRings, move, scale, union, type Placing, type Point } from './geom/shape.js';

/** Fonts without lowercase letters. */
const ONLY_CAPITALS = new Set(['bebas', 'luckiest-guy']);
const SWAP: Record<string, string> = {
  '\u2018': "'",
  '\u2019': "'",
  '\u201C': '"',
  '\u201D': '"',
  '\u2010': '-',
  '\u2011': '-',
  '\u2013': '-',
  '\u2014': '-',
  '\u2026': '...',
  '\u00A0': ' ',
};
/** Extra space between letters, in em, for fonts whose letters would touch in a point. They would tear there. */
const EXTRA_SPACING: Record<string, number> = { 'luckiest-guy': 0.04, 'permanent-marker': 0.055 };
/** Font size, in mm per em, at which a text is measured first, to find out how large it can be. */
const REFERENCE = 100;
const ROUGH_TOL = 1.5;

let bytes: Readonly<Record<string, Uint8Array>> = {};
const parsed = new Map<string, Font>();

/** Sets the bytes of the font files, by file name. Has to be called before any text is drawn. */
export function setFontBytes(files: Readonly<Record<string, Uint8Array>>): void {
  bytes = files;
  parsed.clear();
}

export function font(id: string): Font {
  const entry = FONTS.find((f) => f.id === id) ?? FONTS.find((f) => f.id === DEFAULT_FONT)!;
  let found = parsed.get(entry.id);
  if (!found) {
    const file = bytes[entry.file];
    if (!file) throw new Error(`cutlib: no font file ${entry.file}`);
    found = create(file);
    parsed.set(entry.id, found);
  }
  return found;
}

export interface Cleaning {
  upper?: boolean;
  max?: number;
}

/**
 * Returns the font for a letter and its accents: the chosen font, or the first one that has them all. The 3D makers
 * choose in the same way.
 */
function faceOf(letter: string, id: string): string | undefined {
  const drawsAll = (face: string): boolean =>
    [...letter].every((char) => font(face).hasGlyphForCodePoint(char.codePointAt(0)!));
  return drawsAll(id) ? id : FONTS.find((face) => drawsAll(face.id))?.id;
}

function tidy(str: string): string {
  return str
    .normalize('NFC')
    .replace(/[\u0000-\u001F\u007F-\u009F]/g, ' ')
    .replace(/./gsu, (char) => SWAP[char] ?? char)
    .replace(/\s+/g, ' ');
}

/** Returns the text with only the characters that some font has. Others would be cut as empty boxes. */
export function clean(str: string, id: string, { upper = false, max = 60 }: Cleaning = {}): string {
  const text = tidy(str);
  const drawn = [...(upper || ONLY_CAPITALS.has(id) ? text.toUpperCase() : text)].map(drawable);
  return [...drawn.join('').replace(/\s+/g, ' ').trim()].slice(0, max).join('');
}

interface Letter {
  glyph: Glyph;
  /** Millimeters per font unit. */
  k: number;
  /** Width of the letter, in mm. */
  advance: number;
  /** Distance to the start of the next letter, in mm. Includes kerning and spacing. */
  step: number;
  /** Offset from the letter's normal position, in mm. Accents have one. */
  dx: number;
  dy: number;
}

/** Splits a text into runs that use one font each. */
function runs(str: string, id: string): { face: string; text: string }[] {
  const found: { face: string; text: string }[] = [];
  // A combining accent is only placed correctly over a letter of the same font. If no font has both, leave the accent
  // out.
  for (const [whole, plain] of str.matchAll(/(.)\p{M}*/gsu)) {
    const text = faceOf(whole, id) ? whole : plain!;
    const face = faceOf(text, id) ?? id;
    const last = found.at(-1);
    if (last?.face === face) last.text += text;
    else found.push({ face, text });
  }
  return found;
}

function letters(str: string, id: string, size: number, spacing: number): Letter[] {
  const placed = runs(str, id).flatMap(({ face, text }) => {
    const f = font(face);
    // Letters from another font get the same cap height.
    const em = face === id ? size : (size * capHeight(id, 1)) / capHeight(face, 1);
    const k = em / f.unitsPerEm;
    const { glyphs, positions } = f.layout(text);
    const extraSpace = (spacing + (EXTRA_SPACING[face] ?? 0)) * size;
    return glyphs.map((glyph, i): Letter => {
      const { xAdvance, xOffset, yOffset } = positions[i];
      const advance = glyph.advanceWidth * k;
      return { glyph, k, advance, step: xAdvance * k + extraSpace, dx: xOffset * k, dy: -yOffset * k };
    });
  });
  const last = placed.at(-1);
  if (last) last.step = last.advance;
  return placed;
}

/** Converts a letter's outline in font units (y up) to closed polygons in mm (y down). */
function flatten(outline: readonly Outline[], k: number, x: number, y: number, tol: number): Point[][] {
  const rings: Point[][] = [];
  let ring: Point[] = [];
  const finish = (): void => {
    if (ring.length > 2) rings.push(ring);
    ring = [];
  };
  for (const { command, args } of outline) {
    const p = (i: number): Point => [x + args[i] * k, y - args[i + 1] * k];
    const pen = ring[ring.length - 1];
    if (command === 'moveTo') {
      finish();
      ring.push(p(0));
    } else if (command === 'lineTo') ring.push(p(0));
    else if (command === 'quadraticCurveTo') quad(pen, p(0), p(2), ring, tol);
    else if (command === 'bezierCurveTo') bez(pen, p(0), p(2), p(4), ring, tol);
    else finish();
  }
  finish();
  return rings;
}

interface Line<T> {
  advance: number;
  drawn: T;
}

/** Returns the outlines of one line of text, which starts at x = 0 with its baseline at y = 0. */
function glyphRings(str: string, id: string, size: number, spacing = 0, tol = TOL): Line<Point[][]> {
  const drawn: Point[][] = [];
  let pen = 0;
  for (const { glyph, k, step, dx, dy } of letters(str, id, size, spacing)) {
    drawn.push(...flatten(glyph.path.commands, k, pen + dx, dy, tol));
    pen += step;
  }
  return { advance: pen, drawn };
}

/** Returns one line of text as a shape. `size` is in mm per em, and `spacing` is extra space between letters, in em. */
export function line(
  str: string,
  id: string,
  size: number,
  { spacing = 0, tol = TOL }: { spacing?: number; tol?: number } = {},
): { shape: Shape; advance: number } {
  const { advance, drawn } = glyphRings(str, id, size, spacing, tol);
  return { shape: fromRings(drawn), advance };
}

export function width(str: string, id: string, size: number, spacing = 0): number {
  return letters(str, id, size, spacing).reduce((sum, letter) => sum + letter.step, 0);
}

export function capHeight(id: string, size: number): number {
  const f = font(id);
  return ((f.capHeight || 0.7 * f.ascent) / f.unitsPerEm) * size;
}

export interface Fitting extends Placing {
  /** The largest font size, in mm per em. */
  maxSize?: number;
  spacing?: number;
  /** Extra space between lines, as a share of the cap height. */
  lineGap?: number;
  align?: 'left' | 'center' | 'right';
}

/** Returns the text as large as the box allows. What counts is its visible shape, not the height of the lines. */
export function fitText(
  str: string,
  id: string,
  x: number,
  y: number,
  w: number,
  h: number,
  { ax = 0.5, ay = 0.5, maxSize = Infinity, spacing = 0, lineGap = 0.15, align = 'center' }: Fitting = {},
): Shape {
  const lines = str
    .split(/\r\n|[\n\r\u2028\u2029]/)
    .map((text) => text.trim())
    .filter((text) => text !== '');
  if (lines.length === 0 || !(w > 0 && h > 0)) return [];

  const f = font(id);
  const pitch =
    capHeight(id, REFERENCE) * (1 + lineGap) + ((f.ascent - f.descent) / f.unitsPerEm) * REFERENCE * 0.25;
  const estimate = roughSize(lines, id, spacing, pitch);
  if (!(estimate.w > 0 && estimate.h > 0)) return [];
  const size = REFERENCE * Math.min(w / estimate.w, h / estimate.h, maxSize / REFERENCE);

  const drawnLines = lines
    .map((text, i) => {
      const { shape } = line(text, id, size, { spacing });
      return { shape, box: bbox(shape), down: (i * pitch * size) / REFERENCE };
    })
    .filter(({ box }) => !box.empty);
  const widest = Math.max(0, ...drawnLines.map(({ box }) => box.w));
  const share = { left: 0, center: 0.5, right: 1 }[align];
  const placed = drawnLines.map(({ shape, box, down }) =>
    move(shape, (widest - box.w) * share - box.x, down),
  );
  const block = placed.length > 1 ? union(...placed) : (placed[0] ?? []);

  const box = bbox(block);
  if (box.empty) return [];
  const k = Math.min(w / box.w, h / box.h, maxSize / size);
  const corner = move(block, -box.x, -box.y);
  const exact = Math.abs(k - 1) > 0.0001 ? scale(corner, k) : corner;
  const ink = bbox(exact);
  return move(exact, x + (w - ink.w) * ax - ink.x, y + (h - ink.h) * ay - ink.y);
}

/**
 * Returns roughly how large the whole text is at the font size REFERENCE. This is fast, because the outlines are
 * coarse and don't have to be united.
 */
function roughSize(
  lines: readonly string[],
  id: string,
  spacing: number,
  pitch: number,
): { w: number; h: number } {
  let [w, top, bottom] = [0, Infinity, -Infinity];
  lines.forEach((text, i) => {
    let [left, right] = [Infinity, -Infinity];
    for (const [px, py] of glyphRings(text, id, REFERENCE, spacing, ROUGH_TOL).drawn.flat()) {
      left = Math.min(left, px);
      right = Math.max(right, px);
      top = Math.min(top, py + i * pitch);
      bottom = Math.max(bottom, py + i * pitch);
    }
    w = Math.max(w, right - left);
  });
  return { w, h: bottom - top };
}

export interface ArcSetting {
  /** At the top of the circle the letters point outward, at the bottom inward. Both read from left to right. */
  side?: 'top' | 'bottom';
  spacing?: number;
}

/**
 * Returns a text along a circle of radius `r`, on which its baseline lies. The text is centered at the top or the
 * bottom.
 */
export function arcText(
  str: string,
  id: string,
  cx: number,
  cy: number,
  r: number,
  size: number,
  { side = 'top', spacing = 0.04 }: ArcSetting = {},
): Shape {
  const glyphs = letters(str, id, size, spacing);
  let pen = 0;
  let inkLeft: number | undefined;
  let inkRight = 0;
  for (const { glyph, k, step } of glyphs) {
    if (glyph.path.commands.length > 0) {
      inkLeft ??= pen + glyph.bbox.minX * k;
      inkRight = pen + glyph.bbox.maxX * k;
    }
    pen += step;
  }
  if (inkLeft === undefined) return [];

  pen = -(inkLeft + inkRight) / 2;
  const up = side === 'top' ? 1 : -1;
  const rings: Point[][] = [];
  for (const { glyph, k, advance, step, dx, dy } of glyphs) {
    const angle = (pen + advance / 2) / r;
    pen += step;
    const [px, py] = [cx + r * Math.sin(angle), cy - up * r * Math.cos(angle)];
    const [cos, sin] = [Math.cos(up * angle), Math.sin(up * angle)];
    for (const ring of flatten(glyph.path.commands, k, dx - advance / 2, dy, TOL)) {
      rings.push(ring.map(([lx, ly]): Point => [px + lx * cos - ly * sin, py + lx * sin + ly * cos]));
    }
  }
  return fromRings(rings);
}
