import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { crc32 } from '../core/crc32.js';
import { zip } from './zip.js';

test('crc32 gives the published check value, also when fed in pieces', () => {
  const digits = Buffer.from('123456789');
  expect(crc32(digits)).toBe(0xcbf43926);
  expect(crc32(digits.subarray(4), crc32(digits.subarray(0, 4)))).toBe(0xcbf43926);
});

test('another program can unpack the zip file', () => {
  const dir = mkdtempSync(join(tmpdir(), 'plm-zip-'));
  try {
    const file = join(dir, 'a.zip');
    writeFileSync(
      file,
      zip([
        { name: '3D/b.txt', data: Buffer.from('Grüße '.repeat(999)) },
        { name: 'a', data: new Uint8Array() },
      ]),
    );
    const read = `import zipfile,sys; z=zipfile.ZipFile(sys.argv[1]); print(z.testzip(), z.namelist(), len(z.read('3D/b.txt')))`;
    expect(execFileSync('python3', ['-c', read, file], { encoding: 'utf8' }).trim()).toBe(
      "None ['3D/b.txt', 'a'] 7992",
    );
  } finally {
    rmSync(dir, { recursive: true });
  }
});
