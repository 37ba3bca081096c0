import { readFile } from 'node:fs/promises';
import sharp from 'sharp';
import { PlainError } from '../../base/core/plain_error.js';
import { exifOrientation } from '../core/orientation.js';
import type { VectorizeInput } from '../core/vector_core.js';

/** The longest side of the picture that is traced. */
const WORK_SIDE = 2000;
const UNREADABLE = "That picture can't be read. Save it again as a PNG or JPG and try again.";

/** The picture's pixels, made smaller if need be, and how they have to be turned. */
export async function decode(path: string): Promise<VectorizeInput> {
  try {
    // By its bytes: a file itself would stay open, and on Windows its owner could neither remove nor replace it.
    const bytes = await readFile(path);
    // Some phones write a small fault into every photo, which all programs overlook. Half a photo is still refused.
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
