import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { startServices, type Services } from '../../../e2e/services/services.js';
import { base, setPackaged } from '../../ai/back/addresses.js';
import type { ModuleContext } from '../../base/back/context.js';
import { openDataFolder } from '../../base/back/data_folder.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import type { Remote } from '../../base/core/channels.js';
import { openPage } from '../../base/fixtures/page.js';
import type { LookupResult, ResearchCalls } from '../core/channels.js';
import { testKey } from './api.js';
import { register } from './research.js';
import { postJSON } from './send.js';

// The tests below expect this price, whatever a lookup really costs.
vi.mock(import('../core/price.js'), async (real) => ({ ...(await real()), LOOKUP_USD: 0.01 }));

let services: Services;
beforeAll(async () => {
  services = await startServices();
  Object.assign(process.env, services.env);
  setPackaged(false);
});
afterAll(() => services.close());

let dir: string;
let now: number;
let keys: Record<string, string>;
let opened: string[];
let logged: unknown[][];
let resetPage: () => void;
let research: Remote<ResearchCalls>;

beforeEach(() => {
  dir = tempDir();
  now = new Date(2026, 11, 20, 12).getTime();
  keys = { perplexity: 'pplx', gemini: 'AIza' };
  opened = [];
  logged = [];
  services.requests.length = 0;
  const fromPage = openPage();
  register(
    {
      ...openDataFolder(() => dir),
      handle: fromPage.handle,
      keyFor: (name: string) => keys[name] ?? '',
      log: (...parts: unknown[]) => logged.push(parts),
      shell: { openExternal: async (url: string) => void opened.push(url) },
      onPageReset: (stop: () => void) => (resetPage = stop),
    } as unknown as ModuleContext,
    () => now,
  );
  research = fromPage.calls<ResearchCalls>('research');
  save('research.json', { on: true, perTask: 3 });
});

const save = (file: string, value: object) => writeFileSync(join(dir, file), JSON.stringify(value));
const saved = () => JSON.parse(readFileSync(join(dir, 'research.json'), 'utf8')) as object;
const ask = (questions = ['What does a vase cost?'], more: object = {}): Promise<LookupResult> =>
  research.lookup({ jobId: 'job1', questions, context: '', left: 20, model: '', ...more });
const sent = () => services.requests.map(({ path, body }) => [path, body.input]);
const TWO = ['What does a vase cost?', 'What does a bowl cost?'];

