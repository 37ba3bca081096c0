import { constants } from 'node:fs';
import { copyFile, open, rename, rm } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import { isRecord } from '../core/result.js';

/** A slicer, an antivirus or a cloud drive holds a file for seconds at times. */
const HELD = ['EPERM', 'EBUSY', 'EACCES', 'EMFILE', 'ENFILE', 'UNKNOWN'];
export const DELAYS = [150, 300, 600, 1200, 2400];
/** For what took long to get: an antivirus reads every file of a large new folder. Half a minute in all. */
export const PATIENT = [...DELAYS, 5000, 5000, 5000, 5000, 5000];

/** Puts a copy for the owner in its place, whole or not at all. What was there is replaced. */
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

/** Waits until what somebody else wrote is on the disk: a power cut could leave it empty. */
export async function flush(path: string): Promise<void> {
  const file = await open(path, 'r+');
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}

/** Tries again after each of the waits while another program holds the file. */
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
