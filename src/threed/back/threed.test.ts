import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  writeFileSync,
  statSync,
} from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { PlainError } from '../../base/core/plain_error.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { Bridge } from '../../engine/back/bridge.js';
import { tinyPictures } from '../../engine/fixtures/real_engine.js';
import { measured } from '../../engine/fixtures/scene.js';
import { elsewhere } from '../../sync/back/api.js';
import type { JobEvent } from '../core/channels.js';
import { workshop } from '../fixtures/workshop.js';
import { cleanNews } from './clean_news.js';
import { systemPrompt } from './instructions.js';
import { countStudio, RunningBuilds } from './running.js';

tinyPictures();

const isStep =
  (state: string, n = 0) =>
  (event: JobEvent): event is JobEvent & { type: 'step' } =>
    event.type === 'step' && event.state === state && event.n >= n;

test('a keychain is built step by step, a refused step is repaired, and all files are saved', async () => {
  const { build, events, services } = await workshop();
  const done = await build();
  expect(done).toMatchObject({
    type: 'done',
    summary: expect.stringMatching(/^A keychain for Luna with a paw, 7\d × 2\d × 4 mm\./),
    finished: true,
    stopped: false,
    steps: 3,
    openEdges: 0,
    size: [expect.any(Number), expect.any(Number), expect.closeTo(4.4)],
  });
  const { dir } = done.files!;
  await expect.poll(() => existsSync(join(dir, 'live.glb'))).toBe(false);
  expect(readdirSync(dir).toSorted()).toEqual(
    [
      'look_1.png',
      'look_2.png',
      'model.blend',
      'model.glb',
      // The OBJ with its MTL has the colors for the slicer.
      'model.mtl',
      'model.obj',
      'model.stl',
      'photo.png',
      'preview.png',
    ].toSorted(),
  );
  const steps = events.filter((event) => event.type === 'step');
  expect(steps.map(({ n, state }) => `${n} ${state}`)).toEqual([
    '1 running', '1 error', '2 running', '2 ok', '3 running', '3 ok',
  ]); // prettier-ignore
  expect(events.filter(({ type }) => type === 'model')).toHaveLength(2);
  const shown = events.map((event) => JSON.stringify({ ...event, glb: '', png: '', preview: '', files: '' }));
  expect(shown.join('\n')).not.toMatch(/blender|bpy|rect\(/i);

  // The first event announces the likely cost. Then the cost grows at every turn, and the total is what the provider
  // counted.
  const told = events.filter((event) => event.type === 'usage');
  expect(told[0]).toMatchObject({ cost: 0, mayCost: expect.closeTo(0.0345) });
  const costs = told.slice(1).map(({ cost }) => cost);
  expect(costs).toHaveLength(6);
  expect(costs.toSorted((a, b) => a - b)).toEqual(costs);
  expect(done.cost).toBe(costs.at(-1));
  const { inTok, outTok } = done.usage!;
  expect(done.cost).toBeCloseTo((inTok * 3 + outTok * 15) / 1e6);

  // The AI was told why its step was refused, and saw a picture of what it had built.
  const sent = services.requests.map(({ body }) => JSON.stringify(body.messages));
  expect(sent[1]).toMatch(/"is_error":true.*imports can't be used/);
  expect(sent.at(-1)).toContain('"media_type":"image/png"');
});

test.each([
  ['openai', 'gpt-5.6-luna'],
  ['gemini', 'gemini-3.6-flash'],
  ['grok', 'grok-4'],
])('%s can build the same model, and a revision gets a new folder', async (provider, model) => {
  const { build, services } = await workshop();
  const first = await build({ provider, model, pieces: true });
  expect(first).toMatchObject({ type: 'done', finished: true, openEdges: 0 });
  expect(readdirSync(join(first.files!.dir!, 'pieces'))).toEqual(['01 Keychain.stl']);
  expect(JSON.stringify(services.requests.at(-1)!.body)).toContain('data:image/png;base64,');
  if (provider !== 'openai') return;
  const before = readFileSync(first.files!.blend!);
  const second = await build({ provider, model, from: first.files!.blend, task: 'Make it larger' });
  expect(second).toMatchObject({
    type: 'done',
    size: [expect.any(Number), expect.any(Number), expect.closeTo(5.28)],
  });
  expect(second.files!.dir).not.toBe(first.files!.dir);
  expect(readFileSync(first.files!.blend!)).toEqual(before);
  writeFileSync(first.files!.blend!, 'damaged');
  expect(await build({ provider, model, from: first.files!.blend })).toMatchObject({
    type: 'error',
    error: expect.stringMatching(/^“.+” couldn't be opened\. It may be damaged\.$/),
  });
});

test("an AI model that is no longer offered is replaced for the whole build, and the new one's price counts", async () => {
  const { build, events, services } = await workshop();
  const done = await build({
    provider: 'openai',
    model: 'gpt-5-mini',
    rates: { in: 1000, out: 1000 },
    altRates: { 'gpt-5.6-luna': { in: 1, out: 1 } },
  });
  const { inTok, outTok } = done.usage!;
  expect(done).toMatchObject({ type: 'done', cost: expect.closeTo((inTok + outTok) / 1e6) });
  expect(services.requests.filter(({ body }) => body.model === 'gpt-5-mini').length).toBeLessThan(2);
  expect(events).toContainEqual(
    expect.objectContaining({
      text: "GPT-5 mini isn't available anymore, so this build uses GPT-5.6 Luna",
    }),
  );
});

test.each(['C:\\', '/home/', '\\\\server\\'])('the path of a model in %s is never changed', (start) => {
  const files = { dir: `${start}a-blender-lid`, blend: '' };
  expect(cleanNews({ type: 'error', cost: 0, files })).toMatchObject({ files });
});

test('a build ends at once if the AI declines it, and the cost is counted', async () => {
  const { build, services } = await workshop();
  services.next('anthropic', 'declines');
  expect(await build()).toMatchObject({
    type: 'error',
    error: 'Claude declined this request. Try wording it differently.',
    usage: { inTok: 400, outTok: 3 },
  });
  expect(services.requests).toHaveLength(1);
});

test('after Stop, the running step is completed and saved, and nothing more is paid for', async () => {
  const { run, stop, end, until, services } = await workshop();
  const answer = await run({ jobId: 'stop-me' });
  expect(answer).toMatchObject({ ok: true, jobId: 'stop-me' });
  await until(isStep('running', 2));
  void stop('stop-me');
  const done = await end('stop-me');
  expect(done).toMatchObject({
    type: 'done',
    stopped: true,
    summary: "Stopped by you. Here's what was built so far.",
    files: { photo: null },
  });
  expect(existsSync(done.files!.blend!)).toBe(true);
  expect(services.requests).toHaveLength(2);
});

test('Stop while the engine starts, or while the AI thinks, ends the build at once', async () => {
  const { run, stop, reset, end, until, services } = await workshop();
  await run({ jobId: 'early' });
  void stop('early');
  expect(await end('early')).toMatchObject({ type: 'error', stopped: true, cost: 0, files: null });
  services.next('anthropic', { silent: true });
  await run({ jobId: 'thinking' });
  await until((event): event is JobEvent => event.type === 'status' && event.text === 'Planning');
  await expect.poll(() => services.requests.length).toBe(1);
  // As if the page was reloaded.
  reset();
  expect(await end('thinking')).toMatchObject({ stopped: true, error: 'Stopped before anything was built.' });
});

test('a build ends when its budget is used up, and what was built is saved', async () => {
  const { build, services } = await workshop();
  expect(await build({ budget: 0 })).toMatchObject({
    type: 'error',
    error: expect.stringMatching(/^Stopped at the spending limit before anything was built/),
    cost: 0,
  });
  expect(await build({ budget: NaN })).toMatchObject({ type: 'error', cost: 0 });
  expect(services.requests).toHaveLength(0);
  // The fourth turn uses up the budget.
  const part = await build({ budget: 0.045, rates: { in: 10, out: 'x' } });
  expect(part).toMatchObject({
    type: 'done',
    finished: false,
    summary: "Stopped at the spending limit. Here's what was built so far.",
  });
});

test("when other agents have used up the month's limit, a build ends with what it has", async () => {
  const { run, until, end, atLimit, services } = await workshop();
  const answer = (await run()) as { jobId: string };
  await until((event): event is Extract<typeof event, { type: 'model' }> => event.type === 'model');
  const asked = services.requests.length;
  await atLimit(answer.jobId);
  expect(await end(answer.jobId)).toMatchObject({
    type: 'done',
    summary: expect.stringContaining('spending limit'),
  });
  expect(services.requests.length).toBeLessThanOrEqual(asked + 1);
});

test('an AI that calls no tools is asked twice to go on, and then the build ends', async () => {
  const { build, services } = await workshop();
  const talk = {
    body: { content: [{ type: 'text', text: '**Sure!** I use Blender.' }], usage: { output_tokens: 5 } },
  };
  services.always('anthropic', talk);
  expect(await build()).toMatchObject({
    type: 'error',
    error: expect.stringMatching(/didn't build anything/),
  });
  expect(services.requests).toHaveLength(3);
});

function enginesOf() {
  const engines: Bridge[] = [];
  const start = Bridge.prototype.start;
  const spy = vi.spyOn(Bridge.prototype, 'start').mockImplementation(function (this: Bridge, ...rest) {
    engines.push(this);
    return start.apply(this, rest);
  });
  onTestFinished(() => spy.mockRestore());
  return { engines, spy };
}

const call = (name: string, input = {}) => ({
  body: { content: [{ type: 'tool_use', id: 'a', name, input }] },
});

test('if the engine itself fails, a new one repeats the step at no cost', async () => {
  const { build, services, events } = await workshop();
  const { engines } = enginesOf();
  const spy = vi.mocked(Bridge.prototype.send);
  const send = spy.getMockImplementation()!;
  spy.mockImplementation(function (this: Bridge, cmd, ...rest) {
    return this === engines[0] && cmd.cmd === 'exec'
      ? Promise.resolve({ ok: false, fault: true, error: 'The 3D engine has a problem.' })
      : send.call(this, cmd, ...rest);
  });
  onTestFinished(() => void spy.mockImplementation(send));
  const code = "put('A', block('A', '#ff0000', 10, 10, 10))";
  services.next('anthropic', call('run_blender_code', { code }), call('finish'), call('finish'));
  expect(await build()).toMatchObject({ type: 'done', finished: true, size: [10, 10, 10] });
  expect(engines).toHaveLength(2);
  expect(events.filter(isStep('error'))).toEqual([]);
});

test('loose parts get a print file each, and the AI and the owner are told about parts that start in the air', async () => {
  const { build, services } = await workshop();
  const code = `
put('Name', block('Name', '#ffffff', 20, 2, 8), 0, -15.5, 10)
put('Cart', block('Cart', '#2f6fd9', 50, 30, 20), 0, 0, 5)
wheel = rod('Wheel', '#222222', (0, -3, 0), (0, 3, 0), 9)
for i, x in enumerate((-15, 15)):
    put(f'Wheel {i + 1}', wheel, x, -20, 9, apart=True)
put('Flag', block('Flag', '#ff0000', 9, 1, 6), 0, 0, 40)`;
  services.next('anthropic', call('run_blender_code', { code }), call('finish'), call('finish'));
  const done = await build();
  expect(done).toMatchObject({
    inTheAir: ['Flag'],
    summary: expect.stringContaining('3 pieces saved'),
  });
  const told = JSON.stringify(services.requests[1]!.body.messages);
  expect(told).toMatch(/in_the_air[^a-zA-Z]*Flag/);
  const folder = join(done.files!.dir!, 'pieces');
  const sizes = readdirSync(folder).map((name) => [
    name,
    ...measured(join(folder, name)).size.map(Math.round),
  ]);
  expect(sizes).toEqual([
    ['01 Wheel 1.stl', 18, 18, 6],
    ['02 Wheel 2.stl', 18, 18, 6],
    ['03 Cart.stl', 50, 32, 41],
  ]);
});

test('a step that kills the engine is undone, and the AI is told and continues', async () => {
  const { run, until, end, services, events } = await workshop();
  const { engines } = enginesOf();
  const code = "put('A', block('A', '#ff0000', 10, 10, 10))";
  services.next(
    'anthropic',
    call('run_blender_code', { code }),
    call('run_blender_code', { code: "remove('A')\nwhile True: pass" }),
    call('finish'),
    call('finish'),
  );
  await run({ jobId: 'survives' });
  await until(isStep('running', 2));
  engines[0]!.proc!.kill('SIGKILL');
  expect(await end('survives')).toMatchObject({ type: 'done', finished: true, size: [10, 10, 10] });
  expect(events.filter(isStep('error', 2))).toHaveLength(1);
  expect(JSON.stringify(services.requests[2]!.body)).toMatch(/closed unexpectedly\. The model is back/);
});

test('the summary tells the owner which part needs a brim', async () => {
  const { build, services } = await workshop();
  const code =
    "put('Foot', block('A', '#ff0000', 30, 30, 10))\nput('Wand', [ball('B', '#ff0000', (0, 0, 60), 9), rod('B', '#ff0000', (0, 0, 10), (0, 0, 55), 2)], apart=True)";
  services.next('anthropic', call('run_blender_code', { code }), call('finish'), call('finish'));
  expect(await build()).toMatchObject({ summary: expect.stringContaining('with a brim: Wand would stand') });
});

test('the model is saved even if the engine dies while the owner stops the build', async () => {
  const { run, stop, until, end, services } = await workshop();
  const { engines } = enginesOf();
  services.next(
    'anthropic',
    call('run_blender_code', { code: "put('A', block('A', '#ff0000', 10, 10, 10))" }),
    call('run_blender_code', { code: 'while True: pass' }),
  );
  await run({ jobId: 'both' });
  await until(isStep('running', 2));
  void stop('both');
  engines[0]!.proc!.kill('SIGKILL');
  expect(await end('both')).toMatchObject({
    type: 'done',
    stopped: true,
    size: [10, 10, 10],
    files: { stl: expect.stringContaining('model.stl') },
  });
});

test("a build doesn't end before the AI has seen all pictures that it asked for", async () => {
  const { build, services } = await workshop();
  const stepOf = (code: string) => ({
    id: 'a',
    function: { name: 'run_blender_code', arguments: JSON.stringify({ code }) },
  });
  const step = stepOf("put('A', block('A', '#ff0000', 10, 10, 10))");
  const looks = ['iso', 'front', 'side', 'top'].map((view) => ({
    id: view,
    function: { name: 'look', arguments: JSON.stringify({ view }) },
  }));
  const end = { id: 'end', function: { name: 'finish', arguments: '{}' } };
  const calls = [step, ...looks, end, { ...end, id: 'again' }];
  const reply = (...sent: object[]) => ({ body: { choices: [{ message: { tool_calls: sent } }] } });
  // The AI is also told about a step that has failed.
  services.next('grok', reply(...calls), reply(stepOf('1 / 0'), looks[0]!, end), reply(looks[0]!, end));
  expect(await build({ provider: 'grok', model: 'grok-4' })).toMatchObject({ type: 'done' });
  expect(JSON.stringify(services.requests[1]!.body).match(/data:image\/png/g)).toHaveLength(4);
  // Nothing has changed since then, so another look doesn't delay the end.
  expect(services.requests).toHaveLength(3);

  // The AI is told about a step that couldn't be parsed, even though nothing has changed since its last look.
  const unread = { ...step, function: { ...step.function, arguments: '{"code' } };
  services.next('grok', reply(step, looks[0]!), reply(end, unread, looks[0]!), reply(end));
  expect(await build({ provider: 'grok', model: 'grok-4' })).toMatchObject({ finished: true });
  expect(services.requests).toHaveLength(6);

  // An AI that builds, looks and finishes in every reply is stopped long before the last turn.
  services.next('grok', ...Array<object>(4).fill(reply(step, looks[0]!, end)));
  expect(await build({ provider: 'grok', model: 'grok-4' })).toMatchObject({ finished: true });
  expect(services.requests).toHaveLength(10);

  // An AI with a failed call in every reply is stopped, too. Its summary isn't used, because it describes changes that
  // were never made.
  const told = { ...end, function: { name: 'finish', arguments: '{"summary":"A red dragon."}' } };
  services.next('grok', reply(step, looks[0]!), ...Array<object>(10).fill(reply(step, unread, told)));
  const summary = "Here's the model as far as the agent got.";
  expect(await build({ provider: 'grok', model: 'grok-4' })).toMatchObject({ finished: true, summary });
  expect(services.requests).toHaveLength(21);
});

test("the AI is asked again if Gemini couldn't parse its tool call", async () => {
  const { build, services } = await workshop();
  const garbled = { finish_reason: 'function_call_filter: MALFORMED_FUNCTION_CALL' };
  services.next('gemini', ...Array.from({ length: 3 }, () => ({ body: { choices: [garbled] } })));
  expect(await build({ provider: 'gemini', model: 'gemini-3.5-flash' })).toMatchObject({
    type: 'done',
    finished: true,
  });
  expect(JSON.stringify(services.requests.at(-1)!.body)).toContain("couldn't be read. Send it again");
});

test("if the engine can't be restarted, the project file is kept and the next try continues from there", async () => {
  const { run, until, end, build, quit, services } = await workshop();
  const { engines, spy } = enginesOf();
  await run({ jobId: 'dies' });
  await until(isStep('running', 3));
  spy.mockRejectedValueOnce(new PlainError('No engine.'));
  engines[0]!.proc!.kill('SIGKILL');
  const failed = await end('dies');
  expect(failed).toMatchObject({ type: 'error', error: 'No engine.' });
  expect(existsSync(failed.files!.blend!)).toBe(true);

  services.requests.length = 0;
  services.next('anthropic', { silent: true });
  const { blend } = failed.files!;
  await run({ jobId: 'quits', from: blend, built: blend });
  await expect.poll(() => services.requests.length).toBe(1);
  expect(JSON.stringify(services.requests[0]!.body)).toMatch(
    /What you had built is loaded.*Before this task the model was.*Luna/,
  );
  quit();
  expect(engines[1]!.dead).toBe(true);
  await end('quits');

  services.next('anthropic', 'wrong key');
  expect(await build()).toMatchObject({
    error: 'Your Claude key was rejected. Check it in Settings.',
    files: null,
  });
});

test('only two builds can run at once, and a refused build says why', async () => {
  const { run, keys, services, stop, end, status } = await workshop();
  services.always('anthropic', { silent: true });
  await run({ jobId: 'first' });
  countStudio(() => 1);
  const full = 'Two 3D models are already being built. Wait for one to finish, then send this again.';
  expect(await run()).toEqual({ ok: false, error: full });
  countStudio(() => 0);
  expect(await run({ jobId: 'first' })).toMatchObject({ error: 'That 3D job is already running.' });
  expect(await run({ from: '/etc/passwd' })).toMatchObject({
    error: expect.stringMatching(/^The earlier model/),
  });
  // The file is only late, so don't suggest a new task, which would cost money again.
  vi.spyOn(elsewhere(), 'mayCome').mockReturnValueOnce(true);
  expect(await run({ from: '/synced/model.blend' })).toMatchObject({
    error: expect.stringContaining('comes within a few minutes'),
  });
  const odd = await run({ jobId: 'a b' });
  expect(odd).toMatchObject({ ok: true, jobId: expect.stringMatching(/^[0-9a-f-]{36}$/) });
  expect(await status()).toMatchObject({ running: 2 });
  expect(await run()).toEqual({ ok: false, error: full });
  for (const id of ['first', odd.ok ? odd.jobId : '']) {
    void stop(id);
    await end(id);
  }
  delete keys.openai;
  expect(await run({ provider: 'openai' })).toMatchObject({
    error: 'Add your ChatGPT key in Settings first.',
  });
  expect(await run({ provider: 'deepseek' })).toMatchObject({
    error: expect.stringMatching(/^The 3D designer works/),
  });
  expect(await run({ meshy: true })).toMatchObject({ error: expect.stringMatching(/needs a PNG or JPG/) });
  delete keys.meshy;
  expect(await run({ meshy: true })).toMatchObject({ needKey: 'meshy' });
});

test('a build that is stopped while the engine is being set up returns that as its result, without an event', async () => {
  const { run, stop, events } = await workshop({
    ensureEngine: (status, signal) =>
      new Promise((_done, fail) => {
        status({ state: 'downloading', pct: 12 });
        signal.addEventListener('abort', () => fail(new Error('left')));
      }),
  });
  const picture = { name: 'cup.png', mime: 'image/png', data: '' };
  const answer = run({ jobId: 'wait', meshy: true, attachments: [picture] });
  await expect.poll(() => events).toMatchObject([{ text: 'Setting up the 3D engine (one time): 12%' }]);
  void stop('wait');
  expect(await answer).toEqual({ ok: false, stopped: true, error: 'Stopped.' });
  expect(events).toHaveLength(1);
});

test('every function in the instructions exists, and their example can be printed', async () => {
  const { services, build } = await workshop();
  const [, kit = ''] = systemPrompt({ blender: '5', tripo: false, plate: [220, 220, 250] }).split(
    'The building kit',
  );
  const example = /```\n([^]*?)```/.exec(kit)![1]!;
  const words = new Set([...kit.matchAll(/(?<![.\w])([a-z_]+)\(/g)].map(([, word]) => word!));
  expect(words.size).toBeGreaterThan(50);
  const outlines = /ready outlines: ([^.]*)\./.exec(kit)![1]!.split(' ');
  const code = `${example}\nall([${[...words].join(', ')}])\nprint(sum([area(drawn(one, 20)) > 20 for one in ${JSON.stringify(outlines)}]))`;
  const step = { type: 'tool_use', id: 'a', name: 'run_blender_code', input: { code } };
  services.next('anthropic', { body: { content: [step] } });
  expect(await build()).toMatchObject({ type: 'done', openEdges: 0 });
  const answer = JSON.stringify(services.requests[1]!.body.messages);
  expect(answer).toContain(String.raw`\"printed\":\"${outlines.length}`);
});

test('arguments have the same names in the instructions as in the kit, because the AI uses them as keywords', () => {
  const blender = new URL('../../engine/blender/', import.meta.url);
  const read = (file: string) => readFileSync(new URL(file, blender), 'utf8');
  const takes = new Map<string, string>();
  for (const [, module, words] of read('sandbox/offer.py').matchAll(/^ {4}(\w+): '([^']+)',$/gm)) {
    const source = read(module === 'ready' ? 'sandbox/ready.py' : `kit/${module}.py`);
    for (const word of words!.split(' '))
      takes.set(word, new RegExp(`^def ${word}\\(([^]*?)\\):\n`, 'm').exec(source)![1]!);
  }
  const said = [
    ...systemPrompt({ blender: '5', tripo: false, plate: [220, 220, 250] }).matchAll(
      /(?<![.\w])(\w+)\(([a-z]\w+(?:, [a-z]\w*)*)(?=[,)])/g,
    ),
  ].filter(([, word]) => takes.has(word!));
  expect(said.length).toBeGreaterThan(30);
  const wrong = said.filter(([, word, names]) => {
    const own = takes.get(word!)!;
    return !own.includes('*') && names!.split(', ').some((name) => !new RegExp(`\\b${name}\\b`).test(own));
  });
  expect(wrong.map(([call]) => call)).toEqual([]);
});

test("a model that can't be saved completely ends with an error and the path of its project file", async () => {
  const { run, end } = await workshop();
  const answer = await run({ jobId: 'blocked' });
  mkdirSync(join(answer.ok ? answer.dir : '', 'model.glb'), { recursive: true });
  const { files, ...error } = await end('blocked');
  expect(error).toMatchObject({
    type: 'error',
    error: expect.stringMatching(/^The model couldn't be saved/),
  });
  expect(statSync(files!.blend!).isFile()).toBe(true);
});

test("no AI is paid if Pelmora or the engine can't write to the model's folder", async () => {
  let where: string | null = null;
  const { run, end, build, services } = await workshop({ jobDir: () => where ?? join(tempDir(), 'one') });
  const answer = await run({ jobId: 'engine' });
  // The engine can rename one blocked file, but not a second one.
  for (const name of ['trial.blend', 'trial.blend1'])
    mkdirSync(join(answer.ok ? answer.dir : '', name, 'held'), { recursive: true });
  expect(await end('engine')).toMatchObject({ cost: 0, error: expect.stringContaining("couldn't be saved") });

  where = join(tempDir(), 'file', 'one');
  writeFileSync(join(where, '..'), '');
  expect(await build()).toMatchObject({ cost: 0, error: expect.stringContaining("couldn't start") });
  expect(services.requests).toEqual([]);
});

test('a build continues in its folder when OneDrive moves Documents', async () => {
  let moved: string | null = null;
  const { run, until, end } = await workshop({ inModels: () => moved });
  const answer = await run({ jobId: 'moved' });
  await until(isStep('ok'));
  moved = join(tempDir(), 'keychain');
  renameSync(answer.ok ? answer.dir : '', moved);
  expect(await end('moved')).toMatchObject({ type: 'done', finished: true, files: { dir: moved } });
});

test('two builds share one budget', () => {
  const builds = new RunningBuilds();
  const mine = { spent: 0, stop() {}, cost: () => mine.spent };
  const other = { spent: 1, stop() {}, cost: () => other.spent };
  builds.set('other', other);
  const others = builds.othersSpent(mine);
  builds.set('mine', mine);
  expect(others()).toBe(0);
  other.spent = 1.5;
  mine.spent = 4;
  expect(others()).toBe(0.5);
  builds.end('other');
  expect(others()).toBe(0.5);
});
