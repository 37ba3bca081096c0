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

/** All that Pelmora asks in its own words. A new question of its own belongs here. */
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

let own: string[] | undefined;
/** The longest first: one may stand in another. */
const ownWords = () =>
  (own ??= questions()
    .flatMap((question) => question.split(TYPED))
    .filter((words) => words.length > 9)
    .toSorted((a, b) => b.length - a.length));

/** What was pasted below a ready-made task in which its owner changed some words. More than a few words are a letter. */
function belowChanged(question: string): string {
  const [, pasted = '', task = ''] = /^"([^"?!'’]{1,50})"\. ([^]+)/.exec(question) ?? [];
  const isReady =
    READY_LOOKS.test(task) &&
    ownWords().some((words) => words.match(/.{35,}?(?= )/g)?.some((part) => question.includes(part)));
  return isReady ? pasted : '';
}

/** Changes all of a question but what Pelmora itself wrote: there nobody is named, however much it looks so. */
export function changeTyped(question: string, change: (typed: string) => string): string {
  const words = ownWords().find((one) => question.includes(one));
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
