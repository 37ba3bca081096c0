/*
 * Plays random edits on a 3D model and collects what goes wrong. `room` builds a model with one
 * engine, saves it to a temporary folder and opens it in an `Editing`, whose calls reach a second
 * engine through `plm.t3d`. The actions then change what is shown, and `faults` has the engine
 * apply the same edits and compares both results. The current `session`, the current `editing` and
 * the list `wrong` are shared by them all. Saving replaces the first two, and `faults` empties the
 * list.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { Matrix4, Vector3 } from 'three';
import { PlainError } from '../../src/base/core/plain_error.js';
import { EditSession } from '../../src/editor/back/session.js';
import { movedPoints, type Edit } from '../../src/editor/core/contract.js';
import { Bridge, Refusal } from '../../src/engine/back/api.js';
import { findEngine } from '../../src/engine/back/find.js';
import { areaAround, painted, type Paintable } from '../../src/workshop/core/paint.js';
import { boxAround, withWornParts, readParts, type Part } from '../../src/workshop/core/parts.js';
import { middleOf, sizeOf } from '../../src/workshop/core/geometry.js';
import { shade } from '../../src/workshop/core/surface.js';
import { Editing } from '../../src/workshop/page/editing.js';
import { Chance, type Game, type Room } from './play.js';

/**
 * Random tests of the 3D Workshop's editor with the real 3D engine. The editor shows many changes at once and sends
 * them to the engine later. Both must get the same result: otherwise the engine would refuse the owner's work when it
 * is saved.
 */

const COLORS = ['#d8392b', '#2b6cd8', '#1a1a1a', '#ffffff'];
/**
 * Also goes into each starting model, and `faults` adds it again when no solid part is left to
 * pick.
 */
const BOX = { op: 'add', shape: 'box', size: [20, 30, 40], color: '#d8392b' } as const;
/** Functions that create the model a game starts with: an empty plate, a Library design, a figure or a scan. */
const MODELS: ((engine: Bridge, folder: string) => Promise<unknown>)[] = [
  async () => {},
  (engine) => engine.send({ cmd: 'edit_apply', ops: [{ op: 'part', part: 'name_keychain', params: {} }] }),
  (engine) => engine.send({ cmd: 'parts_starter', starter: 'body_woman' }),
  pictured,
];

/** Adds a box with a photo on each side, like a 3D scan. */
async function pictured(engine: Bridge, folder: string): Promise<void> {
  const file = (name: string) => join(folder, name);
  const photo = { raw: { width: 2, height: 1, channels: 3 } } as const;
  // Two pixels of three bytes each, one red and one blue.
  await sharp(Buffer.from([220, 30, 30, 20, 60, 200]), photo)
    .png()
    .toFile(file('photo.png'));
  writeFileSync(file('scan.mtl'), 'newmtl photo\nmap_Kd photo.png\n');
  const corners = ['0 0 0', '9 0 0', '9 9 0', '0 9 0', '0 0 9', '9 0 9', '9 9 9', '0 9 9'];
  // Each string is one side of the cube, and its digits are corner numbers, which OBJ counts from
  // 1. '4321' becomes `f 4/1 3/2 2/3 1/4`, with the photo's corner after each slash. The corners
  // run counterclockwise as seen from outside, so that the faces point outward.
  const sides = ['4321', '5678', '1265', '2376', '3487', '4158'];
  const lines = [
    'mtllib scan.mtl\nusemtl photo',
    ...corners.map((at) => `v ${at}`),
    'vt 0 0\nvt 1 0\nvt 1 1\nvt 0 1',
    ...sides.map((side) => `f ${[...side].map((corner, i) => `${corner}/${i + 1}`).join(' ')}`),
  ];
  writeFileSync(file('scan.obj'), lines.join('\n'));
  await engine.send({ cmd: 'user_import', path: file('scan.obj'), fmt: 'obj', name: 'Scan' });
  await engine.send({ cmd: 'user_import_finish', scale: 5 });
}

