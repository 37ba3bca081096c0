import { mkdirSync, rmdirSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord } from '../../base/core/result.js';
import { plainError } from './errors.js';
import { make } from './makers.js';
import type { PhotoAi } from './photo_ai.js';
import { readInput } from './pictures.js';

/** Makes product photos and enlarged photos for other features, from a picture on the disk. */

export interface PhotoOptions {
  /** The photo gets a new folder inside this one. Without `outDir`, it gets a new model folder. */
  outDir?: string;
  signal?: AbortSignal;
  allowDownload?: boolean;
  /** Called with a message that the owner should see beside the photo. */
  onNotice?: (notice: string) => void;
  /** The makers' form values: `background`, `size`, `quality` and so on. */
  [value: string]: unknown;
}

const MOST_FOLDERS = 50;

/** Makes a new folder, for example "Product photo 2026-05-01 143005". */
function newFolder(outDir: string, title: string, now = new Date()): string {
  const two = (n: number) => String(n).padStart(2, '0');
  const day = [now.getFullYear(), two(now.getMonth() + 1), two(now.getDate())].join('-');
  const time = [now.getHours(), now.getMinutes(), now.getSeconds()].map(two).join('');
  mkdirSync(outDir, { recursive: true });
  for (let n = 1; n <= MOST_FOLDERS; n++) {
    const folder = join(outDir, `${title} ${day} ${time}${n > 1 ? ` (${n})` : ''}`);
    try {
      mkdirSync(folder);
      return folder;
    } catch (error) {
      if (!isRecord(error) || error.code !== 'EEXIST') throw error;
    }
  }
  throw plainError("Couldn't make a folder for the photo. Try again.");
}

function apiOut(outDir: string | undefined, title: string, jobDir: (title: string) => string): string {
  if (outDir !== undefined) return newFolder(outDir, title);
  const dir = jobDir(title);
  mkdirSync(dir, { recursive: true });
  return dir;
}

async function photo(
  ai: PhotoAi,
  jobDir: (title: string) => string,
  task: 'cutout' | 'enlarge',
  picture: string,
  { outDir, signal, allowDownload, onNotice, ...values }: PhotoOptions,
): Promise<string> {
  // Throws if the picture can't be used, before any folder is made.
  await readInput(picture);
  const title = task === 'cutout' ? 'Product photo' : 'Enlarged photo';
  const dir = apiOut(outDir, title, jobDir);
  const handle = new AbortController();
  const stop = () => handle.abort();
  if (signal?.aborted) stop();
  signal?.addEventListener('abort', stop);
  const job = {
    say() {},
    handle,
    get stopped() {
      return handle.signal.aborted;
    },
  };
  try {
    const deps = { aiDownload: allowDownload === true, onNotice };
    const made = await make(ai, { ai: task }, { ...values, image: picture }, dir, job, deps);
    return made.files![0]!.path;
  } catch (error) {
    try {
      rmdirSync(dir);
    } catch {
      // The folder isn't empty, so it is kept.
    }
    throw error;
  } finally {
    signal?.removeEventListener('abort', stop);
  }
}

export function photosFor(ai: PhotoAi, jobDir: (title: string) => string) {
  return {
    cutout: (picture: string, options: PhotoOptions = {}) =>
      photo(ai, jobDir, 'cutout', picture, { margin: 8, ...options }),
    enlarge: (picture: string, options: PhotoOptions = {}) => photo(ai, jobDir, 'enlarge', picture, options),
  };
}
