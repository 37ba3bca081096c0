import { plainLetters } from './plain_letters.js';

/** A text as it is compared with what somebody types: without case and accents. */
export const folded = (text: string): string => plainLetters(text).toLowerCase();

/**
 * Tells the texts that hold every word that was typed, each of them anywhere and be it half a word. They come `folded`,
 * so that long ones are only made so once.
 */
export function finder(typed: string): (text: string) => boolean {
  // Orders are shown as "#…000123", and a month as "Sep.".
  const words = folded(typed.slice(0, 200))
    .split(/[\s,]+/)
    .map((word) => word.replace(/^\p{P}+|\p{P}+$/gu, ''));
  return (text) => words.every((word) => text.includes(word));
}
