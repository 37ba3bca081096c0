import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { drawing } from '../../../e2e/services/drawing.js';
import { tinyPictures } from '../../engine/fixtures/real_engine.js';
import { sizeFrom } from '../core/size_from.js';
import type { JobEvent } from '../core/channels.js';
import { workshop } from '../fixtures/workshop.js';
import { meshyBalance, paidFor, testTripo } from './api.js';
import { paidParts, partArrived, tripoMesh } from './tripo.js';

tinyPictures();

const picture = async () => ({
  name: 'bird.png',
  mime: 'image/png',
  data: (await drawing('A bird', 300, 300)).toString('base64'),
});
const steps = (events: JobEvent[]) =>
  events.flatMap((event) => (event.type === 'step' ? [`${event.label}: ${event.state}`] : []));

test('a picture with the task "120 mm tall" becomes a model of that height', async () => {
  const { build, events } = await workshop();
  const done = await build({ meshy: true, task: 'Make this 120 mm tall', attachments: [await picture()] });
  expect(done).toMatchObject({
    type: 'done',
    size: [expect.any(Number), expect.any(Number), expect.closeTo(120, 1)],
    cost: 0.6,
    usage: { credits: 30 },
    openEdges: 0,
  });
  expect(done.type === 'done' && done.summary).toMatch(
    /× 120 mm .*\n- Colors.*\n- Need a base.*\n- Meshy credits used: 30 \(about \$0\.60\)\.$/,
  );
  const { dir } = done.files!;
  expect(readdirSync(dir!)).toEqual(expect.arrayContaining(['meshy.glb', 'meshy_thumb.png', 'model.stl']));
  expect(new Set(steps(events))).toEqual(
    new Set(
      [
        'Sending your picture to Meshy',
        'Meshy is turning the picture into a 3D model',
        'Sizing it for print: 120 mm tall',
      ].flatMap((label) => [`${label}: running`, `${label}: ok`]),
    ),
  );
  expect(events.flatMap((event) => (event.type === 'preview' ? [event.view] : []))).toEqual([
    'picture',
    'meshy',
  ]);
});

