import * as fs from 'node:fs';
import * as files from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { anyUnsaved, UnsavedWork } from './unsaved.js';

vi.mock('node:fs', { spy: true });
vi.mock('node:fs/promises', { spy: true });
afterEach(() => void vi.restoreAllMocks());

const HELD = Object.assign(new Error('held'), { code: 'EPERM' });
const held = () => Promise.reject(HELD);
const ID = '0123456789abcdef';

function open() {
  const root = tempDir();
  const blend = join(tempDir(), '0.blend');
  fs.writeFileSync(blend, 'model');
  const work = new UnsavedWork(() => root);
  const keep = (task: string) => work.keep(ID, blend, [], { task, uid: '' });
  return { root, work, keep };
}

test('changes are kept while an antivirus reads the files', async () => {
  const { root, work, keep } = open();
  await keep('first');
  vi.mocked(files.rename).mockImplementationOnce(held);
  vi.mocked(files.rm).mockImplementationOnce(held);
  await keep('second');
  expect(await work.left(() => false)).toMatchObject([{ task: 'second' }]);
  await keep('third');
  expect(anyUnsaved(() => root)).toBe(true);
  expect(fs.readdirSync(join(root, ID))).toHaveLength(3);
});

test('changes that were thrown away stay away, also while somebody holds their folder', async () => {
  const { root, work, keep } = open();
  await keep('box');
  const { rmSync } = await vi.importActual<typeof fs>('node:fs');
  vi.mocked(fs.rmSync).mockImplementation((path, options) => {
    if (options?.recursive) throw HELD;
    rmSync(path, options);
  });
  work.drop(ID);
  expect(fs.existsSync(join(root, ID))).toBe(true);
  expect(await work.left(() => false)).toEqual([]);
  expect(anyUnsaved(() => tempDir())).toBe(false);
});

test('work that was done while the clock was years wrong is still there when it is right', async () => {
  const { work, keep } = open();
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.UTC(2001, 0, 1));
  await keep('box');
  clock.mockRestore();
  expect(await work.left(() => false)).toMatchObject([{ task: 'box' }]);
});
