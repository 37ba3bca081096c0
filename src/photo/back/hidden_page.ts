import { extname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { pause, stopError } from '../../base/back/stopped.js';
import { workLimit } from '../../base/back/work_limit.js';
import { isRecord } from '../../base/core/result.js';
import type { Caller, DesktopHost, HostPage } from '../../desktop/back/api.js';
import {
  AI_DONE,
  AI_JOB,
  AI_PROGRESS,
  AI_READY,
  type AiDone,
  type AiWork,
  type Made,
  type Probed,
} from '../core/jobs.js';
import { plainError, type Flags } from './errors.js';
import type { Packs } from './packs.js';

/**
 * Runs the photo AI in a hidden page. That page has no access to the network, and can read only the files served
 * here.
 */

const START_MS = 60_000;
const IDLE_MS = 600_000;
const CLOSE_MS = 3 * 60_000;

const NOT_STARTED = "The photo AI didn't start. Restart Pelmora and try again.";
const TOO_LONG = "The photo AI took too long. Try a smaller photo or 'Fast' quality.";
const NO_MEMORY = "The photo AI ran out of memory. Try a smaller photo, or 'Fast' quality.";
const ENDED = 'The photo AI stopped unexpectedly. Try again.';

const APP_FILES = ['worker.html', 'worker.js'];
const SCRIPT = 'text/javascript; charset=utf-8';
const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': SCRIPT,
  '.mjs': SCRIPT,
  '.wasm': 'application/wasm',
};
/** The first two headers allow the page to use threads. */
const HEADERS = {
  'cross-origin-opener-policy': 'same-origin',
  'cross-origin-embedder-policy': 'require-corp',
  'cross-origin-resource-policy': 'same-origin',
  'cache-control': 'no-store',
  'x-content-type-options': 'nosniff',
};

const appFile = (name: string) => fileURLToPath(new URL(`../page/${name}`, import.meta.url));

/** Returns the file for a URL that the hidden page requests, or undefined if it may not read that. */
export function resolveUrl(
  address: string,
  origin: string,
  packs: Pick<Packs, 'find'>,
): { file: string; type: string } | undefined {
  if (!URL.canParse(address) || /%2e|%2f|%5c|\\/i.test(address)) return undefined;
  const { href, search, pathname } = new URL(address);
  if (!href.startsWith(`${origin}/`) || search) return undefined;
  const steps = pathname.split('/').filter((step) => step !== '');
  const [place, folder = '', name = ''] = steps;
  const file =
    steps.length === 2 && place === 'app' && APP_FILES.includes(folder)
      ? appFile(folder)
      : steps.length === 3 && place === 'rt'
        ? packs.find(folder, name)
        : undefined;
  return file === undefined ? undefined : { file, type: TYPES[extname(file)] ?? 'application/octet-stream' };
}

interface CallOptions {
  signal?: AbortSignal;
  onProgress?: (text: string) => void;
  /** After this time without progress, the job counts as stuck. */
  idleMs?: number;
}

interface Running {
  id: number;
  done(answer: AiDone & { ok: true }): void;
  fail(error: Error): void;
  restartTimeout(): void;
  onProgress?: (text: string) => void;
}

type Answer<W extends AiWork> = W extends { op: 'probe' } ? Probed : Made;

export class HiddenPage {
  private page: HostPage | undefined;
  /** Called when the page has started, or with the reason why it didn't. */
  private started: ((failure?: Error) => void) | undefined;
  private running: Running | undefined;
  /** Jobs that wait for their turn. Stopping one doesn't affect the others. */
  private readonly waiting: { go(): void; fail(error: Error): void }[] = [];
  private busy = false;
  private jobs = 0;
  private closing: NodeJS.Timeout | undefined;

  constructor(
    private readonly host: Pick<DesktopHost, 'openHidden' | 'on'>,
    private readonly origin: string,
    private readonly packs: Pick<Packs, 'find'>,
    private readonly bridge = fileURLToPath(new URL('../../photo_bridge.js', import.meta.url)),
  ) {
    const listen = (channel: string, f: (data: unknown) => void) =>
      host.on(channel, ({ url, main }: Caller, data) => {
        if (main && url.startsWith(`${origin}/`)) f(data);
      });
    listen(AI_READY, () => this.started?.());
    listen(AI_PROGRESS, (data) => {
      if (!isRecord(data) || data.id !== this.running?.id) return;
      this.running?.restartTimeout();
      this.running?.onProgress?.(String(data.text).slice(0, 200));
    });
    listen(AI_DONE, (data) => {
      const job = this.running;
      if (!job || !isRecord(data) || data.id !== job.id) return;
      const answer = data as unknown as AiDone;
      if (answer.ok) job.done(answer);
      else if (answer.plain)
        job.fail(
          plainError(answer.error, {
            ...(answer.blameless && { blameless: true }),
            ...(answer.empty && { empty: true }),
          }),
        );
      else job.fail(new Error(answer.error || 'Something went wrong.'));
    });
  }

