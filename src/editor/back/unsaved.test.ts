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

test('unsaved changes are kept even if an antivirus has the files open', async () => {
  const { root, work, keep } = open();
  await keep('first');
  vi.mocked(files.rename).mockImplementationOnce(held);
  vi.mocked(files.rm).mockImplementationOnce(held);
  await keep('second');
  expect(await work.leftovers(() => false)).toMatchObject([{ task: 'second' }]);
  await keep('third');
  expect(anyUnsaved(() => root)).toBe(true);
  expect(fs.readdirSync(join(root, ID))).toHaveLength(3);
});

test("discarded changes don't come back, even if their folder can't be deleted", async () => {
  const { root, work, keep } = open();
  await keep('box');
  const { rmSync } = await vi.importActual<typeof fs>('node:fs');
  vi.mocked(fs.rmSync).mockImplementation((path, options) => {
    if (options?.recursive) throw HELD;
    rmSync(path, options);
  });
  work.drop(ID);
  expect(fs.existsSync(join(root, ID))).toBe(true);
  expect(await work.leftovers(() => false)).toEqual([]);
  expect(anyUnsaved(() => tempDir())).toBe(false);
});

test('changes that were made while the clock was years behind are kept after it is corrected', async () => {
  const { work, keep } = open();
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.UTC(2001, 0, 1));
  await keep('box');
  clock.mockRestore();
  expect(await work.leftovers(() => false)).toMatchObject([{ task: 'box' }]);
});
