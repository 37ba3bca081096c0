import { existsSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import type { ModuleContext } from '../../base/back/context.js';
import { inDir } from '../../base/back/in_dir.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { openPage } from '../../base/fixtures/page.js';
import { stopError } from '../../base/back/stopped.js';
import { Bridge } from '../../engine/back/api.js';
import { realEngine, tinyPictures } from '../../engine/fixtures/real_engine.js';
import { registerEditor } from './editor.js';
import type { EditSession } from './session.js';

tinyPictures();

const root = join(tempDir(), 'Models');
const models = ['a', 'b', 'c'].map((name) => join(root, name, 'model.blend'));
beforeAll(async () => {
  const engine = new Bridge(realEngine());
  await engine.start();
  await engine.send({ cmd: 'reset' });
  for (const path of models) {
    mkdirSync(join(path, '..'), { recursive: true });
    await engine.send({ cmd: 'blend', path });
  }
  await engine.quit();
});

const CLOSED = { ok: false, error: 'The editor was closed. Open it again.' };

function editor(ensureEngine: ModuleContext['ensureEngine'] = async () => realEngine(), data = tempDir()) {
  const fromPage = openPage();
  const told: unknown[] = [];
  const edits: ModuleContext['edits'] = new Map();
  let reload = (_crashed?: boolean) => {};
  registerEditor({
    handle: fromPage.handle,
    toWin: (_event, data?: unknown) => void told.push(data),
    inModels: (path) => inDir(root, path),
    edits,
    editErr: (error) => ({ ok: false, error: (error as Error).message }),
    ensureEngine,
    onPageReset: (stop) => (reload = stop),
    file: (name) => join(data, name),
    log() {},
  });
  const call = async (name: string, ...args: unknown[]) =>
    (await fromPage.call(`3d:edit-${name}`, ...args)) as Record<string, unknown>;
  const unsaved = async (name: string, ...args: unknown[]) =>
    (await fromPage.call(`z48:unsaved:${name}`, ...args)) as Record<string, unknown>;
  return { call, unsaved, edits, reload: (crashed?: boolean) => reload(crashed), told };
}

test('at most two models can be open, opening one again closes its old editor, and a reload closes all of them', async () => {
  const { call, edits, reload } = editor();
  const [a, b] = await Promise.all([call('open', models[0]), call('open', models[1])]);
  expect([a, b]).toMatchObject([{ ok: true, snap: 0 }, { ok: true }]);
  expect(await call('open', models[2])).toEqual({
    ok: false,
    busy: true,
    error: 'Two models are already open in the editor. Close one first.',
  });
  const again = await call('open', models[0]);
  expect(again).toMatchObject({ ok: true });
  expect(await call('apply', a.sid, 0, [])).toEqual(CLOSED);

  const sessions = [...edits.values()] as EditSession[];
  const engines = sessions.map((session) => session.bridge!.proc!);
  const gone = engines.map((engine) => new Promise((done) => engine.on('exit', done)));
  reload();
  await Promise.all(gone);
  expect(await call('mesh', b.sid, 0, 'x')).toEqual(CLOSED);
  expect(await call('cancel', again.sid)).toEqual({ ok: false });
  expect(await call('close', again.sid)).toBe(true);
  expect(sessions.filter(({ work }) => existsSync(work))).toEqual([]);
});

test('no editor opens if the page is reloaded before the engine is ready', async () => {
  let ready = (_exe: string) => {};
  const { call, edits, reload } = editor(() => new Promise((done) => (ready = done)));
  const opened = call('open', models[0]);
  reload();
  ready(realEngine());
  expect(await opened).toEqual(CLOSED);
  expect(edits.size).toBe(0);
});

test('a model that is stopped while it opens leaves no engine and no session behind', async () => {
  const waits: AbortSignal[] = [];
  const waiting = editor((_status, signal) => {
    waits.push(signal);
    return new Promise((_, fail) => signal.addEventListener('abort', () => fail(stopError())));
  });
  const stopped = { ok: false, stopped: true, error: 'Stopped.' };
  const first = waiting.call('open', models[0]);
  expect(await waiting.call('cancel', models[1])).toEqual({ ok: false });
  expect(await waiting.call('cancel', models[0])).toEqual({ ok: true });
  expect(await first).toEqual(stopped);
  expect(waits[0].aborted).toBe(true);

  const { call, edits } = editor();
  const opened = call('open', models[0]);
  await expect.poll(() => edits.size).toBe(1);
  const [session] = [...edits.values()] as EditSession[];
  await expect.poll(() => session.bridge?.proc?.pid).toBeTruthy();
  const gone = new Promise((done) => session.bridge!.proc!.on('exit', done));
  expect(await call('cancel', models[0])).toEqual({ ok: true });
  expect(await opened).toEqual(stopped);
  await gone;
  expect(edits.size).toBe(0);
  await expect.poll(() => existsSync(session.work)).toBe(false);
  expect(await call('cancel', models[0])).toEqual({ ok: false });
});

test('only project files inside the Models folder can be opened', async () => {
  const { call } = editor();
  const outside = join(tempDir(), 'x.blend');
  writeFileSync(outside, '');
  writeFileSync(join(root, 'a', 'x.glb'), '');
  for (const path of [outside, join(root, 'a', 'x.glb'), join(root, 'a', 'gone.blend'), 7])
    expect(await call('open', path)).toEqual({
      ok: false,
      error: "The model's project file is missing, so it can't be edited.",
    });
});

test('the first save turns a draft into a normal model and closes the editor', async () => {
  const { call, told } = editor();
  const draft = join(root, 'b', '.plm-draft');
  writeFileSync(draft, '');
  const { sid } = await call('open', models[1]);
  expect(await call('save', sid, 7, [])).toMatchObject({ ok: false });
  expect(existsSync(draft)).toBe(true);
  expect(await call('save', sid, 0, [{ op: 'add', shape: 'box' }])).toMatchObject({ ok: true, version: 2 });
  expect(existsSync(draft)).toBe(false);
  expect(await call('apply', sid, 0, [])).toEqual(CLOSED);
  await expect.poll(() => told).toMatchObject([{ blend: expect.stringMatching(/model_v2\.blend$/) }]);
  rmSync(join(root, 'b'), { recursive: true });
});

test('unsaved changes survive when the temporary folder is deleted, even after an export for printing', async () => {
  const { call, unsaved, edits } = editor();
  const { sid } = await call('open', models[0]);
  const box = { op: 'add', shape: 'box', size: [10, 10, 10], color: '#ff0000' };
  await call('apply', sid, 0, [box]);
  await unsaved('keep', sid, 1, [], { task: 'Box', uid: '' });
  const session = edits.get(sid as string) as EditSession;
  await session.exportStl(1, [], join(session.work, 'print.stl'));
  rmSync(session.work, { recursive: true });
  expect(await call('apply', sid, 1, [box])).toMatchObject({ ok: true, parts: [{}, {}] });
});

test('unsaved changes can be resumed after a crash, and are deleted when nobody needs them', async () => {
  const data = tempDir();
  const { call, unsaved, reload } = editor(undefined, data);
  const { sid } = await call('open', models[0]);
  const box = { op: 'add', shape: 'box', size: [10, 10, 10], color: '#ff0000' };
  const { parts } = (await call('apply', sid, 0, [box])) as { parts: { id: string }[] };
  await call('apply', sid, 1, [box]);
  const painted = { op: 'color', ids: [parts[0]!.id], color: '#00ff00' };
  // First both steps. Then the second one is undone, and a color is changed that the engine hasn't applied yet.
  for (const [base, ops] of [
    [2, []],
    [1, [painted]],
  ])
    expect(await unsaved('keep', sid, base, ops, { task: 'Box', uid: 'u1' })).toEqual({ ok: true });
  expect(readdirSync(join(data, 'unsaved models', sid as string))).toHaveLength(3);
  expect(await unsaved('newest')).toEqual({ ok: true, model: null });
  reload(true);

  const next = editor(undefined, data);
  const { model } = (await next.unsaved('newest')) as { model: { id: string } };
  expect(model).toMatchObject({ task: 'Box', uid: 'u1' });
  const other = await next.call('open', models[2]);
  const back = await next.unsaved('resume', other.sid, model.id);
  expect(back).toMatchObject({ ok: true, parts: [{ colors: ['#00ff00'] }] });
  await next.unsaved('drop', model.id);
  expect(await next.unsaved('resume', other.sid, model.id)).toMatchObject({ ok: false });

  const keep = (base: unknown) =>
    next.unsaved('keep', other.sid, base, [], { task: 'Box', uid: '' }).then(() => left());
  const left = () => readdirSync(join(data, 'unsaved models'));
  expect(await keep(back.snap)).toEqual([other.sid]);
  // Undoing everything deletes the changes, and redoing keeps them again. A reload deletes them: the owner was asked.
  expect(await keep(0)).toEqual([]);
  expect(await keep(back.snap)).toEqual([other.sid]);
  next.reload();
  expect(left()).toEqual([]);
});