  /** Runs a job. Jobs run one at a time, in the order of their calls. */
  async call<W extends AiWork>(work: W, options: CallOptions = {}): Promise<Answer<W>> {
    const { signal } = options;
    await this.waitForTurn(signal);
    clearTimeout(this.closing);
    try {
      await this.open(signal);
      return (await this.run(work, options)) as unknown as Answer<W>;
    } catch (error) {
      // Close the page, because it may have run out of memory or lost the graphics card. The next job gets a new one.
      // If the page only found no product in the photo, it is kept.
      if (!(error as Flags).empty) this.closeWorker();
      throw signal?.aborted ? stopError() : error;
    } finally {
      const next = this.waiting.shift();
      if (next) next.go();
      else {
        this.busy = false;
        this.closing = setTimeout(() => this.closeWorker(), CLOSE_MS).unref();
      }
    }
  }

  private async waitForTurn(signal?: AbortSignal): Promise<void> {
    if (signal?.aborted) throw stopError();
    if (!this.busy) {
      this.busy = true;
      return;
    }
    await new Promise<void>((go, fail) => {
      const leave = () => {
        this.waiting.splice(this.waiting.indexOf(entry), 1);
        fail(stopError());
      };
      const entry = {
        go() {
          signal?.removeEventListener('abort', leave);
          go();
        },
        fail(error: Error) {
          signal?.removeEventListener('abort', leave);
          fail(error);
        },
      };
      signal?.addEventListener('abort', leave);
      this.waiting.push(entry);
    });
  }

  private async open(signal?: AbortSignal): Promise<void> {
    if (this.page && !this.page.destroyed) return;
    const stop = () => this.closeWorker(stopError());
    signal?.addEventListener('abort', stop);
    const limit = new AbortController();
    const outcome = new Promise<Error | undefined>((end) => (this.started = end));
    const page = this.host.openHidden({
      url: `${this.origin}/app/worker.html`,
      bridge: this.bridge,
      serve: (method, url) => {
        const found = method === 'GET' ? resolveUrl(url, this.origin, this.packs) : undefined;
        if (!found) return { status: 404, headers: HEADERS };
        return { status: 200, headers: { ...HEADERS, 'content-type': found.type }, file: found.file };
      },
    });
    this.page = page;
    page.onGone((why) => {
      if (this.page === page) this.closeWorker(plainError(why === 'memory' ? NO_MEMORY : ENDED));
    });
    const late = pause(START_MS, limit.signal).then(() => plainError(NOT_STARTED, { blameless: true }));
    const failure = await Promise.race([outcome, late]);
    limit.abort();
    signal?.removeEventListener('abort', stop);
    if (!failure) return;
    this.closeWorker();
    throw failure;
  }

  private run(work: AiWork, { signal, onProgress, idleMs = IDLE_MS }: CallOptions): Promise<AiDone> {
    const id = ++this.jobs;
    return new Promise<AiDone>((done, fail) => {
      // A running model can only be stopped by closing the whole page.
      const stop = () => this.closeWorker(stopError());
      let idle: NodeJS.Timeout | undefined;
      const restartTimeout = () => {
        clearTimeout(idle);
        idle = workLimit(() => this.closeWorker(plainError(TOO_LONG)), idleMs);
      };
      const end = () => {
        clearTimeout(idle);
        signal?.removeEventListener('abort', stop);
        this.running = undefined;
      };
      this.running = {
        id,
        onProgress,
        restartTimeout,
        done(answer) {
          end();
          done(answer);
        },
        fail(error) {
          end();
          fail(error);
        },
      };
      restartTimeout();
      if (signal?.aborted) return stop();
      signal?.addEventListener('abort', stop);
      this.page!.send(AI_JOB, { ...work, id });
    });
  }

  /** Closes the page. Its job fails with the given reason. */
  private closeWorker(reason: Error = stopError()): void {
    const { page } = this;
    this.page = undefined;
    this.started?.(reason);
    this.running?.fail(reason);
    if (page && !page.destroyed) page.destroy();
  }

  /** Closes the page and stops all jobs, including those that wait. */
  close(): void {
    clearTimeout(this.closing);
    for (const job of this.waiting.splice(0)) job.fail(stopError());
    this.closeWorker();
  }
}
