import type { Catalog, CutPreview, Thumb } from '../core/catalog.js';
import type { Stale } from '../core/channels.js';
import type { CutFileSet } from '../core/job.js';
import { PlainError } from '../../base/core/plain_error.js';
import { unpackError } from '../../base/core/thread_error.js';
import type { CutAnswer, CutRequest } from '../core/work.js';

const JOB_MS = 30_000;
const IDLE_MS = 3 * 60_000;
const STALE: Stale = { ok: false, stale: true };

/**
 * The waiting job with the lowest number runs first. The catalog is urgent because the owner sees an empty screen
 * until it arrives.
 */
const PRIORITY = { catalog: 0, preview: 1, files: 2, thumbs: 6 };

interface Answers {
  catalog: Catalog;
  thumbs: (Thumb | { id: string; error: string })[];
  preview: CutPreview;
  files: CutFileSet;
}

export interface Thread {
  postMessage(request: CutRequest): void;
  on(event: 'message', listener: (answer: CutAnswer) => void): unknown;
  on(event: 'error' | 'exit', listener: () => void): unknown;
  terminate(): Promise<unknown>;
}

interface Job {
  op: CutRequest['op'];
  args: readonly unknown[];
  stale?: () => boolean;
  done(answer: unknown): void;
  fail(error: Error): void;
}

export function isStale(answer: object): answer is Stale {
  return answer === STALE;
}

/**
 * Gives jobs to a worker thread, one at a time. The thread starts with the first job, and ends when it has been idle
 * for a while, takes too long or crashes. The next job then starts a new one.
 */
export class CutQueue {
  private readonly waiting: Job[] = [];
  private running: (Job & { seq: number; limit: NodeJS.Timeout }) | undefined;
  private thread: Thread | undefined;
  private idle: NodeJS.Timeout | undefined;
  private seq = 0;

  constructor(private readonly start: () => Thread) {}

  /** Adds a job. `stale` is called when the job's turn comes, and returns whether its answer is no longer needed. */
  ask<O extends CutRequest['op']>(
    op: O,
    args: readonly unknown[] = [],
    stale?: () => boolean,
  ): Promise<Answers[O] | Stale> {
    return new Promise((done, fail) => {
      this.waiting.push({ op, args, stale, done: done as Job['done'], fail });
      this.pump();
    });
  }

  /** Answers all waiting jobs as stale. The running job continues. */
  clear(): void {
    for (const job of this.waiting.splice(0)) job.done(STALE);
  }

  private pump(): void {
    clearTimeout(this.idle);
    while (!this.running) {
      this.waiting.sort((a, b) => PRIORITY[a.op] - PRIORITY[b.op]);
      const job = this.waiting.shift();
      if (!job) {
        this.idle = setTimeout(() => this.drop(), IDLE_MS).unref();
        return;
      }
      if (job.stale?.()) job.done(STALE);
      else this.run(job);
    }
  }

  private run(job: Job): void {
    try {
      this.thread ??= this.listen(this.start());
    } catch {
      job.fail(new PlainError("The cut-file maker couldn't start. Restart Pelmora and try again."));
      return;
    }
    const seq = ++this.seq;
    const limit = setTimeout(() => {
      this.drop();
      this.end()?.fail(new PlainError('That took too long. Try shorter words or a smaller size.'));
      this.pump();
    }, JOB_MS);
    this.running = { ...job, seq, limit };
    this.thread.postMessage({ seq, op: job.op, args: job.args });
  }

  private listen(thread: Thread): Thread {
    thread.on('message', (answer) => {
      if (answer.seq !== this.running?.seq) return;
      const job = this.end();
      if (answer.ok) job?.done(answer.r);
      else job?.fail(unpackError(answer));
      this.pump();
    });
    const broke = () => {
      if (thread !== this.thread) return;
      this.thread = undefined;
      this.end()?.fail(new PlainError('Something went wrong while making that. Try again.'));
      this.pump();
    };
    thread.on('error', broke);
    thread.on('exit', broke);
    return thread;
  }

  /** Returns the running job and marks it as finished. */
  private end(): Job | undefined {
    const job = this.running;
    clearTimeout(job?.limit);
    this.running = undefined;
    return job;
  }

  /** Ends the thread. `this.thread` is cleared first, so that the thread's last events are ignored. */
  private drop(): void {
    const thread = this.thread;
    this.thread = undefined;
    thread?.terminate().catch(() => {});
  }
}
