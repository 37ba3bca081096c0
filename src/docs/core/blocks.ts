import { markdown, type Block, type Run } from '../../base/core/markdown.js';

/**
 * Parses an agent's answer for a document. Turns a short line that ends in a colon into a heading, and keeps amounts
 * in tables, such as "1 234,50 €", on one line.
 */
export function blocks(text: string): Block[] {
  return markdown(text).flatMap((block): Block[] => {
    if (block.kind === 'paragraph') return withHeading(block);
    if (block.kind === 'table') return [{ ...block, rows: block.rows.map((row) => row.map(unbroken)) }];
    return [block];
  });
}

function withHeading(block: Extract<Block, { kind: 'paragraph' }>): Block[] {
  const [{ text, ...look } = { text: '' }, ...more] = block.runs;
  const [line = '', ...rest] = text.split('\n');
  const isLine = rest.length > 0 || more.length === 0;
  if (!isLine || !/^[^.!?]{2,60}:$/.test(line)) return [block];
  const heading: Block = { kind: 'heading', level: 3, runs: [{ text: line, ...look }], apart: block.apart };
  const under = [...(rest.length ? [{ text: rest.join('\n'), ...look }] : []), ...more];
  return under.length ? [heading, { ...block, runs: under, apart: false }] : [heading];
}

function unbroken(cell: Run[]): Run[] {
  const isAmount = cell.length === 1 && /^[^\p{L}\d]{0,6}\d[\d\s.,'’]*\D{0,6}$/u.test(cell[0]!.text);
  return isAmount ? [{ ...cell[0]!, text: cell[0]!.text.replaceAll(' ', '\u00a0') }] : cell;
}
