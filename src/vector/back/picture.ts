import { open } from 'node:fs/promises';
import sharp from 'sharp';
import { PlainError } from '../../base/core/plain_error.js';
import { exifOrientation } from '../core/orientation.js';
import type { VectorizeInput } from '../core/vector_core.js';

/** The longest side of the picture that is traced. */
const WORK_SIDE = 2000;
/** The orientation stands within a picture's first bytes. */
const HEAD = 256 * 1024;
const UNREADABLE = "That picture can't be read. Save it again as a PNG or JPG and try again.";

/** The picture's pixels, made smaller if need be, and how they have to be turned. */
export async function decode(path: string): Promise<VectorizeInput> {
  // Some phones write a small fault into every photo, which all programs overlook. Half a photo is still refused.
  const { data, info } = await sharp(path, { failOn: 'error' })
    .resize({ width: WORK_SIDE, height: WORK_SIDE, fit: 'inside', withoutEnlargement: true })
    .toColourspace('srgb')
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
    .catch(() => {
      throw new PlainError(UNREADABLE);
    });
  return { w: info.width, h: info.height, rgba: data, orientation: await orientationOf(path) };
}

async function orientationOf(path: string): Promise<number> {
  try {
    const file = await open(path);
    try {
      const { bytesRead, buffer } = await file.read(Buffer.alloc(HEAD), 0, HEAD, 0);
      return exifOrientation(buffer.subarray(0, bytesRead));
    } finally {
      await file.close();
    }
  } catch {
    return 1;
  }
}
