import { readFileSync, readlinkSync, renameSync, rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { isRunning } from '../../../base/back/is_running.js';

/** The kernel's start time of a process, so that a later one with the same number isn't taken for it. */
function born(pid: number): string {
  try {
    const stat = readFileSync(`/proc/${pid}/stat`, 'utf8');
    return stat.slice(stat.lastIndexOf(')') + 2).split(' ')[19];
  } catch {
    return '';
  }
}

/**
 * Takes the data folder for this process. False: another one has it, and was told that a second start came.
 * The lock is a link that leads nowhere: its text needs no room on a full disk.
 */
export function lockFolder(dir: string, onSecond: () => void): boolean {
  const lock = join(dir, 'running');
  const mine = `${process.pid} ${born(process.pid)}`;
  // Listening first: the signal would end a process that doesn't.
  process.on('SIGUSR2', onSecond);
  for (;;) {
    try {
      symlinkSync(mine, lock);
      process.once('exit', () => rmSync(lock, { force: true }));
      return true;
    } catch (e) {
      // In a folder that can't be written nobody can lose anything to a second copy either.
      if ((e as NodeJS.ErrnoException).code !== 'EEXIST') return true;
    }
    const held = read(lock);
    const pid = Number(held.split(' ')[0]);
    if (pid > 0 && isRunning(pid) && held === `${pid} ${born(pid)}`) {
      process.removeListener('SIGUSR2', onSecond);
      process.kill(pid, 'SIGUSR2');
      return false;
    }
    // Left by a process that was killed. Another start may be clearing it away too: give back a fresh one.
    const old = `${lock}.${process.pid}.old`;
    try {
      renameSync(lock, old);
      const taken = read(old);
      if (taken !== held) symlinkSync(taken, lock);
    } catch (e) {
      if (['EROFS', 'EACCES', 'EPERM'].includes(String((e as NodeJS.ErrnoException).code))) return true;
      // it has gone, or a third one was quicker: look again
    }
    rmSync(old, { force: true });
  }
}

function read(lock: string): string {
  try {
    return readlinkSync(lock);
  } catch {
    return '';
  }
}
