import { afterEach, expect, it, vi } from 'vitest';
import { base, setPackaged } from './addresses.js';

afterEach(() => {
  vi.unstubAllEnvs();
  setPackaged(true);
});

it('sends an owner’s key where the environment says only in a developer’s copy', () => {
  vi.stubEnv('PLM_OPENAI', 'http://127.0.0.1:9');
  expect(base('openai')).toBe('https://api.openai.com');
  setPackaged(false);
  expect(base('openai')).toBe('http://127.0.0.1:9');
});
