import { expect, it } from 'vitest';
import { openPage } from '../../base/fixtures/page.js';
import { FakeOutside, type Reply } from '../fixtures/outside.js';
import { Providers } from './ask.js';
import { aiJobs, answerCalls, onAiStop } from './calls.js';
import type { AiContext } from './context.js';

function office(reply: Reply) {
  const outside = new FakeOutside(() => reply);
  const fromPage = openPage();
  const ctx = {
    handle: fromPage.handle,
    key: (name: string) => (name === 'grok' ? '' : 'sk-secret'),
  };
  answerCalls(ctx as unknown as AiContext, new Providers(outside));
  const call = async (channel: string, argument: unknown) => fromPage.call(channel, argument);
  return { outside, call };
}

const BUSY = { status: 503 };
const task = (jobId: unknown, provider = 'openai') => ({
  jobId,
  provider,
  model: 'm',
  system: '',
  task: 'Hi',
});

it('refuses unknown providers and missing keys before anything is sent', async () => {
  const { call, outside } = office({});
  expect(await call('ai:call', task('abcd', 'nobody'))).toMatchObject({
    ok: false,
    error: 'Unknown AI provider. Pick one in Settings.',
  });
  expect(await call('ai:call', task('abcd', 'grok'))).toEqual({
    ok: false,
    error: 'Add your Grok key in Settings first.',
  });
  expect(await call('ai:call', null)).toMatchObject({ ok: false });
  expect(outside.requests).toEqual([]);
});

it('stops a job and its lookups, even if an earlier job had the same id', async () => {
  const { call, outside } = office(BUSY);
  const lookups: string[] = [];
  onAiStop((id) => lookups.push(id));
  const first = call('ai:call', task('job1'));
  await outside.wait(16_000);
  // The first request ends a second from now. Its end must not remove the second one, which Stop has to find.
  const second = call('ai:call', task('job1'));
  expect(await first).toMatchObject({ ok: false, why: 'busy', stopped: false });
  expect(await call('ai:stop', 'job1')).toBe(true);
  expect(await second).toEqual({ ok: false, stopped: true, error: 'Stopped.', why: '' });
  expect(lookups).toEqual(['job1']);
});

it('stops all jobs when the page closes, even those without an id', async () => {
  const { call, outside } = office(BUSY);
  const running = call('ai:call', task('x'));
  await outside.wait(1000);
  await call('ai:stop', 'x');
  aiJobs.stopAll();
  expect(await running).toMatchObject({ stopped: true });
});
