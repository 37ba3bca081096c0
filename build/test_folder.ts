import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Gives the test run its own temporary folder and deletes it at the end. */
export default function testFolder(): () => Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'pelmora-'));
  process.env.TMPDIR = process.env.TEMP = folder;
  // A browser may still be writing its last files. Unlike rmSync, `rm` lists the folder again for each retry, so it
  // deletes them too.
  return () => rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
}
