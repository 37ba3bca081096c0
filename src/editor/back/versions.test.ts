import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import * as files from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { moveIn } from './versions.js';

vi.mock('node:fs/promises', { spy: true });
afterEach(() => void vi.restoreAllMocks());

const held = () => Promise.reject(Object.assign(new Error('held'), { code: 'EBUSY' }));

test.each([
  ['an antivirus has the new file open', () => vi.mocked(files.rename).mockImplementationOnce(held), ['to']],
  [
    'an antivirus keeps the old file open',
    () => vi.mocked(files.rm).mockImplementation(held),
    ['from', 'to'],
  ],
])('a version is moved into place while %s', async (_who, holds, left) => {
  const dir = tempDir();
  const [from, to] = [join(dir, 'from'), join(dir, 'to')];
  writeFileSync(from, 'model');
  vi.mocked(files.link).mockImplementation(held);
  holds();
  expect(await moveIn(from, to, [1, 1])).toBe(true);
  expect(readFileSync(to, 'utf8')).toBe('model');
  expect(readdirSync(dir).toSorted()).toEqual(left);
  // It never overwrites another file.
  writeFileSync(from, 'other');
  expect(await moveIn(from, to, [1])).toBe(false);
  expect(readFileSync(to, 'utf8')).toBe('model');
});
