import { readFileSync, writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import {
  FIELDS,
  movedPoints,
  readMesh,
  type Edit,
  type OpName,
  type ScenePart,
} from '../../editor/core/contract.js';
import { stlBytes } from '../../editor/core/stl.js';
import { openScene, type Applied, type Sent } from '../fixtures/scene.js';

const scene = await openScene();
const { apply, send, file, printed, refused } = scene;
const tried = new Set<string>();

/** A box of 20 × 30 × 40 mm on the plate: 24,000 mm³. */
const box = { op: 'add', shape: 'box', size: [20, 30, 40], at: [0, 0, 0], color: '#d9402f' } as const;
const BOX = 24_000;
const turned = (z: number) => [1, 0, 0, 5, 0, 1, 0, 0, 0, 0, 1, z, 0, 0, 0, 1];

type Made = Awaited<ReturnType<typeof printed>>;
interface Case {
  op: OpName;
  name?: string;
  /** Operations that prepare the model, instead of adding one box. Each is applied to the parts that exist by then. */
  first?: Sent[];
  fields: (ids: string[], before: Applied) => Record<string, unknown>;
  volume?: [low: number, high: number];
  size?: number[];
  parts?: number;
  colors?: string[];
  /** The number of open edges, for surfaces that are open on purpose. */
  open?: number;
  more?: (after: Applied, made: Made, before: Applied) => void;
}
const bytes = (...values: ArrayLike<number>[]) =>
  new Uint8Array(Buffer.concat(values.map((v) => Buffer.from(Float32Array.from(v).buffer))));
const two = [box, { ...box, at: [10, 0, 0], color: '#2f6fd9' }];
const CASES: Case[] = [
  {
    op: 'xform',
    fields: ([id]) => ({ items: [{ id, matrix: turned(7) }] }),
    size: [20, 30, 40],
    more: (_, m) => expect(m.low).toEqual([-5, -15, 7]),
  },
  { op: 'delete', first: two, fields: ([id]) => ({ ids: [id] }), parts: 1 },
  { op: 'color', fields: (ids) => ({ ids, color: '#00ff88' }), colors: ['#00ff88'] },
  {
    op: 'rename',
    fields: ([id]) => ({ id, name: 'Größe' }),
    more: (a) => expect(a.parts[0]!.name).toBe('Größe'),
  },
  {
    op: 'duplicate',
    fields: (ids) => ({ ids, by: [40, 0, 0] }),
    parts: 2,
    size: [60, 30, 40],
    volume: [2 * BOX, 2 * BOX],
  },
  { op: 'mirror', fields: (ids) => ({ ids, axis: 'x', copy: true }), parts: 2, volume: [2 * BOX, 2 * BOX] },
  {
    op: 'add',
    fields: () => ({ shape: 'text', text: 'Zoë & Co', size: [50, 12, 4], font: 'pacifico' }),
    parts: 2,
    more: (a) => expect(a.parts[1]!.high[0] - a.parts[1]!.low[0]).toBeLessThan(50.01),
  },
  {
    op: 'union',
    first: two,
    fields: ([id, b]) => ({ id, with: [b] }),
    parts: 1,
    size: [30, 30, 40],
    volume: [36_000, 36_000],
    colors: ['#d9402f', '#2f6fd9'],
  },
  {
    op: 'difference',
    first: two,
    fields: ([id, b]) => ({ id, with: [b] }),
    parts: 1,
    volume: [12_000, 12_000],
    colors: ['#d9402f'],
  },
  {
    op: 'intersect',
    first: two,
    fields: ([id, b]) => ({ id, with: [b], keep: true }),
    parts: 2,
    volume: [12_000 + BOX, 12_000 + BOX],
  },
  { op: 'join', first: two, fields: (ids) => ({ ids }), parts: 1, volume: [2 * BOX, 2 * BOX] },
  { op: 'bevel', fields: (ids) => ({ ids, width: 2 }), size: [20, 30, 40], volume: [23_000, 23_400] },
  {
    op: 'simplify',
    first: [{ ...box, shape: 'sphere' }],
    fields: (ids) => ({ ids, keep: 0.2 }),
    more: (a, _, b) => expect(a.parts[0]!.faces).toBeLessThan(b.parts[0]!.faces / 2),
  },
  {
    op: 'mod_add',
    fields: ([id]) => ({ id, kind: 'array', settings: { count: 3, x: 25 } }),
    size: [70, 30, 40],
    volume: [3 * BOX, 3 * BOX],
  },
  {
    op: 'mod_add',
    name: 'smooth on a thin disc',
    first: [{ ...box, shape: 'cylinder', size: [60, 60, 4] }],
    fields: ([id]) => ({ id, kind: 'smooth', settings: { strength: 1 } }),
    size: [60, 60, 4],
    volume: [11_000, 11_300],
  },
  {
    op: 'mod_add',
    name: 'twist across a thin disc',
    first: [{ ...box, shape: 'cylinder', size: [60, 60, 4] }],
    fields: ([id]) => ({ id, kind: 'twist', settings: { axis: 'x', angle: 180 } }),
    volume: [11_200, 11_400],
  },
  {
    op: 'tomesh',
    first: [{ ...box, shape: 'text', text: 'A' }],
    fields: (ids) => ({ ids }),
    more: (a) => expect(a.parts[0]!.kind).toBe('mesh'),
  },
  { op: 'remesh', fields: (ids) => ({ ids, size: 2 }), volume: [BOX * 0.97, BOX * 1.01] },
  { op: 'subdiv', fields: (ids) => ({ ids, levels: 2 }), volume: [BOX * 0.2, BOX * 0.9] },
  {
    op: 'verts',
    fields: ([id]) => ({
      id,
      blob: movedPoints([4, 5, 6, 7], [-10, -15, 50, 10, -15, 50, 10, 15, 50, -10, 15, 50]),
    }),
    size: [20, 30, 50],
    volume: [30_000, 30_000],
  },
  {
    op: 'facemat',
    fields: ([id]) => ({
      id,
      colors: ['#ff0000', '#00ff00', '#0000ff'],
      blob: new Uint8Array(Uint16Array.of(0, 2, 0, 0, 0, 0).buffer),
    }),
    colors: ['#ff0000', '#0000ff'],
  },
  {
    op: 'mesh',
    name: 'extrude',
    fields: ([id]) => ({ id, do: 'extrude', faces: [1], amount: 5 }),
    size: [20, 30, 45],
    more: (a) => expect(a.msel!.points).toHaveLength(4),
  },
  { op: 'mesh', name: 'delete', fields: ([id]) => ({ id, do: 'delete', faces: [1] }), open: 4 },
  {
    op: 'cut',
    fields: () => ({ at: [0, 0, 20], normal: [0, 0, 1], join: 'pegs' }),
    parts: 2,
    // Two pegs, and the slightly larger holes for them.
    volume: [BOX - 150, BOX],
    more: (a, m) => {
      expect(Math.max(...a.parts.map((p) => p.high[2]))).toBe(40);
      expect(m.low[2]).toBe(0);
      expect(a.parts[0]!.high[2]).toBeGreaterThan(22);
      expect(a.info.pieces).toEqual(a.parts.map((p) => p.id));
    },
  },
  {
    op: 'cut',
    name: 'to fit a bed',
    fields: () => ({ bed: [100, 100, 21], join: 'flat' }),
    parts: 2,
    volume: [BOX, BOX],
  },
  { op: 'part', fields: () => ({ part: 'pet_treat_jar_with_name', params: {}, plate: true }), parts: 2 },
  {
    op: 'joint',
    fields: ([id]) => ({ id, kind: 'magnet', at: [10, 0, 20], normal: [1, 0, 0], magnet: '8x3' }),
    volume: [BOX - 180, BOX - 160],
  },
  {
    op: 'joint',
    name: 'peg',
    fields: ([id]) => ({ id, kind: 'peg', at: [0, 0, 40], normal: [0, 0, 1], dia: 6, depth: 8 }),
    size: [20, 30, 48],
  },
  {
    op: 'round',
    fields: (ids) => ({ ids, radius: 3, edges: 'upright' }),
    size: [20, 30, 40],
    volume: [BOX - 340, BOX - 290],
    more: (a) => expect(a.info).toEqual({ radius: 3, edges: 4 }),
  },
  {
    op: 'round',
    name: 'the rims of screw holes',
    first: [{ op: 'cad_new', kind: 'plate', values: {} }],
    fields: (ids) => ({ ids, radius: 0.5, shape: 'flat' }),
    more: (a) => expect(a.info.radius).toBe(0.5),
  },
  {
    op: 'round',
    name: 'a notch',
    first: [
      box,
      { op: 'block', shape: 'cylinder', size: [10, 10, 15], at: [4, 15, 5], hole: true },
      { op: 'hole_cut' },
    ],
    fields: (ids) => ({ ids, radius: 1, shape: 'flat' }),
    more: (a) => expect(a.info.radius).toBe(1),
  },
  {
    op: 'deform',
    first: [{ ...box, size: [10, 10, 60] }],
    fields: (ids) => ({ ids, kind: 'twist', axis: 'z', amount: 90 }),
    volume: [5900, 6050],
  },
  {
    op: 'deform',
    name: 'bend',
    first: [{ ...box, size: [10, 10, 60] }],
    fields: (ids) => ({ ids, kind: 'bend', axis: 'z', amount: 180 }),
    volume: [5900, 6050],
  },
  {
    op: 'repeat',
    fields: (ids) => ({ ids, kind: 'grid', axis: 'x', count: 3, rows: 2, step: 5 }),
    parts: 6,
    size: [70, 65, 40],
  },
  {
    op: 'scatter',
    first: [box, { ...box, shape: 'cone', size: [3, 3, 5], at: [50, 0, 0] }],
    fields: ([on, id]) => ({ id, on, count: 12 }),
    parts: 3,
  },
  {
    op: 'block',
    fields: () => ({ shape: 'cylinder', size: [10, 10, 60], at: [0, 0, -5], hole: true }),
    parts: 2,
    volume: [BOX, BOX],
  },
  {
    op: 'hole_cut',
    first: [box, { op: 'block', shape: 'cylinder', size: [10, 10, 60], at: [0, 0, -5], hole: true }],
    fields: () => ({}),
    parts: 1,
    volume: [BOX - 3142, BOX - 3130],
  },
  {
    op: 'align',
    first: [box, { ...box, at: [50, 8, 3] }],
    fields: (ids) => ({ ids, axis: 'z', to: 'plate' }),
    size: [70, 38, 40],
  },
  {
    op: 'sculpt_detail',
    fields: ([id]) => ({ id, size: 2 }),
    volume: [BOX * 0.97, BOX * 1.01],
    size: [20, 30, 40],
  },
  {
    // Two colors, whose border has to stay.
    op: 'sculpt_detail',
    name: 'keep',
    first: [...two, { op: 'join' }],
    fields: ([id]) => ({ id, size: 4, keep: true }),
    colors: ['#d9402f', '#2f6fd9'],
    more: (after, _, before) => {
      expect(after.parts[0]!.faces).toBeGreaterThan(1000);
      expect(after.parts[0]!.high).toEqual(before.parts[0]!.high);
    },
  },
  {
    // The faces are split to be painted. Paint layers on the part stay, and so does every edge.
    op: 'sculpt_detail',
    name: 'split',
    first: [box, { op: 'paint_layer', do: 'add', color: '#ffffff', amount: 0.5 }],
    fields: ([id]) => ({ id, size: 4, split: true }),
    size: [20, 30, 40],
    volume: [BOX, BOX],
    more: (a) => expect(a.parts[0]).toMatchObject({ layers: [{ amount: 0.5 }] }),
  },
  {
    op: 'sculpt_cleanup',
    first: [box, { op: 'remesh', size: 2 }],
    fields: ([id]) => ({ id, do: 'smooth' }),
    volume: [BOX * 0.9, BOX],
  },
  {
    op: 'sculpt_layers',
    fields: ([id]) => ({
      id,
      names: ['Nose'],
      amounts: [0.5],
      blob: bytes(Array.from({ length: 24 }, (_, i) => (i > 11 && i % 3 === 2 ? 10 : 0))),
    }),
    size: [20, 30, 45],
  },
  {
    op: 'sculpt_levels',
    fields: ([id]) => ({ id, do: 'add' }),
    more: (a) => expect(a.parts[0]!.levels).toEqual({ count: 2, now: 1 }),
  },
  {
    op: 'lv_light',
    first: [box, { op: 'sculpt_levels', do: 'add' }],
    fields: ([id]) => ({
      id,
      level: 0,
      blob: movedPoints([4, 5, 6, 7], [-10, -15, 80, 10, -15, 80, 10, 15, 80, -10, 15, 80]),
    }),
    more: (a, _, b) => expect(a.parts[0]!.high[2]).toBeGreaterThan(b.parts[0]!.high[2] + 15),
  },
  {
    op: 'supports',
    first: [{ ...box, shape: 'sphere' }],
    fields: () => ({ on: true, lift: 6 }),
    parts: 2,
    more: (a) => {
      expect(a.parts[0]!.low[2]).toBeCloseTo(6);
      expect(a.parts[1]!.low[2]).toBe(0);
    },
  },
  {
    op: 'cad_new',
    fields: () => ({ kind: 'plate', values: { wide: 80, deep: 30, thick: 4, screw: 'M3' } }),
    parts: 2,
    more: (a) => expect(a.parts[1]!.high[0] - a.parts[1]!.low[0]).toBeCloseTo(80),
  },
  {
    op: 'difference',
    name: 'fills the hole of a knob, which is as large as a D-shaped shaft of 6 × 4.5 mm and 0.1 mm of air',
    first: [
      { op: 'cad_new', kind: 'knob', values: {} },
      { ...box, size: [8, 8, 4], at: [0, 0, 1] },
    ],
    fields: ([knob, filling]) => ({ id: filling, with: [knob] }),
    size: [6.2, 4.7, 4],
  },
  {
    op: 'cad_rebuild',
    first: [{ op: 'cad_new', kind: 'tube', values: { out: 20 } }],
    fields: ([id]) => ({ id, values: { high: 25 } }),
    more: (_, m) => expect(m.size[2]).toBeCloseTo(25),
  },
  {
    op: 'cad_hw_place',
    fields: () => ({ hardware: 'insert', size: 'M3', at: [0, 0, 40], hole: true }),
    parts: 2,
    more: (a) => expect(a.parts[1]!.kind).toBe('hole'),
  },
  {
    op: 'paint_finish',
    fields: (ids) => ({ ids, finish: 'metal' }),
    more: (a) => expect(a.parts[0]!.finish).toBe('metal'),
  },
  {
    op: 'paint_layer',
    fields: ([id]) => ({ id, do: 'add', color: '#ffffff', amount: 0.5 }),
    colors: ['#eca097'],
  },
  {
    op: 'paint_image',
    fields: ([id]) => ({
      id,
      width: 2,
      height: 2,
      at: [0, -15, 20],
      normal: [0, -1, 0],
      up: [0, 0, 1],
      size: 10,
      blob: new Uint8Array(16).fill(255),
    }),
    more: (a) => expect(a.parts[0]!.layers).toHaveLength(1),
  },
  {
    op: 'paint_flatten',
    first: [
      box,
      {
        op: 'paint_image',
        width: 2,
        height: 2,
        at: [0, -15, 20],
        normal: [0, -1, 0],
        up: [0, 0, 1],
        size: 10,
        blob: new Uint8Array(16).fill(255),
      },
    ],
    fields: ([id]) => ({ id, colors: 4 }),
    colors: ['#d9402f', '#ffffff'],
    volume: [BOX, BOX],
  },
];

const titled = CASES.map((one) => ({ title: [one.op, one.name].filter(Boolean).join(', '), ...one }));
test.each(titled)('$title', async ({ op, first = [box], fields, ...expected }) => {
  await send('reset');
  let before = await apply();
  for (const one of first) {
    const known = FIELDS[one.op];
    const ids = before.parts.map((p) => p.id);
    before = await apply({
      ...('id' in known && { id: ids[0] }),
      ...('ids' in known && ids.length && { ids }),
      ...one,
    });
  }
  const stood = await printed();
  const after = await apply({
    op,
    ...fields(
      before.parts.map((p) => p.id),
      before,
    ),
  });
  tried.add(op);
  const made = await printed();

  // Catches operations that answer ok without changing anything.
  expect([after.parts, made]).not.toEqual([before.parts, stood]);
  expect(made.open).toBe(expected.open ?? 0);
  if (expected.parts) expect(after.parts).toHaveLength(expected.parts);
  if (expected.colors) expect(after.parts[0]!.colors).toEqual(expected.colors);
  if (expected.size) made.size.forEach((v, i) => expect(v).toBeCloseTo(expected.size![i]!, 1));
  if (expected.volume) {
    expect(made.volume).toBeGreaterThan(expected.volume[0] * 0.9999);
    expect(made.volume).toBeLessThan(expected.volume[1] * 1.0001);
  }
  expected.more?.(after, made, before);
});

test('edits that would fail in print are refused, or done as they were meant', async () => {
  const made = async (size: number[]) => {
    await send('reset');
    return (await apply({ ...box, size })).parts[0]!.id;
  };
  const plate = await made([30, 30, 2]);
  const magnet = { op: 'joint' as const, id: plate, kind: 'magnet', normal: [0, 0, 1], magnet: '6x2' };
  expect(await refused('edit_apply', { ops: [{ ...magnet, at: [0, 0, 2] }] })).toMatch(
    /only 2.0 mm thick.* Pick a thicker spot\.$/,
  );
  const thick = await made([30, 30, 5]);
  // The first spot is too near the edge, the second one is beside the part.
  for (const x of [12.5, 90])
    expect(await refused('edit_apply', { ops: [{ ...magnet, id: thick, at: [x, 0, 5] }] })).toMatch(/edge/);
  await apply({ ...magnet, id: thick, at: [0, 0, 5] });

  // Pushing in a whole side makes the block lower, without double walls.
  const block = await made([20, 30, 40]);
  await send('mesh_get', { part: block, path: file('side.bin') });
  const mesh = readMesh(readFileSync(file('side.bin')));
  const top = [...mesh.sizes.keys()].find((f) =>
    [0, 1, 2, 3].every((k) => mesh.places[3 * mesh.corners[4 * f + k]! + 2]! > 39),
  );
  const inset = { op: 'mesh', id: block, do: 'inset', faces: [top], amount: 12 };
  expect(await refused('edit_apply', { ops: [inset] })).toMatch(/less than 10 mm/);
  await apply({ op: 'mesh', id: block, do: 'extrude', faces: [top], amount: -5 });
  expect(await printed()).toMatchObject({ size: [20, 30, 35], volume: expect.closeTo(21_000, 0) });

  // Copies in a circle don't touch each other, and a smoothed part stays on the plate.
  const bar = await made([40, 10, 5]);
  await apply({ op: 'repeat', ids: [bar], kind: 'circle', axis: 'z', count: 12 });
  const ring = await printed();
  expect(ring.size[0]).toBeGreaterThan(2 * 40 + (12 * 10) / Math.PI);
  const ball = (await apply({ op: 'add', shape: 'sphere', size: [30, 30, 30], at: [0, 90, 0] })).select![0]!;
  const soft = await apply({ op: 'mod_add', id: ball, kind: 'smooth', settings: { rounds: 30 } });
  expect(soft.parts.find(({ id }) => id === ball)!.low[2]).toBeCloseTo(0, 2);
});

test('a screw is neither drilled nor cut, and a part that is joined to it is still printed', async () => {
  await send('reset');
  const screw = { op: 'cad_hw_place', hardware: 'screw', size: 'M4x16', at: [0, 0, 40] } as const;
  const { parts } = await apply(box, screw, { ...screw, hole: true });
  const bought = parts[1]!;
  const drilled = await apply({ op: 'hole_cut' });
  expect(drilled.parts).toMatchObject([{ kind: 'mesh' }, bought]);
  expect((await printed()).volume).toBeLessThan(BOX - 200);
  const cut = await apply({ op: 'cut', at: [0, 0, 30], normal: [0, 0, 1], join: 'flat' });
  expect(cut.parts.filter(({ buy }) => buy)).toEqual([bought]);
  await apply({ op: 'join', ids: [bought.id, cut.parts[0]!.id] });
  expect((await printed([bought.id])).volume).toBeGreaterThan(10_000);
});

test('supports follow a model that is moved and resized, and are removed when nothing needs them', async () => {
  await send('reset');
  const ball = { ...box, shape: 'sphere', size: [20, 20, 20] } as const;
  const { id } = (await apply(ball, { op: 'supports', on: true, gap: 4, lift: 6 })).parts[0]!;
  const put = (by: number, x: number, z: number) =>
    apply({ op: 'xform', items: [{ id, matrix: [by, 0, 0, x, 0, by, 0, 0, 0, 0, by, z, 0, 0, 0, 1] }] });
  const [model, pillars] = (await put(2, 70, 0)).parts as [ScenePart, ScenePart];
  expect(model.low[2]).toBeCloseTo(6);
  expect(pillars.kind).toBe('support');
  expect(pillars.low[0]).toBeGreaterThan(50);
  expect(pillars.high[0]).toBeLessThan(90);
  // A new color doesn't change the supports.
  expect((await apply({ op: 'color', ids: [id], color: '#ffffff' })).parts[1]).toEqual(pillars);
  // Scale the model and its supports to half, as if all parts were selected. The model still hangs 6 mm above the
  // plate, and so does a part that is added.
  const half = [0.5, 0, 0, 0, 0, 0.5, 0, 0, 0, 0, 0.5, 20, 0, 0, 0, 1];
  const items = [id, pillars.id].map((part) => ({ id: part, matrix: half }));
  expect((await apply({ op: 'xform', items })).parts[0]!.low[2]).toBeCloseTo(6);
  const more = await apply({ ...box, at: [60, 0, 0] });
  expect(more.parts.slice(0, 2).map(({ low }) => low[2])).toEqual([expect.closeTo(6), expect.closeTo(6)]);
  // Supports print in the model's color. For another filament the printer would stop at every layer.
  const { colors } = await send('stl', { path: file('held.stl'), colors: true });
  expect(colors).toEqual(['#FFFFFF', '#D9402F']);
  const last = more.parts.find(({ kind }) => kind === 'support')!;
  expect((await apply({ op: 'delete', ids: [last.id] })).parts).toHaveLength(2);
  await apply({ op: 'supports', on: true });
  expect((await apply({ op: 'delete', ids: more.parts.slice(0, 2).map((part) => part.id) })).parts).toEqual(
    [],
  );
});

test('a separate lowest point gets its support, even beside a rough surface', async () => {
  // Each body has one lowest point. There are 441 at the bottom, and one higher up beside them.
  const bodies = Array.from({ length: 441 }, (_, i) => [2 * (i % 21), 2 * Math.floor(i / 21), 0]);
  const faces = [...bodies, [45.3, 19.5, 10]].flatMap(([x, y, z]) =>
    [0, 1, 2, 3].flatMap((i) => {
      const [a, b] = [i, i + 1].map((n) => [
        x! + 0.6 * Math.cos((n * Math.PI) / 2),
        y! + 0.6 * Math.sin((n * Math.PI) / 2),
        z! + 0.2,
      ]);
      return [x!, y!, z!, ...b!, ...a!, x!, y!, z! + 0.4, ...a!, ...b!];
    }),
  );
  writeFileSync(file('rough.stl'), stlBytes(Float32Array.from(faces)));
  await send('user_import', { path: file('rough.stl'), fmt: 'stl', name: 'Rough' });
  await send('user_import_finish', { scale: 1 });
  const [model, pillars] = (await apply({ op: 'supports', on: true })).parts as [ScenePart, ScenePart];
  expect(pillars.high[0]).toBeGreaterThan(model.high[0]);
});

test('a rough surface gets no more supports than it needs', async () => {
  // A slope of 60 × 60 mm with bumps of up to 0.25 mm, seen from below.
  const at = (i: number, j: number) => [
    i / 4,
    j / 4,
    i / 8 + ((i * 7919 + j * 104_729 + i * j * 31) % 97) / 400,
  ];
  const faces = Array.from({ length: 240 * 240 }, (_, n) => {
    const [i, j] = [n % 240, Math.floor(n / 240)];
    const [a, b, c, d] = [at(i, j), at(i + 1, j), at(i + 1, j + 1), at(i, j + 1)];
    const above = [a, b, c, a, c, d].flatMap(([x, y]) => [x!, y!, 40]);
    return [...[a, c, b, a, d, c].flat(), ...above];
  });
  writeFileSync(file('slope.stl'), stlBytes(Float32Array.from(faces.flat())));
  await send('user_import', { path: file('slope.stl'), fmt: 'stl', name: 'Slope' });
  await send('user_import_finish', { scale: 1 });
  const { info } = await apply({ op: 'supports', on: true });
  expect(info.pillars).toBeLessThan(370);
});

test('a cut model gets no supports, because its pieces print side by side', async () => {
  await send('reset');
  const ball = { ...box, shape: 'sphere' } as const;
  await apply(ball, { op: 'cut', at: [0, 0, 20], normal: [0, 0, 1], join: 'flat' });
  expect(await refused('edit_apply', { ops: [{ op: 'supports', on: true }] })).toContain('side by side');
});

test('a copy gets a free place on the plate, or stays on the part that the original sticks out of', async () => {
  await send('reset');
  const { parts } = await apply(box, { op: 'cut', at: [0, 0, 0], normal: [1, 0, 0], join: 'flat' });
  const ids = [parts[0]!.id];
  const made = await apply({ op: 'duplicate', ids }, { op: 'duplicate', ids });
  const places = ({ parts }: Applied) => parts.map(({ low }) => [0, 1].map((i) => Math.round(low[i]!) + 0));
  expect(places(made).map(([x]) => x)).toEqual([-10, 0, -30, 20]);

  await send('reset');
  const [id] = (await apply({ ...box, at: [95, 0, 0] })).select!;
  const { select } = await apply({ op: 'duplicate', ids: [id] });
  expect(places(await apply({ op: 'duplicate', ids: [id, select![0]!] }))).toEqual([
    [85, -15],
    [55, -15],
    [85, -55],
    [55, -55],
  ]);

  // A copied eye belongs on the face, beside the first one.
  await send('reset');
  await apply({ ...box, size: [60, 50, 50] });
  const eye = await apply({ op: 'add', shape: 'sphere', size: [12, 12, 12], at: [-14, -27, 26] });
  const eyes = places(await apply({ op: 'duplicate', ids: eye.select! }));
  expect(eyes.slice(1)).toEqual([
    [-20, -33],
    [-3, -33],
  ]);
});

test('a cut that grazes the tip of another piece goes through', async () => {
  await send('reset');
  const { parts } = await apply({ ...box, shape: 'cone', size: [0.1, 0.1, 20] }, { ...box, at: [40, 0, 0] });
  const cut = { op: 'cut', at: [0, 0, 19.9993], normal: [0, 0, 1], join: 'flat' } as const;
  expect((await apply({ op: 'join', ids: parts.map(({ id }) => id) }, cut)).parts).toHaveLength(2);
  expect((await printed()).open).toBe(0);
});

test('the upper piece of a cut model is set down beside the lower one, not in it', async () => {
  await send('reset');
  const { parts } = await apply(box, { op: 'cut', at: [0, 0, 20], normal: [0, 0, 1], join: 'flat' });
  const set = await apply({ op: 'align', ids: [parts[1]!.id], axis: 'z', to: 'plate' });
  expect(set.parts[1]!.low[2]).toBeCloseTo(0);
  expect((await printed()).size).toEqual([48, 30, 20]);
});

test('supports lift hole blocks and screws with the model, and stay supports when a hole is cut', async () => {
  await send('reset');
  const hole = { op: 'block', shape: 'cylinder', size: [8, 8, 60], at: [0, 0, -10], hole: true } as const;
  const screw = { op: 'cad_hw_place', hardware: 'screw', size: 'M4x16', at: [5, 5, 40] } as const;
  const before = await apply(box, hole, screw);
  const lifted = await apply({ op: 'supports', on: true, lift: 6 });
  expect(lifted.parts.slice(0, 3).map(({ low }, i) => low[2]! - before.parts[i]!.low[2]!)).toEqual(
    Array(3).fill(expect.closeTo(6)),
  );
  const cut = await apply({ op: 'hole_cut' });
  expect(cut.parts.map(({ kind }) => kind)).toEqual(['mesh', 'exact', 'support']);
});

test('a hole block stays a hole block until something solid is joined to it', async () => {
  const block = { op: 'block', shape: 'box', size: [8, 8, 20], at: [0, 0, 30], hole: true } as const;
  for (const step of [
    { op: 'round', radius: 1 },
    { op: 'mirror', axis: 'x' },
    { op: 'deform', kind: 'stretch', axis: 'z', amount: 1.5 },
  ] as const) {
    await send('reset');
    const [solid, hole] = (await apply(box, block)).parts;
    const { parts } = await apply({ ...step, ids: [hole!.id] });
    expect(
      parts.map(({ kind }) => kind),
      step.op,
    ).toEqual(['mesh', 'hole']);
    const { parts: joined } = await apply({ op: 'join', ids: [hole!.id, solid!.id] });
    expect(joined.map(({ kind }) => kind)).toEqual(['mesh']);
  }
});

test('a model is mirrored where it stands, however far its holes reach out of it', async () => {
  await send('reset');
  const { parts } = await apply(box, {
    op: 'block',
    shape: 'box',
    size: [8, 8, 60],
    at: [0, 0, -5],
    hole: true,
  });
  const mirrored = await apply({ op: 'mirror', ids: parts.map(({ id }) => id), axis: 'z' });
  expect(mirrored.parts.map(({ low }) => low[2])).toEqual([expect.closeTo(0), expect.closeTo(-15)]);
});

test('modifiers stay adjustable in their order until they are applied', async () => {
  await send('reset');
  const [part] = (await apply(box)).parts;
  const id = part!.id;
  const mods = (a: Applied) => a.parts[0]!.mods?.map((m) => `${m.kind} ${m.on}`);
  const first = await apply({ op: 'mod_add', id, kind: 'array', settings: { count: 2, x: 30 } });
  const second = await apply({ op: 'mod_add', id, kind: 'thicken', settings: { thickness: 2 } });
  const [array, thick] = [first.info.mod, second.info.mod];
  expect(mods(await apply({ op: 'mod_move', id, mod: thick, to: 0 }))).toEqual([
    'thicken true',
    'array true',
  ]);
  expect(mods(await apply({ op: 'mod_show', id, mod: thick, on: false }))).toEqual([
    'thicken false',
    'array true',
  ]);
  await apply({ op: 'mod_set', id, mod: array, settings: { count: 4 } });
  expect((await printed()).volume).toBeCloseTo(4 * BOX, -1);
  expect(mods(await apply({ op: 'mod_remove', id, mod: thick }))).toEqual(['array true']);
  const applied = await apply({ op: 'mod_apply', id, mod: array });
  expect(mods(applied)).toBeUndefined();
  expect(applied.parts[0]!.faces).toBe(24);
  for (const op of ['mod_move', 'mod_show', 'mod_set', 'mod_remove', 'mod_apply']) tried.add(op);
});

test("a resized part's modifiers use real millimeters, and are resized with it", async () => {
  const sized = (by: number) => [by, 0, 0, 0, 0, by, 0, 0, 0, 0, by, 0, 0, 0, 0, 1];
  await send('reset');
  const { id } = (await apply(box)).parts[0]!;
  const resize = (by: number) => apply({ op: 'xform', items: [{ id, matrix: sized(by) }] });
  const spacing = ({ parts }: Applied) => parts[0]!.mods![0]!.settings.x;
  await resize(3);
  expect(spacing(await apply({ op: 'mod_add', id, kind: 'array' }))).toBe(62);
  expect((await printed()).size).toEqual([62 * 2 + 60, 90, 120]);
  expect(spacing(await resize(6))).toBe(124);
  expect((await printed()).size).toEqual([124 * 2 + 120, 180, 240]);
});

test('a starter figure is posed, dressed, shaped, taken apart and made a mini', async () => {
  await send('parts_starter', { starter: 'body_woman' });
  const first = await apply();
  const id = first.parts[0]!.id;
  const look = (a: Applied) => a.parts.map((p) => [p.low, p.high, p.colors]);
  let last = look(first);
  const step = async (op: OpName, fields: Record<string, unknown>) => {
    const after = await apply({ op, id, ...fields });
    expect(look(after), op).not.toEqual(last);
    last = look(after);
    tried.add(op);
    return after.parts;
  };
  expect((await step('pose', { pose: 'wave' }))[0]!.figure!.pose).toBe('wave');
  expect((await step('skin', { color: '#8d5a3b' }))[0]!.colors[0]).toBe('#8d5a3b');
  await step('shape', { sliders: { belly: 80 } });
  await step('expression', { face: 'surprised' });
  const dressed = await step('dress', { outfit: 'wizard' });
  expect(dressed.some((p) => p.on === id && p.name.includes('hat'))).toBe(true);

  const { bodies } = await send('helper_landmarks', { targets: ['arm_l@shoulder', 'head@neck'] });
  expect(bodies).toMatchObject([{ id, found: ['arm_l@shoulder', 'head@neck'] }]);
  await step('minify', { height: 32, base: 'round' });
  const mini = await send('stl', { path: scene.file('mini.stl'), mini: true });
  expect(mini.ok).toBe(true);

  // A mini that replaces its figure is printed alone. The figure is saved with it, and comes back when the last such
  // mini is deleted.
  const both = await apply();
  const instead = await apply({ op: 'minify', id, height: 32, base: 'round', instead: true });
  expect(instead.parts.map((p) => p.kind)).toEqual(['mini', 'mini']);
  const [made] = instead.select!;
  const twins = await apply({ op: 'duplicate', ids: [made!] });
  await send('blend', { path: scene.file('mini.blend') });
  await send('reset');
  await send('open', { path: scene.file('mini.blend') });
  expect((await apply({ op: 'delete', ids: twins.select! })).parts).toHaveLength(2);
  expect(look(await apply({ op: 'delete', ids: [made!] }))).toEqual(look(both));

  const cut = await apply({ op: 'cut', target: 'arm_r@shoulder', join: 'flat' });
  expect(cut.parts.find((p) => p.name.endsWith('arm, right'))!.faces).toBeGreaterThan(500);
  expect((await send('check')).open_edges).toMatchObject({ [first.parts[0]!.name]: 0 });
});

test.each([
  ['body_toddler', 'arm_l@shoulder'],
  ['animal_bear', 'leg_l@hip'],
])("a %s's short %s comes off", async (starter, target) => {
  await send('reset');
  await send('parts_starter', { starter });
  expect((await apply({ op: 'cut', target, join: 'flat' })).parts).toHaveLength(2);
});

test('a mini stands on the base that its figure stood on', async () => {
  await send('reset');
  await send('parts_starter', { starter: 'body_woman' });
  const { parts } = await apply();
  await apply({ ...box, size: [80, 80, 5] });
  const up = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 5, 0, 0, 0, 1];
  await apply({ op: 'xform', items: [{ id: parts[0]!.id, matrix: up }] });
  const made = await apply({ op: 'minify', id: parts[0]!.id, height: 32, base: 'none', instead: true });
  expect(made.parts.find(({ kind }) => kind === 'mini')!.low[2]).toBeCloseTo(5);
});

