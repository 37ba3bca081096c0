import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** A new empty folder, for tests. */
export function tempDir(): string {
  return mkdtempSync(join(tmpdir(), 'pelmora-test-'));
}
