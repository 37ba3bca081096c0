import { describe, expect, it } from 'vitest';
import type { Fields } from '../../../base/core/result.js';
import { GEM_FLASH, GEM_LITE, GEM_LITES } from '../../core/gemini.js';
import { FakeOutside, type Reply, type Seen } from '../../fixtures/outside.js';
import { Providers } from '../ask.js';
import { whyOf } from '../errors.js';
import { toPacificMidnight } from './gemini_limit.js';

const [FLASH, NEXT] = GEM_FLASH as [string, string];
const LITE = GEM_LITE;
const FAMILY = [...GEM_FLASH, ...GEM_LITES];
const PRO = 'gemini-3.1-pro-preview';
const MINUTE = 60_000;

const GOOD = {
  body: {
    choices: [{ message: { content: 'Done.' }, finish_reason: 'stop' }],
    usage: { prompt_tokens: 20, completion_tokens: 5 },
  },
};

/** Google's response when a limit is reached, for a quota such as GenerateRequestsPerDayPerProjectPerModel-FreeTier. */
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

const each = (reply: Script[string]): Script => Object.fromEntries(FAMILY.map((model) => [model, reply]));

/** A stand-in for Google. The script has a reply for each model, or a function that gets the number of the request. */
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
    ['uses the default model when healthy', '', {}, { model: FLASH, text: 'Done.' }, [FLASH, FLASH]],
    ['leaves a Pro model alone', PRO, { [PRO]: GOOD }, { model: PRO }, [PRO]],
    [
      'goes to Flash-Lite when a free key has no Flash left today',
      FLASH,
      { [FLASH]: FREE_DAY },
      { model: LITE, switched: { from: FLASH, why: 'day' } },
      [FLASH, LITE, LITE],
    ],
    [
      'goes to the other Flash when a paid key has none left',
      FLASH,
      { [FLASH]: PAID_DAY },
      { model: NEXT, switched: { from: FLASH, why: 'day' } },
      [FLASH, NEXT, NEXT],
    ],
    [
      'moves on from a model that is gone',
      NEXT,
      { [NEXT]: { status: 404 } },
      { model: FLASH, switched: { from: NEXT, why: 'gone' } },
      [NEXT, FLASH, FLASH],
    ],
    [
      'asks no other model about a rejected key',
      FLASH,
      { [FLASH]: { status: 400, body: { error: { message: 'API key not valid.' } } } },
      { why: 'rejected' },
      [FLASH],
    ],
  ])('%s', async (_name, model, script, answer, asked) => {
    const office = google(script);
    expect(await office.task(model)).toMatchObject(answer);
    expect(office.asked).toEqual(asked);
  });

  it('shares one test request between tasks that start together, and lets the others go on if one is stopped', async () => {
    const office = google({ [FLASH]: { ...GOOD, after: 3000 } });
    const stop = new AbortController();
    const stopped = office.task('', 'key-1', { signal: stop.signal });
    const others = [office.task(), office.task()];
    await office.outside.wait(1000);
    stop.abort();
    expect(await stopped).toMatchObject({ error: 'Stopped.' });
    expect(await Promise.all(others)).toMatchObject([{ model: FLASH }, { model: FLASH }]);
    expect(office.asked).toEqual([FLASH, FLASH, FLASH]);
  });

  it('waits for a per-minute limit three times, then gives up', async () => {
    const office = google(each(MINUTE_FULL));
    const start = office.outside.now();
    expect(await office.task()).toMatchObject({
      error: expect.stringContaining("Google says you've hit Gemini's limit for now."),
      why: 'limit',
    });
    expect(office.outside.now() - start).toBe(3 * 7800);
    expect(office.asked).toHaveLength(4 * FAMILY.length);
  });

  it('says so if the free limits of all Flash models are used up, and tries again later', async () => {
    let open = false;
    const day = () => (open ? GOOD : FREE_DAY);
    const office = google(each(day));
    expect(await office.task()).toMatchObject({
      error: expect.stringContaining("Google's free daily allowance for Gemini is used up."),
    });
    open = true;
    office.outside.pass(3 * MINUTE);
    expect(await office.task()).toMatchObject({ model: FLASH });
  });

  it('gives up after the second timeout, even if other models are left', async () => {
    const slow = (nth: number) => (nth === 1 ? GOOD : { after: 10 * MINUTE });
    const office = google(each(slow));
    expect(await office.task()).toMatchObject({ why: 'slow' });
    expect(office.asked).toEqual([FLASH, FLASH, NEXT, NEXT]);
  });

  it('uses a slow model if no better one answers', async () => {
    const slow = (nth: number) => (nth === 1 ? { after: 20_000 } : GOOD);
    const office = google(each(slow));
    expect(await office.task(NEXT)).toMatchObject({ model: NEXT, text: 'Done.' });
  });

  it('skips a model that was slow with a small task', async () => {
    const office = google({ [FLASH]: (nth) => (nth === 2 ? { ...GOOD, after: 50_000 } : GOOD) });
    expect(await office.task()).toMatchObject({ model: FLASH, text: 'Done.' });
    expect(await office.task()).toMatchObject({ model: NEXT, switched: { from: FLASH, why: 'slow' } });
    office.outside.pass(20 * MINUTE);
    expect(await office.task()).toMatchObject({ model: FLASH });
  });
});

