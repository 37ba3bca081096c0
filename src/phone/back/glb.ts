import { latin1 } from '../../base/core/bytes.js';
import { fields, list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { PlainError } from '../../base/core/plain_error.js';
import type { Size } from '../../models/core/model.js';
import { imageSize } from '../../base/core/picture_size.js';

/**
 * Checks model files by their JSON and the headers of their textures. Never allocate memory by the sizes that a file
 * states: a damaged one could ask for gigabytes.
 */

const MAX_TRIS = 30_000;
const MAX_VERTS = 200_000;
const MAX_NODES = 10_000;
const MAX_DEPTH = 64;
const MAX_TEX = 1024;

/** glTF extensions that change how a model looks, but not its shape. */
const OK_EXT = new Set([
  ...[
    'emissive_strength',
    'specular',
    'ior',
    'unlit',
    'transmission',
    'volume',
    'clearcoat',
    'sheen',
    'variants',
  ].map((name) => `KHR_materials_${name}`),
  'KHR_texture_transform',
  'KHR_lights_punctual',
]);
const COMPONENT_BYTES: Partial<Record<number, number>> = {
  5120: 1,
  5121: 1,
  5122: 2,
  5123: 2,
  5125: 4,
  5126: 4,
};
const COMPONENTS: Partial<Record<string, number>> = {
  SCALAR: 1,
  VEC2: 2,
  VEC3: 3,
  VEC4: 4,
  MAT2: 4,
  MAT3: 9,
  MAT4: 16,
};
const TRIANGLES = 4;

/** Says why a phone can't open a file as it is. The message is only logged. */
class NotReady extends Error {}

interface Glb {
  doc: Fields;
  bin: Uint8Array | null;
}

/** Whether the simple 3D viewer on phones can open the file as it is. */
export function glbPhoneReady(bytes: Uint8Array): { ok: true; tris: number } | { ok: false; why: string } {
  try {
    const glb = readGlb(bytes);
    checkData(glb);
    return { ok: true, tris: checkScene(glb.doc) };
  } catch (error) {
    return { ok: false, why: error instanceof NotReady ? error.message : 'unreadable' };
  }
}

function readGlb(bytes: Uint8Array): Glb {
  if (bytes.length < 20) throw new NotReady('not glb2');
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  if (latin1(bytes.subarray(0, 4)) !== 'glTF' || view.getUint32(4, true) !== 2)
    throw new NotReady('not glb2');
  const end = 20 + view.getUint32(12, true);
  if (latin1(bytes.subarray(16, 20)) !== 'JSON' || end > bytes.length) throw new NotReady('json chunk');
  const doc: unknown = JSON.parse(Buffer.from(bytes.subarray(20, end)).toString());
  if (!isRecord(doc)) throw new NotReady('json');
  const at = Math.ceil(end / 4) * 4;
  const hasBin = at + 8 <= bytes.length && view.getUint32(at + 4, true) === 0x004e4942;
  const length = hasBin ? view.getUint32(at, true) : 0;
  return {
    doc,
    bin: hasBin && at + 8 + length <= bytes.length ? bytes.subarray(at + 8, at + 8 + length) : null,
  };
}

function extensionsOf(doc: Fields): string[] {
  return [...new Set([...list(doc.extensionsUsed), ...list(doc.extensionsRequired)].map(String))];
}

const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0;
const entryAt = (items: unknown, index: unknown): Fields | undefined => {
  const found = isCount(index) ? list(items)[index] : undefined;
  return isRecord(found) ? found : undefined;
};

function checkData({ doc, bin }: Glb): void {
  const foreign = extensionsOf(doc).filter((name) => !OK_EXT.has(name));
  if (foreign.length > 0) throw new NotReady(`extensions ${foreign.join(',')}`);

  const buffers = list(doc.buffers).map(fields);
  const images = list(doc.images).map(fields);
  if (buffers.length > 1 || [...buffers, ...images].some(({ uri }) => uri != null))
    throw new NotReady('outside data (uri)');
  const available = bin?.length ?? 0;
  if (buffers.length > 0 && !(bin && isCount(buffers[0]!.byteLength) && buffers[0]!.byteLength <= available))
    throw new NotReady('buffer size');
  if (list(doc.nodes).length > MAX_NODES || list(doc.meshes).length > MAX_NODES)
    throw new NotReady('too many nodes');

  for (const { buffer, byteOffset = 0, byteLength } of list(doc.bufferViews).map(fields))
    if (buffer !== 0 || !isCount(byteOffset) || !isCount(byteLength) || byteOffset + byteLength > available)
      throw new NotReady('bufferView outside the file');
  for (const accessor of list(doc.accessors).map(fields)) checkAccessor(accessor, doc.bufferViews);
  for (const image of images) checkTexture(image, doc.bufferViews, bin!);
}

function checkAccessor(accessor: Fields, views: unknown): void {
  const { bufferView, sparse, count, byteOffset = 0, componentType, type } = accessor;
  const view = entryAt(views, bufferView);
  const size = (COMPONENT_BYTES[Number(componentType)] ?? 0) * (COMPONENTS[text(type)] ?? 0);
  if (!view || sparse != null || !isCount(count) || size === 0) throw new NotReady('accessor without data');
  const { byteStride = size, byteLength } = view;
  const fits =
    isCount(byteOffset) &&
    isCount(byteStride) &&
    byteOffset + byteStride * (count - 1) + size <= Number(byteLength);
  if (count > 0 && !fits) throw new NotReady('accessor bigger than its data');
}

function checkTexture({ bufferView, mimeType }: Fields, views: unknown, bin: Uint8Array): void {
  const view = entryAt(views, bufferView);
  if (!view || (mimeType !== 'image/png' && mimeType !== 'image/jpeg')) throw new NotReady('image kind');
  const from = Number(view.byteOffset ?? 0);
  const bytes = bin.subarray(from, from + Number(view.byteLength));
  const size = bytes[0] === 0x89 || bytes[0] === 0xff ? imageSize(bytes) : undefined;
  if (!size) throw new NotReady('texture unreadable');
  if (Math.min(size.w, size.h) < 1 || Math.max(size.w, size.h) > MAX_TEX)
    throw new NotReady(`texture ${size.w}x${size.h}`);
}

function rootsOf(doc: Fields): unknown[] {
  const scene = entryAt(doc.scenes, doc.scene ?? 0);
  return scene ? list(scene.nodes) : [...list(doc.nodes).keys()];
}

/** Returns how many triangles are drawn. A mesh that is used twice counts twice. */
function checkScene(doc: Fields): number {
  let visits = 0;
  let tris = 0;
  let points = 0;
  const path = new Set<unknown>();

  function visit(index: unknown): void {
    const node = entryAt(doc.nodes, index);
    if (!node) throw new NotReady('missing node');
    if (path.has(index) || path.size >= MAX_DEPTH || ++visits > MAX_NODES)
      throw new NotReady('node cycle or too deep');
    path.add(index);
    if (node.mesh != null) {
      const mesh = entryAt(doc.meshes, node.mesh);
      if (!mesh) throw new NotReady('missing mesh');
      for (const primitive of list(mesh.primitives).map(fields)) {
        points += checkPrimitive(primitive, doc.accessors);
        tris += triangleCount(primitive, doc.accessors);
      }
    }
    list(node.children).forEach(visit);
    path.delete(index);
  }

  rootsOf(doc).forEach(visit);
  if (tris > MAX_TRIS) throw new NotReady(`${tris} triangles`);
  if (points > MAX_VERTS) throw new NotReady(`${points} points`);
  return tris;
}

/**
 * Returns how many points the phone has to process: the vertices, and also the drawn points of lines and single
 * points, because the limit for triangles doesn't include those.
 */
function checkPrimitive(primitive: Fields, accessors: unknown): number {
  const attributes = fields(primitive.attributes);
  const count = entryAt(accessors, attributes.POSITION)?.count;
  if (!isCount(count)) throw new NotReady('no POSITION');
  if (Object.values(attributes).some((attribute) => entryAt(accessors, attribute)?.count !== count))
    throw new NotReady('attribute count mismatch');
  if (list(primitive.targets).length > 0) throw new NotReady('morph targets');
  if (primitive.indices != null && !entryAt(accessors, primitive.indices))
    throw new NotReady('missing indices');
  const { mode = TRIANGLES } = primitive;
  return count + (Number(mode) < TRIANGLES ? drawnPoints(primitive, accessors) : 0);
}

function drawnPoints({ indices, attributes }: Fields, accessors: unknown): number {
  const count = entryAt(accessors, indices ?? fields(attributes).POSITION)?.count;
  return isCount(count) ? count : 0;
}

function triangleCount(primitive: Fields, accessors: unknown): number {
  const { mode = TRIANGLES } = primitive;
  const count = drawnPoints(primitive, accessors);
  if (mode === TRIANGLES) return Math.floor(count / 3);
  return mode === 5 || mode === 6 ? Math.max(0, count - 2) : 0;
}

/** Returns the number of triangles and the size in millimeters: width, depth, height. */
export function glbInfo(bytes: Uint8Array): { tris: number; mm: Size | null } {
  let doc: Fields;
  try {
    ({ doc } = readGlb(bytes));
  } catch {
    throw new PlainError("That model file can't be read.");
  }
  if (extensionsOf(doc).some((name) => /draco|meshopt/i.test(name)))
    throw new PlainError("That model file is compressed in a way the phone can't open.");

  const low = [Infinity, Infinity, Infinity];
  const high = [-Infinity, -Infinity, -Infinity];
  const seen = new Set<unknown>();
  let tris = 0;

  function visit(index: unknown, parent: Matrix, depth: number): void {
    const node = entryAt(doc.nodes, index);
    if (!node || seen.has(index) || depth > MAX_DEPTH) return;
    seen.add(index);
    const world = multiply(parent, matrixOf(node));
    for (const primitive of list(entryAt(doc.meshes, node.mesh)?.primitives).map(fields)) {
      const box = entryAt(doc.accessors, fields(primitive.attributes).POSITION);
      if (!box) continue;
      tris += triangleCount(primitive, doc.accessors);
      const [min, max] = [numbers(box.min, 3), numbers(box.max, 3)];
      if (!min || !max) continue;
      for (let corner = 0; corner < 8; corner++) {
        const point = [0, 1, 2].map((axis) => ((corner >> axis) & 1 ? max : min)[axis]!);
        for (let axis = 0; axis < 3; axis++) {
          const [x, y, z] = point as [number, number, number];
          const coordinate =
            world[axis]! * x + world[axis + 4]! * y + world[axis + 8]! * z + world[axis + 12]!;
          low[axis] = Math.min(low[axis]!, coordinate);
          high[axis] = Math.max(high[axis]!, coordinate);
        }
      }
    }
    for (const child of list(node.children)) visit(child, world, depth + 1);
  }

  for (const root of rootsOf(doc)) visit(root, IDENTITY, 1);
  const mm = (axis: number) => Math.round((high[axis]! - low[axis]!) * 10_000) / 10;
  // In GLB files, the y axis points up.
  return { tris, mm: high[0]! >= low[0]! ? [mm(0), mm(2), mm(1)] : null };
}

/** A 4×4 matrix, column by column. */
type Matrix = readonly number[];
const IDENTITY: Matrix = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];

