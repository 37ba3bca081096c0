import { expect, test } from 'vitest';
import { defaults } from './defaults.js';
import { MODELS, rateFor, ratesAt } from './providers.js';
import { loadRepair, renamed } from './repair.js';
import type { OfficeState } from './state.js';

const NOW = new Date(2026, 11, 20, 12).getTime();
const open = (saved: object) => loadRepair(saved, NOW);
const settings = (saved: object) => open({ settings: saved }).settings;

test.each([
  null,
  'office',
  [],
  7,
  { inbox: 5, schedules: {}, settings: 'x', usage: [], team: 3, stats: 'y' },
])('opens a working office from %j', (saved) => {
  const state = loadRepair(saved, NOW);
  expect(state).toMatchObject(defaults(NOW));
});

test('usable entries of damaged lists are kept', () => {
  const { inbox, schedules } = open({
    inbox: [{ uid: 'a', kind: 'hologram', files: 'x', cost: {} }, { task: 'no uid' }, null, 'text'],
    schedules: [{ time: '09:00', agent: '01' }, { time: 900, agent: '01' }, { time: '09:00' }],
  });
  expect(inbox).toEqual([{ uid: 'a', kind: 'hologram', task: '', text: '', files: [], cost: 0 }]);
  expect(schedules).toEqual([
    { uid: expect.any(String), time: '09:00', agent: '01', task: '', created: NOW, lastRun: 0 },
  ]);
  expect(schedules[0]!.uid).toMatch(/^s[0-9a-z]{14,}$/);
});

test('a result with an unreadable id is dropped, but an unreadable file name only loses that name', () => {
  const inbox = [{ uid: { toString: 1 } }, { uid: 7, files: [{ toString: 1 }, 'a.csv'] }];
  expect(open({ inbox }).inbox).toMatchObject([{ uid: '7', files: ['a.csv'] }]);
});

test.each([
  ['an object that cannot be converted to text', '{"toString":1}'],
  ['a list of such objects', '[{"toString":1}]'],
  ['a list nested 20,000 levels deep', '['.repeat(20_000) + ']'.repeat(20_000)],
])('%s in any place damages nothing else, and the office can be saved', (_what, unreadable) => {
  const office = defaults(NOW);
  office.settings.budget = 5;
  office.team['02']!.instr = 'Always add tax.';
  office.usage = { ...office.usage, cost: 4, agents: { '01': 4 }, rs: { cost: 1, n: 2 } };
  const turns = [{ ask: 'Warmer', answer: 'Dear Ann', at: 2, cost: 1 }];
  office.inbox = [{ uid: 'a', id: '01', task: 'Write', text: 'Ann', files: ['a.csv'], at: 1, turns }];
  const when = { freq: 'weekly', dow: '1', time: '09:00', created: 1, lastRun: 2 } as const;
  office.schedules = [{ uid: 's', agent: '01', task: 'Plan', ...when }];
  office.settled = ['b'];
  const places = (value: unknown, path = ''): [path: string, value: unknown][] =>
    typeof value === 'object' && value
      ? [[path, 'whole'], ...Object.entries(value).flatMap(([key, one]) => places(one, `${path}${key}|`))]
      : [[path, value]];

  for (const [path] of places(office).slice(1)) {
    const saved = structuredClone(office);
    const keys = path.split('|').slice(0, -1);
    const last = keys.pop()!;
    const holder = keys.reduce<object>((at, key) => Reflect.get(at, key) as object, saved);
    Reflect.set(holder, last, JSON.parse(unreadable));
    const written = JSON.stringify(open(saved));
    const kept = new Map(places(JSON.parse(written)));
    // Without these, the entry can't be identified.
    const lost = path.replace(/(?<=^inbox\|0\|)uid\|$|(?<=^schedules\|0\|)time\|$/, '');
    const changed = places(office).filter(([at, value]) => !at.startsWith(lost) && kept.get(at) !== value);
    expect([path, changed, written.includes('toString')]).toEqual([path, [], false]);
  }
});

test('a result with members of the wrong type can still be shown', () => {
  const { inbox } = open({
    inbox: [
      {
        uid: 'a',
        sources: 'x',
        turns: null,
        out: { title: 'Sign', files: 'x' },
        model: { stl: 's', size: '9' },
      },
      { uid: 'b', out: 5, model: 'x', pics: null },
    ],
  });
  expect(inbox).toMatchObject([
    { sources: [], turns: [], out: { title: 'Sign', files: [] }, model: { stl: 's', size: null } },
    { pics: [] },
  ]);
  expect([inbox[1]!.out, inbox[1]!.model]).toEqual([undefined, undefined]);
});

test('secrets typed into a 3D Studio maker are removed', () => {
  const params = { ssid: 'Shop', password: 'p', apiKey: 'k', API_KEY: 'k', accessToken: 't' };
  const { inbox } = open({ inbox: [{ uid: 'a', studio: { recipe: 'wifi', params } }] });
  expect(inbox[0]!.studio).toEqual({ recipe: 'wifi', params: { ssid: 'Shop' } });
});

test('an unknown AI service is replaced, and an unknown kind of business is kept', () => {
  const office = open({ settings: { provider: 'mistral', biz: { type: 'bakery', name: 'Crumb' } } });
  expect(office.settings).toMatchObject({ provider: 'anthropic', biz: { type: 'bakery', name: 'Crumb' } });
  expect(office.team['01']).toEqual(defaults(NOW).team['01']);
});

