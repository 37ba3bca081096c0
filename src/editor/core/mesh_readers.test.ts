/*
 * Feeds tiny meshes built in memory to the STL and OBJ readers and to the polygon splitter. The
 * valid STL variants all hold the same triangle, so one list of nine numbers is the expected
 * result for each. The OBJ cases append different faces to a shared square. The last group
 * measures triangles by signed area, which reveals both missing surface and flipped triangles.
 */
import { describe, expect, test } from 'vitest';
import { colorCount, readObjParts } from './color_obj.js';
import { earClip } from './ear_clip.js';
import { GREY, linHex, NOTHING, UNREADABLE, type Point3 } from './mesh.js';
import { readStl } from './stl.js';

const text = (s: string) => Buffer.from(s, 'latin1');

describe('STL', () => {
  const corners = [0, 0, 0, 1, 0, 0, 0, 1, 0.5];
  // The corners start at byte 96 because the 84 bytes of header and count are followed by a
  // 12-byte normal, left at zero here. `stated` may disagree with the single triangle that is
  // really there.
  function binary(stated: number, header = '', extra = 0) {
    const bytes = Buffer.alloc(84 + 50 + extra);
    bytes.write(header, 'latin1');
    bytes.writeUInt32LE(stated, 80);
    corners.forEach((value, i) => bytes.writeFloatLE(value, 96 + 4 * i));
    return bytes;
  }

  // The name "solid of 1 facet" passes both text patterns, so only its size, 84 + 50 × 1 = 134
  // bytes, marks it as binary. With a count of 0 or 9, the reader falls back to the number of
  // whole records that fit, which is 1.
  test.each([
    ['binary', binary(1)],
    ['binary with a text-like header', binary(1, 'solid exported by something')],
    ['binary whose name speaks of facets', binary(1, 'solid of 1 facet')],
    ['binary without a count, padded', binary(0, '', 3)],
    ['binary that claims too much', binary(9)],
    [
      'text',
      text(
        'solid x\nfacet normal 0 0 1\nouter loop\nvertex 0 0 0\n vertex 1 0.0 0\nvertex 0 1e0 .5\nendloop',
      ),
    ],
    ['text in capitals', text('SOLID X\r\nFACET\r\nVERTEX 0 0 0\r\nVERTEX 1 0 0\r\nVERTEX 0 1 .5\r\n')],
  ])('%s', (_name, bytes) => {
    expect([...readStl(bytes)]).toEqual(corners);
  });

  test('a broken file is refused', () => {
    const endless = binary(1);
    endless.writeFloatLE(Infinity, 96);
    const two = text('solid\nvertex 0 0 0 vertex 1 0 0');
    // `two` holds 6 numbers, not a multiple of 9. The 100 bytes are too short for a binary
    // triangle and contain no "vertex". The last text does have 9 numbers, but the repeats run
    // together as "1e99solid", which is NaN, and 1e99 itself exceeds a 32-bit float.
    for (const bytes of [endless, two, binary(1).subarray(0, 100), text('solid vertex 1 1 1e99'.repeat(3))])
      expect(() => readStl(bytes)).toThrow(UNREADABLE);
  });
});

describe('a color OBJ', () => {
  const square = 'v 0 0 0\nv 2 0 0\nv 2 2 0\nv 0 2 0\n';
  const mtl = text(
    'newmtl red\r\n  Kd 1 0 0\r\nnewmtl pink one\nKd 1 0 0\nnewmtl g\nKd 0.5 0.5 0.5\nnewmtl bad\nKd x 0 0',
  );

  test('gives its triangles by color', () => {
    // Negative numbers count back from the latest corner: with four corners, -4 -3 -2 means 1 2 3.
    const obj = `${square}f 1/1/1 2/1/1 3/1/1 4/1/1\nusemtl red\nf -4 -3 -2\nusemtl pink one\nf 1 2 4\nusemtl bad\nf 1 3 4\nf 0 1 2\nf 1 2 9\n f 1 2 3`;
    const parts = readObjParts(text(obj), mtl);
    expect(parts.map(({ hex, f }) => [hex, f.length / 9])).toEqual([
      [GREY, 3],
      ['#FF0000', 2],
    ]);
    expect(Array.from(parts[1].f.subarray(0, 9))).toEqual([0, 0, 0, 2, 0, 0, 2, 2, 0]);
  });

  test('is refused without faces, or if a face uses a corner without a position', () => {
    expect(() => readObjParts(text(square))).toThrow(NOTHING);
    expect(() => readObjParts(text(`${square}v 1\nf 1 2 5`))).toThrow(UNREADABLE);
    expect(readObjParts(text(`${square}v 1\nf 1 2 3`))).toHaveLength(1);
    // A string this long has to throw a RangeError here: otherwise, Node ends the whole process.
    expect(() => readObjParts(new Uint8Array(2 ** 29))).toThrow(RangeError);
  });

  test('lists its colors in the order of their first triangles', () => {
    // Red is selected first but has no face until after `g`, so it comes second.
    const order = readObjParts(text(`${square}usemtl red\nusemtl g\nf 1 2 3\nusemtl red\nf 1 2 3`), mtl);
    expect(order.map(({ hex }) => hex)).toEqual(['#BCBCBC', '#FF0000']);
  });

  test('counts its colors', () => {
    expect(colorCount(mtl.toString('latin1'))).toBe(3);
    expect(linHex([0.5, -1, 2])).toBe('#BC00FF');
  });
});

describe('faces with many corners', () => {
  const area = (points: Point3[], triangles: number[][]) =>
    triangles.reduce((sum, [a, b, c]) => {
      const [p, q, r] = [points[a], points[b], points[c]];
      return sum + ((q[0] - p[0]) * (r[1] - p[1]) - (q[1] - p[1]) * (r[0] - p[0])) / 2;
    }, 0);

  test('keep their concave corners, whichever way they face', () => {
    const letterL: Point3[] = [
      [0, 0, 0],
      [3, 0, 0],
      [3, 1, 0],
      [1, 1, 0],
      [1, 3, 0],
      [0, 3, 0],
    ];
    const triangles = earClip(letterL);
    expect(triangles).toHaveLength(4);
    const each = triangles.map((t) => area(letterL, [t]));
    expect(Math.min(...each)).toBeGreaterThanOrEqual(0);
    // The area is 3 × 1 + 1 × 2 = 5. Triangles that fold back over the notch could add up to 5 as
    // well, so the check for negative areas is needed too.
    expect(each.reduce((a, b) => a + b)).toBe(5);
    const back = letterL.toReversed();
    expect(area(back, earClip(back))).toBe(-5);
  });

  test('are split as a fan when they have too many corners, are twisted, or the file has used up its steps', () => {
    // The last angle is 299 / 48 ≈ 6.23, just short of a full turn, so the ring doesn't overlap
    // itself.
    const ring = Array.from({ length: 300 }, (_, i): Point3 => [Math.cos(i / 48), Math.sin(i / 48), 0]);
    expect(earClip(ring)[297]).toEqual([0, 298, 299]);
    expect(earClip(ring.slice(0, 9), { left: 0 })[0]).toEqual([0, 1, 2]);
    expect(earClip(ring.slice(0, 9), { left: 12 })).toHaveLength(7);
  });
});
