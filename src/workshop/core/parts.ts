import type { Edit, Matrix, ScenePart } from '../../editor/core/contract.js';
import { readGlb, type ShownPart } from './glb.js';
import {
  bounds,
  IDENTITY,
  touches,
  isOnlyMoved,
  sizeOf,
  hasShear,
  isTipped,
  boundsOfAll,
  type Box,
} from './geometry.js';
import type { Look, Surface } from './surface.js';

/*
 * Words of the Workshop:
 * part      one thing in the model with an id, a name and colors, such as a box, a text or a hat
 * surface   a part's points and triangles; `places` has the x, y and z of each point
 * look      one color or material on a surface
 * skin      a picture that lies on a part, as a surface of its own
 * object    parts that touch, and so are printed as one
 * piece     a part that was cut off from another one, to be printed by itself
 * hole      a block that shows where a hole will be; it isn't printed, and disappears when it is cut out
 * mini      a figure with everything that it wears, as one printable part on a base
 * ware      one tile of the Library: a design, a part for a figure, or a shape to start with
 * bed       the size of the printer's build plate: width, depth and height
 * step      the model after one change, which Undo can go back to
 * snapshot  a step as the engine has it (`snap` is its number)
 */

/** A part of the open model as the page knows it. It is never changed: an edit makes a new one. */
export interface Part {
  readonly id: string;
  readonly record: ScenePart;
  readonly matrix: Matrix;
  readonly surface: Surface;
  readonly skins?: readonly Surface[];
}

/** These parts, and what the figures among them wear or hold. */
export const withWornParts = (all: readonly Part[], ids: readonly string[]): Part[] =>
  all.filter(({ id, record: { on } }) => ids.includes(id) || (on !== undefined && ids.includes(on)));

/** The parts that count for the model's size: no hole blocks, which aren't printed, and no supports. */
export const partsThatCount = (all: readonly Part[]): Part[] =>
  all.filter(({ record: { kind } }) => kind !== 'hole' && kind !== 'support');

/** The bounds of these parts once they are printed. Holes and supports only count if there is nothing else. */
export function boxAround(parts: readonly Part[]): Box | null {
  const whole = partsThatCount(parts);
  return boundsOfAll((whole.length ? whole : parts).map(({ record }) => record));
}

/** Groups the parts that touch each other. */
export function groupTouching(parts: readonly Part[]): Part[][] {
  let objects: Part[][] = [];
  for (const part of parts) {
    const near = objects.filter((object) => object.some(({ record }) => touches(record, part.record)));
    objects = [...objects.filter((object) => !near.includes(object)), [...near.flat(), part]];
  }
  return objects;
}

/**
 * Whether a change affects more than the changed parts, so that the engine has to work out the rest. A part that was
 * resized or tipped affects those that touch it and have stayed where they were: one may stand on the other. And in a
 * resized part with modifiers, a bend or a wall's thickness doesn't grow along.
 */
export function affectsOthers(before: readonly Part[], now: readonly Part[]): boolean {
  const stayed = now.filter((part) => before.includes(part));
  return before.some(({ record: old, matrix }, i) => {
    const size = sizeOf(now[i].record);
    const resized = sizeOf(old).some((side, axis) => Math.abs(size[axis] - side) > 1e-3);
    if (resized && old.mods?.length) return true;
    return (resized || isTipped(matrix, now[i].matrix)) && stayed.some(({ record }) => touches(old, record));
  });
}

/**
 * Reads the parts of an engine's answer. Surfaces that haven't changed stay the same object, so that their caches stay
 * valid.
 */
export function readParts(
  glb: Uint8Array,
  records: readonly ScenePart[],
  before: readonly Part[] = [],
  changed: ReadonlySet<string> = new Set(),
): Part[] {
  const shown = new Map(readGlb(glb).map((part) => [part.id, part]));
  return records.map((record): Part => {
    const { id } = record;
    const part = shown.get(id);
    const surface = part ? orderLooks(part.surface, record) : EMPTY_SURFACE;
    const old = before.find((other) => other.id === id);
    const isUnchanged = old && !changed.has(id) && isSameSurface(old, surface, record);
    return {
      id,
      record,
      matrix: part?.matrix ?? old?.matrix ?? IDENTITY,
      surface: isUnchanged ? old.surface : surface,
      skins: part?.skins,
    };
  });
}

const EMPTY_SURFACE: Surface = {
  places: new Float32Array(),
  tris: new Uint32Array(),
  colors: new Uint16Array(),
  looks: [{ color: '#c9c4b8' }],
};

/**
 * Puts the looks in the order of the part's own list of colors, which also has the colors that aren't visible. Pictures
 * have looks of their own, which come after the colors that the part prints in.
 */
function orderLooks(surface: Surface, { colors, kind }: ScenePart): Surface {
  const shown = surface.uv ? [] : surface.looks;
  const ownLooks = colors.map(
    (color): Look => shown.find((look) => look.color === color.toLowerCase()) ?? { color },
  );
  const looks = surface.uv ? [...ownLooks, ...surface.looks] : ownLooks;
  let last = -1;
  const to = surface.looks.map(({ color }, i) => {
    if (surface.uv) return ownLooks.length + i;
    // Both lists have the same order, and may have a color twice.
    last = colors.findIndex((other, at) => at > last && other.toLowerCase() === color);
    return Math.max(0, last);
  });
  const through = kind === 'hole' || kind === 'support' ? 0.5 : undefined;
  return {
    ...surface,
    colors: surface.colors.map((look) => to[look]),
    looks: through ? looks.map((look) => ({ ...look, alpha: through })) : looks,
  };
}

