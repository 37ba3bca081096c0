import { ALSO_CALLED, FILLING, HOLDS, SETS } from './search_words.js';
import type { Shelf, Ware } from './shelves.js';

/** Lower case without accents, in words. */
export function wordsOf(text: string): string[] {
  return text
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .replace(/['’]s\b/g, '')
    .toLowerCase()
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean);
}

/** Shelves and shelf, knives and knife, cookies and cookie become the same word. */
export function stem(word: string): string {
  if (word.length < 4) return word;
  const one = word
    .replace(/(kni|wi|li)ves$/, '$1fe')
    .replace(/(shel|el|lea|wol|scar|hal|loa|thie|dwar|hoo)ves$/, '$1f')
    .replace(/(x|ch|sh|ss|zz)es$/, '$1')
    .replace(/([^aeiou])ies$/, '$1y')
    .replace(/([^su])s$/, '$1');
  return one.length > 4 ? one.replace(/ie$/, 'y') : one;
}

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
      const places = [name, wordsOf(ware.sub ?? ''), wordsOf(label), wordsOf(ware.about), joined];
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

/** One thing that was typed, and by which words it may stand in the Library, each with what it is worth. */
type Term = ReadonlyMap<string, number>;

/**
 * What fits best comes first. Rare words tell more than common ones: of "toothbrush holder" the toothbrush decides.
 * What has everything that was typed is always found, if only at the end; the rest only when it comes close to the best.
 */
export function search(all: readonly Shelf[], query: string): Ware[] {
  const index = indexOf(all);
  const terms = termsOf(index, query);
  if (!terms.length) return [];
  const fits = index.entries.map((entry) => terms.map((term) => fit(entry, term)));
  const weights = terms.map((_, i) => {
    const having = fits.reduce((sum, row) => sum + row[i], 0);
    return Math.log(1 + index.entries.length / (1 + having));
  });
  const hits = index.entries.map((entry, i) => ({
    ware: entry.ware,
    whole: fits[i].every((one) => one > 0.25),
    score: fits[i].reduce((sum, one, t) => sum + one * weights[t], 0) * (entry.design ? 1.1 : 1),
  }));
  const best = hits.reduce((most, { score }) => Math.max(most, score), 0);
  return hits
    .filter(({ whole, score }) => score > 0 && (whole || score >= 0.6 * best))
    .sort((a, b) => b.score - a.score)
    .map(({ ware }) => ware);
}

function termsOf(index: Index, query: string): Term[] {
  const typed = wordsOf(query).map(stem);
  const telling = typed.filter((word) => !FILLING.has(word));
  const words = telling.length ? telling : typed;
  const terms: Term[] = [];
  for (let i = 0; i < words.length; i++) {
    // "Key ring" is a keyring, "flower pot" a planter.
    const pair = i + 1 < words.length ? words[i] + words[i + 1] : '';
    const one = Object.hasOwn(ALSO_CALLED, pair) || index.known.get(pair) === 1;
    const term = meaning(index, one ? pair : words[i]);
    if (one) i++;
    else if (words.length > 1 && [...HOLDS].some((holder) => term.get(holder) === 1))
      for (const other of HOLDS) if (!term.has(other)) term.set(other, 0.6);
    if (term.size) terms.push(term);
  }
  return terms;
}

function meaning({ known }: Pick<Index, 'known'>, typed: string): Map<string, number> {
  const found = new Map<string, number>();
  const add = (word: string, worth: number) => {
    if (known.has(word)) found.set(word, Math.max(found.get(word) ?? 0, worth));
  };
  add(typed, 1);
  for (const name of Object.hasOwn(ALSO_CALLED, typed) ? ALSO_CALLED[typed].split(' ') : [])
    add(stem(name), 0.85);
  // "Book" finds bookends, but "cat" no catapult. Half a word finds all that begin with it.
  const whole = found.size > 0;
  for (const word of known.keys()) {
    const rest = word.length - typed.length;
    if (rest <= 0) continue;
    if (word.startsWith(typed) && (!whole || (rest > 2 && known.has(word.slice(typed.length)))))
      add(word, 0.4 + (0.4 * typed.length) / word.length);
    else if (typed.length > 3 && rest > 2 && word.endsWith(typed) && known.has(word.slice(0, rest)))
      add(word, 0.5);
  }
  return found.size || typed.length < 5 ? found : meant(known, typed);
}

/** A slip of the finger still finds it. */
function meant(known: Index['known'], typed: string): Map<string, number> {
  let least = typed.length > 6 ? 2 : 1;
  let near: string[] = [];
  const names = [...known.keys()].filter((word) => known.get(word)! > TOLD);
  for (const word of [...names, ...Object.keys(ALSO_CALLED)]) {
    if (word.length < 4 || word[0] !== typed[0] || Math.abs(word.length - typed.length) > least) continue;
    const slips = slipsBetween(word, typed);
    if (slips < least) near = [];
    if (slips <= least) near.push(word);
    least = Math.min(least, slips);
  }
  return new Map(near.flatMap((word) => [...meaning({ known }, word)]));
}

/** Letters missing, wrong, too many, or two swapped. */
function slipsBetween(a: string, b: string): number {
  let older: number[] = [];
  let before = Array.from({ length: b.length + 1 }, (_, i) => i);
  for (let i = 1; i <= a.length; i++) {
    const now = [i];
    for (let j = 1; j <= b.length; j++) {
      now[j] = Math.min(before[j] + 1, now[j - 1] + 1, before[j - 1] + Number(a[i - 1] !== b[j - 1]));
      if (i > 1 && j > 1 && a[i - 1] === b[j - 2] && a[i - 2] === b[j - 1])
        now[j] = Math.min(now[j], older[j - 2] + 1);
    }
    [older, before] = [before, now];
  }
  return before[b.length];
}

function fit({ places, kind }: Entry, term: Term): number {
  const worths = places.map(
    (words, place) => WORTH[place] * words.reduce((most, word) => Math.max(most, term.get(word) ?? 0), 0),
  );
  const best = Math.max(...worths);
  const others = worths.reduce((sum, worth) => sum + worth, -best);
  return best + 0.1 * others + 0.15 * (term.get(kind ?? '') ?? 0);
}
