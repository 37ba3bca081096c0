import type { Edit, Matrix, ScenePart } from '../../editor/core/contract.js';
import { readGlb, type ShownPart } from './glb.js';
import { bounds, meet, shifted, sizeOf, slants, tipped, together, type Box } from './place.js';
import type { Look, Surface } from './surface.js';

/** A part of the open model as the page knows it. Never changed: an edit makes a new one. */
export interface Part {
  readonly id: string;
  readonly record: ScenePart;
  readonly matrix: Matrix;
  readonly surface: Surface;
  readonly skins?: readonly Surface[];
}

/** These parts, and what the figures among them wear or hold: that goes where the figure goes. */
export const dressed = (all: readonly Part[], ids: readonly string[]): Part[] =>
  all.filter(({ id, record: { on } }) => ids.includes(id) || (on !== undefined && ids.includes(on)));

/** The model as its owner sees it: its size isn't that of hole blocks, which aren't printed, nor of supports. */
export const wholeOf = (all: readonly Part[]): Part[] =>
  all.filter(({ record: { kind } }) => kind !== 'hole' && kind !== 'support');

/** What these parts measure once they are printed. Holes and supports only count by themselves. */
export function boxAround(parts: readonly Part[]): Box | null {
  const whole = wholeOf(parts);
  return together((whole.length ? whole : parts).map(({ record }) => record));
}

/** The parts by what lies apart from the rest. */
export function beside(parts: readonly Part[]): Part[][] {
  let things: Part[][] = [];
  for (const part of parts) {
    const near = things.filter((thing) => thing.some(({ record }) => meet(record, part.record)));
    things = [...things.filter((thing) => !near.includes(thing)), [...near.flat(), part]];
  }
  return things;
}

/**
 * Whether only the engine knows what comes of new places: something that stayed where it was may stand or lean on a part
 * that has another size now, or be what a part stands on that was tipped. And an adjustable bend or a thicker wall isn't
 * stretched along.
 */
export function loaded(before: readonly Part[], now: readonly Part[]): boolean {
  const stayed = now.filter((part) => before.includes(part));
  return before.some(({ record: old, matrix }, i) => {
    const size = sizeOf(now[i].record);
    const resized = sizeOf(old).some((side, axis) => Math.abs(size[axis] - side) > 1e-3);
    if (resized && old.mods?.length) return true;
    return (resized || tipped(matrix, now[i].matrix)) && stayed.some(({ record }) => meet(old, record));
  });
}

/** The parts of an engine's answer. Surfaces that didn't change stay the same object, with all that was made of them. */
export function takeIn(
  glb: Uint8Array,
  records: readonly ScenePart[],
  before: readonly Part[] = [],
  changed: ReadonlySet<string> = new Set(),
): Part[] {
  const shown = new Map(readGlb(glb).map((part) => [part.id, part]));
  return records.map((record): Part => {
    const { id } = record;
    const part = shown.get(id);
    const surface = part ? inOrder(part.surface, record) : NOTHING;
    const old = before.find((other) => other.id === id);
    const same = old && !changed.has(id) && alike(old, surface, record);
    return {
      id,
      record,
      matrix: part?.matrix ?? old?.matrix ?? UNIT,
      surface: same ? old.surface : surface,
      skins: part?.skins,
    };
  });
}

const UNIT: Matrix = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];
const NOTHING: Surface = {
  places: new Float32Array(),
  tris: new Uint32Array(),
  colors: new Uint16Array(),
  looks: [{ color: '#c9c4b8' }],
};

/**
 * The file has only the colors that show; the part's own list counts them all. A surface with pictures has other looks
 * than the colors it prints in: they come after those.
 */
function inOrder(surface: Surface, { colors, kind }: ScenePart): Surface {
  const shown = surface.uv ? [] : surface.looks;
  const own = colors.map(
    (color): Look => shown.find((look) => look.color === color.toLowerCase()) ?? { color },
  );
  const looks = surface.uv ? [...own, ...surface.looks] : own;
  let last = -1;
  const to = surface.looks.map(({ color }, i) => {
    if (surface.uv) return own.length + i;
    // Both have the same order, and a color may stand there twice.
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

function alike(old: Part, now: Surface, record: ScenePart): boolean {
  const { surface, record: was } = old;
  if (!equal(surface.uv ?? [], now.uv ?? []) || was.finish !== record.finish) return false;
  // The same triangles may lie in other faces.
  if (was.faces !== record.faces) return false;
  // Another level has other points, though the engine shows the finest with all of them.
  if (was.levels?.now !== record.levels?.now) return false;
  if (
    was.kind !== record.kind ||
    String(surface.looks.map((l) => l.color)) !== String(now.looks.map((l) => l.color))
  )
    return false;
  if (!equal(surface.places, now.places) || surface.tris.length !== now.tris.length) return false;
  // An edited surface has its own triangles, but as many of each color.
  if (surface.faces) return equal(tally(surface), tally(now));
  return equal(surface.tris, now.tris) && equal(surface.colors, now.colors);
}

/** What is in view already keeps its surfaces, with all that was made of them. */
export function inView(parts: readonly Part[], shown: readonly ShownPart[]): readonly Part[] {
  return parts.map((part) => {
    const { surface } = part;
    const old = shown.find(({ id }) => id === part.id)?.surface;
    const same =
      old &&
      !old.uv &&
      !surface.uv &&
      JSON.stringify(old.looks) === JSON.stringify(surface.looks) &&
      equal(old.places, surface.places) &&
      equal(old.tris, surface.tris) &&
      equal(old.colors, surface.colors);
    return same ? { ...part, surface: old } : part;
  });
}

const tally = ({ colors, looks }: Surface) => {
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
 * The part with its size and turn worked into its points, so that only its place is left. Not for parts that are made
 * anew from settings: those would lose it. Nor for those with a picture, which would lie elsewhere.
 */
export function bakeable({ record: { kind, mods, layers }, surface }: Part): boolean {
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

/** The part at another place, with its new measures. */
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

/** Its own settings would make it anew, without what was done to it. */
export function byHand(part: Part): Part {
  const { design, exact, letters } = part.record;
  return design || exact || letters ? { ...part, record: { ...part.record, byHand: true } } : part;
}

/** In one color, or with one of its colors changed. */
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
 * What waits for the engine, with one more change: another place makes the last one needless. What turns or resizes a part
 * doesn't: the engine goes by where it stood just then. `before`: the parts without it.
 */
export function queued(waiting: readonly Edit[], op: Edit, before: readonly Part[]): Edit[] {
  const last = waiting.at(-1);
  const earlier = waiting.slice(0, -1);
  if (op.op === 'facemat' && last?.op === 'facemat' && op.id === last.id) return [...earlier, op];
  if (op.op === 'xform' && last?.op === 'xform') {
    const moves = op.items.every(({ id, matrix }) =>
      shifted(before.find((part) => part.id === id)!.matrix, matrix),
    );
    // A slant went into the part's points, and what comes later builds on them.
    if (moves && !last.items.some(({ matrix }) => slants(matrix))) {
      const ids = new Set(op.items.map(({ id }) => id));
      const items = [...last.items.filter(({ id }) => !ids.has(id)), ...op.items];
      return [...earlier, { op: 'xform', items }];
    }
  }
  return [...waiting, op];
}
