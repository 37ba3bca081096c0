import { isRecord, type Fields } from '../../base/core/result.js';
import { list, text } from '../../base/core/read.js';
import type { FileReader } from '../../base/back/file_reader.js';
import { checkMaterials, damaged, noShape, refuse, type Format } from './import_error.js';

const OLD =
  'This file is an older or unknown kind of glTF. Export it again as glTF 2.0 (.glb) and try again.';
const DATA_URI =
  /^data:(?:application\/octet-stream|application\/gltf-buffer|image\/png|image\/jpeg|image\/webp);base64,/i;
const MAX_JSON = 64 * 1024 * 1024;

export function checkGlb(file: FileReader): { faces: number; kind: 'glb' } {
  const bad = () => damaged('glb');
  if (file.size < 20) bad();
  const head = file.at(0, 20);
  if (head.toString('latin1', 0, 4) !== 'glTF')
    refuse("This doesn't look like a GLB file. Export your model as .glb and try again.");
  if (head.readUInt32LE(4) !== 2) refuse(OLD);
  const total = head.readUInt32LE(8);
  const length = head.readUInt32LE(12);
  if (total < 20 || total > file.size || length > total - 20 || length > MAX_JSON) bad();
  if (head.toString('latin1', 16, 20) !== 'JSON') bad();
  const second = 20 + Math.ceil(length / 4) * 4;
  if (second + 8 <= total && file.at(second, 4).readUInt32LE(0) > total - second - 8) bad();
  return { faces: checkDocument(parse(file.at(20, length).toString('utf8'), 'glb'), 'glb'), kind: 'glb' };
}

export function checkGltf(file: FileReader): { faces: number; kind: 'gltf' } {
  const withoutMark = (content: string) => content.replace(/^\ufeff/, '');
  if (!/^\s*\{/.test(withoutMark(file.at(0, 4096).toString('utf8'))))
    refuse("This doesn't look like a GLTF file. Export your model as .glb and try again.");
  const content = withoutMark(file.at(0, file.size).toString('utf8'));
  // Only embedded data may be that large. Parsing 300 MB of other JSON would use up all memory and crash Pelmora.
  if (content.replace(/"data:[^"]*"/gi, '').length > MAX_JSON) damaged('gltf');
  const document = parse(content, 'gltf');
  // A buffer without a `uri` refers to the binary chunk, which only a GLB has.
  if (
    isRecord(document) &&
    list(document.buffers).some((buffer) => !(isRecord(buffer) && buffer.uri != null))
  )
    damaged('gltf');
  return { faces: checkDocument(document, 'gltf'), kind: 'gltf' };
}

function parse(content: string, format: Format): unknown {
  try {
    return JSON.parse(content) as unknown;
  } catch {
    return damaged(format);
  }
}

function checkDocument(document: unknown, format: Format): number {
  const doc: Fields = isRecord(document) ? document : {};
  if (!(isRecord(doc.asset) && text(doc.asset.version).startsWith('2.'))) refuse(OLD);
  const records = (key: string) => list(doc[key]).filter(isRecord);

  for (const { uri } of [...records('buffers'), ...records('images')])
    if (uri != null && !(typeof uri === 'string' && DATA_URI.test(uri)))
      refuse(
        'This file uses separate texture or data files next to it. Export it as one .glb file (everything inside) and try again.',
      );

  const names = (key: string) => list(doc[key]).map(text);
  const nodes = records('nodes');
  const extensions = nodes.flatMap((node) => (isRecord(node.extensions) ? Object.keys(node.extensions) : []));
  if (
    [...names('extensionsRequired'), ...names('extensionsUsed'), ...extensions].some((name) =>
      /instancing/i.test(name),
    )
  )
    refuse(
      "This file repeats parts with GPU instancing, which the 3D Workshop can't open. Export it again without instancing and try again.",
    );
  if (names('extensionsRequired').some((name) => /meshopt|EXT_texture_avif/i.test(name)))
    refuse(
      "This file is compressed in a way the 3D Workshop can't read. Export it again without compression and try again.",
    );

  checkMaterials(list(doc.materials).length);
  return countFaces(doc, nodes, format) || noShape();
}

function countFaces(doc: Fields, nodes: readonly Fields[], format: Format): number {
  const accessors = list(doc.accessors);
  const corners = (index: unknown): number => {
    const accessor = Number.isInteger(index) ? accessors[index as number] : undefined;
    if (!isRecord(accessor)) return 0;
    // A negative count, or one that is a string, would get around the limit on faces.
    if (!Number.isSafeInteger(accessor.count) || (accessor.count as number) < 0) damaged(format);
    return accessor.count as number;
  };
  const meshes = list(doc.meshes).map((mesh) => {
    let faces = 0;
    for (const primitive of isRecord(mesh) ? list(mesh.primitives).filter(isRecord) : []) {
      const mode = primitive.mode ?? 4;
      const n = corners(
        primitive.indices ?? (isRecord(primitive.attributes) ? primitive.attributes.POSITION : undefined),
      );
      if (mode === 4) faces += Math.floor(n / 3);
      else if (mode === 5 || mode === 6) faces += Math.max(0, n - 2);
    }
    return faces;
  });
  const used = nodes
    .map((node) => node.mesh)
    .filter((mesh): mesh is number => Number.isInteger(mesh) && (mesh as number) in meshes);
  return (used.length ? used.map((mesh) => meshes[mesh]) : meshes).reduce((sum, faces) => sum + faces, 0);
}
