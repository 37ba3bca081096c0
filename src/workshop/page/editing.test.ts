import { expect, test, vi } from 'vitest';
import type { Edit, ScenePart } from '../../editor/core/contract.js';
import { readParts } from '../core/parts.js';
import { hasShear } from '../core/geometry.js';
import { Editing } from './editing.js';

const record = (id: string): ScenePart => ({
  id,
  name: id,
  kind: 'mesh',
  faces: 1,
  points: 3,
  low: [0, 0, 0],
  high: [1, 1, 0],
  colors: ['#ff0000'],
});

/** A model file like the engine's, with one triangle for each part. `more` is added to the material. */
function glb(ids: string[], places: number[][] = [], more?: object, pieces = 1): Uint8Array {
  const body = new Uint8Array(48);
  new Float32Array(body.buffer, 0, 9).set([0, 0, 0, 1, 0, 0, 0, 1, 0]);
  new Uint32Array(body.buffer, 36, 3).set([0, 1, 2]);
  const text = JSON.stringify({
    scenes: [{ nodes: [0] }],
    nodes: [
      { name: 'model', children: ids.map((_, i) => i + 1) },
      ...ids.map((name, i) => ({
        name,
        mesh: 0,
        ...(i in places && { matrix: [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, ...places[i], 1] }),
      })),
    ],
    meshes: [
      {
        primitives: Array(pieces).fill({
          attributes: { POSITION: 0, ...(more && { TEXCOORD_0: 0 }) },
          indices: 1,
          material: 0,
        }),
      },
    ],
    materials: [{ name: '#ff0000', ...more }],
    textures: [{ source: 0 }],
    images: [{ mimeType: 'image/png', bufferView: 0 }],
    accessors: [
      { bufferView: 0, componentType: 5126, count: 3 },
      { bufferView: 1, componentType: 5125, count: 3 },
    ],
    bufferViews: [{ byteLength: 36 }, { byteOffset: 36, byteLength: 12 }],
  });
  const head = new TextEncoder().encode(text.padEnd(Math.ceil(text.length / 4) * 4));
  const out = new Uint8Array(28 + head.length + body.length);
  new Uint32Array(out.buffer, 0, 5).set([0x46546c67, 2, out.length, head.length, 0x4e4f534a]);
  out.set(head, 20);
  out.set(body, 28 + head.length);
  return out;
}

const answer = (snap: number, ids: string[]) => ({
  ok: true,
  snap,
  glb: glb(ids),
  parts: ids.map(record),
  select: null,
  notes: [],
  info: {},
  msel: null,
});

const at = (x: number) => [1, 0, 0, x, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];

test('a part shows the picture it came with, and lists the colors it prints in', () => {
  const pictured = glb(['a'], [], { pbrMetallicRoughness: { baseColorTexture: { index: 0 } } });
  const colors = ['#ff0000', '#0000ff'];
  const records = [{ ...record('a'), colors }];
  const before = readParts(pictured, records);
  const [{ surface }] = before;
  expect(surface.looks[surface.colors[0]].picture).toBeDefined();
  expect(surface.looks.slice(0, 2)).toEqual(colors.map((color) => ({ color })));
  // A new surface after every change elsewhere would fill the memory.
  expect(readParts(pictured, records, before)[0].surface).toBe(surface);
  // The colors belong to faces, and the engine has just split these.
  expect(readParts(pictured, [{ ...records[0], faces: 2 }], before)[0].surface).not.toBe(surface);
});

test('a part with the same color twice still has two separate colors', () => {
  const [{ surface }] = readParts(glb(['a'], [], undefined, 2), [
    { ...record('a'), colors: ['#ff0000', '#ff0000'] },
  ]);
  expect([...surface.colors]).toEqual([0, 1]);
});

test('a part that is kept for Undo doesn’t hold the whole model in memory', () => {
  const [{ surface }] = readParts(glb(['a']), [record('a')]);
  expect(surface.places.buffer.byteLength).toBe(36);
});

