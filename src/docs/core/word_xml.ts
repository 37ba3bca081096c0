import { blocks, type Block, type Run } from './blocks.js';
import { fitTable, needsLandscape, PADDING } from './table_fit.js';

/** Spaces, tab stops and widths are in twentieths of a point, font sizes in half-points. */
const PAGE = { width: 12_240, height: 15_840, margin: 1200 };
const POINT = 20;
const SIZES = { 1: 32, 2: 28, 3: 24 };

const WORD = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main';
export const XML = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';

/** XML has no way to write these, not even escaped: Word refuses the whole file. */
const FORBIDDEN = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g;

export function xmlText(text: string): string {
  return text
    .replace(FORBIDDEN, '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');
}

/** The text of a Word file: word/document.xml. */
export function documentXml(title: string, text: string, subtitle: string): string {
  const all = blocks(text);
  // A wide table turns the page.
  const wide = needsLandscape(all, (PAGE.width - 2 * PAGE.margin) / POINT);
  const [width, height] = wide ? [PAGE.height, PAGE.width] : [PAGE.width, PAGE.height];
  const body = [
    paragraph('<w:spacing w:after="80"/>', run({ text: title, mark: 'bold' }, { size: 36 })),
    subtitle &&
      paragraph('<w:spacing w:after="240"/>', run({ text: subtitle }, { size: 18, colour: '666666' })),
    ...all.map((block, i) => blockXml(block, all[i + 1], width - 2 * PAGE.margin)),
    `<w:sectPr><w:pgSz w:w="${width}" w:h="${height}"${wide ? ' w:orient="landscape"' : ''}/>` +
      `<w:pgMar w:top="${PAGE.margin}" w:right="${PAGE.margin}" w:bottom="${PAGE.margin}" w:left="${PAGE.margin}"` +
      ' w:header="708" w:footer="708" w:gutter="0"/></w:sectPr>',
  ];
  return `${XML}<w:document xmlns:w="${WORD}"><w:body>${body.join('')}</w:body></w:document>`;
}

export const STYLES_XML =
  `${XML}<w:styles xmlns:w="${WORD}"><w:docDefaults><w:rPrDefault><w:rPr>` +
  '<w:rFonts w:ascii="Calibri" w:eastAsia="Calibri" w:hAnsi="Calibri" w:cs="Calibri"/>' +
  '<w:sz w:val="22"/><w:szCs w:val="22"/><w:lang w:val="en-US"/></w:rPr></w:rPrDefault>' +
  '<w:pPrDefault><w:pPr><w:spacing w:after="120" w:line="276" w:lineRule="auto"/></w:pPr></w:pPrDefault>' +
  '</w:docDefaults><w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/></w:style></w:styles>';

const isItem = (block?: Block) => block?.kind === 'bullet' || block?.kind === 'number';

function blockXml(block: Block, next: Block | undefined, width: number): string {
  // Items stand close together, and what follows the list as far off as after a paragraph.
  const after = isItem(next) ? 60 : 160;
  switch (block.kind) {
    case 'rule':
      return paragraph(
        '<w:pBdr><w:bottom w:val="single" w:sz="6" w:space="1" w:color="BBBBBB"/></w:pBdr>',
        '',
      );
    case 'heading': {
      // The outline level puts it into the word processor's list of headings.
      const look = `<w:keepNext/><w:spacing w:before="240" w:after="80"/><w:outlineLvl w:val="${block.level - 1}"/>`;
      const size = SIZES[block.level];
      return paragraph(look, block.runs.map((r) => run({ ...r, mark: 'bold' }, { size })).join(''));
    }
    case 'bullet':
      return item('•', 360 + 360 * block.indent, after, block.runs);
    case 'number':
      return item(`${block.number}.`, 360, after, block.runs);
    case 'table':
      return table(block.rows, block.align, width);
    case 'paragraph':
      return paragraph('<w:spacing w:after="160"/>', runs(block.runs));
  }
}

function paragraph(look: string, content: string): string {
  return `<w:p><w:pPr>${look}</w:pPr>${content}</w:p>`;
}

function item(sign: string, indent: number, after: number, content: readonly Run[]): string {
  return paragraph(
    `<w:tabs><w:tab w:val="left" w:pos="${indent}"/></w:tabs><w:spacing w:after="${after}"/>` +
      `<w:ind w:left="${indent}" w:hanging="360"/>`,
    `<w:r><w:t xml:space="preserve">${sign}</w:t><w:tab/></w:r>${runs(content)}`,
  );
}

function runs(all: readonly Run[], look?: Parameters<typeof run>[1]): string {
  return all.map((one) => run(one, look)).join('');
}

function run({ text, mark }: Run, { size, colour }: { size?: number; colour?: string } = {}): string {
  const look = [
    mark === 'bold' && '<w:b/>',
    mark === 'italic' && '<w:i/>',
    colour && `<w:color w:val="${colour}"/>`,
    size && `<w:sz w:val="${size}"/><w:szCs w:val="${size}"/>`,
  ].filter(Boolean);
  const lines = text.split('\n').map((line) => `<w:t xml:space="preserve">${xmlText(line)}</w:t>`);
  return `<w:r>${look.length > 0 ? `<w:rPr>${look.join('')}</w:rPr>` : ''}${lines.join('<w:br/>')}</w:r>`;
}

function table(rows: readonly Run[][][], align: readonly string[], width: number): string {
  const { shares, size } = fitTable(rows, width / POINT);
  const widths = shares.map((share) => Math.floor(width * share));
  const look = { size: 2 * size };
  const side = (name: string) => `<w:${name} w:w="${PADDING * size * POINT}" w:type="dxa"/>`;
  const edge = (side: string) => `<w:${side} w:val="single" w:sz="4" w:space="0" w:color="BBBBBB"/>`;
  const cell = (content: Run[], column: number, heading: boolean) =>
    `<w:tc><w:tcPr><w:tcW w:w="${widths[column]}" w:type="dxa"/></w:tcPr>${paragraph(
      `<w:spacing w:before="40" w:after="40" w:line="240" w:lineRule="auto"/><w:jc w:val="${align[column]}"/>`,
      runs(heading ? content.map((r) => ({ ...r, mark: 'bold' as const })) : content, look),
    )}</w:tc>`;
  const row = (cells: Run[][], i: number) =>
    `<w:tr><w:trPr><w:cantSplit/>${i === 0 ? '<w:tblHeader/>' : ''}</w:trPr>${cells
      .map((content, column) => cell(content, column, i === 0))
      .join('')}</w:tr>`;
  return (
    `<w:tbl><w:tblPr><w:tblW w:w="${width}" w:type="dxa"/><w:tblBorders>` +
    ['top', 'left', 'bottom', 'right', 'insideH', 'insideV'].map(edge).join('') +
    `</w:tblBorders><w:tblCellMar>${side('left')}${side('right')}</w:tblCellMar></w:tblPr><w:tblGrid>` +
    widths.map((width) => `<w:gridCol w:w="${width}"/>`).join('') +
    `</w:tblGrid>${rows.map(row).join('')}</w:tbl>` +
    // Two tables without a paragraph between them would become one.
    paragraph('<w:spacing w:after="0"/>', '')
  );
}
