import { expect, test } from 'vitest';
import { engineLook } from './engine_line.js';
import { creditLine, keyTestLine } from './key_test.js';

test.each([
  ['a refused key', { ok: false as const, error: 'That key was refused.' }, 'That key was refused.'],
  ['a good key', { ok: true as const }, 'Key works. Your agents can use Gemini.'],
  [
    'a good key while Gemini is silent',
    { ok: true as const, keyOnly: true, note: '' },
    "Your key works. Gemini isn't answering right now. Try a task in a few minutes.",
  ],
  [
    'another model that answered',
    { ok: true as const, model: 'gemini-3.5-flash-lite', from: 'gemini-3.8-flash', why: 'day' },
    "Key works. Gemini 3.8 Flash has used up today's allowance, so your agents use Gemini 3.5 Flash-Lite until it's back.",
  ],
  [
    'a model that has ended',
    { ok: true as const, model: 'gpt-5.6-luna', from: 'gpt-5-mini', why: 'gone' },
    "Key works. GPT-5 mini isn't available anymore, so your agents use GPT-5.6 Luna.",
  ],
])('the key test tells of %s', (_what, answer, line) => {
  expect(keyTestLine('gemini', answer)).toBe(line);
});

test('a key test shows the credit balance if there is one', () => {
  expect(creditLine('meshy', { ok: true, balance: 95 })).toBe(
    'Key works. Balance: 95 credits (about 3 models).',
  );
  expect(creditLine('tripo', { ok: true })).toBe('Key works.');
});

test("the engine's line understands both a status and a progress event", () => {
  expect(engineLook({ state: 'downloading', pct: 12, mb: 48, total: 400 })).toEqual({
    text: 'Setting up the 3D engine: 12% (48 of 400 MB). You can keep working.',
    error: false,
    button: '',
    bar: 12,
  });
  expect(engineLook({ found: true, engine: { state: 'error' } }, 'D:\\Models')).toMatchObject({
    text: '3D engine: ready. Models are saved in D:\\Models.',
    error: false,
    button: '',
  });
  expect(engineLook({ found: false, engine: { state: 'error', error: 'No space.' } })).toMatchObject({
    text: "The 3D engine couldn't be set up: No space.",
    error: true,
    button: 'Try again',
  });
  expect(engineLook({ found: true, engine: { state: 'failing' } })).toMatchObject({
    text: expect.stringContaining("doesn't start"),
    error: true,
    button: 'Set up the 3D engine now',
  });
  expect(engineLook({ found: false, engine: { state: 'idle' } }).text).toContain('about 400 MB');
});
