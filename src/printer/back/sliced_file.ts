import { closeSync, openSync } from 'node:fs';
import { inflateSync } from 'node:zlib';
import { fileReader, type FileReader } from '../../base/back/file_reader.js';
import { readEntry, zipEntries, ZipError } from '../../base/back/unzip.js';
import type { SliceStats } from './api.js';
import { LIM } from './limits.js';
import { UserError } from './user_error.js';

const HEAD = 64 * 1024;
const TAIL = 512 * 1024;
const MOST_COLORS = 16;
const INFO = 'Metadata/slice_info.config';

const tenth = (grams: number) => Math.round(grams * 10) / 10;
const hex = (color: string | undefined) => /^#[0-9a-f]{6}/i.exec(color ?? '')?.[0].toLowerCase() ?? null;

/** Reads the print time and the filament from any slicer's file. Never reads the whole file, so large ones are fast. */
export function sliceStats(path: string): SliceStats {
  if (/\.3mf$/i.test(path)) return bambuStats(path);
  const { head, tail } = endsOf(path);
  return gcodeStats(head.startsWith('GCDE') ? withFile(path, binaryComments) : `${head}\n${tail}`);
}

const BLOCK = { gcode: 1, thumbnail: 5 };
const MOST_BLOCKS = 50;
const MOST_IN_BLOCK = 2 ** 22;

/** The metadata at the beginning of a binary G-code file, written like the comments of plain G-code. */
function binaryComments(file: FileReader): string {
  const comments: string[] = [];
  const checksum = file.at(8, 2).readUInt16LE() === 0 ? 0 : 4;
  let at = 10;
  for (let block = 0; block < MOST_BLOCKS && at + 12 <= file.size; block++) {
    const head = file.at(at, 12);
    const [type, compression] = [head.readUInt16LE(0), head.readUInt16LE(2)];
    if (type === BLOCK.gcode) break;
    const length = head.readUInt32LE(compression === 0 ? 4 : 8);
    const from = at + (compression === 0 ? 8 : 12) + (type === BLOCK.thumbnail ? 6 : 2);
    if (type !== BLOCK.thumbnail && length <= MOST_IN_BLOCK) {
      const data = file.at(from, length);
      // 0 is none and 1 is deflate. Metadata is never compressed in another way.
      comments.push(
        (compression === 1 ? inflateSync(data, { maxOutputLength: MOST_IN_BLOCK }) : data).toString(),
      );
    }
    at = from + length + checksum;
  }
  return comments.join('\n').replace(/^/gm, ';');
}

function withFile<T>(path: string, read: (file: FileReader) => T): T {
  const fd = openSync(path, 'r');
  try {
    return read(fileReader(fd));
  } finally {
    closeSync(fd);
  }
}

export const endsOf = (path: string): { head: string; tail: string } =>
  withFile(path, (file) => ({
    head: file.at(0, HEAD).toString('latin1'),
    tail: file.at(Math.max(0, file.size - TAIL), TAIL).toString('latin1'),
  }));

const UNITS: Record<string, number> = { d: 86_400, h: 3600, m: 60, s: 1 };

/** "1d 2h 3m 4s" is 93784 seconds. */
export function parseDuration(text: string): number | null {
  const found = [...text.matchAll(/(?<!\d)(\d{1,9}) ?([dhms])/gi)];
  if (!found.length) return null;
  return found.reduce((sum, [, count, unit]) => sum + Number(count) * UNITS[unit.toLowerCase()], 0);
}

export function gcodeStats(text: string): SliceStats {
  const comment = (...names: string[]) => {
    for (const name of names) {
      const found = new RegExp(`;[ \\t]*${name}[ \\t]*[=:][ \\t]*([^\\r\\n]*)`, 'i').exec(text);
      if (found) return found[1];
    }
    return '';
  };
  const time =
    comment('estimated printing time(?: \\(normal mode\\))?') ||
    comment('total estimated time').split(';')[0];
  const used = comment(
    'filament used \\[g\\]',
    'total filament used \\[g\\]',
    'total filament weight \\[g\\]',
  )
    .split(',')
    .map((grams) => parseFloat(grams) || 0);
  const materials = comment('filament_type').split(';');
  const colors = comment('filament_colou?r').split(';');
  // Bambu Studio lists only the weights of the filaments in use, and their numbers in another comment: "filament: 1,3".
  const inUse = (comment('filament').match(/\d+/g) ?? []).map(Number).sort((a, b) => a - b);
  const placeOf = (i: number) => (inUse.length === used.length ? inUse[i]! - 1 : i);
  const sum = used.reduce((all, grams) => all + grams, 0);
  return {
    seconds: parseDuration(time),
    grams: sum > 0 ? tenth(sum) : null,
    colors: used
      .map((grams, i) => ({
        color: hex(colors[placeOf(i)]),
        material: materials[placeOf(i)] || null,
        grams: tenth(grams),
      }))
      .filter(({ grams }) => grams > 0)
      .slice(0, MOST_COLORS),
  };
}

/** Throws if the 3MF holds no G-code: then it is a model that nobody has sliced yet. */
export function bambuStats(path: string): SliceStats {
  const { plates, info } = withFile(path, firstPlate);
  const about = (key: string) =>
    Number(new RegExp(`key="${key}"\\s+value="([^"]*)"`).exec(info)?.[1]) || null;
  const [seconds, grams] = [about('prediction'), about('weight')];
  return {
    seconds: seconds && Math.round(seconds),
    grams: grams && tenth(grams),
    colors: [...info.matchAll(/<filament\s([^<>]*)>/g)]
      .slice(0, MOST_COLORS)
      .map(([, tag]) => {
        const attribute = (name: string) => new RegExp(`\\b${name}="([^"]*)"`).exec(tag)?.[1];
        const used = tenth(Number(attribute('used_g')) || 0);
        return { color: hex(attribute('color')), material: attribute('type') || null, grams: used };
      })
      .filter(({ grams: used }) => used > 0),
    ...(plates.length > 1 && { plates: plates.length }),
  };
}

/** The G-code to print from a sliced 3MF. If only the third plate was saved, that is "Metadata/plate_3.gcode". */
export const plateToPrint = (path: string): string => withFile(path, firstPlate).plates[0]!;

function firstPlate(file: FileReader): { plates: string[]; info: string } {
  try {
    if (file.size > LIM.upload) throw new ZipError('damaged');
    const entries = zipEntries(file);
    const plates = entries
      .map(({ name }) => name)
      .filter((name) => /^Metadata\/plate_\d+\.gcode$/.test(name))
      .sort((a, b) => a.localeCompare(b, 'en', { numeric: true }));
    if (plates.length === 0)
      throw new UserError("The slicer didn't make a printable file. Check the model fits on the plate.");
    const info = entries.find(({ name }) => name === INFO);
    const xml = (info && readEntry(file, info, 2 ** 20)?.toString()) ?? '';
    return { plates, info: xml.slice(0, 200_000).split('</plate>', 1)[0]! };
  } catch (error) {
    if (!(error instanceof ZipError)) throw error;
    throw new UserError(
      error.why === 'too big' ? 'The sliced file is too big to read.' : "The sliced file can't be read.",
    );
  }
}
