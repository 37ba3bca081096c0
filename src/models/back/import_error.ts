import { fsPlain, ICLOUD } from '../../base/back/plain_errors.js';
import { words } from '../../base/back/platform.js';
import { PlainError } from '../../base/core/plain_error.js';
import { fields } from '../../base/core/read.js';

export const MAX_BYTES = 300 * 1024 * 1024;
export const MAX_FACES = 5_000_000;
/** If a model has more faces, the owner is asked whether to simplify it. */
export const SIMPLIFY_AT = 1_000_000;

const LABELS = { stl: 'an STL', obj: 'an OBJ', '3mf': 'a 3MF', glb: 'a GLB', gltf: 'a GLTF', ply: 'a PLY' };
export type Format = keyof typeof LABELS;
export const EXTS = Object.freeze(Object.keys(LABELS) as Format[]);

/**
 * Throws an error about the owner's 3D file. Begin the sentence with "This file" or "This model", which `nameIt`
 * replaces with the file's name.
 */
export function refuse(sentence: string): never {
  throw new PlainError(sentence);
}

export function damaged(format: Format): never {
  return refuse(
    `This file looks damaged, so it can't be opened. Save or export it again as ${LABELS[format]} file and try again.`,
  );
}

export function noShape(): never {
  return refuse(
    "This file has no 3D shape with surfaces in it (it may only have points or lines), so there's nothing to edit or print.",
  );
}

export function tooManyFaces(faces: number): never {
  return refuse(
    `This model has about ${(faces / 1e6).toFixed(1)} million faces. The 3D Workshop can open models up to 5 million faces. Make it lighter in the program it came from (look for "decimate" or "reduce"), then try again.`,
  );
}

/**
 * Refuses a file with too many materials. The engine needs seconds for every thousand, and even a small file can have
 * any number.
 */
export function checkMaterials(count: number): void {
  if (count > 3000)
    refuse(
      'This model has more than 3,000 separate materials. Join some of them in the program it came from, then try again.',
    );
}

/**
 * Errors that remain if the file is moved: another program has it open, a cloud drive can't download it, or the disk
 * is full.
 */
const NOT_THE_FOLDER = ['EBUSY', 'UNKNOWN', ICLOUD, 'ENOSPC'];

/**
 * Returns the error for a file that the system doesn't let Pelmora read. A Mac asks the owner before an application
 * may read Documents or Downloads.
 */
export function cantOpen(
  what: 'open' | 'copy',
  error: unknown,
  platform: string = process.platform,
): PlainError {
  const { code } = fields(error);
  const known = NOT_THE_FOLDER.includes(String(code)) && fsPlain(error, undefined, platform);
  if (known) return new PlainError(known);
  return new PlainError(
    platform === 'darwin'
      ? `macOS didn't let Pelmora ${what} that file. Move it to your Documents folder, or allow Pelmora in System Settings › Privacy & Security › Files & Folders, then try again.`
      : `${words(platform).system} didn't let Pelmora ${what} that file. Copy it to your Documents folder and try again.`,
  );
}