test('quick edits wait for the next engine step, are kept if that fails, and are one undo step each', async () => {
  const editApply = vi.fn();
  vi.stubGlobal('plm', {
    t3d: { editOpen: () => Promise.resolve({ ...answer(0, ['a', 'b']), sid: 's' }), editApply },
  });
  const opened = await Editing.open('m.blend', () => {});
  if (!opened.ok) throw new Error(opened.error);
  const { editing } = opened;
  const [first] = editing.parts;

  editing.place(() => [{ id: 'a', matrix: at(5) }]);
  editing.color(['b'], '#0000ff');
  expect(editing.parts.map(({ record: { low, colors } }) => ({ left: low[0], color: colors[0] }))).toEqual([
    { left: 5, color: '#ff0000' },
    { left: 0, color: '#0000ff' },
  ]);
  expect(editApply).not.toHaveBeenCalled();

  const join: Edit = { op: 'join', ids: ['a', 'b'] };
  editApply.mockResolvedValueOnce({ ok: false, error: 'No.' });
  expect(await editing.apply([join], 'Joining…')).toMatchObject({ ok: false, error: 'No.' });
  expect(editing.unsaved).toBe(2);

  let done: (answer: unknown) => void = () => {};
  editApply.mockReturnValueOnce(new Promise((end) => (done = end)));
  const joining = editing.apply([join], 'Joining…');
  // No change is possible now, because the engine's answer wouldn't include it.
  expect(editing.remove(['a'])).toBe(false);
  done(answer(1, ['a']));
  await joining;
  expect(editApply).toHaveBeenLastCalledWith('s', 0, [
    { op: 'xform', items: [{ id: 'a', matrix: at(5) }] },
    { op: 'color', ids: ['b'], color: '#0000ff' },
    join,
  ]);

  expect(editing.parts).toHaveLength(1);
  editing.undo();
  editing.undo();
  expect(editing.parts[0].record.low[0]).toBe(5);
  editing.undo();
  expect(editing.parts[0]).toBe(first);
  expect(editing.unsaved).toBe(0);

  // From here on, the changes build on the first snapshot again.
  editing.remove(['b']);
  expect(editing.canRedo).toBe(false);
  editApply.mockResolvedValueOnce(answer(2, ['a']));
  await editing.apply([{ op: 'duplicate', ids: ['a'] }], 'Making a copy…');
  expect(editApply.mock.lastCall!.slice(0, 2)).toEqual(['s', 0]);
});

test('a mode gets a part’s faces even if the mode before it is still loading them', async () => {
  const editOpen = () => Promise.resolve({ ...answer(0, ['a']), sid: 's' });
  const data = new Uint8Array(Uint32Array.of(0x4d4d4c50, 0, 0, 0, 0, 0, 0, 0).buffer);
  vi.stubGlobal('plm', { t3d: { editOpen, editMesh: () => Promise.resolve({ ok: true, data }) } });
  const opened = await Editing.open('m.blend', () => {});
  if (!opened.ok) throw new Error(opened.error);
  const { editing } = opened;
  const both = [editing.editable('a'), editing.editable('a')];
  expect(await Promise.all(both)).toEqual([{ ok: true }, { ok: true }]);
});

test('a part shows its picture again if its faces were loaded but not changed', async () => {
  const pictured = glb(['a'], [], { pbrMetallicRoughness: { baseColorTexture: { index: 0 } } });
  const editOpen = () => Promise.resolve({ ...answer(0, ['a']), glb: pictured, sid: 's' });
  const data = new Uint8Array(Uint32Array.of(0x4d4d4c50, 0, 0, 0, 0, 0, 0, 0).buffer);
  const editMesh = vi.fn().mockResolvedValue({ ok: true, data });
  vi.stubGlobal('plm', { t3d: { editOpen, editMesh } });
  const opened = await Editing.open('m.blend', () => {});
  if (!opened.ok) throw new Error(opened.error);
  const { editing } = opened;
  const [{ surface }] = editing.parts;
  await editing.editable('a');
  editing.rename('a', 'Cup');
  editing.showPictures();
  expect(editing.parts[0]).toMatchObject({ record: { name: 'Cup' }, surface });
  const { parts } = editing;
  editing.showPictures();
  // Another list would be drawn anew.
  expect(editing.parts).toBe(parts);
  editing.undo();
  expect(editing.parts[0].surface).toBe(surface);
  await editing.editable('a');
  expect(editing.parts[0].surface.faces).toBeDefined();
  expect(editMesh).toHaveBeenCalledOnce();
});

