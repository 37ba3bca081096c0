import { expect, it } from 'vitest';
import type { AgentJob } from '../../office/core/job.js';
import type { TeamEntry } from '../../office/core/state.js';
import { questionsOf, wants } from './wants.js';

const job = (task: string, more: Partial<AgentJob> = {}): AgentJob => ({ task, files: [], ...more });
const agent = (role: string, more: Partial<TeamEntry> = {}): TeamEntry => ({
  name: 'Ann',
  role,
  instr: '',
  web: false,
  t3d: false,
  budget: 0,
  provider: '',
  ...more,
});
const researcher = agent('Market Researcher');
const writer = agent('Bookkeeper');
const writerByHand = agent('Bookkeeper', { research: true });
const LATEST = 'Plan the week around the latest regulations';

it.each([
  ['Vase ideas.', researcher, {}, false],
  ['Vase ideas!!', researcher, {}, true],
  ['Write a thank-you note to our new customer', researcher, {}, false],
  ['Write a thank-you note for our best supplier', researcher, {}, true],
  ['Summarize this meeting for me', researcher, {}, false],
  ['Summarize what buyers like', researcher, {}, true],
  ['Plan our year 2027 at the stand', writerByHand, {}, true],
  ['Plan the week', writerByHand, {}, false],
  [LATEST, writerByHand, {}, true],
  [LATEST, writer, {}, false],
  [LATEST, writer, { research: true }, true],
  [LATEST, agent('Market Researcher', { research: false }), {}, false],
  [LATEST, agent('Market Researcher', { research: true, img: true }), { research: true }, false],
  [LATEST, researcher, { meshy: true }, false],
])('looks up "%s"', (task, who, more, expected) => {
  expect(wants(who, job(task, more))).toBe(expected);
});

it('asks a task’s own questions, at most three, else the whole task', () => {
  const asked = [
    '1. What does a vase cost?',
    ' - Which glaze is safe? ',
    '• Who sells clay near us?',
    'And what now, Ann?',
  ];
  expect(questionsOf(job(`Please answer:\n${asked.join('\n')}`))).toEqual([
    'What does a vase cost?',
    'Which glaze is safe?',
    'Who sells clay near us?',
  ]);
  expect(questionsOf(job('Hi!\n1. What does a vase cost?'))).toEqual(['Hi!\n1. What does a vase cost?']);
  expect(questionsOf(job('x', { rsQuestions: ['a', 'b', 'c', 'd'] }))).toEqual(['a', 'b', 'c']);
});
