import { existsSync, mkdtempSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { ModuleContext } from '../../base/back/context.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { openPage } from '../../base/fixtures/page.js';
import { takeSpare } from '../../engine/back/api.js';
import { realEngine, tinyPictures } from '../../engine/fixtures/real_engine.js';
import { registerNewModels } from './new_model.js';

tinyPictures();

function parts(ensureEngine: ModuleContext['ensureEngine'] = async () => realEngine()) {
  const root = tempDir();
  const page = openPage();
  const folders: string[] = [];
  registerNewModels({
    handle: page.handle,
    jobDir(task) {
      folders.push(task);
      return mkdtempSync(join(root, 'model-'));
    },
    ensureEngine,
    onPageReset() {},
    log() {},
  });
  const call = async (name: string, ...args: unknown[]) =>
    (await page.call(`parts:${name}`, ...args)) as {
      ok: boolean;
      files: Record<string, string>;
    };
  return { call, root, folders };
}

test('an empty model is a draft until its first save', async () => {
  const { call, folders } = parts();
  const made = await call('new-empty', 'House number');
  expect(made).toMatchObject({ ok: true, name: 'New model', faces: 0 });
  expect(readdirSync(made.files.dir!).toSorted()).toEqual(['.plm-draft', 'model.blend', 'model.glb']);
  await call('new-empty', ' ');
  expect(folders).toEqual(['House number', 'new model']);
});

test('the engine that made a model is kept for the editor, but never more than one', async () => {
  const { call } = parts();
  await call('new-empty', 'a');
  await call('new-empty', 'b');
  const spare = takeSpare(realEngine())!;
  expect(await spare.bridge.send({ cmd: 'scene' })).toMatchObject({ ok: true });
  expect(takeSpare(realEngine())).toBeNull();
  await spare.bridge.quit();
});

test("a starter shape that the engine doesn't have leaves no folder", async () => {
  const { call, root } = parts();
  expect(await call('new-model', 'no_such_shape')).toMatchObject({
    ok: false,
    error: expect.stringMatching(/\.$/),
  });
  expect(readdirSync(root)).toEqual([]);
  for (const id of ['Cat', 'a-b', 'a'.repeat(49), 7])
    expect(await call('new-model', id)).toEqual({ ok: false, error: 'Pick a starter shape.' });
});

test('only one model is made at a time, and it can be stopped even while the engine is being set up or started', async () => {
  const waiting = parts(
    (_status, signal) =>
      new Promise((_done, fail) => signal.addEventListener('abort', () => fail(new Error('left')))),
  );
  const first = waiting.call('new-empty');
  expect(await waiting.call('new-model', 'cat')).toMatchObject({
    error: 'A new model is already being made. Wait for it, or stop it first.',
  });
  expect(await waiting.call('stop')).toEqual({ ok: true, running: true });
  expect(await first).toEqual({ ok: false, stopped: true, error: 'Stopped.' });
  expect(await waiting.call('stop')).toEqual({ ok: true, running: false });

  const { call, root } = parts();
  const starting = call('new-empty');
  await expect.poll(() => readdirSync(root).length).toBe(1);
  await call('stop');
  expect(await starting).toMatchObject({ stopped: true });
  expect(existsSync(root) && readdirSync(root)).toEqual([]);
});
