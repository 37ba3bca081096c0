import { plainLetters } from '../../base/core/plain_letters.js';

/** Word lists. All words are in lower case, and names have no accents. */
export interface Lexicon {
  /** Whether a word is English. */
  isWord: (word: string) => boolean;
  firstNames: ReadonlySet<string>;
  /** Last names and rare first names. */
  names: ReadonlySet<string>;
  /** Well-known brands, places and other things, of one to four words. */
  things: ReadonlySet<string>;
}

/**
 * How much each clue speaks for a person or an address (above 0) or against one (below 0). `npm run names` learns the
 * weights from sample sentences.
 */
export type Weights = Readonly<ArrayLike<number>>;
/** The number of weights. Each clue is hashed to one of them. */
export const CLUES = 1 << 18;
/** Weights are stored as whole numbers: 32 means 1. */
export const UNIT = 32;

export interface Word {
  small: string;
  from: number;
  to: number;
  /**
   * What is known about the word, in letters and signs. "KFW^" is a known thing (K), a first name (F) and an English
   * word (W) that begins with a capital (^).
   * - L: a last name or a rare first name
   * - s, z: a first or a last name with an "s" at its end, as in "olivers" and "henleys"
   * - ’: followed by "'s"
   * - X: unknown, or YX if the text is probably in another language
   * - ^^: all capitals
   * - #: a number, a date or a code
   */
  kind: string;
}

/**
 * A removed name or address leaves one of these marks for each character, so that all positions in the text stay
 * valid.
 */
export const GONE = { name: '\0', address: '\x01' };
export const cut = (text: string, from: number, to: number, gone: string): string =>
  text.slice(0, from) + gone.repeat(to - from) + text.slice(to);

/** Put before and after search words. In a search, "rose" is the flower and not a customer. */
export const SEARCH = '\x02';

/** Whether a word is a punctuation mark or a removed part of the text. */
export const isSign = (small: string): boolean => !/^[\p{L}\d]/u.test(small);

const DAY = /(?:[12]?\d|3[01])(?:st|nd|rd|th)?/.source;
const MONTH =
  /(?:[Jj]an|[Ff]eb|[Mm]ar|[Aa]pr|[Mm]ay|[Jj]un|[Jj]ul|[Aa]ug|[Ss]ept?|[Oo]ct|[Nn]ov|[Dd]ec)(?:r?uary|ch|il|e|y|ust|ember|ober)?/
    .source;