test('the base of the smallest mini has room for a magnet', async () => {
  await send('reset');
  await send('parts_starter', { starter: 'body_man' });
  const { id } = (await apply()).parts[0]!;
  const made = await apply({ op: 'minify', id, height: 28, base: 'round', instead: true });
  const spot = { at: [0, 0, 0], normal: [0, 0, -1] };
  const magnet = { op: 'joint' as const, id: made.select![0], kind: 'magnet', magnet: '6x2', ...spot };
  expect(await apply(magnet)).toMatchObject({ select: made.select });
});

test('a mini that is made again stands where the last one was put', async () => {
  await send('reset');
  await send('parts_starter', { starter: 'body_woman' });
  const { id } = (await apply()).parts[0]!;
  const mini = async (height: number) =>
    (await apply({ op: 'minify', id, height, base: 'round', instead: true })).select![0]!;
  const first = await mini(32);
  await apply({ ...box, size: [30, 30, 8], at: [60, 0, 0] });
  const matrix = [1, 0, 0, 60, 0, 1, 0, 0, 0, 0, 1, 8, 0, 0, 0, 1];
  await apply({ op: 'xform', items: [{ id: first, matrix }] }, { op: 'delete', ids: [first] });
  const next = await mini(28);
  const { low, high } = (await apply()).parts.find((part) => part.id === next)!;
  expect((low[0] + high[0]) / 2).toBeCloseTo(60, 0);
  expect(low[2]).toBeCloseTo(8);
});

