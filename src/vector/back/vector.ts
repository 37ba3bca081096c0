import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { Worker } from 'node:worker_threads';
import { stopError } from '../../base/back/stopped.js';
import { workLimit } from '../../base/back/work_limit.js';
import { PlainError } from '../../base/core/plain_error.js';
import { unpackError } from '../../base/core/thread_error.js';
import type { RecipeReply, StudioJob } from '../../studio/core/recipe_reply.js';
import type { VectorizeResult } from '../core/result.js';
import type { VectorizeInput } from '../core/vector_core.js';
import { decode as decodeFile } from './picture.js';
import type { TraceJob, TraceMessage, TracerFiles } from './worker_messages.js';

export { decode } from './picture.js';

const TIMEOUT_MS = 5 * 60_000;
const HEAP_MB = 1536;
const FAILED = 'Something went wrong while tracing. Try again.';
const TOO_BIG = "That picture is too big to trace. Use a smaller one, fewer colors or 'Less detail'.";
const TOO_LONG = "That picture took too long. Try a smaller picture, fewer colors or 'Less detail'.";

/** Where the build leaves the tracers, with their digests. */
const TRACERS = fileURLToPath(new URL('../tracer', import.meta.url));
let files: TracerFiles | undefined;

/** The tracers, read once. One that isn't as the build left it is not used. */
export function engineFiles(dir = TRACERS): TracerFiles {
  return (files ??= readTracers(dir));
}

export function readTracers(dir: string): TracerFiles {
  const read = (name: string): Uint8Array | null => {
    try {
      const digests = JSON.parse(readFileSync(join(dir, 'digests.json'), 'utf8')) as Record<string, string>;
      const bytes = readFileSync(join(dir, name));
      return createHash('sha256').update(bytes).digest('hex') === digests[name] ? bytes : null;
    } catch {
      return null;
    }
  };
  return { main: read('main.wasm'), fallback: read('fallback.js') };
}

export interface WorkerSettings {
  timeout?: number;
  /** Another worker or other tracers, for tests. */
  thread?: URL;
  tracers?: TracerFiles;
}

/** Traces on a thread of its own, which ends with the job, the stop signal or the time limit. */
export function runWorker(
  job: TraceJob,
  signal: AbortSignal,
  progress: (text: string) => void,
  {
    timeout = TIMEOUT_MS,
    thread = new URL('./vector_worker.js', import.meta.url),
    tracers = engineFiles(),
  }: WorkerSettings = {},
): Promise<VectorizeResult> {
  return new Promise((resolve, reject) => {
    if (signal.aborted) {
      reject(stopError());
      return;
    }
    const worker = new Worker(thread, {
      workerData: tracers,
      resourceLimits: { maxOldGenerationSizeMb: HEAP_MB },
    });
    const settle = (end: () => void) => {
      clearTimeout(timer);
      signal.removeEventListener('abort', stop);
      worker.removeAllListeners();
      // A thread that is ended while it runs out of memory may still report that.
      worker.on('error', () => {});
      void worker.terminate();
      end();
    };
    const fail = (error: Error) => settle(() => reject(error));
    const stop = () => fail(stopError());
    const timer = workLimit(() => fail(new PlainError(TOO_LONG)), timeout);
    signal.addEventListener('abort', stop);
    worker.on('message', (message: TraceMessage) => {
      if (message.type === 'done') settle(() => resolve(message.r));
      else if (message.type === 'error') fail(unpackError(message));
      else
        try {
          progress(message.text);
        } catch {
          // Whoever shows it has a problem, not the tracing.
        }
    });
    worker.on('error', (error) => fail(new PlainError(/memory/i.test(error.message) ? TOO_BIG : FAILED)));
    worker.on('exit', () => fail(new PlainError(FAILED)));

    // Copied: newer versions of Node can't move a buffer that a library made.
    worker.postMessage(job);
  });
}

export interface VectorDeps extends WorkerSettings {
  /** A tracer to force. */
  engine?: string;
  decode?: (path: string) => Promise<VectorizeInput>;
}

const OPTIONS = ['preset', 'colors', 'size', 'contour_mm', 'background', 'detail'];

/** Image to SVG for a Studio run: four files in the job's folder. */
export async function make(
  _maker: unknown,
  params: Record<string, unknown>,
  dir: string,
  job: StudioJob,
  { engine = 'auto', decode = decodeFile, ...settings }: VectorDeps = {},
): Promise<RecipeReply> {
  const { image } = params;
  if (typeof image !== 'string' || !/\.(png|jpe?g)$/i.test(image))
    throw new PlainError('Use a PNG or JPG picture for this one.');
  job.say('Getting your picture ready');
  const picture = await decode(image);
  if (job.stopped) throw stopError();
  const opts = { ...Object.fromEntries(OPTIONS.map((name) => [name, params[name]])), engine };
  const made = await runWorker({ ...picture, opts }, job.handle.signal, (text) => job.say(text), settings);

  const base = /^[a-z-]+$/.test(made.base) ? made.base : 'picture';
  const path = (name: string) => join(dir, name);
  const preview = path('preview.png');
  await writeFile(path(`${base}.svg`), made.svg);
  await writeFile(path(`${base}.dxf`), made.dxf, 'latin1');
  await writeFile(path(`${base}.png`), made.png);
  await writeFile(preview, made.preview);
  const sticker = params.preset === 'sticker';
  return {
    ok: true,
    kind: 'files',
    title: made.title,
    summary: made.summary,
    preview,
    stats: { ...made.stats },
    files: [
      {
        path: path(`${base}.svg`),
        label: sticker ? 'Sticker for Cricut' : 'For Cricut, Inkscape',
        type: 'svg',
      },
      { path: path(`${base}.dxf`), label: 'Silhouette Basic, laser', type: 'dxf' },
      { path: path(`${base}.png`), label: sticker ? 'Print, then cut' : 'See-through picture', type: 'png' },
      { path: preview, label: 'Preview', type: 'png' },
    ],
  };
}
