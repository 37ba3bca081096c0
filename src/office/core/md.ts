import { esc } from '../../base/core/esc.js';

type List = 'ul' | 'ol';

/**
 * The plain text an agent wrote, as safe markup. Everything is escaped before a tag is added, so no markup
 * from an answer ever reaches the page.
 */
export function mdHtml(text: unknown): string {
  const out: string[] = [];
  let paragraph: string[] = [];
  let list: { tag: List; items: string[] } | null = null;

  const endParagraph = (): void => {
    if (paragraph.length) out.push(`<p>${paragraph.join('<br>')}</p>`);
    paragraph = [];
  };
  const endList = (): void => {
    if (list) out.push(`<${list.tag}>${list.items.join('')}</${list.tag}>`);
    list = null;
  };
  const endBlock = (): void => {
    endParagraph();
    endList();
  };
  const addItem = (tag: List, item: string): void => {
    endParagraph();
    if (list?.tag !== tag) endList();
    list ??= { tag, items: [] };
    list.items.push(`<li>${spans(item)}</li>`);
  };

  for (const raw of String(text ?? '')
    .replaceAll('\r', '')
    .split('\n')) {
    const line = raw.trim();
    const heading = /^(#{1,6})\s+(\S.*)$/s.exec(line);
    const bullet = /^[-*•]\s+(\S.*)$/s.exec(line);
    const numbered = /^\d{1,3}[.)]\s+(\S.*)$/s.exec(line);
    if (!line) endBlock();
    else if (/^(?:-{3,}|\*{3,}|_{3,})$/.test(line)) {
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
    else if (numbered) addItem('ol', numbered[1]!);
    else {
      endList();
      paragraph.push(spans(line));
    }
  }
  endBlock();
  return out.join('\n');
}

/** The start of an answer for a short preview: its words without the signs that format them. */
export function plainText(text: string): string {
  // Line by line: an agent may write blanks without end, and a search across them would hold up the page.
  return text
    .split('\n')
    .map((line) => line.trim().replace(/^(?:[-*_]{3,}$|#{1,6}\s+)/, ''))
    .filter(Boolean)
    .join('\n')
    .replace(/\*\*([^*\n]+)\*\*|__([^_\n]+)__/g, '$1$2')
    .replace(/(^|[\s(])\*([^\s*][^*\n]*)\*/gm, '$1$2');
}

function spans(line: string): string {
  return esc(line)
    .replace(/\*\*([^*]+)\*\*|__([^_]+)__/g, (_all, stars, lines) => `<strong>${stars ?? lines}</strong>`)
    .replace(/(^|[\s(])\*([^\s*][^*]*)\*/g, '$1<em>$2</em>');
}
