import { joinBytes, toUtf8 } from '../../base/core/bytes.js';
import type { PrintModel, PrintPart } from './print_model.js';

/**
 * The files in a 3MF package, in order. Printer and filament settings are left out, so that the slicer keeps the
 * owner's.
 */
export type Members = { name: string; data: Uint8Array }[];

/**
 * How a 3MF lists the parts of a thing. No form suits all slicers:
 * - `components`: each part is an object, and another object combines them. Bambu Studio and OrcaSlicer open this
 *   without a message, but PrusaSlicer separates the parts and drops each onto the plate.
 * - `ranges`: all parts are one mesh, each a range of its triangles. This is PrusaSlicer's own form. The other
 *   slicers can read it, too, but OrcaSlicer shows a notice first.
 */
export type Form = 'components' | 'ranges';

const CORE = 'http://schemas.microsoft.com/3dmanufacturing/core/2015/02';
const MODEL_TYPE = 'http://schemas.microsoft.com/3dmanufacturing/2013/01/3dmodel';
const CONTENT_TYPES = 'http://schemas.openxmlformats.org/package/2006/content-types';
const SLIC3R = 'http://schemas.slic3r.org/3mf/2017/06';
const RELATIONSHIPS = 'http://schemas.openxmlformats.org/package/2006/relationships';
export const MODEL = '3D/3dmodel.model';
export const COMPONENTS = 'Metadata/model_settings.config';
export const RANGES = 'Metadata/Slic3r_PE_model.config';
const DECLARATION = '<?xml version="1.0" encoding="UTF-8"?>\n';

/** Collects text as bytes. A large scan makes hundreds of megabytes, more than a string can hold. */
export function xmlOut(): { add(text: string): void; bytes(): Uint8Array } {
  const pieces: Uint8Array[] = [];
  let text = '';
  const flush = () => {
    pieces.push(toUtf8(text));
    text = '';
  };
  return {
    add(more) {
      text += more;
      if (text.length > 1_048_576) flush();
    },
    bytes() {
      flush();
      return joinBytes(pieces);
    },
  };
}
type Out = ReturnType<typeof xmlOut>;

