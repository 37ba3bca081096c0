import { joinBytes, toUtf8 } from '../../base/core/bytes.js';
import { colorNames, filamentOrder } from './filaments.js';
import { NOTHING, type ColorTris, type TriList } from './mesh.js';
import { weld, type WeldedMesh } from './weld.js';

/** The members of a 3MF package, in order. No printer or filament settings: the slicer keeps the owner's own. */
export type Members = { name: string; data: Uint8Array }[];

const CORE = 'http://schemas.microsoft.com/3dmanufacturing/core/2015/02';
const MODEL_TYPE = 'http://schemas.microsoft.com/3dmanufacturing/2013/01/3dmodel';
const CONTENT_TYPES = 'http://schemas.openxmlformats.org/package/2006/content-types';
const RELATIONSHIPS = 'http://schemas.openxmlformats.org/package/2006/relationships';
const DECLARATION = '<?xml version="1.0" encoding="UTF-8"?>\n';

/** Gathers text as bytes: a large scan makes hundreds of megabytes, more than one text can hold. */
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

/** Free of everything that XML forbids or would have to escape. */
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

function meshXml(out: Out, mesh: WeldedMesh, dz = 0): void {
  out.add('<mesh><vertices>\n');
  for (let i = 0; i < mesh.verts.length; i += 3) {
    const [x, y, z] = [mesh.verts[i], mesh.verts[i + 1], mesh.verts[i + 2] + dz].map(decimal);
    out.add(`<vertex x="${x}" y="${y}" z="${z}"/>\n`);
  }
  out.add('</vertices><triangles>\n');
  for (let i = 0; i < mesh.tri.length; i += 3) {
    const [a, b, c] = [mesh.tri[i], mesh.tri[i + 1], mesh.tri[i + 2]];
    if (a !== b && b !== c && a !== c) out.add(`<triangle v1="${a}" v2="${b}" v3="${c}"/>\n`);
  }
  out.add('</triangles></mesh>');
}

function model3mfHead(out: Out, title: string): void {
  out.add(
    `${DECLARATION}<model unit="millimeter" xml:lang="en-US" xmlns="${CORE}">\n` +
      `<metadata name="Title">${title}</metadata>\n<metadata name="Application">Pelmora</metadata>\n<resources>\n`,
  );
}

const foot = (object: number) => `</resources>\n<build><item objectid="${object}"/></build>\n</model>\n`;

function pack3mf(model: Uint8Array, settings?: string): Members {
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
    { name: '3D/3dmodel.model', data: model },
  ];
  if (settings) list.push({ name: 'Metadata/model_settings.config', data: toUtf8(settings) });
  return list;
}

/** One object with one mesh, which every slicer reads the same way. */
export function trisTo3mf(f: TriList, title: unknown): Members {
  const mesh = weld(f);
  if (!mesh.nt) throw new Error(NOTHING);
  const name = cleanTitle(title);
  const out = xmlOut();
  model3mfHead(out, name);
  out.add(`<object id="1" name="${name}" type="model">`);
  meshXml(out, mesh);
  out.add(`</object>\n${foot(1)}`);
  return pack3mf(out.bytes());
}

/** One object of one part per colour, each on its own filament, the largest surface on the first. */
export function partsTo3mf(colors: readonly ColorTris[], title: unknown): Members {
  const parts = filamentOrder(colors)
    .map(({ f, hex }) => ({ f, hex, mesh: weld(f) }))
    .filter((part) => part.mesh.nt);
  if (parts.length < 2) return trisTo3mf(parts[0]?.f ?? new Float32Array(), title);

  let z0 = Infinity;
  for (const { mesh } of parts)
    for (let i = 2; i < mesh.verts.length; i += 3) z0 = Math.min(z0, mesh.verts[i]);
  const names = colorNames(parts.map((part) => part.hex));
  const name = cleanTitle(title);
  const whole = parts.length + 2;

  const out = xmlOut();
  model3mfHead(out, name);
  out.add('<basematerials id="1">\n');
  parts.forEach((part, k) => out.add(`<base name="${names[k]}" displaycolor="${part.hex}FF"/>\n`));
  out.add('</basematerials>\n');
  parts.forEach((part, k) => {
    out.add(`<object id="${k + 2}" name="${names[k]}" type="model" pid="1" pindex="${k}">`);
    meshXml(out, part.mesh, -z0);
    out.add('</object>\n');
  });
  const components = parts.map((_, k) => `<component objectid="${k + 2}"/>`).join('');
  out.add(
    `<object id="${whole}" name="${name}" type="model"><components>${components}</components></object>\n${foot(whole)}`,
  );
  return pack3mf(out.bytes(), settingsXml(whole, name, names));
}

/** Which filament each part prints with, for the slicers that read it. */
function settingsXml(whole: number, title: string, names: readonly string[]): string {
  return [
    `${DECLARATION}<config>`,
    `  <object id="${whole}">`,
    `    <metadata key="name" value="${title}"/>`,
    '    <metadata key="extruder" value="1"/>',
    ...names.flatMap((name, k) => [
      `    <part id="${k + 2}" subtype="normal_part">`,
      `      <metadata key="name" value="${name}"/>`,
      `      <metadata key="extruder" value="${k + 1}"/>`,
      '    </part>',
    ]),
    '  </object>',
    '</config>',
    '',
  ].join('\n');
}