/** Changes that only the engine can calculate. `id` is the part to change, `other` another part if there is one. */
const TOOLS: ((chance: Chance, id: string, other: string, at: Vector3) => Edit)[] = [
  () => BOX,
  (_, id) => ({ op: 'duplicate', ids: [id] }),
  (chance, id) => ({ op: 'mirror', ids: [id], axis: chance.one(['x', 'y', 'z']) }),
  (chance, id, other) => ({ op: chance.one(['union', 'difference', 'intersect']), id, with: [other] }),
  (chance, id, _, at) => ({
    op: 'cut',
    ids: [id],
    at: [at.x, at.y, at.z],
    normal: chance.one([[0, 0, 1] as const, [1, 0, 0] as const]),
    join: 'pegs',
  }),
  (chance, id) => ({ op: 'round', ids: [id], radius: 0.6, edges: chance.one(['all', 'top']) }),
  (_, id) => ({ op: 'simplify', ids: [id], keep: 0.5 }),
  (chance, id) => ({ op: 'mod_add', id, kind: chance.one(['mirror', 'bevel', 'thicken', 'twist']) }),
  (_, id) => ({ op: 'tomesh', ids: [id] }),
  (chance, id) => ({ op: 'sculpt_levels', id, do: chance.one(['add', 'add', 'show', 'remove']), level: 0 }),
  (_, id) => ({ op: 'sculpt_cleanup', id, do: 'smooth' }),
  (chance, id) => ({
    op: 'mesh',
    id,
    do: chance.one(['extrude', 'delete', 'smooth', 'flip']),
    faces: [chance.whole(0, 5)],
  }),
  (_, id) => ({ op: 'align', ids: [id], axis: 'z', to: 'plate' }),
  (chance, id) => ({ op: 'deform', ids: [id], kind: chance.one(['bend', 'twist']), axis: 'z', amount: 45 }),
  (chance, id) => ({
    op: 'repeat',
    ids: [id],
    kind: chance.one(['line', 'grid', 'circle']),
    axis: 'x',
    count: 3,
  }),
  (_, id, other) => ({ op: 'scatter', id, on: other, count: 3 }),
  (_, _id, _other, at) => ({
    op: 'block',
    shape: 'cylinder',
    size: [5, 5, 90],
    at: at.toArray(),
    hole: true,
  }),
  () => ({ op: 'hole_cut' }),
  (_, id) => ({ op: 'remesh', ids: [id], size: 2 }),
  (_, id, other) => ({ op: 'join', ids: [id, other] }),
  (chance, id) => ({ op: 'paint_finish', ids: [id], finish: chance.one(['silk', 'wood']) }),
  (_, id, _other, { x, y, z }) => ({
    op: 'paint_image',
    id,
    width: 2,
    height: 1,
    at: [x, y, 2 * z],
    normal: [0, 0, 1],
    up: [0, 1, 0],
    size: 10,
    blob: Uint8Array.of(220, 30, 30, 255, 20, 60, 200, 255),
  }),
  (_, id) => ({ op: 'paint_flatten', id, colors: 4 }),
  (chance) => ({ op: 'cad_new', kind: chance.one(['box', 'gear', 'hinge']), values: {} }),
  () => ({ op: 'supports', on: true }),
];

/**
 * Returns the area in mm² that each color covers. Parts with a photo on them are left out, because photos aren't
 * printed in those colors.
 */
function colorAreas({ matrix, surface: { places, tris, colors, looks, uv } }: Part): Map<string, number> {
  const found = new Map<string, number>();
  // Parts keep their matrix row by row, while `fromArray` reads column by column, so it has to be
  // transposed.
  const to = new Matrix4().fromArray(matrix).transpose();
  const [a, b, c] = [new Vector3(), new Vector3(), new Vector3()];
  // With `uv` set the loop never starts, and the part gets an empty map.
  for (let t = 0; t < colors.length && !uv; t++) {
    // The corners are moved to their place in the model first, so that a resized part counts with
    // its real area. The three vectors are filled anew for each triangle, which is why the sum
    // below may change them.
    [a, b, c].forEach((corner, i) => corner.fromArray(places, 3 * tris[3 * t + i]!).applyMatrix4(to));
    const color = looks[colors[t]!]!.color.toLowerCase();
    // Half the length of the cross product is the triangle's area: sides of 20 and 30 at a right
    // angle give 300.
    found.set(color, (found.get(color) ?? 0) + b.sub(a).cross(c.sub(a)).length() / 2);
  }
  return found;
}