test('a setting is found under its earlier name until it is saved under the new one', () => {
  const names = { limit: 'budget' };
  expect(renamed({ limit: 5 }, names)).toMatchObject({ budget: 5 });
  expect(renamed({ limit: 5, budget: 7 }, names)).toMatchObject({ budget: 7 });
});

test('a setting of the wrong type is replaced by its default', () => {
  const { budget, boss, setupDone } = defaults(NOW).settings;
  expect(settings({ budget: {}, boss: 5, setupDone: 'yes' })).toMatchObject({ budget, boss, setupDone });
});

test.each([
  ['abc', 20],
  [-5, 20],
  [null, 20],
  ['35', 35],
  [12.5, 12.5],
])('a monthly limit of %j is read as %d, so that spending always has a limit', (budget, limit) => {
  expect(settings({ budget }).budget).toBe(limit);
});

test('spending that is not a number counts as zero', () => {
  const { usage, otherMonths } = open({
    usage: { month: '2026-12', cost: 'lots', inTok: -1, agents: { '01': {}, '02': 1.5 }, rs: 'x' },
    otherMonths: null,
  });
  expect(usage).toMatchObject({ cost: 0, inTok: 0, agents: { '01': 0, '02': 1.5 }, rs: { cost: 0, n: 0 } });
  expect(otherMonths).toEqual([]);
});

test("last month's spending doesn't count in this month", () => {
  const { usage } = open({
    usage: { month: '2026-11', cost: 19, agents: { '01': 19 }, rs: { cost: 1, n: 2 } },
  });
  expect(usage).toEqual({ month: '2026-12', cost: 0, inTok: 0, outTok: 0, agents: {} });
});

const NEXT_YEAR = Date.UTC(2027, 0, 2);
test.each<[string, string, [number, number], 'list' | 'own', number?, Record<string, [number, number]>?]>([
  ['anthropic', 'claude-sonnet-5-5', [3, 15], 'list'],
  ['anthropic', 'claude-sonnet-5-5', [3, 16], 'own'],
  ['anthropic', 'claude-haiku-4-5-20251001', [3, 15], 'own'],
  ['gemini', 'gemini-3.8-flash', [0.75, 3.75], 'list', NEXT_YEAR],
  ['gemini', 'gemini-3.6-flash', [0.75, 3.75], 'own', NEXT_YEAR],
  ['grok', 'grok-4.3', [7, 8], 'list', NOW, { 'grok-4.3': [7, 8] }],
  ['anthropic', 'claude-sonnet-5-5', [3, 15], 'own', NOW, { 'claude-sonnet-5-5': [7, 8] }],
])('%s on %s at %j has the price of its %s', (id, model, [i, o], whose, now = NOW, listed) => {
  const saved = { settings: { model: { [id]: model }, rates: { [id]: { in: i, out: o } }, listed } };
  const { settings } = loadRepair(saved, now);
  expect(settings.rates[id]).toEqual(whose === 'own' ? { in: i, out: o } : rateFor(model, now));
  expect(settings.listed).toEqual(ratesAt(now));
});

test.each([
  [0.25, MODELS.openai[0]!],
  [0.3, 'gpt-5-mini'],
])('a default model that has ended, at %d, becomes %s', (price, model) => {
  const saved = { settings: { model: { openai: 'gpt-5-mini' }, rates: { openai: { in: price, out: 2 } } } };
  expect(loadRepair(saved, NOW).settings.model.openai).toBe(model);
});

test('new instructions in a template reach the agents that the owner has not changed', () => {
  const { team, settings } = open({});
  const [role, instr] = settings.desks['01']!;
  const desks = {
    ...settings.desks,
    '01': ['Old role', 'Old work', false, false],
    '02': ['Old role', 'x', false, false],
  };
  Object.assign(team['01']!, { name: 'Ann', role: 'Old role', instr: 'Old work' });
  Object.assign(team['02']!, { role: 'My own', instr: 'My own work' });
  const now = open({ team, settings: { ...settings, desks } }).team;
  expect(now['01']).toMatchObject({ name: 'Ann', role, instr });
  expect(now['02']).toMatchObject({ role: 'My own', instr: 'My own work' });
});

test('a missing desk is refilled without changing budgets, providers or hires', () => {
  const { team } = defaults(NOW);
  delete team['07'];
  Object.assign(team['02']!, { name: 'Ann', budget: 5, provider: 'grok' });
  team['17'] = { ...team['01']!, name: 'Painter', img: true };
  const mended = open({ team }).team;
  expect(Object.keys(mended)).toHaveLength(17);
  expect(mended['02']).toMatchObject({ name: 'Estimator', budget: 5, provider: 'grok' });
  expect(mended['17']).toMatchObject({ name: 'Painter', img: true });
});

test('an unedited follow-up agent of a 3D printing office becomes the 3D designer', () => {
  const office = (name: string): OfficeState => {
    const state = defaults(NOW);
    state.settings.biz.type = 'printing3d';
    const old = { role: 'Order Follow-Up', instr: 'Follow up on quotes.', budget: 3 };
    Object.assign(state.team['04']!, { ...old, name });
    Object.assign(state.team['05']!, { role: 'Reviews', name: 'Reviews' });
    return state;
  };
  const { team } = loadRepair(office('Order Follow-Up'), NOW);
  expect(team['04']).toMatchObject({ name: '3D Designer', role: '3D Designer', t3d: true, budget: 3 });
  expect(team['05']).toMatchObject({ name: 'Follow-Up & Reviews' });
  expect(loadRepair(office('Bob'), NOW).team['04']).toMatchObject({ name: 'Bob', t3d: false });
});
