import { withoutAddresses } from './addresses.js';
import { cut, GONE, isSign, SEARCH, sumOf, wordsOf, type Lexicon, type Weights, type Word } from './words.js';

const OTHER_ALPHABET = /(?!\p{Script=Latin}|\p{Script=Common})\p{L}/u;
/** User names from marketplaces, such as "dragon.queen_88", and "[name]", which has already replaced a known buyer. */
const HANDLE = /\[name\]|(?<![\p{L}\d])@[\p{L}\d][\p{L}\d_.]*|\p{L}[\p{L}\d.]*_[\p{L}\d_.]+/gu;

export interface Learned {
  people: Weights;
  addresses: Weights;
}

/**
 * Subtracted from the score of a name that is probably part of a product, as in "Zelda sign". With strong clues, it
 * still counts as a person.
 */
const SOLD = 4;

/**
 * Whether a name is probably part of a product. True for "Zelda sign" and "olive branch sign", but not for "Emma
 * Davis sign", "emmas sign" or "Emma says it warps".
 */
function isSold(words: readonly Word[], i: number): boolean {
  const length = words.slice(i).findIndex(({ small }) => isSign(small));
  return (
    length > 1 &&
    isSign(words[i - 1]!.small) &&
    !/[sz’]/.test(words[i]!.kind) &&
    !/ K?(?:F|L(?!W)|L.*\^)|F.* X/.test(`${words[i]!.kind} ${words[i + 1]!.kind}`) &&
    !words
      .slice(i, i + length)
      .some(({ small }) => /^(?:has|her|his|is|it|my|needs|that|wants|was)$/.test(small))
  );
}

/** Returns for each word whether it is part of a person's name. */
function arePeople(words: readonly Word[], weights: Weights): boolean[] {
  const isSearch = words[0]?.small === SEARCH;
  let isAfterName = false;
  const scores = words.map(({ small, kind }, i) => {
    let score = sumOf(weights, words, i, isAfterName);
    // Products in other languages contain unknown words, which aren't people: "Lampe mit Holzfuß".
    if (isSearch) score -= isSold(words, i) ? SOLD : Number(kind.startsWith('YX'));
    // Units and words next to numbers aren't people: "3 m", "von 5 kg".
    const isOfNumber =
      (small.length === 1 && words[i - 1]?.kind.startsWith('#')) ||
      (/^Y?X$/.test(kind) && words[i + 1]?.kind.startsWith('#'));
    if (isSign(small) || kind.startsWith('#') || isOfNumber) score = -Infinity;
    if (small === GONE.name || OTHER_ALPHABET.test(small)) score = Infinity;
    isAfterName = score > 0;
    return score;
  });
  // If one of two names in a row is a person, the other one is, too: "mary davis", "Emil Bergmans". "jan's rose" isn't a
  // full name.
  const isName = (i: number) => /^(?:K?[FL]|\0)/.test(words[i]?.kind ?? '');
  const isLast = (i: number) => isName(i) || /^[sz].*\^/.test(words[i]?.kind ?? '');
  const isWhole = (i: number) =>
    isName(i) && isLast(i + 1) && !words[i]!.kind.includes('’') && (scores[i]! > 0 || scores[i + 1]! > 0);
  return scores.map((sum, i) => sum > 0 || isWhole(i - 1) || isWhole(i));
}

/** Replaces each character of people's names and addresses with a mark from `GONE`. */
export function struckOut(text: string, lexicon: Lexicon, learned: Learned): string {
  let marked = withoutAddresses(text, lexicon, learned.addresses).replace(HANDLE, (found) =>
    GONE.name.repeat(found.length),
  );
  const words = wordsOf(marked, lexicon);
  for (const [i, isPerson] of arePeople(words, learned.people).entries())
    if (isPerson) marked = cut(marked, words[i]!.from, words[i]!.to, GONE.name);
  return marked;
}

/**
 * Put before and after a typed text while names are searched, as context for the learned weights: after "in",
 * "Lincoln Park" isn't a person.
 */
const AROUND = {
  text: ['', ''],
  search: [SEARCH, SEARCH],
  notes: ['a ', '?'],
  area: ['Which shops are in ', '?'],
  address: ['Which shops are in ', '?'],
} as const;
export type Typed = keyof typeof AROUND;

/** Whether a removed text is the place that the owner wants to look up, such as "Barton Hills" or "Maple Grove". */
function isPlace(was: string, gone: string, kind: Typed): boolean {
  if (gone.startsWith(GONE.name)) return kind === 'area' && /^\S+ (?:park|hills)$/i.test(was);
  return kind === 'address' || (kind === 'area' && /^(?:\D+|\d{5})$/.test(was));
}

/**
 * Whether a text is a postal code and a town, such as "80331 München". "12345 Juniper" is a street, because streets
 * are often named after everyday words.
 */
const isTown = (was: string, lexicon: Lexicon): boolean =>
  /^#5 (?![FL]?W)\S+$/.test(
    wordsOf(was, lexicon)
      .map(({ kind }) => kind)
      .join(' '),
  );

/**
 * Replaces people with "[name]" and their addresses with "[address]", but keeps the place that the owner wants to
 * look up.
 */
export function withoutPeople(given: string, lexicon: Lexicon, learned: Learned, kind: Typed): string {
  // Typed with Caps Lock on: the capitals don't show what is a name.
  const small = /\p{Ll}/u.test(given) ? given : given.toLowerCase();
  const text = small.replace(/[\0-\x02]/g, ' ');
  const [before, after] = AROUND[kind];
  return struckOut(before + text + after, lexicon, learned)
    .slice(before.length, before.length + text.length)
    .replace(/\0+(?: \0+)*|\x01+(?: \x01+)*/g, (gone, at: number) => {
      const was = text.slice(at, at + gone.length);
      // With more text behind it, as in "12345 Juniper, Austin", it's a street and not a town.
      const isLast = at + gone.length === text.length;
      return isPlace(was, gone, kind) || (kind === 'area' && isLast && isTown(was, lexicon)) ? was : gone;
    })
    .replace(/\0+(?:[ .,&'’-]*\0+)*/g, '[name]')
    .replace(/\x01+(?:[ ,]*\x01+)*/g, '[address]');
}
