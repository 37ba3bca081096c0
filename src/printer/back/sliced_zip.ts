import { closeSync, fstatSync, openSync, readSync } from 'node:fs';
import { inflateRawSync } from 'node:zlib';
import { LIM } from './limits.js';
import { UserError } from './user_error.js';

const END_SIZE = 22;
/** The end record and the longest comment after it. */
const TAIL = END_SIZE + 65_535;
const MOST_ENTRIES = 5000;
const LARGEST_DIRECTORY = 8 * 2 ** 20;

interface Entry {
  method: number;
  packed: number;
  size: number;
  at: number;
}

export interface SlicedZip {
  names: string[];
  /** Null when there is none of that name. */
  read: (name: string, most: number) => Buffer | null;
}

export function readAt(fd: number, at: number, length: number): Buffer {
  const bytes = Buffer.alloc(length);
  return bytes.subarray(0, readSync(fd, bytes, 0, length, at));
}

/**
 * Looks into a zip file of up to a gigabyte without reading more than what is asked for. It may come from anywhere, so
 * no size that it names is trusted.
 */
export function withZip<T>(path: string, look: (zip: SlicedZip) => T): T {
  const fd = openSync(path, 'r');
  try {
    const entries = directory(fd);
    return look({
      names: [...entries.keys()],
      read(name, most) {
        const entry = entries.get(name);
        if (!entry) return null;
        if (entry.packed > most || entry.size > most)
          throw new UserError('The sliced file is too big to read.');
        const head = readAt(fd, entry.at, 30);
        if (head.length < 30) throw unreadable();
        const from = entry.at + 30 + head.readUInt16LE(26) + head.readUInt16LE(28);
        const bytes = readAt(fd, from, entry.packed);
        if (entry.method === 0) return bytes;
        return entry.method === 8 ? inflateRawSync(bytes, { maxOutputLength: most }) : null;
      },
    });
  } finally {
    closeSync(fd);
  }
}

const unreadable = () => new UserError("The sliced file can't be read.");

function directory(fd: number): Map<string, Entry> {
  const { size } = fstatSync(fd);
  if (size < END_SIZE || size > LIM.upload) throw unreadable();
  const tail = readAt(fd, Math.max(0, size - TAIL), TAIL);
  const end = tail.lastIndexOf('PK\x05\x06', undefined, 'latin1');
  if (end < 0 || end + END_SIZE > tail.length) throw unreadable();
  const [count, length, from] = [
    tail.readUInt16LE(end + 10),
    tail.readUInt32LE(end + 12),
    tail.readUInt32LE(end + 16),
  ];
  if (from + length > size || count > MOST_ENTRIES || length > LARGEST_DIRECTORY) throw unreadable();
  const records = readAt(fd, from, length);
  const entries = new Map<string, Entry>();
  for (let at = 0; entries.size < count && at + 46 <= records.length;) {
    if (records.toString('latin1', at, at + 4) !== 'PK\x01\x02') break;
    const nameLength = records.readUInt16LE(at + 28);
    entries.set(records.toString('utf8', at + 46, at + 46 + nameLength), {
      method: records.readUInt16LE(at + 10),
      packed: records.readUInt32LE(at + 20),
      size: records.readUInt32LE(at + 24),
      at: records.readUInt32LE(at + 42),
    });
    at += 46 + nameLength + records.readUInt16LE(at + 30) + records.readUInt16LE(at + 32);
  }
  return entries;
}
