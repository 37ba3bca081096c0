import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, describe, expect, test } from 'vitest';
import { zip } from '../../base/back/zip.js';
import { PlainError } from '../../base/core/plain_error.js';
import { inspect, MAX_BYTES } from './import3d.js';
import { cantOpen } from './import_error.js';

const dir = mkdtempSync(join(tmpdir(), 'plm-import-'));
afterAll(() => rmSync(dir, { recursive: true }));

function check(ext: string, bytes: string | Uint8Array, size?: number) {
  const file = join(dir, `model.${ext}`);
  writeFileSync(file, bytes);
  if (size !== undefined) truncateSync(file, size);
  return inspect(file);
}

const stl = (faces: number, header = '') => {
  const bytes = Buffer.alloc(84);
  bytes.write(header);
  bytes.writeUInt32LE(faces, 80);
  return bytes;
};
const facets = (n: number) => `solid x\n${'facet\nendfacet\n'.repeat(n)}endsolid`;

const ply = (face = 1, x = 'float', data = '0 0 0 1 0 0 0 1 0 3 0 1 2') =>
  `ply\nformat ascii 1.0\nelement vertex 3\nproperty ${x} x\nproperty float y\nproperty double z\nelement face ${face}\nproperty list uchar int vertex_indices\nend_header\n${data}`;

const gltf = (more: object = {}, count: unknown = 9) => ({
  asset: { version: '2.0' },
  accessors: [{ count }],
  meshes: [{ primitives: [{ attributes: { POSITION: 0 } }] }],
  ...more,
});
const glb = (document: object, version = 2) => {
  const json = Buffer.from(JSON.stringify(document));
  const head = Buffer.from('glTF............JSON');
  [version, 20 + json.length, json.length].forEach((n, i) => head.writeUInt32LE(n, 4 + 4 * i));
  return Buffer.concat([head, json]);
};

const threemf = (...names: string[]) => zip(names.map((name) => ({ name, data: Buffer.from('<model/>') })));
/** A 3MF with a changed number in its table of contents, at the first entry. */
const claiming = (field: number, value: number, from = threemf('3D/a.model')) => {
  const bytes = Buffer.from(from);
  bytes.writeUInt32LE(value, bytes.indexOf('PK\x01\x02', 0, 'latin1') + field);
  return bytes;
};

describe('good files are accepted, and their faces are counted', () => {
  test.each([
    ['binary STL', 'stl', () => check('stl', stl(3), 84 + 150), { faces: 3, kind: 'binary' }],
    ['binary STL called solid', 'stl', () => check('stl', stl(1, 'solid x'), 134), { kind: 'binary' }],
    ['text STL', 'stl', () => check('stl', facets(2)), { faces: 2, kind: 'ascii', cut: false }],
    ['half a text STL', 'stl', () => check('stl', facets(9).slice(0, 99)), { cut: true }],
    [
      'OBJ',
      'obj',
      () => check('obj', 'mtllib my cup.mtl\nv 0 0 0\nf 1 2 3 4\nf 1 2\n f 1 2 3\nf 1/1 2/2 3/3'),
      { faces: 3, mtl: 'my cup.mtl' },
    ],
    ['PLY', 'ply', () => check('ply', ply()), { faces: 1, kind: 'ascii' }],
    ['glTF', 'gltf', () => check('gltf', `\ufeff${JSON.stringify(gltf())}`), { faces: 3, kind: 'gltf' }],
    [
      'GLB whose mesh is used three times',
      'glb',
      () => check('glb', glb(gltf({ nodes: [{ mesh: 0 }, { mesh: 0 }, { mesh: 0 }, { mesh: 7 }] }))),
      { faces: 9 },
    ],
    [
      'GLB with optional compression',
      'glb',
      () =>
        check(
          'glb',
          glb(
            gltf({
              extensionsUsed: ['EXT_meshopt_compression'],
              extensionsRequired: ['KHR_draco_mesh_compression'],
            }),
          ),
        ),
      { faces: 3 },
    ],
    [
      '3MF',
      '3mf',
      () => check('3mf', threemf('3D/3dmodel.model', '3D/Objects/b.model', 'x.png')),
      { faces: null, models: 2 },
    ],
  ])('%s', (_name, fmt, run, info) => {
    expect(run()).toMatchObject({ fmt, ...info });
  });

  test('a facet split between two pieces is counted once', () => {
    const upTo = 4 * 1024 * 1024 - 4;
    expect(check('stl', `${'solid '.padEnd(upTo, 'x')}endfacet EndFacendfacet`)).toMatchObject({ faces: 2 });
  });

  test('a line that spans several pieces is one face', () => {
    const corners = 5_000_002;
    const text = `v 0 0 0\nf ${'1 '.repeat(corners)}\nmtllib a.mtl`;
    expect(check('obj', text)).toMatchObject({ faces: 5_000_000, mtl: 'a.mtl' });
  });
});

