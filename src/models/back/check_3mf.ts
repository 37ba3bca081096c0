import type { FileReader } from './file_reader.js';
import { damaged, refuse } from './import_error.js';

const MAX_ENTRIES = 5000;
const MAX_TOTAL = 1536 * 1024 * 1024;
const MAX_RATIO = 400;
const MAX_DIRECTORY = 64 * 1024 * 1024;
const FULL = 0xffffffff;

export interface ZipMember {
  name: string;
  size: number;
  packed: number;
  method: number;
}

export function check3mf(file: FileReader): { faces: null; kind: '3mf'; models: number } {
  const names = zipMembers(file).map((member) => member.name.toLowerCase());
  if (new Set(names).size !== names.length)
    refuse("This 3MF file has the same file in it twice, so it wasn't opened.");
  const models = names.filter((name) => /^3d\/.+\.model$/.test(name)).length;
  if (!models)
    refuse('This 3MF file has no 3D model inside it. Export your model as 3MF again and try again.');
  return { faces: null, kind: '3mf', models };
}

/** The package's table of contents, judged before anything is unpacked. */
export function zipMembers(file: FileReader): ZipMember[] {
  const bad = () => damaged('3mf');
  const { count, size, offset } = findDirectory(file);
  if (!count) bad();
  if (count > MAX_ENTRIES)
    refuse("This 3MF file has too many files inside it to be a normal 3D model, so it wasn't opened.");
  if (offset + size > file.size || size > MAX_DIRECTORY) bad();

  const directory = file.at(offset, size);
  const members: ZipMember[] = [];
  let total = 0;
  for (let at = 0, i = 0; i < count; i++) {
    if (at + 46 > directory.length || directory.readUInt32LE(at) !== 0x02014b50) bad();
    const header = directory.subarray(at, at + 46);
    const nameEnd = at + 46 + header.readUInt16LE(28);
    const extraEnd = nameEnd + header.readUInt16LE(30);
    if (extraEnd > directory.length) bad();
    const name = directory.toString('utf8', at + 46, nameEnd);
    const method = header.readUInt16LE(10);
    const [unpacked, packed, start] = wideSizes(
      [header.readUInt32LE(24), header.readUInt32LE(20), header.readUInt32LE(42)],
      directory.subarray(nameEnd, extraEnd),
    );

    if (header.readUInt16LE(8) & 1) refuse("This 3MF file is password-protected, so it can't be opened.");
    if (method !== 0 && method !== 8)
      refuse(
        "This 3MF file is packed in a way the 3D Workshop can't read. Save it again from your slicer or 3D program and try again.",
      );
    if (unsafe(name)) refuse("This 3MF file has unsafe file names inside it, so it wasn't opened.");
    if (start + packed > file.size) bad();
    total += unpacked;
    if (
      total > MAX_TOTAL ||
      (packed > 0 && unpacked / packed > MAX_RATIO && unpacked > 16 * 1024 * 1024) ||
      (method === 8 && !packed && unpacked > 0)
    )
      refuse("This 3MF file unpacks to something far bigger than a 3D model should be, so it wasn't opened.");
    members.push({ name, size: unpacked, packed, method });
    at = extraEnd + header.readUInt16LE(32);
  }
  return members;
}

function unsafe(name: string): boolean {
  return !name || name.length > 300 || /^\/|^[A-Za-z]:|\\|(?:^|\/)\.\.(?:\/|$)|[\0-\x1f]/.test(name);
}

function findDirectory(file: FileReader): { count: number; size: number; offset: number } {
  const bad = () => damaged('3mf');
  // The end record and the longest comment behind it.
  const tail = file.at(Math.max(0, file.size - 65_557), 65_557);
  const end = tail.length < 22 ? -1 : tail.lastIndexOf('PK\x05\x06', tail.length - 22, 'latin1');
  if (end < 0)
    refuse(
      "This doesn't look like a 3MF file (3MF files are a kind of zip). Export your model as 3MF again and try again.",
    );
  const found = {
    count: tail.readUInt16LE(end + 10),
    size: tail.readUInt32LE(end + 12),
    offset: tail.readUInt32LE(end + 16),
  };
  if (found.count !== 0xffff && found.size !== FULL && found.offset !== FULL) return found;

  const locator = end - 20;
  if (locator < 0 || tail.readUInt32LE(locator) !== 0x07064b50) bad();
  const at = Number(tail.readBigUInt64LE(locator + 8));
  if (at + 56 > file.size) bad();
  const record = file.at(at, 56);
  if (record.readUInt32LE(0) !== 0x06064b50) bad();
  const [count, size, offset] = [32, 40, 48].map((place) => Number(record.readBigUInt64LE(place)));
  return { count, size, offset };
}

/** Sizes that don't fit 32 bits stand in an extra field, in this order. */
function wideSizes(sizes: number[], extra: Buffer): number[] {
  for (let at = 0; at + 4 <= extra.length;) {
    const end = at + 4 + extra.readUInt16LE(at + 2);
    if (extra.readUInt16LE(at) === 1) {
      let from = at + 4;
      return sizes.map((size) => {
        if (size !== FULL) return size;
        from += 8;
        return from > Math.min(end, extra.length) ? damaged('3mf') : Number(extra.readBigUInt64LE(from - 8));
      });
    }
    at = end;
  }
  return sizes;
}