test('Undo during a step undoes that step, and does nothing after saving', async () => {
  const answers: ((answer: unknown) => void)[] = [];
  const later = () => new Promise((done) => answers.push(done));
  const editOpen = () => Promise.resolve({ ...answer(0, []), sid: 's' });
  vi.stubGlobal('plm', { t3d: { editOpen, editApply: later, editSave: later } });
  const opened = await Editing.open('m.blend', () => {});
  if (!opened.ok) throw new Error(opened.error);
  const { editing } = opened;
  const adding = editing.apply([{ op: 'add', shape: 'box' }], 'Adding…');
  editing.undo();
  answers[0](answer(1, ['a']));
  await adding;
  await expect.poll(() => editing.parts).toHaveLength(0);
  editing.redo();
  expect(editing.parts).toHaveLength(1);

  const saving = editing.save();
  editing.undo();
  answers[1]({ ok: true, files: { blend: 'v2.blend' } });
  expect(await editing.idle()).toBe(false);
  await saving;
  expect(editing.now).toMatchObject({ parts: [{ id: 'a' }], saved: 'v2.blend' });
});

test('a part moves up with the base that it stands on, and edits made meanwhile are not lost', async () => {
  const name = (z: number) => ({ ...record('name'), low: [0, 0, z], high: [1, 1, z] });
  const first = { ...answer(0, ['base', 'name']), parts: [record('base'), name(0)], sid: 's' };
  const answers: (() => void)[] = [];
  const raised = {
    ...answer(1, []),
    glb: glb(
      ['base', 'name'],
      [
        [0, 0, 0],
        [0.5, 0, 2],
      ],
    ),
    parts: [record('base'), name(2)],
  };
  const editApply = vi.fn((..._given: unknown[]) => new Promise((done) => answers.push(() => done(raised))));
  vi.stubGlobal('plm', { t3d: { editOpen: () => Promise.resolve(first), editApply } });
  const opened = await Editing.open('m.blend', () => {});
  if (!opened.ok) throw new Error(opened.error);
  const { editing } = opened;

  // Tipped over, the base is 1 mm high.
  const upright = [1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, 0, 0, 1];
  editing.place(() => [{ id: 'name', matrix: at(0.5) }]);
  expect(editApply).not.toHaveBeenCalled();
  editing.place(() => [{ id: 'base', matrix: upright }]);
  editing.place(([, name]) => [{ id: 'name', matrix: name.matrix.with(3, 3) }]);
  editing.remove(['base']);
  // The base is still in view, so it can still be colored.
  editing.color(['base'], '#00ff00');
  // The engine gets the first position of the name too, because it shows what the name stands on.
  expect(editApply.mock.lastCall![2]).toEqual([
    { op: 'xform', items: [{ id: 'name', matrix: at(0.5) }] },
    { op: 'xform', items: [{ id: 'base', matrix: upright }] },
  ]);
  answers[0]();
  await expect.poll(() => editing.parts.map(({ record: { low } }) => low)).toEqual([[3, 0, 2]]);
  expect(editing.now.ops).toMatchObject([{ op: 'xform' }, { op: 'delete' }]);
});

test('a part that is turned over on another one is sent to the engine before its next move', async () => {
  const editApply = vi.fn(async (..._given: unknown[]) => answer(1, ['base', 'tile']));
  const editOpen = async () => ({ ...answer(0, ['base', 'tile']), sid: 's' });
  vi.stubGlobal('plm', { t3d: { editOpen, editApply } });
  const opened = await Editing.open('m.blend', () => {});
  if (!opened.ok) throw new Error(opened.error);
  const { editing } = opened;
  // Turned over, the tile takes up the same space.
  const over = [1, 0, 0, 0, 0, -1, 0, 1, 0, 0, -1, 0, 0, 0, 0, 1];
  editing.place(() => [{ id: 'tile', matrix: over }]);
  editing.place(() => [{ id: 'tile', matrix: over.with(11, 20) }]);
  expect(editApply.mock.lastCall![2]).toEqual([{ op: 'xform', items: [{ id: 'tile', matrix: over }] }]);
  await editing.idle();
});

test('the engine updates a figure as soon as its hat is removed', async () => {
  const parts = [record('figure'), { ...record('hat'), on: 'figure' }];
  const editOpen = async () => ({ ...answer(0, ['figure', 'hat']), parts, sid: 's' });
  const bare = { ...answer(1, ['figure']), parts: [{ ...record('figure'), high: [1, 2, 0] }] };
  vi.stubGlobal('plm', { t3d: { editOpen, editApply: async () => bare } });
  const opened = await Editing.open('m.blend', () => {});
  if (!opened.ok) throw new Error(opened.error);
  const { editing } = opened;
  editing.remove(['hat']);
  await editing.idle();
  expect(editing.parts.map(({ record: { high } }) => high)).toEqual([[1, 2, 0]]);
});

