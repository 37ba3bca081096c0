import { inflateRawSync } from 'node:zlib';
import type { FileReader } from './file_reader.js';

const LARGEST = 64 * 2 ** 20;
const MOST_ENTRIES = 5000;
/** A 32-bit field holds this value if the real number needs 64 bits and stands elsewhere. */
const FULL = 0xffffffff;

export interface ZipEntry {
  name: string;
  method: number;
  packed: number;
  size: number;
  at: number;
  locked: boolean;
}

export class ZipError extends Error {
  constructor(readonly why: 'no zip' | 'damaged' | 'too many' | 'too big') {
    super(why);
  }
}

type Source = Pick<FileReader, 'size' | 'at'>;

/** Lists the entries of a zip file. The file may come from a stranger, so every size that it states is checked. */
export function zipEntries(file: Source): ZipEntry[] {
  const { count, size, offset } = findDirectory(file);
  if (count > MOST_ENTRIES) throw new ZipError('too many');
  if (offset + size > file.size || size > LARGEST) throw new ZipError('damaged');
  const directory = file.at(offset, size);
  const entries: ZipEntry[] = [];
  for (let at = 0; entries.length < count;) {
    if (at + 46 > directory.length || directory.readUInt32LE(at) !== 0x02014b50)
      throw new ZipError('damaged');
    const nameEnd = at + 46 + directory.readUInt16LE(at + 28);
    const extraEnd = nameEnd + directory.readUInt16LE(at + 30);
    if (extraEnd > directory.length) throw new ZipError('damaged');
    const [unpacked, packed, start] = wideSizes(
      [24, 20, 42].map((place) => directory.readUInt32LE(at + place)),
      directory.subarray(nameEnd, extraEnd),
    );
    entries.push({
      name: directory.toString('utf8', at + 46, nameEnd),
      method: directory.readUInt16LE(at + 10),
      packed,
      size: unpacked,
      at: start,
      locked: (directory.readUInt16LE(at + 8) & 1) === 1,
    });
    at = extraEnd + directory.readUInt16LE(at + 32);
  }
  return entries;
}

/**
 * Returns an entry's content, or null if it is neither stored nor deflated, the two methods that every program knows.
 */
export function readEntry(file: Source, entry: ZipEntry, largest = LARGEST): Buffer | null {
  if (entry.packed > largest || entry.size > largest) throw new ZipError('too big');
  const head = file.at(entry.at, 30);
  if (head.length < 30) throw new ZipError('damaged');
  const bytes = file.at(entry.at + 30 + head.readUInt16LE(26) + head.readUInt16LE(28), entry.packed);
  if (bytes.length < entry.packed) throw new ZipError('damaged');
  if (entry.method === 0) return bytes;
  if (entry.method !== 8) return null;
  try {
    return inflateRawSync(bytes, { maxOutputLength: largest });
  } catch (error) {
    throw new ZipError(error instanceof RangeError ? 'too big' : 'damaged');
  }
}

export function unzipEntry(bytes: Buffer, name: string, largest = LARGEST): Buffer | null {
  const file: Source = { size: bytes.length, at: (from, length) => bytes.subarray(from, from + length) };
  const entry = zipEntries(file).find((candidate) => candidate.name === name);
  return entry ? readEntry(file, entry, largest) : null;
}

function findDirectory(file: Source): { count: number; size: number; offset: number } {
  // The end record (22 bytes) and the longest comment that may follow it.
  const tail = file.at(Math.max(0, file.size - 65_557), 65_557);
  const end = tail.length < 22 ? -1 : tail.lastIndexOf('PK\x05\x06', tail.length - 22, 'latin1');
  if (end < 0) throw new ZipError('no zip');
  const found = {
    count: tail.readUInt16LE(end + 10),
    size: tail.readUInt32LE(end + 12),
    offset: tail.readUInt32LE(end + 16),
  };
  if (found.count !== 0xffff && found.size !== FULL && found.offset !== FULL) return found;

  const locator = end - 20;
  if (locator < 0 || tail.readUInt32LE(locator) !== 0x07064b50) throw new ZipError('damaged');
  const at = Number(tail.readBigUInt64LE(locator + 8));
  const record = at + 56 > file.size ? null : file.at(at, 56);
  if (record?.readUInt32LE(0) !== 0x06064b50) throw new ZipError('damaged');
  const [count, size, offset] = [32, 40, 48].map((place) => Number(record.readBigUInt64LE(place)));
  return { count, size, offset };
}

/** Sizes that don't fit into 32 bits are in an extra field, as 64-bit numbers in the order of `sizes`. */
function wideSizes(sizes: number[], extra: Buffer): number[] {
  for (let at = 0; at + 4 <= extra.length;) {
    const end = at + 4 + extra.readUInt16LE(at + 2);
    if (extra.readUInt16LE(at) === 1) {
      let from = at + 4;
      return sizes.map((size) => {
        if (size !== FULL) return size;
        from += 8;
        if (from > Math.min(end, extra.length)) throw new ZipError('damaged');
        return Number(extra.readBigUInt64LE(from - 8));
      });
    }
    at = end;
  }
  return sizes;
}
