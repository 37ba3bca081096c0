import { expect, test, vi } from 'vitest';
import type { Edit, ScenePart } from '../../editor/core/contract.js';
import { takeIn } from '../core/parts.js';
import { slants } from '../core/place.js';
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

/** One triangle a part, as the engine writes it; `more` is what its material has besides a color. */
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
  const before = takeIn(pictured, records);
  const [{ surface }] = before;
  expect(surface.looks[surface.colors[0]].picture).toBeDefined();
  expect(surface.looks.slice(0, 2)).toEqual(colors.map((color) => ({ color })));
  // A new one with every change elsewhere would fill the memory.
  expect(takeIn(pictured, records, before)[0].surface).toBe(surface);
  // Paint lies on faces, and the engine just split these.
  expect(takeIn(pictured, [{ ...records[0], faces: 2 }], before)[0].surface).not.toBe(surface);
});

test('two colors of a part that were made alike can be told apart again', () => {
  const [{ surface }] = takeIn(glb(['a'], [], undefined, 2), [
    { ...record('a'), colors: ['#ff0000', '#ff0000'] },
  ]);
  expect([...surface.colors]).toEqual([0, 1]);
});

test('a part that is kept for Undo doesn’t hold the whole model in memory', () => {
  const [{ surface }] = takeIn(glb(['a']), [record('a')]);
  expect(surface.places.buffer.byteLength).toBe(36);
});

test('quick edits wait for the next engine step, survive its refusal, and are one undo step each', async () => {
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
  expect(editing.parts.map(({ record: { low, colors } }) => [low[0], colors[0]])).toEqual([
    [5, '#ff0000'],
    [0, '#0000ff'],
  ]);
  expect(editApply).not.toHaveBeenCalled();

  const join: Edit = { op: 'join', ids: ['a', 'b'] };
  editApply.mockResolvedValueOnce({ ok: false, error: 'No.' });
  expect(await editing.apply([join], 'Joining…')).toMatchObject({ ok: false, error: 'No.' });
  expect(editing.unsaved).toBe(2);

  let done: (answer: unknown) => void = () => {};
  editApply.mockReturnValueOnce(new Promise((end) => (done = end)));
  const joining = editing.apply([join], 'Joining…');
  // Nothing may slip in between: the answer wouldn't know of it.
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

  // From here it goes another way, on the first snapshot.
  editing.remove(['b']);
  expect(editing.canRedo).toBe(false);
  editApply.mockResolvedValueOnce(answer(2, ['a']));
  await editing.apply([{ op: 'duplicate', ids: ['a'] }], 'Making a copy…');
  expect(editApply.mock.lastCall!.slice(0, 2)).toEqual(['s', 0]);
});

test('a mode gets the faces that the one before it is still asking for', async () => {
  const editOpen = () => Promise.resolve({ ...answer(0, ['a']), sid: 's' });
  const data = new Uint8Array(Uint32Array.of(0x4d4d4c50, 0, 0, 0, 0, 0, 0, 0).buffer);
  vi.stubGlobal('plm', { t3d: { editOpen, editMesh: () => Promise.resolve({ ok: true, data }) } });
  const opened = await Editing.open('m.blend', () => {});
  if (!opened.ok) throw new Error(opened.error);
  const { editing } = opened;
  const both = [editing.editable('a'), editing.editable('a')];
  expect(await Promise.all(both)).toEqual([{ ok: true }, { ok: true }]);
});

