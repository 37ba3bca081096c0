import { stem } from '../../base/core/find.js';
import { wordsOf } from '../../parts/core/search.js';
import { LIM } from './limits.js';
import { cleanPhrase, parseCount, parseInsights, type InsightsRow } from './insights.js';

/** A line of the phrase table, as it is being typed. */
export interface TableRow {
  id: number;
  phrase: string;
  searches: string;
  listings: string;
  /** It came in the table, not with the words of the first step. */
  added: boolean;
}

export type Column = 'phrase' | 'searches' | 'listings';

let last = 0;

const shown = (count: number | null): string => count?.toLocaleString('en-US') ?? '';

export function tableRow(row: Partial<InsightsRow>, added: boolean): TableRow {
  const { keyword = '', searches = null, listings = null } = row;
  return { id: ++last, phrase: keyword, searches: shown(searches), listings: shown(listings), added };
}

export const countsOf = (row: TableRow): InsightsRow => ({
  keyword: cleanPhrase(row.phrase),
  searches: parseCount(row.searches),
  listings: parseCount(row.listings),
});

/** Something is typed there that is no number. */
export const isUnreadable = (typed: string): boolean => typed.trim() !== '' && parseCount(typed) === null;

/** How it looks once it is left: "1240" becomes "1,240". */
export const tidied = (typed: string): string => (isUnreadable(typed) ? typed : shown(parseCount(typed)));

/**
 * Whether the table is still about what is sold: one of the words of the first step stands there already, or there are none
 * and the product's name only became longer or shorter.
 */
export function isAbout(rows: readonly TableRow[], words: string, before: string, now: string): boolean {
  const known = new Set(rows.map((row) => cleanPhrase(row.phrase)));
  const phrases = words.split(/[\n,]/).map(cleanPhrase).filter(Boolean);
  if (phrases.length > 0) return phrases.some((phrase) => known.has(phrase));
  const [old, fresh] = [before, now].map((name) => wordsOf(name).map(stem));
  return old!.every((word) => fresh!.includes(word)) || fresh!.every((word) => old!.includes(word));
}

/** Rows that were set aside, in front of those that came since. */
export function withRows(rows: readonly TableRow[], back: readonly TableRow[]): TableRow[] {
  const phrases = new Set(back.map((row) => cleanPhrase(row.phrase)));
  const since = rows.filter((row) => !phrases.has(cleanPhrase(row.phrase)));
  return [...back.map((row) => ({ ...row, id: ++last })), ...since].slice(0, LIM.rows);
}

/** The table after the words of the first step: what was taken out there leaves it, unless it has numbers. */
export function withWords(rows: readonly TableRow[], words: string): TableRow[] {
  const phrases = new Set(
    words
      .split(/[\n,]/)
      .map(cleanPhrase)
      .filter((phrase) => /\p{L}/u.test(phrase)),
  );
  const known = new Set(rows.map((row) => cleanPhrase(row.phrase)));
  const fresh = [...phrases]
    .filter((phrase) => !known.has(phrase))
    .slice(0, LIM.rows - rows.length)
    .map((keyword) => tableRow({ keyword }, false));
  return [...rows, ...fresh].filter(
    (row) => row.added || row.searches.trim() || row.listings.trim() || phrases.has(cleanPhrase(row.phrase)),
  );
}

/** Pasted rows go into the table: known phrases get the new numbers. */
export function withPasted(
  rows: readonly TableRow[],
  pasted: string,
): { rows: TableRow[]; added: number; updated: number } {
  const all = rows.map((row) => ({ ...row }));
  let [added, updated] = [0, 0];
  for (const found of parseInsights(pasted)) {
    const old = all.find((row) => cleanPhrase(row.phrase) === found.keyword);
    if (old) {
      updated++;
      old.searches = shown(found.searches) || old.searches;
      old.listings = shown(found.listings) || old.listings;
    } else if (all.length < LIM.rows) {
      added++;
      all.push(tableRow(found, true));
    }
  }
  return { rows: all, added, updated };
}
