import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { describe, expect, it, onTestFinished } from 'vitest';
import { FakeOutside, type Reply } from '../fixtures/outside.js';
import { whyOf } from './errors.js';
import { send, Unanswered } from './http.js';
import { createPost, type PostOptions } from './post.js';

const BUSY = { status: 503, body: { error: { message: 'Overloaded' } } };
const LIMIT = (seconds: number) => ({ status: 429, headers: { 'retry-after': String(seconds) } });
const GOOD = { body: { fine: true } };

/** Sends one request to a provider that gives these replies in turn, and then repeats the last one. */
async function ask(replies: Reply[], options: PostOptions = {}, stopAfter?: number) {
  const outside = new FakeOutside((_request, nth) => replies[Math.min(nth, replies.length) - 1]);
  const start = outside.now();
  const stop = new AbortController();
  if (stopAfter !== undefined)
    outside.wait(stopAfter).then(
      () => stop.abort(),
      () => {},
    );
  const headers = { authorization: 'Bearer sk-secret' };
  const outcome = await createPost(outside)(
    'https://ai.test',
    headers,
    { ask: 1 },
    { ...options, signal: stop.signal },
  )
    .then((data) => ({ data, error: '', why: '' as string }))
    .catch((error: Error) => ({ data: undefined, error: error.message, why: whyOf(error) as string }));
  return { ...outcome, sent: outside.requests.map((r) => r.at - start), took: outside.now() - start };
}