/** Returns the differences that an owner could see: in parts, colors or sizes. */
function differences(shown: readonly Part[], real: readonly Part[]): string[] {
  const listed = (parts: readonly Part[]) =>
    parts.map(({ record: { name, kind, colors } }) => `${name} (${kind}, ${colors.join(' ').toLowerCase()})`);
  // The order of the parts counts too. Beyond this check, both lists can be paired by index.
  if (String(listed(shown)) !== String(listed(real)))
    return [`the list shows ${listed(shown).join(', ')} and should show ${listed(real).join(', ')}`];
  return shown.flatMap((part, i) => {
    const realPart = real[i]!;
    const found: string[] = [];
    const compare = (what: string, actual: number, expected: number) => {
      // Allows for rounding with a fixed part and one percent: a size of 40 may be off by 0.42, an
      // area of 300 by 3.02.
      if (Math.abs(actual - expected) > 0.02 + 0.01 * Math.abs(expected))
        found.push(
          `${part.record.kind}: ${what} shows as ${actual.toFixed(2)} and should be ${expected.toFixed(2)}`,
        );
    };
    for (const side of ['low', 'high'] as const)
      part.record[side].forEach((at, axis) =>
        compare(`${side} ${'xyz'[axis]}`, at, realPart.record[side][axis]!),
      );
    const own = colorAreas(part);
    // An empty map means that the shown part has a photo or no faces, so there are no colors to
    // compare. Otherwise a color that only the engine's part has counts as 0 on the shown side.
    for (const [color, area] of colorAreas(realPart))
      if (own.size > 0) compare('a color', own.get(color) ?? 0, area);
    return found;
  });
}

