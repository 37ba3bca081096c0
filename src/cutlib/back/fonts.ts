import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { FONTS } from '../../base/core/fonts.js';

/** The 3D engine's scripts use the same font files. */
export const FONT_DIR = join(import.meta.dirname, '../../engine/blender/fonts');

/** Returns the bytes of all fonts by file name, for code that can't read files. */
export function readFonts(): Record<string, Uint8Array> {
  return Object.fromEntries(FONTS.map(({ file }) => [file, readFileSync(join(FONT_DIR, file))]));
}
