import { PlainError } from '../../base/core/plain_error.js';
import { colorNames, filamentsFor, joined, type Filaments } from './filaments.js';
import { NOTHING, type ColorTris } from './mesh.js';
import { weld } from './weld.js';

/** A closed solid. Filaments count from 1. */
export interface PrintPart {
  name: string;
  verts: Float32Array | Float64Array;
  /** Three corners a triangle, collapsed ones among them. */
  tri: Uint32Array;
  filament: number;
  /** The filament of each triangle's face, where the solid was painted. */
  paint?: Uint8Array;
}

export interface PrintModel {
  filaments: { name: string; hex: string }[];
  things: PrintThing[];
  /** How many plates it is laid out on, if that is more than one. */
  plates?: number;
}

/** What stands on the plate by itself: parts that keep their places against each other. */
export interface PrintThing {
  /** Missing: called like the model. */
  name?: string;
  parts: PrintPart[];
}

/** One part a colour. */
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
