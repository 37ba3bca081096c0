import { runsLeft } from '../../base/core/direction.js';
import type { Block, ListItem, Run } from '../../base/core/markdown.js';
import { PAPERS, type Paper } from '../../base/core/paper.js';
import { blocks } from './blocks.js';
import { fitTable, needsLandscape, PADDING } from './table_fit.js';

/**
 * A Letter page. On other paper, the text is as wide. Spaces, tab stops and widths are in twentieths of a point, font sizes
 * in half-points.
 */
const PAGE = { width: 12_240, height: 15_840, margin: 1200 };
const POINT = 20;
const SIZES = { 1: 32, 2: 28, 3: 24 };

const WORD = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main';
export const XML = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';

/** Characters that XML can't contain, not even escaped. With one of them, Word refuses the whole file. */
const FORBIDDEN = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g;

export function xmlText(text: string): string {
  return text
    .replace(FORBIDDEN, '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');
}

/** Returns word/document.xml, which contains a Word file's text. */
export function documentXml(text: string, subtitle: string, paper: Paper = 'Letter'): string {
  const parsed = blocks(text);
  const wide = needsLandscape(parsed, (PAGE.width - 2 * PAGE.margin) / POINT);
  const textWidth = (wide ? PAGE.height : PAGE.width) - 2 * PAGE.margin;
  const [short, long] = PAPERS[paper].size.map((mm) => Math.round((mm / 25.4) * 72 * POINT)) as [
    number,
    number,
  ];
  const [width, height] = wide ? [long, short] : [short, long];
  const side = Math.round((width - textWidth) / 2);
  const body = [
    subtitle &&
      paragraph('<w:spacing w:after="240"/>', run({ text: subtitle }, { size: 18, colour: '666666' })),
    blocksXml(parsed, { width: textWidth, indent: 0, after: 160 }),
    `<w:sectPr><w:pgSz w:w="${width}" w:h="${height}"${wide ? ' w:orient="landscape"' : ''}/>` +
      `<w:pgMar w:top="${PAGE.margin}" w:right="${side}" w:bottom="${PAGE.margin}" w:left="${side}"` +
      ' w:header="708" w:footer="708" w:gutter="0"/></w:sectPr>',
  ];
  return `${XML}<w:document xmlns:w="${WORD}"><w:body>${body.join('')}</w:body></w:document>`;
}

/** No language is named. Word would underline every word of a German letter that is marked as English. */
export const STYLES_XML =
  `${XML}<w:styles xmlns:w="${WORD}"><w:docDefaults><w:rPrDefault><w:rPr>` +
  '<w:rFonts w:ascii="Calibri" w:eastAsia="Calibri" w:hAnsi="Calibri" w:cs="Calibri"/>' +
  '<w:sz w:val="22"/><w:szCs w:val="22"/></w:rPr></w:rPrDefault>' +
  '<w:pPrDefault><w:pPr><w:spacing w:after="120" w:line="276" w:lineRule="auto"/></w:pPr></w:pPrDefault>' +
  '</w:docDefaults><w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/></w:style></w:styles>';

/** The room for a block, which depends on the lists and quotes around it. */
interface Place {
  width: number;
  indent: number;
  /** The space below a paragraph. */
  after: number;
}

const STEP = 360;

function blocksXml(all: readonly Block[], place: Place): string {
  return all.map((block) => blockXml(block, place)).join('');
}

function blockXml(block: Block, place: Place): string {
  const indent = place.indent ? `<w:ind w:left="${place.indent}"/>` : '';
  const rtl = runsLeft(block);
  const text = (content: readonly Run[]) =>
    paragraph(`<w:spacing w:after="${place.after}"/>${indent}`, runs(content, { rtl }), rtl);
  switch (block.kind) {
    case 'rule':
      return paragraph(
        '<w:pBdr><w:bottom w:val="single" w:sz="6" w:space="1" w:color="BBBBBB"/></w:pBdr>',
        '',
      );
    case 'heading': {
      const level = Math.min(block.level, 3) as 1 | 2 | 3;
      // The outline level adds the heading to the word processor's navigation.
      const look = `<w:keepNext/><w:spacing w:before="240" w:after="80"/>${indent}<w:outlineLvl w:val="${level - 1}"/>`;
      const size = SIZES[level];
      return paragraph(look, block.runs.map((r) => run({ ...r, bold: true }, { size, rtl })).join(''), rtl);
    }
    case 'list':
      return block.items.map((one, i) => item(one, place, i === block.items.length - 1)).join('');
    case 'quote':
      return blocksXml(block.blocks, { ...place, indent: place.indent + STEP });
    case 'code':
      return text([{ text: block.text }]);
    case 'table':
      return table(block.rows, block.align, place.width, rtl);
    case 'paragraph':
      return text(block.runs);
  }
}

