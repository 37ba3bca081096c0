import { randomBytes } from 'node:crypto';
import sharp from 'sharp';
import { describe, expect, it } from 'vitest';
import { FakeOutside, type Reply, type Seen } from '../fixtures/outside.js';
import { Providers } from './ask.js';
import { AiError, whyOf } from './errors.js';
import type { KeyedRequest } from './request.js';

const b64 = (text: string) => Buffer.from(text).toString('base64');
const PNG = { name: 'logo.png', mime: 'image/png', data: 'cG5n' };
const PDF = { name: 'terms.pdf', mime: 'application/pdf', data: 'cGRm' };
const CSV = { name: 'prices.csv', mime: 'text/csv', data: b64('mug,9') };
const ZIP = { name: 'all.zip', mime: 'application/zip', data: 'emlw' };

type Change = Partial<Omit<KeyedRequest, 'provider'> & { provider: string }>;

const request = (change: Change) => ({
  provider: 'anthropic',
  model: 'some-model',
  system: 'You are Maya.',
  task: 'Write a post.',
  key: 'sk-secret',
  ...change,
});

async function ask(change: Change, reply: (seen: Seen, nth: number) => Reply) {
  const outside = new FakeOutside(reply);
  const answer = await new Providers(outside)
    .call(request(change) as KeyedRequest)
    .catch((error: AiError) => error);
  return { answer, requests: outside.requests };
}

const chatAnswer = (content: string, finish = 'stop') => ({
  body: {
    choices: [{ message: { role: 'assistant', content }, finish_reason: finish }],
    usage: { prompt_tokens: 40, completion_tokens: 9 },
  },
});

