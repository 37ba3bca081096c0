import type { TriList } from '../../editor/core/mesh.js';
import { shadowsOf } from '../../editor/core/side_by_side.js';
import { weld } from '../../editor/core/weld.js';

/** Pieces that begin this close to the plate, in millimeters, stand on it. */
const LAYER = 0.2;

/**
 * Whether a model has joints that print in place. Nearly all of such a model is separate pieces that stand on the plate
 * and interlock. Seen from above, interlocked pieces share one outline, so there are fewer outlines than pieces. The
 * rest of the model is small, such as eyes or wings.
 */
export function hasJoints(f: TriList): boolean {
  const { tri, nv } = weld(f);
  const next = Uint32Array.from({ length: nv }, (_, i) => i);
  const pieceOf = (corner: number) => {
    while (next[corner] !== corner) corner = next[corner] = next[next[corner]];
    return corner;
  };
  for (let i = 0; i < tri.length; i += 3)
    for (const corner of [tri[i + 1], tri[i + 2]]) next[pieceOf(corner)] = pieceOf(tri[i]);

  const pieces = new Map<number, { low: number; volume: number }>();
  for (let i = 0; i < f.length; i += 9) {
    const [ax, ay, az, bx, by, bz, cx, cy, cz] = f.subarray(i, i + 9);
    const piece = pieceOf(tri[i / 3]);
    const { low, volume } = pieces.get(piece) ?? { low: Infinity, volume: 0 };
    const more = ax * (by * cz - bz * cy) + ay * (bz * cx - bx * cz) + az * (bx * cy - by * cx);
    pieces.set(piece, { low: Math.min(low, az, bz, cz), volume: volume + more });
  }
  const all = [...pieces.values()];
  const plate = Math.min(...all.map(({ low }) => low));
  const standing = all.filter(({ low }) => low < plate + LAYER);
  const volumeOf = (some: typeof all) => some.reduce((sum, { volume }) => sum + Math.abs(volume), 0);
  return volumeOf(standing) > 0.85 * volumeOf(all) && standing.length > shadowsOf([f]).count;
}
