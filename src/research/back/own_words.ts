import { RULES } from '../../base/core/markets.js';
import { trendQuestions } from '../../bizmgr/core/trends.js';
import { LIBRARY } from '../../office/core/library/index.js';
import { STARTER } from '../../office/core/templates/index.js';
import { MATERIALS, PRINTERS } from '../../printer/core/tables.js';
import { marketQuestions } from '../core/market.js';
import { modelQuestion, modelWords } from '../core/models.js';
import { printQuestion } from '../core/print_help.js';
import { reportQuestions, TOPICS } from '../core/report.js';
import { questionsOf, READY_LOOKS } from '../core/wants.js';

/** Stands for whatever an owner types. */
const TYPED = 'typed';
const namesOf = (list: Readonly<Record<string, { name: string }>>) => [
  '',
  ...Object.values(list).map(({ name }) => name),
];

/**
 * Every question that Pelmora words itself. Add new ones here: otherwise, asked() may remove words from them that
 * look like names.
 */
const questions = () => [
  ...namesOf(PRINTERS).flatMap((printer) =>
    namesOf(MATERIALS).map((material) => printQuestion({ problem: TYPED, printer, material })),
  ),
  modelWords(TYPED),
  modelQuestion(TYPED),
  ...Object.keys(RULES).flatMap((place) => marketQuestions(TYPED, place)),
  ...TOPICS.flatMap(({ key }) => reportQuestions({ topic: key, custom: TYPED }, TYPED)),
  ...[true, false].flatMap((prints) =>
    ['', TYPED].flatMap((services) => trendQuestions({ services }, prints)),
  ),
  ...[
    ...Object.values(LIBRARY).flatMap((tasks) =>
      Object.values(tasks)
        .flat()
        .map(({ text }) => text),
    ),
    ...Object.values(STARTER).flatMap((tasks) => tasks.map(([, , text]) => text)),
  ].flatMap((text) => questionsOf({ task: text + TYPED, files: [] })),
];

let cachedWords: string[] | undefined;
/** Longest first, because some of these texts are part of longer ones. */
const ownWords = () =>
  (cachedWords ??= questions()
    .flatMap((question) => question.split(TYPED))
    .filter((words) => words.length > 9)
    .toSorted((a, b) => b.length - a.length));

/**
 * Returns the text that the owner pasted below a ready-made task whose words they had changed. Only returns short
 * texts, because longer ones are letters.
 */
function belowChanged(question: string): string {
  const [, pasted = '', task = ''] = /^"([^"?!'’]{1,50})"\. ([^]+)/.exec(question) ?? [];
  const isReady =
    READY_LOOKS.test(task) &&
    ownWords().some((words) => words.match(/.{35,}?(?= )/g)?.some((part) => question.includes(part)));
  return isReady ? pasted : '';
}

/**
 * Applies `change` to everything that the owner typed in a question. Pelmora's own words stay, because they contain
 * no names, even where they look like it.
 */
export function changeTyped(question: string, change: (typed: string) => string): string {
  const words = ownWords().find((known) => question.includes(known));
  if (!words) {
    const pasted = belowChanged(question);
    if (pasted) return `"${change(pasted)}${change(question.slice(pasted.length + 1))}`;
    return question && change(question);
  }
  return question
    .split(words)
    .map((part) => changeTyped(part, change))
    .join(words);
}
