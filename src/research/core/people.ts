import { withoutAddresses } from './addresses.js';
import { cut, GONE, isSign, sumOf, wordsOf, type Lexicon, type Weights, type Word } from './words.js';

const OTHER_ALPHABET = /(?!\p{Script=Latin}|\p{Script=Common})\p{L}/u;
/** What buyers call themselves on marketplaces ("dragon.queen_88"), and those who were known and taken out before. */
const HANDLE = /\[name\]|(?<![\p{L}\d])@[\p{L}\d][\p{L}\d_.]*|\p{L}[\p{L}\d.]*_[\p{L}\d_.]+/gu;

export interface Learned {
  people: Weights;
  addresses: Weights;
}

/**
 * Below nought, as a name that goes out is worse than a word that stays behind, most of all one that people are called.
 * Beside one half of a name, the other needs least.
 */
const ENOUGH = { firstName: -3, name: -1.6, unknown: -1, word: 0, product: -0.3, half: -6 };

function enoughFor({ small, kind }: Word, isAfterName: boolean, isAfterHome: boolean): number {
  if (/^F’?\^/.test(kind)) return ENOUGH.firstName;
  // Not "Austin" nor "LASIK", and in "12 Oak St, Norwich" it is a town, but "Emily London" is somebody.
  const isThing =
    small.length === 1 || /^K(?![Fs])|^Y?X\^\^/.test(kind) || (isAfterHome && !kind.startsWith('F'));
  if (isThing && !isAfterName) return ENOUGH.word;
  if (small.length === 1 || /^(?:[FLsz]|K[Ls]|X’?\^)/.test(kind)) return ENOUGH.name;
  // In other languages too many words are unknown.
  return /^(?:W(?![sz])|Y)/.test(kind) ? ENOUGH.word : ENOUGH.unknown;
}

/** Tells of each word whether it is somebody, or where they live. */
function arePeople(words: readonly Word[], weights: Weights, ofProducts: boolean): boolean[] {
  let isAfterName = false;
  const sums: number[] = [];
  const are = words.map(({ small, kind }, i) => {
    if (isSign(small) || kind.startsWith('#')) return (isAfterName = small === GONE.name);
    const sum = sumOf(weights, words, i, isAfterName);
    sums[i] = sum;
    const isAfterHome = words[i - 1]?.small === ',' && words[i - 2]?.small === GONE.address;
    const enough = ofProducts ? ENOUGH.product : enoughFor(words[i]!, isAfterName, isAfterHome);
    isAfterName = OTHER_ALPHABET.test(small) || sum > enough;
    return isAfterName;
  });
  // "jan mary davis" is told by one of the names, or by two that are likely together. "jan's rose" is no name.
  const isName = (i: number) => /^K?[FL]/.test(words[i]?.kind ?? '') && sums[i]! > ENOUGH.half;
  const isOwner = (i: number) => words[i]?.kind.includes('’');
  const areTwo = (i: number) =>
    !ofProducts && isName(i) && isName(i + 1) && !isOwner(i) && sums[i]! + sums[i + 1]! > ENOUGH.half;
  const leadsTo = (i: number, by: number): boolean =>
    are[i] || areTwo(i) || (isName(i) && !isOwner(Math.min(i, i + by)) && leadsTo(i + by, by));
  return are.map((_, i) => leadsTo(i, -1) || leadsTo(i, 1));
}

/** The text with "[name]" for everybody in it, and "[address]" for where they live. */
export function withoutPeople(given: string, lexicon: Lexicon, learned: Learned, ofProducts = false): string {
  // Typed with Caps Lock on.
  const small = /\p{Ll}/u.test(given) ? given : given.toLowerCase();
  let left = withoutAddresses(
    small.replace(/[\0\x01]/g, ' '),
    lexicon,
    learned.addresses,
    ofProducts,
  ).replace(HANDLE, (found) => GONE.name.repeat(found.length));
  const words = wordsOf(left, lexicon);
  for (const [i, isPerson] of arePeople(words, learned.people, ofProducts).entries())
    if (isPerson) left = cut(left, words[i]!.from, words[i]!.to, GONE.name);
  return left.replace(/\0+(?:[ .,&'’-]*\0+)*/g, '[name]').replace(/\x01+(?:[ ,]*\x01+)*/g, '[address]');
}
