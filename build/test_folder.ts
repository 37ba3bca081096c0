import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Whatever tests put into the temporary folder goes away with the run. */
export default function testFolder(): () => Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'pelmora-'));
  process.env.TMPDIR = process.env.TEMP = folder;
  // A browser's last files may still come in. Only this rm looks into the folders again when it tries again.
  return () => rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
}
