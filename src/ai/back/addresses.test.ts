import { afterEach, expect, it, vi } from 'vitest';
import { PROVIDERS } from '../core/providers.js';
import { base, setPackaged } from './addresses.js';

afterEach(() => {
  vi.unstubAllEnvs();
  setPackaged(true);
});

it('knows where the real services are: no stand-in would notice', () => {
  const more = ['perplexity', 'researchGemini', 'tripo', 'meshy'] as const;
  expect([...PROVIDERS, ...more].map(base)).toEqual([
    'https://api.anthropic.com',
    'https://api.openai.com/v1',
    'https://generativelanguage.googleapis.com/v1beta/openai',
    'https://api.x.ai/v1',
    'https://api.deepseek.com',
    'https://api.perplexity.ai',
    'https://generativelanguage.googleapis.com/v1beta',
    'https://openapi.tripo3d.ai',
    'https://api.meshy.ai',
  ]);
});

it('sends an owner’s key where the environment says only in a developer’s copy', () => {
  vi.stubEnv('PLM_OPENAI', 'http://127.0.0.1:9');
  expect(base('openai')).toBe('https://api.openai.com/v1');
  setPackaged(false);
  expect(base('openai')).toBe('http://127.0.0.1:9');
});
