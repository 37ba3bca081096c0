import { beforeEach, expect, test, vi } from 'vitest';
import { BUILT_KEPT } from '../../../threed/core/channels.js';
import { NO_TEXT, TEXT_TASK, type AiRequest } from '../../../ai/core/request.js';
import type { Research } from '../../core/research.js';
import { priceOf } from '../../core/spend.js';
import { office, provide } from '../actions.js';
import { whenChanged } from '../events.js';
import { neighbours } from '../neighbours.js';
import { fakeBack } from '../testing/fake_back.js';

vi.useFakeTimers({ now: new Date(2026, 11, 20, 12) });

type Resolve = (answer: object) => void;
let asked: { request: AiRequest; answer: Resolve }[] = [];
const back = fakeBack({
  'keys.status': () => ({ anthropic: true, gemini: true, deepseek: true, meshy: true }),
  'ai.call': (request: AiRequest) =>
    new Promise((answer) => asked.push({ request, answer: answer as Resolve })),
});

const notes: string[] = [];
provide({
  note: (message) => void notes.push(message),
  working: () => {},
  freshResult: () => {},
  checkReview: () => {},
  newAnswer: () => {},
});

const { S } = await import('../state/office.js');
const { refreshKeys } = await import('../state/keys.js');
const { A, enableHire } = await import('../room/agents.js');
const { defaults } = await import('../../core/defaults.js');
const { rateFor } = await import('../../core/providers.js');
const { assign } = await import('./run.js');
const { reserved } = await import('../state/under_way.js');
const { retry } = await import('../inbox/again.js');
const { unsentFor } = await import('../view/unsent.js');
await refreshKeys();
enableHire('17');

const ANSWER = { ok: true, text: 'Done.', inTok: 1e6, outTok: 1e5, searches: 0 };
const settled = () => vi.advanceTimersByTimeAsync(0);
const answer = async (more: object = {}) => {
  await settled();
  asked.shift()!.answer({ ...ANSWER, ...more });
  await settled();
};

beforeEach(() => {
  Object.assign(S, defaults(Date.now()), { team: S.team });
  S.settings.rates.anthropic = { in: 2, out: 10 };
  for (const agent of Object.values(A))
    Object.assign(agent, { state: 'idle', job: null, queue: [], path: null });
  asked = [];
  notes.length = 0;
});

test('an answer is in the Inbox with its price before the agent has walked over', async () => {
  expect(assign('01', 'Write to Ann')).toBe('started');
  await answer();
  expect(S.inbox[0]).toMatchObject({ id: '01', task: 'Write to Ann', text: 'Done.', cost: 3, status: 'new' });
  expect(S.usage).toMatchObject({ cost: 3, inTok: 1e6, outTok: 1e5, agents: { '01': 3 } });
  expect(A['01']!.state).toBe('delivering');
});

test('a postponed walk starts even if the next task fails', async () => {
  A['01']!.pendingWalk = true;
  assign('01', 'Write to Ann');
  await answer({ ok: false, error: 'No.' });
  await vi.advanceTimersByTimeAsync(350);
  expect(A['01']!.state).toBe('delivering');
});

test('agents are asked to mark texts for others, except in reports to the owner', async () => {
  assign('01', 'Write to Ann');
  assign('02', 'Weekly prices', [], { report: true });
  await settled();
  expect(asked.map(({ request }) => request.system.includes('<send>'))).toEqual([true, false]);
  expect(asked[0]!.request.system).toMatch(/from now on, .* your instructions \(Team tab\)/);
  await answer({ text: '<send>\nHi Ann\n</send>\nCall her.' });
  expect(S.inbox[0]!.text).toMatch(/^Hi Ann\n\n.For you:\nCall her\.$/);
  await answer();
});

test('the expected costs of all running tasks count toward the monthly limit', async () => {
  S.usage.cost = 19.98;
  assign('01', 'first');
  assign('02', 'second');
  await settled();
  expect(asked).toHaveLength(1);
  expect(S.inbox[0]).toMatchObject({
    id: '02',
    error: true,
    text: expect.stringContaining('Monthly limit of $20'),
  });

  await answer({ inTok: 0, outTok: 0 });
  expect(assign('02', 'now there is room')).toBe('started');
  await answer();
  expect(S.usage.cost).toBeCloseTo(22.98);
});

