import { execFile } from 'node:child_process';
import { totalmem } from 'node:os';

export interface MemoryWatch {
  stop: () => void;
  /** Checks the memory now, without waiting for the timer. */
  tick: () => Promise<void>;
  /** In bytes. */
  limit: number;
}

interface Options {
  onOver: (bytes: number) => void;
  total?: number;
  every?: number;
  /** The process's resident memory in bytes, or null when it can't be read. */
  read?: (pid: number) => Promise<number | null>;
}

/**
 * Calls `onOver` when the process uses more than 60% of the computer's memory. macOS has no limit per process, so a
 * runaway engine would freeze the whole computer.
 */
export function memoryWatch(
  pid: number,
  { onOver, total = totalmem(), every = 2000, read = residentMemory }: Options,
): MemoryWatch {
  const limit = total * 0.6;
  let watching = true;
  const stop = () => {
    watching = false;
    clearInterval(timer);
  };
  const tick = async () => {
    const bytes = await read(pid);
    if (!watching || bytes === null || bytes <= limit) return;
    stop();
    onOver(bytes);
  };
  const timer = setInterval(() => void tick(), every);
  timer.unref();
  return { stop, tick, limit };
}

function residentMemory(pid: number): Promise<number | null> {
  return new Promise((resolve) => {
    execFile('/bin/ps', ['-o', 'rss=', '-p', String(pid)], { timeout: 5000 }, (error, output) => {
      const kib = Number.parseInt(output, 10);
      resolve(error || !(kib > 0) ? null : kib * 1024);
    });
  });
}
