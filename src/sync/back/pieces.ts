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

/** The hashes of each file's pieces. A file is read again only when its size or time has changed. */
export interface Pieces {
  known(key: string, file: Found): string[] | null;
  /** Null: the file has changed since it was scanned, or can't be read. */
  read(key: string, file: Found): Promise<string[] | null>;
  learn(key: string, file: Omit<Found, 'path'>, parts: string[]): void;
  /** Saves the hashes of these files for the next start, and forgets all others. */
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
    // There is no cache yet, or it's damaged. Every file is read again.
  }
  let changed = false;

  function learn(key: string, { size, mtime }: Omit<Found, 'path'>, parts: string[]): void {
    cache.set(key, { size, mtime, parts });
    changed = true;
  }

  return {
    learn,
    known(key, { size, mtime }) {
      const cached = cache.get(key);
      return cached?.size === size && cached.mtime === mtime ? cached.parts : null;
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

/** Reads one piece of a file. Null: the file has changed since it was scanned, or can't be read. */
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