/** A date is one word, because "12 February" looks like a house number and a street, and "April 4th" like a person. */
const DATE = new RegExp(`\\b(?:${DAY} ${MONTH}|${MONTH} ${DAY})(?![\\p{L}\\d])`, 'u');
const WORD =
  /\[\w+\]|\b\d+(?:[.,]\d+)+\p{L}*|\b\p{Lu}\.(?= ?\p{Lu})|[\p{L}\p{M}\d]+(?:[’'-][\p{L}\p{M}\d]+)*|\0+|\x01+(?:[ ,]*\x01+)*|[^\s\p{L}\p{M}\d]/u;
const DATE_OR_WORD = new RegExp(`${DATE.source}|${WORD.source}`, 'gu');

function kindOf(small: string, { isWord, firstNames, names }: Lexicon): string {
  if (isSign(small)) return small[0]!;
  if (DATE.test(small)) return '#date';
  // Numbers, such as "2019", "22a", "5th" and "14k".
  if (/^(?:19|20)\d\d$/.test(small)) return '#year';
  if (/^\d/.test(small)) return `#${/^\d+[a-f]?$/.test(small) ? small.length : small.replace(/\d+/g, '')}`;
  // Codes, such as "e24" and "f-150", but not "mike92".
  if (/^\p{L}{1,3}-?\d/u.test(small)) return '#code';
  const plain = plainLetters(small);
  // "Anna-Karin" counts as a first name, because both of its parts do.
  const isFirst = firstNames.has(plain) || plain.split('-').every((part) => firstNames.has(part));
  const name = isFirst ? 'F' : names.has(plain) ? 'L' : '';
  // Names with an "s" at the end, as in "olivers mum" and "the henleys".
  const withoutS = name !== 'F' && plain.endsWith('s') ? plain.slice(0, -1) : '';
  const ending = firstNames.has(withoutS) ? 's' : names.has(withoutS) ? 'z' : '';
  return `${name}${small.length === 1 || isWord(small) ? 'W' : ''}${ending}` || 'X';
}

/** Splits a text into words, dates, punctuation marks and removed parts. */
export function wordsOf(text: string, lexicon: Lexicon): Word[] {
  const words = Array.from(text.matchAll(DATE_OR_WORD), ({ 0: all, index: from }) => {
    // Removes the ending of words such as "i've" and "jack'll".
    const word = all.replace(/(?<=.)['’](?:s|m|d|ve|ll|re)$/i, '');
    const small = isSign(word) ? word[0]! : word.toLowerCase();
    const capitals = /^\p{Lu}{2,}$/u.test(word) ? '^^' : /^\p{Lu}/u.test(word) ? '^' : '';
    // "Iva" is a first name, but "IVA" is the value-added tax in Spain, Italy and Portugal.
    const known = /^(?:IVA|iva)$/.test(word) ? 'X' : kindOf(small, lexicon);
    const kind = known + (/['’]s$/i.test(all) ? '’' : '') + capitals;
    return { small, from, to: from + word.length, kind };
  });
  for (const i of words.keys())
    for (let length = 4; length > 0; length--) {
      const some = words.slice(i, i + length);
      if (lexicon.things.has(some.map(({ small }) => small).join(' ')))
        for (const word of some) if (!word.kind.startsWith('K')) word.kind = `K${word.kind}`;
    }
  // If over a quarter of the words are unknown, the text is probably in another language.
  const unknown = words.filter(({ kind }) => kind.startsWith('X'));
  if (unknown.length * 4 > words.length) for (const word of unknown) word.kind = `Y${word.kind}`;
  return words;
}

function numberOf(clue: string): number {
  let hash = 0x811c9dc5;
  for (let i = 0; i < clue.length; i++) hash = Math.imul(hash ^ clue.charCodeAt(i), 0x01000193);
  return (hash ^ (hash >>> 15)) & (CLUES - 1);
}

const EDGE = { small: '.', kind: '.' };

/**
 * Returns the clues that speak for or against a word being part of a name or an address: the word itself, its
 * neighbors, their kinds, and whether the word before it is part of one (`isAfterOne`).
 */
export function cluesOf(words: readonly Word[], i: number, isAfterOne: boolean): number[] {
  const at = (by: number) => words[i + by] ?? EDGE;
  const [b3, b2, b1, word, a1, a2] = [at(-3), at(-2), at(-1), at(0), at(1), at(2)];
  const kind = word.kind;
  // In "jan's rose", the name ends with "jan's".
  const isAfterName = isAfterOne && !b1.kind.includes('’');
  const ending = /(?:ed|ing|s|ly|er|en|e|t)$/.exec(a1.small)?.[0] ?? '';
  return [
    '',
    kind,
    word.small,
    kind + word.small.slice(-2),
    b3.small,
    b2.small,
    b1.small,
    a1.small,
    a2.small,
    `${kind} ${b2.small}`,
    `${kind} ${b1.small}`,
    `${kind} ${a1.small}`,
    `${b2.small} ${b1.small}`,
    `${b1.small} ${a1.small}`,
    `${a1.small} ${a2.small}`,
    `${kind} ${b1.kind}`,
    `${kind} ${a1.kind}`,
    `${kind} ${ending}`,
    `${b1.kind} ${kind} ${a1.kind}`,
    `${b1.kind[0]} ${word.small}`,
    `${b2.small} ${b1.kind} ${kind}`,
    `${kind} ${a1.kind} ${a2.kind}`,
    `${b1.small} ${a1.kind}`,
    `${a1.kind} ${a2.small}`,
    `${isAfterName} ${kind}`,
    `${isAfterName} ${a1.small}`,
    `${isAfterName} ${kind} ${b1.kind}`,
  ].map((clue, which) => numberOf(`${which} ${clue}`));
}

/** Returns a word's score. Above 0, the word is probably part of a name or an address. */
export const sumOf = (weights: Weights, words: readonly Word[], i: number, isAfterOne: boolean): number =>
  cluesOf(words, i, isAfterOne).reduce((all, clue) => all + weights[clue]!, 0) / UNIT;
