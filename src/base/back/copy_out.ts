import { constants } from 'node:fs';
import { copyFile, open, rename, rm } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import { isRecord } from '../core/result.js';

/**
 * Error codes of a file that another program has open. Slicers, antivirus software and cloud drives hold files for
 * seconds.
 */
const HELD = ['EPERM', 'EBUSY', 'EACCES', 'EMFILE', 'ENFILE', 'UNKNOWN'];
/** Milliseconds to wait between attempts. */
export const DELAYS = [150, 300, 600, 1200, 2400];
/**
 * Half a minute in all, for results that took long to get, such as a downloaded program. An antivirus reads every file
 * of a large new folder, and giving up early would waste the download.
 */
export const PATIENT = [...DELAYS, 5000, 5000, 5000, 5000, 5000];

/** Copies a file to one of the owner's folders, completely or not at all. Replaces an existing file. */
export async function copyOut(from: string, to: string, waits: readonly number[] = DELAYS): Promise<void> {
  const part = `${to}.part`;
  try {
    await whileHeld(() => copyFile(from, part, constants.COPYFILE_FICLONE), waits);
    await whileHeld(() => rename(part, to), waits);
  } catch (error) {
    await rm(part, { force: true }).catch(() => {});
    throw error;
  }
}

/** Waits until a file that another program wrote is really on the disk. Otherwise a power cut could leave it empty. */
export async function flush(path: string): Promise<void> {
  const file = await open(path, 'r+');
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}

/** Runs a step and retries it while another program holds the file. */
export async function whileHeld<T>(step: () => Promise<T>, waits: readonly number[] = DELAYS): Promise<T> {
  for (let i = 0; ; i++) {
    try {
      return await step();
    } catch (error) {
      if (!isRecord(error) || !HELD.includes(String(error.code)) || i >= waits.length) throw error;
      await sleep(waits[i]);
    }
  }
}
