import { expect, test, vi } from 'vitest';
import { defaults } from '../../office/core/defaults.js';
import type { OfficeApi } from '../../office/core/context.js';
import { neighbours } from '../../office/page/api.js';
import { fakeBack } from '../../office/page/testing/fake_back.js';
import { marketQuestions } from '../../research/core/market.js';
import { isAboutPrices } from './found_markets.js';
import { checkMarket } from './listing_job.js';
import { loadState, saveState, own, ST } from './state.js';
import { open } from './window.js';

test('a lookup is paid for once a week, unless it found no prices', async () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 7) });
  const [prices, wishes] = marketQuestions('Moon lamp', 'etsy');
  let answered = [wishes];
  const back = fakeBack({
    'z48:research:market': () => ({
      ok: true,
      cost: 0.01,
      brief: 'NOTES',
      sources: [],
      answers: answered.map((question) => ({ question, text: '$20' })),
    }),
  });
  neighbours.research = {
    available: () => true,
    pays: (call: () => Promise<object>) => call(),
  } as unknown as typeof neighbours.research;
  const office = { S: defaults(0), budgetLeft: () => 5, provOf: () => 'anthropic' } as unknown as OfficeApi;
  const look = async (product: string, again?: boolean) =>
    checkMarket(office, '08', { jobId: 'j', product, place: 'etsy' }, again);
  const paid = () => back.asked('z48:research:market').length;

  await look('Moon lamp');
  answered = [prices, wishes];
  const first = await look('Moon lamp');
  vi.setSystemTime(new Date(2026, 11, 10));
  expect(await look('moon lamp ')).toEqual({ ...first, cost: 0 });
  expect(paid()).toBe(2);
  expect(isAboutPrices({ product: 'moon lamp ', place: 'etsy' }, prices!)).toBe(true);
  await look('Moon lamp', true);
  vi.setSystemTime(new Date(2026, 11, 18));
  await look('Moon lamp');
  expect(paid()).toBe(4);
});

test('an edited listing is kept if no new one can be written', async () => {
  vi.useRealTimers();
  const listing = { title: 'My own title', tags: [], description: '', tips: [], price: null };
  Object.assign(ST, { step: 'results', product: 'Moon lamp', listing });
  delete neighbours.research;
  open({ S: defaults(0), IDS: [] } as unknown as OfficeApi);
  await expect.poll(() => ST.busy).toBe('');
  const box = document.querySelector('#kwBox')!;
  // The second click tries again.
  for (let i = 0; i < 2; i++) {
    [...box.querySelectorAll('button')].find((one) => one.textContent === 'Write my listing')!.click();
    expect(box.textContent).toContain('No agent can write the listing right now.');
    expect(box.querySelector('textarea')?.value).toBe('My own title');
  }
  // Pelmora closes while the next listing is being written.
  Object.assign(ST, { busy: 'write', failed: '' });
  saveState();
  loadState();
  open(own.office);
  expect(box.textContent).toContain('Stopped. The earlier listing stays.');
});
