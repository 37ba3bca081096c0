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
  /** As it is seen: phones store an upright photo lying on its side. */
  w: number;
  h: number;
}

/** Reads a picture file after checking that it is one that can be decoded. */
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

/** One broken link, or a file that may not be read, must not cost the whole folder. */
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
 * A folder's pictures as a person would order them: photo 2 before photo 10; and how many more there are that can't be
 * used, as those of an iPhone often can't. Macs leave a "._photo 2" beside each.
 */
export function listFolder(folder: string): { files: string[]; unusable: number } {
  const pictures = readdirSync(folder).filter((name) => !name.startsWith('.') && PICTURE.test(name));
  const files = pictures
    .filter((name) => /\.(png|jpe?g|jfif)$/i.test(name) && isUsable(join(folder, name)))
    .sort(naturally.compare)
    .map((name) => join(folder, name));
  return { files, unusable: pictures.length - files.length };
}
