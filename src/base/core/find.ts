import { plainLetters, plainSigns } from './plain_letters.js';
import { UNSEEN } from './unseen.js';

/** Prepares a text for searching: removes case, accents, typographic quotes and invisible characters. */
export const folded = (text: string): string =>
  plainLetters(plainSigns(text).replace(UNSEEN, '')).toLowerCase();

/** Gives singular and plural the same form: "shelves" and "shelf", "knives" and "knife", "cookies" and "cookie". */
export function stem(word: string): string {
  if (word.length < 4) return word;
  const singular = word
    .replace(/(kni|wi|li)ves$/, '$1fe')
    .replace(/(shel|el|lea|wol|scar|hal|loa|thie|dwar|hoo)ves$/, '$1f')
    .replace(/(x|ch|sh|ss|zz)es$/, '$1')
    .replace(/([^aeiou])ies$/, '$1y')
    .replace(/([^su])s$/, '$1');
  return singular.length > 4 ? singular.replace(/ie$/, 'y') : singular;
}

/**
 * Returns a function that finds texts containing every typed word, even as part of a longer word. "tags" also finds
 * "tag". The texts must already be `folded`, so that long ones are converted only once.
 */
export function finder(typed: string): (text: string) => boolean {
  // Punctuation around a word is ignored, because orders are shown as "#…000123" and months as "Sep.".
  const words = folded(typed.slice(0, 200))
    .split(/[\s,]+/)
    .map((word) => word.replace(/^\p{P}+|\p{P}+$/gu, ''))
    .map((word) => [word, stem(word)]);
  return (text) => words.every((forms) => forms.some((word) => text.includes(word)));
}
