import { randomUUID } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { dropWorkFolder } from './work_folder.js';

/** What one answer's pictures or a model's files may take on the disk. */
const ROOM = 8 * 1024 * 1024;

/**
 * Fails where a result couldn't be saved, before it is paid for: a Mac asks the owner only now whether Documents may be
 * used, and an antivirus, a full disk or a missing drive may refuse. Makes the folder.
 */
export async function roomFor(dir: string): Promise<void> {
  const trial = join(dir, `${randomUUID()}.tmp`);
  await mkdir(dir, { recursive: true });
  try {
    await writeFile(trial, Buffer.alloc(ROOM));
  } finally {
    // An antivirus looks at it first.
    await dropWorkFolder(trial);
  }
}
