import { count, fields, list, text } from '../../base/core/read.js';
import type { Size } from '../../models/core/model.js';

/** Size of the whole scene in mm, from any reply that contains `scene`. */
export function sceneSize(reply: object | null): Size | null {
  const { size } = fields(fields(fields(reply).scene).bounds_mm);
  return Array.isArray(size) && size.length === 3 && size.every(Number.isFinite) ? (size as Size) : null;
}

export function sceneFaces(reply: object | null): number {
  return count(fields(fields(reply).scene).total_faces);
}

/** Total number of open edges, from the reply to `check`. */
export function openEdges(reply: object | null): number {
  const counts = Object.values(fields(fields(reply).open_edges));
  return counts.reduce<number>((sum, n) => sum + count(n), 0);
}

/** Names of the parts that would start printing in mid-air, from the reply to `check`. */
export function inTheAir(reply: object | null): string[] {
  return list(fields(reply).in_the_air).map(text);
}
