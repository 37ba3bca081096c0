import { readFileSync } from 'node:fs';
import englishWords from 'word-list';
import type { Learned } from '../core/people.js';
import { CLUES, type Lexicon } from '../core/words.js';

/**
 * Returns a function that finds words in a sorted list. It searches the text itself, because creating a Set of all
 * words would block Pelmora for a moment and use much memory.
 */
function inLines(list: string): (word: string) => boolean {
  const lines = `${list.trim()}\n`;
  return (word) => {
    let from = 0;
    let to = lines.length;
    while (from < to) {
      const start = lines.lastIndexOf('\n', ((from + to) >> 1) - 1) + 1;
      const end = lines.indexOf('\n', start);
      const line = lines.slice(start, end);
      if (line === word) return true;
      if (line < word) from = end + 1;
      else to = start;
    }
    return false;
  };
}

const read = (name: string) => readFileSync(new URL(name, import.meta.url), 'utf8');

export function readLexicon(): Lexicon {
  const [firstNames, names] = read('./names.txt')
    .split(/^#.*\n/m)
    .filter(Boolean)
    .map((list) => new Set(list.trim().split(/\s+/)));
  return {
    isWord: inLines(readFileSync(englishWords, 'latin1')),
    firstNames: firstNames!,
    names: names!,
    things: new Set(read('./things.txt').trim().replaceAll("'s", '').split('\n')),
  };
}

export const WEIGHTS = new URL('./people.bin', import.meta.url);
export function readWeights(): Learned {
  const weights = new Int8Array(readFileSync(WEIGHTS));
  return { people: weights.subarray(0, CLUES), addresses: weights.subarray(CLUES) };
}