test.each([
  ['stopped', { ok: false, stopped: true }, 0],
  ['failed', { ok: false, error: 'Out of credit.' }, 1],
])('a %s task still costs what the provider counted, and the next one starts', async (_how, end, items) => {
  assign('01', 'one');
  expect(assign('01', 'two')).toBe('queued');
  await settled();
  await answer(end);
  expect(S.usage.cost).toBe(3);
  expect(S.inbox).toHaveLength(items);
  expect(asked[0]!.request.task).toBe('two');
  await answer();
});

test('an answer from a replacement Gemini model costs what that model costs', async () => {
  S.settings.provider = 'gemini';
  S.settings.rates.gemini = { in: 100, out: 100 };
  assign('01', 'one');
  await answer({
    model: 'gemini-3.5-flash-lite',
    switched: { from: 'gemini-3.6-flash', why: 'day' },
    outTok: 0,
  });
  expect(S.usage.cost).toBeCloseTo(rateFor('gemini-3.5-flash-lite')!.in);
  expect(notes).toContain(
    "Gemini 3.6 Flash has used up today's allowance, so Lead Responder used Gemini 3.5 Flash-Lite.",
  );
});

test('the owner is told once about a retired model, and the price is that of its replacement', async () => {
  S.settings.provider = 'gemini';
  const gone = { model: 'gpt-5.6-luna', switched: { from: 'gpt-5-mini', why: 'gone' }, outTok: 0 };
  for (const agent of ['01', '02']) {
    vi.advanceTimersByTime(3_600_000);
    assign(agent, 'one');
    await answer(gone);
  }
  expect(S.usage.cost).toBeCloseTo(2 * rateFor('gpt-5.6-luna')!.in);
  expect(notes.filter((note) => note.startsWith("GPT-5 mini isn't available anymore"))).toHaveLength(1);
});

test("notes from a web look-up replace the provider's paid search", async () => {
  const research = {
    wants: () => true,
    available: () => true,
    lookup: async () => ({ brief: 'NOTES', sources: [{ title: 'A', url: 'https://a.example' }], cost: 0.02 }),
    RS_SYS: ' Mind the notes.',
  };
  neighbours.research = research as unknown as Research;
  assign('08', 'What do medals cost?');
  await settled();
  expect(asked[0]!.request).toMatchObject({ task: 'What do medals cost?\n\nNOTES', web: false });
  expect(asked[0]!.request.system).toMatch(/ Mind the notes\.$/);
  expect(reserved()).toBeCloseTo(priceOf(S.settings, TEXT_TASK, 'anthropic'));
  await answer();
  expect(S.inbox[0]).toMatchObject({ checked: true, sources: [{ title: 'A' }], cost: 3.02 });
  // The look-up's 0.02 isn't in it: Live Research counts its own costs.
  expect(S.usage.cost).toBe(3);
  A['08']!.state = 'idle';
  assign('08', 'Look up postage, too', [], { threadOf: S.inbox[0]!.uid });
  await settled();
  expect(asked[0]!.request.task).toMatch(
    /other pages than those of the notes below: leave them out\.\n\nNOTES$/,
  );
  await answer();

  research.lookup = async () => ({ stopped: true }) as never;
  assign('02', 'And ribbons?');
  await settled();
  expect(asked).toHaveLength(0);
  expect(A['02']!.state).toBe('idle');

  research.lookup = async () => ({ note: 'From what I know.' }) as never;
  for (const sources of [[{ title: 'B', url: 'https://b.example' }], undefined]) {
    assign(sources ? '03' : '05', 'And laces?');
    await settled();
    await answer({ sources });
    expect(S.inbox[0]!.rsNote).toBe(sources ? undefined : 'From what I know.');
  }
  delete neighbours.research;
});

