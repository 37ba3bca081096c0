import { folded, stem } from '../../base/core/find.js';
import {
  ALSO_CALLED,
  AROUND,
  FILLING,
  FURTHER,
  HOLDS,
  OTHER_THINGS,
  PLACES,
  SETS,
  WIDE,
} from './search_words.js';
import type { LibraryPart, PartsCatalogue } from './catalogue.js';
import { shelves, type Shelf, type Ware } from './shelves.js';

/** Splits a text into words, in lower case and without accents. */
export function wordsOf(text: string): string[] {
  return folded(text)
    .replace(/['’]s\b/g, '')
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean);
}

/** `ALSO_CALLED` by the stems of its words, because typed words are reduced to their stems, too. */
const CALLED: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(ALSO_CALLED).map(([word, names]) => [stem(word), names]),
);

interface Entry {
  ware: Ware;
  design: boolean;
  /** What kind of thing it is: "planter" for a "cat face planter". */
  kind: string | undefined;
  /**
   * Five lists of words by which the design can be found: those of its name, of its section of the shelf, of the
   * shelf, and of its description. The last list has neighboring words of its name joined, because many people type
   * "nightlight". `WORTH` has the weight of each list.
   */
  places: readonly (readonly string[])[];
}
const WORTH = [1, 0.6, 0.45, 0.4, 0.9];
const DESCRIPTION_WORTH = 0.4;
/**
 * The extra weight if a typed word is the design's kind. `IS_WANTED` is for the word that says what is searched for.
 */
const SAME_KIND = 0.15;
const IS_WANTED = 1;

interface Index {
  entries: readonly Entry[];
  /** Every word in the Library, with the highest weight that it has. Words in names have 1. */
  known: ReadonlyMap<string, number>;
}
const indexes = new WeakMap<readonly Shelf[], Index>();

function indexOf(all: readonly Shelf[]): Index {
  let index = indexes.get(all);
  if (index) return index;
  const entries = all.flatMap(({ label, group, wares }) =>
    wares.map((ware): Entry => {
      const name = wordsOf(ware.name).map(stem);
      const joined = name.slice(1).map((word, i) => name[i] + word);
      const description = wordsOf(ware.about).filter((word) => !AROUND.has(stem(word)));
      const places = [name, wordsOf(ware.sub ?? ''), wordsOf(label), description, joined];
      return {
        ware,
        design: group === 'designs',
        kind: wordsOf(ware.name.split(/ (?:with|for|in|on|and) /)[0])
          .map(stem)
          .findLast((word) => !SETS.has(word)),
        places: places.map((words) => [...new Set(words.map(stem))]),
      };
    }),
  );
  const known = new Map<string, number>();
  for (const { places } of entries)
    places.forEach((words, place) => {
      for (const word of words) known.set(word, Math.max(known.get(word) ?? 0, WORTH[place]));
    });
  indexes.set(all, (index = { entries, known }));
  return index;
}

/** A typed word, or two that are one word in the Library. */
interface Term {
  /** The words in the Library that match the typed one, each with how well it matches (up to 1). */
  means: ReadonlyMap<string, number>;
  /** The word says little on its own, such as "holder". */
  isWide: boolean;
  isPlace: boolean;
  /** The word is what is searched for: "planter" in "pumpkin planter for Halloween". */
  isHead: boolean;
}

/**
 * Returns what matches a query, best match first. Rare words count more than common ones: in "toothbrush holder", the
 * toothbrush decides. Anything that matches all typed words is always returned. The rest is only returned if it is
 * nearly as good as the best match.
 */
export function search(all: readonly Shelf[], query: string): Ware[] {
  const index = indexOf(all);
  const terms = termsOf(index, query);
  const isNarrow = terms.some(({ isWide }) => !isWide);
  const isNamed = terms.some(({ isWide, isPlace }) => !isWide && !isPlace);
  const fits = index.entries.map((entry) => terms.map((term) => scoreOf(entry, term)));
  const weights = terms.map(({ isPlace }, i) => {
    const having = fits.reduce((sum, row) => sum + row[i], 0);
    return Math.log(1 + index.entries.length / (1 + having)) * (isPlace && isNamed ? 0.3 : 1);
  });
  const hits = index.entries
    .map((entry, i) => ({
      ware: entry.ware,
      whole: fits[i].every((one, t) => one > 0.25 || terms[t].means.size === 0),
      score: fits[i].reduce((sum, one, t) => sum + one * weights[t], 0) * (entry.design ? 1.1 : 1),
    }))
    .filter((_, i) => fits[i].some((one, t) => one > 0 && !(isNarrow && terms[t].isWide)));
  const best = hits.reduce((most, { score }) => Math.max(most, score), 0);
  return hits
    .filter(({ whole, score }) => whole || score >= 0.6 * best)
    .sort((a, b) => b.score - a.score)
    .map(({ ware }) => ware);
}

/** Returns designs for several product ideas: first the best match of every idea, then the second best, and so on. */
export function designsFor(catalogue: PartsCatalogue, ideas: readonly string[], most: number): LibraryPart[] {
  const all = shelves(catalogue);
  const found = ideas.map((idea) =>
    search(all, idea).flatMap(({ part }) => (part?.kind === 'design' ? [part] : [])),
  );
  const inTurn = Array.from({ length: most }, (_, i) => found.flatMap((parts) => parts[i] ?? [])).flat();
  return [...new Set(inTurn)].slice(0, most);
}