function isSameSurface(old: Part, now: Surface, record: ScenePart): boolean {
  const { surface, record: was } = old;
  if (!equal(surface.uv ?? [], now.uv ?? []) || was.finish !== record.finish) return false;
  // Faces can be split or merged while the triangles stay the same.
  if (was.faces !== record.faces) return false;
  // A coarser sculpting level has other points, although the engine's file always shows the finest one.
  if (was.levels?.now !== record.levels?.now) return false;
  if (
    was.kind !== record.kind ||
    String(surface.looks.map((l) => l.color)) !== String(now.looks.map((l) => l.color))
  )
    return false;
  if (!equal(surface.places, now.places) || surface.tris.length !== now.tris.length) return false;
  // A surface with separate faces is divided into other triangles, but it has as many of each color.
  if (surface.faces) return equal(countColors(surface), countColors(now));
  return equal(surface.tris, now.tris) && equal(surface.colors, now.colors);
}

/** Reuses the surfaces in view for parts that look the same, together with their caches. */
export function reuseSurfaces(parts: readonly Part[], shown: readonly ShownPart[]): readonly Part[] {
  return parts.map((part) => {
    const { surface } = part;
    const old = shown.find(({ id }) => id === part.id)?.surface;
    const isSame =
      old &&
      !old.uv &&
      !surface.uv &&
      JSON.stringify(old.looks) === JSON.stringify(surface.looks) &&
      equal(old.places, surface.places) &&
      equal(old.tris, surface.tris) &&
      equal(old.colors, surface.colors);
    return isSame ? { ...part, surface: old } : part;
  });
}

const countColors = ({ colors, looks }: Surface) => {
  const counts = new Uint32Array(looks.length);
  for (const color of colors) counts[color]++;
  return counts;
};

export function equal(a: ArrayLike<number>, b: ArrayLike<number>): boolean {
  if (a.length !== b.length) return false;
  for (let i = 0; i < a.length; i++) if (a[i] !== b[i]) return false;
  return true;
}

/**
 * Whether the part's size and rotation can be worked into its points, so that only its position is left. Parts that are
 * rebuilt from settings would lose that, and a picture would end up in another place.
 */
export function canBake({ record: { kind, mods, layers }, surface }: Part): boolean {
  const pictured = surface.uv || layers?.some(({ color }) => !color);
  return !mods?.length && !pictured && ['mesh', 'text', 'hole'].includes(kind);
}

export function baked(part: Part, m: Matrix): Part {
  const { surface } = part;
  const places = new Float32Array(surface.places.length);
  for (let p = 0; p < places.length; p += 3)
    for (let i = 0; i < 3; i++)
      places[p + i] =
        m[4 * i] * surface.places[p] +
        m[4 * i + 1] * surface.places[p + 1] +
        m[4 * i + 2] * surface.places[p + 2];
  const faces = surface.faces && { ...surface.faces, mesh: { ...surface.faces.mesh, places } };
  const matrix = [1, 0, 0, m[3], 0, 1, 0, m[7], 0, 0, 1, m[11], 0, 0, 0, 1];
  return reshaped({ ...part, matrix }, { ...surface, places, faces });
}

/** The part with another matrix, and with its new bounds. */
export function placed(part: Part, matrix: Matrix): Part {
  return { ...part, matrix, record: { ...part.record, ...bounds(part.surface.places, matrix) } };
}

export function reshaped(part: Part, surface: Surface): Part {
  const { places, looks, faces } = surface;
  const record = {
    ...part.record,
    ...bounds(places, part.matrix),
    colors: looks.map(({ color }) => color),
    points: places.length / 3,
    faces: faces?.mesh.sizes.length ?? part.record.faces,
  };
  return { ...part, surface, record };
}

/** Marks a part as changed by hand. A new setting would rebuild it without that change. */
export function markChangedByHand(part: Part): Part {
  const { design, exact, letters } = part.record;
  return design || exact || letters ? { ...part, record: { ...part.record, byHand: true } } : part;
}

/** The part in one color, or with one of its colors replaced. */
export function colored(part: Part, color: string, slot?: number): Part {
  const { surface } = part;
  const look = (old: Look): Look => ({ ...old, color, picture: undefined });
  if (slot !== undefined)
    return reshaped(part, {
      ...surface,
      uv: undefined,
      looks: surface.looks.map((old, i) => (i === slot ? look(old) : old)),
    });
  const faces = surface.faces && {
    ...surface.faces,
    mesh: { ...surface.faces.mesh, colors: new Uint16Array(surface.faces.mesh.colors.length) },
  };
  return reshaped(part, {
    ...surface,
    uv: undefined,
    faces,
    looks: [look(surface.looks[0])],
    colors: new Uint16Array(surface.colors.length),
  });
}

/**
 * The edits that wait for the engine, with a new one. A part's new position replaces its last one. If the part is also
 * turned or resized, both are kept, because the engine has to know where it stood before. `before`: the parts without
 * the new edit.
 */
export function addToQueue(waiting: readonly Edit[], op: Edit, before: readonly Part[]): Edit[] {
  const last = waiting.at(-1);
  const earlier = waiting.slice(0, -1);
  if (op.op === 'facemat' && last?.op === 'facemat' && op.id === last.id) return [...earlier, op];
  if (op.op === 'xform' && last?.op === 'xform') {
    const moves = op.items.every(({ id, matrix }) =>
      isOnlyMoved(before.find((part) => part.id === id)!.matrix, matrix),
    );
    // A shear is worked into the part's points, and later edits build on them, so it can't be left out.
    if (moves && !last.items.some(({ matrix }) => hasShear(matrix))) {
      const ids = new Set(op.items.map(({ id }) => id));
      const items = [...last.items.filter(({ id }) => !ids.has(id)), ...op.items];
      return [...earlier, { op: 'xform', items }];
    }
  }
  return [...waiting, op];
}
