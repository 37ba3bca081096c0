import { readdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { isFile } from '../../base/back/is_file.js';

/**
 * How the 3D Studio's makers name a model in colors. "model.3mf" and "….gcode.3mf" are an owner's projects from a slicer, and
 * "original.3mf" is what was imported. Only the name tells: to look into a file, a second computer would first download it.
 */
const MADE = /^(?!(?:model|original)\.)[^.]+\.3mf$/;

/** The file with a model's colors that lies beside its STL, as the editor or a maker saved it. */
export function coloredBeside(stl: string): string | null {
  const obj = stl.replace(/\.stl$/i, '.obj');
  if (obj !== stl && isFile(obj)) return obj;
  if (basename(stl) !== 'model.stl' || !isFile(stl)) return null;
  const dir = dirname(stl);
  // A maker's only one has the whole model; of several, each has a part of it.
  const found = readdirSync(dir).filter((name) => MADE.test(name));
  return found.length === 1 ? join(dir, found[0]!) : null;
}