test('a figure and its clothes are one body for cuts, mirroring and scattering, whichever of them was picked', async () => {
  await send('parts_starter', { starter: 'body_woman' });
  const { parts } = await apply();
  const [figure] = parts as [ScenePart];
  const shirt = parts.find(({ name }) => name === 'T-shirt')!;
  const floor = (await apply({ ...box, size: [300, 300, 3] })).parts.at(-1)!;
  const crowd = (await apply({ op: 'scatter', id: figure.id, on: floor.id, count: 2 })).parts.at(-1)!;
  expect(crowd.colors).toEqual(expect.arrayContaining([...shirt.colors]));
  await apply({ op: 'delete', ids: [floor.id, crowd.id] });
  await apply({ op: 'mirror', ids: [figure.id], axis: 'x' });
  const item = { id: figure.id, matrix: [1, 0, 0, 50, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1] };
  const moved = await apply({ op: 'xform', items: [item] });
  for (const { id, low, high } of moved.parts) {
    const old = parts.find((part) => part.id === id)!;
    expect(low[0] + high[0]).toBeCloseTo(100 - old.low[0] - old.high[0], 1);
  }
  const cut = await apply({ op: 'cut', ids: [shirt.id], at: [0, 0, 70], normal: [0, 0, 1], join: 'pegs' });
  expect(cut.parts).toHaveLength(2);
  const [legs, torso] = cut.parts as [ScenePart, ScenePart];
  // The pegs of the legs go into holes in the torso.
  expect(legs.high[2]).toBeGreaterThan(73);
  expect(torso.low[2]).toBeCloseTo(70, 0);
  expect(cut.notes).toEqual([]);
});