test('a thickened part that was made higher shows the size that the engine has measured', async () => {
  const mods = [{ id: 'm', kind: 'thicken', on: true, settings: { thickness: 2 } }];
  const thick = (high: number) => ({
    ...answer(0, ['a']),
    parts: [{ ...record('a'), high: [1, high, 0] as const, mods }],
  });
  const editApply = async () => thick(1.9);
  vi.stubGlobal('plm', { t3d: { editOpen: async () => ({ ...thick(1), sid: 's' }), editApply } });
  const opened = await Editing.open('m.blend', () => {});
  if (!opened.ok) throw new Error(opened.error);
  const { editing } = opened;
  editing.place(([{ matrix }]) => [{ id: 'a', matrix: matrix.with(5, 2) }]);
  await editing.idle();
  expect(editing.parts[0].record.high[1]).toBe(1.9);
});

test('edits and saving wait for their turn while the engine catches up', async () => {
  const supported = (x: number) => ({
    ...answer(0, []),
    glb: glb(['a', 's'], [[x, 0, 0]]),
    parts: [record('a'), { ...record('s'), kind: 'support' }],
  });
  const editApply = vi.fn(async (_sid: string, _snap: number, ops: Edit<'xform'>[]): Promise<unknown> =>
    supported(ops.at(-1)!.items[0].matrix[3]),
  );
  const editOpen = async () => ({ ...supported(0), sid: 's' });
  const editSave = async () => ({ ok: true, files: {} });
  vi.stubGlobal('plm', { t3d: { editOpen, editApply, editSave } });
  const opened = await Editing.open('m.blend', () => {});
  if (!opened.ok) throw new Error(opened.error);
  const { editing } = opened;
  const nudge = () => editing.place(([{ matrix }]) => [{ id: 'a', matrix: at(matrix[3] + 1) }]);
  // A change that the engine refuses, or that is stopped, isn't shown as done.
  editApply.mockResolvedValueOnce({ ok: false, error: 'Stopped. Nothing was changed.', stopped: true });
  nudge();
  await editing.idle();
  const { parts, unsaved, canRedo } = editing;
  expect({ x: parts[0].matrix[3], unsaved, canRedo }).toEqual({ x: 0, unsaved: 0, canRedo: false });

  nudge();
  nudge();
  editing.undo();
  nudge();
  nudge();
  expect(await editing.save()).toMatchObject({ ok: true });
  expect(editing.parts[0].matrix[3]).toBe(3);
});

test('a rotated part that is made wider looks the same in the view and in the engine', async () => {
  const editOpen = () => Promise.resolve({ ...answer(0, ['a']), sid: 's' });
  const editApply = vi.fn().mockResolvedValue(answer(1, ['a']));
  vi.stubGlobal('plm', { t3d: { editOpen, editApply } });
  const opened = await Editing.open('m.blend', () => {});
  if (!opened.ok) throw new Error(opened.error);
  const { editing } = opened;
  const turn = Math.SQRT1_2;
  // Rotated by 45°, then twice as wide. That is a shear, which a part can't keep.
  const slant = [2 * turn, -2 * turn, 0, 3, turn, turn, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];
  editing.place(() => [{ id: 'a', matrix: slant }]);
  expect(editing.parts[0]).toMatchObject({ matrix: at(3) });
  expect(editing.parts[0].record.low[0]).toBeCloseTo(3 - 2 * turn);
  // The next position builds on that.
  editing.place(() => [{ id: 'a', matrix: at(4) }]);
  editing.place(() => [{ id: 'a', matrix: at(5) }]);
  await editing.apply([], '');
  expect(editApply.mock.lastCall![2]).toEqual(
    [slant, at(5)].map((matrix) => ({ op: 'xform', items: [{ id: 'a', matrix }] })),
  );
});

