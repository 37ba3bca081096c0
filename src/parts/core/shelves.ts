import { SYNONYMS } from '../../base/core/synonyms.js';
import type { LibraryPart, PartsCatalogue } from './catalogue.js';

/** One tile of the Library: a design, a part for a figure, or a shape to start with. */
export interface Ware {
  id: string;
  name: string;
  /** The shelf it stands on. */
  shelf: string;
  sub: string | null;
  about: string;
  /** In place of its picture until that is there. */
  color: string;
  thumb: boolean;
  /** None: a shape to start with. */
  part?: LibraryPart;
}

export interface Shelf {
  id: string;
  label: string;
  group: 'designs' | 'figure' | 'starters';
  subs: readonly { label: string; count: number }[];
  wares: readonly Ware[];
}

const ON_FIGURE: Record<string, string> = {
  wear: 'Goes onto your figure and fits its body.',
  attach: 'Grows out of your figure, in the right place.',
  hold: "Goes into your figure's hand, which closes around it.",
  base: "Goes under your figure's feet.",
};

/** The catalogue as the shop shows it; categories without anything are left out. */
export function shelves(catalogue: PartsCatalogue): Shelf[] {
  const by = <T extends { cat: string }>(all: readonly T[]) => {
    const found = new Map<string, T[]>();
    for (const one of all) found.set(one.cat, [...(found.get(one.cat) ?? []), one]);
    return found;
  };
  const parts = by(catalogue.parts);
  const starters = by(catalogue.starters ?? []);
  return [
    ...catalogue.categories.map(({ id, label, subs, group }): Shelf => {
      const shelf = `p:${id}`;
      const wares = (parts.get(id) ?? []).map((part): Ware => ({
        id: part.id,
        name: part.name,
        shelf,
        sub: part.sub || null,
        about: part.blurb ?? ON_FIGURE[part.kind] ?? '',
        color: part.color,
        thumb: part.thumb,
        part,
      }));
      const counted = subs.map((sub) => ({ label: sub, count: wares.filter((w) => w.sub === sub).length }));
      return {
        id: shelf,
        label,
        group: group ?? 'figure',
        wares,
        subs: counted.filter(({ count }) => count > 0),
      };
    }),
    ...catalogue.starter_categories.map(({ id, label }): Shelf => {
      const shelf = `s:${id}`;
      const wares = (starters.get(id) ?? []).map((one): Ware => ({
        ...one,
        shelf,
        sub: null,
        about: 'A new model begins with it. Pose it, dress it, or shape it like clay.',
        color: '#d9b48f',
      }));
      return { id: shelf, label, group: 'starters', wares, subs: [] };
    }),
  ].filter(({ wares }) => wares.length > 0);
}

/** Lower case without accents, in words. */
export function wordsOf(text: string): string[] {
  return text
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean);
}

/**
 * Everything that has all the words: first those with them in the name, then the category, then what is told of it.
 * Whoever types "dragon" wants one before the wings for a figure.
 */
export function search(all: readonly Shelf[], query: string): Ware[] {
  const words = wordsOf(query);
  if (!words.length) return [];
  const ways = [
    () => found(all, words, begins),
    // "key ring" is a keyring.
    () => found(all, [words.join('')], begins),
    // A slip of the finger still finds it.
    () => found(all, words, nearly),
    () => nearest(all, words),
  ];
  for (const way of ways) {
    const hits = way();
    if (hits.length) return hits;
  }
  return [];
}

/** For a whole sentence: the designs that have most of its words in their names. */
function nearest(all: readonly Shelf[], words: readonly string[]): Ware[] {
  const telling = words.filter((word) => word.length > 2 && !FILLING.has(word));
  const wares = all.flatMap((shelf) => shelf.wares);
  const counts = wares.map(({ name }) => {
    const place = wordsOf(name);
    return telling.filter((typed) => place.some((word) => begins(word, typed))).length;
  });
  const most = counts.reduce((a, b) => Math.max(a, b), 0);
  return most > 0 ? wares.filter((_, i) => counts[i] === most) : [];
}

const FILLING = new Set(
  'and any can for from get have her him his like make need our some that the their this want with you your'.split(
    ' ',
  ),
);

type Same = (word: string, typed: string) => boolean;

function found(all: readonly Shelf[], words: readonly string[], same: Same): Ware[] {
  const hits: { ware: Ware; rank: number }[] = [];
  for (const { label, wares, group } of all)
    for (const ware of wares) {
      const places = [wordsOf(ware.name), wordsOf(`${label} ${ware.sub ?? ''}`), wordsOf(ware.about)];
      const ranks = words.map((typed) =>
        places.findIndex((place) => place.some((word) => same(word, typed))),
      );
      if (!ranks.includes(-1))
        hits.push({ ware, rank: 2 * Math.max(...ranks) + Number(group !== 'designs') });
    }
  return hits.sort((a, b) => a.rank - b.rank).map(({ ware }) => ware);
}

const singular = (word: string) => (word.length > 3 ? word.replace(/s$/, '') : word);
const begins: Same = (word, typed) =>
  word.startsWith(singular(typed)) || (Object.hasOwn(SYNONYMS, typed) && word.startsWith(SYNONYMS[typed]!));

/** One letter missing, wrong, too many, or two swapped, in a word of five letters or more. */
export const nearly: Same = (word, typed) => {
  if (typed.length < 5 || Math.abs(word.length - typed.length) > 1) return begins(word, typed);
  let from = 0;
  while (from < typed.length && word[from] === typed[from]) from++;
  let end = 0;
  while (end < Math.min(word.length, typed.length) - from && word.at(-1 - end) === typed.at(-1 - end)) end++;
  const [a, b] = [word.slice(from, word.length - end), typed.slice(from, typed.length - end)];
  return a.length < 2 && b.length < 2
    ? true
    : a.length === 2 && a[0] === b[1] && a[1] === b[0] && b.length === 2;
};
