import type { FileReader } from '../../base/back/file_reader.js';
import { isBinaryStl } from '../../editor/core/stl.js';
import type { Size } from '../core/model.js';
import { damaged, noShape, refuse } from './import_error.js';

const WORD = 'endfacet';
const SPELLINGS = [WORD, 'ENDFACET', 'Endfacet', 'EndFacet'].map((word) => Buffer.from(word));

export function checkStl(file: FileReader): { faces: number; kind: 'binary' | 'ascii'; cut?: boolean } {
  if (file.size < 15) damaged('stl');
  const head = file.at(0, 4096);
  if (isBinaryStl(head, file.size)) {
    const faces = head.readUInt32LE(80);
    return faces ? { faces, kind: 'binary' } : noShape();
  }
  if (!/^\s*solid(?![A-Za-z0-9_])/i.test(head.toString('latin1'))) {
    if (file.size >= 84) damaged('stl');
    refuse(
      "This doesn't look like an STL file. Pick a .stl file, or export your model as STL and try again.",
    );
  }
  if (head.includes(0)) damaged('stl');

  const faces = countFacets(file);
  const end = file.at(Math.max(0, file.size - 1024), 1024).toString('latin1');
  return faces ? { faces, kind: 'ascii', cut: !/endsolid/i.test(end) } : noShape();
}

function countFacets(file: FileReader): number {
  let count = 0;
  let end = Buffer.alloc(0);
  for (const piece of file.pieces()) {
    // Count a word that is split between two pieces.
    count += countAny(Buffer.concat([end, piece.subarray(0, WORD.length - 1)]));
    count += countPlain(piece) || countAny(piece);
    end = Buffer.from(piece.subarray(1 - WORD.length));
  }
  return count;
}

/** Counts the facets if all are spelled alike, as programs write them. This is many times faster than `countAny`. */
function countPlain(piece: Buffer): number {
  for (const word of SPELLINGS) {
    let count = 0;
    for (let at = piece.indexOf(word); at >= 0; at = piece.indexOf(word, at + word.length)) count++;
    if (count) return count;
  }
  return 0;
}

function countAny(piece: Buffer): number {
  return piece.toString('latin1').toLowerCase().split(WORD).length - 1;
}

const SAMPLES = 200;

/**
 * Returns roughly how large the model prints, in millimeters. Reads only samples of the file. Sizes aren't finite for
 * text that slicers can't read, such as text in capitals or with decimal commas.
 */
export function stlSize(file: FileReader, { faces, kind }: ReturnType<typeof checkStl>): Size {
  const points = Array.from({ length: SAMPLES }, (_, i) =>
    kind === 'binary'
      ? cornersOf(file.at(84 + 50 * Math.floor((faces * i) / SAMPLES), 50))
      : cornersIn(file.at(Math.floor((file.size * i) / SAMPLES), 1000).toString('latin1')),
  ).flat();
  return [0, 1, 2].map((axis) => {
    const along = points.map((point) => point[axis]!);
    return Math.max(...along) - Math.min(...along);
  }) as Size;
}

const cornersOf = (face: Buffer) =>
  [12, 24, 36].map((corner) => [0, 4, 8].map((axis) => face.readFloatLE(corner + axis)));

const cornersIn = (text: string) =>
  [...text.matchAll(/vertex\s+(\S+)\s+(\S+)\s+(\S+)\s/g)].map((found) => found.slice(1).map(Number));
