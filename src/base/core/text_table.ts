export type Align = 'left' | 'center' | 'right';

/** A table as agents write it: "| Item | Price |" over "|---|--:|" and its rows. */
export interface TextTable {
  align: Align[];
  /** The first one is the heading. Each has as many cells as `align`; a line feed in a cell is a line break. */
  rows: string[][];
  /** How many lines it takes. */
  lines: number;
}

/** The table that begins in line `at`, if one does. */
export function tableAt(lines: readonly string[], at: number): TextTable | null {
  const align = lines[at]!.includes('|') ? columns(lines[at + 1]) : null;
  if (!align) return null;
  let end = at + 2;
  while (lines[end]?.includes('|')) end++;
  const rows = [lines[at]!, ...lines.slice(at + 2, end)].map((line) => {
    const cells = cellsOf(line);
    return align.map((_, column) => cells[column] ?? '');
  });
  return { align, rows, lines: end - at };
}

/** The line under a table's heading, "|---|---:|", says how each column stands. */
function columns(line = ''): Align[] | null {
  if (!line.includes('|') || !line.includes('-')) return null;
  const cells = cellsOf(line);
  if (!cells.every((cell) => /^:?-+:?$/.test(cell))) return null;
  return cells.map((cell) => (!cell.endsWith(':') ? 'left' : cell.startsWith(':') ? 'center' : 'right'));
}

function cellsOf(line: string): string[] {
  return line
    .trim()
    .replace(/^\||\|$/g, '')
    .split('|')
    .map((cell) => cell.replaceAll(/<br ?\/?>/gi, '\n').trim());
}
