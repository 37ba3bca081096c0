import { LIM } from './limits.js';
import { asText, clean, cut, withoutHidden } from './plain_text.js';

/** Search numbers as sellers type them or copy them from the marketplace's own statistics page. */
export interface InsightsRow {
  keyword: string;
  /** Buyers' searches in the last 30 days. */
  searches: number | null;
  /** Competing listings. */
  listings: number | null;
}

export type Level = 'strong' | 'good' | 'fair' | 'crowded' | 'few' | 'unknown';

export interface RankedPhrase extends InsightsRow {
  /** Searches per 100 listings. */
  per100: number | null;
  level: Level;
  label: string;
  rank: number;
}

/** With fewer searches a phrase is rated "few", whatever its ratio. */
export const FEW = 50;

const LEVELS: readonly [least: number, level: Level, label: string][] = [
  [20, 'strong', 'Strong'],
  [5, 'good', 'Good'],
  [1, 'fair', 'Fair'],
  [0, 'crowded', 'Crowded'],
];

const MOST = 1e9;

export function parseCount(value: unknown): number | null {
  if (typeof value === 'number')
    return Number.isFinite(value) && value >= 0 ? Math.min(MOST, Math.round(value)) : null;
  const text = asText(value)
    .trim()
    .toLowerCase()
    .replace(/^[<>~≈≤≥]=?\s*/, '')
    .replace(/(?:searches|listings|results)$/, '')
    .trimEnd();
  if (!text || text.length > 20) return null;
  const [, digits, suffix] = /^([\d.,\s]*\d)\s*([km]?)$/.exec(text) ?? [];
  if (!digits) return null;
  let amount: number;
  if (/^\d{1,3}(?:[,\s]\d{3})+$/.test(digits)) amount = Number(digits.replace(/\D/g, ''));
  else if (!suffix && /^\d{1,3}(?:\.\d{3})+$/.test(digits)) amount = Number(digits.replaceAll('.', ''));
  else if (/^\d+(?:\.\d+)?$/.test(digits)) amount = Number(digits);
  // German pages write 3400 as "3,4k".
  else if (suffix && /^\d+,\d{1,2}$/.test(digits)) amount = Number(digits.replace(',', '.'));
  else return null;
  return Math.min(MOST, Math.round(amount * (suffix === 'k' ? 1e3 : suffix === 'm' ? 1e6 : 1)));
}

export function cleanPhrase(value: unknown): string {
  const text = clean(value, 120)
    .replaceAll('"', ' ')
    .replace(/^(?:[\s\-*•]+|\d{1,2}[.)]\s+)+/, '')
    .replace(/\s+/g, ' ')
    .trim()
    .toLowerCase();
  return cut(text, LIM.phrase).trim();
}

const NUMBER_LINE = /^[<>~≈≤≥]?=?\s*\d[\d,.\s]*[kKmM]?$/;
const HEADER_LINE = /^(?:search(?:es)?|keyword|phrase|search term)s?\b/i;

/**
 * Reads rows of a phrase and up to two numbers. Depending on how the table was copied, the values are separated by
 * tabs or spaces, or each one has its own line.
 */
export function parseInsights(value: unknown): InsightsRow[] {
  const rows = new Map<string, InsightsRow>();
  let last: InsightsRow | undefined;
  const lines = asText(value)
    .slice(0, LIM.paste)
    .split('\n')
    .map((line) => withoutHidden(line).trim())
    .filter(Boolean);

  for (const line of lines) {
    if (!/\d/.test(line) && HEADER_LINE.test(line)) continue;
    if (NUMBER_LINE.test(line)) {
      const count = parseCount(line);
      if (last && count !== null) {
        if (last.searches === null) last.searches = count;
        else last.listings ??= count;
      }
      continue;
    }
    const [phrase, ...numbers] = pieces(line);
    const keyword = cleanPhrase(phrase);
    last = undefined;
    if (!/\p{L}/u.test(keyword)) continue;
    const [searches, listings] = [parseCount(numbers[0]), parseCount(numbers[1])];
    last = rows.get(keyword);
    if (last) {
      last.searches = searches ?? last.searches;
      last.listings = listings ?? last.listings;
    } else if (rows.size < LIM.rows) rows.set(keyword, (last = { keyword, searches, listings }));
  }
  return [...rows.values()];
}

function pieces(line: string): string[] {
  const parts = line
    .split(/[\t;|]/)
    .map((part) => part.trim())
    // Empty cells are kept. Otherwise a number of listings would be read as searches.
    .filter((part, i) => part || i > 0);
  if (parts.filter(Boolean).length >= 2) return parts;
  const words = line.split(/\s+/);
  const numbers: string[] = [];
  while (words.length > 1 && numbers.length < 2) {
    const word = words.at(-1)!.replace(/,+$/, '');
    if (parseCount(word) === null) break;
    numbers.unshift(word);
    words.pop();
  }
  // A row of a CSV file.
  const cells = /^([^,]+),(\d+),(\d+)$/.exec(line);
  if (cells && numbers.length === 0) return cells.slice(1);
  return [words.join(' ').replace(/[,\s]+$/, ''), ...numbers];
}

/** Sorts the phrases by their searches per competing listing, highest first. */
export function rank(rows: unknown): RankedPhrase[] {
  const seen = new Set<string>();
  const ranked: Omit<RankedPhrase, 'rank'>[] = [];
  for (const row of Array.isArray(rows) ? (rows.slice(0, LIM.rows) as (Partial<InsightsRow> | null)[]) : []) {
    const keyword = cleanPhrase(row?.keyword);
    if (!keyword || seen.has(keyword)) continue;
    seen.add(keyword);
    const searches = parseCount(row?.searches);
    const listings = parseCount(row?.listings);
    if (searches === null || listings === null) {
      ranked.push({ keyword, searches, listings, per100: null, level: 'unknown', label: 'No numbers yet' });
      continue;
    }
    const per100 = Math.round((searches / Math.max(listings, 1)) * 1000) / 10;
    const [, level, label] = LEVELS.find(([least]) => per100 >= least)!;
    const rated = searches < FEW ? { level: 'few' as const, label: 'Few searches' } : { level, label };
    ranked.push({ keyword, searches, listings, per100, ...rated });
  }
  const group = (level: Level) => (level === 'unknown' ? 2 : level === 'few' ? 1 : 0);
  ranked.sort((a, b) => {
    if (group(a.level) !== group(b.level) || a.level === 'unknown') return group(a.level) - group(b.level);
    return b.per100! - a.per100! || b.searches! - a.searches! || a.keyword.localeCompare(b.keyword);
  });
  return ranked.map((row, i) => ({ ...row, rank: i + 1 }));
}

export function per100Text(value: number | null | undefined): string {
  if (value == null) return '-';
  return String(value >= 10 ? Math.round(value) : Math.round(value * 10) / 10);
}