test('a model from Meshy costs money if it is stopped or lost, but not if Meshy refuses it or fails', async () => {
  const { build, run, stop, end, until, status, quit, services } = await workshop();
  const asked = { meshy: true, attachments: [await picture()] };
  services.next('meshy', { body: { id: 'x' } });
  services.always('meshy', ({ method }) =>
    method === 'GET' ? { body: { status: 'IN_PROGRESS', progress: 100 } } : undefined,
  );
  await run({ ...asked, jobId: 'half_way' });
  const step = await until(
    (event): event is JobEvent & { type: 'step' } => event.type === 'step' && event.progress === 99,
  );
  expect(step.meshy).toBe(true);
  void stop('half_way');
  expect(await end('half_way')).toMatchObject({
    type: 'error',
    stopped: true,
    cost: 0.6,
    files: null,
    kept: true,
  });
  services.always('meshy', null);

  // The same picture continues that order at no further cost, even if Pelmora is closed before the owner has received
  // the model. After that, the picture is a new order.
  const there = `${services.url}/meshy/files/model.glb`;
  const made = { body: { status: 'SUCCEEDED', output: { model_urls: { glb: there } } } };
  services.requests.length = 0;
  services.next('meshy', made);
  await run({ ...asked, jobId: 'closed' });
  await until(
    (event): event is JobEvent & { type: 'status' } =>
      event.type === 'status' && event.text === 'Taking a photo of the model',
  );
  quit();
  await end('closed');
  await expect.poll(status).toMatchObject({ running: 0 });
  services.next('meshy', made);
  expect(await build(asked)).toMatchObject({ type: 'done', cost: 0 });
  expect(services.requests.filter(({ method }) => method === 'POST')).toEqual([]);
  await expect.poll(status).toMatchObject({ running: 0 });

  // If a kept order has failed, a new one is placed only if the budget allows it.
  paidFor.add(asked.attachments[0]!.data, 'kept');
  services.requests.length = 0;
  services.next('meshy', { body: { status: 'FAILED', consumed_credits: 0 } });
  expect(await build({ ...asked, budget: 0.59 })).toMatchObject({
    error: expect.stringMatching(/^There isn't enough/),
  });
  expect(services.requests.filter(({ method }) => method === 'POST')).toEqual([]);

  services.next('meshy', { body: { id: 'x' } }, 'broken', 'too fast', { lost: 'before' }, 'wrong key');
  expect(await build(asked)).toMatchObject({
    error: 'Your Meshy key was rejected. Check it in Settings.',
    cost: 0.6,
  });
  paidFor.drop(asked.attachments[0]!.data);
  const failed = { status: 'FAILED', task_error: { message: 'too dark' }, consumed_credits: 30 };
  services.next('meshy', { body: { id: 'x' } }, { body: failed });
  expect(await build(asked)).toMatchObject({ error: expect.stringContaining('(too dark)'), cost: 0 });
  services.next('meshy', { status: 403, body: { message: 'Image violates our content policy' } });
  expect(await build(asked)).toMatchObject({ error: expect.stringMatching(/content rules/), cost: 0 });
  services.next('meshy', { lost: 'before' });
  expect(await build(asked)).toMatchObject({
    error: expect.stringMatching(/may have been ordered all the same/),
    cost: 0.6,
  });
  services.next('meshy', 'free plan');
  expect(await build(asked)).toMatchObject({ error: expect.stringMatching(/paid Meshy plan/), cost: 0 });
  services.requests.length = 0;
  expect(await build({ ...asked, budget: 0.59 })).toMatchObject({
    error: expect.stringMatching(/^There isn't enough/),
  });
  expect(services.requests).toEqual([]);
});

/** A reply in which Claude orders a dragon's head, looks at it and finishes. */
const dragon = {
  body: {
    content: [
      {
        type: 'tool_use',
        id: 'a',
        name: 'generate_detailed_mesh',
        input: { prompt: 'A dragon head', name: 'Dragon head', size_mm: '80', location: [0, 0, 10] },
      },
      { type: 'tool_use', id: 'b', name: 'look', input: { view: 'from above' } },
      { type: 'tool_use', id: 'c', name: 'finish', input: { summary: '# A dragon' } },
    ],
    stop_reason: 'tool_use',
    usage: { input_tokens: 0, output_tokens: 0 },
  },
};
/** The next reply: Claude has seen the picture, or why there is none, and finishes again. */
const seen = { body: { ...dragon.body, content: dragon.body.content.slice(-1) } };

test('Tripo adds a sculpted part to the scene, even if it is busy for a while, and its credits are counted', async () => {
  const { build, events, keys, services } = await workshop();
  keys.tripo = 'tsk';
  services.next('anthropic', dragon, seen);
  services.next(
    'tripo',
    { body: { data: { task_id: 'slow' } } },
    'too fast',
    'broken',
    { lost: 'before' },
    {
      body: {
        data: {
          status: 'success',
          output: { model_url: `${services.url}/tripo/files/model.glb` },
          credits_consumed: 30,
        },
      },
    },
  );
  const done = await build();
  expect(done).toMatchObject({ type: 'done', summary: 'A dragon', cost: 0.3, usage: { credits: 30 } });
  expect(Math.max(...(done.files ? (done as { size: number[] }).size : []))).toBeCloseTo(80, 0);
  expect(existsSync(join(done.files!.dir!, 'sculpt_1.glb'))).toBe(true);
  const orders = services.requests.filter(({ service, method }) => service === 'tripo' && method === 'POST');
  expect(orders).toHaveLength(1);

  // An accepted order costs money even if it fails, unless Tripo itself reports the failure.
  const taken = { body: { data: { task_id: 'task-test' } } };
  for (const [reply, cost, why] of [
    [{ body: { data: { status: 'banned', credits_consumed: 30 } } }, 0, 'Tripo refused that description'],
    [{ body: { data: { status: 'success', output: {} } } }, 0.2, 'sent no model file'],
    ['wrong key', 0.2, 'Your Tripo key was rejected'],
  ] as const) {
    services.requests.length = 0;
    services.next('anthropic', dragon, seen);
    services.next('tripo', taken, reply);
    expect(await build()).toMatchObject({
      type: 'error',
      cost,
      error: expect.stringMatching(/didn't build anything/),
    });
    expect(events.findLast((event) => event.type === 'step')).toMatchObject({
      state: 'error',
      error: expect.stringContaining(why),
    });
  }

  // The last part was paid for, but never arrived. The next build tells the AI about it. Its first download fails, so
  // the AI asks for it again, and it isn't paid for twice.
  services.requests.length = 0;
  const there = {
    body: { data: { status: 'success', output: { model_url: `${services.url}/tripo/files/model.glb` } } },
  };
  const [ordered] = dragon.body.content;
  services.next('anthropic', { body: { ...dragon.body, content: [ordered] } }, dragon, seen);
  services.next('tripo', there, 'broken', 'broken', 'broken', there);
  expect(await build()).toMatchObject({ type: 'done', cost: 0 });
  const asked = services.requests.filter(({ service }) => service === 'anthropic');
  expect(JSON.stringify(asked[0]!.body)).toMatch(/exactly this prompt: \W+A dragon head/);
  expect(JSON.stringify(asked[1]!.body)).toContain('The part is paid for and waits there');
  expect(services.requests.filter(({ path }) => path.includes('text-to-model'))).toEqual([]);
});

test('a part that was paid for but never arrived is not paid for again, even if another one arrived', async () => {
  const { services } = await workshop();
  const { signal } = new AbortController();
  const order = (prompt: string, task = 'A zoo (small)') =>
    tripoMesh('tsk', { task, prompt, detail: '' }, () => {}, signal);
  await order('A lion');
  await order('A bear');
  partArrived('A zoo (small)', 'A bear');
  // The owner has stopped the build and sends it back.
  const sentBack = 'Go on\n\n(Original request: A zoo (small))';
  expect(paidParts(sentBack)).toEqual(['A lion']);
  expect(await order('A lion', sentBack)).toMatchObject({ credits: 0 });
  expect(await order('A bear')).toMatchObject({ credits: 30 });

  // Earlier versions of Pelmora stored a part like this.
  paidFor.add('tripo\nA farm (small)', JSON.stringify({ prompt: 'A cow', id: 'kept' }));
  expect(paidParts('A farm (small)')).toEqual(['A cow']);
  const done = { status: 'success', output: { model_url: 'https://tripo.test/cow.glb' } };
  services.next('tripo', { body: { data: done } });
  expect(await order('A cow', 'A farm (small)')).toMatchObject({ credits: 0 });
  partArrived('A farm (small)', 'A cow');
  expect(paidParts('A farm (small)')).toEqual([]);
});

test('testing a key returns the credits that are left', async () => {
  const { services } = await workshop();
  expect(await testTripo('k')).toEqual({ balance: 540 });
  expect(await meshyBalance('k')).toEqual({ balance: 870 });
  services.next('tripo', 'no credit');
  await expect(testTripo('k')).rejects.toThrow(/out of credits/);
  services.next('meshy', { lost: 'before' });
  await expect(meshyBalance('k')).rejects.toThrow("Couldn't reach Meshy. Check your internet connection.");
  const blocked = { status: 403, body: '<html>Your company blocks this page: no credit cards</html>' };
  services.next('meshy', blocked);
  await expect(meshyBalance('k')).rejects.toThrow(/^A web page came back/);
  services.next('tripo', blocked);
  await expect(testTripo('k')).rejects.toThrow(/^A web page came back/);
});

test.each([
  ['make it 120 mm tall', 120, 'height', true],
  ['4 inches wide', 101.6, 'longest', true],
  ['a 5" bowl', 127, 'height', true],
  ['12 x 8 cm', 80, 'height', true],
  ['put 2 in the box', 50.8, 'height', true],
  ['1 mm', 5, 'height', true],
  ['20 millimeters, no: 2000mm high', 20, 'height', true],
  ['a cup for 4 people', 100, 'height', false],
  ['12,5 cm tall', 125, 'height', true],
  ['a 2-inch-wide box for a 3-in-1 tool', 50.8, 'longest', true],
  ['a 3-in-1 tool', 100, 'height', false],
  ['2 1/2 inches long', 63.5, 'longest', true],
  ['5½” high', 139.7, 'height', true],
  ['高さ１５ｃｍの花瓶', 150, 'height', true],
  ['a sign that says “Mia 7”, 1.5 in tall', 38.1, 'height', true],
  ['a sign that says „Bar 50 cm“, 200 mm wide', 200, 'longest', true],
  ["a sign that says 'Bar 50 cm', for the bar's door, 200 mm wide", 200, 'longest', true],
  ['Ava wrote: "Make it 20 cm tall!"', 200, 'height', true],
])('the size in "%s"', (task, mm, fit, said) => {
  expect(sizeFrom(task)).toEqual({ mm, fit, said });
});
