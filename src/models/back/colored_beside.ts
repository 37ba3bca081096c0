import { readdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { isFile } from '../../base/back/is_file.js';

/**
 * Matches the name that the 3D Studio gives to a model with its colors. "model.3mf" and "….gcode.3mf" are the owner's
 * projects from a slicer, and "original.3mf" was imported. Only the name is checked, because a second computer would
 * have to download the file to read it.
 */
const STUDIO_3MF = /^(?!(?:model|original)\.)[^.]+\.3mf$/;

/**
 * Returns the file with a model's colors, which the editor or the 3D Studio has saved beside its STL. Null if there
 * is none.
 */
export function coloredBeside(stl: string): string | null {
  const obj = stl.replace(/\.stl$/i, '.obj');
  if (obj !== stl && isFile(obj)) return obj;
  if (basename(stl) !== 'model.stl' || !isFile(stl)) return null;
  const dir = dirname(stl);
  // If there are several, each has only a part of the model.
  const found = readdirSync(dir).filter((name) => STUDIO_3MF.test(name));
  return found.length === 1 ? join(dir, found[0]!) : null;
}