describe('Claude', () => {
  it('sends files and text in one message and returns the counted answer', async () => {
    const { answer, requests } = await ask({ attachments: [PDF, CSV, PNG, ZIP], maxTokens: 50 }, () => ({
      body: {
        content: [{ type: 'text', text: ' Hello' }, { type: 'tool_use' }, { type: 'text', text: ' you ' }],
        stop_reason: 'max_tokens',
        usage: { input_tokens: 12, output_tokens: 5 },
      },
    }));
    expect(answer).toEqual({
      text: 'Hello you\n\n[The answer hit the length limit. Send it back and ask the agent to continue.]',
      inTok: 12,
      outTok: 5,
      searches: 0,
      cut: true,
    });
    expect(requests[0]).toMatchObject({
      url: 'https://api.anthropic.com/v1/messages',
      headers: { 'x-api-key': 'sk-secret', 'anthropic-version': '2023-06-01' },
      body: { model: 'some-model', max_tokens: 6050, system: 'You are Maya.' },
    });
    expect(requests[0].body.messages).toEqual([
      {
        role: 'user',
        content: [
          {
            type: 'document',
            source: { type: 'base64', media_type: 'application/pdf', data: 'cGRm' },
            title: 'terms.pdf',
          },
          { type: 'image', source: { type: 'base64', media_type: 'image/png', data: 'cG5n' } },
          {
            type: 'text',
            text: 'Write a post.\n\n--- File: prices.csv ---\nmug,9\n--- End of prices.csv ---',
          },
        ],
      },
    ]);
  });

  const piece = (text: string, stop_reason = 'pause_turn') => ({
    body: {
      content: [{ type: 'text', text }],
      stop_reason,
      usage: { input_tokens: 10, output_tokens: 1, server_tool_use: { web_search_requests: 2 } },
    },
  });

  it('continues a paused search in at most four turns, and adds up their tokens', async () => {
    const { answer, requests } = await ask({ web: true }, (_seen, nth) => {
      const { body } = piece(String(nth));
      return { body: { ...body, content: [{ type: 'text', text: '' }, ...body.content] } };
    });
    expect(answer).toMatchObject({
      text: expect.stringMatching(/^1234\n/),
      cut: true,
      inTok: 40,
      outTok: 4,
      searches: 8,
    });
    expect(requests[0].body.tools).toEqual([
      { type: 'web_search_20250305', name: 'web_search', max_uses: 5 },
    ]);
    expect(requests[0].body.system).toMatch(/When you search the web, .* no names of people/);
    expect(requests[1].body.messages).toMatchObject([{}, { content: [{ text: '1' }] }]);
  });

  it('answers without web search if the account has turned it off', async () => {
    const error = { message: 'Web search is not enabled for this organization.' };
    const { answer } = await ask({ web: true }, ({ body }) =>
      body.tools ? { status: 400, body: { error } } : piece('Hi', 'end_turn'),
    );
    expect(answer).toMatchObject({ text: expect.stringMatching(/^Hi\n\n\[Web search wasn't available/) });
  });

  it('leaves out the text between searches, and lists the cited pages', async () => {
    const cites = [{ type: 'web_search_result_location', url: 'https://www.shop.test/mugs', title: 'Mugs' }];
    const content = [
      { type: 'text', text: "I'll look up current prices." },
      { type: 'server_tool_use', name: 'web_search' },
      { type: 'web_search_tool_result', content: [] },
      { type: 'text', text: 'Let me check one more marketplace.' },
      { type: 'server_tool_use', name: 'web_search' },
      { type: 'web_search_tool_result', content: [] },
      { type: 'text', text: '## Prices\n\nMugs cost ' },
      { type: 'text', text: '$24', citations: [...cites, ...cites, { url: 'javascript:x' }] },
      { type: 'text', text: '.' },
    ];
    const { answer } = await ask({ web: true }, () => ({ body: { content, stop_reason: 'end_turn' } }));
    expect(answer).toMatchObject({
      text: '## Prices\n\nMugs cost $24.',
      sources: [{ url: 'https://www.shop.test/mugs', title: 'Mugs', domain: 'shop.test' }],
    });
  });

  it('reports a refusal as a failure, and counts its tokens', async () => {
    const { answer, requests } = await ask({}, () => piece('I would', 'refusal'));
    expect(answer).toMatchObject({
      message: 'Claude declined this request. Try wording it differently.',
      used: { inTok: 10, outTok: 1 },
    });
    expect(requests).toHaveLength(1);
  });

  it('reports the tokens used so far if the continuation fails', async () => {
    const refused = { status: 400, body: { error: { message: 'web_search was found without its result' } } };
    const { answer } = await ask({ web: true }, (_seen, nth) => (nth === 2 ? refused : piece('x')));
    expect(answer).toMatchObject({ status: 400, used: { inTok: 10, outTok: 1, searches: 2 } });
  });
});

describe('chat completions', () => {
  it.each([
    ['openai', 'https://api.openai.com/v1/chat/completions', { max_completion_tokens: 12_000 }],
    ['grok', 'https://api.x.ai/v1/chat/completions', { max_tokens: 12_000 }],
    ['deepseek', 'https://api.deepseek.com/chat/completions', { max_tokens: 12_000 }],
  ])('%s gets its own address and the right name for the token limit', async (provider, url, body) => {
    const { answer, requests } = await ask({ provider, maxTokens: 12_001, web: provider !== 'grok' }, () =>
      chatAnswer('', 'length'),
    );
    expect(requests).toHaveLength(1);
    expect(requests[0]).toMatchObject({ url, headers: { authorization: 'Bearer sk-secret' }, body });
    expect(answer).toMatchObject({
      text: expect.stringMatching(/^\(The agent returned no text\.\)\n\n\[The answer hit the length limit/),
      inTok: 40,
      outTok: 9,
      searches: 0,
    });
  });

  it('names the pictures if there are several', async () => {
    const attachments = [PNG, { ...PNG, name: 'hall bath.png' }];
    const { requests } = await ask({ provider: 'openai', attachments }, () => chatAnswer('Hi'));
    expect(JSON.stringify(requests[0].body)).toContain('in this order: logo.png, hall bath.png');
  });

  it('sends pictures and PDFs to ChatGPT', async () => {
    const { requests } = await ask({ provider: 'openai', attachments: [PNG, PDF] }, () => chatAnswer('Hi'));
    expect(requests[0].body.messages).toEqual([
      { role: 'system', content: 'You are Maya.' },
      {
        role: 'user',
        content: [
          { type: 'text', text: 'Write a post.' },
          { type: 'image_url', image_url: { url: 'data:image/png;base64,cG5n' } },
          {
            type: 'file',
            file: { filename: 'terms.pdf', file_data: 'data:application/pdf;base64,cGRm' },
          },
        ],
      },
    ]);
  });

  it('searches with Grok through its Responses format', async () => {
    const { answer, requests } = await ask({ provider: 'grok', web: true, attachments: [PNG] }, () => ({
      body: {
        status: 'completed',
        output: [
          { type: 'web_search_call' },
          { type: 'web_search_call' },
          { type: 'message', content: [{ type: 'output_text', text: 'Found it.' }] },
        ],
        usage: { input_tokens: 900, output_tokens: 30 },
      },
    }));
    expect(answer).toEqual({ text: 'Found it.', inTok: 900, outTok: 30, searches: 2 });
    expect(requests[0]).toMatchObject({
      url: 'https://api.x.ai/v1/responses',
      body: { tools: [{ type: 'web_search' }], max_output_tokens: 12_000 },
    });
  });

  it('searches with Gemini through Google’s native API, and counts the searches', async () => {
    const { answer, requests } = await ask(
      { provider: 'gemini', model: 'gemini-pro', web: true, attachments: [PNG] },
      () => ({
        body: {
          candidates: [
            {
              finishReason: 'STOP',
              content: { parts: [{ text: 'Hm.', thought: true }, { text: 'Found it.' }] },
              groundingMetadata: { webSearchQueries: ['a', 'b'] },
            },
          ],
          usageMetadata: { promptTokenCount: 100, candidatesTokenCount: 20, totalTokenCount: 300 },
        },
      }),
    );
    expect(answer).toMatchObject({ text: 'Found it.', inTok: 100, outTok: 200, searches: 2 });
    expect(requests).toHaveLength(1);
    expect(requests[0]).toMatchObject({
      url: 'https://generativelanguage.googleapis.com/v1beta/models/gemini-pro:generateContent',
      headers: { 'x-goog-api-key': 'sk-secret' },
      body: { tools: [{ google_search: {} }] },
    });
  });

  it('counts reasoning tokens that only the total includes', async () => {
    const usage = { prompt_tokens: 1000, completion_tokens: 1499, total_tokens: 5308 };
    const { answer } = await ask({ provider: 'grok' }, () => ({
      body: { ...chatAnswer('Hi').body, usage },
    }));
    expect(answer).toMatchObject({ inTok: 1000, outTok: 4308 });
  });

  const claude = (stop_reason: string) => ({
    body: { content: [{ type: 'text', text: 'Half a' }], stop_reason, usage: { output_tokens: 9 } },
  });
  const google = (finishReason: string) => ({
    body: {
      candidates: [{ content: { parts: [{ text: 'Half a' }] }, finishReason }],
      usageMetadata: { candidatesTokenCount: 9 },
    },
  });
  it.each([
    ['openai', chatAnswer('Half a', 'content_filter'), 'declined this request'],
    ['deepseek', chatAnswer('Half a', 'insufficient_system_resource'), 'broke off'],
    ['gemini', chatAnswer('Half a', 'content_filter: SAFETY'), 'declined this request'],
    ['gemini', google('SAFETY'), 'declined this request'],
    ['gemini', google('OTHER'), 'broke off'],
    ['anthropic', claude('model_context_window_exceeded'), ''],
  ])('reports an incomplete answer of %s as a failure: %j', async (provider, reply, sentence) => {
    const web = 'candidates' in reply.body;
    const { answer, requests } = await ask({ provider, model: 'gemini-pro', web }, () => reply);
    expect(answer).toMatchObject(
      sentence
        ? { message: expect.stringContaining(sentence), used: { outTok: 9 } }
        : { text: expect.stringContaining('hit the length limit'), cut: true },
    );
    expect(requests).toHaveLength(1);
  });

  it.each(['openai', 'anthropic'])(
    'estimates the tokens of a lost answer of %s, including the pictures in the request',
    async (provider) => {
      const picture = { ...PNG, data: 'A'.repeat(400_000) };
      const { answer } = await ask({ provider, attachments: [picture] }, () => ({ lost: 'answer' }));
      const { inTok, outTok } = (answer as AiError).used!;
      expect(inTok).toBeGreaterThan(1500);
      expect(inTok).toBeLessThan(2000);
      expect(outTok).toBe(1500);
    },
  );

  it.each(['anthropic', 'grok', 'gemini'])(
    'counts the usual tokens for web research of %s that was lost or stopped',
    async (provider) => {
      const research = { provider, model: 'gemini-pro', web: true };
      const lost = await ask(research, () => ({ lost: 'answer' }));
      const stop = new AbortController();
      const stopped = await ask({ ...research, signal: stop.signal }, () => {
        stop.abort();
        return { after: 1000 };
      });
      expect(String(stopped.answer)).toContain('Stopped.');
      for (const { answer } of [lost, stopped])
        expect((answer as AiError).used).toMatchObject({ inTok: 25_000, outTok: 3000, searches: 3 });
    },
  );

  it('says that the key works but its account has no credit', async () => {
    const error = "Your newly created team doesn't have any credits yet.";
    const { answer } = await ask({ provider: 'grok' }, () => ({ status: 403, body: { error } }));
    expect(String(answer)).toContain('has no credit yet');
    expect(whyOf(answer)).toBe('limit');
  });

  it('says that the account has to be verified, and not that the key is wrong', async () => {
    const error = { message: 'Your organization must be verified to use the model `gpt-image-2`.' };
    const { answer } = await ask({ provider: 'openai' }, () => ({ status: 403, body: { error } }));
    expect(String(answer)).toMatch(/key works, .*platform\.openai\.com\/settings\/organization/);
    expect(whyOf(answer)).toBe('limit');
  });

  it('leaves room for thinking in short answers, and asks the model to think less if it supports that', async () => {
    const models = { openai: 'gpt-5.6-luna', gemini: 'gemini-3.1-pro-preview', deepseek: 'deepseek-flash' };
    const sent = Object.entries(models).map(async ([provider, model]) => {
      const { requests } = await ask({ provider, model, maxTokens: 2000 }, () => chatAnswer('{}'));
      const { max_tokens, max_completion_tokens, reasoning_effort } = requests[0].body;
      return [max_tokens ?? max_completion_tokens, reasoning_effort];
    });
    expect(await Promise.all(sent)).toEqual([
      [8000, 'low'],
      [8000, 'low'],
      [8000, undefined],
    ]);
  });

  it.each(['grok', 'gemini'])('answers without web search if %s refuses it', async (provider) => {
    const { answer } = await ask({ provider, model: 'gemini-pro', web: true }, ({ url }) =>
      /responses$|:generateContent$/.test(url) ? { status: 404 } : chatAnswer('From memory.'),
    );
    expect(answer).toMatchObject({
      text: expect.stringMatching(/^From memory\.\n\n\[Web search wasn't available/),
      searches: 0,
    });
  });

  it.each([
    ['grok', { output: [{ type: 'message', content: [{ type: 'refusal', refusal: 'No.' }] }] }],
    ['gemini', { promptFeedback: { blockReason: 'PROHIBITED_CONTENT' } }],
    ['gemini', { candidates: [{ finishReason: 'SAFETY' }] }],
  ])('reports a refusal as a failure when %s searches', async (provider, body) => {
    const { answer, requests } = await ask({ provider, model: 'gemini-pro', web: true }, () => ({ body }));
    expect(answer).toMatchObject({ message: expect.stringContaining('declined this request'), used: {} });
    expect(requests).toHaveLength(1);
  });

  it('answers without web search if Google refuses it for a free key', async () => {
    const refused = { status: 429, body: { error: { message: 'You exceeded your current quota.' } } };
    const { answer } = await ask({ provider: 'gemini', model: '', web: true }, ({ url }) =>
      url.includes('generateContent') ? refused : chatAnswer('Hi'),
    );
    expect(answer).toMatchObject({ text: expect.stringMatching(/^Hi\n\n\[Web search wasn't available/) });
  });

  it('searches with another model while Google is busy', async () => {
    const busy = { status: 429, body: { error: { message: 'Resource has been exhausted.' } } };
    const found = { candidates: [{ content: { parts: [{ text: 'Found.' }] }, finishReason: 'STOP' }] };
    let tries = 0;
    const { answer } = await ask({ provider: 'gemini', model: '', web: true }, ({ url }) => {
      if (!url.includes('generateContent')) return chatAnswer('From memory.');
      return tries++ ? { body: found } : busy;
    });
    expect(answer).toMatchObject({ text: 'Found.' });
  });

  it('fails at once if the search is refused because of the key', async () => {
    const { answer, requests } = await ask({ provider: 'grok', web: true }, () => ({ status: 401 }));
    expect(whyOf(answer)).toBe('rejected');
    expect(requests).toHaveLength(1);
  });
});

it('a picture is sent to the AI with its real type, upright, small enough, and without the place where it was taken', async () => {
  const noise = sharp(randomBytes(2e3 * 2600 * 3), { raw: { width: 2600, height: 2e3, channels: 3 } });
  const small = sharp({ create: { width: 9, height: 9, channels: 3, background: 'red' } });
  const photo = await noise.jpeg({ quality: 99 }).withMetadata({ orientation: 6 }).toBuffer();
  const place = { IFD0: { Artist: 'Thaddea' }, IFD3: { GPSLatitudeRef: 'N', GPSLatitude: '46/1 47/1 12/1' } };
  const located = await small.clone().jpeg().withExif(place).toBuffer();
  const broken = located.subarray(0, -2);
  const files = [photo, await small.webp().toBuffer(), located, broken].map((bytes) => ({
    name: 'photo.jpg',
    mime: 'image/jpeg',
    data: bytes.toString('base64'),
  }));
  const { requests } = await ask({ attachments: files }, () => ({ body: {} }));
  type Asked = { content: { source: { media_type: string; data: string } }[] }[];
  const sent = (requests[0].body.messages as Asked)[0].content.slice(0, 4).map(({ source }) => source);
  const [jpeg, webp] = ['image/jpeg', 'image/webp'];
  expect(sent.map(({ media_type }) => media_type)).toEqual([jpeg, webp, jpeg, jpeg]);
  const tells = (bytes: Buffer) => bytes.includes('Thaddea');
  expect([located, broken].map(tells)).toEqual([true, true]);
  expect(sent.slice(2).map(({ data }) => tells(Buffer.from(data, 'base64')))).toEqual([false, false]);
  expect(photo.length).toBeGreaterThan(5e6);
  expect(sent[0].data.length).toBeLessThan(5e6);
  const { width, height } = await sharp(Buffer.from(sent[0].data, 'base64')).metadata();
  expect(height).toBeGreaterThan(width);
});

it('a text file is sent without embedded pictures, and with a note if only its beginning is sent', async () => {
  const file = (name: string, content: string, mime = 'text/plain') => ({
    name,
    mime,
    data: Buffer.from(content).toString('base64'),
  });
  const picture = randomBytes(60_000).toString('base64');
  const lines = picture.replace(/.{76}/g, '$&\r\n');
  const { requests } = await ask(
    {
      task: 'Sum',
      attachments: [
        file('a.html', `<img src="data:image/png;base64,${picture}"><p>$48.50</p>`),
        file('b.eml', `Base64\r\n\r\n${lines}\r\n--x`),
        file('c.csv', 'Vase;22,50\n'.repeat(50_000)),
        file('d.html', `<script>${'let a = 1;'.repeat(30_000)}</script><p>Postage $4</p>`, 'text/html'),
      ],
    },
    () => ({ body: {} }),
  );
  const [{ text }] = (requests[0].body.messages as { content: { text: string }[] }[])[0].content;
  expect(text).toContain('<img src="data:image/png;base64,…"><p>$48.50</p>');
  expect(text).toContain('--- File: d.html ---\nPostage $4\n---');
  expect(text.length).toBeLessThan(200_600);
  expect(text).toMatch(
    /\[The file goes on\. Only its first 36% is here: tell the owner so\.\]\n--- End of c\.csv/,
  );
});

describe('files that a provider cannot read', () => {
  it.each([
    [
      'anthropic',
      '',
      { ...PNG, name: 'x'.repeat(70) + '.tiff', mime: 'image/tiff' },
      `"${'x'.repeat(60)}" is a type`,
    ],
    ['gemini', '', { ...CSV, data: b64('PK\x03\x04\x14\0') }, '"prices.csv" can\'t be read as text'],
    ['anthropic', '', { ...PNG, data: b64('\0\0\0 ftypheic') }, '"logo.png" is a type of image'],
    ['anthropic', '', { ...PDF, data: b64('<!DOCTYPE html>Sign in') }, '"terms.pdf" is a web page'],
    ['deepseek', '', PNG, "Agents on DeepSeek can't look at images."],
    ['gemini', 'gemini-3.6-flash', PDF, "Agents on Gemini can't read PDF files."],
    ['grok', '', PDF, "Agents on Grok can't read PDF files."],
    ['openai', 'gpt-5.6-Luna', PDF, "GPT-5.6 Luna can't read PDF files."],
    ['openai', 'gpt-5-mini', PDF, "GPT-5.6 Luna can't read PDF files."],
  ])('%s %s', async (provider, model, file, sentence) => {
    const { answer, requests } = await ask({ provider, model, attachments: [file] }, () => chatAnswer('Hi'));
    expect(String(answer)).toContain(sentence);
    expect(requests).toEqual([]);
  });
});
