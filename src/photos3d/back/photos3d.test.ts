import { mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { inDir } from '../../base/back/in_dir.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { openPage } from '../../base/fixtures/page.js';
import { Bridge } from '../../engine/back/api.js';
import { realEngine, tinyPictures } from '../../engine/fixtures/real_engine.js';
import type { PhotoAnswer } from '../core/channels.js';
import { freeStamp, register } from './photos3d.js';

tinyPictures();

const root = tempDir();
const blend = join(root, 'ring', 'model.blend');
beforeAll(async () => {
  mkdirSync(join(root, 'ring'));
  const engine = new Bridge(realEngine());
  await engine.start();
  await engine.send({ cmd: 'reset' });
  await engine.send({
    cmd: 'edit_apply',
    ops: [{ op: 'add', shape: 'ring', size: [40, 40, 8], color: '#3050c0' }],
  });
  await engine.send({ cmd: 'blend', path: blend });
  await engine.quit();
});

const page = openPage();
let onProgress = (_text: string) => {};
const progress: { text: string; pct?: number }[] = [];
register({
  handle: page.handle,
  toWin(_event, data?: unknown) {
    progress.push(data as (typeof progress)[0]);
    onProgress(progress.at(-1)!.text);
  },
  inModels: (path) => inDir(root, path),
  ensureEngine: async () => realEngine(),
  onPageReset() {},
  log() {},
});
const call = async (name: string, request?: object) =>
  (await page.call(`3d:photos${name}`, request)) as PhotoAnswer & { ok: boolean };
const photos = join(root, 'ring', 'photos');

test('a spin video is saved with its poster, and no other files are left', async () => {
  const making = call('', { blend, kind: 'spin', look: 'neon' });
  expect(await call('', { blend })).toMatchObject({
    error: expect.stringMatching(/^Pelmora is already making/),
  });
  const made = await making;
  expect(made).toMatchObject({ ok: true, kind: 'spin', look: 'studio', dir: photos });
  expect(readdirSync(photos)).toHaveLength(2);
  expect(readFileSync(made.files[0]!).toString('latin1', 4, 8)).toBe('ftyp');
  for (const file of [made.files[0]!, made.poster!])
    expect(readFileSync(file).includes('model.blend')).toBe(false);
  expect(progress.map(({ pct }) => pct)).toEqual([2, 3, 14, 26, 37, 48, 59, 71, 82, 96, 100]);
});

test('stopping during the second photo also deletes the first one', async () => {
  const before = readdirSync(photos);
  const seen: string[] = [];
  onProgress = (text) => {
    if (text !== 'Taking photo 2 of 3') return;
    seen.push(...readdirSync(photos));
    void call('-stop');
  };
  expect(await call('', { blend, kind: 'video' })).toEqual({ ok: false, stopped: true, error: 'Stopped.' });
  expect(seen.length).toBe(before.length + 1);
  expect(readdirSync(photos)).toEqual(before);
});

test('photos made at the same time on another day get different names', () => {
  const dir = tempDir();
  const at = Date.UTC(2026, 1, 1, 23, 59, 59);
  expect(freeStamp(dir, at)).toBe('235959');
  writeFileSync(join(dir, 'dark-spin-235959.mp4'), '');
  expect(freeStamp(dir, at)).toBe('000000');
});