test('new parts stay on the plate while there is room, then close around it', async () => {
  await send('reset');
  const slab = { op: 'add', shape: 'box', size: [50, 50, 10], color: '#d9402f' } as const;
  for (let i = 0; i < 25; i++) await apply(slab);
  const { parts } = await apply();
  const reach = ({ low, high }: ScenePart) => Math.max(-low[0], -low[1], high[0], high[1]);
  expect(Math.max(...parts.slice(0, 9).map(reach))).toBeLessThan(110.01);
  expect(Math.max(...parts.map(reach))).toBeLessThan(150);
  expect(new Set(parts.map(({ low }) => low.join())).size).toBe(25);
});

test('a dressed figure stands on its feet in every pose, its cape behind them or on the ground, and comes back as it was', async () => {
  await send('parts_starter', { starter: 'body_hero' });
  const { parts } = await apply();
  const places = (rows: ScenePart[]) => rows.flatMap(({ low, high }) => [...low, ...high]);
  const sat = await apply({ op: 'pose', id: parts[0]!.id, pose: 'sit' });
  const lowest = (name: string) => sat.parts.find((p) => p.name === name)!.low[2];
  expect(lowest('Boots')).toBeCloseTo(0, 3);
  expect(lowest('Cape')).toBeCloseTo(0, 0);
  const runs = (await apply({ op: 'pose', id: parts[0]!.id, pose: 'run' })).parts;
  const behind = (name: string) => runs.find((p) => p.name === name)!.high[1];
  expect(behind('Cape')).toBeGreaterThan(behind('Boots'));
  const back = places((await apply({ op: 'pose', id: parts[0]!.id, pose: 'standing' })).parts);
  places(parts).forEach((at, i) => expect(back[i]).toBeCloseTo(at, 2));
});

