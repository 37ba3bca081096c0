import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { FONTS } from '../../base/core/fonts.js';

/** The engine's scripts set words in the same files. */
export const FONT_DIR = join(import.meta.dirname, '../../engine/blender/fonts');

/** The bytes of all the fonts by file name, for whoever sets words without reading files. */
export function readFonts(): Record<string, Uint8Array> {
  return Object.fromEntries(FONTS.map(({ file }) => [file, readFileSync(join(FONT_DIR, file))]));
}