/** Removes the characters that XML forbids or that would have to be escaped. */
export function cleanTitle(title: unknown): string {
  const text = (typeof title === 'string' ? title : '')
    .replace(/[<>&"'\0-\x1f\x7f\ufffe\uffff]/g, '')
    .replace(/[\ud800-\udbff](?![\udc00-\udfff])|(?<![\ud800-\udbff])[\udc00-\udfff]/g, '')
    .slice(0, 80)
    .replace(/[\ud800-\udbff]$/, '');
  return text || 'Model';
}

function decimal(value: number): string {
  const rounded = Math.round(value * 10000) / 10000 || 0;
  return Math.abs(rounded) < 1e21 ? String(rounded) : String(BigInt(rounded));
}

/**
 * The code with which slicers mark a face that is completely painted in one filament. Filaments are numbered from 1.
 */
const paintCode = (filament: number) =>
  filament < 3 ? '48'[filament - 1] : `${(filament - 3).toString(16).toUpperCase()}C`;

function addCorners(out: Out, { verts }: PrintPart, dz: number): void {
  for (let i = 0; i < verts.length; i += 3) {
    const [x, y, z] = [verts[i], verts[i + 1], verts[i + 2] + dz].map(decimal);
    out.add(`<vertex x="${x}" y="${y}" z="${z}"/>\n`);
  }
}

/**
 * Writes a part's triangles, but leaves out collapsed ones. Returns how many it wrote. `first` is the number of the
 * part's first corner.
 */
function addTriangles(out: Out, { tri, paint, filament }: PrintPart, object: number, first = 0): number {
  const attributes = new Map<number, string>();
  const attributesOf = (color: number) => {
    const code = paintCode(color);
    return [
      color !== object && ` pid="1" p1="${color - 1}"`,
      color !== filament && ` paint_color="${code}" slic3rpe:mmu_segmentation="${code}"`,
    ]
      .filter(Boolean)
      .join('');
  };
  let count = 0;
  for (let i = 0; i < tri.length; i += 3) {
    const [a, b, c] = [tri[i], tri[i + 1], tri[i + 2]];
    if (a === b || b === c || a === c) continue;
    const color = paint?.[i / 3] ?? filament;
    let attribute = attributes.get(color);
    if (attribute === undefined) attributes.set(color, (attribute = attributesOf(color)));
    out.add(`<triangle v1="${a + first}" v2="${b + first}" v3="${c + first}"${attribute}/>\n`);
    count++;
  }
  return count;
}

function addMesh(out: Out, parts: readonly PrintPart[], dz: number): number[] {
  out.add('<mesh><vertices>\n');
  for (const part of parts) addCorners(out, part, dz);
  out.add('</vertices><triangles>\n');
  let first = 0;
  const counts = parts.map((part) => {
    const count = addTriangles(out, part, parts[0].filament, first);
    first += part.verts.length / 3;
    return count;
  });
  out.add('</triangles></mesh>');
  return counts;
}

function addHead(out: Out, title: string, form: Form, painted: boolean): void {
  // Other slicers only read `ranges` if they find PrusaSlicer's name here. It mustn't come first: at the start, they
  // expect a version of PrusaSlicer, and `read3mf` expects Pelmora.
  const by = form === 'ranges' ? 'Pelmora, parts as in PrusaSlicer' : 'Pelmora';
  out.add(
    `${DECLARATION}<model unit="millimeter" xml:lang="en-US" xmlns="${CORE}"${painted ? ` xmlns:slic3rpe="${SLIC3R}"` : ''}>\n` +
      `<metadata name="Title">${title}</metadata>\n<metadata name="Application">${by}</metadata>\n<resources>\n`,
  );
}

const foot = (objects: readonly number[]) =>
  `</resources>\n<build>${objects.map((id) => `<item objectid="${id}"/>`).join('')}</build>\n</model>\n`;

function pack3mf(model: Uint8Array, settings?: { name: string; text: string }): Members {
  const types = [
    '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>',
    '<Default Extension="model" ContentType="application/vnd.ms-package.3dmanufacturing-3dmodel+xml"/>',
    settings ? '<Default Extension="config" ContentType="text/xml"/>' : '',
  ].join('');
  const list: Members = [
    {
      name: '[Content_Types].xml',
      data: toUtf8(`${DECLARATION}<Types xmlns="${CONTENT_TYPES}">${types}</Types>\n`),
    },
    {
      name: '_rels/.rels',
      data: toUtf8(
        `${DECLARATION}<Relationships xmlns="${RELATIONSHIPS}"><Relationship Target="/3D/3dmodel.model" Id="rel0" Type="${MODEL_TYPE}"/></Relationships>\n`,
      ),
    },
    { name: MODEL, data: model },
  ];
  if (settings) list.push({ name: settings.name, data: toUtf8(settings.text) });
  return list;
}

/**
 * Returns the files of a 3MF. A single part without paint becomes one plain mesh, which every slicer reads the same
 * way.
 */
export function modelTo3mf({ filaments, things }: PrintModel, title: unknown, form: Form): Members {
  const name = cleanTitle(title);
  const out = xmlOut();
  const all = things.flatMap(({ parts }) => parts);
  if (all.length === 1 && !all[0].paint) {
    addHead(out, name, 'components', false);
    out.add(`<object id="1" name="${name}" type="model">`);
    addMesh(out, all, 0);
    out.add(`</object>\n${foot([1])}`);
    return pack3mf(out.bytes());
  }
  let z0 = Infinity;
  for (const { verts } of all) for (let i = 2; i < verts.length; i += 3) z0 = Math.min(z0, verts[i]);
  addHead(
    out,
    name,
    form,
    all.some((part) => part.paint),
  );
  out.add('<basematerials id="1">\n');
  for (const { name: color, hex } of filaments)
    out.add(`<base name="${cleanTitle(color)}" displaycolor="${hex}FF"/>\n`);
  out.add('</basematerials>\n');
  const objects = things.map((thing, k): Written => {
    const parts = thing.parts.map((part) => ({ ...part, name: cleanTitle(part.name), id: 0 }));
    if (things.length === 1) return { id: 0, name, parts };
    return { id: 0, name: thing.name ? cleanTitle(thing.name) : `${name} ${k + 1}`, parts };
  });
  const settings = form === 'ranges' ? addRanges(out, objects, -z0) : addComponents(out, objects, -z0);
  out.add(foot(objects.map(({ id }) => id)));
  return pack3mf(out.bytes(), settings);
}

/** A thing with the object ids that it gets in the package. */
interface Written {
  id: number;
  name: string;
  parts: (PrintPart & { id: number })[];
}

function addRanges(out: Out, objects: Written[], dz: number): { name: string; text: string } {
  const data = (type: string, name: string, filament: number) =>
    `<metadata type="${type}" key="name" value="${name}"/><metadata type="${type}" key="extruder" value="${filament}"/>`;
  const lines = [`${DECLARATION}<config>`];
  objects.forEach((object, k) => {
    const { name, parts } = object;
    object.id = k + 2;
    const { filament } = parts[0];
    out.add(`<object id="${object.id}" name="${name}" type="model" pid="1" pindex="${filament - 1}">`);
    const counts = addMesh(out, parts, dz);
    out.add('</object>\n');
    lines.push(`<object id="${object.id}">${data('object', name, filament)}`);
    let first = 0;
    parts.forEach((part, i) => {
      const last = first + counts[i] - 1;
      lines.push(
        `<volume firstid="${first}" lastid="${last}">${data('volume', part.name, part.filament)}</volume>`,
      );
      first = last + 1;
    });
    lines.push('</object>');
  });
  return { name: RANGES, text: [...lines, '</config>', ''].join('\n') };
}

function addComponents(out: Out, objects: Written[], dz: number): { name: string; text: string } {
  let id = 2;
  for (const { parts } of objects)
    for (const part of parts) {
      part.id = id++;
      out.add(
        `<object id="${part.id}" name="${part.name}" type="model" pid="1" pindex="${part.filament - 1}">`,
      );
      addMesh(out, [part], dz);
      out.add('</object>\n');
    }
  const lines = [`${DECLARATION}<config>`];
  for (const object of objects) {
    const { name, parts } = object;
    object.id = id++;
    const components = parts.map((part) => `<component objectid="${part.id}"/>`).join('');
    out.add(
      `<object id="${object.id}" name="${name}" type="model"><components>${components}</components></object>\n`,
    );
    lines.push(
      `  <object id="${object.id}">`,
      `    <metadata key="name" value="${name}"/>`,
      `    <metadata key="extruder" value="${parts[0].filament}"/>`,
      ...parts.flatMap((part) => [
        `    <part id="${part.id}" subtype="normal_part">`,
        `      <metadata key="name" value="${part.name}"/>`,
        `      <metadata key="extruder" value="${part.filament}"/>`,
        '    </part>',
      ]),
      '  </object>',
    );
  }
  return { name: COMPONENTS, text: [...lines, '</config>', ''].join('\n') };
}
