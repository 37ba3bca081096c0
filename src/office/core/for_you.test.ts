import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { forYou } from './for_you.js';

/** «…» is for the owner alone, ‹…› for nobody: the rest is what a customer may read. Behind the name may stand the task. */
const ANSWERS = readFileSync(new URL('fixtures/answers.txt', import.meta.url), 'utf8')
  .split(/^=== /m)
  .slice(1)
  .map((one) => [one.slice(0, one.indexOf('\n')), one.slice(one.indexOf('\n') + 1).trim()] as const);

const wordsOf = (text: string) =>
  text
    .replace(/^[ \t]*-{3,}$/gm, '')
    .split(/\s+/)
    .filter(Boolean)
    .join(' ');

test.each(ANSWERS)('%s', (habit, marked) => {
  const { work, notes } = forYou(marked.replace(/[«»‹›]/g, ''), habit.split(' | ')[1]);
  expect(wordsOf(work)).toBe(wordsOf(marked.replace(/«[^»]*»|‹[^›]*›/g, '')));
  for (const [, line = '', note = ''] of marked.matchAll(/(.*)«([^»]*)»/g)) {
    // A mark within a line: the owner is told the line.
    const words = line
      ? line.split('«', 1)[0]!
      : note
          .replace(/\n-{3,}$/, '')
          .split(/\n|\*\*|: /)
          .at(-1)!;
    expect(notes).toContain(words.replace(/^[->*_|\s]+|[>*_)|\s]+$/g, '').split(' |')[0]);
  }
  expect(notes === '').toBe(!marked.includes('«'));
});

test.each([
  ['For you:\nNothing to send yet', 'For you:\nNothing to send yet', ''],
  ['Dear Jo\n\nFor you:\n', 'Dear Jo', ''],
  ['A gift\nFor you:\na mug\n\nFor you:\nA gap', 'A gift\nFor you:\na mug', 'A gap'],
  ['Run:\n```\na\n\n\nb\n```\n\n\nFor you: A gap', 'Run:\n```\na\n\n\nb\n```', 'A gap'],
])('%j', (text, work, notes) => {
  expect(forYou(text)).toEqual({ work, notes });
});

test('a post names no sources, unless they were asked for', () => {
  const post = 'Terracotta is back [1][2]. Come and see ours!\n\nSources:\n1. https://clay.example';
  const task = 'Write an Instagram post about the latest clay trends';
  expect(forYou(post, task)).toEqual({
    work: 'Terracotta is back. Come and see ours!',
    notes: 'Sources:\n1. https://clay.example',
  });
  const others = [
    `${task} and name your sources`,
    'What are the latest clay trends?',
    'Make a table of competitor listings',
  ];
  for (const other of others) expect(forYou(post, other).work).toBe(post);
});
