/*
 * Checks the orientation reader and the pixel turner against tiny files built byte by byte, so no
 * picture files are needed. Small builders nest: a directory goes into a JPEG segment or, without
 * its first bytes, into a PNG chunk. One table expects an orientation for each file, with 1 for
 * damaged ones; the other turns a six-pixel picture.
 */
import { expect, test } from 'vitest';
import { exifOrientation, orient } from './orientation.js';

/**
 * The two length bytes count themselves but not the marker, hence the + 2.
 */
const segment = (marker: number, data: number[]) => [
  0xff,
  marker,
  (data.length + 2) >> 8,
  (data.length + 2) & 255,
  ...data,
];
const ascii = (text: string) => [...text].map((char) => char.charCodeAt(0));

/** An EXIF block whose directory holds one other entry and the orientation. */
function exif({ little = false, value = 6, type = 3, count = 1, entries = 2 } = {}): number[] {
  const n = (v: number, bytes: number) => {
    const b = Array.from({ length: bytes }, (_, i) => (v >> (8 * i)) & 255);
    return little ? b : b.reverse();
  };
  const entry = (tag: number, t: number, c: number, v: number) => [
    ...n(tag, 2),
    ...n(t, 2),
    ...n(c, 4),
    ...n(v, 2),
    0,
    0,
  ];
  // The directory starts at offset 8, right after this header. `entries` is only the declared
  // count: two entries are written whatever it says.
  const tiff = [
    ...ascii(little ? 'II' : 'MM'),
    ...n(42, 2),
    ...n(8, 4),
    ...n(entries, 2),
    ...entry(0x010f, 2, 1, 0),
  ];
  return segment(0xe1, [...ascii('Exif\0\0'), ...tiff, ...entry(0x0112, type, count, value)]);
}
/**
 * The length fills one byte, so `data` must stay below 256 bytes. The last four zeros take the
 * checksum's place, which the reader skips unchecked.
 */
const chunk = (name: string, data: number[]) => [0, 0, 0, data.length, ...ascii(name), ...data, 0, 0, 0, 0];
const png = (...chunks: number[][]) => Uint8Array.from([...ascii('\x89PNG\r\n\x1a\n'), ...chunks.flat()]);
const jpeg = (...parts: number[][]) => Uint8Array.from([0xff, 0xd8, ...parts.flat(), 0xff, 0xda, 0, 2]);
const xmp = segment(0xe1, ascii('http://ns.adobe.com/xap/1.0/\0<x/>'));

// `slice(10)` drops the marker, the length and "Exif\0\0" (2 + 2 + 6 bytes), as a PNG stores the
// bare directory data. The reader takes at most 64 steps and each fill byte costs one, so 63 leave
// just one for the EXIF.
test.each([
  ['a PNG', Uint8Array.from([0x89, 0x50, 0x4e, 0x47, 0, 0]), 1],
  ['a phone’s photo saved as PNG', png(chunk('IHDR', [1]), chunk('eXIf', exif().slice(10))), 6],
  ['a PNG with EXIF after its pixels', png(chunk('IDAT', [1]), chunk('eXIf', exif().slice(10))), 1],
  ['a PNG cut off in its EXIF', png(chunk('eXIf', exif().slice(10))).slice(0, 30), 1],
  ['an empty file', new Uint8Array(), 1],
  ['a JPEG without EXIF', jpeg(segment(0xe0, ascii('JFIF\0'))), 1],
  ['a phone’s photo', jpeg(exif()), 6],
  ['a photo with the other byte order', jpeg(exif({ little: true, value: 8 })), 8],
  ['a photo with another block before the EXIF', jpeg(xmp, exif({ value: 3 })), 3],
  ['an orientation that doesn’t exist', jpeg(exif({ value: 9 })), 1],
  ['a 4-byte value instead of a 2-byte one', jpeg(exif({ type: 4 })), 1],
  ['two values instead of one', jpeg(exif({ count: 2 })), 1],
  ['a directory with too many entries', jpeg(exif({ entries: 513 })), 1],
  ['a directory cut off after the orientation', jpeg(exif({ entries: 3 })), 6],
  ['a block that is longer than the file', jpeg(exif()).slice(0, 40), 1],
  ['EXIF after 63 fill bytes', jpeg(Array(63).fill(0xff), exif()), 6],
  ['EXIF after 64 fill bytes', jpeg(Array(64).fill(0xff), exif()), 1],
])('%s', (_name, bytes, orientation) => {
  expect(exifOrientation(bytes)).toBe(orientation);
});

test.each([
  [2, 2, ['BA', 'DC', 'FE']],
  [3, 2, ['FE', 'DC', 'BA']],
  [4, 2, ['EF', 'CD', 'AB']],
  [5, 3, ['ACE', 'BDF']],
  [6, 3, ['ECA', 'FDB']],
  [7, 3, ['FDB', 'ECA']],
  [8, 3, ['BDF', 'ACE']],
])('orientation %i comes out upright', (orientation, width, rows) => {
  // Stored rows are AB, CD and EF. Orientation 6 reads the columns from the bottom up, which gives
  // ECA, then FDB.
  const stored = Uint8Array.from(ascii('ABCDEF').flatMap((c) => [c, c, c, 255]));
  const { w, h, rgba } = orient(stored, 2, 3, orientation);
  const letters = Array.from({ length: 6 }, (_, i) => String.fromCharCode(rgba[i * 4])).join('');
  expect({ w, h }).toEqual({ w: width, h: 6 / width });
  expect(letters).toBe(rows.join(''));
});
