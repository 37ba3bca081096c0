// Learns from sentences how to tell people from things that are called like them, and addresses from numbers of things,
// for what look-ups leave out: `npm run names`. In names/sentences.txt "{jack}" is somebody, "[jack russell]" isn't,
// "<12 oak>" is where somebody lives, "…" stands for any question, and what follows "? " is typed to be searched. A look-up
// that goes wrong is mended there, by a few sentences of its kind. It first learns without some of them, by which it then
// chooses how sure it has to be, and tells how often look-ups go wrong.
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { readLexicon, WEIGHTS } from '../src/research/back/lexicon.js';
import { SORTS } from '../src/research/core/addresses.js';
import { struckOut, type Learned } from '../src/research/core/people.js';
import { CLUES, cluesOf, cut, GONE, isSign, SEARCH, UNIT, wordsOf } from '../src/research/core/words.js';

const lexicon = readLexicon();
const readList = (name: string) => readFileSync(join(import.meta.dirname, 'names', name), 'utf8').trim();
const sentences = readList('sentences.txt')
  .split('\n')
  .map((line) => line.replace(/^\? (.*)/, `${SEARCH}$1${SEARCH}`));
const isSearch = (line: string) => line.startsWith(SEARCH);
const [streets, rues, streetsAbroad] = readList('streets.txt')
  .split(/(?:^#.*\n)+/m)
  .filter(Boolean)
  .map((list) => list.trim().split(/,\s+/));

/** What it learns from. */
function lessonOf(lines: readonly string[]) {
  const whole = lines.filter((line) => !line.includes('…'));
  const questions = whole.filter((line) => !/[{<]/.test(line) && !isSearch(line));
  const things = lines.flatMap((line) =>
    Array.from(line.matchAll(/\[([^\]]+)\]/g), (thing) => thing[1]!.toLowerCase()),
  );
  return {
    whole,
    questions,
    longQuestions: questions.filter((line) => line.split(' ').length > 5),
    parts: lines.filter((line) => line.includes('…')),
    things: [...lexicon.things, ...things],
  };
}

/** Neighbors are of one kind, so they are held back together. */
const linesOf = (...which: number[]) => sentences.filter((_, i) => which.includes(Math.floor(i / 20) % 10));
let lesson = lessonOf(linesOf(0, 1, 2, 3, 5, 6, 8));

const firstNames = [...lexicon.firstNames];
const lastNames = [...lexicon.names];
const firstNamesThatAreWords = firstNames.filter(lexicon.isWord);
const lastNamesThatAreWords = lastNames.filter(lexicon.isWord);
/** "Austin", "Chelsea" */
const firstNamesOfThings = firstNames.filter((name) => lexicon.things.has(name));

/** The same each time, so that the weights only change with the sentences. */
let seed = 7;
const random = () => (seed = (seed * 48271) % 0x7fffffff) / 0x7fffffff;
const oneOf = <T>(all: ArrayLike<T>): T => all[Math.floor(random() * all.length)]!;
const shuffled = <T>(all: T[]): T[] => {
  for (let i = all.length - 1; i > 0; i--) {
    const j = Math.floor(random() * (i + 1));
    [all[i], all[j]] = [all[j]!, all[i]!];
  }
  return all;
};

const SYLLABLES =
  'ba bri cal cor da du el fa gor ha il ja kel lo mi mor na no per qui ra sho ta va wi xo ya zen'.split(' ');
/** A name or a make that stands in no list. */
const made = () => Array.from({ length: 3 }, () => oneOf(SYLLABLES)).join('') + oneOf(['', 'n', 'x', 'r']);

/** One of these, each with its chance. */
function pick(chances: readonly (readonly [chance: number, make: () => string])[]): string {
  let rest = random();
  return (chances.find(([chance]) => (rest -= chance) < 0) ?? chances[0]!)[1]();
}
const someFirstName = () =>
  pick([
    [0.54, () => oneOf(firstNames)],
    [0.08, () => oneOf(firstNamesOfThings)],
    [0.22, () => oneOf(firstNamesThatAreWords)],
    [0.08, () => oneOf(lastNames)],
    [0.08, made],
  ]);
/** "Bart de Wit" */
const PARTICLES = ['de', 'van', 'van der', 'van den', 'von', 'de la', 'del', 'da', 'di', 'el', 'al', 'st.'];
const someLastName = () =>
  pick([
    [0.46, () => oneOf(lastNames)],
    [0.04, () => `${oneOf(PARTICLES)} ${oneOf(lastNames)}`],
    [0.3, () => oneOf(lastNamesThatAreWords)],
    [0.2, made],
  ]);
const someThing = () =>
  pick([
    [0.37, () => oneOf(lesson.things)],
    [0.12, () => oneOf(firstNamesThatAreWords)],
    [0.2, () => oneOf(lastNames)],
    [0.08, () => oneOf(firstNames)],
    [0.08, () => oneOf(lastNamesThatAreWords)],
    [0.15, made],
  ]);

const someTown = () =>
  pick([
    [0.4, () => oneOf(lastNames)],
    [0.3, () => oneOf(lesson.things)],
    [0.3, () => made() + oneOf(['', 'ton', 'ville', 'field', 'ford'])],
  ]);

const digits = (length: number) =>
  Array.from({ length }, (_, i) => Math.floor(random() * (i ? 10 : 9)) + (i ? 0 : 1)).join('');
/** Now and then it looks like a year. */
const year = () => oneOf(['19', '20', '20']) + digits(2);
const houseNumber = () =>
  pick([
    [0.91, () => digits(oneOf([1, 2, 2, 2, 3, 3, 3, 4, 4, 4, 5]))],
    [0.04, year],
    [0.05, () => digits(2) + oneOf('abc')],
  ]);
const someStreet = () =>
  pick([
    [0.4, () => oneOf(streets!)],
    // "14 salem"
    [0.05, () => oneOf(lesson.things)],
    [0.2, () => oneOf(lastNames)],
    [0.1, () => oneOf(lastNamesThatAreWords)],
    [0.1, () => oneOf(firstNames)],
    [0.12, made],
    [0.03, () => `${oneOf([2, 4, 5, 6, 7, 8, 9, 11, 14, 20, 35, 46])}th`],
  ]);
const sorts = SORTS.split(' ');
const ROOMS = ['apt', 'apt', 'unit', 'suite', 'flat'];
const mostly = (chance: number, make: () => string) => (random() < chance ? make() : '');
/** An address of the same kind: "12 oak", "12 rue du bac", "lindenweg 12". */
function homeLike(given: string): string {
  const rue = /^\d+(?: bis)? (rue|avenue|cours|place|quai|chemin|allée|bd|route|impasse) /i.exec(given)?.[1];
  if (rue)
    return `${houseNumber()} ${random() < 0.5 ? 'rue' : rue} ${random() < 0.7 ? oneOf(rues!) : oneOf(lastNames)}`;
  // "on ridgeview", "at deer hollow"
  if (/^\p{L}+(?: \p{L}+)?$/u.test(given) && !/str(?:aße)?$/i.test(given))
    return oneOf(streets!) + (given.includes(' ') ? ` ${oneOf(sorts)}` : '');
  if (/\p{L}\D* \d+\w?$/u.test(given) && !/\b(?:apt|suite|highway|road|box|h|hwy|unit|flat)\b/.test(given))
    return `${oneOf(streetsAbroad!)} ${houseNumber()}`;
  if (!/^\d+\w? \p{L}+(?: \p{L}+)?$/u.test(given))
    return given.replace(/\d+/g, ({ length }) => digits(length));
  const side = mostly(0.1, () => `${oneOf('nsew')} `);
  const second = mostly(0.16, () => ` ${oneOf(streets!)}`);
  const sort = mostly(0.35, () => ` ${oneOf(sorts)}`);
  const room = mostly(0.06, () => `${oneOf([' ', ', '])}${oneOf(ROOMS)} ${digits(1)}`);
  return `${houseNumber()} ${side}${someStreet()}${second}${sort}${room}`;
}

/** Words that name no street. */
const otherWords = lesson.questions
  .join(' ')
  .match(/\b[a-z]{4,}\b/g)!
  .filter((word) => !streets!.includes(word));
const plurals = otherWords.filter((word) => /[^sui]s$/.test(word));
/** "12 chairs", "40 yard dumpster" */
const quantities = lesson.questions.flatMap((line) => line.match(/\b\d+ \p{Ll}+(?: \p{Ll}+)?/gu) ?? []);
/** The same with other numbers, of other things. */
const withOtherNumbers = (text: string) =>
  text
    .replace(/(?<=\b\d+ )\p{Ll}{3,}\b/gu, (thing) =>
      random() < 0.7 ? thing : oneOf(random() < 0.5 ? plurals : otherWords),
    )
    .replace(/\b\d+\b/g, (number) => {
      if (/^(?:19|20)\d\d$/.test(number)) return year();
      return random() < 0.6 ? digits(number.length) : number;
    });

const withCapitals = (text: string) =>
  text.replace(/(?<![\p{L}'’])\p{Ll}(?=\p{L}{2})/gu, (letter) => letter.toUpperCase());

/** Owners type names in small letters as often as with capitals. */
const typed = (line: string) =>
  pick([
    [0.4, () => (isSearch(line) ? withCapitals(line) : line)],
    [0.15, () => line.toLowerCase()],
    [0.2, () => line.toLowerCase().replaceAll("}'s", '}s')],
    [0.22, () => line.replace(/[{[<][^}\]>]+|^\p{Ll}{3}/gu, withCapitals)],
    [0.03, () => line.replace(/\{[^}]+/g, (name) => name.toUpperCase())],
  ]);

type Span = [from: number, to: number];
interface Sentence {
  text: string;
  people: Span[];
  homes: Span[];
}

/** The sentence, or the same about others. */
function read(line: string, isAboutOthers = false): Sentence {
  const people: Span[] = [];
  const homes: Span[] = [];
  let text = '';
  let at = 0;
  const between = (to?: number) => {
    const plain = line.slice(at, to);
    text += isAboutOthers ? withOtherNumbers(plain) : plain;
  };
  for (const { 0: all, 1: person, 2: thing, 3: home, index } of line.matchAll(
    /\{([^}]+)\}|\[([^\]]+)\]|<([^>]+)>/g,
  )) {
    const given = person ?? thing ?? home!;
    const like = (other: string) => {
      if (/\p{Lu}{2}/u.test(given) && !/\p{Ll}/u.test(given)) return other.toUpperCase();
      return /(?<!\p{L})\p{Lu}/u.test(given) ? withCapitals(other) : other;
    };
    between(index);
    at = index + all.length;
    const from = text.length;
    let names = 0;
    if (!isAboutOthers) text += given;
    else if (thing) text += like(someThing());
    // Of two that stand in the same place, the words behind the number tell which is an address.
    else if (home && random() < 0.25) {
      text += withOtherNumbers(oneOf(quantities));
      continue;
    } else if (home) text += like(homeLike(home));
    else
      text += given
        .replace(/[\p{L}'’-]{2,}/gu, () => like(names++ ? someLastName() : someFirstName()))
        .replace(/(?<= )\p{Ll}$/u, () => oneOf('bcdfghjklmnprstvw'));
    if (person) people.push([from, text.length]);
    if (home) homes.push([from, text.length]);
    if (home && isAboutOthers && !/^(?:,| in )/.test(line.slice(at)) && random() < 0.15)
      text += `, ${like(someTown())}`;
  }
  between();
  return { text, people, homes };
}

/** Streets are many, and told by fewer sentences. */
const copiesOf = (line: string, ofHomes: boolean) =>
  isSearch(line) ? 12 : !ofHomes ? 2 : /<[^>]*\d/.test(line) ? 16 : /[<\d]/.test(line) ? 4 : 1;
const times = (count: number, make: () => Sentence) => Array.from({ length: count }, make);
const corpus = (ofHomes: boolean): Sentence[] => [
  ...lesson.whole.flatMap((line) =>
    /[{[<\d]/.test(line)
      ? [read(line), ...times(copiesOf(line, ofHomes), () => read(typed(line), true))]
      : read(typed(line)),
  ),
  ...lesson.parts.flatMap((line) =>
    times(2 * copiesOf(line, ofHomes), () => {
      const question = oneOf(lesson.longQuestions).replace(/[.?!]$/, '');
      return read(typed(line.replace('…', question)), true);
    }),
  ),
];

interface Example {
  clues: number[];
  isOne: boolean;
}
function examplesOf(text: string, spans: readonly Span[], withSigns = false): Example[] {
  const words = wordsOf(text, lexicon);
  let isOne = false;
  return words.map(({ small, from, to }, i) => {
    const clues = cluesOf(words, i, isOne);
    // "olivers" is one word.
    isOne = isSign(small)
      ? withSigns && spans.some(([start, end]) => start < from && to <= end)
      : spans.some(([start, end]) => start <= from && to <= end + 1);
    return { clues, isOne };
  });
}
const peopleIn = ({ text, people, homes }: Sentence) => {
  const left = homes.reduce((all, [from, to]) => cut(all, from, to, GONE.address), text);
  return examplesOf(left, people);
};
const homesIn = ({ text, homes }: Sentence) =>
  /\d/.test(text) || homes.length || random() < 0.6 ? examplesOf(text, homes, true) : [];

const ROUNDS = 20;
/**
 * Logistic regression with a step of its own for each clue (Adagrad), each round about others. The later rounds' mean
 * depends less on whom they were about.
 */
function learn(ofHomes: boolean): Int8Array {
  seed = 7;
  const weights = new Float64Array(CLUES);
  const steps = new Float64Array(CLUES);
  const sums = new Float64Array(CLUES);
  for (let round = 1; round <= ROUNDS; round++) {
    for (const { clues, isOne } of shuffled(corpus(ofHomes).flatMap(ofHomes ? homesIn : peopleIn))) {
      const sum = clues.reduce((all, clue) => all + weights[clue]!, 0);
      const wrong = 1 / (1 + Math.exp(-sum)) - Number(isOne);
      if (Math.abs(wrong) < 0.001) continue;
      for (const clue of clues) {
        const slope = wrong + 0.01 * weights[clue]!;
        steps[clue]! += slope ** 2;
        weights[clue]! -= (0.1 * slope) / Math.sqrt(steps[clue]! + 0.0001);
      }
    }
    if (round > ROUNDS / 2) for (const [clue, weight] of weights.entries()) sums[clue]! += weight;
  }
  const mean = (sum: number) => Math.round((sum / (ROUNDS / 2)) * UNIT);
  return Int8Array.from(sums, (sum) => Math.max(-127, Math.min(127, mean(sum))));
}
const weights = () => ({ people: learn(false), addresses: learn(true) });

/** Each sentence as it stands, and the same about others. */
const trialsOf = (lines: readonly string[]) =>
  lessonOf(lines).whole.flatMap((line) => [read(line), read(typed(line), true)]);

/** How many names and addresses go out, also in part, and how many plain questions lose words. */
function tryOn(sentences: readonly Sentence[], learned: Learned) {
  const found = { names: 0, passed: 0, questions: 0, lost: 0 };
  for (const { text, people, homes } of sentences) {
    const left = struckOut(text, lexicon, learned);
    const secrets = [...people, ...homes];
    found.names += secrets.length;
    found.passed += secrets.filter(([from, to]) => /[\p{L}\d]{2}/u.test(left.slice(from, to))).length;
    if (secrets.length) continue;
    found.questions++;
    if (left !== text) found.lost++;
  }
  return found;
}

/** The clue that every word has. */
const EVERY = cluesOf([], 0, false)[0]!;
/** With less to speak for a name or an address, a word is taken for one. */
function surer(learned: Learned, by: number): Learned {
  const more = (weights: Learned['people']) =>
    Int8Array.from(weights, (weight, clue) => (clue === EVERY ? weight + by : weight));
  return { people: more(learned.people), addresses: more(learned.addresses) };
}

/** So many of the names and addresses may go out. The fewer they are, the more plain questions lose words. */
const MOST_PASS = 0.07;
const first = weights();
const forLimit = trialsOf(linesOf(4, 7));
const by = Array.from({ length: 16 }, (_, i) => (i * UNIT) / 4).find((more) => {
  const { names, passed } = tryOn(forLimit, surer(first, more));
  return passed < MOST_PASS * names;
})!;
const { names, passed, questions, lost } = tryOn(trialsOf(linesOf(9)), surer(first, by));
const share = (some: number, all: number) => `${some} of ${all} (${((100 * some) / all).toFixed(1)}%)`;
console.log(
  `Of sentences that it didn't learn from, ${share(passed, names)} names and addresses pass, and ${share(lost, questions)} plain questions lose words.`,
);

lesson = lessonOf(sentences);
const { people, addresses } = surer(weights(), by);
const both = new Int8Array(2 * CLUES);
both.set(people);
both.set(addresses, CLUES);
writeFileSync(WEIGHTS, both);
console.log(`Learned from ${sentences.length} sentences.`);
