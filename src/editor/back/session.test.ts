import { existsSync, mkdirSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { Bridge } from '../../engine/back/api.js';
import { realEngine, tinyPictures } from '../../engine/fixtures/real_engine.js';
import type { SavedPicture } from '../core/channels.js';
import { readMesh, type Edit } from '../core/contract.js';
import { readStl } from '../core/stl.js';
import { EditSession } from './session.js';
import { sweepSaving } from './versions.js';

/** Names of files that can't be deleted, as if another program had them open. */
const held = vi.hoisted((): string[] => []);
vi.mock('node:fs/promises', async (original) => {
  const real = await original<typeof import('node:fs/promises')>();
  const rm: typeof real.rm = async (path, how) => {
    if (held.includes(basename(String(path)))) throw Object.assign(new Error('held'), { code: 'EBUSY' });
    return real.rm(path, how);
  };
  return { ...real, rm };
});

tinyPictures();

const open: EditSession[] = [];
const folder = () => join(tempDir(), 'model');
let empty: Buffer;
beforeAll(async () => {
  const engine = new Bridge(realEngine());
  await engine.start();
  const path = join(tempDir(), 'm.blend');
  await engine.send({ cmd: 'reset' });
  await engine.send({ cmd: 'blend', path });
  await engine.quit();
  empty = readFileSync(path);
});
afterAll(() => open.forEach((session) => session.kill()));

/** Opens an empty model in the editor. */
async function editor(dir = folder(), file = 'model.blend') {
  mkdirSync(dir, { recursive: true });
  const src = join(dir, file);
  if (!existsSync(src)) writeFileSync(src, empty);
  const session = new EditSession({ exe: realEngine(), src });
  open.push(session);
  const first = await session.open();
  return { session, dir, first };
}
/** Returns a function that lists the commands which the engine was sent since this call. */
function commands() {
  const { calls } = vi.mocked(Bridge.prototype.send).mock;
  const before = calls.length;
  return () => calls.slice(before).map(([cmd]) => cmd);
}
/** Calls `before` just before the command `at` is sent to the engine, and `end` right after it. Works once. */
function when(at: string, end: () => unknown, before: () => unknown = () => {}): void {
  const spy = vi.mocked(Bridge.prototype.send);
  const send = spy.getMockImplementation()!;
  spy.mockImplementation(function (this: Bridge, cmd, ...rest) {
    if (cmd.cmd === at) before();
    const reply = send.call(this, cmd, ...rest);
    if (cmd.cmd === at) {
      spy.mockImplementation(send);
      end();
    }
    return reply;
  });
}
const opened = (sent: { cmd: string }[]) => sent.filter(({ cmd }) => cmd === 'edit_open').length;

const box = (size: number): Edit<'add'> => ({
  op: 'add',
  shape: 'box',
  size: [size, size, size],
  color: '#ff0000',
});

describe('a model in the editor', () => {
  test('can be edited, undone, edited again and saved as a new version', async () => {
    const { session, dir, first } = await editor();
    expect(first).toMatchObject({ snap: 0, faces: 0, parts: [] });
    const sent = commands();
    const one = await session.apply(0, [box(10)]);
    expect(one).toMatchObject({ snap: 1, size: [10, 10, 10], select: [one.parts[0]!.id] });
    expect(Buffer.from(one.glb.subarray(0, 4)).toString()).toBe('glTF');
    await session.apply(1, [box(20)]);
    expect(opened(sent())).toBe(0);
    const again = await session.apply(1, [{ op: 'color', ids: [one.parts[0]!.id], color: '#00ff00' }]);
    expect(again.snap).toBe(3);
    expect(again.parts.map((part) => part.colors)).toEqual([['#00ff00']]);
    expect(opened(sent())).toBe(1);
    expect((await session.apply(2, [])).parts).toHaveLength(2);

    for (const base of [-1, 1.5, 5, '0', undefined])
      await expect(session.apply(base, [])).rejects.toThrow("That step isn't available anymore.");
    const mesh = readMesh(await session.meshGet(3, one.parts[0]!.id));
    expect(mesh.places).toHaveLength(24);

    writeFileSync(join(dir, 'model_v3.blend'), '');
    const pictures: SavedPicture[] = [];
    const saved = await session.save(3, [box(30)], undefined, (picture) => picture && pictures.push(picture));
    // Saving doesn't wait for the picture.
    expect(pictures).toEqual([]);
    expect(saved).toMatchObject({ version: 4, openEdges: 0, files: { blend: join(dir, 'model_v4.blend') } });
    expect(saved.files.mini).toBeUndefined();
    expect(readStl(readFileSync(saved.files.stl!)).length / 9).toBe(24);
    expect(readFileSync(join(dir, 'model.blend')).equals(empty)).toBe(true);
    expect(
      readdirSync(dir)
        .toSorted()
        .filter((name) => !/_v4/.test(name)),
    ).toEqual(['model.blend', 'model_v3.blend']);
    const next = await editor(dir, 'model_v4.blend');
    expect(next.first.parts).toHaveLength(2);
    await session.close();
    expect(pictures).toMatchObject([{ blend: saved.files.blend, file: join(dir, 'preview_v4.png') }]);
    expect(existsSync(pictures[0]!.file)).toBe(true);
    expect(existsSync(session.work)).toBe(false);
    await expect(session.apply(1, [])).rejects.toThrow('The editor was closed. Open it again.');
  });

  test('a step that is stopped or refused changes nothing', async () => {
    const { session } = await editor();
    await session.apply(0, [box(10)]);
    expect(session.cancel()).toBe(false);
    const running = session.apply(1, Array(400).fill(box(5)));
    await expect.poll(() => session.cancel(), { interval: 5 }).toBe(true);
    await expect(running).rejects.toThrow('Stopped. Nothing was changed.');
    await expect(session.apply(1, [box(5), { op: 'rename', id: 'none', name: 'x' }])).rejects.toThrow(/./);
    await expect(session.apply(1, [{ op: 'nonsense' }])).rejects.toThrow('Unknown change.');
    expect((await session.apply(1, [box(5)])).parts).toHaveLength(2);
  });

  test('a save that is stopped or fails keeps the earlier versions and the unsaved changes', async () => {
    const { session, dir } = await editor();
    await session.apply(0, [box(10)]);
    const kill = () => !!session.bridge?.proc?.kill('SIGKILL');
    const killTwice = () => {
      kill();
      when('glb', kill);
    };
    for (const [end, at, result] of [
      [() => session.cancel(), 'glb', 'Stopped. No new version was saved.'],
      [() => session.cancel(), 'obj', 'Stopped. No new version was saved.'],
      [killTwice, 'glb', 'The 3D engine closed unexpectedly, also at a second try.'],
    ] as const) {
      when(at, end);
      const saving = session.save(1, [box(20)]);
      await expect(saving, at).rejects.toThrow(result);
      expect(readdirSync(dir)).toEqual(['model.blend']);
      expect(session.cancel()).toBe(false);
    }
    // If the engine dies once the project file is in place, the version counts, though it lacks some files.
    when('obj', () => {}, kill);
    expect(await session.save(1, [box(20)])).toMatchObject({ version: 2, files: { obj: null } });
    expect((await session.apply(1, [box(5)])).parts).toHaveLength(2);
  });

  test('if the engine dies during a step, a new engine repeats the step', async () => {
    const { session } = await editor();
    for (const [base, at] of ['edit_apply', 'edit_snapshot'].entries()) {
      when(at, () => session.bridge!.proc!.kill('SIGKILL'));
      expect((await session.apply(base, [box(10)])).parts, at).toHaveLength(base + 1);
    }
    // A new engine that dies before it is ready is replaced as well.
    session.bridge!.kill();
    const { start } = Bridge.prototype;
    vi.spyOn(Bridge.prototype, 'start').mockImplementationOnce(function (this: Bridge) {
      const ready = start.call(this);
      this.proc!.kill('SIGKILL');
      return ready;
    });
    expect((await session.apply(1, [box(10)])).parts).toHaveLength(2);
  });

  test('an export leaves out hole blocks, but the model keeps them', async () => {
    const { session, dir } = await editor();
    const block: Edit<'block'> = { op: 'block', shape: 'box', size: [4, 4, 40], at: [0, 0, 0], hole: true };
    const made = await session.apply(0, [{ ...box(20), at: [0, 0, 0] }, block]);
    const dest = join(dir, 'out.stl');
    expect(await session.exportStl(1, [], dest, [], { colors: true })).toEqual({ file: dest, parts: null });
    expect(readStl(readFileSync(dest)).length / 9).toBe(12);
    expect((await session.apply(1, [])).parts).toHaveLength(made.parts.length);
    const colored = await session.exportStl(1, [{ ...box(5), color: '#0000ff' }], dest, [], { colors: true });
    expect(colored.parts!.map(({ hex }) => hex).toSorted()).toEqual(['#0000FF', '#FF0000']);
    await expect(session.exportStl(0, [], join(dir, 'none.stl'))).rejects.toThrow('nothing printable');
  });

  test('the bytes of a change are sent as files, which are deleted afterwards', async () => {
    const { session } = await editor();
    const sent = commands();
    const op = { op: 'verts', id: 'none', blob: new Uint8Array([1, 2, 3]).subarray(1) };
    await expect(session.apply(0, [op, op])).rejects.toThrow(/./);
    const { ops } = sent().find(({ cmd }) => cmd === 'edit_apply')!;
    expect(ops).toEqual(
      [0, 1].map((n) => ({ op: 'verts', id: 'none', path: join(session.work, `b${n}.bin`) })),
    );
    expect(readdirSync(session.work).toSorted()).toEqual(['owner', 's0.blend']);
  });
});

test('a step works even if an antivirus has its display file open', async () => {
  const { session } = await editor();
  held.push('s1.glb');
  expect((await session.apply(0, [{ op: 'add', shape: 'box' }])).parts).toHaveLength(1);
  held.pop();
});

test('two editors that save into the same folder at once get different version numbers', async () => {
  const dir = folder();
  const [a, b] = [await editor(dir), await editor(dir, 'model_v2.blend')];
  const saved = await Promise.all([a.session.save(0, [box(1)]), b.session.save(0, [box(2)])]);
  expect(new Set(saved.map(({ version }) => version))).toEqual(new Set([3, 4]));
  expect(saved.map(({ size }) => size![0])).toEqual([1, 2]);
});

test('only half-saved files of a crash are deleted, once they are old', async () => {
  const old = new Date(Date.now() - 13 * 3_600_000);
  const dir = tempDir();
  const make = (at: string, name: string, time: Date) => {
    writeFileSync(join(at, name), '');
    utimesSync(join(at, name), time, time);
  };
  const left = ['~plm-saving-0123abcd-v2.blend', '~plm-saving-0123abcd-v2.mini.stl'];
  for (const name of [...left, 'model_v2.blend', '~plm-saving-x-v2.blend']) make(dir, name, old);
  make(dir, '~plm-saving-0123abcd-v3.blend', new Date());
  await sweepSaving(dir);
  expect(readdirSync(dir).toSorted()).toEqual([
    'model_v2.blend',
    '~plm-saving-0123abcd-v3.blend',
    '~plm-saving-x-v2.blend',
  ]);
});