test('trying a failed task again reuses its web notes', async () => {
  const lookup = vi.fn(async () => ({ brief: 'NOTES', cost: 0.02 }));
  neighbours.research = { wants: () => true, available: () => true, lookup } as unknown as Research;
  provide({ showTab: () => {} });
  assign('08', 'What do medals cost?');
  const failed = { ok: false, error: 'Overloaded.', inTok: 0, outTok: 0 };
  await answer(failed);
  expect(S.inbox[0]).toMatchObject({ error: true, cost: 0.02 });
  retry(S.inbox[0]!);
  await answer(failed);
  // A new uid, as if a restart had removed the job from memory.
  S.inbox = [{ ...structuredClone(S.inbox[0]!), uid: 'restarted' }];
  retry(S.inbox[0]!);
  await settled();
  expect(asked[0]!.request.task).toBe('What do medals cost?\n\nNOTES');
  await answer();
  expect(lookup).toHaveBeenCalledOnce();
  expect(S.inbox).toMatchObject([{ checked: true, cost: 3 }]);
  delete neighbours.research;
});

test('a failed task that is tried again and then stopped returns to the Inbox with its files', async () => {
  provide({ showTab: () => {} });
  const photo = { name: 'sign.png', mime: 'image/png', data: 'AAAA' };
  assign('01', 'What would this sign cost?', [photo]);
  await answer({ ok: false, error: 'Overloaded.' });
  for (let i = 0; i < 2; i++) {
    retry(S.inbox[0]!);
    expect(S.inbox).toEqual([]);
    await answer({ ok: false, stopped: true });
    expect(S.inbox).toMatchObject([{ text: 'Overloaded.', error: true }]);
  }
  retry(S.inbox[0]!);
  await settled();
  expect(asked[0]!.request.attachments).toEqual([photo]);
  await answer();
  expect(S.inbox).toMatchObject([{ text: 'Done.' }]);
});

test('a task that is stopped just as its look-up ends is not sent to the AI', async () => {
  neighbours.research = {
    wants: () => true,
    available: () => true,
    lookup: async () => {
      office.stopJob('08');
      return { brief: 'NOTES', cost: 0.02 };
    },
  } as unknown as Research;
  assign('08', 'What do medals cost?');
  await settled();
  expect(asked).toHaveLength(0);
  expect(notes).toEqual(['Researcher stopped.']);
  delete neighbours.research;
});

test("a task that is stopped while the shop's numbers are read starts no look-up", async () => {
  const lookup = vi.fn(async () => ({ cost: 0.02 }));
  neighbours.research = { wants: () => true, available: () => true, lookup } as unknown as Research;
  back.answers['z48:bizmgr:facts'] = () => office.stopJob('08');
  assign('08', 'What do medals cost?');
  await settled();
  expect(lookup).not.toHaveBeenCalled();
  expect(notes).toEqual(['Researcher stopped.']);
  delete back.answers['z48:bizmgr:facts'];
  delete neighbours.research;
});

test("an agent finishes their job even if a screen can't be redrawn", async () => {
  const reported = vi.fn();
  vi.stubGlobal('reportError', reported);
  whenChanged('inbox', () => {
    if (S.inbox[0]?.text === 'unshowable') throw new Error('no such element');
  });
  assign('13', 'one');
  await answer({ text: 'unshowable' });
  expect(S.inbox).toHaveLength(1);
  expect(A['13']!.state).toBe('idle');
  expect(reported).toHaveBeenCalledOnce();
});

test('the answer to a follow-up moves its conversation to the top of the Inbox', async () => {
  assign('01', 'one');
  await answer();
  assign('02', 'other');
  await answer();
  const talk = S.inbox[1]!;
  A['01']!.state = 'idle';
  assign('01', 'Shorter', [], { threadOf: talk.uid });
  assign('01', 'In Spanish', [], { threadOf: talk.uid });
  await answer({ text: 'Short.' });
  expect(S.inbox).toHaveLength(2);
  expect(S.inbox[0]).toMatchObject({ uid: talk.uid, first: 'Done.', text: 'Short.', cost: 6 });
  A['01']!.state = 'idle';
  office.nextInQueue(A['01']!);
  await settled();
  expect(asked[0]!.request.task).toContain(
    "[The owner]\nShorter\n\n[You]\nShort.\n\n[The owner's new message]\nIn Spanish",
  );
  await answer();
});

