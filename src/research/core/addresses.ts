import { cut, GONE, isSign, sumOf, wordsOf, type Lexicon, type Weights, type Word } from './words.js';

/**
 * Postal codes and P.O. boxes: "LS1 6DT", "K1P 5K6", "Akron, OH 44301", "10115 Berlin", "3511 AH Utrecht", "P.O. Box
 * 12", "Postfach 12 04".
 */
const POST =
  /\b[Pp]\.? ?[Oo]\.? ?(?:[Bb]ox|BOX) #?\d+\b|\b(?:[Pp]ostfach|[Aa]partado|[Cc]asella postale|[Bb]oîte postale) \d+(?: \d+)*\b|\b[A-Z]{1,2}\d[A-Z\d]? \d[A-Z]{2}\b|\b[A-Z]\d[A-Z] ?\d[A-Z]\d\b|\b(?!19|20)\d{4} [A-Z]{2}(?= \p{Lu}\p{Ll})|(?<=\b[A-Z]{2},? )\d{5}(?:-\d{4})?\b|\b\d{5}(?= \p{Lu}\p{Ll})/gu;

/** Words that follow the name of a street, such as "lane" in "Juniper Lane". */
export const SORTS =
  'street st st. avenue ave road rd lane ln drive dr court ct way blvd close place pl terrace circle trail pkwy parkway ' +
  'crescent gardens mews square loop ridge hollow bend cove grove hill run creek crossing point view heights rise walk row trl cir ' +
  'gate quay wharf parade';
const SORT = new RegExp(
  `\\b(?:${SORTS.replaceAll(' ', '|')}|boulevard|house|valley|rue|quai|calle|via)\\b|(?:str|stra(?:ß|ss)e|weg|gasse|platz|allee|straat|laan)(?!\\p{L})`,
  'iu',
);
/** Words and units that are never part of a street's name. */
const LITTLE =
  '(?:an?|and|at|but|by|for|from|if|in|is|it|of|on|or|per|so|that|the|to|was|what|which|who|will|with|x|' +
  'sq|ft|feet|foot|inch|mm|cm|mi|miles?|tons?|minutes?|hours?|days?|weeks?|years?|yrs?|pcs|pieces?|grade|degrees?|rpm|psi|mph|awg|volts?|watts?|amps?)';
const LITTLES = new RegExp(`\\b${LITTLE}\\b`, 'gi');

/** Measures, which can look like addresses: "von 2 kg", "40 m2 terrace". */
const MEASURE = /^(?:\p{L}+ )?\d+(?:[.,]\d+)? ?(?:kg|lbs?|oz|m[2²]|qm|sqm|sq|(?:g|ml?)$)(?![\p{L}\d])/iu;
const STREETS =
  'street|st|avenue|ave|road|rd|lane|ln|drive|dr|court|ct|boulevard|blvd|way|terrace|ter|parkway|pkwy';
const STREET = new RegExp(`\\b(?:${STREETS})\\b`, 'i');

/** Whether a text that looks like an address can be one: "84 and", "pack n play" and "a 1964 gibson" can't. */
function mayBeAddress(text: string, before: string, { isWord }: Lexicon): boolean {
  // "In Maple Grove" means a town, and "on Maple Grove" a street.
  const isTown = /\bin $/i.test(before) && !/\d/.test(text) && !STREET.test(text);
  if (MEASURE.test(text) || isTown) return false;
  if (SORT.test(text)) return true;
  // A street's name alone, as in "on ridgeview", but not "on doors".
  if (/\b(?:at|from|on) $/i.test(before) && /^\p{L}{4,}$/u.test(text)) return !isWord(text.toLowerCase());
  const isModel = /(?:\ban?|['’]s) $/i.test(before) && /^(?:\D|(?:19|20)\d\d\b)/.test(text);
  return /\d/.test(text) && !isModel && /\p{L}{3}| \p{L}{2}|\d.* .*\d/u.test(text.replace(LITTLES, ''));
}

/** Texts that are always addresses. `weights` may miss them in an unusual sentence. */
const SURELY = new RegExp(
  `\\b\\d+[a-z]? (?:(?!${LITTLE}\\b)[\\p{L}\\d'’.]+ ){1,3}?` +
    `(?:${STREETS})\\b|` +
    // Streets whose number comes last: "Berliner Allee 102", "rua das Flores 120".
    '\\b\\p{L}{3,}er (?:allee|platz|stra(?:ß|ss)e|str\\.?|weg) \\d+[a-z]?\\b|' +
    '\\b(?:avenida|calle|rua) (?:\\p{L}+ ){1,3}\\d+\\b',
  'giu',
);

interface Combination {
  chance: number;
  parts: readonly Word[];
}
const likelier = (a: Combination, b: Combination) => (b.chance > a.chance ? b : a);

/**
 * Returns the words that are probably parts of addresses. Looks for the likeliest combination in the whole text,
 * because a word depends on its neighbors: "514 walnut" is an address, "514 chairs" isn't.
 */
function partsIn(words: readonly Word[], weights: Weights): readonly Word[] {
  // The likeliest combinations so far: one whose last word is outside of an address, and one whose last word is
  // inside.
  let outside: Combination = { chance: 0, parts: [] };
  let inside: Combination = { chance: -Infinity, parts: [] };
  for (const [i, word] of words.entries()) {
    // No address begins with a punctuation mark or a word like "on".
    const scoreAfterOutside =
      isSign(word.small) || !word.small.replace(LITTLES, '') ? -9 : sumOf(weights, words, i, false);
    const scoreAfterInside = sumOf(weights, words, i, true);
    const extended = (before: Combination, score: number, part: readonly Word[]): Combination => ({
      chance: before.chance - Math.log1p(Math.exp(part.length ? -score : score)),
      parts: [...before.parts, ...part],
    });
    [outside, inside] = [
      likelier(extended(outside, scoreAfterOutside, []), extended(inside, scoreAfterInside, [])),
      likelier(extended(outside, scoreAfterOutside, [word]), extended(inside, scoreAfterInside, [word])),
    ];
  }
  return likelier(outside, inside).parts;
}

/** Replaces each character of an address with GONE.address. */
export function withoutAddresses(text: string, lexicon: Lexicon, weights: Weights): string {
  const words = wordsOf(text, lexicon);
  let marked = text.replace(SURELY, (found) => GONE.address.repeat(found.length));
  for (const { from, to } of partsIn(words, weights)) marked = cut(marked, from, to, GONE.address);
  return (
    marked
      // Also removes "3/" before "56 Wattle Avenue", and "W6789" before "County Road B".
      .replace(/(?:\b\d+[a-z]?\/|\b[nesw]\d{3,} )?\x01+(?: \x01+)*/gi, (gone, from: number) => {
        const was = text.slice(from, from + gone.length);
        return mayBeAddress(was, text.slice(0, from), lexicon) ? GONE.address.repeat(gone.length) : was;
      })
      .replace(POST, (found) => GONE.address.repeat(found.length))
  );
}
