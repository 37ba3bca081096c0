import { describe, expect, it } from 'vitest';
import type { Fields } from '../../../base/core/result.js';
import { FakeOutside, type Reply, type Seen } from '../../fixtures/outside.js';
import { Providers } from '../ask.js';
import { whyOf } from '../errors.js';
import { toPacificMidnight } from './gemini_limit.js';

const F36 = 'gemini-3.6-flash';
const F38 = 'gemini-3.8-flash';
const LITE = 'gemini-3.5-flash-lite';
const PRO = 'gemini-3.1-pro-preview';
const MINUTE = 60_000;

const GOOD = {
  body: {
    choices: [{ message: { content: 'Done.' }, finish_reason: 'stop' }],
    usage: { prompt_tokens: 20, completion_tokens: 5 },
  },
};

/** Google's limit answer for a quota such as GenerateRequestsPerDayPerProjectPerModel-FreeTier. */
const full = (quotaId: string, wait?: number) => ({
  status: 429,
  body: [
    {
      error: {
        message: 'You exceeded your current quota.',
        details: [
          { '@type': 'type.googleapis.com/google.rpc.QuotaFailure', violations: [{ quotaId }] },
          ...(wait ? [{ '@type': 'type.googleapis.com/google.rpc.RetryInfo', retryDelay: `${wait}s` }] : []),
        ],
      },
    },
  ],
});
const FREE_DAY = full('GenerateRequestsPerDayPerProjectPerModel-FreeTier');
const PAID_DAY = full('GenerateRequestsPerDayPerProjectPerModel');
const MINUTE_FULL = full('GenerateRequestsPerMinutePerProjectPerModel', 7);
const CAPACITY = { status: 429, body: { error: { message: 'Resource has been exhausted' } } };

type Script = Partial<Record<string, Reply | ((nth: number) => Reply)>>;

/** Google, with one reply or a function of the how-many-eth request for each model. */
function google(script: Script) {
  const asked: string[] = [];
  const reply = ({ url, body }: Seen): Reply => {
    const model = url.endsWith('/models') ? 'list' : String(body.model);
    asked.push(model);
    const next = script[model] ?? GOOD;
    return typeof next === 'function' ? next(asked.filter((m) => m === model).length) : next;
  };
  const outside = new FakeOutside(reply);
  const providers = new Providers(outside);
  const task = (model = '', key = 'key-1', change: Fields = {}) =>
    providers
      .call({ provider: 'gemini', model, system: '', task: 'Hi', key, ...change })
      .catch((error: Error) => ({ error: error.message, why: whyOf(error) }));
  return { outside, asked, task, gemini: providers.gemini, providers };
}

describe('an agent request', () => {
  it.each<[string, string, Script, object, string[]]>([
    ['uses the default model when healthy', '', {}, { model: F36, text: 'Done.' }, [F36, F36]],
    ['leaves a Pro model alone', PRO, { [PRO]: GOOD }, { model: PRO }, [PRO]],
    [
      'goes to Flash-Lite when a free key has no Flash left today',
      F36,
      { [F36]: FREE_DAY },
      { model: LITE, switched: { from: F36, why: 'day' } },
      [F36, LITE, LITE],
    ],
    [
      'goes to the other Flash when a paid key has none left',
      F36,
      { [F36]: PAID_DAY },
      { model: F38, switched: { from: F36, why: 'day' } },
      [F36, F38, F38],
    ],
    [
      'moves on from a model that is gone',
      F38,
      { [F38]: { status: 404 } },
      { model: F36, switched: { from: F38, why: 'gone' } },
      [F38, F36, F36],
    ],
    [
      'asks no other model about a rejected key',
      F36,
      { [F36]: { status: 400, body: { error: { message: 'API key not valid.' } } } },
      { why: 'rejected' },
      [F36],
    ],
  ])('%s', async (_name, model, script, answer, asked) => {
    const office = google(script);
    expect(await office.task(model)).toMatchObject(answer);
    expect(office.asked).toEqual(asked);
  });

  it('shares one test request between tasks that start together, and a stop ends only one of them', async () => {
    const office = google({ [F36]: { ...GOOD, after: 3000 } });
    const stop = new AbortController();
    const stopped = office.task('', 'key-1', { signal: stop.signal });
    const others = [office.task(), office.task()];
    await office.outside.wait(1000);
    stop.abort();
    expect(await stopped).toMatchObject({ error: 'Stopped.' });
    expect(await Promise.all(others)).toMatchObject([{ model: F36 }, { model: F36 }]);
    expect(office.asked).toEqual([F36, F36, F36]);
  });

  it('waits for a per-minute limit three times, then gives up', async () => {
    const office = google({ [F36]: MINUTE_FULL, [F38]: MINUTE_FULL, [LITE]: MINUTE_FULL });
    const start = office.outside.now();
    expect(await office.task()).toMatchObject({
      error: expect.stringContaining("Google says you've hit Gemini's limit for now."),
      why: 'limit',
    });
    expect(office.outside.now() - start).toBe(3 * 7800);
    expect(office.asked).toHaveLength(12);
  });

  it('says when the free allowance of the whole family is used up, and asks again later', async () => {
    let open = false;
    const day = () => (open ? GOOD : FREE_DAY);
    const office = google({ [F36]: day, [F38]: day, [LITE]: day });
    expect(await office.task()).toMatchObject({
      error: expect.stringContaining("Google's free daily allowance for Gemini is used up."),
    });
    open = true;
    office.outside.pass(3 * MINUTE);
    expect(await office.task()).toMatchObject({ model: F36 });
  });

  it('gives up after the second time-out although models are left', async () => {
    const slow = (nth: number) => (nth === 1 ? GOOD : { after: 10 * MINUTE });
    const office = google({ [F36]: slow, [F38]: slow, [LITE]: slow });
    expect(await office.task()).toMatchObject({ why: 'slow' });
    expect(office.asked).toEqual([F36, F36, F38, F38]);
  });

  it('uses a slow model when nothing better answers', async () => {
    const slow = (nth: number) => (nth === 1 ? { after: 20_000 } : GOOD);
    const office = google({ [F36]: slow, [F38]: slow, [LITE]: slow });
    expect(await office.task(F38)).toMatchObject({ model: F38, text: 'Done.' });
  });

  it('passes over a model that crawled through a small task', async () => {
    const office = google({ [F36]: (nth) => (nth === 2 ? { ...GOOD, after: 50_000 } : GOOD) });
    expect(await office.task()).toMatchObject({ model: F36, text: 'Done.' });
    expect(await office.task()).toMatchObject({ model: F38, switched: { from: F36, why: 'slow' } });
    office.outside.pass(20 * MINUTE);
    expect(await office.task()).toMatchObject({ model: F36 });
  });
});