test.each([
  ['a picture keeps its place on a rotated part that is made wider', {}, false],
  ['a rotated part with a tint gets exactly as wide as it was dragged', { color: '#00ff00' }, true],
])('%s', async (_, tint, slanted) => {
  const parts = [{ ...record('a'), layers: [{ id: 'l', name: 'Logo', on: true, amount: 1, ...tint }] }];
  vi.stubGlobal('plm', { t3d: { editOpen: async () => ({ ...answer(0, ['a']), parts, sid: 's' }) } });
  const opened = await Editing.open('m.blend', () => {});
  if (!opened.ok) throw new Error(opened.error);
  const { editing } = opened;
  // Upside down, rotated by 45°, then twice as wide.
  editing.place(() => [{ id: 'a', matrix: [-2, 2, 0, 0, 1, 1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 1] }]);
  // The picture's position is in the part's own coordinates, which a shear would change.
  expect(hasShear((editing.now.ops[0] as Edit<'xform'>).items[0].matrix)).toBe(slanted);
});

test('a tipped part with a picture still stands on the plate after it was made wider', async () => {
  const parts = [{ ...record('a'), layers: [{ id: 'l', name: 'Logo', on: true, amount: 1 }] }];
  vi.stubGlobal('plm', { t3d: { editOpen: async () => ({ ...answer(0, ['a']), parts, sid: 's' }) } });
  const opened = await Editing.open('m.blend', () => {});
  if (!opened.ok) throw new Error(opened.error);
  const { editing } = opened;
  const tip = Math.SQRT1_2;
  editing.place(() => [
    { id: 'a', matrix: [3 * tip, 0, 3 * tip, 0, 0, 1, 0, 0, -tip, 0, tip, tip, 0, 0, 0, 1] },
  ]);
  expect(editing.parts[0].record.low[2]).toBeCloseTo(0);
});

test('a part that was recolored or sheared is painted and sculpted as it is shown', async () => {
  const editOpen = () => Promise.resolve({ ...answer(0, ['a']), sid: 's' });
  const editApply = vi.fn().mockResolvedValue(answer(1, ['a']));
  const editMesh = vi.fn().mockResolvedValue({ ok: false });
  vi.stubGlobal('plm', { t3d: { editOpen, editApply, editMesh } });
  const changes: ((editing: Editing) => void)[] = [
    (editing) => editing.color(['a'], '#00ff00'),
    (editing) =>
      editing.place(() => [{ id: 'a', matrix: [2, -2, 0, 0, 1, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1] }]),
  ];
  for (const change of changes) {
    const opened = await Editing.open('m.blend', () => {});
    if (!opened.ok) throw new Error(opened.error);
    change(opened.editing);
    await opened.editing.editable('a');
    expect(editMesh).toHaveBeenLastCalledWith('s', 1, 'a');
  }
});

test('a typed setting is one undo step, skips values that come too fast, and loses no later edit', async () => {
  const answers: ((snap: number) => void)[] = [];
  const editApply = vi.fn(
    (..._given: unknown[]) => new Promise((done) => answers.push((snap) => done(answer(snap, ['a'])))),
  );
  vi.stubGlobal('plm', {
    t3d: { editOpen: () => Promise.resolve({ ...answer(0, ['a']), sid: 's' }), editApply },
  });
  const opened = await Editing.open('m.blend', () => {});
  if (!opened.ok) throw new Error(opened.error);
  const { editing } = opened;
  const type = (name: string, gesture = 'name') =>
    editing.adjust(gesture, { op: 'part_update', id: 'a', params: { name } }, 'Updating your design…');

  const all = type('M');
  void type('Mi');
  void type('Mia');
  editing.color(['a'], '#00ff00');
  editing.place(() => [{ id: 'a', matrix: at(5) }]);
  const saved = editing.settings().then(() => editing.now.snap);
  answers[0](1);
  await expect.poll(() => editApply).toHaveBeenCalledTimes(2);
  answers[1](2);
  await all;
  expect(await saved).toBe(2);
  expect(editApply.mock.calls.map(([, , ops]) => (ops as Edit<'part_update'>[])[0].params.name)).toEqual([
    'M',
    'Mia',
  ]);
  // Both values start from the model as it was before.
  expect(editApply.mock.calls.map(([, snap]) => snap)).toEqual([0, 0]);
  expect(editing.parts[0].record).toMatchObject({ colors: ['#00ff00'], low: [5, 0, 0] });
  editing.undo();
  editing.undo();
  expect(editing.now.snap).toBe(2);
  editing.undo();
  expect(editing.now.snap).toBe(0);
  expect(editing.canUndo).toBe(false);
});
