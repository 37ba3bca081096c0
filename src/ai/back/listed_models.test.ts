import { expect, it } from 'vitest';
import { FakeOutside } from '../fixtures/outside.js';
import { MODELS } from '../../office/core/providers.js';
import { PROV, PROVIDERS } from '../core/providers.js';
import { Providers } from './ask.js';
import type { KeyedRequest } from './request.js';

const WEEK = 7 * 24 * 3_600_000;
const GONE = { status: 404, body: { error: { message: 'The model does not exist.' } } };
const GOOD = {
  body: {
    choices: [{ message: { content: 'Done.' }, finish_reason: 'stop' }],
    content: [{ type: 'text', text: 'Done.' }],
    stop_reason: 'end_turn',
    usage: {},
  },
};
const [SONNET, OPUS, HAIKU] = MODELS.anthropic as [string, string, string];

/**
 * Stand-ins for the providers, which have discontinued the models in `ended`. `start()` restarts Pelmora with the
 * same files.
 */
function office(ended: string[], files = new Map<string, unknown>()) {
  const asked: string[] = [];
  const outside = new FakeOutside(({ body }) => {
    asked.push(String(body.model));
    return ended.includes(String(body.model)) ? GONE : GOOD;
  });
  const start = () => {
    const providers = new Providers(outside);
    providers.models.keepIn({
      readJSON: <T>({ name }: { name: string }, fallback?: T) => (files.get(name) ?? fallback) as T,
      writeJSON: ({ name }, value) => void files.set(name, structuredClone(value)),
    });
    return providers;
  };
  const request: KeyedRequest = { provider: 'anthropic', model: OPUS, system: '', task: 'Hi', key: 'k' };
  return { asked, outside, start, request };
}

it('uses the next listed model if one was discontinued, and remembers that for a week', async () => {
  const ended = [OPUS, HAIKU];
  const { asked, outside, start, request } = office(ended);
  const other = { model: SONNET, switched: { from: OPUS, why: 'gone' } };
  expect(await start().call(request)).toMatchObject({ text: 'Done.', ...other });
  expect(asked.splice(0)).toEqual([...ended, SONNET]);
  expect(await start().call(request)).toMatchObject(other);
  expect(asked.splice(0)).toEqual([SONNET]);

  ended.length = 0;
  outside.pass(WEEK + 1);
  expect(await start().call(request)).not.toHaveProperty('switched');
  expect(asked).toEqual([OPUS]);
});

it('tries a discontinued model again if the clock was set back since', async () => {
  const ended = [OPUS];
  const { asked, outside, start, request } = office(ended);
  await start().call(request);
  ended.length = 0;
  outside.pass(-WEEK);
  expect(await start().call(request)).not.toHaveProperty('switched');
  expect(asked.at(-1)).toBe(OPUS);
});

it('accepts a working key whose model was discontinued, and tries that model again in each test', async () => {
  const { asked, start } = office(['gpt-5-mini']);
  for (const _ of [1, 2])
    expect(await start().testKey('openai', 'k', 'gpt-5-mini')).toEqual({
      model: 'gpt-5.6-luna',
      from: 'gpt-5-mini',
      why: 'gone',
    });
  expect(asked).toEqual(['gpt-5-mini', 'gpt-5.6-luna', 'gpt-5-mini', 'gpt-5.6-luna']);
});

it('uses a Flash model if the Pro model was discontinued', async () => {
  const pro = 'gemini-3.1-pro-preview';
  const { start, request } = office([pro]);
  const answer = await start().call({ ...request, provider: 'gemini', model: pro });
  expect(answer).toMatchObject({ model: MODELS.gemini[0], switched: { from: pro, why: 'gone' } });
  expect(await start().testKey('gemini', 'k', pro)).toEqual({
    model: MODELS.gemini[0],
    from: pro,
    why: 'gone',
  });
});

it('never replaces a model that the owner typed, and says so if all listed ones were discontinued', async () => {
  const { asked, start, request } = office(['my-model', SONNET, OPUS, HAIKU]);
  for (const model of ['my-model', OPUS])
    await expect(start().call({ ...request, model })).rejects.toThrow("Claude doesn't recognize that model.");
  expect(asked).toEqual(['my-model', OPUS, HAIKU, SONNET]);
});

it('has no two models with the same name, because the monthly limit finds prices by name', () => {
  const names = PROVIDERS.flatMap((id) => Object.keys(PROV[id].models));
  expect(names).toEqual([...new Set(names)]);
});