describe('what is remembered', () => {
  it('passes over a stalling model for longer each time, until it answers well', async () => {
    const { gemini, outside, task } = google({});
    await task();
    const stall = () => {
      gemini.slow(F36, 'key-1');
      let minutes = 0;
      for (; gemini.best(F36, 'text', 'key-1') !== F36; minutes++) outside.pass(MINUTE);
      return minutes;
    };
    expect([1, 2, 3, 4, 5, 6].map(stall)).toEqual([20, 40, 80, 160, 180, 180]);
    await task();
    expect(stall()).toBe(20);
  });

  it.each([
    ['a per-minute limit with a wait', MINUTE_FULL, 7500],
    ['a lack of capacity', CAPACITY, 45_000],
    ['an unnamed limit with a long wait, taken as a daily one', full('', 120), 30 * MINUTE],
    ['a failing server', { status: 500 }, 5 * MINUTE],
  ])('passes over a model after %s', async (_name, reply, ms) => {
    const { gemini, outside } = google({ [F36]: reply });
    await gemini.pick('key-1', F36);
    const start = outside.now();
    while (gemini.best(F36) !== F36) outside.pass(500);
    expect(outside.now() - start).toBe(ms);
  });

  it('starts the daily allowance again at midnight in California', () => {
    expect(toPacificMidnight(Date.parse('2026-12-21T23:50:00-08:00'))).toBe(11 * MINUTE);
    expect(toPacificMidnight(Date.parse('2026-07-01T12:00:00-07:00'))).toBe((12 * 60 + 1) * MINUTE);
  });

  it('keeps the last three keys', () => {
    const { gemini } = google({});
    for (const key of ['a', 'b', 'c', 'a']) gemini.slow(F36, key);
    expect(gemini.best(F36, 'text', 'a')).toBe(F38);
    gemini.slow(F36, 'd');
    expect(gemini.best(F36, 'text', 'b')).toBe(F38);
    expect(gemini.best(F36, 'text', 'a')).toBe(F36);
  });
});

describe('the 3D designer', () => {
  const turn = (office: ReturnType<typeof google>, model = F36) =>
    office.gemini.turn('key-1', { model }).catch((error: Error) => error.message);

  it('never builds on Flash-Lite', async () => {
    expect(await google({}).gemini.pick('key-1', LITE, { use: '3d' })).toMatchObject({
      model: F36,
      from: LITE,
      why: '3d',
    });
  });

  it.each<[string, Reply, number]>([
    ['six per-minute limits', MINUTE_FULL, 7],
    ['two moments without capacity', CAPACITY, 3],
    ['no daily limit', PAID_DAY, 1],
  ])('waits out %s and keeps its model', async (_name, reply, sent) => {
    const office = google({ [F36]: reply });
    expect(await turn(office)).toContain("hit Gemini's limit");
    expect(office.asked).toEqual(Array(sent).fill(F36));
  });

  it('tells the owner of a free key how many requests a model needs', async () => {
    expect(await turn(google({ [F36]: FREE_DAY }))).toContain('one 3D model can need that many');
  });
});

describe('the key test', () => {
  it.each<[string, string, Script, object]>([
    ['passes', '', {}, { model: F36, from: null, why: '' }],
    ['names the model that stood in', F36, { [F36]: FREE_DAY }, { model: LITE, from: F36, why: 'day' }],
    [
      'calls a used-up key good',
      F36,
      { [F36]: FREE_DAY, [F38]: FREE_DAY, [LITE]: FREE_DAY },
      { model: null, why: 'limit', keyOnly: true, note: expect.stringContaining('free daily allowance') },
    ],
  ])('%s', async (_name, model, script, found) => {
    expect(await google(script).providers.testKey('gemini', 'key-1', model)).toMatchObject(found);
  });

  it.each<[string, string, Script, string, number]>([
    [
      'a rejected key, from the list of models alone',
      F36,
      { list: { status: 400, body: { error: { message: 'API key not valid.' } } } },
      'Your Gemini key was rejected. Check it in Settings.',
      1,
    ],
    ['a Pro model without billing', PRO, { [PRO]: FREE_DAY }, 'Gemini Pro models need billing turned on', 2],
    [
      'no connection',
      F36,
      { list: { lost: 'request' }, [F36]: { lost: 'request' } },
      "Couldn't reach the AI provider.",
      4,
    ],
    ["a hotel's sign-in page", F36, { list: { body: '<html>' } }, 'A web page came back', 1],
  ])('reports %s', async (_name, model, script, sentence, sent) => {
    const office = google(script);
    await expect(office.providers.testKey('gemini', 'key-1', model)).rejects.toThrow(sentence);
    expect(office.asked).toHaveLength(sent);
  });
});
