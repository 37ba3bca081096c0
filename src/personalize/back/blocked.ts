import { plainLetters } from '../../base/core/plain_letters.js';

/** Signs that stand for a letter: "5p4m" is read as "spam". */
const LEET: Readonly<Record<string, string>> = {
  '0': 'o',
  '1': 'i',
  '3': 'e',
  '4': 'a',
  '5': 's',
  '7': 't',
  '@': 'a',
  $: 's',
  '!': 'i',
};
const MOST = 500;

const folded = (text: string) => plainLetters(text).toLowerCase();
const unleet = (text: string) => text.replace(/[013457@$!]/g, (sign) => LEET[sign]);

/** Cleans the seller's list of blocked words. It may be one text or an array. */
export function cleanBlocked(given: unknown): string[] {
  const all = Array.isArray(given) ? given : String(given ?? '').split(/[\r\n,;]/);
  const words = all
    .filter((word) => typeof word === 'string')
    .map((word) => folded(word.slice(0, 200)).replace(/[^a-z0-9]/g, ''))
    .filter((word) => word.length >= 2 && word.length <= 40);
  return [...new Set(words)].slice(0, MOST);
}

/** Every word that a reader could see in the text, also if it's spelled "5p4m" or "S P A M". */
export function wordsOf(text: string): Set<string> {
  const plain = folded(text);
  // "!" stands for an i in "sh!p", but not in "Ship!", so both readings count.
  return new Set([plain, plain.replaceAll('!', ' ')].flatMap(wordsIn));
}

function wordsIn(text: string): string[] {
  const words = unleet(text).match(/[a-z]+/g) ?? [];
  const letters = words.map((word) => (word.length === 1 ? word : ' ')).join('');
  const spelled = letters.split(' ').filter((run) => run.length > 1);
  return [...words, ...spelled, ...(words.length > 1 ? [words.join('')] : [])];
}

export function blockedHit(texts: readonly string[], blocked: readonly string[]): string | undefined {
  for (const text of blocked.length > 0 ? texts : []) {
    const words = wordsOf(text);
    // `wordsOf` reads digits as letters, so blocked numbers are compared with the original text.
    const numbers = new Set(text.match(/\d+/g));
    const hit = blocked.find((word) => (/^\d+$/.test(word) ? numbers.has(word) : words.has(unleet(word))));
    if (hit) return hit;
  }
  return undefined;
}
