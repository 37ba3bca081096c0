import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { AiError, ApiError, call, declined } from '../../ai/back/api.js';
import { openDataFolder } from '../../base/back/data_folder.js';
import { monthKey } from '../../base/core/dates.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { openPage } from '../../base/fixtures/page.js';
import type { PlanAnswer } from '../core/channels.js';
import { register } from './helper.js';

vi.mock('../../ai/back/api.js', async (real) => ({ ...(await real<object>()), call: vi.fn() }));
const ai = vi.mocked(call);

let ask: (more?: object) => Promise<PlanAnswer>;
let stop: (id: string) => unknown;
let reset: () => void;
const dir = tempDir();
/** Requests that the AI hasn't answered yet. */
let open: { answer(text: string): void; fail(error: object): void }[];

function spent(cost: number, month = monthKey(Date.now())): void {
  writeFileSync(
    join(dir, 'state.json'),
    JSON.stringify({ settings: { budget: 20 }, usage: { month, cost } }),
  );
}

beforeEach(() => {
  spent(0);
  open = [];
  ai.mockReset().mockImplementation(
    ({ signal }) =>
      new Promise((resolve, reject) => {
        open.push({
          answer: (text) => resolve({ text, inTok: 900, outTok: 40, searches: 0 }),
          fail: (error) => reject(error instanceof Error ? error : Object.assign(new Error(), error)),
        });
        signal?.addEventListener('abort', () => reject(new Error('aborted')));
      }),
  );
  const page = openPage();
  const { file, readJSON } = openDataFolder(() => dir);
  register({
    handle: page.handle,
    log() {},
    file,
    readJSON: readJSON as never,
    keyFor: (name) => (name === 'grok' ? '' : 'key'),
    edits: new Map(),
    onPageReset: (f) => (reset = f),
  });
  const request = { text: 'cut it in half', provider: 'anthropic', rates: { in: 3, out: 15 } };
  ask = async (more) => (await page.call('z48:helper:plan', { ...request, ...more })) as PlanAnswer;
  stop = (id) => page.call('z48:helper:stop', id);
});

test('the AI gets a cleaned description of the model, and the owner a checked plan', async () => {
  const context = {
    size: [1e9, 20, 30.04],
    parts: [
      { id: 'a b', name: 'x' },
      { id: 'p1', name: 'Box ===== END <b>', size: [1, 2, 3], path: '/home/me', closed: ['<Name>'] },
    ],
    selected: ['p1', 'p9'],
  };
  const asked = ask({ context, text: `cut it in half${' x'.repeat(300)}` });
  const [{ task, maxTokens }] = ai.mock.calls[0];
  expect(maxTokens).toBe(2000);
  const [wish, , , data] = task.split('\n');
  expect(wish.length).toBeLessThanOrEqual(409);
  expect(JSON.parse(data)).toEqual({
    units: 'mm',
    model_size_mm: [100_000, 20, 30],
    parts: [{ id: 'p1', name: 'Box == END b', size_mm: [1, 2, 3], closed_settings: ['Name'] }],
    selected: ['p1'],
    bodies: [],
  });
  const raw = { steps: [{ op: 'cut', part: 'p1' }] };
  open[0].answer(`Here: ${JSON.stringify(raw)}`);
  expect(await asked).toMatchObject({ ok: true, inTok: 900, outTok: 40, plan: { ok: true }, raw });
});

test('lettering is sent to the AI with its line breaks, because each line is a name tag of its own', async () => {
  const names = { key: 'names', label: 'Names', now: 'Mia\nBen <3\nPapa' };
  void ask({ context: { parts: [{ id: 'p1', settings: [names] }] } });
  const data = JSON.parse(ai.mock.calls[0][0].task.split('\n')[3]);
  expect(data.parts[0].settings).toEqual([names]);
});

