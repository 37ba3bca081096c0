/*
 * Checks the formats shared with the engine: FIELDS against a stored JSON snapshot, and the byte
 * layouts of readMesh and movedPoints against small hand-made buffers.
 */
import { expect, it } from 'vitest';
import { FIELDS, movedPoints, readMesh } from './contract.js';

it('gives the engine the same list of changes and their fields', async () => {
  await expect(`${JSON.stringify(FIELDS, null, 2)}\n`).toMatchFileSnapshot(
    '../../engine/blender/edit/fields.json',
  );
});

it('reads a surface from bytes that start anywhere', () => {
  // One spare byte and the 32-byte header, then three points (36), three corners (12), and one
  // face's size and color (4).
  const bytes = new Uint8Array(33 + 36 + 12 + 4);
  // Starting at byte 1 makes readMesh copy the bytes first, since typed arrays need aligned
  // offsets.
  const mesh = new DataView(bytes.buffer, 1);
  for (const [i, value] of [0x4d4d4c50, 1, 3, 3, 1].entries()) mesh.setUint32(i * 4, value, true);
  mesh.setFloat32(32, 1.5, true);
  mesh.setInt32(32 + 36 + 8, 2, true);
  mesh.setUint16(32 + 36 + 12, 3, true);
  mesh.setUint16(32 + 36 + 14, 7, true);
  const read = readMesh(bytes.subarray(1));
  const { places, corners, sizes, colors } = read;
  expect({ place: places[0], corner: corners[2], size: sizes[0], color: colors[0] }).toEqual({
    place: 1.5,
    corner: 2,
    size: 3,
    color: 7,
  });
  // The header still asks for 84 bytes, but only 79 are left.
  expect(() => readMesh(bytes.subarray(1, 80))).toThrow(/couldn't be read/);
});

it('packs moved points as point numbers, followed by positions', () => {
  const bytes = movedPoints([5, 9], [1, 2, 3, 4, 5, 6]);
  expect([...new Int32Array(bytes.buffer, 0, 2), ...new Float32Array(bytes.buffer, 8)]).toEqual([
    5, 9, 1, 2, 3, 4, 5, 6,
  ]);
});
