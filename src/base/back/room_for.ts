import { randomUUID } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { dropWorkFolder } from './work_folder.js';

/** Bytes that the pictures of one response, or the files of one model, may need. */
const ROOM = 8 * 1024 * 1024;

/**
 * Creates the folder and checks that it can be written to, so that the owner never pays for a result that can't be
 * saved. It throws if the disk is full, the drive is missing, or an antivirus or macOS refuses. macOS asks the owner
 * for access to Documents only at this first write.
 */
export async function roomFor(dir: string): Promise<void> {
  const trial = join(dir, `${randomUUID()}.tmp`);
  await mkdir(dir, { recursive: true });
  try {
    await writeFile(trial, Buffer.alloc(ROOM));
  } finally {
    // Deletes with retries, because an antivirus may be scanning the new file.
    await dropWorkFolder(trial);
  }
}
