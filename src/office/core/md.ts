import { markdown, plainOf, type Block, type Run } from '../../base/core/markdown.js';
import { htmlOf, sideOf, spans } from '../../base/core/markdown_html.js';

/** Turns Markdown from an agent into safe HTML. */
export function mdHtml(text: unknown): string {
  return htmlOf(markdown(String(text ?? '')), {
    heading: (level) => Math.min(level + 1, 4),
    table(table) {
      const { align, rows } = table;
      const [head = '', ...body] = rows.map((cells, row) => {
        const tag = row ? 'td' : 'th';
        return `<tr>${cells.map((cell, i) => `<${tag} class="${align[i]}">${spans(cell)}</${tag}>`).join('')}</tr>`;
      });
      // The box around a table lets a wide one scroll sideways.
      return `<div class="md-table"><table${sideOf(table)}><thead>${head}</thead><tbody>${body.join('')}</tbody></table></div>`;
    },
  });
}

/**
 * Removes Markdown's formatting signs. `between` separates the cells of a table; with tabs, they can be pasted
 * into a spreadsheet.
 */
export function unmarked(text: string, between = '\t'): string {
  return linesOf(markdown(text), between);
}

/** Plain text for a short preview. */
export function plainText(text: string): string {
  return unmarked(text, ' · ').replace(/\n{2,}/g, '\n');
}

function linesOf(blocks: readonly Block[], between: string): string {
  return blocks
    .map((block, i) => (i === 0 ? '' : block.apart ? '\n\n' : '\n') + wordsOf(block, between))
    .join('')
    .trim();
}

function wordsOf(block: Block, between: string): string {
  switch (block.kind) {
    case 'list':
      return block.items
        .map(({ number, blocks }, i) => {
          const sign = number === undefined ? '- ' : `${number}. `;
          const words = linesOf(blocks, between).replaceAll('\n', `\n${' '.repeat(sign.length)}`);
          return (i > 0 && blocks[0]?.apart ? '\n' : '') + sign + words;
        })
        .join('\n');
    case 'quote':
      return linesOf(block.blocks, between);
    case 'code':
      return block.text;
    case 'rule':
      return '';
    case 'table':
      return block.rows
        .map((cells) => cells.map((cell: Run[]) => plainOf(cell).replaceAll('\n', ' ')).join(between))
        .join('\n');
    default:
      return plainOf(block.runs);
  }
}
