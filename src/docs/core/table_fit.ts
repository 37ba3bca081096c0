import { plainOf, type Block, type Run } from '../../base/core/markdown.js';

/** How a table's columns share the page, and its letters' size in points. */
export interface TableFit {
  /** Each column's part of the whole width. */
  shares: number[];
  size: number;
}

type Rows = readonly Run[][][];

const USUAL = 11;
const SMALLEST = 5;
/** Below this a page is turned rather than read with a magnifying glass. */
const READABLE = 8;
/** An average letter, and what stands around a cell's words, in the letters' own size. */
const LETTER = 0.62;
export const PADDING = 0.5;
const AROUND = 2 * PADDING + 0.2;
/** A longer word, mostly a link, may be broken. */
const LONGEST = 16;

/** No word is broken, least of all an amount: the letters shrink until it fits into its column. */
export function fitTable(rows: Rows, width: number): TableFit {
  const columns = (rows[0] ?? []).map((_, i) => {
    const cells = rows.map((row) => plainOf(row[i] ?? []));
    const word = Math.max(...cells.flatMap((cell) => cell.split(/[ \n]/)).map((one) => one.length));
    const whole = Math.max(...cells.map((cell) => cell.length));
    return {
      word: Math.min(word, LONGEST),
      need: 3 + Math.max(Math.min(word, LONGEST), Math.min(whole, 80) / 5),
    };
  });
  const all = columns.reduce((sum, { need }) => sum + need, 0);
  const sizes = columns.map(({ word, need }) => (width * need) / all / (word * LETTER + AROUND));
  const size = Math.max(SMALLEST, Math.floor(2 * Math.min(USUAL, ...sizes)) / 2);
  return { shares: columns.map(({ need }) => need / all), size };
}

/** Whether a table needs the page's long side. */
export const needsLandscape = (all: readonly Block[], width: number): boolean =>
  all.some((block) => block.kind === 'table' && fitTable(block.rows, width).size < READABLE);
