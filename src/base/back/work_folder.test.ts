import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, utimesSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir } from '../fixtures/temp_dir.js';
import { OWNER, ownFolder, sweepWorkFolders, workPath } from './work_folder.js';

test('work folders are deleted once their process has ended, whatever the clock says', async () => {
  const dir = tempDir();
  const mine = ownFolder(workPath('plm-film-', dir));
  const make = (name: string, owner: number | null, hours = 0) => {
    const path = join(dir, name);
    mkdirSync(path);
    if (owner !== null) writeFileSync(join(path, OWNER), String(owner));
    const at = new Date(Date.now() - hours * 3_600_000);
    utimesSync(path, at, at);
  };
  make('plm-film-00000000dead', spawnSync(process.execPath, ['-v']).pid);
  // Their process ended before it wrote the owner file.
  make('plm-film-00000000beef', null, 13);
  make('plm-film-00000000cafe', null, 1);
  make('plm-film-notes', null, 13);
  await sweepWorkFolders('plm-film-', dir);
  expect(readdirSync(dir).toSorted()).toEqual(
    ['plm-film-00000000cafe', 'plm-film-notes', basename(mine)].toSorted(),
  );

  vi.useFakeTimers({ now: Date.now() + 400 * 24 * 3_600_000, toFake: ['Date'] });
  await sweepWorkFolders('plm-film-', dir);
  vi.useRealTimers();
  expect(existsSync(mine)).toBe(true);
});
