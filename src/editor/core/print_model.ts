import { PlainError } from '../../base/core/plain_error.js';
import { colorNames, filamentsFor, joined, type Filaments } from './filaments.js';
import { NOTHING, type ColorTris } from './mesh.js';
import { weld } from './weld.js';

/** A closed solid. Filaments are numbered from 1. */
export interface PrintPart {
  name: string;
  verts: Float32Array | Float64Array;
  /** Three corner numbers per triangle. Some triangles are collapsed: two of their corners are the same. */
  tri: Uint32Array;
  filament: number;
  /** The filament of each triangle, if the solid was painted. */
  paint?: Uint8Array;
}

export interface PrintModel {
  filaments: { name: string; hex: string }[];
  things: PrintThing[];
  /** How many plates the model takes, if more than one. */
  plates?: number;
}

/** An object that stands on the plate by itself. Its parts keep their positions relative to each other. */
export interface PrintThing {
  /** Left out if the thing has the model's name. */
  name?: string;
  parts: PrintPart[];
}

/** Makes a model with one part per color. */
export function printModel(colors: readonly ColorTris[]): PrintModel {
  const filaments = filamentsFor(colors);
  const names = colorNames(filaments.hexes);
  const parts = partsOf(colors, filaments, names);
  if (!parts.length) throw new PlainError(NOTHING);
  return { filaments: filaments.hexes.map((hex, k) => ({ hex, name: names[k] })), things: [{ parts }] };
}

function partsOf(
  colors: readonly ColorTris[],
  { hexes, of }: Filaments,
  names: readonly string[],
): PrintPart[] {
  return hexes.flatMap((_, k) => {
    const own = colors.filter(({ f, hex }) => f.length && of(hex) === k).map(({ f }) => f);
    const { verts, tri, nt } = weld(joined(own));
    return nt ? [{ name: names[k], verts, tri, filament: k + 1 }] : [];
  });
}
