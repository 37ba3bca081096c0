import { compileFunction } from 'node:vm';
import { parentPort, workerData } from 'node:worker_threads';
import { deflateSync } from 'node:zlib';
import { PlainError } from '../../base/core/plain_error.js';
import type { FallbackTracer, TracerExports } from '../core/tracers.js';
import { vectorize } from '../core/vector_core.js';
import type { TraceJob, TraceMessage, TracerFiles } from './worker_messages.js';

/** The worker thread that traces one picture. It gets the tracers as bytes and reads no files. */

declare const WebAssembly: {
  Module: new (bytes: Uint8Array) => object;
  Instance: new (module: object) => { exports: unknown };
};

function orNone<T>(load: () => T): T | null {
  try {
    return load();
  } catch {
    return null;
  }
}

function loadMain(bytes: Uint8Array): TracerExports {
  return new WebAssembly.Instance(new WebAssembly.Module(bytes)).exports as TracerExports;
}

function loadFallback(bytes: Uint8Array): FallbackTracer {
  const module = { exports: {} };
  compileFunction(Buffer.from(bytes).toString(), ['module'])(module);
  return module.exports as FallbackTracer;
}

const { main, fallback } = workerData as TracerFiles;
const wasm = main && orNone(() => loadMain(main));
const imagetracer = fallback && orNone(() => loadFallback(fallback));
const post = (message: TraceMessage, move: ArrayBuffer[] = []) => parentPort!.postMessage(message, move);

parentPort!.once('message', ({ opts, ...picture }: TraceJob) => {
  try {
    const r = vectorize(picture, opts, {
      wasm,
      imagetracer,
      deflate: (bytes) => deflateSync(bytes, { level: 6 }),
      progress: (text) => post({ type: 'progress', text }),
    });
    post({ type: 'done', r }, [r.png.buffer, r.preview.buffer] as ArrayBuffer[]);
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    post({ type: 'error', plain: error instanceof PlainError, message });
  }
});
