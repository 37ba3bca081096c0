import { existsSync, mkdirSync, readdirSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { writeEngineManifest } from '../../../build/engine_manifest.js';
import { BROKEN, compiledFolder, fileCheck, isEmptyFolder } from './engine_files.js';
import { enginePlace } from './place.js';

async function built() {
  const engine = tempDir();
  const root = join(engine, 'blender');
  mkdirSync(join(root, 'studio'), { recursive: true });
  writeFileSync(join(root, 'bridge.py'), 'one');
  writeFileSync(join(root, 'studio', 'cad.py'), 'two');
  await writeEngineManifest(engine);
  const manifest = join(engine, 'engine_manifest.json');
  return { engine, root, manifest, check: fileCheck(root, manifest) };
}

test('an engine starts only with unchanged files', async () => {
  const { root, check } = await built();
  const cad = join(root, 'studio', 'cad.py');
  expect(check()).toBe(true);
  utimesSync(cad, 1, 1);
  expect(check()).toBe(true);
  writeFileSync(cad, 'twO');
  expect(check).toThrow(BROKEN);
  rmSync(cad);
  expect(check).toThrow(BROKEN);
  writeFileSync(cad, 'two');
  expect(check()).toBe(true);

  mkdirSync(join(root, '__pycache__'));
  for (const name of ['notes.txt', '__pycache__/x.pyc']) writeFileSync(join(root, name), '');
  expect(check()).toBe(true);
  for (const name of ['json.py', 'studio/json.PYC', 'studio/x.dylib', 'numpy.so']) {
    writeFileSync(join(root, name), '');
    expect(check, name).toThrow(BROKEN);
    rmSync(join(root, name));
  }
  symlinkSync(tempDir(), join(root, 'json'), 'junction');
  expect(check).toThrow(BROKEN);
});

test('changed scripts get a new cache', async () => {
  const data = tempDir();
  const { engine, root, manifest } = await built();
  const first = compiledFolder(data, manifest)!;
  expect(isEmptyFolder(first)).toBe(true);
  writeFileSync(join(first, 'bridge.pyc'), '');
  expect(isEmptyFolder(compiledFolder(data, manifest))).toBe(false);
  writeFileSync(join(root, 'bridge.py'), 'new');
  await writeEngineManifest(engine);
  expect(isEmptyFolder(compiledFolder(data, manifest))).toBe(true);
  expect(existsSync(first)).toBe(false);
  expect(readdirSync(join(data, 'engine-pyc'))).toHaveLength(1);
  expect(compiledFolder(data, join(engine, 'none'))).toBe(null);
});

test('an engine gets its permissions, but no other variables of our own environment', () => {
  const check = vi.fn(() => true as const);
  const needed = { HOME: '/h', Path: 'C:\\', 'ProgramFiles(x86)': 'C:\\p' };
  const env = {
    PLM_PINNED: '1',
    PLM_LIB_PHOTOS: '/x',
    PLM_STEPS_ANY_ENGINE: '1',
    AI_API_KEY: 'k',
    ...needed,
  };
  const launch = (packaged: boolean, exe: string) =>
    enginePlace({ packaged, env, check, platform: 'win32', pinned: () => '/e/blender.exe' }).launch(exe);
  expect(launch(true, '/e/x/../Blender.exe').env).toEqual({ ...needed, PLM_PINNED: '1' });
  expect(launch(true, '/other/blender.exe').env).toEqual(needed);
  expect(check).toHaveBeenCalledTimes(2);
  const own = launch(false, '/usr/bin/python3.11');
  expect(own.env).toEqual({ ...needed, PLM_STEPS_ANY_ENGINE: '1' });
  expect(own.args).toHaveLength(1);
  expect(check).toHaveBeenCalledTimes(2);
});
