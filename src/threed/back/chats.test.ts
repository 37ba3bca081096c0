import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startServices, type Services } from '../../../e2e/services/services.js';
import { setPackaged } from '../../ai/back/addresses.js';
import { PROV, whoCan } from '../../ai/core/providers.js';
import { AnthropicChat } from './claude_chat.js';
import { firstMessage, systemPrompt } from './instructions.js';
import { OpenAIChat } from './openai_chat.js';
import { tools } from './tools.js';

let services: Services;
beforeEach(async () => {
  services = await startServices();
  Object.assign(process.env, services.env);
  setPackaged(false);
});
afterEach(() => {
  vi.unstubAllEnvs();
  return services.close();
});

const options = {
  provider: 'anthropic' as const,
  key: 'sk',
  model: 'm',
  system: 'You build.',
  tools: tools(false),
};
const { signal } = new AbortController();
const usage = () => ({ inTok: 0, outTok: 0 });
const sent = () => JSON.stringify(services.requests.at(-1)!.body);
const pictures = () => [...sent().matchAll(/PIC\d+/g)].map(String);
const refused = (message: string) => ({ status: 400, body: { error: { message } } });

test.each(whoCan(({ t3d }) => t3d))('builds with %s send the key only to that service', async (provider) => {
  const key = `key-of-${provider}`;
  vi.stubEnv(`PLM_${provider.toUpperCase()}`, `${services.url}/${provider}`);
  const chat = new (PROV[provider].speaks === 'messages' ? AnthropicChat : OpenAIChat)({
    ...options,
    provider,
    key,
  });
  chat.start('A cup', []);
  services.always(provider, { status: 400 });
  await chat.turn(usage(), signal).catch(() => {});
  expect(services.requests.map(({ service }) => service)).toEqual([provider]);
  expect(JSON.stringify(services.requests[0]!.headers)).toContain(key);
});

test('if Claude refuses its earlier thinking, it is asked to ignore it, and then no thinking is sent anymore', async () => {
  const chat = new AnthropicChat(options);
  chat.start('A cup', []);
  const thought = { type: 'thinking', thinking: 'Hm.', signature: 's' };
  const counted = {
    input_tokens: 7,
    cache_read_input_tokens: 1000,
    cache_creation_input_tokens: 1000,
    output_tokens: 5,
  };
  services.next('anthropic', { body: { content: [thought], usage: counted } });
  const used = usage();
  expect(await chat.turn(used, signal)).toEqual({ text: '', calls: [], cut: false });
  expect(used).toEqual({ inTok: 7 + 100 + 1250, outTok: 5 });

  chat.say('Go on');
  const bound = refused('messages.1: `thinking` block is bound to a different conversation');
  services.next('anthropic', bound, refused('no'), { body: { stop_reason: 'max_tokens' } });
  expect(await chat.turn(usage(), signal)).toMatchObject({ cut: true });
  const [, keep, drop, strip] = services.requests;
  expect(JSON.stringify(keep!.body)).toContain('Hm.');
  expect(drop!.headers['anthropic-beta']).toBe('thinking-binding-controls-2026-08-01');
  expect(drop!.body.thinking).toMatchObject({ type: 'adaptive' });
  expect(JSON.stringify(strip!.body)).not.toContain('Hm.');
  expect(JSON.stringify(strip!.body)).toContain('(no reply)');

  chat.say('And?');
  services.next('anthropic', refused('prompt is too long'));
  await expect(chat.turn(usage(), signal)).rejects.toThrow('more than the AI can read');
  expect(services.requests).toHaveLength(5);
});

test('nothing is sent back to Claude that would make it refuse the conversation', async () => {
  const chat = new AnthropicChat(options);
  chat.start('A cup', []);
  const thought = { type: 'thinking', thinking: 'Hm.', signature: 's' };
  const look = { type: 'tool_use', id: 'a', name: 'look', input: {} };
  services.next(
    'anthropic',
    { body: { content: [thought] } },
    { body: { content: [{ type: 'text' }, look] } },
  );
  await chat.turn(usage(), signal);
  chat.say('Go on');
  await chat.turn(usage(), signal);
  chat.results([{ id: 'a', text: 'The view.' }]);
  await chat.turn(usage(), signal);
  expect(services.requests.at(-1)!.body.messages).toMatchObject([
    {},
    { content: [thought, { text: '(no reply)' }] },
    {},
    { content: [look] },
    {},
  ]);
});

