import { cut, GONE, isSign, sumOf, wordsOf, type Lexicon, type Weights, type Word } from './words.js';

/** "LS1 6DT", "K1P 5K6", "Akron, OH 44301", "10115 Berlin", "3511 AH Utrecht", "P.O. Box 12", "Postfach 12 04" */
const POST =
  /\b[Pp]\.? ?[Oo]\.? ?(?:[Bb]ox|BOX) #?\d+\b|\b(?:[Pp]ostfach|[Aa]partado|[Cc]asella postale|[Bb]oîte postale) \d+(?: \d+)*\b|\b[A-Z]{1,2}\d[A-Z\d]? \d[A-Z]{2}\b|\b[A-Z]\d[A-Z] ?\d[A-Z]\d\b|\b(?!19|20)\d{4} [A-Z]{2}(?= \p{Lu}\p{Ll})|(?<=\b[A-Z]{2},? )\d{5}(?:-\d{4})?\b|\b\d{5}(?= \p{Lu}\p{Ll})/gu;

/** What a street is called besides its name. */
export const SORTS =
  'street st st. avenue ave road rd lane ln drive dr court ct way blvd close place pl terrace circle trail pkwy parkway ' +
  'crescent gardens mews square loop ridge hollow bend cove grove hill run creek crossing point view heights rise walk row trl cir ' +
  'gate quay wharf parade';
const SORT = new RegExp(
  `\\b(?:${SORTS.replaceAll(' ', '|')}|boulevard|house|valley|rue|quai|calle|via)\\b|(?:str|stra(?:ß|ss)e|weg|gasse|platz|allee|straat|laan)(?!\\p{L})`,
  'iu',
);
/** Words and units that name no street. */
const LITTLE =
  '(?:an?|and|at|but|by|for|from|if|in|is|it|of|on|or|per|so|that|the|to|was|what|which|who|will|with|x|' +
  'sq|ft|feet|foot|inch|mm|cm|mi|miles?|tons?|minutes?|hours?|days?|weeks?|years?|yrs?|pcs|pieces?|grade|degrees?|rpm|psi|mph|awg|volts?|watts?|amps?)';
const LITTLES = new RegExp(`\\b${LITTLE}\\b`, 'gi');

/** "von 2 kg", "40 m2 terrace" */
const MEASURE = /^(?:\p{L}+ )?\d+(?:[.,]\d+)? ?(?:kg|lbs?|oz|m[2²]|qm|sqm|sq|(?:g|ml?)$)(?![\p{L}\d])/iu;
const STREETS =
  'street|st|avenue|ave|road|rd|lane|ln|drive|dr|court|ct|boulevard|blvd|way|terrace|ter|parkway|pkwy';
const STREET = new RegExp(`\\b(?:${STREETS})\\b`, 'i');

/** Whether it may be one, though it looks so: "84 and", "pack n play" and "a 1964 gibson" are none. */
function mayBeHome(text: string, before: string, { isWord }: Lexicon): boolean {
  // People live "in Maple Grove", a town, but "on Maple Grove".
  const isTown = /\bin $/i.test(before) && !/\d/.test(text) && !STREET.test(text);
  if (MEASURE.test(text) || isTown) return false;
  if (SORT.test(text)) return true;
  // "on ridgeview", but not "on doors"
  if (/\b(?:at|from|on) $/i.test(before) && /^\p{L}{4,}$/u.test(text)) return !isWord(text.toLowerCase());
  const isModel = /(?:\ban?|['’]s) $/i.test(before) && /^(?:\D|(?:19|20)\d\d\b)/.test(text);
  return /\d/.test(text) && !isModel && /\p{L}{3}| \p{L}{2}|\d.* .*\d/u.test(text.replace(LITTLES, ''));
}

/** What `weights` may miss in a sentence of a new kind. */
const SURELY = new RegExp(
  `\\b\\d+[a-z]? (?:(?!${LITTLE}\\b)[\\p{L}\\d'’.]+ ){1,3}?` +
    `(?:${STREETS})\\b|` +
    // "Berliner Allee 102", "rua das Flores 120"
    '\\b\\p{L}{3,}er (?:allee|platz|stra(?:ß|ss)e|str\\.?|weg) \\d+[a-z]?\\b|' +
    '\\b(?:avenida|calle|rua) (?:\\p{L}+ ){1,3}\\d+\\b',
  'giu',
);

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
    // None begins with a sign, nor with "on".
    const afterNone =
      isSign(word.small) || !word.small.replace(LITTLES, '') ? -9 : sumOf(weights, words, i, false);
    const afterOne = sumOf(weights, words, i, true);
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
export function withoutAddresses(text: string, lexicon: Lexicon, weights: Weights): string {
  const words = wordsOf(text, lexicon);
  let left = text.replace(SURELY, (found) => GONE.address.repeat(found.length));
  for (const { from, to } of partsIn(words, weights)) left = cut(left, from, to, GONE.address);
  return (
    left
      // With the "3/" of "3/56 Wattle Avenue", and the whole of "W6789 County Road B".
      .replace(/(?:\b\d+[a-z]?\/|\b[nesw]\d{3,} )?\x01+(?: \x01+)*/gi, (gone, from: number) => {
        const was = text.slice(from, from + gone.length);
        return mayBeHome(was, text.slice(0, from), lexicon) ? GONE.address.repeat(gone.length) : was;
      })
      .replace(POST, (found) => GONE.address.repeat(found.length))
  );
}
