import { writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir } from '../../../base/fixtures/temp_dir.js';
import { browserFolder } from './folders.js';

test("a browser folder that can't be used is elsewhere for this run", () => {
  const data = tempDir();
  writeFileSync(join(data, 'browser'), '');
  expect(dirname(browserFolder(data))).not.toBe(data);
});