test('a second layer of strokes is sent alone, and the first one stays adjustable', async () => {
  await send('reset');
  const { id } = (await apply(box)).parts[0]!;
  const up = (mm: number) => bytes(Array.from({ length: 24 }, (_, i) => (i > 11 && i % 3 === 2 ? mm : 0)));
  const layers = async (names: string[], amounts: number[], blob = new Uint8Array()) =>
    (await apply({ op: 'sculpt_layers', id, names, amounts, blob })).parts[0]!;
  const before = (await layers(['One'], [1], up(10))).high[2];
  expect((await layers(['One', 'Two'], [1, 1], up(4))).high[2] - before).toBeCloseTo(4);
  expect((await layers(['One', 'Two'], [0, 1])).high[2] - before).toBeCloseTo(-6);
  expect((await layers(['Two'], [1])).strokes).toEqual([{ name: 'Two', amount: 1 }]);
  await apply({ op: 'sculpt_levels', id, do: 'add' });
  expect((await layers(['Two'], [1])).high[2] - (await layers(['Two'], [0])).high[2]).toBeGreaterThan(1);
  const [even] = (await apply({ op: 'mesh', id, do: 'smooth', faces: [0] })).parts;
  expect(even!.levels).toMatchObject({ count: 2 });
  // The extruded part has other points. Its levels and strokes are dropped, because sculpting on them would be refused.
  const [grown] = (await apply({ op: 'mesh', id, do: 'extrude', faces: [0], amount: 1 })).parts;
  expect(grown!.levels).toBeUndefined();
  expect(grown!.strokes).toBeUndefined();
});

test('an imported character can be posed', async () => {
  await send('parts_starter', { starter: 'body_hero' });
  const id = (await apply()).parts[0]!.id;
  await apply({ op: 'tomesh', ids: [id] });
  const rigged = await apply({ op: 'motion_rig', id });
  expect(rigged.parts[0]).toMatchObject({ kind: 'figure', figure: { body: 'own' } });
  const posed = await apply({ op: 'pose', id, pose: 'wave' });
  expect(posed.parts[0]!.high).not.toEqual(rigged.parts[0]!.high);
  tried.add('motion_rig');
});

test.each([
  ['body_hero', 'hanging', 0],
  ['body_child', 'hanging', 0],
  ['body_child', 'stretched', 70],
])('%s with %s arms can wave without tearing', async (starter, _, lift) => {
  await send('reset');
  await send('parts_starter', { starter });
  const { id } = (await apply()).parts[0]!;
  await apply({ op: 'pose', id, pose: 'standing', sliders: { arm_l: lift, arm_r: lift } });
  const whole = await apply({ op: 'tomesh', ids: [id] });
  await apply({ op: 'delete', ids: whole.parts.slice(1).map((part) => part.id) }, { op: 'motion_rig', id });
  const rest = await printed();
  await apply({ op: 'pose', id, pose: 'wave' });
  const waving = await printed();
  expect(Math.abs(waving.volume / rest.volume - 1)).toBeLessThan(0.06);
});

test('uniting applies the scale of a stretched part, so that its hard edges do not look round', async () => {
  await send('reset');
  const ids = (await apply(box, box)).parts.map((part) => part.id);
  const stretched = [4, 0, 0, 0, 0, 0.1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];
  await apply({ op: 'xform', items: [{ id: ids[0], matrix: stretched }] });
  await apply({ op: 'union', id: ids[0], with: [ids[1]] });
  await send('mesh_get', { part: ids[0], path: file('joined.bin') });
  const { places } = readMesh(readFileSync(file('joined.bin')));
  const sides = [0, 1, 2].map((axis) => places.filter((_, i) => i % 3 === axis));
  expect(sides.map((side) => Math.max(...side) - Math.min(...side))).toEqual((await printed()).size);
});

