import type { FileReader } from './file_reader.js';
import { damaged, noShape, refuse } from './import_error.js';

const WORD = Buffer.from('endfacet');
const [E, N] = WORD;

export function checkStl(file: FileReader): { faces: number; kind: 'binary' | 'ascii' } {
  if (file.size < 15) damaged('stl');
  const head = file.at(0, 4096);
  if (file.size >= 84) {
    const faces = head.readUInt32LE(80);
    if (84 + 50 * faces === file.size) return faces ? { faces, kind: 'binary' } : noShape();
  }
  if (!/^\s*solid(?![A-Za-z0-9_])/i.test(head.toString('latin1'))) {
    if (file.size >= 84) damaged('stl');
    refuse(
      "This doesn't look like an STL file. Pick a .stl file, or export your model as STL and try again.",
    );
  }
  if (head.includes(0)) damaged('stl');

  const faces = countFacets(file);
  return faces ? { faces, kind: 'ascii' } : noShape();
}

/** Byte by byte: turning hundreds of megabytes into text takes ten times as long as reading them. */
function countFacets(file: FileReader): number {
  let count = 0;
  let seen = 0;
  for (const piece of file.pieces())
    for (let i = 0; i < piece.length; i++) {
      const letter = piece[i] | 0x20; // a capital as its small letter
      if (letter === WORD[seen]) seen++;
      // "endface" may end in the "e" of the next one.
      else seen = letter === E ? 1 : letter === N && seen === 7 ? 2 : 0;
      if (seen < WORD.length) continue;
      count++;
      seen = 0;
    }
  return count;
}
