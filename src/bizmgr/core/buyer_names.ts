import { plainLetters } from '../../base/core/plain_letters.js';

const WORD = /[\p{L}\p{M}]+(?:['’ʼ`´][\p{L}\p{M}]+)*/gu;

/** Makes different spellings of a name equal: "Zoë" and "ZOE", "O'Brien" and "OBrien", "Müller" and "Mueller". */
const plain = (word: string): string =>
  plainLetters(word.toLowerCase())
    .replace(/[^\p{L}]/gu, '')
    .replace(/([aou])e+(?=.)/g, '$1');

interface Word {
  text: string;
  plain: string;
  from: number;
  to: number;
}

const wordsOf = (text: string): Word[] =>
  [...text.matchAll(WORD)].map(({ 0: word, index }) => ({
    text: word,
    plain: plain(word.replace(/['’]s$/i, '')),
    from: index,
    to: index + word.length,
  }));

/** Splits "Mara Quill (dragon_lover)", as Etsy writes it, into the name and the alias. */
const splitAliases = (buyers: Iterable<string>): string[] =>
  [...new Set(buyers)].flatMap((buyer) => buyer.split(/[()]/)).filter((name) => name.trim() !== '');

/**
 * Whether this is an alias such as "dragon_lover" or "vase.queen". Its first word isn't a first name, so only the
 * whole alias identifies the buyer.
 */
const isAlias = (buyer: string): boolean => /[_\d@]|[^\s.]{2}\.\S/.test(buyer);

type Span = [from: number, to: number];

const isAmong = (names: ReadonlySet<string>, name: string): boolean =>
  names.has(name) || (name.endsWith('s') && names.has(name.slice(0, -1)));

/**
 * Finds whole names in a text, however their words are joined: "Li Wu", "LiWu" or "Li-Wu's". A name has at least
 * `least` words.
 */
function wholeNames(words: readonly Word[], names: ReadonlySet<string>, longest: number, least = 1): Span[] {
  const found: Span[] = [];
  for (const [i, { from }] of words.entries()) {
    let run = '';
    for (let j = i; j < words.length && run.length < longest; j++) {
      run += words[j]!.plain;
      // `plain` has to run again on the joined words: it turns "zoequill" into "zoquill", but leaves "zoe" as it is.
      if (j - i + 1 >= least && isAmong(names, plain(run))) found.push([from, words[j]!.to]);
    }
  }
  return found;
}

/** Replaces each character in the spans by a null character, which doesn't occur in the text otherwise. */
const blankOut = (text: string, spans: readonly Span[]): string =>
  spans.reduce(
    (left, [from, to]) => `${left.slice(0, from)}${'\0'.repeat(to - from)}${left.slice(to)}`,
    text.replaceAll('\0', ' '),
  );

/**
 * Removes names from a text: whole names, and each of their words with at least three letters. Shorter ones are too
 * often part of something else.
 */
export function withoutNames(text: string, names: readonly string[]): string {
  const words = wordsOf(text);
  const out = splitAliases(names).flatMap((name) => {
    const parts = wordsOf(name).flatMap((part) => [part.plain, ...part.text.split(/['’ʼ`´]/).map(plain)]);
    const long = new Set(isAlias(name) ? [] : parts.filter((part) => part.length >= 3));
    const [first, ...others] = wordsOf(name).map((part) => part.plain);
    // Also finds "Wu, Li".
    const orders = others.length > 0 ? [plain(name), plain([...others, first].join(''))] : [];
    const single = words.filter((word) => isAmong(long, word.plain));
    return [
      ...wholeNames(words, new Set(orders), name.length + 1),
      ...single.map(({ from, to }): Span => [from, to]),
    ];
  });
  return blankOut(text, out).replaceAll('\0', ' ');
}

const BEFORE_LAST = /^(?:for|für|para|mrs?|ms|famil\w*)$/i;
const AFTER_LAST = /^famil/i;

/**
 * Finds the names of all buyers of a shop in texts: whole names in any case, and first names that begin with a
 * capital.
 */
export class Buyers {
  private readonly whole = new Set<string>();
  private readonly first = new Set<string>();
  private readonly last = new Set<string>();
  /** Buyers' names in one word, such as "maraquill" on TikTok. */
  private readonly joined = new Set<string>();
  private readonly longest: number;

  constructor(names: Iterable<string>) {
    let longest = 0;
    for (const name of splitAliases(names)) {
      const [first, ...others] = wordsOf(name);
      if (!first) continue;
      (others.length > 0 ? this.whole : this.joined).add(plain(name));
      if (first.plain.length >= 3 && !isAlias(name)) this.first.add(first.plain);
      if (others.length > 0 && !isAlias(name)) this.last.add(others.at(-1)!.plain);
      longest = Math.max(longest, name.length);
    }
    this.longest = longest + 1;
  }

  private wholeIn(words: readonly Word[]): Span[] {
    return [
      ...wholeNames(words, this.whole, this.longest),
      ...wholeNames(words, this.joined, this.longest, 2),
    ];
  }

  private firstIn(words: readonly Word[]): Word[] {
    return words.filter(({ text, plain }) => /^\p{Lu}/u.test(text) && isAmong(this.first, plain));
  }

  /**
   * Finds last names, but only as in "the Testwells", "Testwell family" and "for Testwell". Alone, names like Wood,
   * Black and Baker are too often ordinary words.
   */
  private lastIn(words: readonly Word[]): Word[] {
    return words.filter(({ text, plain }, i) => {
      const before = i > 0 ? words[i - 1]!.text : '';
      const after = i + 1 < words.length ? words[i + 1]!.text : '';
      const isPerson =
        BEFORE_LAST.test(before) ||
        AFTER_LAST.test(after) ||
        (/^the$/i.test(before) && plain.endsWith('s') && !this.last.has(plain));
      return isPerson && /^\p{Lu}/u.test(text) && isAmong(this.last, plain);
    });
  }

  /**
   * Replaces buyers' names in a text by `instead`. Some first names stay: those that are also words ("Rose"), places
   * ("in Austin"), and with `isSearch` those that the search may be about.
   */
  without(text: string, instead = '', isSearch = false): string {
    const words = wordsOf(text);
    const first = this.firstIn(words).filter(
      ({ plain, from, to }) =>
        !NAMES_THAT_ARE_WORDS.has(plain) &&
        !(
          isSearch &&
          (from === 0 || (/[,\n] *$/.test(text.slice(0, from)) && /^ \p{L}/u.test(text.slice(to))))
        ) &&
        !(/(?:^|\s)(?:in|near) $/i.test(text.slice(0, from)) && !/^['’]/.test(text.slice(to))),
    );
    const spans = [
      ...this.wholeIn(words),
      ...[...first, ...this.lastIn(words)].map(({ from, to }): Span => [from, to]),
    ];
    return blankOut(text, spans).replace(/\0+/g, instead).replace(/ {2,}/g, ' ');
  }

  areIn(text: string): boolean {
    const words = wordsOf(text);
    return this.firstIn(words).length > 0 || this.wholeIn(words).length > 0;
  }
}

/**
 * First names that are also words. A plan may write them with a capital, at the start of a sentence or in a product's
 * name.
 */
export const NAMES_THAT_ARE_WORDS: ReadonlySet<string> = new Set(
  (
    'ace amber angel april art ash aspen august autumn basil bay bear belle berry bill birch blue bonnie booker brandy brook ' +
    'buck bud buddy butch candy carol cedar chance charity chase cherry china chip christian clay cliff clover coral cricket ' +
    'crystal daisy dale dawn dean destiny dew dolly drew dusty earl ebony eden ember eve faith fawn fern flint flora forest ' +
    'fox frank gale garnet gene ginger glen glory gold grace grant gray green guy happy harmony harper hazel heath heather ' +
    'holly honey hope hunter indigo iris ivory ivy jack jade jasmine jasper jay jean jewel joy june juniper justice kit king ' +
    'knight lane lark laurel lily lotus love lucky luna magnolia major maple marina mark marsh mason max may melody mercy mike ' +
    'miles misty nick noble nova oak ocean olive opal orchid page paige paris pat patience peace pearl penny pepper petal phoenix ' +
    'piper poppy prince princess queen rain raven ray red reed rich river rob robin rock rocky rose rosemary rowan royal ruby ' +
    'rusty sage sandy savannah scarlet scout season shell sierra silver skip sky sonny star sterling stone storm summer sunny ' +
    'sunshine tanner taylor teal temple tiger trip van velvet victory violet wade water west will willow winter wolf woody wren'
  ).split(' '),
);
