import { linkSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** The kernel's start time of a process, so that a later one with the same number isn't taken for it. */
function born(pid: number): string {
  try {
    const stat = readFileSync(`/proc/${pid}/stat`, 'utf8');
    return stat.slice(stat.lastIndexOf(')') + 2).split(' ')[19];
  } catch {
    return '';
  }
}

function runs(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch (e) {
    return (e as NodeJS.ErrnoException).code === 'EPERM';
  }
}

/** Takes the data folder for this process. False: another one has it, and was told that a second start came. */
export function lockFolder(dir: string, onSecond: () => void): boolean {
  mkdirSync(dir, { recursive: true });
  const lock = join(dir, 'running');
  const mine = `${lock}.${process.pid}`;
  // Listening first: the signal would end a process that doesn't.
  process.on('SIGUSR2', onSecond);
  writeFileSync(mine, `${process.pid} ${born(process.pid)}`);
  try {
    for (;;) {
      try {
        linkSync(mine, lock);
        process.once('exit', () => rmSync(lock, { force: true }));
        return true;
      } catch (e) {
        if ((e as NodeJS.ErrnoException).code !== 'EEXIST') throw e;
      }
      const held = read(lock);
      const pid = Number(held.split(' ')[0]);
      if (pid > 0 && runs(pid) && held === `${pid} ${born(pid)}`) {
        process.removeListener('SIGUSR2', onSecond);
        process.kill(pid, 'SIGUSR2');
        return false;
      }
      // Left by a process that was killed. Another start may be clearing it away too: give back a fresh one.
      const old = `${mine}.old`;
      try {
        renameSync(lock, old);
        if (read(old) !== held) linkSync(old, lock);
      } catch {
        // it has gone, or a third one was quicker: look again
      }
      rmSync(old, { force: true });
    }
  } finally {
    rmSync(mine, { force: true });
  }
}

function read(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
