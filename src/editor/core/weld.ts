import type { TriList } from './mesh.js';

export interface WeldedMesh {
  /** The distinct corners, in the order of their first appearance. */
  verts: Float32Array;
  /** For every input corner, the number of its distinct corner. */
  tri: Uint32Array;
  nv: number;
  /** How many triangles have three different corners. The others have collapsed. */
  nt: number;
}

/**
 * Merges corners at exactly the same position. Slicers see a closed shape only if neighboring triangles share their
 * corners.
 */
export function weld(f: TriList): WeldedMesh {
  const corners = f.length / 3;
  const verts = new Float32Array(f.length);
  const bits = new Int32Array(verts.buffer);
  const tri = new Uint32Array(corners);
  const slots = new Int32Array(corners ? 2 ** Math.ceil(Math.log2(2 * corners)) : 1).fill(-1);
  const mask = slots.length - 1;
  let nv = 0;
  for (let i = 0; i < corners; i++) {
    // Write the corner where the next new one would go. If the same corner is there already, the next one overwrites
    // this copy. Adding 0 turns -0 into 0, so that both are the same corner.
    const at = 3 * nv;
    verts[at] = f[3 * i] + 0;
    verts[at + 1] = f[3 * i + 1] + 0;
    verts[at + 2] = f[3 * i + 2] + 0;
    let slot =
      Math.imul(bits[at], 0x9e3779b1) ^
      Math.imul(bits[at + 1], 0x85ebca77) ^
      Math.imul(bits[at + 2], 0xc2b2ae3d);
    slot = (slot ^ (slot >>> 15)) & mask;
    for (; ; slot = (slot + 1) & mask) {
      const known = slots[slot];
      if (known < 0) {
        slots[slot] = tri[i] = nv++;
        break;
      }
      if (
        bits[3 * known] === bits[at] &&
        bits[3 * known + 1] === bits[at + 1] &&
        bits[3 * known + 2] === bits[at + 2]
      ) {
        tri[i] = known;
        break;
      }
    }
  }
  let nt = 0;
  for (let i = 0; i < corners; i += 3)
    if (tri[i] !== tri[i + 1] && tri[i + 1] !== tri[i + 2] && tri[i] !== tri[i + 2]) nt++;
  return { verts: verts.slice(0, 3 * nv), tri, nv, nt };
}
