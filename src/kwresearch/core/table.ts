import { stem } from '../../base/core/find.js';
import { wordsOf } from '../../parts/core/search.js';
import { LIM } from './limits.js';
import { cleanPhrase, parseCount, parseInsights, type InsightsRow } from './insights.js';

/** A row of the phrase table, with its fields as the owner types them. */
export interface TableRow {
  id: number;
  phrase: string;
  searches: string;
  listings: string;
  /** Whether the row was added in the table itself, not with the phrases of the first step. */
  added: boolean;
}

export type Column = 'phrase' | 'searches' | 'listings';

let lastId = 0;

const shown = (count: number | null): string => count?.toLocaleString('en-US') ?? '';

export function tableRow(row: Partial<InsightsRow>, added: boolean): TableRow {
  const { keyword = '', searches = null, listings = null } = row;
  return { id: ++lastId, phrase: keyword, searches: shown(searches), listings: shown(listings), added };
}

export const countsOf = (row: TableRow): InsightsRow => ({
  keyword: cleanPhrase(row.phrase),
  searches: parseCount(row.searches),
  listings: parseCount(row.listings),
});

/** Whether the field contains something that isn't a number. */
export const isUnreadable = (typed: string): boolean => typed.trim() !== '' && parseCount(typed) === null;

/** Formats a number field when it loses the focus: "1240" becomes "1,240". */
export const formatted = (typed: string): string => (isUnreadable(typed) ? typed : shown(parseCount(typed)));

/**
 * Whether the table still fits after the product's name was changed from `before` to `now`. It does if it contains
 * one of the phrases from the first step. If there are no phrases, it does if one name has all the words of the
 * other.
 */
export function isAbout(rows: readonly TableRow[], words: string, before: string, now: string): boolean {
  const known = new Set(rows.map((row) => cleanPhrase(row.phrase)));
  const phrases = words.split(/[\n,]/).map(cleanPhrase).filter(Boolean);
  if (phrases.length > 0) return phrases.some((phrase) => known.has(phrase));
  const [old, fresh] = [before, now].map((name) => wordsOf(name).map(stem));
  return old!.every((word) => fresh!.includes(word)) || fresh!.every((word) => old!.includes(word));
}

/** Puts rows that were set aside back in front of the current ones. */
export function withRows(rows: readonly TableRow[], back: readonly TableRow[]): TableRow[] {
  const phrases = new Set(back.map((row) => cleanPhrase(row.phrase)));
  const since = rows.filter((row) => !phrases.has(cleanPhrase(row.phrase)));
  return [...back.map((row) => ({ ...row, id: ++lastId })), ...since].slice(0, LIM.rows);
}

/**
 * Updates the table with the phrases from the first step. Phrases that were deleted there are removed here too,
 * unless they have numbers.
 */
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

/** Adds pasted rows to the table. Phrases that are already there get the new numbers. */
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
