import { latin1 } from '../../base/core/bytes.js';
import { PlainError } from '../../base/core/plain_error.js';
import { earBudget, earClip } from './ear_clip.js';
import { GREY, linHex, NOTHING, TriGatherer, type ColorTris, type Point3 } from './mesh.js';

/** Parses the color OBJ that Pelmora writes when a model is saved. */
export function readObjParts(obj: Uint8Array, mtl?: Uint8Array | null): ColorTris[] {
  const colors = mtl ? materials(latin1(mtl)) : new Map<string, string>();
  const groups = new Map([[GREY, new TriGatherer()]]);
  let hex = GREY;
  let corners = new Float64Array(3 * 4096);
  let count = 0;
  const budget = earBudget();

  for (const line of lines(latin1(obj))) {
    const kind = line.charCodeAt(0);
    if (kind === V && isGap(line.charCodeAt(1))) {
      if (3 * count === corners.length) {
        const larger = new Float64Array(2 * corners.length);
        larger.set(corners);
        corners = larger;
      }
      const [x, y, z] = line.slice(2).trim().split(/\s+/);
      corners.set([Number(x ?? NaN), Number(y ?? NaN), Number(z ?? NaN)], 3 * count++);
    } else if (kind === F && isGap(line.charCodeAt(1))) {
      const face = line
        .slice(2)
        .trim()
        .split(/\s+/)
        .map((token) => parseInt(token, 10))
        .map((n) => (n < 0 ? count + n : n - 1));
      if (face.length < 3 || !face.every((i) => i >= 0 && i < count)) continue;
      const points = face.map((i): Point3 => [corners[3 * i], corners[3 * i + 1], corners[3 * i + 2]]);
      let group = groups.get(hex);
      if (!group) groups.set(hex, (group = new TriGatherer()));
      for (const triangle of earClip(points, budget))
        for (const corner of triangle) group.add(...points[corner]);
    } else if (line.startsWith('usemtl')) hex = colors.get(line.slice(6).trim()) ?? GREY;
  }
  const parts = [...groups].flatMap(([color, group]) =>
    group.length ? { f: group.done(), hex: color } : [],
  );
  if (!parts.length) throw new PlainError(NOTHING);
  return parts;
}

const V = 'v'.charCodeAt(0);
const F = 'f'.charCodeAt(0);
const isGap = (code: number) => code === 32 || code === 9;

function* lines(text: string): Generator<string> {
  for (let at = 0; at < text.length;) {
    const end = text.indexOf('\n', at);
    yield text.slice(at, end < 0 ? text.length : end);
    if (end < 0) return;
    at = end + 1;
  }
}

function materials(text: string): Map<string, string> {
  const colors = new Map<string, string>();
  let name: string | undefined;
  for (const [, keyword, rest] of text.matchAll(/^[^\S\r\n]*(newmtl|Kd)[^\S\r\n]+(.*)$/gm)) {
    if (keyword === 'newmtl') name = rest.trimEnd();
    else if (name !== undefined) {
      const rgb = rest.trim().split(/\s+/).slice(0, 3).map(Number);
      if (rgb.length === 3 && rgb.every(Number.isFinite)) colors.set(name, linHex(rgb));
    }
  }
  return colors;
}

/** Returns how many different colors a material file defines, even if no face uses them. */
export function colorCount(mtl: string): number {
  const kd = mtl.matchAll(/^[^\S\r\n]*Kd[^\S\r\n]+(\S+)[^\S\r\n]+(\S+)[^\S\r\n]+(\S+)/gm);
  return new Set([...kd].map(([, r, g, b]) => linHex([r, g, b]))).size;
}
