import { existsSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { Worker } from 'node:worker_threads';
import { zip } from '../../base/back/zip.js';
import { isRecord } from '../../base/core/result.js';
import { colorCount, readObjParts } from '../core/color_obj.js';
import { readStl } from '../core/stl.js';
import { partsTo3mf, trisTo3mf } from '../core/threemf.js';

/** An STL that holds the triangles of one colour. */
export interface ColorStl {
  file: string;
  hex: string;
}

/** One conversion: from one STL, from a colour OBJ with its materials, or from one STL per colour. */
export interface HandoffJob {
  stl?: string;
  obj?: string;
  mtl?: string;
  parts?: ColorStl[];
  title?: string;
  outPath?: string;
}

export function handoffBytes(job: HandoffJob): Buffer {
  const { stl, obj, mtl, parts = [], title } = job;
  if (stl) return stlTo3mf(readFileSync(stl), title);
  const colors = obj
    ? readObjParts(readFileSync(obj), mtl && existsSync(mtl) ? readFileSync(mtl) : null)
    : parts.map(({ file, hex }) => ({ f: readStl(readFileSync(file)), hex }));
  return zip(partsTo3mf(colors, title));
}

export function stlTo3mf(stl: Uint8Array, title?: string): Buffer {
  return zip(trisTo3mf(readStl(stl), title));
}

const FAILED = "The model couldn't be converted.";
const TOO_BIG = 'The model was too big to convert. Try Save STL and open that in your slicer.';

export function convert(job: HandoffJob): void {
  try {
    writeFileSync(job.outPath!, handoffBytes(job));
  } catch (error) {
    throw outgrown(error) ? new Error(TOO_BIG) : error;
  }
}

/** More than one text, one array or the zip format can hold; the engine's own words would tell the owner nothing. */
function outgrown(error: unknown): boolean {
  return error instanceof RangeError || (isRecord(error) && error.code === 'ERR_STRING_TOO_LONG');
}

/** Converts on a thread of its own: a large scan takes seconds and gigabytes. Rejects with a sentence for the owner. */
export function to3mfFile(
  job: HandoffJob,
  outPath: string,
  signal?: AbortSignal,
  thread = new URL('./handoff_worker.js', import.meta.url),
): Promise<true> {
  const whole = { ...job, outPath, title: job.title || 'Model' };
  return new Promise((resolve, reject) => {
    let worker: Worker;
    try {
      worker = new Worker(thread, { workerData: whole, resourceLimits: { maxOldGenerationSizeMb: 4096 } });
    } catch {
      convert(whole);
      resolve(true);
      return;
    }
    signal?.addEventListener('abort', () => {
      reject(new Error('Stopped.'));
      void worker.terminate().then(() => rmSync(outPath, { force: true }));
    });
    worker.on('message', (answer: { error?: string }) => {
      if (answer.error === undefined) resolve(true);
      else if (/ENOENT|no such file/i.test(answer.error))
        reject(new Error("The model file couldn't be found. Save the model again, then retry."));
      else reject(new Error(answer.error || FAILED));
    });
    worker.on('error', (error: NodeJS.ErrnoException) =>
      reject(new Error(error.code === 'ERR_WORKER_OUT_OF_MEMORY' ? TOO_BIG : error.message || FAILED)),
    );
    worker.on('exit', (code) => (code ? reject(new Error(TOO_BIG)) : resolve(true)));
  });
}

export function stlTo3mfFile(
  stl: string,
  outPath: string,
  title?: string,
  signal?: AbortSignal,
): Promise<true> {
  return to3mfFile({ stl, title }, outPath, signal);
}

const mtlOf = (obj: string) => obj.replace(/\.obj$/i, '.mtl');

export function partsTo3mfFile(
  source: { obj?: string; parts?: ColorStl[] },
  outPath: string,
  title?: string,
  signal?: AbortSignal,
): Promise<true> {
  const { obj, parts } = source;
  return to3mfFile(obj ? { obj, mtl: mtlOf(obj), title } : { parts, title }, outPath, signal);
}

/** The per-colour files beside an exported STL; null unless every one is there. The engine never names a path. */
export function colorParts(dest: string, colors: unknown): ColorStl[] | null {
  if (!Array.isArray(colors) || colors.length < 2 || colors.length > 64) return null;
  const parts = colors.map((hex, k) => ({
    file: `${dest.replace(/\.stl$/i, '')}.c${k}.stl`,
    hex: String(hex),
  }));
  return parts.every(({ file, hex }) => /^#[0-9a-f]{6}$/i.test(hex) && existsSync(file)) ? parts : null;
}

/** How many colours a colour OBJ's materials hold; 0 when that can't be told. */
export function objColorCount(obj: string): number {
  try {
    const mtl = mtlOf(obj);
    if (mtl === obj || statSync(mtl).size > 4 * 1024 * 1024) return 0;
    return colorCount(readFileSync(mtl, 'latin1'));
  } catch {
    return 0;
  }
}
