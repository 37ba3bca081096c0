import { open, readFile } from 'node:fs/promises';
import { replaceFile } from '../../base/back/whole_file.js';
import { fields, list, text } from '../../base/core/read.js';
import type { Found } from './folder_scan.js';
import { sha256 } from './secrets.js';

export const PIECE = 4 * 1024 * 1024;

interface Known {
  size: number;
  mtime: number;
  parts: string[];
}

/** The hashes of files' pieces. A file that kept its size and time is not read again. */
export interface Pieces {
  known(key: string, file: Found): string[] | null;
  /** Null: the file changed meanwhile or can't be read. */
  read(key: string, file: Found): Promise<string[] | null>;
  learn(key: string, file: Omit<Found, 'path'>, parts: string[]): void;
  /** Keeps what was learnt about these files for the next start. */
  save(files: ReadonlySet<string>): void;
}

export async function openPieces(cacheFile: string): Promise<Pieces> {
  const cache = new Map<string, Known>();
  try {
    for (const [key, value] of Object.entries(fields(JSON.parse(await readFile(cacheFile, 'utf8'))))) {
      const { size, mtime, parts } = fields(value);
      cache.set(key, { size: Number(size), mtime: Number(mtime), parts: list(parts).map(text) });
    }
  } catch {
    // every file is read once more
  }
  let changed = false;

  function learn(key: string, { size, mtime }: Omit<Found, 'path'>, parts: string[]): void {
    cache.set(key, { size, mtime, parts });
    changed = true;
  }

  return {
    learn,
    known(key, { size, mtime }) {
      const seen = cache.get(key);
      return seen?.size === size && seen.mtime === mtime ? seen.parts : null;
    },
    async read(key, file) {
      const parts: string[] = [];
      for (let at = 0; at < file.size; at += PIECE) {
        const piece = await readPiece(file, at / PIECE);
        if (!piece) return null;
        parts.push(sha256(piece));
      }
      learn(key, file, parts);
      return parts;
    },
    save(files) {
      for (const key of cache.keys()) if (!files.has(key)) changed = cache.delete(key);
      if (changed) replaceFile(cacheFile, JSON.stringify(Object.fromEntries(cache)));
      changed = false;
    },
  };
}

/** One piece of a file as it was scanned; null when the file is another one by now. */
export async function readPiece({ path, size, mtime }: Found, index: number): Promise<Buffer | null> {
  const file = await open(path, 'r').catch(() => null);
  if (!file) return null;
  try {
    const length = Math.min(PIECE, size - index * PIECE);
    const { bytesRead, buffer } = await file.read(Buffer.alloc(length), 0, length, index * PIECE);
    const now = await file.stat();
    return bytesRead === length && now.size === size && now.mtimeMs === mtime ? buffer : null;
  } catch {
    return null;
  } finally {
    await file.close();
  }
}