test('the text of a stopped follow-up is back in its box when the result is opened again', async () => {
  assign('01', 'one');
  await answer();
  const [talk] = S.inbox;
  // The item gets another agent's id, because agent 01 is still walking.
  await office.sendBack({ ...talk!, id: '02' }, 'Mention the warranty', false);
  await answer({ ok: false, stopped: true });
  expect(unsentFor(talk!.uid).ask).toBe('Mention the warranty');
});

test('an empty answer to a follow-up fails, and leaves the letter unchanged', async () => {
  assign('01', 'Write to Ann');
  await answer({ text: 'Hi Ann' });
  const talk = S.inbox[0]!;
  A['01']!.state = 'idle';
  assign('01', 'Shorter', [], { threadOf: talk.uid });
  await answer({ text: NO_TEXT });
  expect(S.inbox).toMatchObject([{ error: true, cost: 3, threadOf: talk.uid }, { text: 'Hi Ann' }]);
});

test('unreadable files and removed conversations are refused before anything is paid for', async () => {
  const lookup = vi.fn(async () => ({ brief: 'NOTES', cost: 0.02 }));
  neighbours.research = { wants: () => true, available: () => true, lookup } as unknown as Research;
  S.settings.provider = 'deepseek';
  const pdf = { name: 'a.pdf', mime: 'application/pdf', data: 'AAAA' };
  assign('01', 'What does it say?', [pdf]);
  assign('02', 'Shorter', [], { threadOf: 'removed' });
  await settled();
  expect([lookup.mock.calls.length, asked.length]).toEqual([0, 0]);
  expect(S.inbox.map(({ text }) => text)).toEqual([
    expect.stringMatching(/was removed from your inbox/),
    expect.stringMatching(/can't read PDF files/),
  ]);
  delete neighbours.research;
});

test('an agent who is walking back starts a task at once, and one who has left gets none', async () => {
  Object.assign(A['01']!, { state: 'returning', path: [[0, 0]], job: null });
  expect(assign('01', 'now')).toBe('started');
  await answer();
  expect(assign('18', 'nobody')).toBe('gone');
  expect(notes.at(-1)).toBe("That agent isn't in your office anymore.");
});

test("a build's spending is counted once, in whatever order its totals arrive", async () => {
  S.team['01'] = { ...S.team['01']!, t3d: true };
  assign('01', 'A dragon');
  await settled();
  const [{ jobId }] = back.asked<[{ jobId: string }]>('t3d.run')[0]!;
  const event = (type: string, cost: number, more = {}) =>
    back.emit('t3d.onProgress', { jobId, type, cost, ...more });
  for (const cost of [0.1, 0.25, 0.25]) event('usage', cost);
  event('done', 0.4, {
    summary: 'A dragon.',
    files: { dir: 'd', blend: 'b', glb: 'g', stl: null, preview: null },
  });
  event('usage', 0.3);
  await settled();
  event('usage', 0.5);
  expect(S.usage.cost).toBeCloseTo(0.4);
  expect(S.inbox[0]).toMatchObject({ kind: '3d', text: 'A dragon.', model: { glb: 'g' }, cost: 0.4 });
  S.team['01'] = { ...S.team['01'], t3d: false };
});

test('a failed build says that its model was kept, and a stopped build leaves no Inbox item', async () => {
  S.team['01'] = { ...S.team['01']!, t3d: true };
  for (const end of [{ error: 'No room.', files: { blend: 'b' } }, { stopped: true }]) {
    assign('01', 'A dragon');
    await settled();
    const [{ jobId }] = back.asked<[{ jobId: string }]>('t3d.run').at(-1)!;
    back.emit('t3d.onProgress', { jobId, type: 'error', ...end });
    await settled();
  }
  expect(S.inbox.map((item) => item.text)).toEqual([`No room. ${BUILT_KEPT}`]);
  expect(notes.at(-1)).toBe('Lead Responder stopped.');
  // Trying again continues from the kept model, even after a try that never started.
  back.answers['t3d.run'] = () => ({ ok: false, error: 'Two 3D models are already being built.' });
  assign('01', 'A dragon', [], S.inbox[0]!.from);
  await settled();
  expect(back.asked<[object]>('t3d.run').at(-1)).toMatchObject([{ built: 'b' }]);
  expect(S.inbox[0]).toMatchObject({ error: true, from: { built: 'b' } });
  delete back.answers['t3d.run'];
  S.team['01'] = { ...S.team['01'], t3d: false };
});

test('the picture agent uses a provider that makes pictures, and the price is counted', async () => {
  back.answers['img.generate'] = () => ({
    ok: true,
    images: [{ path: 'p.png', mime: 'image/png' }],
    cost: 0.05,
    model: 'm',
  });
  assign('17', 'A logo', [], { for3d: true });
  await settled();
  const [request] = back.asked<[{ provider: string; prompt: string }]>('img.generate')[0]!;
  expect(request.provider).toBe('gemini');
  expect(request.prompt).toContain('show one whole object');
  expect(S.inbox[0]).toMatchObject({ kind: 'img', pics: [{ path: 'p.png' }], cost: 0.05 });
  expect(S.usage.agents['17']).toBe(0.05);

  A['17']!.state = 'idle';
  back.answers['img.generate'] = () => ({ ok: false, error: 'Your disk is full.', cost: 0.05 });
  S.settings.biz.about = 'We sell on TikTok';
  assign('17', 'A wide banner');
  await settled();
  // The shape follows the task's words, not the business profile with its "TikTok".
  expect(back.asked<[{ shape: string }]>('img.generate').at(-1)![0].shape).toBe('landscape');
  expect(S.inbox[0]).toMatchObject({ error: true, text: 'Your disk is full.' });
  expect(S.usage.cost).toBeCloseTo(0.1);
});

test('the second of two changes starts from the result of the first', async () => {
  const pics = (path: string) => [{ path, mime: 'image/png' }];
  const mug = { uid: 'mug', id: '17', task: 'A mug', files: [], text: '', at: 1, kind: 'img' as const };
  S.inbox = [{ ...mug, pics: pics('mug.png') }];
  const made = ['blue.png', 'hat.png'];
  back.answers['img.load'] = (path: string) => ({ ok: true, name: path, mime: 'image/png', data: 'AAAA' });
  back.answers['img.generate'] = () => ({ ok: true, images: pics(made.shift()!), cost: 0.05 });
  const change = { changes: 'mug', asked: Date.now() - 1 };
  assign('17', 'Make it blue', [], change);
  assign('17', 'Add a hat', [], change);
  await settled();
  A['17']!.state = 'idle';
  office.nextInQueue(A['17']!);
  await settled();
  expect(back.asked('img.load')).toEqual([['mug.png'], ['blue.png']]);
  expect(S.inbox.map(({ pics }) => pics![0]!.path)).toEqual(['hat.png', 'blue.png', 'mug.png']);
});

test('a picture or model that is sent back goes with the files that it was made from', async () => {
  const logo = { name: 'logo.png', mime: 'image/png', data: 'AAAA' };
  back.answers['img.load'] = (path: string) => ({ ok: true, name: path, mime: 'image/png', data: 'AAAA' });
  back.answers['img.generate'] = () => ({ ok: true, images: [{ path: 'flyer.png', mime: 'image/png' }] });
  assign('17', 'A flyer with our logo', [logo]);
  await settled();
  A['17']!.state = 'idle';
  await office.sendBack(S.inbox[0]!, 'Leave the logo as it is', false);
  await settled();
  expect(back.asked('img.generate').at(-1)).toMatchObject([
    { attachments: [{ name: 'flyer.png' }, logo], prompt: expect.stringContaining('The first attached') },
  ]);

  S.team['04'] = { ...S.team['04']!, t3d: true };
  const model = { dir: 'd', blend: 'v1.blend', glb: 'g', stl: null, preview: null };
  Object.assign(S.inbox[0]!, { id: '04', kind: '3d', model });
  await office.sendBack(S.inbox[0]!, 'The logo is too flat', false);
  await settled();
  const [{ jobId, attachments }] = back.asked<[{ jobId: string; attachments: object[] }]>('t3d.run').at(-1)!;
  expect(attachments).toEqual([logo]);
  back.emit('t3d.onProgress', { jobId, type: 'error', stopped: true });
  await settled();
  S.team['04'] = { ...S.team['04'], t3d: false };
});

test('a change starts from the latest saved version of a model, and a double click orders it once', async () => {
  S.team['04'] = { ...S.team['04']!, t3d: true };
  const model = { dir: 'd', blend: 'v1.blend', glb: 'g', stl: null, preview: null };
  S.inbox = [{ uid: 'vase', id: '04', task: 'A vase', files: [], text: '', at: 1, kind: '3d', model }];
  const builds = back.asked('t3d.run').length;
  assign('04', 'A cup');
  for (let click = 0; click < 2; click++) void office.sendBack(S.inbox[0]!, 'Taller', false);
  expect(A['04']!.queue).toHaveLength(1);
  S.inbox[0]!.model = { ...model, blend: 'v2.blend' };
  await settled();
  const [{ jobId }] = back.asked<[{ jobId: string }]>('t3d.run').at(-1)!;
  back.emit('t3d.onProgress', { jobId, type: 'error', stopped: true });
  await settled();
  expect(back.asked<[object]>('t3d.run').slice(builds + 1)).toMatchObject([[{ from: 'v2.blend' }]]);
  S.team['04'] = { ...S.team['04'], t3d: false };
});

test("a job's kind doesn't change when its agent gets another role", async () => {
  assign('01', 'Write to Ann');
  assign('01', 'Write to Ben');
  await answer();
  const [talk] = S.inbox;
  S.team['01'] = { ...S.team['01']!, t3d: true };
  const builds = back.asked('t3d.run').length;
  A['01']!.state = 'idle';
  office.nextInQueue(A['01']!);
  // Agent 01 now builds models, so an agent who writes texts gets this follow-up.
  assign('01', 'Shorter', [], { threadOf: talk!.uid });
  await settled();
  expect(asked.map(({ request }) => request.task.slice(-12))).toEqual(['Write to Ben', expect.any(String)]);
  expect(A['13']!.job).toMatchObject({ task: 'Shorter', kind: 'text' });
  expect(asked[1]!.request.system).toContain('Your job: Do what the task asks for');
  expect(back.asked('t3d.run')).toHaveLength(builds);
  S.team['01'] = { ...S.team['01'], t3d: false };
});

test('the oldest results are removed from a full Inbox only after they are archived', async () => {
  const old = Array.from({ length: 500 }, (_, i) => ({
    uid: `u${i}`,
    id: '01',
    task: 't',
    files: [],
    text: '',
    at: i,
  }));
  S.inbox = [...old];
  back.answers['state.archive'] = () => ({ ok: false });
  assign('01', 'one');
  await answer();
  expect(S.inbox).toHaveLength(501);
  A['01']!.state = 'idle';

  back.answers['state.archive'] = () => ({ ok: true });
  assign('01', 'two');
  await answer();
  expect(S.inbox).toHaveLength(500);
  expect(S.inbox.at(-1)!.uid).toBe('u497');
  A['01']!.state = 'idle';

  S.inbox = Array.from({ length: 3000 }, (_, at) => ({ ...old[0]!, uid: `v${at}`, at }));
  assign('01', 'three');
  await answer();
  expect(S.inbox).toHaveLength(1001);
  expect(back.asked<[object[]]>('state.archive').map(([items]) => items.length)).toEqual([1, 2, 2000]);
});

test('the expected cost of a running picture counts toward the monthly limit', async () => {
  S.usage.cost = 19.95;
  back.answers['img.generate'] = async () => ({ ok: false, stopped: true });
  assign('17', 'A picture');
  assign('01', 'One more');
  await settled();
  expect(asked).toHaveLength(0);
  expect(S.inbox[0]!.text).toContain('Monthly limit of $20');
});

test('a 3D build is told when the monthly limit is reached, even by other spending', async () => {
  S.team['04']!.t3d = true;
  S.usage.cost = 19;
  assign('04', 'A vase');
  await settled();
  const [{ jobId }] = back.asked<[{ jobId: string }]>('t3d.run').at(-1)!;
  const spend = (cost: number) => back.emit('t3d.onProgress', { type: 'usage', jobId, cost });
  spend(0.1);
  expect(back.asked('t3d.atLimit')).toEqual([]);
  S.usage.cost += 0.9;
  spend(0.2);
  expect(back.asked('t3d.atLimit')).toEqual([[jobId]]);
});
