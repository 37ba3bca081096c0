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

/** Where the build puts the tracers and their digests. */
const TRACERS = fileURLToPath(new URL('../tracer', import.meta.url));
let files: TracerFiles | undefined;

/** Reads the tracers once. A file that differs from what the build made isn't used. */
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
  /** Another worker script or other tracers, for tests. */
  thread?: URL;
  tracers?: TracerFiles;
}

/**
 * Traces a picture in a worker thread. The thread ends when it is done, when `signal` aborts or when the time is up.
 */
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
      // A thread that runs out of memory may still report that while it is being terminated. Without a listener, the
      // error would crash Pelmora.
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
          // An error while the progress is shown must not stop the tracing.
        }
    });
    worker.on('error', (error) => fail(new PlainError(/memory/i.test(error.message) ? TOO_BIG : FAILED)));
    worker.on('exit', () => fail(new PlainError(FAILED)));

    // The pixels are copied, not transferred: newer versions of Node can't transfer a buffer that a library
    // allocated.
    worker.postMessage(job);
  });
}

export interface VectorDeps extends WorkerSettings {
  /** Forces one of the tracers: `vtracer` (the main one) or `imagetracer` (the fallback). */
  engine?: string;
  decode?: (path: string) => Promise<VectorizeInput>;
}

const OPTIONS = ['preset', 'colors', 'size', 'contour_mm', 'background', 'detail'];

/** Runs Image to SVG for a Studio job, and writes four files to the folder `dir`. */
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
  const result = await runWorker({ ...picture, opts }, job.handle.signal, (text) => job.say(text), settings);

  const base = /^[a-z-]+$/.test(result.base) ? result.base : 'picture';
  const path = (name: string) => join(dir, name);
  const preview = path('preview.png');
  await writeFile(path(`${base}.svg`), result.svg);
  await writeFile(path(`${base}.dxf`), result.dxf, 'latin1');
  await writeFile(path(`${base}.png`), result.png);
  await writeFile(preview, result.preview);
  const sticker = params.preset === 'sticker';
  return {
    ok: true,
    kind: 'files',
    title: result.title,
    summary: result.summary,
    preview,
    stats: { ...result.stats },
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
