import { readFileSync, readlinkSync, renameSync, rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { isRunning } from '../../../base/back/is_running.js';

/** Returns the kernel's start time of a process. It distinguishes the process from a later one with the same id. */
function startTime(pid: number): string {
  try {
    const stat = readFileSync(`/proc/${pid}/stat`, 'utf8');
    return stat.slice(stat.lastIndexOf(')') + 2).split(' ')[19];
  } catch {
    return '';
  }
}

/**
 * Locks the data folder for this process. Returns false if another process has locked it; that process is told about
 * this second start. The lock is a link without a target, because its text needs no space on a full disk.
 */
export function lockFolder(dir: string, onSecond: () => void): boolean {
  const lock = join(dir, 'running');
  const mine = `${process.pid} ${startTime(process.pid)}`;
  // Listen before locking, because the signal ends a process that doesn't listen.
  process.on('SIGUSR2', onSecond);
  for (;;) {
    try {
      symlinkSync(mine, lock);
      process.once('exit', () => rmSync(lock, { force: true }));
      return true;
    } catch (e) {
      // If the folder can't be written, a second copy can't damage anything there.
      if ((e as NodeJS.ErrnoException).code !== 'EEXIST') return true;
    }
    const held = read(lock);
    const pid = Number(held.split(' ')[0]);
    if (pid > 0 && isRunning(pid) && held === `${pid} ${startTime(pid)}`) {
      process.removeListener('SIGUSR2', onSecond);
      process.kill(pid, 'SIGUSR2');
      return false;
    }
    // This lock was left by a process that was killed. Another start may be removing it as well and may already have a
    // lock of its own. If that one was taken by mistake, it is put back.
    const old = `${lock}.${process.pid}.old`;
    try {
      renameSync(lock, old);
      const taken = read(old);
      if (taken !== held) symlinkSync(taken, lock);
    } catch (e) {
      if (['EROFS', 'EACCES', 'EPERM'].includes(String((e as NodeJS.ErrnoException).code))) return true;
      // The lock is gone, or another start was faster: try again.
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
