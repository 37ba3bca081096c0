import { deflateRawSync } from 'node:zlib';
import { crc32 } from '../core/crc32.js';

interface ZipEntry {
  name: string;
  data: Uint8Array;
}

const VERSION = 20;
const DEFLATE = 8;
const NAME_IS_UTF8 = 0x0800;
/** 1 January 1980. A date of 0 would mean day 0, which some programs refuse. */
const DATE = 0x0021;

/** Creates a zip file with the entries in the given order. Sizes are 32 bits, so a file of 4 GiB or more throws. */
export function zip(entries: readonly ZipEntry[]): Buffer {
  const records: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const { name, data } of entries) {
    const packed = deflateRawSync(data, { level: 6 });
    const label = Buffer.from(name);
    // Both records share these 26 bytes, from "version needed" to the extra field's length.
    const shared = Buffer.alloc(26);
    shared.writeUInt16LE(VERSION, 0);
    shared.writeUInt16LE(NAME_IS_UTF8, 2);
    shared.writeUInt16LE(DEFLATE, 4);
    shared.writeUInt16LE(DATE, 8);
    shared.writeUInt32LE(crc32(data), 10);
    shared.writeUInt32LE(packed.length, 14);
    shared.writeUInt32LE(data.length, 18);
    shared.writeUInt16LE(label.length, 22);

    const central = Buffer.alloc(6);
    central.writeUInt32LE(0x02014b50, 0);
    central.writeUInt16LE(VERSION, 4);
    const place = Buffer.alloc(14);
    place.writeUInt32LE(offset, 10);
    directory.push(central, shared, place, label);

    const record = [Buffer.from('PK\x03\x04', 'latin1'), shared, label, packed];
    records.push(...record);
    offset += record.reduce((sum, piece) => sum + piece.length, 0);
  }
  const size = directory.reduce((sum, piece) => sum + piece.length, 0);
  const end = Buffer.alloc(22);
  end.writeUInt32LE(0x06054b50, 0);
  end.writeUInt16LE(entries.length, 8);
  end.writeUInt16LE(entries.length, 10);
  end.writeUInt32LE(size, 12);
  end.writeUInt32LE(offset, 16);
  return Buffer.concat([...records, ...directory, end]);
}
