import { create, type Font, type Glyph, type Outline } from 'fontkit';
import { DEFAULT_FONT, FONTS } from '../../base/core/fonts.js';
import { drawable } from '../../base/core/lettering.js';
import { TOL, type Shape } from './geom/clip.js';
import { bez, quad } from './geom/curves.js';
import { bbox, fromRings, move, scale, union, type Placing, type Point } from './geom/shape.js';

/** Fonts whose small letters are capitals too. */
const CAPITALS = new Set(['bebas', 'luckiest-guy']);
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
/** Letters that touch in a point when they are set as the font says tear there. In em. */
const APART: Record<string, number> = { 'luckiest-guy': 0.04, 'permanent-marker': 0.055 };
/** Size, in mm per em, at which words are first laid out to see how large they can be. */
const REFERENCE = 100;
const ROUGH_TOL = 1.5;

let bytes: Readonly<Record<string, Uint8Array>> = {};
const parsed = new Map<string, Font>();

/** The font files' bytes by file name. They must be there before any words are set. */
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

/** The lettering that draws a letter and its accents: the chosen one, or the first that has all, as in the 3D makers. */
function faceOf(letter: string, id: string): string | undefined {
  const has = (face: string): boolean =>
    [...letter].every((char) => font(face).hasGlyphForCodePoint(char.codePointAt(0)!));
  return has(id) ? id : FONTS.find((face) => has(face.id))?.id;
}

function tidy(str: string): string {
  return str
    .normalize('NFC')
    .replace(/[\u0000-\u001F\u007F-\u009F]/g, ' ')
    .replace(/./gsu, (char) => SWAP[char] ?? char)
    .replace(/\s+/g, ' ');
}

/** The words as they can be cut: only characters that some font has, so that no empty box is ever cut. */
export function clean(str: string, id: string, { upper = false, max = 60 }: Cleaning = {}): string {
  const text = tidy(str);
  const drawn = [...(upper || CAPITALS.has(id) ? text.toUpperCase() : text)].map(drawable);
  return [...drawn.join('').replace(/\s+/g, ' ').trim()].slice(0, max).join('');
}

interface Letter {
  glyph: Glyph;
  /** Millimetres per unit of its font. */
  k: number;
  /** Its own advance, in mm. */
  advance: number;
  /** How far the pen moves on to the next letter, kerning and spacing included. */
  step: number;
  /** Where the letter stands away from the pen, as an accent does. */
  dx: number;
  dy: number;
}

/** Runs of letters that one font draws. */
function runs(str: string, id: string): { face: string; text: string }[] {
  const found: { face: string; text: string }[] = [];
  // An accent of its own stands right only over a letter of the same font.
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
  const set = runs(str, id).flatMap(({ face, text }) => {
    const f = font(face);
    // Borrowed letters are as tall as the others.
    const em = face === id ? size : (size * capHeight(id, 1)) / capHeight(face, 1);
    const k = em / f.unitsPerEm;
    const { glyphs, positions } = f.layout(text);
    const apart = (spacing + (APART[face] ?? 0)) * size;
    return glyphs.map((glyph, i): Letter => {
      const { xAdvance, xOffset, yOffset } = positions[i];
      const advance = glyph.advanceWidth * k;
      return { glyph, k, advance, step: xAdvance * k + apart, dx: xOffset * k, dy: -yOffset * k };
    });
  });
  const last = set.at(-1);
  if (last) last.step = last.advance;
  return set;
}

/** Flattens an outline in font units (y up) into closed point lists in mm (y down). */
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

/** One line's outlines, starting at x = 0 with the baseline on y = 0. */
function glyphRings(str: string, id: string, size: number, spacing = 0, tol = TOL): Line<Point[][]> {
  const drawn: Point[][] = [];
  let pen = 0;
  for (const { glyph, k, step, dx, dy } of letters(str, id, size, spacing)) {
    drawn.push(...flatten(glyph.path.commands, k, pen + dx, dy, tol));
    pen += step;
  }
  return { advance: pen, drawn };
}

/** `size` is mm per em; `spacing` is extra room between letters, in em. */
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
  /** The largest size, in mm per em. */
  maxSize?: number;
  spacing?: number;
  /** Extra room between lines, as a part of the capitals' height. */
  lineGap?: number;
  align?: 'left' | 'center' | 'right';
}

/** The words as large as their ink fits into the box. */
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
  const rough = roughSize(lines, id, spacing, pitch);
  if (!(rough.w > 0 && rough.h > 0)) return [];
  const size = REFERENCE * Math.min(w / rough.w, h / rough.h, maxSize / REFERENCE);

  const set = lines
    .map((text, i) => {
      const { shape } = line(text, id, size, { spacing });
      return { shape, box: bbox(shape), down: (i * pitch * size) / REFERENCE };
    })
    .filter(({ box }) => !box.empty);
  const widest = Math.max(0, ...set.map(({ box }) => box.w));
  const part = { left: 0, center: 0.5, right: 1 }[align];
  const placed = set.map(({ shape, box, down }) => move(shape, (widest - box.w) * part - box.x, down));
  const block = placed.length > 1 ? union(...placed) : (placed[0] ?? []);

  const box = bbox(block);
  if (box.empty) return [];
  const k = Math.min(w / box.w, h / box.h, maxSize / size);
  const corner = move(block, -box.x, -box.y);
  const exact = Math.abs(k - 1) > 0.0001 ? scale(corner, k) : corner;
  const ink = bbox(exact);
  return move(exact, x + (w - ink.w) * ax - ink.x, y + (h - ink.h) * ay - ink.y);
}

/** The block's size at the reference size, from coarse outlines that nothing has to weld. */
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
  /** On top the letters point outward, at the bottom inward; both read from left to right. */
  side?: 'top' | 'bottom';
  spacing?: number;
}

/** The words on a circle whose radius `r` is their baseline, the middle of their ink straight up or down. */
export function arcText(
  str: string,
  id: string,
  cx: number,
  cy: number,
  r: number,
  size: number,
  { side = 'top', spacing = 0.04 }: ArcSetting = {},
): Shape {
  const set = letters(str, id, size, spacing);
  let pen = 0;
  let inkLeft: number | undefined;
  let inkRight = 0;
  for (const { glyph, k, step } of set) {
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
  for (const { glyph, k, advance, step, dx, dy } of set) {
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