export const room: Room = async (start) => {
  const folder = mkdtempSync(join(tmpdir(), 'pelmora-play-'));
  const exe = findEngine('');
  if (!exe) throw new Error('There is no 3D engine here. `npm test` fetches it on Linux.');
  // Callbacks and actions add to this list at any time, also between two checks. `faults` takes
  // everything out, so each problem is reported once.
  const wrong: string[] = [];

  // Turns a promise into an answer that never rejects: the result with `ok: true`, or the message
  // with `ok: false`.
  const answer = async <T extends object>(work: Promise<T>) => {
    try {
      return { ok: true as const, ...(await work) };
    } catch (error) {
      const { message, cause } = error as Error;
      // A `PlainError` is an ordinary answer, because random edits often ask for something
      // impossible. Other errors count as failures, and so does a `Refusal` with `fault` set.
      if (!(error instanceof PlainError) || (error instanceof Refusal && error.fault))
        wrong.push(`the engine failed: ${String(cause ?? message)}`);
      return { ok: false as const, error: message };
    }
  };
  // The functions below read this variable when they are called, so after a save they use the
  // newly opened session.
  let session: EditSession;
  const t3d = {
    editOpen: (src: string) => answer((session = new EditSession({ exe, src })).open()),
    editApply: (_: string, base: number, ops: readonly Edit[]) => answer(session.apply(base, ops)),
    editMesh: (_: string, base: number, id: string) =>
      answer(session.meshGet(base, id).then((data) => ({ data }))),
    editSave: (_: string, base: number, ops: readonly Edit[]) => answer(session.save(base, ops)),
  };
  // Must come before the first `open`, because `Editing` reaches the session through these
  // functions.
  Object.assign(globalThis, { plm: { t3d }, reportError: (error: Error) => wrong.push(String(error.stack)) });

  // This engine only prepares the file and quits before the editor opens it. The edits run in the
  // engine of the `EditSession`.
  const engine = new Bridge(exe);
  await engine.start();
  await engine.send({ cmd: 'reset' });
  await start.one(MODELS)(engine, folder);
  // Gives even the start that builds nothing two parts to work on.
  await engine.send({ cmd: 'edit_apply', ops: [BOX, { op: 'add', shape: 'text', text: 'Ada' }] });
  await engine.send({ cmd: 'blend', path: join(folder, 'model.blend') });
  await engine.quit();

  let editing: Editing;
  /**
   * The engine's result for each state of the model. After undo and redo, the engine must return the same result
   * again.
   */
  const engineResults = new WeakMap<object, readonly Part[]>();
  const open = async (path: string) => {
    const opened = await Editing.open(path, (_, failed) => {
      if (failed?.error) wrong.push(failed.error);
    });
    // Without an open model no action can go on, so this ends the game instead of adding to
    // `wrong`.
    if (!opened.ok) throw new Error(opened.error);
    editing = opened.editing;
  };
  await open(join(folder, 'model.blend'));

  // Supports are left out, so the actions never pick one as the part to change.
  const solid = () => editing.parts.filter(({ record }) => record.kind !== 'support');
  const anyPart = (chance: Chance) => chance.one(solid());
  const partOf = (id: string) => editing.parts.find((part) => part.id === id);
  // A refused edit isn't a fault here. Its error only becomes part of the text that describes the
  // action.
  const tool = async (op: Edit) => {
    const done = await editing.apply([op], '');
    // `JSON.stringify` drops keys whose value is undefined, which keeps the bytes of a picture out
    // of the text.
    return `${JSON.stringify(op, (key, value: unknown) => (key === 'blob' ? undefined : value))} ${done.ok ? '' : done.error}`;
  };
  /** Moves, turns or resizes a random part around its center, together with the clothes that it wears. */
  const change = (chance: Chance, by: Matrix4) => {
    const { id, record } = anyPart(chance);
    editing.place((all) => {
      const parts = withWornParts(all, [id]);
      const middle = new Vector3(...middleOf(boxAround(parts)!));
      // Read from right to left: the middle moves to the origin, the change happens there, and the
      // middle moves back. Widening by 1.5 around x = 10 takes a point at 20 to 25 and leaves the
      // middle alone. `negate` changes `middle` itself, so it has to come after the first
      // `setPosition`, which has already copied the values.
      const transform = new Matrix4()
        .setPosition(middle)
        .multiply(by)
        .multiply(new Matrix4().setPosition(middle.negate()));
      return parts.map((part) => {
        const matrix = transform.clone().multiply(new Matrix4().fromArray(part.matrix).transpose());
        // Back to row by row, as parts keep it.
        return { id: part.id, matrix: matrix.transpose().elements.slice() };
      });
    });
    return record.name;
  };
  /**
   * Prepares a part for the brushes, which need plain faces: shows its finest sculpting level and applies its
   * modifiers. Returns nothing if the engine refuses.
   */
  const preparePart = async ({ id, record }: Part, light = false) => {
    // Levels count from 0, so the finest is `count - 1`. With `light` the part stays on the level
    // that it shows, which `sculpt` needs to test changes on coarser levels.
    const { levels, mods } = record;
    if (levels && !light) await tool({ op: 'sculpt_levels', id, do: 'show', level: levels.count - 1 });
    if (mods?.length) await tool({ op: 'tomesh', ids: [id] });
    const answered = await editing.editable(id);
    // The part is looked up again, because the edits above can have replaced the one that was
    // passed in.
    return answered.ok ? (partOf(id) as Part & { surface: Paintable }) : undefined;
  };

  const actions: Game['actions'] = {
    move: async (chance) =>
      change(chance, new Matrix4().setPosition(chance.whole(-10, 10), chance.whole(-10, 10), 0)),
    async turn(chance) {
      const angle = chance.one([0.5, Math.PI / 2]);
      const way = new Matrix4();
      return change(chance, chance.is(0.5) ? way.makeRotationX(angle) : way.makeRotationZ(angle));
    },
    // Scales along the x axis of the model, not of the part. A part that was turned by 0.5 before
    // becomes skewed by this.
    widen: async (chance) => change(chance, new Matrix4().makeScale(chance.one([0.6, 1.5]), 1, 1)),
    async color(chance) {
      const { id, record } = anyPart(chance);
      const color = chance.one(COLORS);
      editing.color([id], color);
      return `${record.name} ${color}`;
    },
    async paint(chance) {
      const part = await preparePart(anyPart(chance));
      if (!part) return 'not ready';
      const { id, surface } = part;
      const color = chance.one(COLORS);
      const looks = [...surface.looks];
      let number = looks.findIndex((look) => look.color === color);
      // `push` returns the new length, so the index is one less: with two looks it returns 3, and
      // the new look has number 2.
      if (number < 0) number = looks.push({ color }) - 1;
      // A copy, so that the surface on display, which undo may bring back, keeps its colors.
      const faceColors = surface.faces.mesh.colors.slice();
      for (const face of areaAround(surface, shade(surface).around, chance.whole(0, faceColors.length - 1)))
        faceColors[face] = number;
      const next = painted(surface, faceColors, looks);
      const colors = next.looks.map((look) => look.color);
      // Colors and numbers both come from `next`, so that they match even if `painted` arranged
      // the looks differently. `slice` gives the numbers a buffer of their own, without other
      // bytes around them.
      const blob = new Uint8Array(next.faces.mesh.colors.slice().buffer);
      // The editor gets both the edit for the engine and the finished surface to show at once.
      // Both must describe the same result.
      editing.surface({ op: 'facemat', id, colors, blob }, next);
      return `${part.record.name} ${color}`;
    },
    async sculpt(chance) {
      let part = await preparePart(anyPart(chance), true);
      // A part with few faces has hardly any points within reach of the brush. It gets detail of a
      // fortieth of its longest side, which is 1 for a side of 40, and must then be prepared
      // again.
      if (part && part.surface.faces.mesh.sizes.length < 300) {
        const size = Math.max(...sizeOf(part.record)) / 40;
        await tool({ op: 'sculpt_detail', id: part.id, size, keep: true });
        part = await preparePart(part, true);
      }
      if (!part) return 'not ready';
      const { id, surface, record } = part;
      const places = surface.places.slice();
      const from = 3 * chance.whole(0, places.length / 3 - 1);
      const spot = new Vector3().fromArray(places, from);
      // Measures on the untouched surface, so points that the loop below has already raised don't
      // change the distances.
      const far = (point: number) => spot.distanceTo(new Vector3().fromArray(surface.places, 3 * point));
      // The reach of 5 belongs to the slope of 0.4 below: the lift is 2 at the center, 1 at a
      // distance of 2.5 and reaches 0 at 5. A wider reach would push the outer points down.
      const near = [...Array(places.length / 3).keys()].filter((point) => far(point) < 5);
      // The height falls off toward the edge, as with a real brush.
      for (const point of near) places[3 * point + 2]! += 2 - 0.4 * far(point);
      const blob = movedPoints(
        near,
        near.flatMap((point) => [...places.subarray(3 * point, 3 * point + 3)]),
      );
      const mesh = { ...surface.faces.mesh, places };
      const { count, now } = record.levels ?? { count: 1, now: 0 };
      // Below the finest level the change is sent for that level, otherwise as plain points. With
      // three levels, level 1 gives `lv_light` and level 2 gives `verts`. A part without levels
      // counts as one level and gives `verts`.
      const op: Edit<'verts' | 'lv_light'> =
        now < count - 1 ? { op: 'lv_light', id, level: now, blob } : { op: 'verts', id, blob };
      // The surface holds the points twice, directly and in its mesh, and both must be the new
      // ones.
      editing.surface(op, { ...surface, places, faces: { ...surface.faces, mesh } });
      return `${near.length} points of ${record.name}`;
    },
    async remove(chance) {
      const { id, record } = anyPart(chance);
      // If the part is a miniature, deleting it brings the original back, which only the engine has.
      if (record.instead_of) await tool({ op: 'delete', ids: [id] });
      else if (solid().length > 1) editing.remove([id]);
      return record.name;
    },
    async undo(chance) {
      const times = chance.whole(1, 3);
      for (let i = 0; i < times; i++) editing.undo();
      return `${times} steps`;
    },
    async redo() {
      editing.redo();
      return 'one step';
    },
    async tool(chance) {
      const part = anyPart(chance);
      // The second part is picked independently and can be the same as the first. Edits that make
      // no sense this way are left for the engine to refuse.
      return tool(
        chance.one(TOOLS)(chance, part.id, anyPart(chance).id, new Vector3(...middleOf(part.record))),
      );
    },
    async figure(chance) {
      const figure = solid().find(({ record }) => record.figure);
      if (!figure) return 'nobody stands there';
      const { id, record } = figure;
      const { poses, outfits } = record.figure!;
      return tool(
        chance.one<Edit>([
          { op: 'pose', id, pose: chance.one(poses) },
          { op: 'dress', id, outfit: chance.one(outfits) },
          { op: 'expression', id, face: 'laugh' },
          { op: 'minify', id, height: 30, base: 'round', instead: true },
        ]),
      );
    },
    async modifier(chance) {
      const withModifiers = solid().filter(({ record }) => record.mods?.length);
      if (withModifiers.length === 0) return 'nothing to adjust';
      const { id, record } = chance.one(withModifiers);
      const { id: mod, on } = chance.one(record.mods!);
      return tool(
        chance.one<Edit>([
          { op: 'mod_show', id, mod, on: !on },
          { op: 'mod_move', id, mod, to: 0 },
          { op: 'mod_apply', id, mod },
          { op: 'mod_remove', id, mod },
        ]),
      );
    },
    /** Types a text letter by letter. The engine may skip the intermediate texts. */
    async type(chance) {
      const { id, record } = anyPart(chance);
      if (!record.letters && !record.design) return 'nothing to type';
      // The three texts share one gesture, and the random number sets it apart from earlier
      // typing.
      const gesture = `typed ${chance.next()}`;
      // All three calls start before any is awaited, so later letters arrive while the engine may
      // still be busy with the first.
      const typed = ['M', 'Mi', 'Mia'].map((text) =>
        editing.adjust(
          gesture,
          record.letters
            ? { op: 'cad_rebuild', id, values: { text } }
            : { op: 'part_update', id, params: { name: text } },
          '',
        ),
      );
      await Promise.all(typed);
      return 'Mia';
    },
    /** Leaves the brush modes. Parts that no brush has changed show their photos again. */
    async object() {
      await editing.idle();
      editing.showPictures();
      return 'whole parts';
    },
    async save() {
      await editing.idle();
      // Kept before saving, because `open` replaces `editing` and the comparison below needs the
      // parts as they were shown.
      const shown = editing.parts;
      const saved = await editing.save();
      if (!saved.ok) {
        wrong.push(`it can't be saved: ${saved.error}`);
        return 'refused';
      }
      // Has to happen before `open`, which overwrites `session`. After that, nothing could end the
      // old engine, as `close` only reaches the current one.
      session.kill();
      await open(saved.files.blend);
      wrong.push(...differences(shown, editing.parts).map((what) => `opened again, ${what}`));
      return `version ${saved.version}`;
    },
    /** Ends the 3D engine, as if it had crashed. */
    async engine() {
      session.bridge?.kill();
      return 'is gone';
    },
    /** Performs two actions at once, because owners don't wait for the engine between clicks. */
    async hurry(chance) {
      // `save` isn't among these, because it replaces `session` and `editing` while the other
      // action could be halfway through using them.
      const names = ['move', 'widen', 'color', 'paint', 'type', 'remove', 'undo', 'tool'];
      const both = [1, 2].map(async () => {
        const name = chance.one(names);
        // Each action gets its own `Chance`, with a seed drawn before anything is awaited. The
        // random choices therefore don't depend on which action the engine answers first.
        return `${name} ${await actions[name]!(new Chance(chance.whole(1, 99_999)))}`;
      });
      return (await Promise.all(both)).join(' while ');
    },
  };

  return {
    actions,
    async faults() {
      await editing.idle();
      const { now } = editing;
      // Sends the edits of the current state on top of the snapshot that they belong to, and so
      // gets the engine's own result for what is shown.
      const applied = await t3d.editApply('', now.snap, now.ops);
      if (!applied.ok)
        return [...wrong.splice(0), `what is shown as done is refused later: ${applied.error}`];
      const real = readParts(applied.glb, applied.parts);
      wrong.push(...differences(now.parts, real));
      // A state that is checked for the first time is compared with itself, which finds nothing.
      // When undo or redo returns to the same state object, its earlier result is used.
      wrong.push(
        ...differences(engineResults.get(now) ?? real, real).map((what) => `after undo and redo, ${what}`),
      );
      // Only after the comparison, which would otherwise always find the new result.
      engineResults.set(now, real);
      // `anyPart` needs something to choose from in the next action. The new box is checked by the
      // next call.
      if (solid().length === 0) await tool(BOX);
      return wrong.splice(0);
    },
    async close() {
      // The engine ends first, so that it no longer works with files in the folder that is deleted
      // next.
      session.kill();
      rmSync(folder, { recursive: true, force: true });
    },
  };
};
