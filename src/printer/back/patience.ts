import { createReadStream } from 'node:fs';
import type { Writable } from 'node:stream';
import { workLimit } from '../../base/back/work_limit.js';
import { stopped } from './connection.js';
import { LIM } from './limits.js';
import { UserError } from './user_error.js';

const STEP = 2000;

/**
 * Decides when to give up on an exchange with a printer: when the owner clicks Stop, when time is up, or when nothing has
 * moved for a minute. `signal` is aborted then, with the error for the owner as its reason. Time in which the computer
 * sleeps doesn't count, because the connection often survives that.
 */
export class Patience {
  private readonly over = new AbortController();
  private readonly timers: NodeJS.Timeout[] = [];
  private stillMs = 0;

  constructor(
    private readonly owner?: AbortSignal,
    limit?: { ms: number; error: () => UserError },
  ) {
    if (owner?.aborted) this.stop();
    owner?.addEventListener('abort', this.stop);
    if (limit) this.timers.push(workLimit(() => this.over.abort(limit.error()), limit.ms));
    this.timers.push(
      setInterval(() => {
        this.stillMs += STEP;
        if (this.stillMs > LIM.stallMs)
          this.over.abort(
            new UserError('Sending stopped: the printer stopped answering.', { code: 'STALL' }),
          );
      }, STEP),
    );
  }

  private readonly stop = () => this.over.abort(stopped());

  get signal(): AbortSignal {
    return this.over.signal;
  }

  moved(): void {
    this.stillMs = 0;
  }

  /** The real cause of an error. Giving up also breaks the connection, and that error would only confuse the owner. */
  why(error: unknown): unknown {
    return this.signal.aborted ? this.signal.reason : error;
  }

  end(): void {
    this.timers.forEach(clearTimeout);
    this.owner?.removeEventListener('abort', this.stop);
  }
}

const CHUNK = 256 * 1024;

/** Sends a file piece by piece, never faster than the printer takes it. Ends early when `enough` says so. */
export async function sendFile(
  file: string,
  size: number,
  to: Writable,
  patience: Patience,
  onProgress: (done: number) => void = () => {},
  enough = () => false,
): Promise<void> {
  const stream = createReadStream(file, { highWaterMark: CHUNK });
  let sent = 0;
  try {
    const pieces = stream[Symbol.asyncIterator]() as AsyncIterator<Buffer>;
    for (;;) {
      const { value, done } = await pieces.next().catch(() => {
        throw unreadable();
      });
      if (done || enough()) break;
      patience.signal.throwIfAborted();
      await write(to, value as Buffer, patience.signal);
      patience.moved();
      sent += (value as Buffer).length;
      onProgress(size ? sent / size : 1);
    }
    // The file has changed since its size was taken. A part of it must not pass for the whole file.
    if (sent !== size && !enough()) throw unreadable();
  } finally {
    stream.destroy();
  }
}

const unreadable = () => new UserError("The file couldn't be read.");

/** Writes, and waits until it is done. When a connection breaks, the callback may never come, but "close" does. */
export function write(to: Writable, bytes: Buffer | string, signal: AbortSignal): Promise<void> {
  return new Promise((done, fail) => {
    const settle = (error?: Error | null) => {
      to.off('close', closed);
      signal.removeEventListener('abort', aborted);
      if (error) fail(error);
      else done();
    };
    const closed = () => settle(new Error('closed'));
    const aborted = () => settle(signal.reason as Error);
    to.once('close', closed);
    signal.addEventListener('abort', aborted);
    if (to.destroyed) closed();
    else to.write(bytes, settle);
  });
}
