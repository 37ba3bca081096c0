import { writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir } from '../../../base/fixtures/temp_dir.js';
import { browserFolder } from './folders.js';

test("if the browser's folder can't be used, this run uses another one", () => {
  const data = tempDir();
  writeFileSync(join(data, 'browser'), '');
  expect(dirname(browserFolder(data))).not.toBe(data);
});
