import { expect, test } from 'vitest';
import { PROV } from '../../../ai/core/providers.js';
import { office, provide } from '../actions.js';
import { fakeBack } from '../testing/fake_back.js';
import { officeHtml } from '../testing/office_html.js';

officeHtml();
const never = () => new Promise(() => {});
const back = fakeBack({
  'keys.status': () => ({ anthropic: true, openai: true, meshy: true }),
  'ai.call': never,
  'img.generate': never,
  'state.underWay': () => back.asked('state.noteUnderWay').at(-1)?.[0] ?? {},
});
provide({ note: () => {}, freshResult: () => {}, checkReview: () => {} });

test("features' work is reported after a restart too, and makes sync wait", async () => {
  const { S } = await import('../state/office.js');
  const { A, enableHire } = await import('../room/agents.js');
  const { atWork, mayBill } = await import('../state/under_way.js');
  const { neighbours } = await import('../neighbours.js');
  const { assign } = await import('./run.js');
  const { tellUnfinished } = await import('./unfinished.js');
  await import('../state/sync_swap.js');
  provide({ filesWaiting: () => false });
  enableHire('18');
  neighbours.manager = { whyNot: () => '', usesAi: () => true, run: never, comesAgain: () => false } as never;
  await tellUnfinished();
  const plan = { biz: 'listing', bizFor: { product: 'Vase' } };
  assign('18', 'Etsy listing: Vase', [], plan);
  expect(PLM_SYNC.busy()).toBe(true);
  const lost = { uid: 'x', id: '04', task: '3D Studio · Mascot', files: [], text: '', at: 0 };
  const work = { by: '3D Studio', state: 'Making', task: () => 'Mascot' };
  const ends = [atWork({ ...work, id: 'run', lost }), atWork({ ...work, id: 'search' })];
  mayBill('04', 0.6, 'run');
  mayBill('08', 0.02, 'search');
  Object.assign(A['18']!, { state: 'idle', job: null });
  expect(PLM_SYNC.busy()).toBe(true);
  Object.assign(A['18']!, {
    state: 'working',
    job: { ...plan, uid: 'm', task: 'Etsy listing: Vase', files: [] },
  });

  const [noted] = back.asked<[{ tasks: object[] }]>('state.noteUnderWay').at(-1)!;
  expect(noted.tasks).toHaveLength(3);
  await tellUnfinished();
  expect(S.inbox).toMatchObject([
    { id: '18', task: 'Etsy listing: Vase', error: true, from: plan },
    { id: '04', task: '3D Studio · Mascot', cost: 0.6, text: expect.stringMatching(/may have been billed/) },
  ]);
  expect(S.usage.agents).toEqual({ '04': 0.6, '08': 0.02 });
  Object.assign(A['18']!, { state: 'idle', job: null });
  for (const end of ends) end();
  expect(PLM_SYNC.busy()).toBe(false);
  let unsaved = true;
  neighbours.workshop = { unsaved: () => unsaved };
  expect(PLM_SYNC.busy()).toBe(true);
  unsaved = false;
  expect(PLM_SYNC.busy()).toBe(false);
  S.inbox = [];
  S.usage = { ...S.usage, cost: 0, agents: {} };
});

test('tasks that were interrupted by closing the page are in the Inbox at the next start, with their costs counted', async () => {
  const { S } = await import('../state/office.js');
  const { refreshKeys } = await import('../state/keys.js');
  const { enableHire } = await import('../room/agents.js');
  const { assign } = await import('./run.js');
  const { tellUnfinished } = await import('./unfinished.js');
  await refreshKeys();
  enableHire('17');
  await tellUnfinished();
  S.settings.rates.anthropic = { in: 2, out: 10 };
  const picture = PROV.openai.draws!.price.square;
  expect(S.inbox).toEqual([]);
  assign('01', 'Write to Ann');
  assign('01', 'Write to Ben');
  assign('04', 'Make it 3D', [], { meshy: true });
  assign('17', 'A logo');
  S.team['08']!.t3d = true;
  assign('08', 'A vase');
  await Promise.resolve();
  const [figure, vase] = back.asked<[{ jobId: string }]>('t3d.run').map(([{ jobId }]) => jobId);
  const progress = (jobId: string, event: object) => back.emit('t3d.onProgress', { jobId, ...event });
  progress(figure!, { type: 'usage', cost: 0, mayCost: 0.6 });
  progress(figure!, { type: 'step', n: 1, label: 'Sculpting', state: 'running', meshy: true });
  progress(vase!, { type: 'usage', cost: 0.5, mayCost: 0.2 });
  progress(vase!, { type: 'model', faces: 12, blend: '/Models/vase/model.blend' });
  office.stopJob('08');
  progress(vase!, { type: 'status', text: 'Saving files' });

  await tellUnfinished();
  expect(S.inbox).toMatchObject([
    { id: '17', task: 'A logo', cost: picture },
    { id: '01', task: 'Write to Ann', error: true, text: expect.stringMatching(/may have been billed/) },
    { id: '01', task: 'Write to Ben', error: true, text: expect.not.stringMatching(/billed/) },
    { id: '04', task: 'Make it 3D', cost: 0.6, text: expect.stringMatching(/same picture/) },
    {
      id: '08',
      task: 'A vase',
      cost: 0.7,
      text: expect.stringMatching(/built so far is saved/),
      from: { built: '/Models/vase/model.blend' },
    },
  ]);
  const { cost, agents } = S.usage;
  expect(agents).toEqual({ '01': expect.closeTo(0.023), '04': 0.6, '08': 0.7, '17': picture });
  expect(cost).toBeCloseTo(1.323 + picture);
});
