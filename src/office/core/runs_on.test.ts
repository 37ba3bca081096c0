import { expect, test } from 'vitest';
import type { ProviderId } from '../../ai/core/providers.js';
import { runsOn } from './runs_on.js';

test.each<[own: string, main: ProviderId, keys: string[], img: boolean, runs: string]>([
  ['deepseek', 'anthropic', ['anthropic'], false, 'anthropic'],
  ['deepseek', 'anthropic', ['anthropic', 'deepseek'], false, 'deepseek'],
  ['mistral', 'anthropic', ['mistral'], false, 'anthropic'],
  ['', 'grok', [], false, 'grok'],
  ['anthropic', 'anthropic', ['anthropic', 'gemini'], true, 'gemini'],
  ['gemini', 'openai', ['openai', 'gemini'], true, 'gemini'],
  ['', 'deepseek', ['deepseek', 'openai'], true, 'openai'],
  ['', 'anthropic', [], true, 'openai'],
])('an agent set to "%s", main %s, keys %j, pictures %s, runs on %s', (own, main, keys, img, runs) => {
  const saved = Object.fromEntries(keys.map((key) => [key, true]));
  expect(runsOn({ provider: own as ProviderId, img }, main, saved)).toBe(runs);
});
