import { afterAll, beforeAll, expect, it } from 'vitest';
import { startServices, type Services } from '../../../e2e/services/services.js';
import { setPackaged } from '../../ai/back/addresses.js';
import { geminiModels, perplexityModels } from './model_search.js';

let services: Services;
beforeAll(async () => {
  services = await startServices();
  Object.assign(process.env, services.env);
  setPackaged(false);
});
afterAll(() => services.close());

it('finds model pages with the research key', async () => {
  const { items, cost } = await perplexityModels('key', 'phone stand');
  expect(cost).toBe(0.005);
  expect(items.map(({ site, licence }) => [site, licence])).toEqual([
    ['Printables', 'CC BY'],
    ['Thingiverse', 'CC BY-NC'],
    ['MakerWorld', 'Personal use'],
    ['Thangs', ''],
  ]);
  expect(services.requests.at(-1)?.body).toMatchObject({
    query: 'phone stand 3D printable model',
    max_results: 12,
  });
});

it('finds model pages with the Gemini key', async () => {
  const text = 'Stand | https://thangs.com/stand | CC0';
  services.next('gemini', { body: { candidates: [{ content: { parts: [{ text }] } }] } });
  const { items, cost } = await geminiModels('key', 'gemini-3.6-flash', 'phone stand');
  expect(cost).toBe(0.015);
  expect(items).toMatchObject([{ title: 'Stand', site: 'Thangs', licence: '' }]);
});

it.each([
  ['wrong key', 'key'],
  ['full', 'credit'],
  ['too fast', 'busy'],
  ['overloaded', 'server'],
  [{ lost: 'before' }, 'offline'],
  [{ lost: 'half way', body: { results: [] } }, 'offline'],
  [{ status: 302, headers: { location: '/perplexity/search' } }, 'offline'],
  [{ body: 'x'.repeat(1_000_001) }, 'big'],
  [{ body: { results: 'none' } }, 'bad'],
  [{ body: '[]' }, 'bad'],
] as const)('reports why a search failed: %j', async (reply, kind) => {
  services.next('perplexity', reply);
  await expect(perplexityModels('key', 'phone stand')).rejects.toMatchObject({ kind });
});

it('stops a search', async () => {
  services.next('perplexity', { silent: true });
  const stop = new AbortController();
  const search = perplexityModels('key', 'phone stand', stop.signal);
  stop.abort();
  await expect(search).rejects.toMatchObject({ kind: 'stopped' });
});
