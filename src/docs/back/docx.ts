import { zip } from '../../base/back/zip.js';
import type { Paper } from '../../base/core/paper.js';
import { documentXml, STYLES_XML, XML, xmlText } from '../core/word_xml.js';

const PACKAGE = 'http://schemas.openxmlformats.org/package/2006';
const OFFICE = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const WORD_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml';

const TYPES = `${XML}<Types xmlns="${PACKAGE}/content-types">\
<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>\
<Default Extension="xml" ContentType="application/xml"/>\
<Override PartName="/word/document.xml" ContentType="${WORD_TYPE}.document.main+xml"/>\
<Override PartName="/word/styles.xml" ContentType="${WORD_TYPE}.styles+xml"/>\
<Override PartName="/docProps/core.xml" ContentType="application/vnd.openxmlformats-package.core-properties+xml"/>\
</Types>`;

export function toDocx(
  title: string,
  text: string,
  subtitle: string,
  paper: Paper = 'Letter',
  now = Date.now(),
): Buffer {
  const created = `${new Date(now).toISOString().slice(0, 19)}Z`;
  const parts: [string, string][] = [
    ['[Content_Types].xml', TYPES],
    [
      '_rels/.rels',
      links(
        [`${OFFICE}/officeDocument`, 'word/document.xml'],
        [`${PACKAGE}/relationships/metadata/core-properties`, 'docProps/core.xml'],
      ),
    ],
    ['word/_rels/document.xml.rels', links([`${OFFICE}/styles`, 'styles.xml'])],
    ['word/document.xml', documentXml(text, subtitle, paper)],
    ['word/styles.xml', STYLES_XML],
    [
      'docProps/core.xml',
      `${XML}<cp:coreProperties xmlns:cp="${PACKAGE}/metadata/core-properties" ` +
        'xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:dcterms="http://purl.org/dc/terms/" ' +
        'xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance">' +
        `<dc:title>${xmlText(title)}</dc:title><dc:creator>Pelmora</dc:creator>` +
        `<dcterms:created xsi:type="dcterms:W3CDTF">${created}</dcterms:created></cp:coreProperties>`,
    ],
  ];
  return zip(parts.map(([name, xml]) => ({ name, data: Buffer.from(xml) })));
}

function links(...targets: [type: string, target: string][]): string {
  const relationships = targets.map(
    ([type, target], i) => `<Relationship Id="rId${i + 1}" Type="${type}" Target="${target}"/>`,
  );
  return `${XML}<Relationships xmlns="${PACKAGE}/relationships">${relationships.join('')}</Relationships>`;
}
