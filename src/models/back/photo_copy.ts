import { createHash } from 'node:crypto';
import { closeSync, mkdirSync, openSync, readFileSync, readSync, statSync, utimesSync } from 'node:fs';
import { basename, extname, join } from 'node:path';
import { soundJpg } from '../../base/back/sound_jpg.js';
import { replaceFile } from '../../base/back/whole_file.js';
import { PlainError } from '../../base/core/plain_error.js';
import type { Result } from '../../base/core/result.js';
import { imageSize } from '../../base/core/picture_size.js';
import { noteCopy } from './photo_index.js';

const MAX_BYTES = 40 * 1024 * 1024;
const MAX_PIXELS = 100_000_000;
const NOT_OPENED = "That photo couldn't be opened. Pick it again.";
const NO_PHOTO = "That file isn't a PNG or JPG photo.";

/**
 * Copies a picked photo to a folder that the 3D engine may read. The copy is named by the hash of its content. From
 * then on, the model doesn't need the owner's own file.
 */
export async function copyIn(
  src: unknown,
  dir: string,
  now = Date.now(),
): Promise<Result<{ path: string; name: string }>> {
  try {
    const bytes = await soundJpg(checkedPhoto(src));
    const name = `${createHash('sha256').update(bytes).digest('hex')}${kind(bytes)}`;
    const path = join(dir, name);
    keep(bytes, path, dir, name, now);
    return { ok: true, path, name: basename(String(src)).slice(0, 120) };
  } catch (error) {
    const sorry = "The photo couldn't be copied. Check there's free disk space, then try again.";
    return { ok: false, error: error instanceof PlainError ? error.message : sorry };
  }
}

function checkedPhoto(src: unknown): Buffer {
  if (typeof src !== 'string' || src.length > 4096 || !/^\.(png|jpe?g|jfif)$/i.test(extname(src)))
    throw new PlainError('Pick a PNG or JPG photo.');
  const { size, file, first } = opened(src);
  if (!file) throw new PlainError('Pick a PNG or JPG photo.');
  if (size === 0) throw new PlainError('That photo is empty. Pick another one.');
  if (size > MAX_BYTES) throw new PlainError('That photo is bigger than 40 MB. Pick a smaller one.');
  if (!kind(first)) throw new PlainError(NO_PHOTO);
  const bytes = orRefuse(() => readFileSync(src));
  if (bytes.length === 0 || bytes.length > MAX_BYTES)
    throw new PlainError('That photo changed while it was being read. Pick it again.');
  if (!kind(bytes)) throw new PlainError(NO_PHOTO);
  const { w, h } = imageSize(bytes) ?? { w: 0, h: 0 };
  if (w * h === 0)
    throw new PlainError(
      "That photo couldn't be read. Open it in Photos or Paint, save it again as PNG or JPG, then pick it.",
    );
  if (w * h > MAX_PIXELS)
    throw new PlainError(
      `That photo is too large (about ${Math.round((w * h) / 1e6)} megapixels, ${w} × ${h} pixels). ` +
        'Save a smaller copy, for example 6000 × 4000 pixels, and pick that one.',
    );
  return bytes;
}

/** Returns a file's size and first bytes, so that a video which was picked by mistake isn't read completely. */
function opened(src: string) {
  return orRefuse(() => {
    const about = statSync(src);
    const first = Buffer.alloc(8);
    if (about.isFile() && about.size <= MAX_BYTES) {
      const fd = openSync(src, 'r');
      try {
        readSync(fd, first);
      } finally {
        closeSync(fd);
      }
    }
    return { size: about.size, file: about.isFile(), first };
  });
}

function orRefuse<T>(read: () => T): T {
  try {
    return read();
  } catch {
    throw new PlainError(NOT_OPENED);
  }
}

/** Returns the type by the content, because the extension may be wrong. */
function kind(bytes: Buffer): '.png' | '.jpg' | null {
  if (bytes.subarray(0, 8).equals(Buffer.from('89504e470d0a1a0a', 'hex'))) return '.png';
  return bytes.subarray(0, 3).equals(Buffer.from('ffd8ff', 'hex')) ? '.jpg' : null;
}

function keep(bytes: Buffer, path: string, dir: string, name: string, now: number): void {
  mkdirSync(dir, { recursive: true });
  const there = same(path, bytes);
  if (there)
    try {
      utimesSync(path, now / 1000, now / 1000);
    } catch {
      // The file only looks older than it is. The index has the right time.
    }
  else replaceFile(path, bytes);
  noteCopy(dir, name, now, there);
}

function same(path: string, bytes: Buffer): boolean {
  try {
    return readFileSync(path).equals(bytes);
  } catch {
    return false;
  }
}