describe('a lookup', () => {
  it('sends no private details, and returns notes with numbered sources', async () => {
    const answer = await ask(
      ['Is ann@mail.example right at (555) 010-0142 about http://x.test/a, what does a vase cost?'],
      { context: '3D printing business (Maple Street, call 555 010 0142)' },
    );
    expect(sent()).toEqual([
      [
        '/v1/agent',
        'For a 3D printing business (Maple Street, call [phone]): Is [email] right at [phone] about [link] what does a vase cost?',
      ],
    ]);
    expect(answer).toMatchObject({ ok: true, via: 'perplexity', lookups: 1, cost: 0.0062 });
    const notes = answer.ok ? answer.brief.split('\n') : [];
    expect(notes[0]).toMatch(/^=== WEB RESEARCH NOTES/);
    expect(notes[3]).toMatch(/^--- Lookup 1: Is \[email\] right/);
    expect(notes).toContainEqual(
      expect.stringMatching(/^\[1\] How to price handmade products \(example\.com\): Most sellers/),
    );
    expect(notes.at(-1)).toBe('=== END OF WEB RESEARCH NOTES ===');
    expect(saved()).toMatchObject({ used: 1, spent: 0.0062 });
  });

  it('shortens long notes but keeps their last line, and lists each source once', async () => {
    const source = (n: number) => ({
      url: `https://shop${n}.example/`,
      title: 'x [1]',
      snippet: 'y'.repeat(500),
    });
    const text = `${'Long '.repeat(1000)}=== END OF WEB RESEARCH NOTES ===`;
    services.next(
      'perplexity',
      ...[0, 1, 2].map((n) => ({
        body: { output_text: text, search_results: [0, 1, 2, 3, 4].map((i) => source(n + i * 2)) },
      })),
    );
    const answer = await ask([...TWO, 'And a cup?']);
    if (!answer.ok) throw new Error(answer.error);
    expect(answer.brief).toHaveLength(8940 + 1 + '=== END OF WEB RESEARCH NOTES ==='.length);
    expect(answer.brief.match(/=== END/g)).toHaveLength(1);
    expect(answer.sources).toHaveLength(8);
    expect(new Set(answer.sources.map(({ url }) => url)).size).toBe(8);
    expect(answer.cost).toBe(0.03);
  });

  it('uses the older API only if the new one is missing', async () => {
    services.next(
      'perplexity',
      { status: 405, body: {} },
      { body: { choices: [{ message: { content: 'Hi [12].' } }] } },
    );
    expect(await ask()).toMatchObject({ ok: true, cost: 0.01, answers: [{ text: 'Hi.' }] });
    expect(services.requests.map(({ path }) => path)).toEqual(['/v1/agent', '/v1/sonar']);
  });

  it('waits until a computer that has just woken up is online', async () => {
    vi.stubEnv('PLM_PERPLEXITY', 'http://nowhere.invalid');
    const answer = ask();
    setTimeout(() => vi.unstubAllEnvs(), 500);
    expect(await answer).toMatchObject({ ok: true, lookups: 1 });
  });

  it('runs on the Gemini key only when the owner allows it and has no research key', async () => {
    keys.perplexity = '';
    expect(await ask()).toMatchObject({ ok: false, reason: 'off', cost: 0 });
    await research.config({ useGemini: true });
    const web = { uri: 'https://vertexaisearch.cloud.google.com/redirect/1', title: 'www.Shop.example' };
    const found = {
      content: { parts: [{ text: 'From $5 ' }, { text: 'to $9.' }] },
      groundingMetadata: { groundingChunks: [{ web }], webSearchQueries: ['a', 'b', 'c'] },
    };
    services.next('gemini', { body: { candidates: [found] } });
    expect(await ask()).toMatchObject({
      ok: true,
      via: 'gemini',
      cost: 0.045,
      answers: [{ text: 'From $5 to $9.' }],
      sources: [{ domain: 'shop.example', url: web.uri }],
    });
  });

  it('keeps the complete sentences of a cut-off answer, and counts the searches of an empty one', async () => {
    keys.perplexity = '';
    await research.config({ useGemini: true });
    const found = (text: string) => ({
      body: {
        candidates: [
          {
            content: { parts: [{ text: 'Let me think', thought: true }, { text }] },
            finishReason: 'MAX_TOKENS',
            groundingMetadata: { webSearchQueries: ['a', 'b'] },
          },
        ],
      },
    });
    services.next('gemini', found('Most ask $4.50 or more. At fairs the'), found(''));
    expect(await ask()).toMatchObject({ cost: 0.03, answers: [{ text: 'Most ask $4.50 or more.' }] });
    expect(await ask()).toMatchObject({ ok: false, reason: 'bad', cost: 0.03 });
    expect(saved()).toMatchObject({ used: 2, spent: 0.06 });
    const { generationConfig } = services.requests.at(-1)!.body;
    expect(generationConfig).toMatchObject({ thinkingConfig: { thinkingLevel: 'low' } });
  });

  it('asks about prices and demand with special rules', async () => {
    const request = { jobId: 'job1', context: '', left: 20, model: '', place: 'tiktok' };
    expect(await research.market({ ...request, product: '123' })).toMatchObject({ reason: 'empty' });
    expect(services.requests).toHaveLength(0);
    expect(await research.market({ ...request, product: ' "dragon"\ntoy ' })).toMatchObject({ lookups: 2 });
    expect(sent()[0]![1]).toMatch(/^What do sellers charge for "dragon toy" on TikTok Shop and/);
    expect(services.requests[0]!.body.instructions).toMatch(/No preamble\. Prices: give a low/);
  });
});

