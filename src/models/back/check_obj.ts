import type { FileReader } from '../../base/back/file_reader.js';
import { checkMaterials, noShape, refuse } from './import_error.js';

const LF = 10;
const SPACE = 32;
const V = 118;
const F = 102;
const O = 111;
const U = 117;

/** The engine would take minutes for more objects, and even a small file can have millions. */
const MAX_OBJECTS = 20_000;

export function checkText(file: FileReader): void {
  if (file.at(0, 64 * 1024).includes(0))
    refuse(
      "This doesn't look like an OBJ file (OBJ files are text). Export your model as OBJ again and try again.",
    );
}

export function checkObj(file: FileReader): { faces: number; mtl: string | null } {
  checkText(file);
  let vertices = 0;
  let faces = 0;
  let objects = 0;
  let mtl: string | null = null;
  const materials = new Set<string>();

  const line = (bytes: Buffer, from: number, to: number) => {
    const kind = bytes[from];
    if (bytes[from + 1] === SPACE && to - from >= 2) {
      if (kind === V) vertices++;
      else if (kind === F) faces += Math.max(0, words(bytes, from + 2, to) - 2);
      else if (kind === O) objects++;
    } else if (kind === U && bytes.toString('latin1', from, from + 7) === 'usemtl ') {
      materials.add(bytes.toString('latin1', from + 7, to));
      checkMaterials(materials.size);
    } else if (mtl === null && kind === 109 && bytes.toString('latin1', from, from + 7) === 'mtllib ')
      mtl = bytes.toString('utf8', from + 7, to).trim();
  };

  // The file is read in pieces. This is the beginning of a line that continues in the next piece. In a malicious
  // file, one line can span all pieces.
  let begun: Buffer[] = [];
  const finish = (end: Buffer) => {
    const whole = Buffer.concat([...begun, end]);
    line(whole, 0, whole.length);
    begun = [];
  };
  for (const piece of file.pieces()) {
    let from = 0;
    for (let end = piece.indexOf(LF); end >= 0; end = piece.indexOf(LF, from)) {
      if (begun.length) finish(piece.subarray(0, end));
      else line(piece, from, end);
      from = end + 1;
    }
    begun.push(Buffer.from(piece.subarray(from)));
  }
  finish(Buffer.alloc(0));
  if (objects > MAX_OBJECTS)
    refuse(
      'This model has more than 20,000 separate objects. Join some of them in the program it came from, then try again.',
    );
  return vertices && faces ? { faces, mtl } : noShape();
}

function words(bytes: Buffer, from: number, to: number): number {
  let count = 0;
  for (let i = from, gap = true; i < to; i++) {
    const space = bytes[i] === SPACE || (bytes[i] >= 9 && bytes[i] <= 13);
    if (gap && !space) count++;
    gap = space;
  }
  return count;
}
