import { latin1 } from '../../base/core/bytes.js';
import type { ScenePart } from '../../editor/core/contract.js';
import type { TriList } from '../../editor/core/mesh.js';
import { readStl } from '../../editor/core/stl.js';
import { weld } from '../../editor/core/weld.js';
import { isSheet } from '../../workshop/core/sheet.js';

type Way = NonNullable<ScenePart['needs']>[number];
/**
 * What keeps a model from printing well when it is sliced here: a way of slicing that it was made for and that only the
 * owner's own slicer has, a part that holds on to nothing, a surface without thickness.
 */
export type SliceNeed = Way | 'hold' | 'thickness';

const WAYS: readonly Way[] = ['solid_infill', 'vase_mode'];

/** What its makers said of a model. */
export const waysIn = (said: readonly string[]): Way[] => WAYS.filter((way) => said.includes(way));

/** The engine writes them into the file itself, so that they go wherever it is copied. */
export function needsOfStl(bytes: Uint8Array): SliceNeed[] {
  const [, hold, said = ''] = /^Pelmora (hold )?needs:(.*)/.exec(latin1(bytes.subarray(0, 80))) ?? [];
  return [
    ...waysIn(said.split(' ')),
    ...(hold ? (['hold'] as const) : []),
    ...(isFlat(readStl(bytes)) ? (['thickness'] as const) : []),
  ];
}

function isFlat(f: TriList): boolean {
  // What is closed looks as much to one side as to the other. Most models are, and need no longer look.
  const all = [0, 0, 0];
  let area = 0;
  for (let i = 0; i < f.length; i += 9) {
    const [ux, uy, uz] = [f[i + 3] - f[i], f[i + 4] - f[i + 1], f[i + 5] - f[i + 2]];
    const [wx, wy, wz] = [f[i + 6] - f[i], f[i + 7] - f[i + 1], f[i + 8] - f[i + 2]];
    const [x, y, z] = [uy * wz - uz * wy, uz * wx - ux * wz, ux * wy - uy * wx];
    area += Math.sqrt(x * x + y * y + z * z);
    all[0] += x;
    all[1] += y;
    all[2] += z;
  }
  if (Math.hypot(...all) < 1e-3 * area) return false;
  const { verts, tri } = weld(f);
  return isSheet({ places: verts, tris: tri });
}
