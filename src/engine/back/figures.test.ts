import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { movedPoints, readMesh } from '../../editor/core/contract.js';
import { readGlb } from '../../workshop/core/glb.js';
import { fromMesh } from '../../workshop/core/surface.js';
import { openScene } from '../fixtures/scene.js';

const first = await openScene();
const second = await openScene();

test('a penguin stands on its feet, not on two dots', async () => {
  await first.send('parts_starter', { starter: 'animal_penguin' });
  const { places } = await mesh((await first.apply()).parts[0]!.id);
  expect(places.filter((z, i) => i % 3 === 2 && z < 0.01).length).toBeGreaterThan(40);
});

test.each(['body_grandpa', 'animal_dragon', 'part_hand', 'clay_egg'])(
  'the starter %s stands on the plate, closed',
  async (starter) => {
    await first.send('parts_starter', { starter });
    const made = await first.printed();
    expect(made.open).toBe(0);
    expect(made.low[2]).toBeCloseTo(0, 1);
    expect(made.volume).toBeGreaterThan(5000);
  },
);

test('a figure and its clothes look the same when they return to their first pose', async () => {
  await first.send('parts_starter', { starter: 'body_hero' });
  const { parts } = await first.apply();
  const id = parts[0]!.id;
  const before = await first.printed();
  for (const pose of parts[0]!.figure!.poses) await first.apply({ op: 'pose', id, pose });
  await first.apply({ op: 'pose', id, pose: 'standing' });
  const after = await first.printed();
  expect(after.volume / before.volume).toBeCloseTo(1, 5);
  after.size.forEach((wide, i) => expect(wide).toBeCloseTo(before.size[i]!, 1));
});

test("an animal's ears lie under its hat, and stand up again without it", async () => {
  await first.send('parts_starter', { starter: 'animal_bear' });
  const { parts } = await first.apply();
  const id = parts[0]!.id;
  const high = ({ parts: [bear] }: { parts: typeof parts }) => bear!.high[2] - bear!.low[2];
  const worn = await first.apply({ op: 'part', part: 'beanie', params: {}, on: id });
  expect(high(worn)).toBeLessThan(high({ parts }) - 1);
  const bare = await first.apply({ op: 'delete', ids: [worn.parts.at(-1)!.id] });
  expect(high(bare)).toBeCloseTo(high({ parts }), 2);
});

test("a figure picked alone prints with all it wears, and can't be bent away from its clothes", async () => {
  await first.send('parts_starter', { starter: 'body_child' });
  const { id } = (await first.apply()).parts[0]!;
  expect(await first.printed([id])).toEqual(await first.printed());
  expect(await first.refused('edit_apply', { ops: [{ op: 'mod_add', id, kind: 'bend' }] })).toMatch(
    /clothes/,
  );
  await first.apply({ op: 'mod_add', id, kind: 'smooth' });
});

test.each([
  ['viking', 'run'],
  ['casual', 'relaxed'],
])('nothing comes off a child in %s clothes, posed "%s"', async (outfit, pose) => {
  await first.send('parts_starter', { starter: 'body_child' });
  const { id } = (await first.apply()).parts[0]!;
  await first.apply({ op: 'dress', id, outfit, colors: [] }, { op: 'pose', id, pose });
  expect((await first.send('check')).in_the_air).toEqual([]);
});

test('a walking figure stands on a whole sole, and a sitting one has the base under its feet', async () => {
  await first.send('parts_starter', { starter: 'body_child' });
  const { id } = (await first.apply()).parts[0]!;
  const boots = await first.apply({ op: 'part', part: 'cowboy_boots', params: {}, on: id });
  await first.apply({ op: 'pose', id, pose: 'walk' });
  const { places } = await mesh(boots.select![0]!);
  const down = places.filter((_, i) => i % 3 === 1 && places[i + 1]! < 0.1);
  expect(Math.max(...down) - Math.min(...down)).toBeGreaterThan(15);
  await first.apply({ op: 'part', part: 'base_round', params: {}, on: id }, { op: 'pose', id, pose: 'sit' });
  expect((await first.send('check')).in_the_air).toEqual([]);
});

