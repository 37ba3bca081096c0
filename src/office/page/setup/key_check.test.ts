import { beforeEach, expect, test } from 'vitest';
import type { Fields, Result } from '../../../base/core/result.js';
import { createKeyCheck } from './key_check.js';

const KEY = 'k'.repeat(20);
let answers: ((answer: Result<Fields>) => void)[];
let waiting: (() => void) | null;
let saved: string[];
let line: string;
let good: boolean;
let counted: string[];

const make = () =>
  createKeyCheck({
    test: () => new Promise((resolve) => answers.push(resolve)),
    isSaved: (id) => saved.includes(id),
    show: (message) => (line = message),
    good: (isGood) => (good = isGood),
    count: (event) => counted.push(event),
    wait: (_ms, then) => {
      waiting = then;
      return 1;
    },
    cancel: () => (waiting = null),
  });

const settled = () => new Promise((done) => setTimeout(done));

beforeEach(() => {
  [answers, saved, counted, waiting] = [[], [], [], null];
});

test('a working key enables "Next" until the next keystroke', async () => {
  const check = make();
  check.use('anthropic');
  check.typed(` ${KEY} `);
  waiting!();
  answers[0]!({ ok: true });
  await settled();
  expect([good, check.key(), line]).toEqual([true, KEY, '✓ Connected. Your agents can work with Claude.']);
  check.typed(`${KEY}x`);
  expect([good, check.key()]).toEqual([false, '']);
});

test('the result for an earlier key or another provider is ignored', async () => {
  const check = make();
  check.use('gemini');
  check.typed(KEY);
  waiting!();
  check.typed(`${KEY}y`);
  answers[0]!({ ok: true });
  await settled();
  expect(good).toBe(false);
  waiting!();
  check.use('openai');
  answers[1]!({ ok: true });
  await settled();
  expect([good, check.key(), counted]).toEqual([false, '', []]);
});

test('a key that is too short is not tested', () => {
  const check = make();
  check.use('gemini');
  check.typed('k'.repeat(19));
  waiting!();
  expect([answers.length, line]).toEqual([0, 'That looks too short. Make sure you copied the whole key.']);
});

test('a saved key is enough, also after the field was emptied again', () => {
  saved = ['anthropic'];
  const check = make();
  check.use('anthropic');
  expect(good).toBe(true);
  check.typed('x');
  check.typed('');
  waiting!();
  expect([good, line]).toEqual([
    true,
    '✓ A Claude key is already saved. Click Next, or paste a new key to replace it.',
  ]);
});

test.each([
  [
    { error: 'Gemini refused that key. Check it in Settings.', why: 'rejected' },
    'Gemini refused that key. Check that you copied the whole key, with no extra spaces.',
    'setup:key-fail:gemini:rejected',
  ],
  [{ error: 'No internet.', why: 'offline' }, 'No internet.', 'setup:key-fail:gemini:offline'],
])('a failed test says what to do (%o)', async (answer, message, event) => {
  const check = make();
  check.use('gemini');
  check.typed(KEY);
  waiting!();
  answers[0]!({ ok: false, ...answer });
  await settled();
  expect([good, line, counted]).toEqual([false, message, [event]]);
});