function numbers(value: unknown, length: number): number[] | null {
  const values = list(value);
  return values.length === length && values.every((number) => Number.isFinite(number))
    ? (values as number[])
    : null;
}

function multiply(a: Matrix, b: Matrix): Matrix {
  return IDENTITY.map((_, i) => {
    const [row, column] = [i % 4, i - (i % 4)];
    return [0, 1, 2, 3].reduce((sum, k) => sum + a[row + 4 * k]! * b[column + k]!, 0);
  });
}

function matrixOf(node: Fields): Matrix {
  const ownMatrix = numbers(node.matrix, 16);
  if (ownMatrix) return ownMatrix;
  const [tx, ty, tz] = (numbers(node.translation, 3) ?? [0, 0, 0]) as [number, number, number];
  const [x, y, z, w] = (numbers(node.rotation, 4) ?? [0, 0, 0, 1]) as [number, number, number, number];
  const [sx, sy, sz] = (numbers(node.scale, 3) ?? [1, 1, 1]) as [number, number, number];
  return [
    ...[1 - 2 * (y * y + z * z), 2 * (x * y + z * w), 2 * (x * z - y * w)].map((n) => n * sx),
    0,
    ...[2 * (x * y - z * w), 1 - 2 * (x * x + z * z), 2 * (y * z + x * w)].map((n) => n * sy),
    0,
    ...[2 * (x * z + y * w), 2 * (y * z - x * w), 1 - 2 * (x * x + y * y)].map((n) => n * sz),
    0,
    tx,
    ty,
    tz,
    1,
  ];
}