test('a sitting toddler in sports clothes is cut into closed pieces', async () => {
  await first.send('parts_starter', { starter: 'body_toddler' });
  const { id } = (await first.apply()).parts[0]!;
  await first.apply({ op: 'dress', id, outfit: 'sporty', colors: [] }, { op: 'pose', id, pose: 'sit' });
  const { low, size } = await first.printed();
  const at = [0, 0, low[2]! + 0.45 * size[2]!];
  await first.apply({ op: 'cut', at, normal: [0, 0, 1], join: 'pegs' });
  expect((await first.printed()).open).toBe(0);
});

test('a saved figure can be dressed and posed in another engine', async () => {
  await first.send('parts_starter', { starter: 'body_child' });
  const [figure] = (await first.apply()).parts;
  const path = first.file('figure.blend');
  await first.send('blend', { path });

  const { send, apply, printed } = second;
  await send('open', { path });
  const id = figure!.id;
  const worn = await apply({ op: 'part', part: 'top_hat', params: {}, on: id });
  expect(worn.parts.at(-1)).toMatchObject({ kind: 'worn', on: id });
  const horned = await apply({ op: 'part', part: 'horn_unicorn', params: {}, on: id });
  expect(horned.parts.map((p) => p.name)).toEqual(expect.arrayContaining(['Top hat', 'Unicorn horn']));
  const sword = await apply({ op: 'part', part: 'katana', params: {}, on: id });
  // With a hanging arm the katana would point at the floor.
  expect(sword.parts[0]!.figure!.pose).toBe('hold');
  expect((await printed()).open).toBe(0);
});

test("high heels lift a figure's heels, and flat shoes put them down again", async () => {
  await first.send('parts_starter', { starter: 'body_woman' });
  const id = (await first.apply()).parts[0]!.id;
  const tall = async (part: string) => {
    await first.apply({ op: 'part', part, params: {}, on: id });
    const { size, open } = await first.printed();
    expect(open).toBe(0);
    return size[2]!;
  };
  const flat = await tall('sneakers');
  expect(await tall('heels')).toBeGreaterThan(flat + 2);
  expect(await tall('sneakers')).toBeCloseTo(flat, 1);
});

async function mesh(part: string) {
  const path = first.file('mesh.bin');
  await first.send('mesh_get', { part, path });
  return readMesh(readFileSync(path));
}

test('a surface that is edited has the same triangles as the one that is shown', async () => {
  await first.send('parts_starter', { starter: 'body_child' });
  const { select } = await first.apply({ op: 'add', shape: 'cylinder', size: [20, 20, 20] });
  // The cylinder's lid is one face with many corners. Moving some of them bends it.
  const { places, sizes } = await mesh(select![0]!);
  expect(Math.max(...sizes)).toBeGreaterThan(20);
  const rim = [0, 1, 2, 3].map((i) => places.length / 3 - 1 - 7 * i);
  const moved = rim.flatMap((p) => [places[3 * p]!, places[3 * p + 1]!, places[3 * p + 2]! + 3]);
  await first.apply({ op: 'verts', id: select![0]!, blob: movedPoints(rim, moved) });
  const path = first.file('shown.glb');
  await first.send('edit_glb', { path });
  const sorted = (tris: Uint32Array) =>
    Array.from({ length: tris.length / 3 }, (_, i) =>
      [...tris.subarray(3 * i, 3 * i + 3)].toSorted((a, b) => a - b).join(),
    ).toSorted();
  for (const { id, surface } of readGlb(readFileSync(path)))
    expect(sorted(fromMesh(await mesh(id), surface.looks).tris)).toEqual(sorted(surface.tris));
});

