import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { fileSealing } from './file_seal.js';

test('a key file that a power cut left empty is replaced, once', () => {
  const file = join(tempDir(), 'seal.key');
  writeFileSync(file, '');
  const sealed = fileSealing(() => file).seal('sk');
  expect(fileSealing(() => file).unseal(sealed)).toBe('sk');
});