function termsOf(index: Index, query: string): Term[] {
  const typed = wordsOf(query).map(stem);
  const useful = typed.filter((word) => !FILLING.has(word));
  const words = useful.length ? useful : typed;
  const further = typed.findIndex((word, i) => i > 0 && FURTHER.has(word));
  const head = typed.slice(0, Math.max(0, further)).findLast((word) => !FILLING.has(word));
  const terms: Term[] = [];
  for (let i = 0; i < words.length; i++) {
    // Two typed words can be one word in the Library: "key ring" is a keyring.
    const pair = i + 1 < words.length ? words[i] + words[i + 1] : '';
    const isPair = Object.hasOwn(CALLED, pair) || index.known.get(pair) === 1;
    const word = isPair ? pair : words[i];
    if (isPair) i++;
    // A single letter only matches itself. As the beginning of a word, it would match half the Library.
    const isLetter = word.length === 1 && words.length > 1;
    const means = isLetter ? new Map(index.known.has(word) ? [[word, 1]] : []) : matchesOf(index, word);
    const isWide = WIDE.has(word);
    if (!isPair && words.length > 1 && [...HOLDS].some((holder) => means.get(holder) === 1))
      for (const other of HOLDS) if (!means.has(other)) means.set(other, 0.6);
    terms.push({ means, isWide, isPlace: PLACES.has(word), isHead: words[i] === head });
  }
  return terms;
}

function matchesOf({ known }: Pick<Index, 'known'>, typed: string): Map<string, number> {
  const found = new Map<string, number>();
  const add = (word: string, worth: number) => {
    if (known.has(word)) found.set(word, Math.max(found.get(word) ?? 0, worth));
  };
  add(typed, 1);
  for (const name of Object.hasOwn(CALLED, typed) ? CALLED[typed].split(' ') : []) add(stem(name), 0.85);
  // "book" also matches "bookend", because "end" is a word, too. But "cat" doesn't match "catapult". If the typed word
  // isn't in the Library, it matches every word that begins with it.
  const whole = found.size > 0;
  for (const word of known.keys()) {
    const rest = word.length - typed.length;
    if (rest <= 0) continue;
    if (word.startsWith(typed) && (!whole || (rest > 2 && known.has(word.slice(typed.length)))))
      add(word, 0.4 + (0.4 * typed.length) / word.length);
    else if (typed.length > 3 && rest > 2 && word.endsWith(typed) && known.has(word.slice(0, rest)))
      if (!OTHER_THINGS.has(word)) add(word, 0.5);
  }
  return found.size || typed.length < 5 ? found : matchesOfSimilar(known, typed);
}

/** Returns matches for the words that a misspelled one is closest to. */
function matchesOfSimilar(known: Index['known'], typed: string): Map<string, number> {
  let least = typed.length > 6 ? 2 : 1;
  let near: string[] = [];
  const names = [...known.keys()].filter((word) => known.get(word)! > DESCRIPTION_WORTH);
  for (const word of [...names, ...Object.keys(CALLED)]) {
    if (word.length < 4 || word[0] !== typed[0] || Math.abs(word.length - typed.length) > least) continue;
    const slips = slipsBetween(word, typed);
    if (slips < least) near = [];
    if (slips <= least) near.push(word);
    least = Math.min(least, slips);
  }
  return new Map(near.flatMap((word) => [...matchesOf({ known }, word)]));
}

/**
 * Returns how different a typed word is from another one. Two swapped letters, a missing letter, a letter typed
 * twice, or a wrong vowel in a longer word count 1. Any other wrong letter counts 2, because it probably makes a
 * different word, such as "train" instead of "trail".
 */
function slipsBetween(word: string, typed: string): number {
  let older: number[] = [];
  let before = Array.from({ length: typed.length + 1 }, (_, i) => 2 * i);
  for (let i = 1; i <= word.length; i++) {
    const now = [i];
    for (let j = 1; j <= typed.length; j++) {
      const [a, b] = [word[i - 1], typed[j - 1]];
      const sound = VOWEL.test(a) && VOWEL.test(b) && typed.length > 5;
      now[j] = Math.min(
        before[j] + 1,
        now[j - 1] + (b === typed[j - 2] ? 1 : 2),
        before[j - 1] + (a === b ? 0 : sound ? 1 : 2),
      );
      if (i > 1 && j > 1 && a === typed[j - 2] && b === word[i - 2])
        now[j] = Math.min(now[j], older[j - 2] + 1);
    }
    [older, before] = [before, now];
  }
  return before[typed.length];
}
const VOWEL = /[aeiouy]/;

function scoreOf({ places, kind }: Entry, { means, isHead }: Term): number {
  const worths = places.map(
    (words, place) => WORTH[place] * words.reduce((most, word) => Math.max(most, means.get(word) ?? 0), 0),
  );
  const best = Math.max(...worths);
  const others = worths.reduce((sum, worth) => sum + worth, -best);
  return best + 0.1 * others + (isHead ? IS_WANTED : SAME_KIND) * (means.get(kind ?? '') ?? 0);
}