test('a hole in a shirt continues in the body below it', async () => {
  await first.send('parts_starter', { starter: 'body_child' });
  const { parts } = await first.apply();
  const [figure, shirt] = ['Child', 'T-shirt'].map((name) => parts.find((part) => part.name === name)!.id);
  const { places } = await mesh(shirt!);
  const points = Array.from({ length: places.length / 3 }, (_, i) => [...places.subarray(3 * i, 3 * i + 3)]);
  const back = points
    .filter(([x, , z]) => Math.abs(x!) < 2 && Math.abs(z! - 70) < 3)
    .reduce((a, b) => (b[1]! > a[1]! ? b : a));
  const volume = async () => (await first.printed([figure!])).volume;
  const before = await volume();
  await first.apply({ op: 'joint', id: shirt, kind: 'hole', at: back, normal: [0, 1, 0], dia: 4, depth: 8 });
  // The rest of the hole's volume is in the shirt.
  expect(before - (await volume())).toBeGreaterThan(0.4 * Math.PI * 4 * 8);
});

test("an animal's light belly has a smooth edge", async () => {
  await first.send('parts_starter', { starter: 'animal_penguin' });
  const { places, corners, sizes, colors } = await mesh((await first.apply()).parts[0]!.id);
  const next = new Map<number, number>();
  const edges: [number, number, number][] = [];
  let start = 0;
  sizes.forEach((size, face) => {
    const ring = corners.subarray(start, (start += size));
    ring.forEach((a, k) => edges.push([a, ring[(k + 1) % size]!, colors[face]!]));
  });
  const dark = new Set(edges.filter(([, , color]) => color === 0).map(([a, b]) => `${a} ${b}`));
  for (const [a, b, color] of edges) if (color === 1 && dark.has(`${b} ${a}`)) next.set(a, b);
  const edge = (a: number, b: number) => [0, 1, 2].map((k) => places[3 * b + k]! - places[3 * a + k]!);
  const bends = [...next].flatMap(([a, b]) => {
    const c = next.get(b);
    if (c === undefined) return [];
    const [p, q] = [edge(a, b), edge(b, c)];
    return [p.reduce((sum, v, k) => sum + v * q[k]!, 0) / (Math.hypot(...p) * Math.hypot(...q))];
  });
  expect(bends.length).toBeGreaterThan(100);
  expect(bends.filter((cos) => cos < 0.8).length / bends.length).toBeLessThan(0.05);
});

test("a hat presses a horse's mane down, and gives it back", async () => {
  await first.send('parts_starter', { starter: 'animal_horse' });
  const id = (await first.apply()).parts[0]!.id;
  const { places: free } = await mesh(id);
  const moved = async () =>
    (await mesh(id)).places.reduce((far, v, i) => Math.max(far, Math.abs(v - free[i]!)), 0);
  const hat = (await first.apply({ op: 'part', part: 'cowboy_hat', params: {}, on: id })).parts.at(-1)!.id;
  expect(await moved()).toBeGreaterThan(3);
  await first.apply({ op: 'delete', ids: [hat] });
  expect(await moved()).toBeLessThan(0.01);
});

test("a knight's hair stays in the helmet, and a runner's belt stays on the waist", async () => {
  await first.send('parts_starter', { starter: 'body_child' });
  const { parts } = await first.apply();
  const on = parts[0]!.id;
  const hair = parts.find((p) => p.name === 'Short hair')!.id;
  const wear = async (part: string) =>
    (await first.apply({ op: 'part', part, params: {}, on })).parts.at(-1)!.id;
  // How far back the hair reaches at the neck.
  const back = async () => {
    const { places } = await mesh(hair);
    const heights = places.filter((_, i) => i % 3 === 2);
    const middle = heights.reduce((sum, z) => sum + z, 0) / heights.length;
    return Math.max(...places.filter((_, i) => i % 3 === 1 && places[i + 1]! < middle));
  };
  const free = await back();
  await wear('helmet_knight');
  expect(await back()).toBeLessThan(free - 2);
  const belt = await wear('belt');
  const { size: still } = await first.printed([belt]);
  await first.apply({ op: 'pose', id: on, pose: 'run' });
  expect((await first.printed([belt])).size[2]).toBeLessThan(still[2]! + 3.5);

  const cross = async () => (await first.apply({ op: 'pose', id: on, pose: 'crossed' })).notes;
  expect(await cross()).toEqual([]);
  await wear('sword_long');
  expect(await cross()).toEqual([expect.stringContaining('Take it out of the hand')]);
});
