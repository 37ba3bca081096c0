import { latin1 } from '../../base/core/bytes.js';
import type { TriList } from '../../editor/core/mesh.js';
import { readStl } from '../../editor/core/stl.js';
import { weld } from '../../editor/core/weld.js';
import { isSheet } from '../../workshop/core/sheet.js';

/**
 * What keeps a model from printing well when it is sliced here: a way of slicing that it was made for and that only the
 * owner's own slicer has, a part that holds on to nothing, a surface without thickness.
 */
export type SliceNeed = 'vase_mode' | 'solid_infill' | 'hold' | 'thickness';

/** What the makers of a model said of it; '?' stands for those parts whose maker is older than that, or unknown. */
export type SaidNeeds = readonly (SliceNeed | '?')[];

const UNKNOWN: SaidNeeds = ['?'];

export function needsOf(said: SaidNeeds = UNKNOWN, triangles: () => TriList): SliceNeed[] {
  const known = said.filter((need) => need !== '?');
  return said.includes('?') ? [...new Set([...known, ...recognized(triangles())])] : known;
}

/** The engine writes them into the file itself, so that they go wherever it is copied. */
export function needsOfStl(bytes: Uint8Array): SliceNeed[] {
  const [, hold, said] = /^Pelmora (hold )?needs:([ \w?]*)/.exec(latin1(bytes.subarray(0, 80))) ?? [];
  const f = readStl(bytes);
  return [
    ...needsOf(said?.split(' ').filter(Boolean) as SaidNeeds | undefined, () => f),
    ...(hold ? (['hold'] as const) : []),
    ...(isFlat(f) ? (['thickness'] as const) : []),
  ];
}

/** In millimetres; files round to a tenth of it. */
const SAME = 0.001;

/** Tells the solid vases and lying photos of earlier versions by how their triangles are laid. */
function recognized(f: TriList): SliceNeed[] {
  let floor = Infinity;
  for (let i = 2; i < f.length; i += 3) floor = Math.min(floor, f[i]);
  const needs: SliceNeed[] = [];
  if (hasSolidVase(f, floor)) needs.push('vase_mode');
  if (hasLyingPhoto(f, floor)) needs.push('solid_infill');
  return needs;
}

const lowest = (f: TriList, i: number) => Math.min(f[i + 2], f[i + 5], f[i + 8]);
const highest = (f: TriList, i: number) => Math.max(f[i + 2], f[i + 5], f[i + 8]);

/** The triangles that pass the test, which gets the place of their first number. */
function those(f: TriList, test: (i: number) => boolean): TriList {
  const found: number[] = [];
  for (let i = 0; i < f.length; i += 9) if (test(i)) found.push(i);
  const out = new Float32Array(found.length * 9);
  found.forEach((i, k) => out.set(f.subarray(i, i + 9), 9 * k));
  return out;
}

/** As `makers/vase_lamp.py` makes it: the fewest sides, the fewest and most bands. It may have been made smaller. */
const VASE = { sides: 5, bands: [4, 110], high: 20 };

/** Bottom and lid are the same even fan of triangles, with a wall of equally high bands between them. */
function hasSolidVase(f: TriList, floor: number): boolean {
  const lids = fans(
    those(f, (i) => lowest(f, i) - floor >= VASE.high && highest(f, i) - lowest(f, i) < SAME),
  );
  if (lids.length === 0) return false;
  const bottoms = new Set(fans(those(f, (i) => highest(f, i) - floor < SAME)).map(({ place }) => place));
  const closed = lids.filter(({ place }) => bottoms.has(place));
  const kinds = new Map(closed.map((lid) => [`${lid.z} ${lid.sides}`, lid]));
  return [...kinds.values()].some(({ z, sides }) => {
    // By how many bands there would be, the triangles in each of them.
    const walls = new Map<number, Uint32Array>();
    for (let i = 0; i < f.length; i += 9) {
      const [low, high] = [lowest(f, i) - floor, highest(f, i) - floor];
      const bands = Math.round((z - floor) / (high - low));
      if (!(bands >= VASE.bands[0] && bands <= VASE.bands[1])) continue;
      const rise = (z - floor) / bands;
      const band = Math.round(low / rise);
      if (Math.abs(low - band * rise) + Math.abs(high - (band + 1) * rise) > SAME || band >= bands) continue;
      if (!walls.has(bands)) walls.set(bands, new Uint32Array(bands));
      walls.get(bands)![band]++;
    }
    // A whole band has two for each side; a name that was cut into it takes some away.
    return [...walls.values()].some((wall) => wall.every((count) => count >= sides / 2));
  });
}

