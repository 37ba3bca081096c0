import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import * as fs from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir } from '../src/base/fixtures/temp_dir.js';
import { putInPlace } from './files.js';

vi.mock(import('node:fs/promises'), async (real) => {
  const { rename, ...rest } = await real();
  return { ...rest, rename: vi.fn(rename) };
});

test('a build replaces the last one even while an antivirus is reading its files', async () => {
  const dir = tempDir();
  const [made, place] = [join(dir, 'dist-new'), join(dir, 'dist')];
  for (const folder of [made, place]) mkdirSync(folder);
  writeFileSync(join(made, 'main.js'), '');
  vi.mocked(fs.rename).mockRejectedValueOnce(Object.assign(new Error('not permitted'), { code: 'EPERM' }));
  await putInPlace(made, place);
  expect(existsSync(join(place, 'main.js'))).toBe(true);
});
