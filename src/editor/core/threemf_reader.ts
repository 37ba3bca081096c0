import { fromUtf8 } from '../../base/core/bytes.js';
import { unesc } from '../../base/core/esc.js';
import type { PrintModel, PrintPart } from './print_model.js';

interface Mesh {
  name: string;
  verts: Float64Array;
  tri: Uint32Array;
  /** The filament of each triangle, numbered from 1. */
  faces: Uint8Array;
  main: number;
}

const ELEMENT = /<(vertex|triangle|object|base|component|item|\/object)(?=[ >])([^>]*)>/g;
const CORNER = /x="([^"]+)" y="([^"]+)" z="([^"]+)"/;
const TRIANGLE = /v1="(\d+)" v2="(\d+)" v3="(\d+)"(?: pid="1" p1="(\d+)")?/;

/**
 * Parses a 3MF that Pelmora wrote. Returns null for files of other programs. `ranges` is the file that lists the
 * parts of a mesh, if there is one.
 */
export function read3mf(model: Uint8Array, ranges: Uint8Array | null): PrintModel | null {
  const text = fromUtf8(model);
  if (!/<metadata name="Application">Pelmora/.test(text.slice(0, 2000))) return null;

  const filaments: PrintModel['filaments'] = [];
  const meshes = new Map<string, Mesh>();
  const combined = new Map<string, { name: string; kids: string[] }>();
  const items: string[] = [];
  let object = '';
  let verts: number[] = [];
  let tri: number[] = [];
  let faces: number[] = [];
  let kids: string[] = [];
  for (const [, element, given] of text.matchAll(ELEMENT))
    if (element === 'vertex') {
      const [, x, y, z] = CORNER.exec(given)!;
      verts.push(Number(x), Number(y), Number(z));
    } else if (element === 'triangle') {
      const [, a, b, c, color] = TRIANGLE.exec(given)!;
      tri.push(Number(a), Number(b), Number(c));
      faces.push(color === undefined ? 0 : Number(color) + 1);
    } else if (element === 'base')
      filaments.push({ name: value(given, 'name'), hex: value(given, 'displaycolor').slice(0, 7) });
    else if (element === 'component') kids.push(value(given, 'objectid'));
    else if (element === 'item') items.push(value(given, 'objectid'));
    else if (element === 'object') {
      object = given;
      [verts, tri, faces, kids] = [[], [], [], []];
    } else {
      const id = value(object, 'id');
      const name = value(object, 'name');
      if (kids.length) combined.set(id, { name, kids });
      const main = Number(value(object, 'pindex')) + 1;
      meshes.set(id, {
        name,
        verts: Float64Array.from(verts),
        tri: Uint32Array.from(tri),
        faces: Uint8Array.from(faces, (color) => color || main),
        main,
      });
    }

  const volumes = volumesOf(ranges ? fromUtf8(ranges) : '');
  const things = items.map((item) => {
    const { name, kids: own } = combined.get(item) ?? { name: meshes.get(item)?.name, kids: [item] };
    const parts = own.flatMap((id) => {
      const mesh = meshes.get(id);
      if (!mesh?.tri.length) return [];
      return volumes.get(id)?.map((volume) => partOf(mesh, volume)) ?? [partOf(mesh)];
    });
    return { name, parts };
  });
  return { filaments, things: things.filter(({ parts }) => parts.length > 0) };
}

function value(attributes: string, name: string): string {
  const found = new RegExp(`(?:^|\\s)${name}=(?:"([^"]*)"|'([^']*)')`).exec(attributes);
  return unesc(found?.[1] ?? found?.[2] ?? '');
}

interface Volume {
  first: number;
  last: number;
  name: string;
  filament: number;
}

function volumesOf(settings: string): Map<string, Volume[]> {
  const objects = settings.matchAll(/<object id="(\d+)">(.*?)<\/object>/gs);
  const found = [...objects].map(([, id, inside]): [string, Volume[]] => [
    id,
    [...inside.matchAll(/<volume firstid="(\d+)" lastid="(\d+)">(.*?)<\/volume>/gs)].map(
      ([, first, last, data]) => ({
        first: Number(first),
        last: Number(last),
        name: value(/key="name" (.*?)\/>/.exec(data)?.[1] ?? '', 'value'),
        filament: Number(/key="extruder" value="(\d+)"/.exec(data)?.[1] ?? 1),
      }),
    ),
  ]);
  return new Map(found.filter(([, volumes]) => volumes.length > 0));
}

/**
 * Returns a mesh as a part, or only one range of its triangles. Parts share no corners, so those of a range are next
 * to each other.
 */
function partOf(mesh: Mesh, volume?: Volume): PrintPart {
  const { first, last, name, filament } = volume ?? {
    first: 0,
    last: mesh.faces.length - 1,
    name: mesh.name,
    filament: mesh.main,
  };
  const tri = mesh.tri.slice(3 * first, 3 * last + 3);
  let [low, high] = [Infinity, -1];
  for (const corner of tri) {
    low = Math.min(low, corner);
    high = Math.max(high, corner);
  }
  const paint = mesh.faces.slice(first, last + 1);
  return {
    name,
    verts: mesh.verts.slice(3 * low, 3 * high + 3),
    tri: tri.map((corner) => corner - low),
    filament,
    ...(paint.some((color) => color !== filament) && { paint }),
  };
}
