import { execFileSync } from 'node:child_process';
import {
  chmodSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { ModuleContext } from '../../base/back/context.js';
import { inDir } from '../../base/back/in_dir.js';
import { ownTemp } from '../../base/back/work_folder.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { openPage } from '../../base/fixtures/page.js';
import { realSlicer } from '../../engine/fixtures/real_slicer.js';
import { realEngine } from '../../engine/fixtures/real_engine.js';
import { Bridge } from '../../engine/back/api.js';
import { elsewhere } from '../../sync/back/api.js';
import type { SlicerAnswer } from '../core/channels.js';
import { cleanName, keepPrintFile, slicerFile } from './handoff_files.js';
import { launchSlicer } from './launch.js';
import { EditSession } from './session.js';
import { registerSlicers } from './slicer_calls.js';

// One of these tests empties the folder of print files. Other test files may be writing there, so use a separate folder.
await vi.hoisted(async () => {
  const { mkdtempSync } = await import('node:fs');
  process.env.TMPDIR = mkdtempSync(`${process.env.TMPDIR}/`);
});

// The worker's script isn't built in tests. Without a worker, the conversion runs in this thread.
vi.mock('node:worker_threads', () => ({
  Worker: class {
    constructor() {
      throw new Error('none');
    }
  },
}));

const HANDOFFS = ownTemp('pelmora-slicer');
const STL = 'solid x\nfacet\nvertex 0 0 0\nvertex 9 0 0\nvertex 0 9 0\nendfacet';

/** Makes fake slicers that write their arguments to a file. Returns their folder. */
function programs(...names: string[]): string {
  const root = tempDir();
  for (const name of names) {
    const dir = join(root, name.startsWith('prusa') ? 'PrusaSlicer' : 'Bambu Studio');
    mkdirSync(dir);
    writeFileSync(join(dir, `${name}.exe`), '#!/bin/sh\nprintf "%s|" "$PWD" "$@" > "$0.opened"\n');
    chmodSync(join(dir, `${name}.exe`), 0o755);
  }
  return root;
}

let root: string;
beforeEach(() => {
  root = programs('prusa-slicer', 'bambu-studio');
  vi.stubEnv('PLM_TEST_SLICER_ROOT', root);
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

function slicers(edits: ModuleContext['edits'] = new Map()) {
  const home = tempDir();
  const page = openPage();
  let prefs: Record<string, unknown> = { trayOnClose: true };
  registerSlicers({
    handle: page.handle,
    app: { path: () => home, packaged: false } as never,
    edits,
    inModels: (path) => inDir(home, path),
    prefs: () => prefs,
    writeJSON(_name, value) {
      if (existsSync(join(home, 'full'))) throw Object.assign(new Error('x'), { code: 'ENOSPC' });
      prefs = value as typeof prefs;
    },
    log() {},
  });
  const call = async (name: string, arg?: unknown) => page.call(`slicer:${name}`, arg);
  const file = (name: string, content = STL) => (writeFileSync(join(home, name), content), join(home, name));
  const open = async (request: object) => (await call('open', request)) as SlicerAnswer & { file: string };
  return { call, file, open, home, prefs: () => prefs };
}

test("the owner's choice of slicer is saved, and returned as long as that slicer is installed", async () => {
  const { call, file, prefs } = slicers();
  const list = [
    { id: 'bambu', name: 'Bambu Studio', prefers: '3mf' },
    { id: 'prusa', name: 'PrusaSlicer', prefers: '3mf' },
  ];
  expect(await call('list')).toEqual({ list, pick: null });
  expect(await call('pick', 'cura')).toEqual({ ok: true });
  expect(await call('list')).toMatchObject({ pick: null });
  await call('pick', 'prusa');
  expect(await call('list')).toEqual({ list, pick: 'prusa' });
  expect(prefs()).toEqual({ trayOnClose: true, slicer: 'prusa' });
  expect(await call('pick', 'vlc')).toEqual({ ok: false });
  file('full');
  expect(await call('pick', 'bambu')).toEqual({
    ok: false,
    error: 'Your disk is full. Free up some space, then try again.',
  });
});

test('a slicer that was installed after the clock was set back is listed', async () => {
  const programFiles = tempDir();
  vi.stubEnv('PLM_TEST_SLICER_ROOT', programFiles);
  const { call } = slicers();
  expect(await call('list')).toMatchObject({ list: [] });
  cpSync(root, programFiles, { recursive: true });
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 3_600_000 });
  expect(await call('list')).toMatchObject({ list: [{ id: 'bambu' }, { id: 'prusa' }] });
});

describe('a saved model', () => {
  test('opens in the slicer as a file of the type that it prefers', async () => {
    const { open, file } = slicers();
    const stl = file('model_v2.stl');
    const files = [file('original.stl'), '/etc/passwd', stl];
    const sent = await open({ slicer: 'bambu', title: 'Blue, lamp: 2!', files });
    expect(sent).toMatchObject({ ok: true, name: 'Bambu Studio' });
    expect(basename(sent.file)).toBe('Blue-lamp-2.stl');
    const note = join(root, 'Bambu Studio', 'bambu-studio.exe.opened');
    await expect
      .poll(() => existsSync(note) && readFileSync(note, 'utf8'))
      .toBe(`${dirname(sent.file)}|${sent.file}|`);
    expect((await open({ slicer: 'bambu', files: [stl, file('plate.3mf')] })).file).toMatch(/model\.3mf$/);
    const kit = file('kit.stl', STL + STL.replace('solid x', '').replaceAll(/vertex (\d)/g, 'vertex 60$1'));
    expect((await open({ slicer: 'bambu', files: [kit] })).file).toMatch(/model\.3mf$/);
    expect(await open({ slicer: 'prusa', files: files.slice(0, 2) })).toEqual({
      ok: false,
      error: 'This model has no printable file yet. Save it first.',
    });
    vi.spyOn(elsewhere(), 'mayCome').mockReturnValueOnce(true);
    expect(await open({ slicer: 'prusa', files: [`${stl}.synced.stl`] })).toMatchObject({
      error: expect.stringContaining('comes within a few minutes'),
    });
    rmSync(join(root, 'PrusaSlicer'), { recursive: true });
    expect(await open({ slicer: 'prusa', files })).toEqual({
      ok: false,
      error: "That slicer isn't on this PC anymore. Pick another one.",
    });
  });

  test('is saved as a print file if there is no slicer, without overwriting another file', async () => {
    const { open, file, home, prefs } = slicers();
    const folder = join(home, 'Pelmora', 'Print files');
    const files = [file('model.3mf')];
    const names = [];
    for (const title of ['Lamp', 'Lamp', 'CON'])
      names.push(((await open({ title, files })) as { file: string }).file);
    expect(names).toEqual(['Lamp.3mf', 'Lamp (2).3mf', 'print file.3mf'].map((name) => join(folder, name)));
    prefs().sync = true;
    const shared = (await open({ title: 'Lamp', files })) as { file: string };
    expect(basename(shared.file)).toMatch(/^Lamp [a-z]\d[a-z]\d[a-z]\.3mf$/);
    prefs().sync = false;
    file('Pelmora/Print files/Cup.3mf.part');
    expect(await open({ title: 'Cup', files })).toMatchObject({ ok: false, none: true, kept: false });
    expect(readdirSync(folder)).toContain('Cup.3mf.part');
  });
});

test('the open model is sent with one part per color, and a real slicer needs no repairs', async () => {
  const { home } = slicers();
  const engine = new Bridge(realEngine());
  await engine.start();
  await engine.send({ cmd: 'reset' });
  await engine.send({ cmd: 'blend', path: join(home, 'model.blend') });
  await engine.quit();
  const session = new EditSession({ exe: realEngine(), src: join(home, 'model.blend') });
  await session.open();
  const { open } = slicers(new Map([['a', session]]));
  const add = (color: string, x: number) => ({
    op: 'add',
    shape: 'box',
    size: [10, 10, 10],
    at: [x, 0, 0],
    color,
  });
  const ops = [add('#ff0000', 0), add('#0000ff', 20)];
  const sent = await open({ slicer: 'bambu', sid: 'a', base: 0, ops, title: 'Two' });
  expect(sent).toMatchObject({ ok: true });
  expect(readdirSync(dirname(sent.file))).toEqual(['.made', 'Two.3mf']);
  expect((await open({ slicer: 'bambu', sid: 'a', base: 0, ops: [ops[0]] })).file).toMatch(/\.stl$/);
  expect(await open({ sid: 'b' })).toEqual({ ok: false, error: 'The editor was closed. Open it again.' });
  const stopped = open({ slicer: 'bambu', sid: 'a', base: 0, ops });
  await expect.poll(() => session.cancel(), { interval: 1 }).toBe(true);
  expect(await stopped).toMatchObject({ ok: false, stopped: true });
  session.kill();

  const gcode = join(home, 'two.gcode');
  const args = ['--export-gcode', '--center', '100,100', '-o', gcode, sent.file];
  const said = execFileSync(realSlicer(), args, {
    env: { ...process.env, LC_ALL: 'C.UTF-8' },
    encoding: 'utf8',
    stdio: 'pipe',
  });
  expect(said).not.toMatch(/repair|open edges/i);
  expect(readFileSync(gcode, 'utf8')).toMatch(/G1 X/);
});

test('file names are never device names of Windows, and never begin with a dot', async () => {
  expect(basename(slicerFile('CON', '3mf'))).toBe('CON-model.3mf');
  expect(basename(slicerFile('Überraschung größe', '3mf'))).toBe('Uberraschung-grosse.3mf');
  const names = {
    'con.v2': 'print file',
    LPT1: 'print file',
    '..': 'print file',
    'a/b: c. ': 'a b c',
    '.5 mm shim': '_.5 mm shim',
    con2: 'con2',
  };
  expect(Object.keys(names).map(cleanName)).toEqual(Object.values(names));
});

test('old print files are deleted, but the newest 20 are kept for a week', () => {
  rmSync(HANDOFFS, { recursive: true, force: true });
  mkdirSync(HANDOFFS);
  const made = (days: number) =>
    Array.from({ length: 25 }, (_, i) => {
      const dir = join(HANDOFFS, `${days}-${i}`);
      mkdirSync(dir, { recursive: true });
      writeFileSync(join(dir, 'owl.3mf'), '');
      const at = Date.now() / 1000 - days * 86_400 - i;
      utimesSync(dir, at, at);
      return dir;
    });
  // A file that can't be read, as if an antivirus had it open, is skipped.
  symlinkSync('held', join(HANDOFFS, 'held'));
  const recent = made(2);
  slicerFile('x', 'stl');
  expect(recent.filter(existsSync)).toEqual(recent.slice(0, 20));
  const old = made(10);
  slicerFile('x', 'stl');
  expect(old.filter(existsSync)).toEqual([]);
});

test("a project that the owner saved over a print file or beside it isn't deleted", async () => {
  const { open, file } = slicers();
  const now = Date.now() / 1000;
  const stays = async (savedAt: number, name?: string) => {
    const sent = await open({ slicer: 'prusa', files: [file('model.stl')] });
    const project = name ? join(dirname(sent.file), name) : sent.file;
    if (name) writeFileSync(project, '');
    utimesSync(project, savedAt, savedAt);
    utimesSync(dirname(sent.file), now - 8 * 86_400, now - 8 * 86_400);
    slicerFile('x', 'stl');
    return existsSync(project);
  };
  expect(await stays(now - 60)).toBe(false);
  expect(await stays(now + 60)).toBe(true);
  expect(await stays(now + 60, 'owl.lys')).toBe(true);
});

test('only print files in the folder for slicers are opened in a program', async () => {
  const outside = join(tempDir(), 'x.stl');
  writeFileSync(outside, STL);
  const inside = slicerFile('x', 'stl');
  symlinkSync(outside, inside);
  const slicer = { id: 'x', name: 'X', prefers: 'stl', exe: '/none/x', how: 'folder' } as const;
  for (const file of [outside, inside, join(HANDOFFS, 'gone.stl')])
    await expect(launchSlicer(slicer, file)).rejects.toThrow("That model file can't be opened.");
  rmSync(inside);
  writeFileSync(inside, STL);
  await expect(launchSlicer(slicer, inside)).rejects.toThrow(
    "X couldn't be started. Open the file from X instead",
  );
  expect(await keepPrintFile(outside, inside, 'x', { delays: [] })).toMatchObject({ ok: false });
});
