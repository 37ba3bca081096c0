import { closeSync, fstatSync, openSync } from 'node:fs';
import { basename, extname } from 'node:path';
import { check3mf } from './check_3mf.js';
import { checkGlb, checkGltf } from './check_gltf.js';
import { checkObj } from './check_obj.js';
import { checkPly } from './check_ply.js';
import { checkStl, stlSize } from './check_stl.js';
import { PlainError } from '../../base/core/plain_error.js';
import type { Size } from '../core/model.js';
import { nameIt } from './name_it.js';
import { fileReader, type FileReader } from '../../base/back/file_reader.js';
import {
  cantOpen,
  damaged,
  EXTS,
  MAX_BYTES,
  MAX_FACES,
  refuse,
  tooManyFaces,
  type Format,
} from './import_error.js';

/** Checks 3D files before the engine opens them. Only headers and counts are read, not the mesh itself. */

export { EXTS, MAX_BYTES, MAX_FACES, SIMPLIFY_AT } from './import_error.js';

export interface ImportInfo {
  fmt: Format;
  kind?: string;
  /** Null for 3MF: the engine counts the faces when it opens the file. */
  faces: number | null;
  bytes: number;
  name: string;
  /** The material file that an OBJ names. */
  mtl?: string | null;
  /** The file ends in the middle of the model. */
  cut?: boolean;
  /** How many model parts a 3MF holds. */
  models?: number;
}

const CHECKS: Record<Format, (file: FileReader) => Omit<ImportInfo, 'fmt' | 'bytes' | 'name'>> = {
  stl: checkStl,
  obj: checkObj,
  '3mf': check3mf,
  glb: checkGlb,
  gltf: checkGltf,
  ply: checkPly,
};

const fmtOf = (file: string) => EXTS.find((format) => `.${format}` === extname(file).toLowerCase());

export function knownFormat(file: string): Format {
  return (
    fmtOf(file) ??
    refuse("That kind of file can't be opened here. Pick an STL, OBJ, 3MF, GLB, GLTF or PLY file.")
  );
}

/** Opens a file for `read`. Refuses folders and files that are too large. */
export function readFile<T>(file: string, read: (reader: FileReader) => T): T {
  let fd: number;
  try {
    fd = openSync(file, 'r');
  } catch (error) {
    throw cantOpen('open', error);
  }
  try {
    if (!fstatSync(fd).isFile()) refuse("That isn't a file Pelmora can open.");
    const reader = fileReader(fd);
    if (reader.size > MAX_BYTES)
      refuse(
        `This file is ${Math.round(reader.size / 1024 / 1024)} MB. The 3D Workshop opens files up to 300 MB. Make the model lighter in the program it came from, then try again.`,
      );
    return read(reader);
  } finally {
    closeSync(fd);
  }
}

/** Checks a 3D file. Throws a `PlainError` if it is refused. */
export function inspect(file: string, fmt: Format = knownFormat(file)): ImportInfo {
  return readFile(file, (reader) => {
    if (!reader.size) damaged(fmt);
    const found = CHECKS[fmt](reader);
    if (found.faces !== null && found.faces > MAX_FACES) tooManyFaces(found.faces);
    return { ...found, fmt, bytes: reader.size, name: niceName(file) };
  });
}

/**
 * Checks an STL that goes to the slicer unchanged. Returns roughly how large it prints, in millimeters. Throws a
 * `PlainError` if slicers can't read the file.
 */
export function checkStlFile(path: string): Size {
  const fd = openSync(path, 'r');
  try {
    const file = fileReader(fd);
    const found = checkStl(file);
    if (found.cut) damaged('stl');
    const size = stlSize(file, found);
    const longest = Math.max(...size);
    if (!Number.isFinite(longest))
      refuse(
        "This file is written so that slicers can't read it. Open it in the 3D Workshop and save it, then pick the saved file here.",
      );
    if (longest > 0 && longest < 1)
      refuse(
        'This model is smaller than 1 mm, so its file counts in meters or inches. Open it in the 3D Workshop, pick its size there and save it, then pick the saved file here.',
      );
    return size;
  } catch (error) {
    throw error instanceof PlainError ? new PlainError(nameIt(error.message, path)) : error;
  } finally {
    closeSync(fd);
  }
}

/** Turns a file's name into a short name for the page and for folders. */
export function niceName(file: string): string {
  const name = basename(file)
    .replace(/\.[^.]*$/, '')
    .normalize('NFC')
    // Keep combining marks, because Thai and Hindi write vowels with them. Remove those that belong to an emoji.
    .replace(/(?:[^\p{L}\p{M}\p{N} _\-().]|\ufe0f|\u20e3)+/gu, ' ')
    .replace(/\s+/g, ' ');
  return [...name.trim()].slice(0, 60).join('').trim() || 'My 3D file';
}
