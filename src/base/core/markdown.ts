import MarkdownIt, { type StateInline, type Token } from 'markdown-it';

/** A piece of text with one format. Each line feed in it is a line break. */
export interface Run {
  text: string;
  bold?: true;
  italic?: true;
  code?: true;
}

export type Align = 'left' | 'center' | 'right';

export interface ListItem {
  /** The number as it was written. Bullet points have none. */
  number?: number;
  blocks: Block[];
}

export type Block = {
  /** The block has an empty line above it. */
  apart: boolean;
} & (
  | { kind: 'paragraph'; runs: Run[] }
  | { kind: 'heading'; level: number; runs: Run[] }
  | { kind: 'list'; items: ListItem[] }
  | { kind: 'quote'; blocks: Block[] }
  /** A fence: code, or a message ready to be copied. */
  | { kind: 'code'; text: string }
  | { kind: 'rule' }
  /** The first row is the heading. Every row has one cell per entry of `align`. */
  | { kind: 'table'; align: Align[]; rows: Run[][][] }
);

const parser = new MarkdownIt({ breaks: true });
// Agents write plain text. What looks like HTML, an indented line, or "Total" above a row of dashes isn't meant as
// markup.
parser.disable(['code', 'html_block', 'entity', 'html_inline', 'lheading', 'reference', 'strikethrough']);
parser.normalizeLink = parser.normalizeLinkText = (url) => url;
parser.inline.ruler.at('emphasis', stars);
// Agents often continue below a list or table without an empty line. This rule ends the list or table there.
parser.block.ruler.before(
  'paragraph',
  'end',
  (state, line, _end, silent) => {
    if (!silent) return false;
    if (state.parentType === 'table')
      return !state.src.slice(state.bMarks[line], state.eMarks[line]).includes('|');
    return (
      state.parentType === 'paragraph' && state.sCount[line]! >= 0 && state.sCount[line]! < state.blkIndent
    );
  },
  { alt: ['paragraph', 'blockquote'] },
);

/** Parses an agent's answer. */
export function markdown(text: string): Block[] {
  const lines = tidy(text.replace(/[\r\0]/g, '').split('\n'));
  const tokens = parser.parse(lines.join('\n'), {});
  let at = 0;

  const inline = () => runsOf(tokens[at++]!.children ?? []);
  const until = (end: string): Block[] => {
    const found: Block[] = [];
    while (at < tokens.length && tokens[at]!.type !== end) {
      const token = tokens[at++]!;
      const line = token.map?.[0] ?? 0;
      found.push({ ...blockOf(token), apart: line > 0 && !lines[line - 1]!.trim() });
    }
    at++;
    return found;
  };
  const blockOf = (token: Token): DistributiveOmit<Block, 'apart'> => {
    switch (token.type) {
      case 'heading_open':
      case 'paragraph_open': {
        const runs = inline();
        at++;
        return token.type === 'paragraph_open'
          ? { kind: 'paragraph', runs }
          : { kind: 'heading', level: Number(token.tag.slice(1)), runs };
      }
      case 'bullet_list_open':
      case 'ordered_list_open': {
        const items: ListItem[] = [];
        let written = NaN;
        while (tokens[at]!.type === 'list_item_open') {
          const { info } = tokens[at++]!;
          const blocks = until('list_item_close');
          if (!info) items.push({ blocks });
          else {
            // Some agents number a list "1. 1. 1.", which becomes 1, 2, 3.
            const number = Number(info) === written ? items.at(-1)!.number! + 1 : Number(info);
            written = Number(info);
            items.push({ number, blocks });
          }
        }
        at++;
        return { kind: 'list', items };
      }
      case 'blockquote_open':
        return { kind: 'quote', blocks: until('blockquote_close') };
      case 'table_open':
        return table();
      case 'fence':
        return { kind: 'code', text: token.content.replace(/\n$/, '') };
      default:
        return { kind: 'rule' };
    }
  };
  const table = (): DistributiveOmit<Block, 'apart'> => {
    const align: Align[] = [];
    const rows: Run[][][] = [];
    let extra: Token[] = [];
    for (; tokens[at]!.type !== 'table_close'; at++) {
      const { type, attrs, children, map } = tokens[at]!;
      if (type === 'tr_open') {
        extra = rows.length > 0 ? extraCells(lines[map![0]]!, align.length) : [];
        rows.push([]);
      }
      if (type === 'th_open')
        align.push((/\w+$/.exec(String(attrs?.[0]?.[1] ?? ''))?.[0] ?? 'left') as Align);
      if (type === 'inline') {
        const row = rows.at(-1)!;
        const isLast = row.length === align.length - 1;
        row.push(
          runsOf([...(children ?? []), ...(isLast ? extra : [])]).map((run) => ({
            ...run,
            text: run.text.replaceAll(/ *<br ?\/?> */gi, '\n'),
          })),
        );
      }
    }
    at++;
    return { kind: 'table', align, rows };
  };
  return until('');
}

type DistributiveOmit<T, K extends PropertyKey> = T extends unknown ? Omit<T, K> : never;

/**
 * Returns the cells of a row beyond the table's columns, as with a title "Mug | Gift" in it. The parser would drop
 * them, and maybe a price with them.
 */