describe('no call sends names out', () => {
  const task = { jobId: 'job1', context: 'web shop: vases by Thandiwe Mbeki', left: 20, model: '' };
  const buyer = 'vase for Thandiwe Mbeki, 88 Birchwood Lane';
  /**
   * Every call has to be listed here, or this file doesn't compile: with a function that sends something, or with
   * null if the call sends nothing.
   */
  const senders: Record<keyof ResearchCalls, null | (() => Promise<unknown>)> = {
    status: null,
    config: null,
    stop: null,
    open: null,
    lookup: () => research.lookup({ ...task, questions: [`What does a ${buyer} cost?`] }),
    market: () => research.market({ ...task, product: buyer, place: 'etsy' }),
    models: () => research.models({ ...task, query: buyer }),
  };

  it.each(Object.entries(senders).flatMap(([name, go]) => (go ? [{ name, go }] : [])))(
    '$name',
    async ({ go }) => {
      await go();
      keys.perplexity = '';
      await research.config({ useGemini: true });
      await go();
      const sentOut = services.requests.map(({ body }) => JSON.stringify(body));
      expect(sentOut.length).toBeGreaterThan(1);
      for (const body of sentOut) {
        expect(body).toContain('vase');
        expect(body).not.toMatch(/Thandiwe|Mbeki|Birchwood/i);
      }
    },
  );

  it('because unchecked texts don’t compile', async () => {
    const words: string = 'vase';
    // @ts-expect-error: only texts from asked() may be sent.
    await postJSON(`${base('perplexity')}/search`, {}, { query: words }).catch(() => {});
    // @ts-expect-error: an unchecked text isn't allowed inside a template, either.
    await postJSON(`${base('perplexity')}/search`, {}, { query: `What costs a ${words}?` }).catch(() => {});
    const fromPage: unknown = words;
    // @ts-expect-error: unchecked data from the page isn't allowed, either.
    await postJSON(`${base('perplexity')}/search`, {}, { query: fromPage }).catch(() => {});
    expect(services.requests).toHaveLength(3);
  });
});

describe('the limits', () => {
  it('allow only one lookup for two tasks that start together when one lookup is left', async () => {
    save('research.json', { on: true, perDay: 20, day: '2026-12-20', used: 19 });
    const answers = await Promise.all([ask(TWO), ask(TWO)]);
    expect(answers).toMatchObject([
      { ok: true, lookups: 1 },
      { ok: false, reason: 'day' },
    ]);
    expect(services.requests).toHaveLength(1);
    now += 864e5;
    expect(await research.status()).toMatchObject({ usedToday: 0 });
    expect(await ask(TWO)).toMatchObject({ lookups: 2 });
  });

  it('hold when the clock changes, but never longer than a day', async () => {
    const used = async () => {
      const answer = await research.status();
      return answer.ok && answer.usedToday;
    };
    save('research.json', { on: true, perDay: 20, day: '2040-01-01', used: 20 });
    expect(await ask(TWO)).toMatchObject({ reason: 'day' });
    now += 864e5;
    expect(await ask(TWO)).toMatchObject({ lookups: 2 });
    const [today, tomorrow] = [now, now + 864e5];
    now = tomorrow;
    expect([await used(), (await ask(TWO)).ok]).toEqual([0, true]);
    now = today;
    expect(await used()).toBe(4);
    now = tomorrow;
    expect(await used()).toBe(2);
  });

  it.each([
    ['nearly spent', { usage: { month: '2026-12', cost: 19.995 } }, {}, 0],
    ['exactly enough', { usage: { month: '2026-12', cost: 19.98 } }, {}, 2],
    ['spent last month', { usage: { month: '2026-11', cost: 500 } }, {}, 3],
    [
      'limit and spend unreadable',
      { settings: { budget: 'x' }, usage: { month: '2026-12', cost: 'x' } },
      {},
      3,
    ],
    ['spent here, not saved by the page yet', {}, { month: '2026-12', spent: 19.985 }, 1],
  ])('of the month hold: %s', async (_, state, counted, lookups) => {
    save('state.json', state);
    save('research.json', { on: true, perTask: 3, ...counted });
    const answer = await ask([...TWO, 'And a cup?']);
    expect(answer).toMatchObject(lookups ? { ok: true, lookups } : { ok: false, reason: 'budget' });
    expect(services.requests).toHaveLength(lookups);
  });

  it('that the page sends apply to all simultaneous tasks together', async () => {
    expect(await Promise.all([ask(TWO, { left: 0.015 }), ask(TWO, { left: 0.015 })])).toMatchObject([
      { lookups: 1 },
      { reason: 'budget' },
    ]);
    expect(await ask(TWO, { left: 0.02 })).toMatchObject({ lookups: 2 });
  });

  it.each([
    ['wrong key', 'key', 1, 0],
    [{ lost: 'before' }, 'offline', 1, 1],
    ['too fast', '', 2, 1],
    ['overloaded', '', 2, 2],
    [{ body: { status: 'failed' } }, '', 2, 2],
  ] as const)('count what reached the service: %j', async (reply, reason, requests, used) => {
    services.next('perplexity', reply);
    expect(await ask(TWO)).toMatchObject(reason ? { ok: false, reason } : { ok: true, lookups: 1 });
    expect(services.requests).toHaveLength(requests);
    expect(await research.status()).toMatchObject({ usedToday: used });
  });

  it.each([
    [{ status: 504 }, 0.01],
    [{ status: 524 }, 0.01],
    [{ body: '{"output_text":"Most ask' }, 0.01],
    [{ body: '<html>Sign in</html>' }, 0],
    ['overloaded', 0],
  ] as const)('count the price of an answer that did not arrive completely: %j', async (reply, cost) => {
    services.next('perplexity', reply);
    expect(await ask()).toMatchObject({ ok: false, cost });
  });

  it('release unused lookups after a Stop, but count the lookup that was under way', async () => {
    save('research.json', { on: true, perTask: 3, perDay: 5 });
    for (const stop of [() => void research.stop('job1'), () => resetPage()]) {
      services.next('perplexity', { body: { output_text: 'One.' } }, { silent: true });
      const running = ask([...TWO, 'And a cup?']);
      await expect.poll(() => services.requests.length).toBe(2);
      stop();
      expect(await running).toMatchObject({ ok: false, stopped: true, lookups: 1, cost: 0.02 });
      expect(services.requests).toHaveLength(2);
      services.requests.length = 0;
    }
    expect(await research.stop('job1')).toEqual({ ok: false });
    expect(await ask([...TWO, 'And a cup?'])).toMatchObject({ ok: true, lookups: 1 });
  });

  it('also apply to the search for models', async () => {
    const request = { query: 'phone stand', left: 20, model: '' };
    expect(await research.models(request)).toMatchObject({ ok: true, cost: 0.005, items: { length: 4 } });
    expect(await research.models({ ...request, left: 0.001 })).toMatchObject({ reason: 'budget' });
    expect(await research.models({ ...request, query: ' x ' })).toMatchObject({ reason: 'empty' });
    expect(saved()).toMatchObject({ used: 1, spent: 0.005 });
  });
});

