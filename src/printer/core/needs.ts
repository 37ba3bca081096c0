import { latin1 } from '../../base/core/bytes.js';
import type { ScenePart } from '../../editor/core/contract.js';
import type { TriList } from '../../editor/core/mesh.js';
import { readStl } from '../../editor/core/stl.js';
import { weld } from '../../editor/core/weld.js';
import { isSheet } from '../../workshop/core/sheet.js';

type Way = NonNullable<ScenePart['needs']>[number];
/**
 * Why a model won't print well when Pelmora slices it:
 * - "solid_infill" and "vase_mode" are settings that only the owner's own slicer offers.
 * - "hold": a part of it would begin in the air.
 * - "thickness": it is a surface without any thickness.
 */
export type SliceNeed = Way | 'hold' | 'thickness';

const WAYS: readonly Way[] = ['solid_infill', 'vase_mode'];

/** `words`: the needs that were saved with a design or a part. Unknown words are left out. */
export const waysIn = (words: readonly string[]): Way[] => WAYS.filter((way) => words.includes(way));

/** The engine writes a model's needs into the STL file's header, so every copy of the file keeps them. */
export function needsOfStl(bytes: Uint8Array): SliceNeed[] {
  const [, hold, words = ''] = /^Pelmora (hold )?needs:(.*)/.exec(latin1(bytes.subarray(0, 80))) ?? [];
  return [
    ...waysIn(words.split(' ')),
    ...(hold ? (['hold'] as const) : []),
    ...(isFlat(readStl(bytes)) ? (['thickness'] as const) : []),
  ];
}

function isFlat(f: TriList): boolean {
  // On a closed surface, the triangles' normals, weighted by area, add up to zero. So most models skip the slow check.
  const sum = [0, 0, 0];
  let area = 0;
  for (let i = 0; i < f.length; i += 9) {
    const [ux, uy, uz] = [f[i + 3] - f[i], f[i + 4] - f[i + 1], f[i + 5] - f[i + 2]];
    const [wx, wy, wz] = [f[i + 6] - f[i], f[i + 7] - f[i + 1], f[i + 8] - f[i + 2]];
    const [x, y, z] = [uy * wz - uz * wy, uz * wx - ux * wz, ux * wy - uy * wx];
    area += Math.sqrt(x * x + y * y + z * z);
    sum[0] += x;
    sum[1] += y;
    sum[2] += z;
  }
  if (Math.hypot(...sum) < 1e-3 * area) return false;
  const { verts, tri } = weld(f);
  return isSheet({ places: verts, tris: tri });
}
