import { writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir } from '../../../base/fixtures/temp_dir.js';
import { chromiumHost } from './host.js';

test.runIf(process.platform === 'linux')('opening a file that no program can open says so', async () => {
  const programs = tempDir();
  writeFileSync(join(programs, 'xdg-open'), '#!/bin/sh\nexit 3\n', { mode: 0o700 });
  vi.stubEnv('PATH', programs + delimiter + process.env.PATH);
  vi.stubEnv('DISPLAY', ':0');
  await expect(chromiumHost().openPath('/owl.dxf')).rejects.toThrow('No program to open that file');
});