test('Library settings change a placed design, which keeps its place and id', async () => {
  await send('reset');
  const placed = await apply({ op: 'part', part: 'pet_treat_jar_with_name', params: {}, plate: true });
  const { id } = placed.parts[0]!;
  await apply({ op: 'xform', items: [{ id, matrix: turned(0) }] });
  const changed = await apply({ op: 'part_update', id, params: { name: 'Bo' } });
  expect(changed.parts[0]).toMatchObject({ id, kind: 'design', design: { params: { name: 'Bo' } } });
  expect(changed.parts[0]!.faces).not.toBe(placed.parts[0]!.faces);
  expect((await printed()).open).toBe(0);

  // A new color survives other settings. A changed shape doesn't, so the part is marked.
  await apply({ op: 'color', ids: [id], color: '#123456', slot: 0 });
  const [colored] = (await apply({ op: 'part_update', id, params: { name: 'Kit' } })).parts;
  expect(colored!.colors[0]).toBe('#123456');
  expect(colored!.byHand).toBeUndefined();
  const [shaped] = (await apply({ op: 'verts', id, blob: movedPoints([0], [1, 2, 3]) })).parts;
  expect(shaped!.byHand).toBe(true);
  expect((await apply({ op: 'part_update', id, params: {} })).parts[0]!.byHand).toBeUndefined();
  tried.add('part_update');
});

test('a design that was sold smaller than it is offered today keeps its size, also under another name', async () => {
  await send('reset');
  const params = { name: 'Ava', long: 35, as_sold: true };
  const [sold] = (await apply({ op: 'part', part: 'name_straw_topper', params, plate: true })).parts;
  expect(sold!.high[0] - sold!.low[0]).toBeLessThan(36);
  const [renamed] = (await apply({ op: 'part_update', id: sold!.id, params: { name: 'Eva' } })).parts;
  expect(renamed!.high[0] - renamed!.low[0]).toBeLessThan(36);
});

test('a design for an edge of 18.5 mm is made for 18.5 mm, as its settings say', async () => {
  await send('reset');
  const params = { edge: 18 };
  const [round] = (await apply({ op: 'part', part: 'sponge_saddle', params, plate: true })).parts;
  const [exact] = (await apply({ op: 'part_update', id: round!.id, params: { edge: 18.5 } })).parts;
  const deep = ({ low, high }: typeof round & object) => high[1] - low[1];
  expect(deep(exact!) - deep(round!)).toBeCloseTo(0.5);
});

test.each([
  ['a hole cut out', 'hole_cut'],
  ['a hole drilled', 'joint'],
  ['rounded edges', 'round'],
  ['a bend', 'deform'],
] as const)('a design keeps its settings after %s, and is marked as changed by hand', async (_, step) => {
  await send('reset');
  const placed = await apply({ op: 'part', part: 'name_keychain', params: {}, plate: true });
  const { id } = placed.parts[0]!;
  const matrix = [2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1];
  const { low, high } = (await apply({ op: 'xform', items: [{ id, matrix }] })).parts[0]!;
  const [x, y] = [(low[0] + high[0]) / 2, (low[1] + high[1]) / 2];
  const ops: Record<typeof step, Sent[]> = {
    hole_cut: [
      { op: 'block', shape: 'cylinder', size: [4, 4, 40], at: [x, y, 0], hole: true },
      { op: 'hole_cut' },
    ],
    joint: [{ op: 'joint', id, kind: 'hole', at: [x, y, high[2]], normal: [0, 0, 1], dia: 3, depth: 9 }],
    round: [{ op: 'round', ids: [id], radius: 0.3 }],
    deform: [{ op: 'deform', ids: [id], kind: 'bend', axis: 'x', amount: 20 }],
  };
  const [changed] = (await apply(...ops[step])).parts;
  expect(changed).toMatchObject({ id, kind: 'design', byHand: true, design: { part: 'name_keychain' } });
  const [anew] = (await apply({ op: 'part_update', id, params: {} })).parts;
  expect(anew!.byHand).toBeUndefined();
  expect(anew!.high[0] - anew!.low[0]).toBeCloseTo(high[0] - low[0]);
  expect((await printed()).open).toBe(0);

  // The joined part is more than the design. Its settings are gone, because changing them would remove the box.
  const box = (await apply({ op: 'add', shape: 'box' })).parts.at(-1)!;
  const [joined] = (await apply({ op: 'join', ids: [id, box.id] })).parts;
  expect(joined!.design).toBeUndefined();
});

test('a part can still be sculpted if an earlier version lost its sculpted layers', async () => {
  await send('reset');
  const { id } = (await apply(box)).parts[0]!;
  const strokes = (name: string) =>
    ({ op: 'sculpt_layers', id, names: [name], amounts: [1], blob: bytes(Array(24).fill(1)) }) as Edit;
  await apply(strokes('Nose'));
  const path = file('sculpted.blend');
  await send('edit_snapshot', { path });
  writeFileSync(path, readFileSync(path, 'latin1').replaceAll('strokes Nose', 'another name'), 'latin1');
  const { parts } = await send('edit_open', { path });
  expect((parts as ScenePart[])[0]!.strokes).toBeUndefined();
  expect((await apply(strokes('Ear'))).parts[0]!.strokes).toEqual([{ name: 'Ear', amount: 1 }]);
});

test('parts that were changed by hand are still marked after opening the file', async () => {
  await send('reset');
  const placed = await apply(
    { op: 'part', part: 'pet_treat_jar_with_name', params: {}, plate: true },
    { op: 'add', shape: 'text', text: 'Ann' },
    { op: 'add', shape: 'text', text: 'Bo' },
    { op: 'part', part: 'name_keychain', params: {}, plate: true },
  );
  const [jar, ann] = placed.parts.map(({ id }) => id);
  const dent = (id: string): Edit => ({ op: 'verts', id, blob: movedPoints([0], [1, 2, 3]) });
  await apply(dent(jar!), dent(ann!));
  const path = file('dented.blend');
  await send('blend', { path });
  const { parts } = await send('edit_open', { path });
  expect((parts as ScenePart[]).map(({ byHand }) => byHand)).toEqual([true, true, undefined, undefined]);
});

test('clothes that were changed by hand stay marked in every pose', async () => {
  await send('parts_starter', { starter: 'body_hero' });
  const { parts } = await apply();
  const [figure, changed, other] = parts;
  await apply({ op: 'verts', id: changed!.id, blob: movedPoints([0], [1, 2, 3]) });
  const posed = await apply({ op: 'pose', id: figure!.id, pose: 'wave' });
  const isMarked = (id: string) => posed.parts.find((part) => part.id === id)!.byHand;
  expect(isMarked(changed!.id)).toBe(true);
  expect(isMarked(other!.id)).toBeUndefined();
});

test('the words and the font of a text can be changed in place', async () => {
  await send('reset');
  const [hello] = (await apply({ op: 'add', shape: 'text', text: 'Helo', at: [5, 6, 0], color: '#d8392b' }))
    .parts;
  const { id } = hello!;
  const [mended] = (await apply({ op: 'cad_rebuild', id, values: { text: 'Hello' } })).parts;
  expect(mended).toMatchObject({
    id,
    name: 'Hello',
    colors: ['#d8392b'],
    letters: { text: 'Hello' },
  });
  expect(mended!.high[0]).toBeGreaterThan(hello!.high[0]);
  expect(mended!.byHand).toBeUndefined();
  const [script] = (await apply({ op: 'cad_rebuild', id, values: { font: 'pacifico' } })).parts;
  expect(script!.faces).not.toBe(mended!.faces);
});

test.each<[string, Sent, (id: string) => Sent]>([
  [
    'a name with other words',
    { op: 'add', shape: 'text', text: 'Anna' },
    (id) => ({ op: 'cad_rebuild', id, values: { text: 'Peggy' } }),
  ],
  [
    'a design with other settings',
    { op: 'part', part: 'fairy_door_name', params: {} },
    (id) => ({ op: 'part_update', id, params: { high: 170 } }),
  ],
  ['a box made rounder', box, (id) => ({ op: 'subdiv', ids: [id], levels: 2 })],
])('%s stays on the plate if it was put upright there', async (_, first, change) => {
  await send('reset');
  const { id } = (await apply(first)).parts[0]!;
  const upright = [1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, 0, 0, 1];
  await apply({ op: 'xform', items: [{ id, matrix: upright }] });
  await apply({ op: 'align', ids: [id], axis: 'z', to: 'plate' });
  expect((await apply(change(id))).parts[0]!.low[2]).toBeCloseTo(0);
});

test('parts that stand on each other are put on the plate together, and stay there with another name', async () => {
  await send('reset');
  const base = { ...box, size: [120, 20, 3], at: [0, 0, 10] };
  const upright = [2.5, 0, 0, 0, 0, 0, -2.5, 0, 0, 2.5, 0, 27.8, 0, 0, 0, 1];
  const hole = { op: 'block', shape: 'box', size: [4, 4, 30], at: [50, 0, 5], hole: true } as const;
  const [plate, name, drill] = (
    await apply(base, { op: 'add', shape: 'text', text: 'Anna', at: [0, 0, 0] }, hole)
  ).parts.map(({ id }) => id);
  const ids = [plate, name, drill];
  const built = await apply({ op: 'xform', items: [{ id: name, matrix: upright }] });
  const heights = (made: Applied) => made.parts.map(({ low }) => low[2]!);
  const down = await apply({ op: 'align', ids, axis: 'z', to: 'plate' });
  expect(heights(down)).toEqual(heights(built).map((z) => expect.closeTo(z - 10)));
  // Letters with tails stand on the base with their tails. In names without tails, the other letters stand on it.
  for (const [text, foot] of [
    ['Jörg', 3],
    ['Lisa', 2.6],
    ['Emma', 2.6],
  ] as const) {
    const other = await apply({ op: 'cad_rebuild', id: name, values: { text } });
    expect(heights(other).slice(0, 2), text).toEqual([expect.closeTo(0), expect.closeTo(foot, 1)]);
  }
});