/** The points around which level triangles of equal angles close a circle. */
function fans(level: TriList): { place: string; z: number; sides: number }[] {
  const { verts, tri, nv } = weld(level);
  const meeting = new Uint32Array(nv);
  for (const point of tri) meeting[point]++;
  const uneven = new Uint8Array(nv);
  tri.forEach((point, corner) => {
    if (meeting[point] < VASE.sides || uneven[point]) return;
    const [a, b] = [1, 2].map((on) => {
      const other = tri[corner - (corner % 3) + ((corner + on) % 3)];
      return Math.atan2(verts[3 * other + 1] - verts[3 * point + 1], verts[3 * other] - verts[3 * point]);
    });
    const turns = Math.abs(a - b) / (2 * Math.PI);
    if (Math.abs(Math.min(turns, 1 - turns) * meeting[point] - 1) > 0.02) uneven[point] = 1;
  });
  return [...meeting.keys()]
    .filter((point) => meeting[point] >= VASE.sides && !uneven[point])
    .map((point) => {
      const [x, y, z] = verts.subarray(3 * point, 3 * point + 3);
      return {
        place: `${Math.round(x * 10)} ${Math.round(y * 10)} ${meeting[point]}`,
        z,
        sides: meeting[point],
      };
    });
}

/** As `litho_plate` in `kit/photo.py` makes it. What is only puffed up has fewer triangles than the smallest photo. */
const PHOTO = { thin: 0.8, thick: 3, steps: [0.6, 0.4], triangles: 4400 };

/** Seen from above it is a net of equal triangles, nowhere thinner or thicker than light needs it. */
function hasLyingPhoto(f: TriList, floor: number): boolean {
  const side = (from: TriList, a: number, b: number) =>
    Math.sqrt((from[a] - from[b]) ** 2 + (from[a + 1] - from[b + 1]) ** 2);
  const net = those(f, (i) => {
    const [a, b, c] = [side(f, i, i + 3), side(f, i + 3, i + 6), side(f, i + 6, i)];
    return Math.max(a, b, c) < 1.01 * Math.min(a, b, c) && lowest(f, i) > floor + SAME;
  });
  const patchOf = patches(net);
  const found = new Map<number, { count: number; step: number; low: number; high: number }>();
  for (let i = 0; i < net.length; i += 9) {
    const patch = found.get(patchOf[i / 9]) ?? { count: 0, step: 0, low: Infinity, high: 0 };
    found.set(patchOf[i / 9], patch);
    patch.count++;
    patch.step += Math.min(side(net, i, i + 3), side(net, i + 3, i + 6), side(net, i + 6, i));
    patch.low = Math.min(patch.low, lowest(net, i) - floor);
    patch.high = Math.max(patch.high, highest(net, i) - floor);
  }
  return [...found.values()].some(
    ({ count, step, low, high }) =>
      count >= PHOTO.triangles &&
      PHOTO.steps.some((made) => {
        const scale = step / count / made;
        const [under, over] = [low / scale - PHOTO.thin, PHOTO.thick - high / scale];
        // At another size a relief may lie between the two by chance, but it doesn't reach them.
        const sure = Math.abs(scale - 1) < SAME || Math.min(under, over) < 5 * SAME;
        return sure && Math.min(under, over) > -5 * SAME;
      }),
  );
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

/** For each triangle a number that it shares with all that it is joined to. */
function patches(f: TriList): number[] {
  const { tri, nv } = weld(f);
  const next = Uint32Array.from({ length: nv }, (_, point) => point);
  const last = (point: number) => {
    while (next[point] !== point) point = next[point] = next[next[point]];
    return point;
  };
  for (let i = 0; i < tri.length; i++) next[last(tri[i])] = last(tri[i - (i % 3)]);
  return Array.from({ length: tri.length / 3 }, (_, t) => last(tri[3 * t]));
}
