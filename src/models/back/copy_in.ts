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

/** What the engine opens: never the owner's own file, which could change after the checks. */
export type CheckedCopy = ImportInfo & { copy: string };

/** Some programs write where it lay when they did. It is read beside the OBJ, and nowhere else. */
const MTL_NAME = /[^\\/:]{1,120}\.mtl$/i;
const LARGEST_MTL = 4 * 1024 * 1024;
/** Colors, without pictures or anything else that names a file. A color's own name may have slashes in it. */
const MATERIAL = /^\s*(?:newmtl\b.*|(?:Ka|Kd|Ks|Ke|Ns|Ni|d|Tr|illum)\b[^/\\]*)$/;
/** Shapes, their names and which color they have: nothing that names a file. The engine takes all up to 0x20 for blanks. */
const SHAPE = /^[\0- ]*(?:#|(?:v[tnp]?|[flpogs]|usemtl|cstype|deg|curv|parm|end)(?:[\0- ]|$))/;
const COMMENT = /^[\0- ]*#/;
const COLORS = /^[\0- ]*mtllib[\0- ](.*)$/;
/** A text's mark: the engine leaves out the line that has it, and all faces would get other corners. */
const MARK = /^\xef\xbb\xbf/;
const CONTROL = /[\0-\t\x0b-\x1f]/g;
const BATCH = 20_000;

/** Copies the picked file into the new model's folder and checks that copy. Refusals are PlainErrors. */
export function prepare(src: string, dir: string): CheckedCopy {
  const fmt = knownFormat(src);
  // A look at the head is quick: no need to copy first.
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

/** An STL in capitals, with commas for points or an old Mac's line ends: the engine would find nothing in it. */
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

/** Rewrites an OBJ so that it names no other file but its own cleaned colors. */
function copyObj(src: string, dst: string): void {
  const out = openSync(dst, 'w');
  let lines: string[] = [];
  let colors = false;
  const write = () => {
    if (lines.length > 0) writeSync(out, `${lines.join('\n')}\n`, null, 'latin1');
    lines = [];
  };
  /** Lines that go on in the next one. */
  let begun: string[] = [];
  const take = (part: string) => {
    let line = part.endsWith('\r') ? part.slice(0, -1) : part;
    // A comment that ends in one, like a folder's path, doesn't go on.
    if (begun.length === 0 && COMMENT.test(line)) line = line.replace(/\\+$/, '');
    if (line.endsWith('\\')) return void begun.push(line.slice(0, -1));
    if (begun.length > 0) line = [...begun, line].join(' ');
    begun = [];
    // Without blanks at its start, which the engine skips and the checks don't.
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
        // One character a byte, so that nothing changes at a piece's edge.
        const found = (rest + piece.toString('latin1')).replace(MARK, '').split('\n');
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

/** Without its colors an OBJ still opens, so nothing here fails. */
function copyMtl(src: string, dst: string, mtl: string): boolean {
  const name = MTL_NAME.exec(mtl)?.[0];
  if (!name) return false;
  try {
    const file = join(dirname(src), name);
    const facts = statSync(file);
    if (!facts.isFile() || facts.size > LARGEST_MTL) return false;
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