test.each<[string, (id: string, place: number[]) => Sent, rise: number]>([
  ['settings', (id) => ({ op: 'cad_rebuild', id, values: { thick: 3 } }), -1],
  ['settings', (id) => ({ op: 'cad_rebuild', id, values: { thick: 5 } }), 1],
  [
    'size',
    (id, [x, y]) => ({
      op: 'xform',
      items: [{ id, matrix: [1, 0, 0, x, 0, 1, 0, y, 0, 0, 0.5, 0, 0, 0, 0, 1] }],
    }),
    -2,
  ],
  [
    'size',
    (id, [x, y]) => ({
      op: 'xform',
      items: [{ id, matrix: [1, 0, 0, x, 0, 1, 0, y, 0, 0, 2, 0, 0, 0, 0, 1] }],
    }),
    4,
  ],
  ['an adjustable change', (id) => ({ op: 'mod_add', id, kind: 'thicken', settings: { thickness: 2 } }), 2],
  ['stretching', (id) => ({ op: 'deform', ids: [id], kind: 'stretch', axis: 'z', amount: 1.5 }), 2],
])(
  'a name moves with the top of its base when %s makes the base thinner or thicker',
  async (_, change, rise) => {
    await send('reset');
    const [plate] = (await apply({ op: 'cad_new', kind: 'plate', values: { wide: 120, thick: 4 } })).parts;
    const place = [0, 1].map((i) => (plate!.low[i]! + plate!.high[i]!) / 2);
    await apply(
      { op: 'add', shape: 'text', text: 'Anna', at: [...place, 3.8] },
      { op: 'add', shape: 'text', text: 'Beside' },
    );
    const made = await apply(change(plate!.id, place));
    expect(made.parts.map(({ low }) => low[2])).toEqual([0, 3.8 + rise, 0].map((z) => expect.closeTo(z)));
  },
);

test('a name stays on its base when that was made thicker, then turned, and gets wider', async () => {
  await send('reset');
  const [base] = (await apply({ ...box, size: [80, 30, 3] }, { op: 'add', shape: 'text', at: [0, 0, 6] }))
    .parts;
  const [c, s] = [Math.cos(0.4), Math.sin(0.4)];
  const place = (wide: number) => ({
    op: 'xform' as const,
    items: [{ id: base!.id, matrix: [wide * c, -wide * s, 0, 0, s, c, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1] }],
  });
  await apply(place(1));
  const { parts } = await apply(place(1.5));
  expect(parts[0]!.high).toEqual(
    [1.5 * (40 * c + 15 * s), 40 * s + 15 * c, 6].map((v) => expect.closeTo(v, 2)),
  );
  expect(parts[1]!.low[2]).toBeCloseTo(6);
});

const sized = (id: string, by: number, x = 0, high = by) => ({
  id,
  matrix: [by, 0, 0, x, 0, by, 0, 0, 0, 0, high, 0, 0, 0, 0, 1],
});

test('a table top rises with its legs, however far it reaches out over them', async () => {
  await send('reset');
  const leg = { ...box, shape: 'cylinder', size: [5, 5, 30] };
  const ends = [-20, 20];
  const { parts } = await apply(...ends.map((x) => ({ ...leg, at: [x, 0, 0] })), {
    ...box,
    size: [60, 40, 4],
    at: [0, 0, 30],
  });
  const made = await apply({ op: 'xform', items: ends.map((x, i) => sized(parts[i]!.id, 1, x, 2)) });
  expect(made.parts[2]!.low[2]).toBeCloseTo(60);
});

test('a block comes down with its base, even if the base no longer reaches under its corners', async () => {
  await send('reset');
  const { parts } = await apply({ ...box, size: [60, 40, 8] }, { ...box, size: [40, 30, 10], at: [0, 0, 8] });
  const made = await apply({ op: 'xform', items: [sized(parts[0]!.id, 0.5)] });
  expect(made.parts[1]!.low[2]).toBeCloseTo(4);
});

test('a name on the base of a tree stays there when the tree grows over it', async () => {
  await send('reset');
  const { parts } = await apply(
    { ...box, size: [60, 40, 4] },
    { ...box, size: [4, 4, 40] },
    { ...box, size: [20, 20, 10], at: [0, 0, 30] },
  );
  const [{ id }] = parts as [ScenePart];
  const tree = { op: 'union', id, with: parts.slice(1).map((part) => part.id) } as const;
  await apply(tree, { ...box, size: [4, 4, 2], at: [14, 0, 4] });
  expect((await apply({ op: 'xform', items: [sized(id, 2)] })).parts[1]!.low[2]).toBeCloseTo(8);
});

test('a part that is tipped up on a base stands on it, and one that hangs free turns around its middle', async () => {
  await send('reset');
  const flat = { ...box, size: [30, 10, 4] };
  const { parts } = await apply(
    { ...box, size: [80, 30, 5] },
    { ...flat, at: [-20, 0, 5] },
    { ...flat, at: [20, 0, 5] },
    { ...flat, at: [0, 0, 30] },
  );
  const upright = (x: number, z: number) => [1, 0, 0, x, 0, 0, -1, 2, 0, 1, 0, z, 0, 0, 0, 1];
  const items = [upright(-20, 7), upright(20, 7), upright(0, 32)].map((matrix, i) => ({
    id: parts[i + 1]!.id,
    matrix,
  }));
  const made = await apply({ op: 'xform', items });
  expect(made.parts.map(({ low }) => low[2])).toEqual([0, 5, 5, 27].map((z) => expect.closeTo(z)));
});

test.each<[string, Sent]>([
  ['mirrored top to bottom', { op: 'mirror', axis: 'z' }],
  ['bent', { op: 'deform', kind: 'bend', axis: 'z', amount: 45 }],
])('parts of different heights that are %s together stay on what they stood on', async (_, change) => {
  await send('reset');
  const { parts } = await apply(
    { ...box, size: [30, 30, 5], at: [80, 0, 0] },
    box,
    { ...box, size: [20, 20, 10], at: [40, 0, 0] },
    { ...box, size: [20, 20, 10], at: [80, 0, 5] },
  );
  const made = await apply({ ...change, ids: parts.slice(1).map(({ id }) => id) });
  expect(made.parts.map(({ low }) => low[2])).toEqual([0, 0, 0, 5].map((z) => expect.closeTo(z)));
});

test('blocks on the steps of a base still stand on them when the base is mirrored', async () => {
  await send('reset');
  const high = { ...box, size: [40, 30, 15], at: [-20, 0, 0] };
  const [base, step] = (await apply({ ...box, size: [80, 30, 5] }, high)).parts.map(({ id }) => id);
  await apply({ op: 'union', id: base, with: [step] });
  const small = { ...box, size: [10, 10, 4] };
  await apply({ ...small, at: [20, 0, 5] }, { ...small, at: [-20, 0, 15] });
  const { parts } = await apply({ op: 'mirror', ids: [base], axis: 'x' });
  expect(parts.map(({ low }) => low[2])).toEqual([0, 15, 5].map((z) => expect.closeTo(z)));
});

test('repeating a part again adds no copies where there are some already', async () => {
  await send('reset');
  const ids = [(await apply(box)).parts[0]!.id];
  const corners = async (fields: Record<string, unknown>) => {
    const { parts } = await apply({ op: 'repeat', ids, axis: 'x', step: 2, ...fields });
    return parts.filter(({ high }) => high[2] > 30).map(({ low }) => low.map((v) => Math.round(v)).join());
  };
  // This plate is no copy, although its middle is where a copy's would be.
  await apply({ ...box, size: [90, 90, 5], at: [22, 0, 0] });
  await corners({ kind: 'line', count: 2 });
  expect(await corners({ kind: 'line', count: 3 })).toEqual(['-10,-15,0', '12,-15,0', '34,-15,0']);
  expect((await corners({ kind: 'line', count: 3 })).slice(3)).toEqual(['56,-15,0', '78,-15,0', '100,-15,0']);
  // Rows that run from front to back are put side by side, too.
  const grid = await corners({ kind: 'grid', axis: 'y', count: 2, rows: 3 });
  expect(grid.slice(6)).toEqual(['-10,17,0', '12,17,0', '34,17,0']);
  const circle = { op: 'repeat', ids, kind: 'circle', axis: 'z', count: 3 };
  await apply(circle as Sent);
  expect(await refused('edit_apply', { ops: [circle] })).toMatch(/there already/);
});

