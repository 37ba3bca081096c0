import { plainOf, type Block, type Run } from '../../base/core/markdown.js';

/** The widths of a table's columns, and its font size in points. */
export interface TableFit {
  /** Each column's part of the whole width. */
  shares: number[];
  size: number;
}

type Rows = readonly Run[][][];

const USUAL = 11;
const SMALLEST = 5;
/** A table that needs a smaller font than this is printed in landscape. */
const READABLE = 8;
/** The width of an average letter, and the space around a cell's text, in em. */
const LETTER = 0.62;
export const PADDING = 0.5;
const AROUND = 2 * PADDING + 0.2;
/** In characters. Longer words are mostly links and may be broken. */
const LONGEST = 16;

/** Shrinks the font until each word fits into its column. Above all, amounts must not be broken. */
export function fitTable(rows: Rows, width: number): TableFit {
  const columns = (rows[0] ?? []).map((_, i) => {
    const cells = rows.map((row) => plainOf(row[i] ?? []));
    const word = Math.max(...cells.flatMap((cell) => cell.split(/[ \n]/)).map((text) => text.length));
    const whole = Math.max(...cells.map((cell) => cell.length));
    return {
      word: Math.min(word, LONGEST),
      need: 3 + Math.max(Math.min(word, LONGEST), Math.min(whole, 80) / 5),
    };
  });
  const total = columns.reduce((sum, { need }) => sum + need, 0);
  const sizes = columns.map(({ word, need }) => (width * need) / total / (word * LETTER + AROUND));
  const size = Math.max(SMALLEST, Math.floor(2 * Math.min(USUAL, ...sizes)) / 2);
  return { shares: columns.map(({ need }) => need / total), size };
}

/** Whether a table is too wide for a portrait page. */
export const needsLandscape = (all: readonly Block[], width: number): boolean =>
  all.some((block) => block.kind === 'table' && fitTable(block.rows, width).size < READABLE);