describe('the memory of models', () => {
  it('skips a stalling model for longer each time, until it answers well', async () => {
    const { gemini, outside, task } = google({});
    await task();
    const stall = () => {
      gemini.slow(FLASH, 'key-1');
      let minutes = 0;
      for (; gemini.best(FLASH, 'text', 'key-1') !== FLASH; minutes++) outside.pass(MINUTE);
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
  ])('skips a model after %s', async (_name, reply, ms) => {
    const { gemini, outside } = google({ [FLASH]: reply });
    await gemini.pick('key-1', FLASH);
    const start = outside.now();
    while (gemini.best(FLASH) !== FLASH) outside.pass(500);
    expect(outside.now() - start).toBe(ms);
  });

  it('ignores failures from before the clock was set back', async () => {
    const { gemini, outside } = google({ [FLASH]: CAPACITY });
    await gemini.pick('key-1', FLASH);
    outside.pass(-60 * MINUTE);
    expect(gemini.best(FLASH)).toBe(FLASH);
  });

  it('resets the daily limit at midnight in California', () => {
    expect(toPacificMidnight(Date.parse('2026-12-21T23:50:00-08:00'))).toBe(11 * MINUTE);
    expect(toPacificMidnight(Date.parse('2026-07-01T12:00:00-07:00'))).toBe((12 * 60 + 1) * MINUTE);
  });

  it('remembers the models of the last three keys', () => {
    const { gemini } = google({});
    for (const key of ['a', 'b', 'c', 'a']) gemini.slow(FLASH, key);
    expect(gemini.best(FLASH, 'text', 'a')).toBe(NEXT);
    gemini.slow(FLASH, 'd');
    expect(gemini.best(FLASH, 'text', 'b')).toBe(NEXT);
    expect(gemini.best(FLASH, 'text', 'a')).toBe(FLASH);
  });
});

describe('the 3D designer', () => {
  const turn = (office: ReturnType<typeof google>, model = FLASH) =>
    office.gemini.turn('key-1', { model }).catch((error: Error) => error.message);

  it('never builds on Flash-Lite', async () => {
    expect(await google({}).gemini.pick('key-1', LITE, { use: '3d' })).toMatchObject({
      model: FLASH,
      from: LITE,
      why: '3d',
    });
  });

  it.each<[string, Reply, number]>([
    ['six per-minute limits', MINUTE_FULL, 7],
    ['two moments without capacity', CAPACITY, 3],
    ['no daily limit', PAID_DAY, 1],
  ])('waits out %s and keeps its model', async (_name, reply, sent) => {
    const office = google({ [FLASH]: reply });
    expect(await turn(office)).toContain("hit Gemini's limit");
    expect(office.asked).toEqual(Array(sent).fill(FLASH));
  });

  it('tells the owner of a free key how many requests a 3D model needs', async () => {
    expect(await turn(google({ [FLASH]: FREE_DAY }))).toContain('one 3D model can need that many');
  });
});

describe('the key test', () => {
  it.each<[string, string, Script, object]>([
    ['passes', '', {}, { model: FLASH, from: null, why: '' }],
    ['names the model that stood in', FLASH, { [FLASH]: FREE_DAY }, { model: LITE, from: FLASH, why: 'day' }],
    [
      'calls a used-up key good',
      FLASH,
      each(FREE_DAY),
      { model: null, why: 'limit', keyOnly: true, note: expect.stringContaining('free daily allowance') },
    ],
  ])('%s', async (_name, model, script, found) => {
    expect(await google(script).providers.testKey('gemini', 'key-1', model)).toMatchObject(found);
  });

  it.each<[string, string, Script, string, number]>([
    [
      'a rejected key, from the list of models alone',
      FLASH,
      { list: { status: 400, body: { error: { message: 'API key not valid.' } } } },
      'Your Gemini key was rejected. Check it in Settings.',
      1,
    ],
    ['a Pro model without billing', PRO, { [PRO]: FREE_DAY }, 'Gemini Pro models need billing turned on', 2],
    [
      'no connection',
      FLASH,
      { list: { lost: 'request' }, [FLASH]: { lost: 'request' } },
      "Couldn't reach the AI provider.",
      4,
    ],
    ["a hotel's sign-in page", FLASH, { list: { body: '<html>' } }, 'A web page came back', 1],
  ])('reports %s', async (_name, model, script, sentence, sent) => {
    const office = google(script);
    await expect(office.providers.testKey('gemini', 'key-1', model)).rejects.toThrow(sentence);
    expect(office.asked).toHaveLength(sent);
  });
});
