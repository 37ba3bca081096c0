import type { FileReader } from '../../base/back/file_reader.js';
import { damaged, noShape, refuse } from './import_error.js';

/** Bytes of each property type. */
const PLY_T = new Map([
  ...['char', 'uchar', 'int8', 'uint8'].map((type) => [type, 1] as const),
  ...['short', 'ushort', 'int16', 'uint16'].map((type) => [type, 2] as const),
  ...['int', 'uint', 'int32', 'uint32', 'float', 'float32'].map((type) => [type, 4] as const),
  ...['double', 'float64'].map((type) => [type, 8] as const),
]);
const FLOATS = ['float', 'float32', 'double', 'float64'];
const FORMATS = ['ascii', 'binary_little_endian', 'binary_big_endian'];

interface Element {
  name: string;
  count: number;
  fields: number;
  /** The size of one element in bytes, if its lists are empty. */
  bytes: number;
  types: Map<string, string>;
}

export function checkPly(file: FileReader): { faces: number; kind: string } {
  const head = file.at(0, 64 * 1024).toString('latin1');
  if (!/^ply\r?\n/.test(head))
    refuse("This doesn't look like a PLY file. Export your model as PLY again and try again.");
  const end = /(?<=\n)end_header\r?\n/.exec(head) ?? damaged('ply');
  const lines = head.slice(0, end.index).split('\n');
  const kind = lines
    .find((line) => line.startsWith('format '))
    ?.trim()
    .split(/\s+/)[1];
  if (!kind || !FORMATS.includes(kind)) damaged('ply');

  const elements = readElements(lines);
  const vertex = elements.find((element) => element.name === 'vertex');
  const face = elements.find((element) => element.name === 'face');
  if (!vertex?.count || !face?.count) noShape();
  if (!['x', 'y', 'z'].every((axis) => FLOATS.includes(vertex.types.get(axis) ?? ''))) damaged('ply');

  let least = end.index + end[0].length;
  for (const { count, fields, bytes } of elements) {
    // In a text file, the shortest field is one digit and a separator.
    least += count * (kind === 'ascii' ? 2 * Math.max(1, fields) : Math.max(1, bytes));
    if (least > file.size) damaged('ply');
  }
  return { faces: face.count, kind };
}

function readElements(lines: readonly string[]): Element[] {
  const elements: Element[] = [];
  const sizeOf = (type: string) => PLY_T.get(type) ?? damaged('ply');
  for (const line of lines) {
    const [word, ...rest] = line.trim().split(/\s+/);
    if (word === 'element') {
      const count = /^\d+$/.test(rest[1] ?? '') ? Number(rest[1]) : NaN;
      if (!Number.isSafeInteger(count)) damaged('ply');
      elements.push({ name: rest[0], count, fields: 0, bytes: 0, types: new Map() });
    }
    const element = elements.at(-1);
    if (word !== 'property' || !element) continue;
    element.fields++;
    if (rest[0] === 'list') {
      element.bytes += sizeOf(rest[1]);
      sizeOf(rest[2]);
    } else {
      element.bytes += sizeOf(rest[0]);
      element.types.set(rest[1], rest[0]);
    }
  }
  return elements;
}
