import { afterEach, expect, it, vi } from 'vitest';
import { base, setPackaged } from './addresses.js';

afterEach(() => {
  vi.unstubAllEnvs();
  setPackaged(true);
});

it('has the right address of each real service, because tests with stand-ins would not notice a wrong one', () => {
  const real = {
    anthropic: 'https://api.anthropic.com',
    openai: 'https://api.openai.com/v1',
    gemini: 'https://generativelanguage.googleapis.com/v1beta/openai',
    grok: 'https://api.x.ai/v1',
    deepseek: 'https://api.deepseek.com',
    perplexity: 'https://api.perplexity.ai',
    researchGemini: 'https://generativelanguage.googleapis.com/v1beta',
    tripo: 'https://openapi.tripo3d.ai',
    meshy: 'https://api.meshy.ai',
  } as const;
  for (const [name, url] of Object.entries(real)) expect(base(name as keyof typeof real)).toBe(url);
});

it('uses addresses from environment variables only in a developer’s copy', () => {
  vi.stubEnv('PLM_OPENAI', 'http://127.0.0.1:9');
  expect(base('openai')).toBe('https://api.openai.com/v1');
  setPackaged(false);
  expect(base('openai')).toBe('http://127.0.0.1:9');
});
