import { PlainError } from '../../../base/core/plain_error.js';
import type { Pace } from '../pace.js';

export const LIM = {
  bytes: 20 * 1024 * 1024,
  rows: 50_000,
  cols: 300,
  cell: 20_000,
};
export const TOO_BIG = 'That file is too big (20 MB at most). Download a shorter date range.';

const AT_ONCE = 100_000;

export interface Table {
  header: string[];
  rows: string[][];
  warnings: string[];
  /** Whether the last line ends with a line break. It doesn't if a download was interrupted. */
  isEnded: boolean;
}

/** Parses a CSV file. Damage such as a missing quote causes a warning, not an error. */
export async function parseCSV(source: string, pace: Pace): Promise<Table> {
  if (source.length > LIM.bytes) throw new PlainError(TOO_BIG);
  const text = source.replace(/^\ufeff/, '');
  const delimiter = sniff(text);
  const rows: string[][] = [];
  const found = { open: false, cols: false, cells: false };
  let row: string[] = [];
  let at = 0;
  let stop = AT_ONCE;

  while (at < text.length && rows.length <= LIM.rows) {
    const value = readCell();
    if (row.length < LIM.cols) row.push(value);
    else found.cols = true;
    if (text[at] === delimiter) {
      at++;
      if (at < text.length) continue;
      row.push('');
    }
    if (text[at] === '\r' && text[at + 1] === '\n') at++;
    at++;
    if (row.length > 1 || row[0] !== '') rows.push(row);
    row = [];
    if (at < stop) continue;
    await pace(at / text.length);
    stop = at + AT_ONCE;
  }

  const warnings = [
    found.open && 'The file ends in the middle of a quoted value, so the last row may be cut off.',
    rows.length > LIM.rows && `Only the first ${LIM.rows - 1} rows were read.`,
    found.cols && `Rows with more than ${LIM.cols} columns were cut.`,
    found.cells && 'Some very long values were cut.',
  ].filter((warning) => warning !== false);
  const [header = [], ...data] = rows.slice(0, LIM.rows);
  const isEnded = !found.open && /[\r\n]$/.test(text);
  return { header: header.map((name) => name.trim()), rows: data, warnings, isEnded };

  function readCell(): string {
    let quoted = '';
    const start = at;
    while (text[at] !== delimiter && (text[at] === ' ' || text[at] === '\t' || text[at] === '\u00a0')) at++;
    if (text[at] === '"') quoted = readQuoted();
    else at = start;
    const rest = at;
    while (at < text.length && text[at] !== delimiter && text[at] !== '\n' && text[at] !== '\r') at++;
    const value = quoted + text.slice(rest, at);
    if (value.length <= LIM.cell) return value;
    found.cells = true;
    return value.slice(0, LIM.cell);
  }

  function readQuoted(): string {
    const pieces: string[] = [];
    for (at++; ; at += 2) {
      const end = text.indexOf('"', at);
      if (end < 0) {
        found.open = true;
        pieces.push(text.slice(at));
        at = text.length;
        break;
      }
      pieces.push(text.slice(at, end));
      at = end;
      if (text[end + 1] !== '"') {
        at++;
        break;
      }
      pieces.push('"');
    }
    return pieces.join('');
  }
}

/** Guesses the separator from the first line with several cells. Separators in quotes don't count. */
function sniff(text: string): string {
  const marks = [',', ';', '\t'];
  let best = { mark: ',', count: 0 };
  let counts = marks.map(() => 0);
  let quoted = false;
  for (const char of text.slice(0, 65_536) + '\n') {
    if (char === '"') quoted = !quoted;
    if (quoted) continue;
    if (marks.includes(char)) counts[marks.indexOf(char)]!++;
    if (char !== '\n' && char !== '\r') continue;
    for (const [i, count] of counts.entries()) if (count > best.count) best = { mark: marks[i]!, count };
    // A line with only one or two separators may be a title above the columns, so the search goes on.
    if (best.count > 2) break;
    counts = marks.map(() => 0);
  }
  return best.mark;
}
