import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { PROVIDERS } from '../src/ai/core/providers.js';
import type { AiRequest } from '../src/ai/core/request.js';
import { openApp, type App } from './open_app.js';
import { startServices, type Services } from './services/services.js';

let services: Services;
let app: App;

beforeAll(async () => {
  services = await startServices();
  app = await openApp({ services });
  for (const name of PROVIDERS)
    expect(await app.page.evaluate((name) => plm.keys.set(name, `key-of-${name}`), name)).toBe(true);
});
afterAll(async () => {
  await app.close();
  await services.close();
});
beforeEach(() => PROVIDERS.forEach((name) => services.always(name, null)));

const MODELS: Record<string, string> = {
  anthropic: 'claude-sonnet-5-5',
  openai: 'gpt-5-mini',
  gemini: 'gemini-3.6-flash',
  grok: 'grok-4.3',
  deepseek: 'deepseek-flash',
};

function ask(provider: string, more: Partial<AiRequest> = {}) {
  const request: AiRequest = {
    provider,
    model: MODELS[provider],
    system: 'You are Maya, the Social Media on the AI team at Juniper & Oak (3D printing).',
    task: 'Write 7 short social posts for this week.',
    ...more,
  };
  return app.page.evaluate((request) => plm.ai.call(request), request);
}

describe('a task on the owner’s own account', () => {
  it.each(PROVIDERS)('returns text and token counts from %s', async (provider) => {
    const answer = await ask(provider);
    expect(answer).toMatchObject({ ok: true, text: expect.stringContaining('Juniper & Oak'), searches: 0 });
    expect(answer.inTok).toBeGreaterThan(10);
    expect(answer.outTok).toBeGreaterThan(100);
    const { headers } = services.requests.at(-1)!;
    expect(headers['x-api-key'] ?? headers.authorization).toContain(`key-of-${provider}`);
  });

  it.each(['anthropic', 'gemini', 'grok'])('searches the web with %s', async (provider) => {
    expect(await ask(provider, { web: true, task: 'Research prices.' })).toMatchObject({
      ok: true,
      searches: 1,
    });
  });

  it.each([
    ['anthropic', 'wrong key', 'Your Claude key was rejected. Check it in Settings.', 'rejected'],
    ['openai', 'wrong key', 'Your ChatGPT key was rejected. Check it in Settings.', 'rejected'],
    ['gemini', 'wrong key', 'Your Gemini key was rejected. Check it in Settings.', 'rejected'],
    ['grok', 'wrong key', 'Your Grok key was rejected. Check it in Settings.', 'rejected'],
    ['deepseek', 'wrong key', 'Your DeepSeek key was rejected. Check it in Settings.', 'rejected'],
    ['anthropic', 'full', "The provider says you're sending too much or your credit is used up.", 'limit'],
    ['openai', 'full', "The provider says you're sending too much or your credit is used up.", 'limit'],
    ['gemini', 'full', "Google's free daily allowance for Gemini is used up.", 'limit'],
    ['openai', 'no such model', "ChatGPT doesn't recognize that model.", 'model'],
  ])('explains %s: %s', async (provider, refusal, sentence, why) => {
    services.always(provider, refusal);
    expect(await ask(provider)).toMatchObject({ ok: false, error: expect.stringContaining(sentence), why });
  });

  it('retries after a short rate limit and after a busy moment', async () => {
    services.next('openai', 'too fast', 'overloaded');
    expect(await ask('openai')).toMatchObject({ ok: true });
  });

  it('stops a request that nobody answers, and one that waits to try again', async () => {
    services.always('anthropic', { silent: true });
    services.always('deepseek', 'overloaded');
    const running = [ask('anthropic', { jobId: 'job-1' }), ask('deepseek', { jobId: 'job-2' })];
    const before = services.requests.length;
    await expect.poll(() => services.requests.length).toBeGreaterThanOrEqual(before + 2);
    await app.page.evaluate(async () => [await plm.ai.stop('job-1'), await plm.ai.stop('job-2')]);
    for (const answer of await Promise.all(running))
      expect(answer).toMatchObject({ ok: false, stopped: true, error: 'Stopped.', why: '' });
  });

  it('does not repeat a request whose answer was lost, but counts its usual price', async () => {
    services.always('grok', { lost: 'before' });
    expect(await ask('grok')).toMatchObject({
      ok: false,
      error: expect.stringContaining('its usual price is counted'),
      outTok: 1500,
      why: 'offline',
    });
  });
});

it('makes a picture and reads it back', async () => {
  const picture = await app.page.evaluate(() =>
    plm.img.generate({ jobId: 'pic-1', provider: 'openai', prompt: 'A flyer', task: 'Flyer for Sunday' }),
  );
  if (!picture.ok) throw new Error(picture.error);
  expect(picture.images[0].path).toMatch(
    /Pelmora.Pictures.\d{4}-\d\d-\d\d \d{4} flyer-for-sunday \w{5}\.png$/,
  );
  const read = await app.page.evaluate((path) => plm.img.load(path), picture.images[0].path);
  expect(read).toMatchObject({ ok: true, mime: 'image/png', data: picture.images[0].data });
});

it("fills the business profile from the owner's website", async () => {
  const answer = await app.page.evaluate(
    (url) => plm.app.fromSite(url, 'openai', 'gpt-5-mini'),
    `${services.url}/website`,
  );
  expect(answer).toMatchObject({ ok: true, fields: { name: 'Juniper & Oak' } });
  expect(services.requests.filter(({ service }) => service === 'website').map(({ path }) => path)).toEqual([
    '',
    '/contact',
    '/prices',
    '/about',
  ]);
});

it('tests a key without saving it', async () => {
  services.next('openai', 'wrong key');
  const answers = await app.page.evaluate(async () => [
    await plm.keys.test('openai', 'another'),
    await plm.keys.test('openai', 'another', 'gpt-5-mini'),
    await plm.keys.test('gemini', 'another', 'gemini-3.6-flash'),
  ]);
  expect(answers).toMatchObject([
    { ok: false, why: 'rejected' },
    { ok: true, from: 'gpt-5-mini', model: 'gpt-5.6-luna' },
    { ok: true, model: 'gemini-3.6-flash', keyOnly: false },
  ]);
});

it('writes no key into the log', () => {
  const log = join(app.dataDir, 'pelmora.log');
  expect(existsSync(log) ? readFileSync(log, 'utf8') : '').not.toContain('key-of-');
  expect(app.output()).not.toContain('key-of-');
});
