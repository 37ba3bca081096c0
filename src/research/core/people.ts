import { withoutAddresses } from './addresses.js';
import { cut, GONE, isSign, SEARCH, sumOf, wordsOf, type Lexicon, type Weights, type Word } from './words.js';

const OTHER_ALPHABET = /(?!\p{Script=Latin}|\p{Script=Common})\p{L}/u;
/** What buyers call themselves on marketplaces ("dragon.queen_88"), and those who were known and taken out before. */
const HANDLE = /\[name\]|(?<![\p{L}\d])@[\p{L}\d][\p{L}\d_.]*|\p{L}[\p{L}\d.]*_[\p{L}\d_.]+/gu;

export interface Learned {
  people: Weights;
  addresses: Weights;
}

/** Beside a thing a first name is what is sold, unless more than this speaks for a person. */
const SOLD = 3;

/** "Zelda sign" and "olive branch sign", but neither "Emma Davis sign" nor "emmas sign", nor "Emma says it warps". */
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

/** Tells of each word whether it is somebody. */
function arePeople(words: readonly Word[], weights: Weights): boolean[] {
  const isSearch = words[0]?.small === SEARCH;
  let isAfterName = false;
  const sums = words.map(({ small, kind }, i) => {
    let sum = sumOf(weights, words, i, isAfterName);
    // What is sold may have a name that no list knows, as in "Lampe mit Holzfuß".
    if (isSearch) sum -= isSold(words, i) ? SOLD : Number(kind.startsWith('YX'));
    // "3 m", "von 5 kg"
    const isOfNumber =
      (small.length === 1 && words[i - 1]?.kind.startsWith('#')) ||
      (/^Y?X$/.test(kind) && words[i + 1]?.kind.startsWith('#'));
    if (isSign(small) || kind.startsWith('#') || isOfNumber) sum = -Infinity;
    if (small === GONE.name || OTHER_ALPHABET.test(small)) sum = Infinity;
    isAfterName = sum > 0;
    return sum;
  });
  // "jan mary davis" is told by one of the names. "jan's rose" is no name.
  const isName = (i: number) => /^(?:K?[FL]|\0)/.test(words[i]?.kind ?? '');
  const isWhole = (i: number) =>
    isName(i) && isName(i + 1) && !words[i]!.kind.includes('’') && (sums[i]! > 0 || sums[i + 1]! > 0);
  return sums.map((sum, i) => sum > 0 || isWhole(i - 1) || isWhole(i));
}

/** The text, with a sign of `GONE` for each letter of somebody and of where they live. */
export function struckOut(text: string, lexicon: Lexicon, learned: Learned): string {
  let left = withoutAddresses(text, lexicon, learned.addresses).replace(HANDLE, (found) =>
    GONE.name.repeat(found.length),
  );
  const words = wordsOf(left, lexicon);
  for (const [i, isPerson] of arePeople(words, learned.people).entries())
    if (isPerson) left = cut(left, words[i]!.from, words[i]!.to, GONE.name);
  return left;
}

/** What is typed of each kind stands between these, which tell what it is: after "in" Lincoln Park is nobody. */
const AROUND = {
  text: ['', ''],
  search: [SEARCH, SEARCH],
  notes: ['a ', '?'],
  area: ['Which shops are in ', '?'],
  address: ['Which shops are in ', '?'],
} as const;
export type Typed = keyof typeof AROUND;

/** Whether what was taken out is the place that is looked up: "Barton Hills" is nobody, and "Maple Grove" nobody's home. */
function isPlace(was: string, gone: string, kind: Typed): boolean {
  if (gone.startsWith(GONE.name)) return kind === 'area' && /^\S+ (?:park|hills)$/i.test(was);
  return kind === 'address' || (kind === 'area' && /^(?:\D+|\d{5})$/.test(was));
}

/** "80331 München", but not "12345 Juniper": streets are mostly called by everyday words. */
const isTown = (was: string, lexicon: Lexicon): boolean =>
  /^#5 (?![FL]?W)\S+$/.test(
    wordsOf(was, lexicon)
      .map(({ kind }) => kind)
      .join(' '),
  );

/** The text with "[name]" for everybody in it, and "[address]" for where they live, unless that is what is looked up. */
export function withoutPeople(given: string, lexicon: Lexicon, learned: Learned, kind: Typed): string {
  // Typed with Caps Lock on.
  const small = /\p{Ll}/u.test(given) ? given : given.toLowerCase();
  const text = small.replace(/[\0-\x02]/g, ' ');
  const [before, after] = AROUND[kind];
  return struckOut(before + text + after, lexicon, learned)
    .slice(before.length, before.length + text.length)
    .replace(/\0+(?: \0+)*|\x01+(?: \x01+)*/g, (gone, at: number) => {
      const was = text.slice(at, at + gone.length);
      // A street has its town behind it.
      const isLast = at + gone.length === text.length;
      return isPlace(was, gone, kind) || (kind === 'area' && isLast && isTown(was, lexicon)) ? was : gone;
    })
    .replace(/\0+(?:[ .,&'’-]*\0+)*/g, '[name]')
    .replace(/\x01+(?:[ ,]*\x01+)*/g, '[address]');
}
