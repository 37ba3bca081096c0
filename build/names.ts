// Learns from sentences how to tell people from things that are called like them, for what look-ups leave out:
// `npm run names`. In names/sentences.txt "{jack}" is somebody, "[jack russell]" isn't, and "…" stands for
// any question. A look-up that goes wrong is mended there, by a few sentences of its kind.
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { readLexicon, WEIGHTS } from '../src/research/back/lexicon.js';
import { withoutAddresses } from '../src/research/core/addresses.js';
import { CLUES, cluesOf, isSign, UNIT, wordsOf } from '../src/research/core/people.js';

const lexicon = readLexicon();
const sentences = readFileSync(join(import.meta.dirname, 'names', 'sentences.txt'), 'utf8')
  .trim()
  .split('\n');
const whole = sentences.filter((line) => !line.includes('…'));
const questions = whole.filter((line) => !line.includes('{'));
const parts = sentences.filter((line) => line.includes('…'));
const things = [
  ...lexicon.things,
  ...sentences.flatMap((line) =>
    Array.from(line.matchAll(/\[([^\]]+)\]/g), (thing) => thing[1]!.toLowerCase()),
  ),
];

const firstNames = [...lexicon.firstNames];
const lastNames = [...lexicon.names];
const firstNamesThatAreWords = firstNames.filter(lexicon.isWord);
const lastNamesThatAreWords = lastNames.filter(lexicon.isWord);
/** "Austin", "Chelsea" */
const firstNamesOfThings = firstNames.filter((name) => lexicon.things.has(name));

/** The same on each run, so that the weights only change with the sentences. */
let seed = 7;
const random = () => (seed = (seed * 48271) % 0x7fffffff) / 0x7fffffff;
const oneOf = <T>(all: readonly T[]): T => all[Math.floor(random() * all.length)]!;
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
const someLastName = () =>
  pick([
    [0.5, () => oneOf(lastNames)],
    [0.3, () => oneOf(lastNamesThatAreWords)],
    [0.2, made],
  ]);
const someThing = () =>
  pick([
    [0.37, () => oneOf(things)],
    [0.12, () => oneOf(firstNamesThatAreWords)],
    [0.2, () => oneOf(lastNames)],
    [0.08, () => oneOf(firstNames)],
    [0.08, () => oneOf(lastNamesThatAreWords)],
    [0.15, made],
  ]);

const withCapitals = (text: string) =>
  text.replace(/(?<![\p{L}'’])\p{Ll}(?=\p{L}{2})/gu, (letter) => letter.toUpperCase());

/** Owners type names in small letters as often as with capitals. */
const typed = (line: string) =>
  pick([
    [0.4, () => line],
    [0.15, () => line.toLowerCase()],
    [0.2, () => line.toLowerCase().replaceAll("}'s", '}s')],
    [0.25, () => line.replace(/[{[][^}\]]+|^\p{Ll}{3}/gu, withCapitals)],
  ]);

interface Sentence {
  text: string;
  people: [from: number, to: number][];
}

/** The sentence, or the same about others. */
function read(line: string, isAboutOthers = false): Sentence {
  const people: Sentence['people'] = [];
  let text = '';
  let at = 0;
  for (const { 0: all, 1: person, 2: thing, index } of line.matchAll(/\{([^}]+)\}|\[([^\]]+)\]/g)) {
    const given = person ?? thing!;
    const like = (other: string) => (/^\p{Lu}/u.test(given) ? withCapitals(other) : other);
    text += line.slice(at, index);
    at = index + all.length;
    const from = text.length;
    let names = 0;
    if (!isAboutOthers || (person && /\d/.test(person))) text += given;
    else if (thing) text += like(someThing());
    else text += given.replace(/[\p{L}'’-]{2,}/gu, () => like(names++ ? someLastName() : someFirstName()));
    if (person) people.push([from, text.length]);
  }
  return { text: text + line.slice(at), people };
}

const COPIES = 2;
const times = (count: number, make: () => Sentence) => Array.from({ length: count }, make);
const corpus = (): Sentence[] => [
  ...whole.flatMap((line) =>
    /[{[]/.test(line) ? [read(line), ...times(COPIES, () => read(typed(line), true))] : read(typed(line)),
  ),
  ...parts.flatMap((line) =>
    times(2 * COPIES, () => {
      const question = oneOf(questions).replace(/[.?!]$/, '');
      return read(typed(line.replace('…', question)), true);
    }),
  ),
];

const examplesIn = ({ text, people }: Sentence) => {
  const words = wordsOf(withoutAddresses(text), lexicon);
  let isPerson = false;
  return words.map(({ small, from, to }, i) => {
    const clues = cluesOf(words, i, isPerson);
    // "olivers" is one word.
    isPerson = !isSign(small) && people.some(([start, end]) => start <= from && to <= end + 1);
    return { clues, isPerson };
  });
};

// Logistic regression with a step of its own for each clue (Adagrad), each round about other people. The later rounds'
// mean depends less on whom they were about.
const ROUNDS = 14;
const weights = new Float64Array(CLUES);
const steps = new Float64Array(CLUES);
const sums = new Float64Array(CLUES);
for (let round = 1; round <= ROUNDS; round++) {
  for (const { clues, isPerson } of shuffled(corpus().flatMap(examplesIn))) {
    const sum = clues.reduce((all, clue) => all + weights[clue]!, 0);
    // A name that goes out is worse than a word that stays behind.
    const wrong = (1 / (1 + Math.exp(-sum)) - Number(isPerson)) * (isPerson ? 2 : 1);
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
writeFileSync(
  WEIGHTS,
  Int8Array.from(sums, (sum) => Math.max(-127, Math.min(127, mean(sum)))),
);
console.log(`Learned from ${sentences.length} sentences.`);
