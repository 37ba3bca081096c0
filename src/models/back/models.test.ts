import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test } from 'vitest';
import { inDir } from '../../base/back/in_dir.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { openPage } from '../../base/fixtures/page.js';
import { coloredBeside } from './colored_beside.js';
import { writeModel } from './model_files.js';
import { registerFiles } from './models.js';

function models() {
  const root = join(tempDir(), 'Models');
  const dir = join(root, '2026-03-01 1430 cute-dragon (2)');
  mkdirSync(join(dir, 'photos'), { recursive: true });
  for (const name of ['model.stl', 'model.blend', 'run.bat', 'model.GLB', 'photos/a.png'])
    writeFileSync(join(dir, name), name);
  const page = openPage();
  const done: string[] = [];
  const save = { to: null as string | null };
  registerFiles({
    handle: page.handle,
    inModels: (path) => inDir(root, path),
    MODELS_DIR: () => root,
    shell: {
      showInFolder: (path: string) => void done.push(`show ${basename(path)}`),
      openPath: async (path: string) => void done.push(`open ${basename(path)}`),
    } as never,
    dialogs: {
      saveFile: async ({ path }: { path: string }) => (done.push(basename(path)), save.to),
    } as never,
    app: { path: () => '/desktop' } as never,
    log() {},
  });
  const call = (channel: string, name: string, ...more: unknown[]) =>
    page.call(channel, join(dir, name), ...more);
  return { call, done, save, root, dir };
}

test('a model is opened in its program, but a script or project file is only shown in its folder', async () => {
  const { call, done } = models();
  for (const [name, how] of [['model.stl'], ['model.stl', 'folder'], ['model.blend'], ['run.bat', 'open']])
    expect(await call('3d:open', name!, how)).toEqual({ ok: true });
  expect(done).toEqual(['open model.stl', 'show model.stl', 'show model.blend', 'show run.bat']);
  expect(await call('3d:open', '../../out.stl')).toEqual({
    ok: false,
    error: 'That file is no longer there.',
  });
});

test("the suggested name for a copy is the model's name", async () => {
  const { call, done, save } = models();
  expect(await call('3d:save', 'model.stl')).toEqual({ ok: false });
  save.to = join(tempDir(), 'x.png');
  expect(await call('3d:save', 'photos/a.png')).toEqual({ ok: true, path: save.to });
  expect(readFileSync(save.to, 'utf8')).toBe('photos/a.png');
  save.to = join(save.to, 'no folder');
  expect(await call('3d:save', 'model.stl')).toMatchObject({
    ok: false,
    error: expect.stringMatching(/^That folder is missing/),
  });
  expect(done).toEqual(['cute-dragon (2).stl', 'cute-dragon (2) a.png', 'cute-dragon (2).stl']);
});

test('the 3D view only loads GLB files, and the picture view only PNG files', async () => {
  const { call } = models();
  expect(await call('3d:load', 'model.GLB')).toEqual({
    ok: true,
    glb: new Uint8Array(Buffer.from('model.GLB')),
  });
  expect(await call('3d:load', 'photos/a.png')).toMatchObject({
    error: 'The model file is no longer there.',
  });
  expect(await call('3d:image', 'photos/a.png')).toEqual({ ok: true, data: btoa('photos/a.png') });
  expect(await call('3d:image', 'model.GLB')).toMatchObject({ error: 'That picture is no longer there.' });
});

test('My models lists the newest complete version of each model, but no drafts', async () => {
  const { call, root, dir } = models();
  const put = (folder: string, ...names: string[]) => {
    mkdirSync(join(root, folder), { recursive: true });
    for (const name of names) writeFileSync(join(root, folder, name), '');
  };
  put(
    '2026-03-02 0905 red-mug',
    'model.blend',
    'model.glb',
    'model_v2.blend',
    'model_v2.glb',
    'preview_v2.png',
  );
  // The GLB of this version hasn't arrived yet from the owner's second computer.
  put('2026-03-02 0905 red-mug', 'model_v3.blend');
  // The model was saved, but an antivirus kept the draft mark from being deleted.
  put('2026-03-02 0905 red-mug', '.plm-draft');
  put('2026-03-03 0905 draft', 'model.blend', 'model.glb', '.plm-draft');
  put('2026-03-04 0905 name-sign', 'sign.stl');
  writeFileSync(join(dir, 'model.glb'), '');
  const mug = join(root, '2026-03-02 0905 red-mug');
  expect(await call('3d:found', '')).toEqual({
    ok: true,
    models: [
      {
        task: 'Red mug',
        at: new Date(2026, 2, 2, 9, 5).getTime(),
        version: 2,
        files: {
          dir: mug,
          blend: join(mug, 'model_v2.blend'),
          glb: join(mug, 'model_v2.glb'),
          stl: null,
          preview: join(mug, 'preview_v2.png'),
          obj: null,
        },
      },
      expect.objectContaining({ task: 'Cute dragon (2)', version: 1 }),
    ],
  });
});

test("a model's colors are in the 3MF from the 3D Studio, not in one from the owner or a slicer", () => {
  const { dir } = models();
  const stl = join(dir, 'model.stl');
  for (const name of ['model.3mf', 'Two dragons.gcode.3mf', 'original.3mf']) {
    writeFileSync(join(dir, name), '');
    expect(coloredBeside(stl)).toBeNull();
  }
  writeFileSync(join(dir, 'Dragon.3mf'), '');
  expect(coloredBeside(stl)).toBe(join(dir, 'Dragon.3mf'));
});

test("files that couldn't be written completely are deleted", async () => {
  const dir = tempDir();
  const { files } = await writeModel(async ({ cmd, path }) => {
    if (typeof path === 'string') writeFileSync(path, 'half');
    return { ok: cmd === 'blend' || cmd === 'glb' };
  }, dir);
  expect(files.stl).toBeNull();
  expect(readdirSync(dir)).toEqual(['model.blend', 'model.glb']);
});
