import { plainLetters } from '../../base/core/plain_letters.js';

const WORD = /[\p{L}\p{M}]+(?:['’ʼ`´][\p{L}\p{M}]+)*/gu;

/** "Zoë", "ZOE" and "zoe", "O'Brien" and "OBrien", "Müller" and "Mueller" are the same to a reader. */
const plain = (word: string): string =>
  plainLetters(word.toLowerCase())
    .replace(/[^\p{L}]/gu, '')
    .replace(/([aou])e(?=.)/g, '$1');

interface Word {
  text: string;
  plain: string;
  from: number;
  to: number;
}

const wordsOf = (text: string): Word[] =>
  [...text.matchAll(WORD)].map(({ 0: word, index }) => ({
    text: word,
    plain: plain(word),
    from: index,
    to: index + word.length,
  }));

/** "dragon_lover" and "vase.queen" are no first names: only the whole of it is a buyer. */
const isAlias = (buyer: string): boolean => /[_\d@]|[^\s.]{2}\.\S/.test(buyer);

/** Where the whole name stands, however its words are joined: "Li Wu", "LiWu", "Li-Wu's". */
function wholeNames(words: readonly Word[], name: string): [from: number, to: number][] {
  const found: [number, number][] = [];
  for (const [i, { from }] of words.entries()) {
    let run = '';
    for (let j = i; j < words.length && run.length < name.length; j++) {
      run += words[j]!.plain;
      // As `plain` reads "Zoe Quill", whose "oe" ends no word then.
      const read = plain(run);
      if (read === name || read === `${name}s`) found.push([from, words[j]!.to]);
    }
  }
  return found;
}

/** The text without the names: the whole ones, and each of their words that is long enough to be told from others. */
export function withoutNames(text: string, names: readonly string[]): string {
  const words = wordsOf(text);
  const out = names.flatMap((name) => {
    const parts = wordsOf(name).flatMap((part) => [part.plain, ...part.text.split(/['’ʼ`´]/).map(plain)]);
    const long = new Set(isAlias(name) ? [] : parts.filter((part) => part.length >= 3));
    const [first, ...others] = wordsOf(name).map((part) => part.plain);
    // "Wu, Li" too.
    const orders = others.length > 0 ? [plain(name), [...others, first].join('')] : [];
    const whole = orders.flatMap((order) => wholeNames(words, order));
    const single = words.filter((word) => long.has(word.plain) || long.has(word.plain.replace(/s$/, '')));
    return [...whole, ...single.map(({ from, to }): [number, number] => [from, to])];
  });
  return out
    .sort(([a], [b]) => b - a)
    .reduce((left, [from, to]) => `${left.slice(0, from)}${' '.repeat(to - from)}${left.slice(to)}`, text);
}

/** The text without its buyers: whole names in any letters, and first names with a capital letter that aren't words. */
export function withoutBuyers(text: string, buyers: readonly string[], instead = ''): string {
  const words = wordsOf(text);
  const out = [...new Set(buyers)].flatMap((buyer): [number, number][] => {
    const [first, ...others] = wordsOf(buyer);
    if (!first) return [];
    const whole = others.length > 0 ? wholeNames(words, plain(buyer)) : [];
    const isName = first.plain.length >= 3 && !isAlias(buyer) && !NAMES_THAT_ARE_WORDS.has(first.plain);
    const single = words.filter(
      ({ text, plain }) =>
        isName && /^\p{Lu}/u.test(text) && (plain === first.plain || plain === `${first.plain}s`),
    );
    return [...whole, ...single.map(({ from, to }): [number, number] => [from, to])];
  });
  return out
    .reduce(
      (left, [from, to]) => `${left.slice(0, from)}${'\0'.repeat(to - from)}${left.slice(to)}`,
      text.replaceAll('\0', ' '),
    )
    .replace(/\0+/g, instead)
    .replace(/ {2,}/g, ' ');
}

/** Whether a text names a buyer: by the full name in any letters, or by the first name with a capital letter. */
export function namesBuyer(text: string, buyers: readonly string[]): boolean {
  const words = wordsOf(text);
  const capitals = new Set(
    words.filter(({ text }) => /^\p{Lu}/u.test(text)).map(({ text }) => plain(text.replace(/['’]s$/, ''))),
  );
  return buyers.some((buyer) => {
    const [first, ...others] = wordsOf(buyer);
    if (!first) return false;
    if (others.length > 0 && wholeNames(words, plain(buyer)).length > 0) return true;
    return first.plain.length >= 3 && !isAlias(buyer) && capitals.has(first.plain);
  });
}

/** First names that a plan may well begin a sentence or a product's name with. */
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
