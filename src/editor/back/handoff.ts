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

/** An STL that holds the triangles of one colour. */
export interface ColorStl {
  file: string;
  hex: string;
}

/** One conversion: from one STL, from a colour OBJ with its materials, from one STL per colour, or from our own 3MF. */
export interface HandoffJob {
  stl?: string;
  obj?: string;
  mtl?: string;
  parts?: ColorStl[];
  threemf?: string;
  /** Cut pieces lie side by side in it. Each becomes an object of its own. */
  apart?: boolean;
  /** What it is to be printed on: loose things that reach beyond it come apart, too. */
  bed?: Size;
  /** The one that the slicer understands. */
  form?: Form;
  title?: string;
  outPath?: string;
}

interface Made {
  bytes: Buffer;
  /** How many plates its things take. */
  plates?: number;
}

function made(job: HandoffJob): Made {
  const { stl, obj, mtl, parts = [], threemf, apart, bed = ENDLESS, form = 'components', title } = job;
  if (threemf) return inForm(readFileSync(threemf), title, form, bed);
  const colors = obj
    ? readObjParts(readFileSync(obj), mtl && existsSync(mtl) ? readFileSync(mtl) : null)
    : (stl ? [{ file: stl, hex: '' }] : parts).map(({ file, hex }) => ({
        f: readStl(readFileSync(file)),
        hex,
      }));
  return packed(ontoPlates(printModel(colors), bed, apart), title, form);
}

const packed = (model: PrintModel, title: string | undefined, form: Form): Made => ({
  bytes: zip(modelTo3mf(model, title, form)),
  plates: model.plates,
});

const ENDLESS: Size = [Infinity, Infinity, Infinity];

/** A 3MF of ours, its parts told in the way asked for. Any other file stays as it is. */
function inForm(file: Buffer, title: string | undefined, form: Form, bed: Size): Made {
  try {
    const ranges = unzipEntry(file, RANGES, MOST);
    const now = ranges?.includes('<volume ') ? 'ranges' : unzipEntry(file, COMPONENTS, MOST) && 'components';
    const model = unzipEntry(file, MODEL, MOST);
    const read = model && read3mf(model, ranges);
    const laid = read && ontoPlates(read, bed);
    return laid && (laid !== read || now !== form) ? packed(laid, title, form) : { bytes: file };
  } catch {
    return { bytes: file };
  }
}

const MOST = 2 ** 30;
const FAILED = "The model couldn't be converted.";
const TOO_BIG = 'The model was too big to convert. Try Save STL and open that in your slicer.';

/** Answers how many plates it takes. */
export function convert(job: HandoffJob): number {
  try {
    const { bytes, plates = 1 } = made(job);
    writeFileSync(job.outPath!, bytes);
    return plates;
  } catch (error) {
    throw outgrown(error) ? new PlainError(TOO_BIG) : error;
  }
}

/** More than one text, one array or the zip format can hold; the engine's own words would tell the owner nothing. */
function outgrown(error: unknown): boolean {
  return error instanceof RangeError || (isRecord(error) && error.code === 'ERR_STRING_TOO_LONG');
}

/**
 * Converts on a thread of its own: a large scan takes seconds and gigabytes. Answers how many plates it takes, or rejects with
 * a sentence for the owner.
 */
export function to3mfFile(
  job: HandoffJob,
  outPath: string,
  signal?: AbortSignal,
  thread = new URL('./handoff_worker.js', import.meta.url),
): Promise<number> {
  const whole = { ...job, outPath, title: job.title || 'Model' };
  return new Promise((resolve, reject) => {
    let worker: Worker;
    try {
      worker = new Worker(thread, { workerData: whole, resourceLimits: { maxOldGenerationSizeMb: 4096 } });
    } catch {
      resolve(convert(whole));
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