/** Items are close together. Below the last one is as much space as below a paragraph. */
function item({ number, blocks: [first, ...more] }: ListItem, place: Place, isLast: boolean): string {
  const indent = place.indent + STEP;
  const inner = { ...place, indent, after: isLast ? place.after : 60 };
  const words = first?.kind === 'paragraph' ? first.runs : [];
  const rest = first && first.kind !== 'paragraph' ? [first, ...more] : more;
  const rtl = runsLeft(first);
  return (
    paragraph(
      `<w:tabs><w:tab w:val="left" w:pos="${indent}"/></w:tabs>` +
        `<w:spacing w:after="${rest.length ? 60 : inner.after}"/><w:ind w:left="${indent}" w:hanging="${STEP}"/>`,
      `<w:r><w:t xml:space="preserve">${number === undefined ? '•' : `${number}.`}</w:t><w:tab/></w:r>${runs(words, { rtl })}`,
      rtl,
    ) + blocksXml(rest, inner)
  );
}

/** `w:bidi` has to come before `w:spacing`: Word refuses a file with the wrong order. */
function paragraph(look: string, content: string, rtl = false): string {
  return `<w:p><w:pPr>${rtl ? look.replace('<w:spacing', '<w:bidi/><w:spacing') : look}</w:pPr>${content}</w:p>`;
}

function runs(all: readonly Run[], look?: Parameters<typeof run>[1]): string {
  return all.map((content) => run(content, look)).join('');
}

function run(
  { text, bold, italic }: Run,
  { size, colour, rtl }: { size?: number; colour?: string; rtl?: boolean } = {},
): string {
  const look = [
    bold && '<w:b/><w:bCs/>',
    italic && '<w:i/><w:iCs/>',
    colour && `<w:color w:val="${colour}"/>`,
    size && `<w:sz w:val="${size}"/><w:szCs w:val="${size}"/>`,
    rtl && '<w:rtl/>',
  ].filter(Boolean);
  const lines = text.split('\n').map((line) => `<w:t xml:space="preserve">${xmlText(line)}</w:t>`);
  return `<w:r>${look.length > 0 ? `<w:rPr>${look.join('')}</w:rPr>` : ''}${lines.join('<w:br/>')}</w:r>`;
}

function table(rows: readonly Run[][][], align: readonly string[], width: number, rtl: boolean): string {
  const { shares, size } = fitTable(rows, width / POINT);
  const widths = shares.map((share) => Math.floor(width * share));
  const look = { size: 2 * size, rtl };
  const side = (name: string) => `<w:${name} w:w="${PADDING * size * POINT}" w:type="dxa"/>`;
  const edge = (side: string) => `<w:${side} w:val="single" w:sz="4" w:space="0" w:color="BBBBBB"/>`;
  const cell = (content: Run[], column: number, heading: boolean) =>
    `<w:tc><w:tcPr><w:tcW w:w="${widths[column]}" w:type="dxa"/></w:tcPr>${paragraph(
      `<w:spacing w:before="40" w:after="40" w:line="240" w:lineRule="auto"/><w:jc w:val="${align[column]}"/>`,
      runs(heading ? content.map((r) => ({ ...r, bold: true as const })) : content, look),
      rtl,
    )}</w:tc>`;
  const row = (cells: Run[][], i: number) =>
    `<w:tr><w:trPr><w:cantSplit/>${i === 0 ? '<w:tblHeader/>' : ''}</w:trPr>${cells
      .map((content, column) => cell(content, column, i === 0))
      .join('')}</w:tr>`;
  return (
    `<w:tbl><w:tblPr>${rtl ? '<w:bidiVisual/>' : ''}<w:tblW w:w="${width}" w:type="dxa"/><w:tblBorders>` +
    ['top', 'left', 'bottom', 'right', 'insideH', 'insideV'].map(edge).join('') +
    `</w:tblBorders><w:tblCellMar>${side('left')}${side('right')}</w:tblCellMar></w:tblPr><w:tblGrid>` +
    widths.map((width) => `<w:gridCol w:w="${width}"/>`).join('') +
    `</w:tblGrid>${rows.map(row).join('')}</w:tbl>` +
    // Word would join two tables that have no paragraph between them.
    paragraph('<w:spacing w:after="0"/>', '')
  );
}
