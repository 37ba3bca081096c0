/*
 * Trashes two files in turn from the same path and checks that both are kept, the second with the
 * suffix `.2`, and that its info file is exact.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { tempDir } from '../../../base/fixtures/temp_dir.js';
import { moveToTrash } from './trash.js';

test('the trash notes where a file was, and the local time when it was deleted', async () => {
  const [home, dir] = [tempDir(), tempDir()];
  vi.stubEnv('TZ', 'Pacific/Auckland');
  // Auckland is 13 hours ahead of UTC in January, so a UTC date would read 2026-12-31T11:05:09.
  // Only `Date` is faked, which leaves timers real.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 0, 1, 0, 5, 9) });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
  });
  const file = join(dir, 'old lamp.stl');
  for (const text of ['one', 'two']) {
    writeFileSync(file, text);
    await moveToTrash(file, home);
  }
  expect(existsSync(file)).toBe(false);
  const trash = (path: string) => readFileSync(join(home, 'Trash', path), 'utf8');
  expect([trash('files/old lamp.stl'), trash('files/old lamp.stl.2')]).toEqual(['one', 'two']);
  expect(trash('info/old lamp.stl.2.trashinfo')).toBe(
    `[Trash Info]\nPath=${encodeURI(file)}\nDeletionDate=2027-01-01T00:05:09\n`,
  );
});
