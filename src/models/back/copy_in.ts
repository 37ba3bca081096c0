import {
  closeSync,
  copyFileSync,
  openSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { PlainError } from '../../base/core/plain_error.js';
import type { FileReader } from '../../base/back/file_reader.js';
import { isBinaryStl } from '../../editor/core/stl.js';
import { checkText } from './check_obj.js';
import { inspect, knownFormat, niceName, readFile, type ImportInfo } from './import3d.js';
import { cantOpen, MAX_BYTES, refuse, type Format } from './import_error.js';

/**
 * A checked copy of the owner's file. The engine opens only this copy, because the owner's file could change after
 * the checks.
 */
export type CheckedCopy = ImportInfo & { copy: string };

/**
 * The name of a material file, without its folder. Some programs write the full path, but the file is only read if it
 * is beside the OBJ.
 */
const MTL_NAME = /[^\\/:]{1,120}\.mtl$/i;
const MAX_MTL_BYTES = 4 * 1024 * 1024;
/**
 * Matches lines that define a color, but not those that name a picture or another file. The name of a color may have
 * slashes.
 */
const MATERIAL = /^\s*(?:newmtl\b.*|(?:Ka|Kd|Ks|Ke|Ns|Ni|d|Tr|illum)\b[^/\\]*)$/;
/**
 * Matches lines that define shapes, their names and colors, but none that name a file. The engine treats all
 * characters up to 0x20 as spaces.
 */
const SHAPE = /^[\0- ]*(?:#|(?:v[tnp]?|[flpogs]|usemtl|cstype|deg|curv|parm|end)(?:[\0- ]|$))/;
const COMMENT = /^[\0- ]*#/;
const COLORS = /^[\0- ]*mtllib[\0- ](.*)$/;
/**
 * The byte order mark. The engine skips a line that begins with it. If that is the first point, all faces get wrong
 * corners.
 */
const BYTE_ORDER_MARK = /^\xef\xbb\xbf/;
const CONTROL = /[\0-\t\x0b-\x1f]/g;
const BATCH = 20_000;

/**
 * Copies the picked file into the new model's folder and checks the copy. Throws a `PlainError` if the file is
 * refused.
 */
export function prepare(src: string, dir: string): CheckedCopy {
  const fmt = knownFormat(src);
  // These formats can be checked without reading the whole file, so a bad file is refused before it is copied.
  const quick = readFile(
    src,
    (file) => fmt === 'ply' || fmt === '3mf' || (fmt === 'stl' && isBinaryStl(file.at(0, 84), file.size)),
  );
  if (quick) inspect(src, fmt);
  let copy: string;
  try {
    copy = copyIn(src, dir, { fmt });
  } catch (error) {
    if (error instanceof PlainError) throw error;
    throw cantOpen('copy', error);
  }
  return { ...inspect(copy, fmt), name: niceName(src), copy };
}

export function copyIn(src: string, dir: string, { fmt }: { fmt: Format }): string {
  const copy = join(dir, `original.${fmt}`);
  if (fmt === 'obj') copyObj(src, copy);
  else if (fmt === 'stl' && readFile(src, isOddText)) copyText(src, copy);
  else copyFileSync(src, copy);
  if (statSync(copy).size > MAX_BYTES + 1024 * 1024) {
    rmSync(copy, { force: true });
    refuse('This file changed while it was being opened. Try again.');
  }
  return copy;
}

/**
 * Whether this is a text STL in capitals, with decimal commas or with the line ends of old Macs. The engine would
 * find no triangles in it.
 */
function isOddText(file: FileReader): boolean {
  const bytes = file.at(0, 4096);
  const head = bytes.toString('latin1');
  if (isBinaryStl(bytes, file.size) || !/^\s*solid\b/i.test(head) || head.includes('\0')) return false;
  return /F[Aa][Cc][Ee][Tt]|V[Ee][Rr][Tt][Ee][Xx]|vertex\s+-?\d+,\d|\r(?!\n)/.test(head.slice(0, -1));
}

function copyText(src: string, dst: string): void {
  const out = openSync(dst, 'w');
  try {
    readFile(src, (file) => {
      for (const piece of file.pieces()) {
        const text = piece.toString('latin1').toLowerCase();
        writeSync(out, text.replaceAll(',', '.').replaceAll('\r', '\n'), null, 'latin1');
      }
    });
  } finally {
    closeSync(out);
  }
}

/** Copies an OBJ without the lines that name other files. Only its colors are kept, in a cleaned file of their own. */
function copyObj(src: string, dst: string): void {
  const out = openSync(dst, 'w');
  let lines: string[] = [];
  let colors = false;
  const write = () => {
    if (lines.length > 0) writeSync(out, `${lines.join('\n')}\n`, null, 'latin1');
    lines = [];
  };
  /** The beginning of a line that continues on the next one, because it ends with a backslash. */
  let begun: string[] = [];
  const take = (part: string) => {
    let line = part.endsWith('\r') ? part.slice(0, -1) : part;
    // A comment doesn't continue on the next line, even if it ends with a backslash, as the path of a folder may.
    if (begun.length === 0 && COMMENT.test(line)) line = line.replace(/\\+$/, '');
    if (line.endsWith('\\')) return void begun.push(line.slice(0, -1));
    if (begun.length > 0) line = [...begun, line].join(' ');
    begun = [];
    // Remove spaces at the beginning of the line. The engine skips them, but the checks don't.
    if (SHAPE.test(line)) lines.push(line.replace(CONTROL, ' ').replace(/^ +/, ''));
    else if (!colors && COLORS.test(line)) {
      colors = true;
      const name = Buffer.from(COLORS.exec(line)![1]!, 'latin1').toString().replace(CONTROL, ' ').trim();
      if (copyMtl(src, join(dirname(dst), 'original.mtl'), name)) lines.push('mtllib original.mtl');
    }
    if (lines.length > BATCH) write();
  };
  try {
    readFile(src, (file) => {
      checkText(file);
      let rest = '';
      for (const piece of file.pieces()) {
        // Latin-1 has one character per byte, so none can be split at the end of a piece.
        const found = (rest + piece.toString('latin1')).replace(BYTE_ORDER_MARK, '').split('\n');
        rest = found.pop()!;
        found.forEach(take);
      }
      take(rest);
      if (begun.length > 0) take('');
    });
    write();
  } finally {
    closeSync(out);
  }
}

/** Copies the colors of an OBJ. Returns false instead of throwing, because an OBJ can be opened without its colors. */
function copyMtl(src: string, dst: string, mtl: string): boolean {
  const name = MTL_NAME.exec(mtl)?.[0];
  if (!name) return false;
  try {
    const file = join(dirname(src), name);
    const facts = statSync(file);
    if (!facts.isFile() || facts.size > MAX_MTL_BYTES) return false;
    const kept = readFileSync(file, 'utf8')
      .split(/\r?\n/)
      .filter((line) => MATERIAL.test(line))
      .map((line) => line.replace(/\\+\s*$/, ''));
    writeFileSync(dst, `${kept.join('\n')}\n`);
    return true;
  } catch {
    return false;
  }
}