test('a part stays on the plate when it is stretched together with its uncut hole', async () => {
  await send('reset');
  const hole = { op: 'block', shape: 'cylinder', size: [8, 8, 60], at: [0, 0, -10], hole: true } as const;
  const ids = (await apply(box, hole)).parts.map(({ id }) => id);
  const made = await apply({ op: 'deform', ids, kind: 'stretch', axis: 'z', amount: 1.5 });
  expect(made.parts[0]!.low[2]).toBeCloseTo(0);
});

test('a name stays on the front of a box that gets deeper, and a block beside the box does not move', async () => {
  await send('reset');
  const upright = [1, 0, 0, 0, 0, 0, -1, -9, 0, 1, 0, 10, 0, 0, 0, 1];
  const [block, name] = (
    await apply(
      { ...box, size: [80, 20, 40] },
      { op: 'add', shape: 'text', text: 'Anna', at: [0, 0, 0] },
      { ...box, size: [20, 20, 10], at: [50, 0, 0] },
    )
  ).parts.map(({ id }) => id);
  const before = await apply({ op: 'xform', items: [{ id: name, matrix: upright }] });
  const after = await apply({
    op: 'xform',
    items: [{ id: block, matrix: [1.5, 0, 0, 0, 0, 1.5, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1] }],
  });
  const moved = after.parts.map(({ low }, i) =>
    low.map((v, k) => Math.round(v - before.parts[i]!.low[k]!) + 0),
  );
  expect(moved.slice(1)).toEqual([
    [0, -5, 0],
    [0, 0, 0],
  ]);
});

test('a board holds on to the walls that it lies on crosswise', async () => {
  await send('reset');
  const wall = { ...box, size: [5, 60, 30] };
  const built = await apply(
    { ...wall, at: [-20, 0, 0] },
    { ...wall, at: [20, 0, 0] },
    { ...box, size: [60, 40, 5], at: [0, 0, 30] },
  );
  expect((await send('check')).in_the_air).toEqual([]);
  const ids = built.parts.map(({ id }) => id);
  const down = await apply({ op: 'align', ids, axis: 'z', to: 'plate' });
  expect(down.parts.map(({ low }) => low[2])).toEqual([0, 0, 30].map((z) => expect.closeTo(z)));
});

test('only blocks that stand on a plate move with its top, together with their own holes', async () => {
  await send('reset');
  const { parts } = await apply({ op: 'cad_new', kind: 'plate', values: { wide: 100, deep: 60, thick: 10 } });
  const { id } = parts[0]!;
  const drill = { op: 'block', shape: 'cylinder', size: [4, 4, 60], hole: true } as const;
  const small = { ...box, size: [6, 6, 20] };
  const lifted = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 20, 0, 0, 0, 1];
  const before = await apply(
    { op: 'xform', items: [{ id, matrix: lifted }] },
    { ...small, at: [0, 0, 30] },
    { ...drill, size: [4, 4, 10], at: [0, 0, 45] },
    { ...drill, at: [20, 0, 0] },
    { ...small, size: [6, 6, 30], at: [-20, 0, 10] },
    { ...small, at: [-40, 0, 0] },
    { ...small, size: [6, 2, 6], at: [0, -30, 22] },
    { ...drill, size: [4, 4, 6], at: [40, 0, 27] },
  );
  const after = await apply({ op: 'cad_rebuild', id, values: { thick: 12 } });
  const rose = after.parts.map(({ low }, i) => Math.round(low[2]! - before.parts[i]!.low[2]!) + 0);
  // How far these parts rose, in this order: the plate; a block on it, and the hole in that block; a hole through the
  // plate; a peg through it; a block below it; a block on its front; a hole sunk into its top.
  expect(rose).toEqual([0, 2, 2, 0, 0, 0, 0, 2]);
});

test('a block that stands only half on a changed floor stays where it is', async () => {
  await send('reset');
  const { parts } = await apply({ op: 'cad_new', kind: 'box', values: { wall: 2 } });
  const [x, y] = [0, 1].map((i) => (parts[0]!.low[i]! + parts[0]!.high[i]!) / 2);
  const { id } = parts[0]!;
  // The block stands half in the box and half in its lid. Only one of the two gets another floor.
  await apply({ ...box, size: [50, 30, 5], at: [x, y, 2] });
  const after = await apply({ op: 'cad_rebuild', id, values: { wall: 3 } });
  expect(after.parts[1]!.low[2]).toBeCloseTo(2);
});

test('the next sign on the plate makes room for one that gets longer, with the name that is on it', async () => {
  await send('reset');
  const plate = { op: 'cad_new', kind: 'plate', values: { wide: 40, deep: 20, thick: 4 } } as const;
  const { id, low, high } = (await apply(plate)).parts[0]!;
  const at = [(low[0]! + high[0]!) / 2, (low[1]! + high[1]!) / 2, 4];
  const name = (await apply({ ...box, size: [10, 10, 2], at })).select![0]!;
  const before = await apply({ op: 'duplicate', ids: [id, name], by: [45, 0, 0] });
  const moved = async (wide: number) => {
    const { parts } = await apply({ op: 'cad_rebuild', id, values: { wide } });
    return parts.map((part, i) => part.low.map((v, k) => Math.round(v - before.parts[i]!.low[k]!) + 0));
  };
  // The signs are 5 mm apart, and the first one grows to both sides. At a width of 48 mm it doesn't reach the second.
  expect((await moved(48)).slice(1)).toEqual(Array(3).fill([0, 0, 0]));
  expect((await moved(60)).slice(1)).toEqual([[0, 0, 0], ...Array(2).fill([15, 0, 0])]);
});

test("a name's modifiers also fit the next name", async () => {
  const bent = async (...ops: ((id: string) => Sent)[]) => {
    await send('reset');
    let [part] = (await apply({ op: 'add', shape: 'text', text: 'Anna' })).parts;
    for (const op of ops) [part] = (await apply(op(part!.id))).parts;
    return part!.high.map((high, i) => high - part!.low[i]!);
  };
  const word = (id: string): Sent => ({ op: 'cad_rebuild', id, values: { text: 'Maximilian' } });
  const bend = (id: string): Sent => ({
    op: 'mod_add',
    id,
    kind: 'bend',
    settings: { axis: 'x', angle: 90 },
  });
  const [before, after] = [await bent(bend, word), await bent(word, bend)];
  before.forEach((size, i) => expect(size).toBeCloseTo(after[i]!, 1));
  const repeat = (id: string): Sent => ({ op: 'mod_add', id, kind: 'array', settings: { count: 3 } });
  expect((await bent(repeat, word))[0]).toBeCloseTo((await bent(word, repeat))[0]!, 1);
});

test('the letters of a smoothed name stay as thick when it gets more words', async () => {
  for (const font of ['montserrat', 'pacifico']) {
    await send('reset');
    const [id] = (await apply({ op: 'add', shape: 'text', text: 'Ann', font })).select!;
    await apply({ op: 'mod_add', id, kind: 'smooth' });
    const { volume } = await printed();
    await apply({ op: 'cad_rebuild', id, values: { text: 'Ann Ann Ann Ann Ann Ann' } });
    expect((await printed()).volume / volume, font).toBeCloseTo(6, 1);
  }
});

test('this file tests every edit operation', () => {
  expect([...tried].toSorted()).toEqual(Object.keys(FIELDS).toSorted());
});

test.each([
  [{ op: 'difference', id: 'A', with: ['B'] }, "These parts don't overlap, so there's nothing to take away."],
  [{ op: 'cut', at: [0, 0, 99], normal: [0, 0, 1], join: 'flat' }, "That cut doesn't go through the model."],
  [{ op: 'rename', id: 'nobody', name: 'x' }, "That part isn't there anymore."],
  [{ op: 'remesh', ids: ['A'], size: 0.001 }, /too fine/],
  [{ op: 'color', ids: ['A'], color: 'red' }, /color/],
  [{ op: 'color', ids: ['A'] }, /lacks a setting: color/],
  [{ op: 'rename', id: 'A', name: 'x', extra: 1 }, /unknown setting/],
  [{ op: 'xform', items: [{ id: 'A', matrix: [1, 2] }] }, /items/],
  [{ op: 'part', part: 'led_name_sign', params: { name: '李' } }, /No font here has these letters/],
  [{ op: 'part', part: 'led_name_sign', params: { name: ' ' } }, /"Name" is empty/],
  [
    { op: 'part', part: 'gift_name_tags', params: { names: 'A,B,C\nD,E,F,G,H,I,Jo,Kim' } },
    'Only 9 names fit. Left over: Jo, Kim.',
  ],
  [
    { op: 'part', part: 'led_name_sign', params: { name: '12.06.2026, Ann' } },
    'Only 12 letters fit. Shorten it: "Ann" is left over.',
  ],
] as const)('refuses %j with a plain sentence', async (op, sentence) => {
  await send('reset');
  const { parts } = await apply(box, { ...box, at: [90, 0, 0] });
  const text = JSON.stringify(op)
    .replaceAll('"A"', `"${parts[0]!.id}"`)
    .replaceAll('"B"', `"${parts[1]!.id}"`);
  expect(await refused('edit_apply', { ops: [JSON.parse(text)] })).toMatch(sentence);
});