test('a part whose faces were looked at, and not changed, shows its picture again', async () => {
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

test('Undo pressed in the middle of a step takes that step back, and none after saving', async () => {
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

test('what stands on a base comes along with its new height, and what is done meanwhile is not lost', async () => {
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

  // Tipped: now it is 1 mm high.
  const upright = [1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, 0, 0, 1];
  editing.place(() => [{ id: 'name', matrix: at(0.5) }]);
  expect(editApply).not.toHaveBeenCalled();
  editing.place(() => [{ id: 'base', matrix: upright }]);
  editing.place(([, name]) => [{ id: 'name', matrix: name.matrix.with(3, 3) }]);
  editing.remove(['base']);
  // It is still in view.
  editing.color(['base'], '#00ff00');
  // Where the name was put first says what it stands on.
  expect(editApply.mock.lastCall![2]).toEqual([
    { op: 'xform', items: [{ id: 'name', matrix: at(0.5) }] },
    { op: 'xform', items: [{ id: 'base', matrix: upright }] },
  ]);
  answers[0]();
  await expect.poll(() => editing.parts.map(({ record: { low } }) => low)).toEqual([[3, 0, 2]]);
  expect(editing.now.ops).toMatchObject([{ op: 'xform' }, { op: 'delete' }]);
});

test('the engine hears of a part that is turned over on another one before it goes elsewhere', async () => {
  const editApply = vi.fn(async (..._given: unknown[]) => answer(1, ['base', 'tile']));
  const editOpen = async () => ({ ...answer(0, ['base', 'tile']), sid: 's' });
  vi.stubGlobal('plm', { t3d: { editOpen, editApply } });
  const opened = await Editing.open('m.blend', () => {});
  if (!opened.ok) throw new Error(opened.error);
  const { editing } = opened;
  // It takes up the same room.
  const over = [1, 0, 0, 0, 0, -1, 0, 1, 0, 0, -1, 0, 0, 0, 0, 1];
  editing.place(() => [{ id: 'tile', matrix: over }]);
  editing.place(() => [{ id: 'tile', matrix: over.with(11, 20) }]);
  expect(editApply.mock.lastCall![2]).toEqual([{ op: 'xform', items: [{ id: 'tile', matrix: over }] }]);
  await editing.idle();
});

test('a figure that lost its hat shows at once as the engine makes it then', async () => {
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

test('a thickened part shows the size that it really has once it was made higher', async () => {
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

test('all that is done while the engine catches up takes its turn, saving too', async () => {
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
  // What the engine can't do, or what is stopped, isn't shown as done.
  editApply.mockResolvedValueOnce({ ok: false, error: 'Stopped. Nothing was changed.', stopped: true });
  nudge();
  await editing.idle();
  expect([editing.parts[0].matrix[3], editing.unsaved, editing.canRedo]).toEqual([0, 0, false]);

  nudge();
  nudge();
  editing.undo();
  nudge();
  nudge();
  expect(await editing.save()).toMatchObject({ ok: true });
  expect(editing.parts[0].matrix[3]).toBe(3);
});

test('widening a turned part keeps what is shown and what the engine gets the same', async () => {
  const editOpen = () => Promise.resolve({ ...answer(0, ['a']), sid: 's' });
  const editApply = vi.fn().mockResolvedValue(answer(1, ['a']));
  vi.stubGlobal('plm', { t3d: { editOpen, editApply } });
  const opened = await Editing.open('m.blend', () => {});
  if (!opened.ok) throw new Error(opened.error);
  const { editing } = opened;
  const turn = Math.SQRT1_2;
  // Turned by 45°, then twice as wide: a slant that a part can't have.
  const slant = [2 * turn, -2 * turn, 0, 3, turn, turn, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];
  editing.place(() => [{ id: 'a', matrix: slant }]);
  expect(editing.parts[0]).toMatchObject({ matrix: at(3) });
  expect(editing.parts[0].record.low[0]).toBeCloseTo(3 - 2 * turn);
  // Where it goes next builds on that.
  editing.place(() => [{ id: 'a', matrix: at(4) }]);
  editing.place(() => [{ id: 'a', matrix: at(5) }]);
  await editing.apply([], '');
  expect(editApply.mock.lastCall![2]).toEqual(
    [slant, at(5)].map((matrix) => ({ op: 'xform', items: [{ id: 'a', matrix }] })),
  );
});

test.each([
  ['a picture stays where it lies on a turned part that is widened', {}, false],
  ['a turned part with a tint gets just as wide as it was pulled', { color: '#00ff00' }, true],
])('%s', async (_, tint, slanted) => {
  const parts = [{ ...record('a'), layers: [{ id: 'l', name: 'Logo', on: true, amount: 1, ...tint }] }];
  vi.stubGlobal('plm', { t3d: { editOpen: async () => ({ ...answer(0, ['a']), parts, sid: 's' }) } });
  const opened = await Editing.open('m.blend', () => {});
  if (!opened.ok) throw new Error(opened.error);
  const { editing } = opened;
  // Upside down, turned by 45°, then twice as wide.
  editing.place(() => [{ id: 'a', matrix: [-2, 2, 0, 0, 1, 1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 1] }]);
  // It counts on the part's own space, which a slant would change.
  expect(slants((editing.now.ops[0] as Edit<'xform'>).items[0].matrix)).toBe(slanted);
});

test('a tipped part with a picture still stands on the plate once it is widened', async () => {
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

test('a part that was recolored or widened askew is painted and shaped as it is shown', async () => {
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

test('a setting that is typed is one step, passes over what came too fast, and lets nothing after it get lost', async () => {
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
  // Both begin with the model as it was before.
  expect(editApply.mock.calls.map(([, snap]) => snap)).toEqual([0, 0]);
  expect(editing.parts[0].record).toMatchObject({ colors: ['#00ff00'], low: [5, 0, 0] });
  editing.undo();
  editing.undo();
  expect(editing.now.snap).toBe(2);
  editing.undo();
  expect(editing.now.snap).toBe(0);
  expect(editing.canUndo).toBe(false);
});
