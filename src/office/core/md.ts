import { esc } from '../../base/core/esc.js';
import { ONE_STAR, STARS, UNDERSCORES } from '../../base/core/text_marks.js';
import { tableAt, type TextTable } from '../../base/core/text_table.js';

type List = 'ul' | 'ol';

/**
 * The plain text an agent wrote, as safe markup. Everything is escaped before a tag is added, so no markup
 * from an answer ever reaches the page.
 */
export function mdHtml(text: unknown): string {
  const out: string[] = [];
  let paragraph: string[] = [];
  let list: { tag: List; start: number; items: string[] } | null = null;
  /** The number at which the last numbered list ended: steps with bullets or blank lines between them go on counting. */
  let last = 0;

  const endParagraph = (): void => {
    if (paragraph.length) out.push(`<p>${paragraph.join('<br>')}</p>`);
    paragraph = [];
  };
  const endList = (): void => {
    if (list) {
      const { tag, start, items } = list;
      out.push(`<${tag}${start > 1 ? ` start="${start}"` : ''}>${items.join('')}</${tag}>`);
      if (tag === 'ol') last = start + items.length - 1;
    }
    list = null;
  };
  const endBlock = (): void => {
    endParagraph();
    endList();
  };
  const addItem = (tag: List, item: string, number = 1): void => {
    endParagraph();
    if (list?.tag !== tag) endList();
    list ??= { tag, start: number === last + 1 ? number : 1, items: [] };
    list.items.push(`<li>${spans(item)}</li>`);
  };

  const lines = String(text ?? '')
    .replaceAll('\r', '')
    .split('\n');
  for (let i = 0; i < lines.length; i++) {
    const line = lines[i]!.trim();
    const table = tableAt(lines, i);
    const heading = /^(#{1,6})\s+(\S.*)$/s.exec(line);
    const bullet = /^[-*•]\s+(\S.*)$/s.exec(line);
    const numbered = /^(\d{1,3})[.)]\s+(\S.*)$/s.exec(line);
    if (!line) endBlock();
    else if (table) {
      endBlock();
      out.push(tableHtml(table));
      i += table.lines - 1;
    } else if (/^(?:-{3,}|\*{3,}|_{3,})$/.test(line)) {
      endBlock();
      out.push('<hr>');
    } else if (heading) {
      endBlock();
      const level = Math.min(heading[1]!.length + 1, 4);
      const title = heading[2]!
        .trimEnd()
        .replace(/(?<!#)#+$/, '')
        .trimEnd();
      out.push(`<h${level}>${spans(title)}</h${level}>`);
    } else if (bullet) addItem('ul', bullet[1]!);
    else if (numbered) addItem('ol', numbered[2]!, Number(numbered[1]));
    else {
      endList();
      paragraph.push(spans(line));
    }
  }
  endBlock();
  return out.join('\n');
}

function tableHtml({ align, rows }: TextTable): string {
  const [head = '', ...body] = rows.map((cells, row) => {
    const tag = row ? 'td' : 'th';
    const all = cells.map(
      (cell, i) => `<${tag} class="${align[i]}">${cell.split('\n').map(spans).join('<br>')}</${tag}>`,
    );
    return `<tr>${all.join('')}</tr>`;
  });
  // A box of its own: a wide one scrolls sideways.
  return `<div class="md-table"><table><thead>${head}</thead><tbody>${body.join('')}</tbody></table></div>`;
}

/**
 * The words without the signs that format them, as a message takes them. A table goes into the cells of a sheet.
 * Underscores stay: they may be a name's, as in `__init__`.
 */
export function unmarked(text: string, between = '\t'): string {
  const lines = text.replaceAll('\r', '').split('\n');
  const out: string[] = [];
  for (let i = 0; i < lines.length; i++) {
    const table = tableAt(lines, i);
    if (table) {
      out.push(...table.rows.map((cells) => cells.join(between).replaceAll('\n', ' ')));
      i += table.lines - 1;
    } else out.push(lines[i]!.replace(/^ {0,3}#{1,6}\s+/, ''));
  }
  return out.map((line) => line.replace(STARS, '$1').replace(ONE_STAR, '$1')).join('\n');
}

/** The start of an answer for a short preview. */
export function plainText(text: string): string {
  // Line by line: an agent may write blanks without end, and a search across them would hold up the page.
  const lines = text.split('\n').map((line) => line.trim().replace(/^[-*_]{3,}$/, ''));
  return unmarked(lines.filter(Boolean).join('\n'), ' · ');
}

function spans(line: string): string {
  return esc(line)
    .replace(STARS, '<strong>$1</strong>')
    .replace(UNDERSCORES, '<strong>$1</strong>')
    .replace(ONE_STAR, '<em>$1</em>');
}
