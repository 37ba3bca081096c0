import { existsSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { Worker } from 'node:worker_threads';
import { fsPlain } from '../../base/back/plain_errors.js';
import { stopError } from '../../base/back/stopped.js';
import { unzipEntry } from '../../base/back/unzip.js';
import { zip } from '../../base/back/zip.js';
import { PlainError } from '../../base/core/plain_error.js';
import { unpackError, type ThreadError } from '../../base/core/thread_error.js';
import { isRecord } from '../../base/core/result.js';
import type { Size } from '../../models/core/model.js';
import { colorCount, readObjParts } from '../core/color_obj.js';
import { readStl } from '../core/stl.js';
import { ontoPlates } from '../core/on_plate.js';
import { printModel, type PrintModel } from '../core/print_model.js';
import { COMPONENTS, MODEL, modelTo3mf, RANGES, type Form } from '../core/threemf.js';
import { read3mf } from '../core/threemf_reader.js';

export interface ColorStl {
  file: string;
  hex: string;
}

/**
 * A conversion to 3MF. The source is one STL, a color OBJ with its materials, one STL per color, or a 3MF that
 * Pelmora wrote.
 */
export interface HandoffJob {
  stl?: string;
  obj?: string;
  mtl?: string;
  parts?: ColorStl[];
  threemf?: string;
  /** The model was cut into pieces that lie side by side. Each becomes an object of its own. */
  apart?: boolean;
  /**
   * The size of the printer's plate. If the model doesn't fit on it, things in the model that don't touch each other
   * become objects of their own, too.
   */
  bed?: Size;
  /** How the slicer expects the parts to be listed. Explained at `Form`. */
  form?: Form;
  title?: string;
  outPath?: string;
}

interface Converted {
  bytes: Buffer;
  plates?: number;
}

function make3mf(job: HandoffJob): Converted {
  const { stl, obj, mtl, parts = [], threemf, apart, bed = NO_LIMIT, form = 'components', title } = job;
  if (threemf) return rewrite3mf(readFileSync(threemf), title, form, bed);
  const colors = obj
    ? readObjParts(readFileSync(obj), mtl && existsSync(mtl) ? readFileSync(mtl) : null)
    : (stl ? [{ file: stl, hex: '' }] : parts).map(({ file, hex }) => ({
        f: readStl(readFileSync(file)),
        hex,
      }));
  return pack(ontoPlates(printModel(colors), bed, apart), title, form);
}

const pack = (model: PrintModel, title: string | undefined, form: Form): Converted => ({
  bytes: zip(modelTo3mf(model, title, form)),
  plates: model.plates,
});

const NO_LIMIT: Size = [Infinity, Infinity, Infinity];

/**
 * Rewrites a 3MF that Pelmora wrote: lists its parts in the given form and lays them out on plates. Returns files of
 * other programs unchanged.
 */
function rewrite3mf(file: Buffer, title: string | undefined, form: Form, bed: Size): Converted {
  try {
    const ranges = unzipEntry(file, RANGES, MAX_BYTES);
    const oldForm = ranges?.includes('<volume ')
      ? 'ranges'
      : unzipEntry(file, COMPONENTS, MAX_BYTES) && 'components';
    const model = unzipEntry(file, MODEL, MAX_BYTES);
    const parsed = model && read3mf(model, ranges);
    const laidOut = parsed && ontoPlates(parsed, bed);
    return laidOut && (laidOut !== parsed || oldForm !== form) ? pack(laidOut, title, form) : { bytes: file };
  } catch {
    return { bytes: file };
  }
}

const MAX_BYTES = 2 ** 30;
const FAILED = "The model couldn't be converted.";
const TOO_BIG = 'The model was too big to convert. Try Save STL and open that in your slicer.';

/** Writes the 3MF to `outPath`. Returns how many plates it takes. */
export function convert(job: HandoffJob): number {
  try {
    const { bytes, plates = 1 } = make3mf(job);
    writeFileSync(job.outPath!, bytes);
    return plates;
  } catch (error) {
    throw wasTooLarge(error) ? new PlainError(TOO_BIG) : error;
  }
}

/** Whether the model was larger than a string, an array or the zip format can hold. */
function wasTooLarge(error: unknown): boolean {
  return error instanceof RangeError || (isRecord(error) && error.code === 'ERR_STRING_TOO_LONG');
}

/**
 * Converts on a worker thread, because a large scan takes seconds and gigabytes. Resolves with the number of plates.
 */
export function to3mfFile(
  job: HandoffJob,
  outPath: string,
  signal?: AbortSignal,
  thread = new URL('./handoff_worker.js', import.meta.url),
): Promise<number> {
  const fullJob = { ...job, outPath, title: job.title || 'Model' };
  return new Promise((resolve, reject) => {
    let worker: Worker;
    try {
      worker = new Worker(thread, { workerData: fullJob, resourceLimits: { maxOldGenerationSizeMb: 4096 } });
    } catch {
      resolve(convert(fullJob));
      return;
    }
    signal?.addEventListener('abort', () => {
      reject(stopError());
      void worker.terminate().then(() => rmSync(outPath, { force: true }));
    });
    worker.on('message', ({ error, plates = 1 }: { error?: ThreadError; plates?: number }) => {
      if (!error) resolve(plates);
      else if (error.plain) reject(unpackError(error));
      else if (error.code === 'ENOENT')
        reject(new PlainError("The model file couldn't be found. Save the model again, then retry."));
      else reject(new PlainError(fsPlain(error) ?? FAILED, { cause: error.message }));
    });
    worker.on('error', (error: NodeJS.ErrnoException) =>
      reject(error.code === 'ERR_WORKER_OUT_OF_MEMORY' ? new PlainError(TOO_BIG) : error),
    );
    worker.on('exit', (code) => (code ? reject(new PlainError(TOO_BIG)) : resolve(1)));
  });
}

export const mtlOf = (obj: string) => obj.replace(/\.obj$/i, '.mtl');

/**
 * Returns the STLs, one per color, that the engine wrote beside an exported STL, or null if one is missing. Their
 * names are built here, because a path from the engine can't be trusted.
 */
export function colorParts(dest: string, colors: unknown): ColorStl[] | null {
  if (!Array.isArray(colors) || colors.length < 2 || colors.length > 64) return null;
  const parts = colors.map((hex, k) => ({
    file: `${dest.replace(/\.stl$/i, '')}.c${k}.stl`,
    hex: String(hex),
  }));
  return parts.every(({ file, hex }) => /^#[0-9a-f]{6}$/i.test(hex) && existsSync(file)) ? parts : null;
}

/** Returns how many colors the materials of an OBJ define, or 0 if its material file is missing or too large. */
export function objColorCount(obj: string): number {
  try {
    const mtl = mtlOf(obj);
    if (mtl === obj || statSync(mtl).size > 4 * 1024 * 1024) return 0;
    return colorCount(readFileSync(mtl, 'latin1'));
  } catch {
    return 0;
  }
}
