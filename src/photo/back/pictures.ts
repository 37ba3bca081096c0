import { readdirSync, statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { checkPictureSize } from '../../base/core/picture_size.js';
import { exifOrientation } from '../../vector/core/orientation.js';
import { plainError } from './errors.js';

const MAX_BYTES = 40 * 1024 * 1024;
const naturally = new Intl.Collator('en', { numeric: true, sensitivity: 'base' });

interface Picture {
  buf: Uint8Array;
  /** Width and height as displayed. Phones store an upright photo on its side. */
  w: number;
  h: number;
}

/** Reads a picture file. Throws if it is missing, too large, or neither PNG nor JPG. */
export async function readInput(path: string): Promise<Picture> {
  const found = statSync(path, { throwIfNoEntry: false });
  if (!found?.isFile()) throw plainError('That picture is no longer there. Pick it again.');
  if (found.size > MAX_BYTES) throw plainError('That picture is over 40 MB. Use a smaller one.');
  const buf = await readFile(path);
  const isPng = buf.subarray(0, 4).equals(Buffer.of(0x89, 0x50, 0x4e, 0x47));
  const isJpg = buf.subarray(0, 3).equals(Buffer.of(0xff, 0xd8, 0xff));
  if (!isPng && !isJpg) throw plainError("That file isn't a PNG or JPG picture.");
  const { w, h } = checkPictureSize(buf, isPng ? 'png' : 'jpg');
  return exifOrientation(buf) >= 5 ? { buf, w: h, h: w } : { buf, w, h };
}

/** Returns false for a broken link, so that it doesn't make the whole folder fail. */
function isUsable(path: string): boolean {
  try {
    const found = statSync(path);
    return found.isFile() && found.size > 0 && found.size <= MAX_BYTES;
  } catch {
    return false;
  }
}

const PICTURE = /\.(png|jpe?g|jfif|heic|heif|avif|webp|gif|tiff?|bmp|dng)$/i;

/**
 * Lists a folder's usable pictures in natural order ("photo 2" before "photo 10"), and counts the others, such as the
 * HEIC photos of an iPhone. Skips hidden files: Macs add a "._photo 2" for each "photo 2".
 */
export function listFolder(folder: string): { files: string[]; unusable: number } {
  const pictures = readdirSync(folder).filter((name) => !name.startsWith('.') && PICTURE.test(name));
  const files = pictures
    .filter((name) => /\.(png|jpe?g|jfif)$/i.test(name) && isUsable(join(folder, name)))
    .sort(naturally.compare)
    .map((name) => join(folder, name));
  return { files, unusable: pictures.length - files.length };
}
