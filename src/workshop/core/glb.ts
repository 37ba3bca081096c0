import type { Matrix } from '../../editor/core/contract.js';
import { linHex } from '../../editor/core/mesh.js';
import { weld } from '../../editor/core/weld.js';
import { IDENTITY } from './geometry.js';
import type { Look, Surface } from './surface.js';

/** One part of a model file. */
export interface ShownPart {
  id: string;
  name: string;
  matrix: Matrix;
  surface: Surface;
  /** Pictures that lie on the part, as surfaces of their own. */
  skins?: readonly Surface[];
}

interface Gltf {
  nodes?: {
    name?: string;
    matrix?: number[];
    mesh?: number;
    children?: number[];
    extras?: { name?: string };
  }[];
  scenes?: { nodes?: number[] }[];
  meshes?: { primitives: { attributes: Record<string, number>; indices?: number; material?: number }[] }[];
  materials?: GltfMaterial[];
  textures?: { source: number }[];
  images?: { mimeType: string; bufferView: number }[];
  accessors?: { bufferView: number; byteOffset?: number; componentType: number; count: number }[];
  bufferViews?: { byteOffset?: number; byteLength: number }[];
}
interface GltfMaterial {
  name?: string;
  alphaMode?: string;
  emissiveFactor?: number[];
  pbrMetallicRoughness?: {
    baseColorFactor?: number[];
    metallicFactor?: number;
    roughnessFactor?: number;
    baseColorTexture?: { index: number };
  };
}

/** Reads the model files that the engine writes: a root that turns the model upright, and one node a part. */
export function readGlb(bytes: Uint8Array): ShownPart[] {
  const data = bytes.byteOffset % 4 ? bytes.slice() : bytes;
  const head = new DataView(data.buffer, data.byteOffset, data.byteLength);
  if (data.byteLength < 20 || head.getUint32(0, true) !== 0x46546c67)
    throw new Error("That model file can't be read.");
  const textLength = head.getUint32(12, true);
  const gltf = JSON.parse(new TextDecoder().decode(data.subarray(20, 20 + textLength))) as Gltf;
  const body = data.byteOffset + 28 + textLength;

  const view = (at: number) => {
    const { byteOffset = 0, byteLength } = gltf.bufferViews![at];
    return { from: body + byteOffset, byteLength };
  };
  // Copies the numbers. Otherwise a single part that is kept for Undo would hold the whole file in memory.
  const floats = (at: number, each: number): Float32Array => {
    const { bufferView, byteOffset = 0, count } = gltf.accessors![at];
    return new Float32Array(data.buffer, view(bufferView).from + byteOffset, count * each).slice();
  };
  const indexes = (at: number): Uint32Array => {
    const { bufferView, byteOffset = 0, count, componentType } = gltf.accessors![at];
    const from = view(bufferView).from + byteOffset;
    if (componentType === 5123) return Uint32Array.from(new Uint16Array(data.buffer, from, count));
    return new Uint32Array(data.buffer, from, count);
  };
  // There is one object for each image, however many parts show it, because textures are cached by it.
  const pictures = (gltf.images ?? []).map(({ bufferView, mimeType }) => {
    const { from, byteLength } = view(bufferView);
    return { type: mimeType, bytes: new Uint8Array(data.buffer as ArrayBuffer, from, byteLength).slice() };
  });
  const look = (at: number | undefined): Look => {
    const material = at === undefined ? {} : gltf.materials![at];
    const {
      baseColorFactor = [0.6, 0.57, 0.5, 1],
      metallicFactor = 0,
      roughnessFactor = 0.55,
      baseColorTexture,
    } = material.pbrMetallicRoughness ?? {};
    const picture = baseColorTexture && pictures[gltf.textures![baseColorTexture.index].source];
    const named = /^#[0-9a-f]{6}$/i.test(material.name ?? '') ? material.name!.toLowerCase() : undefined;
    return {
      color: named ?? linHex(baseColorFactor).toLowerCase(),
      rough: roughnessFactor,
      metal: metallicFactor,
      glow: Boolean(material.emissiveFactor),
      alpha: material.alphaMode === 'BLEND' ? baseColorFactor[3] : 1,
      clear: material.alphaMode === 'BLEND',
      ...(picture && { picture }),
    };
  };

  const surface = (mesh: number): Surface => {
    const { primitives } = gltf.meshes![mesh];
    const lists = primitives.map(({ indices }) => indexes(indices!));
    const tris = new Uint32Array(lists.reduce((sum, list) => sum + list.length, 0));
    const colors = new Uint16Array(tris.length / 3);
    let at = 0;
    lists.forEach((list, i) => {
      tris.set(list, at);
      colors.fill(i, at / 3, (at + list.length) / 3);
      at += list.length;
    });
    const { attributes } = primitives[0];
    const places = floats(attributes.POSITION!, 3);
    const looks = primitives.map(({ material }) => look(material));
    if (attributes.NORMAL === undefined && attributes.TEXCOORD_0 === undefined)
      return { places, tris, colors, looks };
    // These files split points along hard edges and picture borders. `weld` joins them again.
    const { verts, tri } = weld(places);
    const joined = tris.map((point) => tri[point]);
    const from = attributes.TEXCOORD_0;
    if (from === undefined) return { places: verts, tris: joined, colors, looks };
    const pointUv = floats(from, 2);
    const uv = new Float32Array(2 * tris.length);
    tris.forEach((point, corner) => {
      uv[2 * corner] = pointUv[2 * point];
      uv[2 * corner + 1] = pointUv[2 * point + 1];
    });
    return { places: verts, tris: joined, colors, looks, uv };
  };

  // Below the root, lengths are in millimeters and z is up, as everywhere in the editor.
  const parts = (gltf.scenes?.[0]?.nodes ?? []).flatMap((root) => gltf.nodes![root].children ?? []);
  return parts.flatMap((number): ShownPart[] => {
    const { name = '', matrix, mesh, children = [], extras } = gltf.nodes![number];
    if (mesh === undefined) return [];
    const skins = children.flatMap((child) => gltf.nodes![child].mesh ?? []).map(surface);
    return [
      {
        id: name,
        name: extras?.name ?? name,
        matrix: matrix ? across(matrix) : IDENTITY,
        surface: surface(mesh),
        ...(skins.length && { skins }),
      },
    ];
  });
}

/** Converts a column-major matrix to a row-major one. */
const across = (m: readonly number[]): Matrix =>
  Array.from({ length: 16 }, (_, i) => m[4 * (i % 4) + (i >> 2)]);