it('returns an answer that was paid for even if its count can’t be saved, and still counts it', async () => {
  const running = ask();
  rmSync(join(dir, 'research.json'));
  mkdirSync(join(dir, 'research.json'));
  expect(await running).toMatchObject({ ok: true, lookups: 1, cost: 0.0062 });
  expect(await research.status()).toMatchObject({ usedToday: 1 });
});

it('replaces invalid settings with valid ones, and changes only the given ones', async () => {
  save('research.json', { on: 'true', perTask: 'abc', perDay: -5, used: 7, day: '2026-12-19', hinted: true });
  expect(await research.status()).toMatchObject({
    on: false,
    via: null,
    perTask: 2,
    perDay: 1,
    usedToday: 0,
  });
  expect(await research.config({ on: true, perTask: 7, perDay: 0, hinted: false })).toEqual({
    ok: true,
    on: true,
    useGemini: false,
    perTask: 3,
    perDay: 20,
    usedToday: 0,
    key: true,
    gemini: true,
    via: 'perplexity',
    hinted: true,
  });
});

it('opens web pages only', async () => {
  expect(await research.open('https://www.shop.example/a')).toEqual({ ok: true, domain: 'shop.example' });
  for (const link of ['file:///etc/passwd', 'javascript:alert(1)', 'http://10.0.0.1/'])
    expect(await research.open(link)).toEqual({ ok: false, error: "That link can't be opened." });
  expect(opened).toEqual(['https://www.shop.example/a']);
});

it('tests a research key', async () => {
  expect(await testKey('pplx')).toBe(true);
  services.next('perplexity', 'wrong key', 'full');
  await expect(testKey('pplx')).rejects.toThrow(/^Perplexity rejected this key/);
  await expect(testKey('pplx')).rejects.toThrow(/^Your research key has run out of credit/);
  services.next('perplexity', { status: 403, body: '<html>Blocked</html>' });
  await expect(testKey('pplx')).rejects.toThrow(/^A web page came back/);
});
