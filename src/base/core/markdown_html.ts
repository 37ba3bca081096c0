import { runsLeft } from './direction.js';
import { esc } from './esc.js';
import type { Block, ListItem, Run } from './markdown.js';

type Of<K extends Block['kind']> = Extract<Block, { kind: K }>;

export interface HtmlParts {
  /** The number of the HTML element for a heading of this level, such as 2 for <h2>. */
  heading(level: number): number;
  table(table: Of<'table'>): string;
}

/** Converts an agent's answer to HTML. All of its text is escaped, so the answer can't bring any markup of its own. */
export function htmlOf(blocks: readonly Block[], parts: HtmlParts): string {
  return blocks.map((block) => blockHtml(block, parts)).join('\n');
}

function blockHtml(block: Block, parts: HtmlParts): string {
  const side = sideOf(block);
  switch (block.kind) {
    case 'paragraph':
      return `<p${side}>${spans(block.runs)}</p>`;
    case 'heading': {
      const level = parts.heading(block.level);
      return `<h${level}${side}>${spans(block.runs)}</h${level}>`;
    }
    case 'list':
      return listOf(block.items, parts, side);
    case 'quote':
      return `<blockquote${side}>${htmlOf(block.blocks, parts)}</blockquote>`;
    case 'code':
      return `<pre${side}>${esc(block.text)}</pre>`;
    case 'rule':
      return '<hr>';
    case 'table':
      return parts.table(block);
  }
}

/** An attribute for the block's element if its text runs from right to left, else ''. */
export const sideOf = (block: Block): string => (runsLeft(block) ? ' dir="rtl"' : '');

function listOf(items: readonly ListItem[], parts: HtmlParts, side: string): string {
  const first = items[0]?.number;
  let last = (first ?? 1) - 1;
  const rows = items.map(({ number, blocks: [text, ...more] }) => {
    const value = number === undefined || number === last + 1 ? '' : ` value="${number}"`;
    last = number ?? last;
    const words = text?.kind === 'paragraph' ? spans(text.runs) : text ? blockHtml(text, parts) : '';
    return `<li${value}>${words}${htmlOf(more, parts)}</li>`;
  });
  if (first === undefined) return `<ul${side}>${rows.join('')}</ul>`;
  return `<ol${side}${first === 1 ? '' : ` start="${first}"`}>${rows.join('')}</ol>`;
}

export function spans(runs: readonly Run[]): string {
  return runs
    .map(({ text, bold, italic, code }) => {
      let html = esc(text).replaceAll('\n', '<br>');
      if (code) html = `<code>${html}</code>`;
      if (italic) html = `<em>${html}</em>`;
      return bold ? `<strong>${html}</strong>` : html;
    })
    .join('');
}
