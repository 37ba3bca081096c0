import { count, fields, list, text } from '../../base/core/read.js';
import type { Size } from '../../models/core/model.js';

/** What the engine's answers to `scene` and the like tell of the whole scene. */
export function sceneSize(reply: object | null): Size | null {
  const { size } = fields(fields(fields(reply).scene).bounds_mm);
  return Array.isArray(size) && size.length === 3 && size.every(Number.isFinite) ? (size as Size) : null;
}

export function sceneFaces(reply: object | null): number {
  return count(fields(fields(reply).scene).total_faces);
}

/** All open edges of the answer to `check`. */
export function openEdges(reply: object | null): number {
  const counts = Object.values(fields(fields(reply).open_edges));
  return counts.reduce<number>((sum, n) => sum + count(n), 0);
}

/** Names of the parts that begin in the air, of the same answer. */
export function inTheAir(reply: object | null): string[] {
  return list(fields(reply).in_the_air).map(text);
}