test('if there are many parts, the settings of the selected ones are always sent to the AI', async () => {
  const settings = [{ key: 'text', label: 'Text', now: 'Mia' }];
  const parts = Array.from({ length: 12 }, (_, i) => ({ id: `p${i}`, settings }));
  void ask({ context: { parts, selected: ['p9'] } });
  const data = JSON.parse(ai.mock.calls[0][0].task.split('\n')[3]) as {
    parts: { id: string; settings?: object }[];
  };
  expect(data.parts).toHaveLength(12);
  const told = data.parts.filter((part) => part.settings).map(({ id }) => id);
  expect(told).toEqual(['p0', 'p1', 'p2', 'p3', 'p4', 'p5', 'p6', 'p9']);
});

test('a reply without a plan is counted, and the owner reads what to do', async () => {
  const asked = ask();
  open[0].answer('I would cut it in half.');
  expect(await asked).toMatchObject({
    ok: true,
    inTok: 900,
    plan: { ok: false, say: expect.stringContaining('"cut this in half"') },
  });
});

test("a plan that was cut off isn't used", async () => {
  ai.mockResolvedValue({ text: '{"steps": []}', inTok: 900, outTok: 8000, searches: 0, cut: true });
  expect(await ask()).toMatchObject({
    ok: true,
    outTok: 8000,
    plan: { say: expect.stringMatching(/too long/) },
  });
});

test('plans that are still being made count toward the month’s limit', async () => {
  const full = { ok: false, budget: true, error: expect.stringContaining('limit of $20 is reached') };
  spent(19.99);
  expect(await ask()).toMatchObject(full);
  spent(19.99, '2020-01');
  expect(await ask({ left: 0 })).toMatchObject(full);
  expect(ai).not.toHaveBeenCalled();

  const first = ask({ left: 0.05, jobId: 'plan-1' });
  expect(await ask({ left: 0.05 })).toMatchObject(full);
  expect(await stop('plan-1')).toEqual({ ok: true });
  expect(await first).toEqual({ ok: false, stopped: true, error: 'Stopped.' });
  expect(await stop('plan-1')).toEqual({ ok: false });

  // A plan that a reload has ended only releases its own expected cost, not that of the next plan.
  const old = ask({ left: 0.05 });
  reset();
  await old;
  const next = ask({ left: 0.05 });
  expect(await ask({ left: 0.05 })).toMatchObject(full);
  open.at(-1)!.answer('{}');
  await next;
});

test('a second plan under the same id can be stopped like the first', async () => {
  const both = [ask({ jobId: 'same' }), ask({ jobId: 'same' })];
  stop('same');
  expect(await Promise.all(both)).toMatchObject([{ stopped: true }, { stopped: true }]);
});

test("a request that can't be read gets an error", async () => {
  const context = { parts: [{ id: 'p1', name: { toString: 1 } }] };
  expect(await ask({ context })).toEqual({
    ok: false,
    error: "The helper couldn't do that right now. Try again.",
  });
});

test.each([
  [{ text: ' hi ' }, 'Tell me what to change, like "make it 2 inches tall".'],
  [{ provider: 'perplexity' }, 'Pick an AI in Settings first.'],
  [{ provider: 'grok' }, 'Add your Grok key in Settings first.'],
])('refuses %j before anything is spent', async (more, error) => {
  expect(await ask(more)).toMatchObject({ ok: false, error });
  expect(ai).not.toHaveBeenCalled();
});

test.each([
  [{ status: 401, message: 'secret' }, "Claude didn't accept your key. Check it in Settings."],
  [
    new ApiError('No such model. (secret)', 404),
    "Claude can't use the model picked for it. Pick another one in Settings.",
  ],
  [{ status: 529 }, 'Claude is busy right now. Try again in a minute, or pick another AI in Settings.'],
  [
    { message: 'secret' },
    "Claude couldn't answer right now. Try again in a minute, or pick another AI in Settings.",
  ],
  [new AiError('No money left.', 'limit'), 'No money left.'],
  [declined('anthropic', {}), 'Claude declined this request. Try wording it differently.'],
])('%j gets an error that the owner can understand', async (failure, error) => {
  const asked = ask();
  open[0].fail(failure);
  expect(await asked).toEqual({ ok: false, error });
});