describe('bad files are refused with a message for the owner', () => {
  const DAMAGED = 'This file looks damaged';
  const EMPTY = 'This file has no 3D shape';
  test.each([
    ['EBUSY', 'Another program is using that file'],
    ['UNKNOWN', 'If OneDrive keeps it online'],
    ['EACCES', 'Copy it to your Documents folder'],
  ])('one that Windows keeps, with %s', (code, sentence) =>
    expect(cantOpen('open', { code }, 'win32').message).toContain(sentence),
  );
  const UNSAFE = 'unsafe file names';
  const BOMB = 'far bigger than a 3D model';
  test.each<[name: string, run: () => unknown, sentence: string]>([
    ['an unknown kind', () => check('txt', 'x'), "That kind of file can't be opened here."],
    ['nothing', () => check('stl', ''), DAMAGED],
    ['too many bytes', () => check('stl', '', MAX_BYTES + 1), 'This file is 300 MB.'],
    ['too many faces', () => check('stl', stl(5_000_001), 84 + 50 * 5_000_001), 'about 5.0 million faces'],
    ['a folder', () => inspect(dir, 'stl'), "That isn't a file"],
    ['a missing file', () => inspect(join(dir, 'none.stl')), 'let Pelmora open that file'],
    ['an empty binary STL', () => check('stl', stl(0)), EMPTY],
    ['a padded binary STL', () => check('stl', stl(1), 135), DAMAGED],
    ['another text', () => check('stl', 'x'.repeat(60)), "This doesn't look like an STL file."],
    ['an OBJ of points', () => check('obj', 'v 0 0 0\nv 1 1 1'), EMPTY],
    [
      'an OBJ of crumbs',
      () => check('obj', `v 0 0 0\n${'o a\nf 1 1 1\n'.repeat(20_001)}`),
      'separate objects',
    ],
    [
      'a paintbox',
      () => check('obj', Array.from({ length: 3001 }, (_, i) => `usemtl ${i}`).join('\n')),
      'materials',
    ],
    ['a GLB paintbox', () => check('glb', glb(gltf({ materials: Array(3001).fill({}) }))), 'materials'],
    ['a binary OBJ', () => check('obj', 'v 0\0'), "This doesn't look like an OBJ file"],
    ['a PLY with whole-number places', () => check('ply', ply(1, 'int')), DAMAGED],
    ['a PLY without faces', () => check('ply', ply(0)), EMPTY],
    ['a PLY that claims more than it holds', () => check('ply', ply(9e15)), DAMAGED],
    [
      'glTF 1.0',
      () => check('gltf', JSON.stringify(gltf({ asset: { version: '1.0' } }))),
      'older or unknown kind',
    ],
    [
      'a version that is none',
      () => check('gltf', JSON.stringify(gltf({ asset: { version: { toString: 1 } } }))),
      'older or unknown kind',
    ],
    ['GLB 1', () => check('glb', glb(gltf(), 1)), 'older or unknown kind'],
    [
      'data beside the file',
      () => check('glb', glb(gltf({ buffers: [{ uri: 'model.bin' }] }))),
      'separate texture or data files',
    ],
    [
      'an embedded GIF',
      () => check('glb', glb(gltf({ images: [{ uri: 'data:image/gif;base64,AA' }] }))),
      'separate texture',
    ],
    [
      'a glTF of crumbs',
      () => check('gltf', `{"asset":{"version":"2.0"},"x":[0${',0'.repeat(2 ** 25)}]}`),
      DAMAGED,
    ],
    ['a glTF buffer from nowhere', () => check('gltf', JSON.stringify(gltf({ buffers: [{}] }))), DAMAGED],
    [
      'instancing',
      () => check('glb', glb(gltf({ nodes: [{ extensions: { EXT_mesh_gpu_instancing: {} } }] }))),
      'GPU instancing',
    ],
    [
      'needed compression',
      () => check('glb', glb(gltf({ extensionsRequired: ['EXT_meshopt_compression'] }))),
      'compressed in a way',
    ],
    ['a count that is no number', () => check('glb', glb(gltf({}, '9'))), DAMAGED],
    ['a negative count', () => check('glb', glb(gltf({}, -9))), DAMAGED],
    [
      'a GLB of points',
      () => check('glb', glb(gltf({ meshes: [{ primitives: [{ mode: 0, attributes: { POSITION: 0 } }] }] }))),
      EMPTY,
    ],
    ['no zip', () => check('3mf', 'x'.repeat(99)), "This doesn't look like a 3MF file"],
    ['a package without a model', () => check('3mf', threemf('a.txt')), 'no 3D model inside'],
    [
      'the same model twice',
      () => check('3mf', threemf('3D/3dmodel.model', '3d/3DModel.model')),
      'same file in it twice',
    ],
    ...['../evil.model', '3D\\a.model', 'C:x', '3D/../x', '/x', 'a\nb'].map(
      (name): [string, () => unknown, string] => [
        JSON.stringify(name),
        () => check('3mf', threemf('3D/a.model', name)),
        UNSAFE,
      ],
    ),
    [
      '5001 entries',
      () => check('3mf', threemf(...Array.from({ length: 5001 }, (_, i) => `3D/${i}.model`))),
      'too many files',
    ],
    [
      'a zip bomb',
      () => check('3mf', zip([{ name: '3D/a.model', data: new Uint8Array(20 * 1024 * 1024) }])),
      BOMB,
    ],
    ['a huge claim', () => check('3mf', claiming(24, 0xf0000000)), BOMB],
    ['a locked package', () => check('3mf', claiming(8, 0x0008_0001, threemf('../x'))), 'password-protected'],
    ['an entry beyond the file', () => check('3mf', claiming(42, 9999)), DAMAGED],
    ['a wide size without its number', () => check('3mf', claiming(24, 0xffffffff)), BOMB],
  ])('%s', (_name, run, sentence) => {
    expect(run).toThrow(sentence);
    expect(run).toThrow(PlainError);
  });

  test('10 MB that compress well are not refused as a zip bomb', () => {
    expect(check('3mf', zip([{ name: '3D/a.model', data: new Uint8Array(10 * 1024 * 1024) }]))).toMatchObject(
      { models: 1 },
    );
  });
});
