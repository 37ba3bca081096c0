import type { FileReader } from './file_reader.js';
import { damaged, noShape, refuse } from './import_error.js';

const WORD = 'endfacet';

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

  let faces = 0;
  let tail = '';
  for (const piece of file.pieces()) {
    const text = tail + piece.toString('latin1').toLowerCase();
    for (let at = text.indexOf(WORD); at >= 0; at = text.indexOf(WORD, at + WORD.length)) faces++;
    // One character less than the word can't hold a whole one, so none is counted twice.
    tail = text.slice(1 - WORD.length);
  }
  return faces ? { faces, kind: 'ascii' } : noShape();
}
