// Trains the classifier that removes people's names and addresses from web look-ups: `npm run names`.
// names/sentences.txt has its training sentences, one per line. They are marked up like this:
//   {jack}          a person's name
//   [jack russell]  another name: of a place, a breed, a brand
//   <12 oak>        an address
//   …               stands for any question
//   ? mia lopez     this line is a search query, not a sentence
// If a look-up removes too much or too little, add a few similar sentences there.
// The first training leaves some sentences out. With those it chooses how easily a word is removed, and measures how
// often look-ups go wrong. The final training uses all sentences.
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

/** Groups training sentences: `questions` contain no names and no addresses, `parts` contain "…". */
function groupsOf(lines: readonly string[]) {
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

/**
 * Returns those blocks of 20 lines whose number ends in one of the given digits. Neighboring sentences are similar,
 * so a whole block is left out of the training at once: otherwise the measured errors would look too low.
 */
const linesOf = (...which: number[]) => sentences.filter((_, i) => which.includes(Math.floor(i / 20) % 10));
let training = groupsOf(linesOf(0, 1, 2, 3, 5, 6, 8));

const firstNames = [...lexicon.firstNames];
const lastNames = [...lexicon.names];
const firstNamesThatAreWords = firstNames.filter(lexicon.isWord);
const lastNamesThatAreWords = lastNames.filter(lexicon.isWord);
/** First names that are also names of places or brands, such as "Austin" and "Chelsea". */
const firstNamesOfThings = firstNames.filter((name) => lexicon.things.has(name));

/**
 * A fixed seed makes the random choices the same in each run, so that the weights change only when the sentences do.
 */
let seed = 7;
const random = () => (seed = (seed * 48271) % 0x7fffffff) / 0x7fffffff;
const anyOf = <T>(all: ArrayLike<T>): T => all[Math.floor(random() * all.length)]!;
const shuffled = <T>(all: T[]): T[] => {
  for (let i = all.length - 1; i > 0; i--) {
    const j = Math.floor(random() * (i + 1));
    [all[i], all[j]] = [all[j]!, all[i]!];
  }
  return all;
};

const SYLLABLES =
  'ba bri cal cor da du el fa gor ha il ja kel lo mi mor na no per qui ra sho ta va wi xo ya zen'.split(' ');
/** Returns an invented name of a person or brand, which is in no list. */
const inventedName = () =>
  Array.from({ length: 3 }, () => anyOf(SYLLABLES)).join('') + anyOf(['', 'n', 'x', 'r']);

/** Calls one of the functions at random, each with its own probability. */
function pick(chances: readonly (readonly [chance: number, make: () => string])[]): string {
  let rest = random();
  return (chances.find(([chance]) => (rest -= chance) < 0) ?? chances[0]!)[1]();
}
const someFirstName = () =>
  pick([
    [0.54, () => anyOf(firstNames)],
    [0.08, () => anyOf(firstNamesOfThings)],
    [0.22, () => anyOf(firstNamesThatAreWords)],
    [0.08, () => anyOf(lastNames)],
    [0.08, inventedName],
  ]);
/** Words between a first and a last name, as in "Bart de Wit". */
const PARTICLES = ['de', 'van', 'van der', 'van den', 'von', 'de la', 'del', 'da', 'di', 'el', 'al', 'st.'];
const someLastName = () =>
  pick([
    [0.46, () => anyOf(lastNames)],
    [0.04, () => `${anyOf(PARTICLES)} ${anyOf(lastNames)}`],
    [0.3, () => anyOf(lastNamesThatAreWords)],
    [0.2, inventedName],
  ]);
const someThing = () =>
  pick([
    [0.37, () => anyOf(training.things)],
    [0.12, () => anyOf(firstNamesThatAreWords)],
    [0.2, () => anyOf(lastNames)],
    [0.08, () => anyOf(firstNames)],
    [0.08, () => anyOf(lastNamesThatAreWords)],
    [0.15, inventedName],
  ]);

const someTown = () =>
  pick([
    [0.4, () => anyOf(lastNames)],
    [0.3, () => anyOf(training.things)],
    [0.3, () => inventedName() + anyOf(['', 'ton', 'ville', 'field', 'ford'])],
  ]);

const digits = (length: number) =>
  Array.from({ length }, (_, i) => Math.floor(random() * (i ? 10 : 9)) + (i ? 0 : 1)).join('');
/** Some house numbers look like a year, as in "1984 oak". */
const year = () => anyOf(['19', '20', '20']) + digits(2);
const houseNumber = () =>
  pick([
    [0.91, () => digits(anyOf([1, 2, 2, 2, 3, 3, 3, 4, 4, 4, 5]))],
    [0.04, year],
    [0.05, () => digits(2) + anyOf('abc')],
  ]);
const someStreet = () =>
  pick([
    [0.4, () => anyOf(streets!)],
    // Streets that are named after a place, as in "14 salem".
    [0.05, () => anyOf(training.things)],
    [0.2, () => anyOf(lastNames)],
    [0.1, () => anyOf(lastNamesThatAreWords)],
    [0.1, () => anyOf(firstNames)],
    [0.12, inventedName],
    [0.03, () => `${anyOf([2, 4, 5, 6, 7, 8, 9, 11, 14, 20, 35, 46])}th`],
  ]);
const sorts = SORTS.split(' ');
const ROOMS = ['apt', 'apt', 'unit', 'suite', 'flat'];
const mostly = (chance: number, make: () => string) => (random() < chance ? make() : '');
/** Returns an invented address in the same form, such as "12 oak", "12 rue du bac" or "lindenweg 12". */
function homeLike(given: string): string {
  const rue = /^\d+(?: bis)? (rue|avenue|cours|place|quai|chemin|allée|bd|route|impasse) /i.exec(given)?.[1];
  if (rue)
    return `${houseNumber()} ${random() < 0.5 ? 'rue' : rue} ${random() < 0.7 ? anyOf(rues!) : anyOf(lastNames)}`;
  // Streets without a house number, as in "on ridgeview" and "at deer hollow".
  if (/^\p{L}+(?: \p{L}+)?$/u.test(given) && !/str(?:aße)?$/i.test(given))
    return anyOf(streets!) + (given.includes(' ') ? ` ${anyOf(sorts)}` : '');
  if (/\p{L}\D* \d+\w?$/u.test(given) && !/\b(?:apt|suite|highway|road|box|h|hwy|unit|flat)\b/.test(given))
    return `${anyOf(streetsAbroad!)} ${houseNumber()}`;
  if (!/^\d+\w? \p{L}+(?: \p{L}+)?$/u.test(given))
    return given.replace(/\d+/g, ({ length }) => digits(length));
  const side = mostly(0.1, () => `${anyOf('nsew')} `);
  const second = mostly(0.16, () => ` ${anyOf(streets!)}`);
  const sort = mostly(0.35, () => ` ${anyOf(sorts)}`);
  const room = mostly(0.06, () => `${anyOf([' ', ', '])}${anyOf(ROOMS)} ${digits(1)}`);
  return `${houseNumber()} ${side}${someStreet()}${second}${sort}${room}`;
}

/** Words from the training questions that aren't street names. */
const otherWords = training.questions
  .join(' ')
  .match(/\b[a-z]{4,}\b/g)!
  .filter((word) => !streets!.includes(word));
const plurals = otherWords.filter((word) => /[^sui]s$/.test(word));
/** Numbers with the words after them, such as "12 chairs" and "40 yard dumpster". They aren't addresses. */
const quantities = training.questions.flatMap((line) => line.match(/\b\d+ \p{Ll}+(?: \p{Ll}+)?/gu) ?? []);
/** Replaces some of the numbers, and some of the things that they count. */
const withOtherNumbers = (text: string) =>
  text
    .replace(/(?<=\b\d+ )\p{Ll}{3,}\b/gu, (thing) =>
      random() < 0.7 ? thing : anyOf(random() < 0.5 ? plurals : otherWords),
    )
    .replace(/\b\d+\b/g, (number) => {
      if (/^(?:19|20)\d\d$/.test(number)) return year();
      return random() < 0.6 ? digits(number.length) : number;
    });

const withCapitals = (text: string) =>
  text.replace(/(?<![\p{L}'’])\p{Ll}(?=\p{L}{2})/gu, (letter) => letter.toUpperCase());

/** Changes capital letters at random, because owners type names in lowercase as often as with capitals. */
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

/**
 * Reads the markup of a training sentence. With `isAboutOthers`, all names, things and addresses are replaced by
 * random ones.
 */
function parse(line: string, isAboutOthers = false): Sentence {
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
    const original = person ?? thing ?? home!;
    const like = (other: string) => {
      if (/\p{Lu}{2}/u.test(original) && !/\p{Ll}/u.test(original)) return other.toUpperCase();
      return /(?<!\p{L})\p{Lu}/u.test(original) ? withCapitals(other) : other;
    };
    between(index);
    at = index + all.length;
    const from = text.length;
    let names = 0;
    if (!isAboutOthers) text += original;
    else if (thing) text += like(someThing());
    // Sometimes a quantity such as "12 chairs" takes the address's place, so that the classifier learns to look at
    // the words after the number and not only at those before it.
    else if (home && random() < 0.25) {
      text += withOtherNumbers(anyOf(quantities));
      continue;
    } else if (home) text += like(homeLike(home));
    else
      text += original
        .replace(/[\p{L}'’-]{2,}/gu, () => like(names++ ? someLastName() : someFirstName()))
        .replace(/(?<= )\p{Ll}$/u, () => anyOf('bcdfghjklmnprstvw'));
    if (person) people.push([from, text.length]);
    if (home) homes.push([from, text.length]);
    if (home && isAboutOthers && !/^(?:,| in )/.test(line.slice(at)) && random() < 0.15)
      text += `, ${like(someTown())}`;
  }
  between();
  return { text, people, homes };
}

/**
 * How many random variations of a line to train on. Addresses get more, because they vary more than names and fewer
 * sentences contain one.
 */
const copiesOf = (line: string, ofHomes: boolean) =>
  isSearch(line) ? 12 : !ofHomes ? 2 : /<[^>]*\d/.test(line) ? 16 : /[<\d]/.test(line) ? 4 : 1;
const times = (count: number, make: () => Sentence) => Array.from({ length: count }, make);
const corpus = (ofHomes: boolean): Sentence[] => [
  ...training.whole.flatMap((line) =>
    /[{[<\d]/.test(line)
      ? [parse(line), ...times(copiesOf(line, ofHomes), () => parse(typed(line), true))]
      : parse(typed(line)),
  ),
  ...training.parts.flatMap((line) =>
    times(2 * copiesOf(line, ofHomes), () => {
      const question = anyOf(training.longQuestions).replace(/[.?!]$/, '');
      return parse(typed(line.replace('…', question)), true);
    }),
  ),
];

interface Example {
  clues: number[];
  isPart: boolean;
}
function examplesOf(text: string, spans: readonly Span[], withSigns = false): Example[] {
  const words = wordsOf(text, lexicon);
  let isPart = false;
  return words.map(({ small, from, to }, i) => {
    const clues = cluesOf(words, i, isPart);
    // A word may end one letter after the name: "{oliver}s" contains the single word "olivers".
    isPart = isSign(small)
      ? withSigns && spans.some(([start, end]) => start < from && to <= end)
      : spans.some(([start, end]) => start <= from && to <= end + 1);
    return { clues, isPart };
  });
}
const peopleIn = ({ text, people, homes }: Sentence) => {
  const withoutAddresses = homes.reduce((all, [from, to]) => cut(all, from, to, GONE.address), text);
  return examplesOf(withoutAddresses, people);
};
const homesIn = ({ text, homes }: Sentence) =>
  /\d/.test(text) || homes.length || random() < 0.6 ? examplesOf(text, homes, true) : [];

const ROUNDS = 30;
/**
 * Trains a logistic regression with Adagrad, which adapts the step size for each clue. Each round uses new random
 * names. The result is the mean of the later rounds, so that it depends less on which names came up.
 */
function learn(ofHomes: boolean): Int8Array {
  seed = 7;
  const weights = new Float64Array(CLUES);
  const steps = new Float64Array(CLUES);
  const sums = new Float64Array(CLUES);
  for (let round = 1; round <= ROUNDS; round++) {
    for (const { clues, isPart } of shuffled(corpus(ofHomes).flatMap(ofHomes ? homesIn : peopleIn))) {
      const sum = clues.reduce((all, clue) => all + weights[clue]!, 0);
      const wrong = 1 / (1 + Math.exp(-sum)) - Number(isPart);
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

/** Returns each sentence as it is written, and once more with random names. */
const testSentencesOf = (lines: readonly string[]) =>
  groupsOf(lines).whole.flatMap((line) => [parse(line), parse(typed(line), true)]);

/**
 * Counts the names and addresses that would be sent to a search service, even in part, and the plain questions that
 * would lose words.
 */
function evaluate(sentences: readonly Sentence[], learned: Learned) {
  const counts = { names: 0, sent: 0, questions: 0, lost: 0 };
  for (const { text, people, homes } of sentences) {
    const remaining = struckOut(text, lexicon, learned);
    const secrets = [...people, ...homes];
    counts.names += secrets.length;
    counts.sent += secrets.filter(([from, to]) => /[\p{L}\d]{2}/u.test(remaining.slice(from, to))).length;
    if (secrets.length) continue;
    counts.questions++;
    if (remaining !== text) counts.lost++;
  }
  return counts;
}

/** Every word has this clue, so its weight is the bias of the regression. */
const BIAS = cluesOf([], 0, false)[0]!;
/** Raises the bias, so that a word is removed on weaker evidence. */
function withBias(learned: Learned, bias: number): Learned {
  const more = (weights: Learned['people']) =>
    Int8Array.from(weights, (weight, clue) => (clue === BIAS ? weight + bias : weight));
  return { people: more(learned.people), addresses: more(learned.addresses) };
}

/** The share of names and addresses that may be sent. With a lower share, more plain questions would lose words. */
const MAX_SHARE_SENT = 0.07;
const firstWeights = weights();
const forChoosingBias = testSentencesOf(linesOf(4, 7));
const bias = Array.from({ length: 64 }, (_, i) => (i * UNIT) / 16).find((more) => {
  const { names, sent: passed } = evaluate(forChoosingBias, withBias(firstWeights, more));
  return passed < MAX_SHARE_SENT * names;
})!;
const {
  names,
  sent: passed,
  questions,
  lost,
} = evaluate(testSentencesOf(linesOf(9)), withBias(firstWeights, bias));
const share = (some: number, all: number) => `${some} of ${all} (${((100 * some) / all).toFixed(1)}%)`;
console.log(
  `Of sentences that it didn't learn from, ${share(passed, names)} names and addresses pass, and ${share(lost, questions)} plain questions lose words.`,
);

training = groupsOf(sentences);
const { people, addresses } = withBias(weights(), bias);
const output = new Int8Array(2 * CLUES);
output.set(people);
output.set(addresses, CLUES);
writeFileSync(WEIGHTS, output);
console.log(`Learned from ${sentences.length} sentences.`);
