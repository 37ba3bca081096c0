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

/** Lower case without accents, in words. */
export function wordsOf(text: string): string[] {
  return folded(text)
    .replace(/['’]s\b/g, '')
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean);
}

/** Typed words are compared by their stems: that of "xmas" is no word by itself. */
const CALLED: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(ALSO_CALLED).map(([word, names]) => [stem(word), names]),
);

interface Entry {
  ware: Ware;
  design: boolean;
  /** What it is: of a "cat face planter" the planter. */
  kind: string | undefined;
  /**
   * The words of its name, of its part of the shelf, of the shelf and of what is told of it; last its name's words joined,
   * as many type them: "nightlight".
   */
  places: readonly (readonly string[])[];
}
const WORTH = [1, 0.6, 0.45, 0.4, 0.9];
const TOLD = 0.4;
/** How much more a thing is worth that is of the kind that was typed. */
const SAME_KIND = 0.15;
const IS_WANTED = 1;

interface Index {
  entries: readonly Entry[];
  /** Every word there is; the higher, the closer to a name. */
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
      const told = wordsOf(ware.about).filter((word) => !AROUND.has(stem(word)));
      const places = [name, wordsOf(ware.sub ?? ''), wordsOf(label), told, joined];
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

/** One thing that was typed. */
interface Term {
  /** By which words it may stand in the Library, each with what it is worth. */
  means: ReadonlyMap<string, number>;
  /** It says little for itself. */
  isWide: boolean;
  isPlace: boolean;
  /** Of a "pumpkin planter for Halloween" the planter: what is looked for. */
  isHead: boolean;
}

/**
 * What fits best comes first. Rare words tell more than common ones: of "toothbrush holder" the toothbrush decides.
 * What has everything that was typed is always found, if only at the end; the rest only when it comes close to the best.
 */
export function search(all: readonly Shelf[], query: string): Ware[] {
  const index = indexOf(all);
  const terms = termsOf(index, query);
  const isNarrow = terms.some(({ isWide }) => !isWide);
  const isNamed = terms.some(({ isWide, isPlace }) => !isWide && !isPlace);
  const fits = index.entries.map((entry) => terms.map((term) => fit(entry, term)));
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

/** The designs that fit each of some product ideas, the best of every idea first. */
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
  const telling = typed.filter((word) => !FILLING.has(word));
  const words = telling.length ? telling : typed;
  const further = typed.findIndex((word, i) => i > 0 && FURTHER.has(word));
  const head = typed.slice(0, Math.max(0, further)).findLast((word) => !FILLING.has(word));
  const terms: Term[] = [];
  for (let i = 0; i < words.length; i++) {
    // "Key ring" is a keyring, "flower pot" a planter.
    const pair = i + 1 < words.length ? words[i] + words[i + 1] : '';
    const one = Object.hasOwn(CALLED, pair) || index.known.get(pair) === 1;
    const word = one ? pair : words[i];
    if (one) i++;
    // As the beginning of a word, one letter among others would find half the Library.
    const isLetter = word.length === 1 && words.length > 1;
    const means = isLetter ? new Map(index.known.has(word) ? [[word, 1]] : []) : meaning(index, word);
    const isWide = WIDE.has(word);
    if (!one && words.length > 1 && [...HOLDS].some((holder) => means.get(holder) === 1))
      for (const other of HOLDS) if (!means.has(other)) means.set(other, 0.6);
    terms.push({ means, isWide, isPlace: PLACES.has(word), isHead: words[i] === head });
  }
  return terms;
}

function meaning({ known }: Pick<Index, 'known'>, typed: string): Map<string, number> {
  const found = new Map<string, number>();
  const add = (word: string, worth: number) => {
    if (known.has(word)) found.set(word, Math.max(found.get(word) ?? 0, worth));
  };
  add(typed, 1);
  for (const name of Object.hasOwn(CALLED, typed) ? CALLED[typed].split(' ') : []) add(stem(name), 0.85);
  // "Book" finds bookends, but "cat" no catapult. Half a word finds all that begin with it.
  const whole = found.size > 0;
  for (const word of known.keys()) {
    const rest = word.length - typed.length;
    if (rest <= 0) continue;
    if (word.startsWith(typed) && (!whole || (rest > 2 && known.has(word.slice(typed.length)))))
      add(word, 0.4 + (0.4 * typed.length) / word.length);
    else if (typed.length > 3 && rest > 2 && word.endsWith(typed) && known.has(word.slice(0, rest)))
      if (!OTHER_THINGS.has(word)) add(word, 0.5);
  }
  return found.size || typed.length < 5 ? found : meant(known, typed);
}

/** A slip of the finger still finds it. */
function meant(known: Index['known'], typed: string): Map<string, number> {
  let least = typed.length > 6 ? 2 : 1;
  let near: string[] = [];
  const names = [...known.keys()].filter((word) => known.get(word)! > TOLD);
  for (const word of [...names, ...Object.keys(CALLED)]) {
    if (word.length < 4 || word[0] !== typed[0] || Math.abs(word.length - typed.length) > least) continue;
    const slips = slipsBetween(word, typed);
    if (slips < least) near = [];
    if (slips <= least) near.push(word);
    least = Math.min(least, slips);
  }
  return new Map(near.flatMap((word) => [...meaning({ known }, word)]));
}

/**
 * How far what was typed is from a word. Letters swapped or left out, typed twice, or one vowel for another are slips;
 * with any other letter it's rather another word: a train is no trail. So is a short word with another vowel.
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

function fit({ places, kind }: Entry, { means, isHead }: Term): number {
  const worths = places.map(
    (words, place) => WORTH[place] * words.reduce((most, word) => Math.max(most, means.get(word) ?? 0), 0),
  );
  const best = Math.max(...worths);
  const others = worths.reduce((sum, worth) => sum + worth, -best);
  return best + 0.1 * others + (isHead ? IS_WANTED : SAME_KIND) * (means.get(kind ?? '') ?? 0);
}
