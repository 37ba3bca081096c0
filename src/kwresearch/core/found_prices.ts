import { readAmount } from '../../base/core/amount.js';
import { markdown, plainOf, type Block } from '../../base/core/markdown.js';

/** Finds the prices in web research notes, in all the forms that AI answers and marketplaces use. */

const dollars = (letters: string, code: string, people: string) =>
  String.raw`(?:(?<![a-z])(?:${letters})?\$|\b${code}\b|\b(?:(?:${people})\s)?dollars?\b)`;
const SIGNS: Readonly<Record<string, string>> = {
  USD: dollars('US', 'USD', String.raw`US|U\.S\.|American`),
  CAD: dollars('CA?', 'CAD', 'Canadian'),
  AUD: dollars('AU?', 'AUD', 'Australian'),
  EUR: String.raw`(?:€|\bEUR\b|\beuros?\b)`,
  GBP: String.raw`(?:£|\bGBP\b)`,
};
/** Treats all dollars as the same currency, because "$" may mean any of them. */
const kindOf = (currency: string): string => (/EUR|GBP/.test(currency) ? currency : '$');

const ONE = String.raw`(?:\d{1,3}(?:[ \u00a0\u202f’']\d{3})+|\d+)(?:[.,]\d+)*(?:k\b)?`;
const TO = String.raw`\s?(?:[-–—/]|\b(?:up to|to|and|or|bis|und|hasta|y|a)\b)\s?`;
/** Words before an amount that has no currency of its own, as in "Low: 8". */
const SAYS_PRICE = String.raw`\b(?:low(?:er|est)?|typical(?:ly)?|average|usual(?:ly)?|mid(?:dle|-range)?|median|high(?:er|est)?|prices?|from)(?:\s(?:end|price|range))?\b[^\p{L}\d\n]{1,6}`;
const MEASURE = String.raw`(?![\d.,]*\d|${TO}\d|[^\S\n]?(?:[%x×"″]|(?:[mc]?m|in|inch(?:es)?|f(?:ee)?t|k?g|oz|lbs?|pounds?|ml|stars?|reviews?|ratings?|pcs|pieces|sold|sales|colou?rs|sizes|designs|hours?|days?|weeks?|months?|years?)\b))`;

/**
 * Turns a table into texts, so that its prices can be found like those in sentences. Each text is one cell, with the
 * first cell of its row and the heading of its column.
 */
function tableTexts(block: Block): string[] {
  if (block.kind !== 'table') return [];
  const [head = [], ...rows] = block.rows.map((row) => row.map(plainOf));
  return rows.flatMap((row) =>
    row.map((cell, i) => [i > 0 && !/\d/.test(row[0]!) && row[0], head[i], cell].filter(Boolean).join(' ')),
  );
}

/** Finds all amounts in this currency. */
export function amountsIn(notes: string, currency: string): number[] {
  const sign = SIGNS[currency]!;
  const text = [notes, ...markdown(notes).flatMap(tableTexts)].join('\n');
  const named = Object.keys(SIGNS).filter((one) => new RegExp(SIGNS[one]!, 'iu').test(text));
  // If the notes name no currency, the amounts are US dollars, because Live Research asks for these.
  const others = (named.length > 0 ? named : ['USD']).filter((one) => kindOf(one) !== kindOf(currency));
  const ways = [
    `${sign}[):]{0,2}\\s?~?${ONE}(?:${TO}(?:${sign})?\\s?${ONE})*`,
    `${ONE}(?:${TO}${ONE})*\\s?${sign}`,
    ...(others.length === 0 ? [`${SAYS_PRICE}${ONE}(?:${TO}${ONE})*${MEASURE}`] : []),
  ];
  return [...text.matchAll(new RegExp(`(?<![\\d.,])(?:${ways.join('|')})`, 'giu'))]
    .flatMap(([found]) => found.match(new RegExp(ONE, 'gi')) ?? [])
    .map((amount) => readAmount(amount, 'pcs')! * (/k$/i.test(amount) ? 1000 : 1));
}
