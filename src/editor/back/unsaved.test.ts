import { readdirSync, writeFileSync } from 'node:fs';
import * as files from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { UnsavedWork } from './unsaved.js';

vi.mock('node:fs/promises', { spy: true });

const held = () => Promise.reject(Object.assign(new Error('held'), { code: 'EPERM' }));

test('changes are kept while an antivirus reads the files', async () => {
  const root = tempDir();
  const blend = join(tempDir(), '0.blend');
  writeFileSync(blend, 'model');
  const work = new UnsavedWork(() => root);
  const id = '0123456789abcdef';
  const keep = (task: string) => work.keep(id, blend, [], { task, uid: '' });
  await keep('first');
  vi.mocked(files.rename).mockImplementationOnce(held);
  vi.mocked(files.rm).mockImplementationOnce(held);
  await keep('second');
  expect(await work.left(() => false)).toMatchObject([{ task: 'second' }]);
  await keep('third');
  expect(readdirSync(join(root, id))).toHaveLength(3);
});
