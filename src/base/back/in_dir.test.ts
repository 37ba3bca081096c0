import { mkdirSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { inDir } from './in_dir.js';
import { tempDir } from '../fixtures/temp_dir.js';

test('a folder whose accents are separate characters is found by its usual name', () => {
  const root = tempDir();
  const decomposed = join(root, 'Cafe\u0301');
  mkdirSync(decomposed);
  writeFileSync(join(decomposed, 'm.stl'), '');
  symlinkSync(root, join(decomposed, 'out'));
  expect(inDir(root, join(root, 'Café', 'm.stl'))).toBe(join(decomposed, 'm.stl'));
  expect(inDir(decomposed, join(root, 'Café', 'out', 'new'))).toBe(null);
});

test("files are found where the system's own realpath fails", () => {
  const root = join(realpathSync(tempDir()), 'Models');
  mkdirSync(root);
  writeFileSync(join(root, 'm.stl'), '');
  symlinkSync(tempDir(), join(root, 'out'));
  const spy = vi.spyOn(realpathSync, 'native').mockImplementation(() => {
    throw new Error('UNKNOWN: unknown error, realpath');
  });
  onTestFinished(() => spy.mockRestore());
  expect(inDir(root, join(root, 'm.stl'))).toBe(join(root, 'm.stl'));
  for (const path of [root, join(root, 'out'), join(root, 'out', 'new')])
    expect(inDir(root, path)).toBe(null);
});

test('only a path that really lies inside the folder is accepted', () => {
  const dir = tempDir();
  const root = join(dir, 'Models');
  mkdirSync(join(root, 'a'), { recursive: true });
  writeFileSync(join(root, 'a', 'm.stl'), '');
  writeFileSync(join(dir, 'secret'), '');
  symlinkSync(join(dir, 'secret'), join(root, 'link'));
  symlinkSync(join(dir, 'nothing yet'), join(root, 'nowhere'));
  symlinkSync(dir, join(root, 'out'));
  symlinkSync(root, join(dir, 'in'));

  expect(inDir(root, join(root, 'a', 'm.stl'))).toBe(join(root, 'a', 'm.stl'));
  expect(inDir(root.toUpperCase(), join(root, 'not yet').toLowerCase())).toMatch(/not yet$/);
  expect(inDir(join(dir, 'in'), join(dir, 'in', 'new', 'm.stl'))).toBe(join(root, 'new', 'm.stl'));
  for (const path of [
    root,
    '',
    7,
    null,
    join(dir, 'secret'),
    join(root, 'link'),
    join(root, 'nowhere'),
    join(root, 'out', 'new'),
    join(root, 'a', 'm.stl', '..', '..', '..', 'new'),
    join(root, '..', 'secret'),
    `${root}2/x`,
  ])
    expect(inDir(root, path), String(path)).toBe(null);
});
