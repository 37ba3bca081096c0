import { readAmount } from '../../base/core/amount.js';
import { markdown, plainOf, type Block } from '../../base/core/markdown.js';

/** The prices that web notes name, in whichever way an answer or a marketplace writes them. */

const dollars = (letters: string, code: string, people: string) =>
  String.raw`(?:(?<![a-z])(?:${letters})?\$|\b${code}\b|\b(?:(?:${people})\s)?dollars?\b)`;
const SIGNS: Readonly<Record<string, string>> = {
  USD: dollars('US', 'USD', String.raw`US|U\.S\.|American`),
  CAD: dollars('CA?', 'CAD', 'Canadian'),
  AUD: dollars('AU?', 'AUD', 'Australian'),
  EUR: String.raw`(?:€|\bEUR\b|\beuros?\b)`,
  GBP: String.raw`(?:£|\bGBP\b)`,
};
/** "$" may mean any of the dollars. */
const kindOf = (currency: string): string => (/EUR|GBP/.test(currency) ? currency : '$');

const ONE = String.raw`(?:\d{1,3}(?:[ \u00a0\u202f’']\d{3})+|\d+)(?:[.,]\d+)*(?:k\b)?`;
const TO = String.raw`\s?(?:[-–—/]|\b(?:up to|to|and|or|bis|und|hasta|y|a)\b)\s?`;
/** What stands before an amount whose currency is told only once for all: "Low: 8". */
const SAYS_PRICE = String.raw`\b(?:low(?:er|est)?|typical(?:ly)?|average|usual(?:ly)?|mid(?:dle|-range)?|median|high(?:er|est)?|prices?|from)(?:\s(?:end|price|range))?\b[^\p{L}\d\n]{1,6}`;
const MEASURE = String.raw`(?![\d.,]*\d|${TO}\d|[^\S\n]?(?:[%x×"″]|(?:[mc]?m|in|inch(?:es)?|f(?:ee)?t|k?g|oz|lbs?|pounds?|ml|stars?|reviews?|ratings?|pcs|pieces|sold|sales|colou?rs|sizes|designs|hours?|days?|weeks?|months?|years?)\b))`;

/** Tables as sentences: each cell with the beginning of its row and what stands above it. */
function inWords(block: Block): string[] {
  if (block.kind !== 'table') return [];
  const [head = [], ...rows] = block.rows.map((row) => row.map(plainOf));
  return rows.flatMap((row) =>
    row.map((cell, i) => [i > 0 && !/\d/.test(row[0]!) && row[0], head[i], cell].filter(Boolean).join(' ')),
  );
}

/** All amounts that a text names in a currency. */
export function amountsIn(notes: string, currency: string): number[] {
  const sign = SIGNS[currency]!;
  const text = [notes, ...markdown(notes).flatMap(inWords)].join('\n');
  const named = Object.keys(SIGNS).filter((one) => new RegExp(SIGNS[one]!, 'iu').test(text));
  // Look-ups ask for US dollars.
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