test.each([
  ['Claude', () => new AnthropicChat(options), 6, 'PIC0 PIC5 PIC6 PIC7'],
  ['the others', () => new OpenAIChat({ ...options, provider: 'grok' }), 2, 'PIC5 PIC6 PIC7'],
])('old pictures are removed from the conversation with %s', async (_, make, kept, left) => {
  const chat = make();
  chat.start('Like this', [{ mime: 'image/png', data: 'PIC0' }]);
  for (let n = 1; n <= 7; n++) {
    const { calls } = await chat.turn(usage(), signal);
    if (n === kept + 1) expect(pictures()).toHaveLength(kept + 1);
    chat.results([{ id: calls[0]!.id, text: 'The view.', image: `PIC${n}` }]);
    chat.prune();
  }
  await chat.turn(usage(), signal);
  expect(pictures()).toEqual(left.split(' '));
  expect(sent()).toContain('[older preview image removed]');
});

test("tool arguments that aren't an object are null", async () => {
  const chat = new OpenAIChat({ ...options, provider: 'openai' });
  chat.start('A cup', []);
  const call = (given: string) => ({ id: given, function: { name: 'look', arguments: given } });
  const tool_calls = ['null', '5', '{"view"', '', '{"view":"top"}'].map(call);
  services.next('openai', { body: { choices: [{ message: { tool_calls }, finish_reason: 'length' }] } });
  const turn = await chat.turn(usage(), signal);
  expect(turn.cut).toBe(true);
  expect(turn.calls.map(({ input }) => input)).toEqual([null, null, null, {}, { view: 'top' }]);
});

test.each([
  ['gemini', '{"role":"assistant","tool_calls"'],
  ['grok', '{"role":"assistant","content":"","tool_calls"'],
] as const)('%s gets back its replies without text in a form that it accepts', async (provider, reply) => {
  const chat = new OpenAIChat({ ...options, provider });
  chat.start('A cup', []);
  const tool_calls = [{ id: 'a', function: { name: 'look', arguments: '{}' } }];
  const answer = (message: object) => ({ body: { choices: [{ message, finish_reason: 'stop' }] } });
  services.next(provider, answer({ tool_calls }), answer({}));
  await chat.turn(usage(), signal);
  chat.results([{ id: 'a', text: 'The view.' }]);
  await chat.turn(usage(), signal);
  chat.say('Go on');
  await chat.turn(usage(), signal);
  expect(sent()).toContain(reply);
  expect(sent()).toContain('{"role":"assistant","content":"(no reply)"}');
});

test('the first message has the text files and pictures, and other files are refused', async () => {
  const file = (name: string, mime: string, content = 'x') => ({
    name,
    mime,
    data: Buffer.from(content).toString('base64'),
  });
  const { text, pictures: seen } = await firstMessage('A cup', [
    file('sizes.csv', 'text/csv', 'a,'.repeat(50_000)),
    file('a.gif', 'image/gif'),
    file('b.json', 'application/json', '{}'),
    file('c.xml', 'application/xml', '<c/>'),
  ]);
  expect(text.replace(/(a,){9,}/, (all) => String(all.length))).toBe(
    'A cup\n\n--- File: sizes.csv ---\n60000\n[The file goes on. Only its first 60% is here: tell the owner so.]\n\n--- File: b.json ---\n{}\n\n--- File: c.xml ---\n<c/>\n\nReference images are attached.',
  );
  expect(seen).toHaveLength(1);
  await expect(firstMessage('', [file('plan.pdf', 'application/pdf')])).rejects.toThrow(
    /^The 3D designer can use .*"plan.pdf"/,
  );
});

test('with a Tripo key, the designer gets the sculpting tool', () => {
  expect(tools(true).map(({ name }) => name)).toContain('generate_detailed_mesh');
  expect(systemPrompt({ blender: '5.2.1', tripo: true, plate: [220, 220, 250] })).toMatch(
    /call generate_detailed_mesh/,
  );
  expect(
    systemPrompt({ blender: '5.2.1', tripo: false, biz: 'Oak', agentName: 'Mia', plate: [220, 220, 250] }),
  ).toMatch(/^You are Mia, the 3D designer at Oak\. [^]*adding a Tripo key/);
});
