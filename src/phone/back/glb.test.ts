import { deflateSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { encodePng } from '../../base/core/png.js';
import type { Fields } from '../../base/core/result.js';
import { glbInfo, glbPhoneReady } from './glb.js';

/** A model file with two triangles. `change` replaces parts of its JSON. */
function glb(change: Fields = {}, bin: Uint8Array = new Uint8Array(72)): Uint8Array {
  const doc = {
    buffers: [{ byteLength: bin.length }],
    bufferViews: [{ buffer: 0, byteLength: bin.length }],
    accessors: [
      {
        bufferView: 0,
        componentType: 5126,
        type: 'VEC3',
        count: 6,
        min: [0, 0, 0],
        max: [0.12, 0.05, 0.03],
      },
    ],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 } }] }],
    nodes: [{ mesh: 0 }],
    ...change,
  };
  const json = Buffer.from(JSON.stringify(doc));
  const text = Buffer.concat([json, Buffer.alloc(-json.length & 3, ' ')]);
  const number = (...values: number[]) => Buffer.from(new Uint32Array(values).buffer);
  const size = 28 + text.length + bin.length;
  return Buffer.concat([
    number(0x46546c67, 2, size, text.length, 0x4e4f534a),
    text,
    number(bin.length, 0x004e4942),
    bin,
  ]);
}

const corners = (count: number) => ({
  bufferViews: [{ buffer: 0, byteLength: 12 * count }],
  accessors: [{ bufferView: 0, componentType: 5126, type: 'VEC3', count }],
});
const picture = encodePng(new Uint8Array(2048 * 1024 * 4), 2048, 1024, (bytes) => deflateSync(bytes));
const withPicture = {
  images: [{ bufferView: 0, mimeType: 'image/png' }],
  accessors: [],
  meshes: [],
  nodes: [],
};

test.each<[what: string, file: Uint8Array, trianglesOrProblem: number | string]>([
  ['a plain model', glb(), 2],
  ['a part used twice', glb({ nodes: [{ mesh: 0 }, { mesh: 0 }] }), 4],
  ['30,000 triangles', glb(corners(90_000), new Uint8Array(90_000 * 12)), 30_000],
  ['30,001 triangles', glb(corners(90_003), new Uint8Array(90_003 * 12)), '30001 triangles'],
  [
    'a buffer in another file',
    glb({ buffers: [{ byteLength: 72, uri: 'http://x/y.bin' }] }),
    'outside data (uri)',
  ],
  ['a node that is its own child', glb({ nodes: [{ mesh: 0, children: [0] }] }), 'node cycle or too deep'],
  ['a missing node', glb({ nodes: [{ children: [9] }] }), 'missing node'],
  [
    'compression',
    glb({ extensionsRequired: ['KHR_draco_mesh_compression'] }),
    'extensions KHR_draco_mesh_compression',
  ],
  ['a material’s extension', glb({ extensionsUsed: ['KHR_materials_unlit'] }), 2],
  [
    'more points than the file has',
    glb({ accessors: [{ bufferView: 0, componentType: 5126, type: 'VEC3', count: 1e6 }] }),
    'accessor bigger than its data',
  ],
  ['a large picture', glb(withPicture, picture), 'texture 2048x1024'],
  ['another file', new TextEncoder().encode('<html>this is no model</html>'), 'not glb2'],
  ['half a file', glb().subarray(0, 60), 'json chunk'],
])('checks whether a phone can open a file with %s', (_what, file, trianglesOrProblem) => {
  expect(glbPhoneReady(file)).toEqual(
    typeof trianglesOrProblem === 'number'
      ? { ok: true, tris: trianglesOrProblem }
      : { ok: false, why: trianglesOrProblem },
  );
});

test('a model’s width, depth and height are measured after all of its transforms', () => {
  expect(glbInfo(glb())).toEqual({ tris: 2, mm: [120, 30, 50] });
  // Rotated by 90° around the vertical axis, and scaled to twice its size, inside a group that is moved.
  const turned = { mesh: 0, rotation: [0, Math.SQRT1_2, 0, Math.SQRT1_2], scale: [2, 2, 2] };
  const scene = { nodes: [{ children: [1], translation: [1, 2, 3] }, turned], scenes: [{ nodes: [0] }] };
  expect(glbInfo(glb(scene))).toEqual({ tris: 2, mm: [60, 240, 100] });
  expect(() => glbInfo(glb({ extensionsUsed: ['EXT_meshopt_compression'] }))).toThrow('compressed');
  expect(() => glbInfo(glb().subarray(0, 40))).toThrow("That model file can't be read.");
});
