import { cut, GONE, sumOf, wordsOf, type Lexicon, type Weights, type Word } from './words.js';

/** "LS1 6DT", "K1P 5K6", "Akron, OH 44301", "10115 Berlin", "3511 AH Utrecht" */
const POSTCODE =
  /\b[A-Z]{1,2}\d[A-Z\d]? \d[A-Z]{2}\b|\b[A-Z]\d[A-Z] ?\d[A-Z]\d\b|\b(?!19|20)\d{4} [A-Z]{2}(?= \p{Lu}\p{Ll})|(?<=\b[A-Z]{2},? )\d{5}(?:-\d{4})?\b|\b\d{5}(?= \p{Lu}\p{Ll})/gu;

/** What `weights` may miss in a sentence of a new kind. */
const SURELY =
  /\b\d+[a-z]? (?:(?!(?:sq|ft|feet|foot|inch|mm|cm|mi|miles?|tons?|x|minutes?|hours?|days?|an?|the|of|in|on|for|and|to|per|by)\b)[\p{L}\d'’.]+ ){1,3}?(?:street|st|avenue|ave|road|rd|lane|ln|drive|dr|court|ct|boulevard|blvd|way|terrace|ter|parkway|pkwy)\b/giu;

/** Above nought for a number, as an address that goes out is worse than a number that stays behind. */
const ENOUGH = 2.4;

interface Row {
  chance: number;
  parts: readonly Word[];
}
const likelier = (a: Row, b: Row) => (b.chance > a.chance ? b : a);

/** The words that are likeliest parts of addresses, all of them taken together: "514 walnut" is one, "514 chairs" is none. */
function partsIn(words: readonly Word[], weights: Weights): readonly Word[] {
  // The likeliest so far, when the last word is no part, and when it is one.
  let none: Row = { chance: 0, parts: [] };
  let one: Row = { chance: -Infinity, parts: [] };
  for (const [i, word] of words.entries()) {
    const enough = /^\d/.test(word.small) ? ENOUGH : 0;
    const afterNone = sumOf(weights, words, i, false) + enough;
    const afterOne = sumOf(weights, words, i, true) + enough;
    const and = (row: Row, sum: number, part: readonly Word[]): Row => ({
      chance: row.chance - Math.log1p(Math.exp(part.length ? -sum : sum)),
      parts: [...row.parts, ...part],
    });
    [none, one] = [
      likelier(and(none, afterNone, []), and(one, afterOne, [])),
      likelier(and(none, afterNone, [word]), and(one, afterOne, [word])),
    ];
  }
  return likelier(none, one).parts;
}

/** The text without where somebody lives. */
export function withoutAddresses(
  text: string,
  lexicon: Lexicon,
  weights: Weights,
  ofProducts: boolean,
): string {
  const words = wordsOf(text, lexicon);
  // "Flexi Dragon 12 Inch" has capitals like a street.
  if (ofProducts) for (const word of words) word.kind = word.kind.replace('^', '');
  let left = text.replace(SURELY, (found) => GONE.address.repeat(found.length));
  for (const { from, to } of partsIn(words, weights)) left = cut(left, from, to, GONE.address);
  return left
    .replace(/\x01+(?: \x01+)*/g, (gone, from: number) => {
      // A number alone is none: "she is 82".
      const was = text.slice(from, from + gone.length);
      return /\p{L}{3}| \p{L}{2}|\d.* .*\d/u.test(was) ? gone : was;
    })
    .replace(POSTCODE, (found) => GONE.address.repeat(found.length));
}
