import { readFile } from 'node:fs/promises';
import sharp from 'sharp';
import { PlainError } from '../../base/core/plain_error.js';
import { exifOrientation } from '../core/orientation.js';
import type { VectorizeInput } from '../core/vector_core.js';

/** Longest side, in pixels. Larger pictures are shrunk before they are traced. */
const WORK_SIDE = 2000;
const UNREADABLE = "That picture can't be read. Save it again as a PNG or JPG and try again.";

/** Reads a picture, and shrinks it if it is large. The pixels stay as stored; `orientation` tells how to turn them. */
export async function decode(path: string): Promise<VectorizeInput> {
  try {
    // Pass the bytes, not the path: sharp would keep the file open, and on Windows the owner could neither delete nor
    // replace it.
    const bytes = await readFile(path);
    // Some phones write a small fault into every photo, which all programs ignore. Truncated photos still fail.
    const { data, info } = await sharp(bytes, { failOn: 'error' })
      .resize({ width: WORK_SIDE, height: WORK_SIDE, fit: 'inside', withoutEnlargement: true })
      .toColourspace('srgb')
      .ensureAlpha()
      .raw()
      .toBuffer({ resolveWithObject: true });
    return { w: info.width, h: info.height, rgba: data, orientation: exifOrientation(bytes) };
  } catch {
    throw new PlainError(UNREADABLE);
  }
}
