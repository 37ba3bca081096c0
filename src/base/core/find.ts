import { plainLetters, plainSigns } from './plain_letters.js';
import { UNSEEN } from './unseen.js';

/** A text as it is compared with what somebody types: without case, accents, typographic signs and what nobody sees. */
export const folded = (text: string): string =>
  plainLetters(plainSigns(text).replace(UNSEEN, '')).toLowerCase();

/** Shelves and shelf, knives and knife, cookies and cookie become the same word. */
export function stem(word: string): string {
  if (word.length < 4) return word;
  const one = word
    .replace(/(kni|wi|li)ves$/, '$1fe')
    .replace(/(shel|el|lea|wol|scar|hal|loa|thie|dwar|hoo)ves$/, '$1f')
    .replace(/(x|ch|sh|ss|zz)es$/, '$1')
    .replace(/([^aeiou])ies$/, '$1y')
    .replace(/([^su])s$/, '$1');
  return one.length > 4 ? one.replace(/ie$/, 'y') : one;
}

/**
 * Tells the texts that hold every word that was typed, each of them anywhere, be it half a word: "tags" finds a tag,
 * too. They come `folded`, so that long ones are only made so once.
 */
export function finder(typed: string): (text: string) => boolean {
  // Orders are shown as "#…000123", and a month as "Sep.".
  const words = folded(typed.slice(0, 200))
    .split(/[\s,]+/)
    .map((word) => word.replace(/^\p{P}+|\p{P}+$/gu, ''))
    .map((word) => [word, stem(word)]);
  return (text) => words.every((ways) => ways.some((word) => text.includes(word)));
}
