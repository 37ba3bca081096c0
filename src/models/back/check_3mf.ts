import type { FileReader } from '../../base/back/file_reader.js';
import { zipEntries, ZipError, type ZipEntry } from '../../base/back/unzip.js';
import { damaged, refuse } from './import_error.js';

const MAX_TOTAL = 1536 * 1024 * 1024;
const MAX_RATIO = 400;

export function check3mf(file: FileReader): { faces: null; kind: '3mf'; models: number } {
  const names = zipMembers(file).map((member) => member.name.toLowerCase());
  if (new Set(names).size !== names.length)
    refuse("This 3MF file has the same file in it twice, so it wasn't opened.");
  const models = names.filter((name) => /^3d\/.+\.model$/.test(name)).length;
  if (!models)
    refuse('This 3MF file has no 3D model inside it. Export your model as 3MF again and try again.');
  return { faces: null, kind: '3mf', models };
}

/** Returns the files in the package. Refuses suspicious ones before anything is unpacked. */
function zipMembers(file: FileReader): ZipEntry[] {
  const members = entriesOf(file);
  if (!members.length) damaged('3mf');
  let total = 0;
  for (const { name, method, size, packed, at, locked } of members) {
    if (locked) refuse("This 3MF file is password-protected, so it can't be opened.");
    if (method !== 0 && method !== 8)
      refuse(
        "This 3MF file is packed in a way the 3D Workshop can't read. Save it again from your slicer or 3D program and try again.",
      );
    if (unsafe(name)) refuse("This 3MF file has unsafe file names inside it, so it wasn't opened.");
    if (at + packed > file.size) damaged('3mf');
    total += size;
    if (
      total > MAX_TOTAL ||
      (packed > 0 && size / packed > MAX_RATIO && size > 16 * 1024 * 1024) ||
      (method === 8 && !packed && size > 0)
    )
      refuse("This 3MF file unpacks to something far bigger than a 3D model should be, so it wasn't opened.");
  }
  return members;
}

function entriesOf(file: FileReader): ZipEntry[] {
  try {
    return zipEntries(file);
  } catch (error) {
    if (!(error instanceof ZipError)) throw error;
    if (error.why === 'no zip')
      refuse(
        "This doesn't look like a 3MF file (3MF files are a kind of zip). Export your model as 3MF again and try again.",
      );
    if (error.why === 'too many')
      refuse("This 3MF file has too many files inside it to be a normal 3D model, so it wasn't opened.");
    return damaged('3mf');
  }
}

function unsafe(name: string): boolean {
  return !name || name.length > 300 || /^\/|^[A-Za-z]:|\\|(?:^|\/)\.\.(?:\/|$)|[\0-\x1f]/.test(name);
}