function extraCells(line: string, columns: number): Token[] {
  const cells = line
    .trim()
    .replace(/^[\s>]*\|?/, '')
    .split(/(?<!\\)\|/);
  const extra = cells.slice(columns).filter((cell) => cell.trim());
  return extra.flatMap((cell) => parser.parseInline(` | ${cell.trim()}`, {})[0]!.children!);
}

const TO_TICK = /^(\s*(?:(?:-|\*|\d{1,9}[.)]) +)?)\[ ?\](?= )/;

/** A plus, as in "+ Tax: $60". As a bullet, it would become the "-" of copied text, which takes the amount off. */
const PLUS = /^(\s*)\+(?= )/;

/**
 * Prepares lines for the parser: "•" becomes a bullet, "[ ]" a box to tick, and a line indented below a numbered step
 * becomes part of that step.
 */
function tidy(lines: string[]): string[] {
  let fence = '';
  let step: { from: number; to: number } | null = null;
  // Some agents also write "+" as a bullet, but then not every line has an amount.
  const isSum = lines.every((line) => !PLUS.test(line) || /\p{Sc}/u.test(line));
  return lines.map((line) => {
    const mark = /^\s*(`{3,}|~{3,})/.exec(line)?.[1] ?? '';
    if (fence) {
      if (mark.startsWith(fence)) fence = '';
      return line;
    }
    fence = mark;
    const indent = line.search(/\S/);
    if (indent < 0) return line;
    const dashed = line[indent] === '•' ? `${line.slice(0, indent)}-${line.slice(indent + 1)}` : line;
    const bulleted = dashed.replace(TO_TICK, '$1☐').replace(PLUS, isSum ? '$1\\+' : '$&');
    const numbered = /^ *\d{1,9}[.)] +(?=\S)/.exec(line)?.[0].length;
    if (step && indent > step.from && indent < step.to) return ' '.repeat(step.to - indent) + bulleted;
    if (numbered) step = { from: indent, to: Math.min(numbered, indent + 5) };
    else if (!step || indent <= step.from) step = null;
    return bulleted;
  });
}

/**
 * Decides which stars and underscores are formatting. A star may also belong to a size (60*40*20), a power (2**3) or a
 * file pattern (*.stl), and underscores to a name in code or a line to write on.
 */
function stars(state: StateInline, silent: boolean): boolean {
  const { src, pos } = state;
  const sign = src[pos]!;
  if (silent || (sign !== '*' && sign !== '_')) return false;
  let end = pos + 1;
  while (src[end] === sign) end++;
  const length = end - pos;
  const [before, after] = [src.charAt(pos - 1), src.charAt(end)];
  const [space, word] = [/^\s?$/, /[\p{L}\p{N}]/u];
  let open = !space.test(after);
  let close = !space.test(before);
  if (sign === '_') {
    open &&= length === 2 && !/[\w`]/.test(before);
    close &&= length === 2 && !/[\w`(]/.test(after);
  } else if (length === 1) {
    open &&= !word.test(before) && before !== ')';
    close &&= !word.test(after) && !(after === '.' && word.test(src[end + 1] ?? ''));
  } else {
    open &&= !/[\w)]/.test(before);
    // "**Total: **$5"
    close ||= before === ' ' && !space.test(after) && !word.test(after);
  }
  for (; state.pos < end; state.pos++) {
    state.push('text', '', 0).content = sign;
    if (open || close)
      state.delimiters.push({
        marker: sign.charCodeAt(0),
        length,
        token: state.tokens.length - 1,
        end: -1,
        open,
        close,
      });
  }
  return true;
}

function runsOf(tokens: readonly Token[]): Run[] {
  const runs: Run[] = [];
  let [bold, italic] = [0, 0];
  const links: { href: string; from: number }[] = [];
  const add = (text: string, code?: true): void => {
    if (!text) return;
    const last = runs.at(-1);
    const look = {
      ...(bold > 0 && { bold: true as const }),
      ...(italic > 0 && { italic: true as const }),
      ...(code && { code }),
    };
    if (last && last.bold === look.bold && last.italic === look.italic && last.code === code)
      last.text += text;
    else runs.push({ text, ...look });
  };
  for (const token of tokens) {
    if (token.type === 'strong_open') bold++;
    else if (token.type === 'strong_close') bold--;
    else if (token.type === 'em_open') italic++;
    else if (token.type === 'em_close') italic--;
    else if (token.type === 'link_open')
      links.push({ href: String(token.attrGet('href') ?? ''), from: plainOf(runs).length });
    else if (token.type === 'link_close') {
      const { href, from } = links.pop()!;
      const words = plainOf(runs).slice(from);
      if (!href.endsWith(words)) add(` (${href})`);
    } else if (token.type === 'image')
      add([token.content, `(${token.attrGet('src')})`].filter(Boolean).join(' '));
    else if (token.type.endsWith('break')) add('\n');
    else add(token.content, token.type === 'code_inline' || undefined);
  }
  return runs;
}

export const plainOf = (runs: readonly Run[]): string => runs.map((run) => run.text).join('');
