import { plainLetters } from '../../base/core/plain_letters.js';

/** All know words in small letters, and names without accents. */
export interface Lexicon {
  /** Of English. */
  isWord: (word: string) => boolean;
  firstNames: ReadonlySet<string>;
  /** Last names and rare first names. */
  names: ReadonlySet<string>;
  /** Makes, places and others that everybody knows, of one to four words. */
  things: ReadonlySet<string>;
}

/** What each clue tells for or against a word. `npm run names` learns it from sentences. */
export type Weights = Readonly<ArrayLike<number>>;
/** So many clues are told apart. */
export const CLUES = 1 << 18;
/** Weights are kept as whole numbers. */
export const UNIT = 32;

export interface Word {
  small: string;
  from: number;
  to: number;
  /**
   * How it is known and written: "KFW^" is a known thing, a first name and an English word, with a capital. "^^" has no
   * small letters, "#" is a number or a code.
   */
  kind: string;
}

/** What is taken out leaves one of these for each character, so that the words around it stay where they are. */
export const GONE = { name: '\0', address: '\x01' };
export const cut = (text: string, from: number, to: number, gone: string): string =>
  text.slice(0, from) + gone.repeat(to - from) + text.slice(to);

/** Stands around what is typed to be searched: who looks for "rose" means no customer. */
export const SEARCH = '\x02';

/** A sign, or what was taken out. */
export const isSign = (small: string): boolean => !/^[\p{L}\d]/u.test(small);

function kindOf(small: string, { isWord, firstNames, names }: Lexicon): string {
  if (isSign(small)) return small[0]!;
  // "2019", "22a", "5th", "14k"
  if (/^(?:19|20)\d\d$/.test(small)) return '#year';
  if (/^\d/.test(small)) return `#${/^\d+[a-f]?$/.test(small) ? small.length : small.replace(/\d+/g, '')}`;
  // "e24", "f-150", but not "mike92"
  if (/^\p{L}{1,3}-?\d/u.test(small)) return '#code';
  const plain = plainLetters(small);
  const name = firstNames.has(plain) ? 'F' : names.has(plain) ? 'L' : '';
  // "olivers mum", "the henleys"
  const one = name !== 'F' && plain.endsWith('s') ? plain.slice(0, -1) : '';
  const whose = firstNames.has(one) ? 's' : names.has(one) ? 'z' : '';
  return `${name}${small.length === 1 || isWord(small) ? 'W' : ''}${whose}` || 'X';
}

/** Words, signs, and what was already taken out. */
export function wordsOf(text: string, lexicon: Lexicon): Word[] {
  const found = text.matchAll(
    /\[\w+\]|\b\d+(?:[.,]\d+)+\p{L}*|\b\p{Lu}\.(?= ?\p{Lu})|[\p{L}\p{M}\d]+(?:[’'-][\p{L}\p{M}\d]+)*|\0+|\x01+(?:[ ,]*\x01+)*|[^\s\p{L}\p{M}\d]/gu,
  );
  const words = Array.from(found, ({ 0: all, index: from }) => {
    // "i've", "jack'll"
    const word = all.replace(/(?<=.)['’](?:s|m|d|ve|ll|re)$/i, '');
    const small = isSign(word) ? word[0]! : word.toLowerCase();
    const capitals = /^\p{Lu}{2,}$/u.test(word) ? '^^' : /^\p{Lu}/u.test(word) ? '^' : '';
    const kind = kindOf(small, lexicon) + (/['’]s$/i.test(all) ? '’' : '') + capitals;
    return { small, from, to: from + word.length, kind };
  });
  for (const i of words.keys())
    for (let length = 4; length > 0; length--) {
      const some = words.slice(i, i + length);
      if (lexicon.things.has(some.map(({ small }) => small).join(' ')))
        for (const word of some) if (!word.kind.startsWith('K')) word.kind = `K${word.kind}`;
    }
  // In another language any word is unknown.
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
 * What speaks for or against a word being somebody, or part of an address: itself, its neighbors as words and as kinds of
 * words, and whether the one before it is.
 */
export function cluesOf(words: readonly Word[], i: number, isAfterOne: boolean): number[] {
  const at = (by: number) => words[i + by] ?? EDGE;
  const [b3, b2, b1, word, a1, a2] = [at(-3), at(-2), at(-1), at(0), at(1), at(2)];
  const me = word.kind;
  // Not in "jan's rose".
  const isAfterName = isAfterOne && !b1.kind.includes('’');
  const ending = /(?:ed|ing|s|ly|er|en|e|t)$/.exec(a1.small)?.[0] ?? '';
  return [
    '',
    me,
    word.small,
    me + word.small.slice(-2),
    b3.small,
    b2.small,
    b1.small,
    a1.small,
    a2.small,
    `${me} ${b2.small}`,
    `${me} ${b1.small}`,
    `${me} ${a1.small}`,
    `${b2.small} ${b1.small}`,
    `${b1.small} ${a1.small}`,
    `${a1.small} ${a2.small}`,
    `${me} ${b1.kind}`,
    `${me} ${a1.kind}`,
    `${me} ${ending}`,
    `${b1.kind} ${me} ${a1.kind}`,
    `${b1.kind[0]} ${word.small}`,
    `${b2.small} ${b1.kind} ${me}`,
    `${me} ${a1.kind} ${a2.kind}`,
    `${b1.small} ${a1.kind}`,
    `${a1.kind} ${a2.small}`,
    `${isAfterName} ${me}`,
    `${isAfterName} ${a1.small}`,
    `${isAfterName} ${me} ${b1.kind}`,
  ].map((clue, which) => numberOf(`${which} ${clue}`));
}

/** Above nought it likely is one. */
export const sumOf = (weights: Weights, words: readonly Word[], i: number, isAfterOne: boolean): number =>
  cluesOf(words, i, isAfterOne).reduce((all, clue) => all + weights[clue]!, 0) / UNIT;
