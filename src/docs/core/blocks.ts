import { ONE_STAR, STARS, UNDERSCORES } from '../../base/core/text_marks.js';
import { tableAt, type Align } from '../../base/core/text_table.js';

/** Text with at most one mark. A line feed inside it is a line break. */
export interface Run {
  text: string;
  mark?: 'bold' | 'italic';
}

export type Block =
  | { kind: 'paragraph'; runs: Run[] }
  | { kind: 'heading'; level: 1 | 2 | 3; runs: Run[] }
  | { kind: 'bullet'; indent: 0 | 1; runs: Run[] }
  | { kind: 'number'; number: string; runs: Run[] }
  | { kind: 'rule' }
  /** The first row is the heading. Every row has as many cells as `align`. */
  | { kind: 'table'; align: Align[]; rows: Run[][][] };

/**
 * Reads the small Markdown that agents write, for documents. The page's own reader differs on purpose: a short
 * line that ends in a colon is a heading only on paper.
 */
export function blocks(markdown: string): Block[] {
  const lines = markdown.replaceAll('\r', '').split('\n');
  const found: Block[] = [];
  let open: string[] = [];
  const endParagraph = (): void => {
    if (open.length > 0) found.push({ kind: 'paragraph', runs: runsOf(open.join('\n')) });
    open = [];
  };

  for (let i = 0; i < lines.length; i++) {
    const line = lines[i]!.trim();
    const table = tableAt(lines, i);
    const block = table ? null : blockOf(line, lines[i]!, open.length > 0);
    if (table) {
      endParagraph();
      found.push({
        kind: 'table',
        align: table.align,
        rows: table.rows.map((cells) => cells.map((cell) => runsOf(unbroken(cell)))),
      });
      i += table.lines - 1;
    } else if (block) {
      endParagraph();
      found.push(block);
    } else if (line) open.push(line);
    else endParagraph();
  }
  endParagraph();
  return found;
}

function blockOf(line: string, untrimmed: string, inParagraph: boolean): Block | null {
  if (/^(-{3,}|\*{3,}|_{3,})$/.test(line)) return { kind: 'rule' };
  const heading = /^(#{1,6})\s+(\S.*)$/s.exec(line);
  if (heading) {
    const level = Math.min(heading[1]!.length, 3) as 1 | 2 | 3;
    return { kind: 'heading', level, runs: runsOf(withoutClosing(heading[2]!)) };
  }
  const bullet = /^[-*•]\s+(\S.*)$/s.exec(line);
  if (bullet) return { kind: 'bullet', indent: /^\s{2}/.test(untrimmed) ? 1 : 0, runs: runsOf(bullet[1]!) };
  const numbered = /^(\d{1,3})[.)]\s+(\S.*)$/s.exec(line);
  if (numbered) return { kind: 'number', number: numbered[1]!, runs: runsOf(numbered[2]!) };
  if (!inParagraph && /^[^.!?]{2,60}:$/.test(line)) return { kind: 'heading', level: 3, runs: runsOf(line) };
  return null;
}

/** "## Prices ##" is the heading "Prices". */
function withoutClosing(heading: string): string {
  let end = heading.length;
  while (end > 0 && /[#\s]/.test(heading[end - 1]!)) end--;
  return heading.slice(0, end);
}

/** "1 234,50 €" stays on one line. */
function unbroken(cell: string): string {
  return /^[^\p{L}\d]{0,6}\d[\d\s.,'’]*\D{0,6}$/u.test(cell) ? cell.replaceAll(' ', '\u00a0') : cell;
}

const MARKS = new RegExp([STARS, UNDERSCORES, ONE_STAR].map(({ source }) => source).join('|'), 'gu');

export function runsOf(text: string): Run[] {
  const runs: Run[] = [];
  let from = 0;
  for (const match of text.matchAll(MARKS)) {
    if (match.index > from) runs.push({ text: text.slice(from, match.index) });
    const bold = match[1] ?? match[2];
    runs.push(bold === undefined ? { text: match[3]!, mark: 'italic' } : { text: bold, mark: 'bold' });
    from = match.index + match[0].length;
  }
  if (from < text.length || runs.length === 0) runs.push({ text: text.slice(from) });
  return runs;
}

export function plainOf(runs: readonly Run[]): string {
  return runs.map((run) => run.text).join('');
}