describe('posting to a provider', () => {
  it('tries a busy server four times, then says that the problem is on the provider’s side', async () => {
    const { error, why, sent } = await ask([BUSY], { provider: 'anthropic' });
    expect(sent).toEqual([0, 2000, 7000, 17_000]);
    expect(error).toBe(
      "Claude is overloaded right now (error 503). Pelmora tried 4 times. This is on Claude's side: try again in a few minutes, or switch this agent to another AI in the Team tab. (Overloaded)",
    );
    expect(why).toBe('busy');
  });

  it.each<[string, Reply[], number[], string, string]>([
    ['recovers from a dropped connection', [{ lost: 'request' }, GOOD], [0, 2000], '', ''],
    [
      'gives up without a connection',
      [{ lost: 'request' }],
      [0, 2000, 7000, 17_000],
      "Couldn't reach the AI provider",
      'offline',
    ],
    [
      'never repeats a request that ran out of time',
      [{ after: 400_000 }],
      [0],
      'The AI took too long',
      'slow',
    ],
    ['waits out one short limit', [LIMIT(20), GOOD], [0, 20_500], '', ''],
    ['waits out no second limit', [LIMIT(20)], [0, 20_500], "you're sending too much", 'limit'],
    ['waits out no long limit', [LIMIT(40)], [0], "you're sending too much", 'limit'],
    ['tries an unusual server error once', [{ status: 501 }], [0], 'had a server error (error 501)', 'busy'],
    [
      'never orders again what the provider may be at work on',
      [{ lost: 'answer' }],
      [0],
      'its usual price is counted',
      'offline',
    ],
    ['takes a gateway that gave up for a lost answer', [{ status: 504 }], [0], 'price is counted', 'offline'],
    ['takes a shield that gave up for one too', [{ status: 524 }], [0], 'price is counted', 'offline'],
    ['asks again when a shield found no way to the provider', [{ status: 522 }, GOOD], [0, 2000], '', ''],
    ['takes half an answer for a lost one', [{ body: '{"choices":[{' }], [0], 'price is counted', 'offline'],
    ["takes a network's sign-in page for none", [{ body: '<html>' }], [0], 'A web page came back', 'offline'],
  ])('%s', async (_name, replies, sent, error, why) => {
    const outcome = await ask(replies, { provider: 'openai' });
    expect(outcome.sent).toEqual(sent);
    expect(outcome.error).toContain(error);
    expect(outcome.error === '').toBe(error === '');
    expect(outcome.why).toBe(why);
  });

  it('never sends half an emoji, because the provider would refuse the whole request', async () => {
    const outside = new FakeOutside(() => GOOD);
    await createPost(outside)('https://ai.test', {}, { ask: 'Today 🎉 and 🎉'.slice(0, -1) });
    expect(outside.requests[0]!.body).toEqual({ ask: 'Today 🎉 and ' });
  });

  it.each<[string, Reply[], number]>([
    ['while the provider works', [{ after: 100_000, ...GOOD }], 3000],
    ['while waiting to try again', [BUSY], 4000],
    ['while waiting out a limit', [LIMIT(20)], 5000],
  ])('stops %s', async (_name, replies, at) => {
    const { error, took } = await ask(replies, {}, at);
    expect(error).toBe('Stopped.');
    expect(took).toBe(at);
  });

  it.each([
    [
      'gemini',
      400,
      'API key not valid. Please pass a valid API key.',
      'Your Gemini key was rejected. Check it in Settings.',
      'rejected',
    ],
    [
      'grok',
      400,
      'Incorrect API key provided: xa***ey.',
      'Your Grok key was rejected. Check it in Settings.',
      'rejected',
    ],
    [
      'openai',
      401,
      'Incorrect API key provided: sk-se***t',
      'Your ChatGPT key was rejected. Check it in Settings.',
      'rejected',
    ],
    [
      'gemini',
      400,
      'User location is not supported for the API use.',
      "Google doesn't offer its free Gemini plan in your country. Turn on billing in Google AI Studio, or pick another AI in Settings.",
      'region',
    ],
    [
      'anthropic',
      404,
      'model: claude-9',
      "Claude doesn't recognize that model. Pick another in Settings. (model: claude-9)",
      'model',
    ],
    [
      'deepseek',
      400,
      'Model Not Exist',
      "DeepSeek doesn't recognize that model. Pick another in Settings. (Model Not Exist)",
      'model',
    ],
    [
      'anthropic',
      413,
      'Request too large',
      'The attached files are too large for the AI provider. Try fewer or smaller files.',
      'other',
    ],
    [
      'anthropic',
      400,
      'prompt is too long: 1300000 tokens > 1000000 maximum',
      'That is more than the AI can read at once. Try a shorter text, or fewer and smaller files.',
      'other',
    ],
    [
      'openai',
      429,
      'Request too large for gpt-5.6-luna on tokens per min (TPM): Limit 200000, Requested 450000.',
      'That is more than the AI can read at once. Try a shorter text, or fewer and smaller files.',
      'other',
    ],
    [
      'anthropic',
      400,
      'messages.0.content.0.pdf.source.base64.data: The PDF specified is password protected.',
      "That PDF is locked with a password, so the AI can't read it. Open it, print it to a new PDF, and attach that.",
      'other',
    ],
    [
      'anthropic',
      400,
      'messages.0.content.0.pdf.source.base64.data: A maximum of 100 PDF pages may be provided.',
      'That PDF has too many pages for the AI. Attach only the pages that matter.',
      'other',
    ],
    [
      'deepseek',
      402,
      'Insufficient Balance',
      'Your DeepSeek key works, but its account has no credit left. Add credit at the provider, then try again.',
      'limit',
    ],
    [
      'deepseek',
      400,
      'Content Exists Risk',
      'DeepSeek declined this request. Try wording it differently.',
      'other',
    ],
    [
      'grok',
      403,
      'Content violates usage guidelines. Failed check: SAFETY_CHECK_TYPE_BIO',
      'Grok declined this request. Try wording it differently.',
      'other',
    ],
    [
      'openai',
      403,
      'Country, region, or territory not supported',
      "ChatGPT isn't offered in your country. Pick another AI in Settings.",
      'region',
    ],
    [
      'openai',
      403,
      'Project `proj_1` does not have access to model `gpt-5.6-luna`',
      'Your ChatGPT key works, but its account may not use that model. Pick another in Settings. (Project `proj_1` does not have access to model `gpt-5.6-luna`)',
      'model',
    ],
    [
      'anthropic',
      403,
      'Request not allowed',
      'The AI provider returned an error: Request not allowed',
      'other',
    ],
    [
      'gemini',
      403,
      'Your API key was reported as leaked.',
      'Your Gemini key was rejected. Check it in Settings.',
      'rejected',
    ],
    [
      'openai',
      400,
      'Bad request with sk-secret in it',
      'The AI provider returned an error: Bad request with … in it',
      'other',
    ],
  ])('%s %i: %s', async (provider, status, message, sentence, word) => {
    const { error, why, sent } = await ask([{ status, body: { error: { message } } }], { provider });
    expect({ error, why, sent }).toEqual({ error: sentence, why: word, sent: [0] });
  });
});

it('aborts an endless answer before it fills the memory, and counts it as billed', async () => {
  const piece = Buffer.alloc(2 ** 20);
  const endless = createServer((_, answer) => {
    const more = () => {
      while (answer.write(piece));
    };
    answer.on('drain', more).on('error', () => {});
    more();
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void endless.close());
  await once(endless, 'listening');
  const { port } = endless.address() as AddressInfo;
  await expect(send(`http://127.0.0.1:${port}/`, { body: '{}' })).rejects.toThrow(Unanswered);
});
