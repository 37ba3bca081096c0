import { inflateRawSync } from 'node:zlib';

const END = 0x06054b50;
const ENTRY = 0x02014b50;
const LARGEST = 64 * 1024 * 1024;

/** One entry of a zip file, or null when it has none of that name. Throws when the file is no sound zip. */
export function unzipEntry(file: Buffer, name: string, largest = LARGEST): Buffer | null {
  const end = endRecord(file);
  let at = file.readUInt32LE(end + 16);
  for (let left = file.readUInt16LE(end + 10); left > 0 && file.readUInt32LE(at) === ENTRY; left--) {
    const nameLength = file.readUInt16LE(at + 28);
    if (file.toString('utf8', at + 46, at + 46 + nameLength) === name) {
      const record = file.readUInt32LE(at + 42);
      const from = record + 30 + file.readUInt16LE(record + 26) + file.readUInt16LE(record + 28);
      const to = from + file.readUInt32LE(at + 20);
      if (to > file.length) throw new Error('That zip file is cut off.');
      const data = file.subarray(from, to);
      return file.readUInt16LE(at + 10) === 0 ? data : inflateRawSync(data, { maxOutputLength: largest });
    }
    at += 46 + nameLength + file.readUInt16LE(at + 30) + file.readUInt16LE(at + 32);
  }
  return null;
}

/** It stands at the end of the file, before a comment of up to 65,535 bytes. */
function endRecord(file: Buffer): number {
  for (let at = file.length - 22; at >= Math.max(0, file.length - 66_000); at--)
    if (file.readUInt32LE(at) === END) return at;
  throw new Error("That file isn't a zip file.");
}
