import { expect, test, vi } from 'vitest';
import { openDataFolder } from '../../base/back/data_folder.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { openPage } from '../../base/fixtures/page.js';
import { openShop } from '../../money/fixtures/open_shop.js';
import { typicalCost } from '../../office/core/typical_cost.js';
import { provide } from '../../office/page/actions.js';
import { fakeBack } from '../../office/page/testing/fake_back.js';
import { officeHtml } from '../../office/page/testing/office_html.js';
import { isOn as mayLook } from '../../research/core/wants.js';
import { register } from '../back/bizmgr.js';
import { planOf } from '../core/plan_item.js';

const DAY = 86_400_000;
vi.useFakeTimers({ now: new Date(2026, 11, 7, 7) });
officeHtml();
document.body.append(Object.assign(document.createElement('p'), { id: 'costLine' }));
const shop = openShop();
const page = openPage();
const dir = tempDir();
const { readJSON, writeJSON } = openDataFolder(() => dir);
register({
  handle: page.handle,
  log: () => {},
  readJSON,
  writeJSON,
  inModels: () => null,
});

const asked: string[] = [];
let answer: () => object = () => ({ ok: false, error: 'Offline.' });
const says = (text: string) => ({ ok: true, text, inTok: 2000, outTok: 400, searches: 0 });
const { answers } = fakeBack({
  'keys.status': () => ({ anthropic: true }),
  'ai.call': (request: object) => {
    asked.push(JSON.stringify(request));
    return answer();
  },
  ...Object.fromEntries(
    page.channels().map((name) => [name, (...args: unknown[]) => page.call(name, ...args)]),
  ),
});
provide({
  note: () => {},
  showTab: () => {},
  freshResult: () => {},
  checkReview: () => {},
  confirm: () => Promise.resolve(true),
});

const { S } = await import('../../office/page/state/office.js');
const { refreshKeys } = await import('../../office/page/state/keys.js');
const { changed } = await import('../../office/page/events.js');
const { A } = await import('../../office/page/room/agents.js');
await import('../../office/page/runner/run.js');
const { checkSchedules } = await import('../../office/page/schedule/check.js');
await import('./bizmgr.js');
await import('../../office/page/services/connect.js');
const { Manager } = await import('./manager.js');
const { neighbours } = await import('../../office/page/api.js');
const { openBox } = await import('./box.js');
const { doIt, estimateOf } = await import('./do_it.js');
const { boot, comesAgain, makeSchedules, turnOn } = await import('./turning.js');
const m = new Manager(await officeApi());

async function officeApi() {
  let given: ConstructorParameters<typeof Manager>[0] | undefined;
  const { addFeature } = await import('../../office/page/api.js');
  addFeature({ create: (api) => void (given = api) });
  return given!;
}

/** Puts all agents back at their desks. The room isn't drawn here, so they would never walk back. */
function seated() {
  for (const agent of Object.values(A)) Object.assign(agent, { state: 'idle', job: null, path: null });
}

/** Sets the clock, runs the schedules that are due, and gives the manager time to work. */
async function morning(now: number) {
  vi.setSystemTime(now);
  seated();
  checkSchedules();
  await vi.advanceTimersByTimeAsync(2000);
}
const plans = () => S.inbox.filter((item) => planOf(item));

test('for two weeks there is one plan each day, whatever the AI answers, and no job is suggested twice', async () => {
  S.settings.biz.type = 'ecommerce';
  await refreshKeys();
  // "New product from this item" in My shop names the product like the item, buyer included.
  await shop.calls.product_save({ name: 'Sign for Zoe Quill' });
  await shop.calls.order_save({
    buyer: 'Zoe Quill',
    note: '12 Elm Street, zoe@mail.example',
    items: [{ name: 'Sign for Zoe Quill', qty: 1 }],
  });
  expect(turnOn(m, '08:00')).toBe(true);
  const first = new Date(2026, 11, 7, 8, 0, 20).getTime();
  const plan = (summary: string) =>
    says(
      JSON.stringify({
        summary,
        jobs: [{ type: 'marketing', title: 'Film it', why: '', product: 'wave vase' }],
      }),
    );
  const days: [answer: object, summary: string, jobs: number][] = [
    [plan('Busy day.'), 'Busy day.', 1],
    // The video was made yesterday, so it isn't suggested again.
    [plan('Film it again.'), 'Today: 1 new order.', 0],
    [says('A poem.'), 'Today: 1 new order.', 0],
    [{ ok: false, error: 'Overloaded.' }, 'Today: 1 new order.', 0],
    [plan('Write to Zoe first.'), 'Today: 1 new order.', 0],
    ...Array.from({ length: 9 }, (): [object, string, number] => [says('{"summary":"Calm."}'), 'Calm.', 0]),
  ];
  for (const [day, [said, summary, jobs]] of days.entries()) {
    answer = () => said;
    await morning(first + day * DAY);
    // The owner has traveled west, so it's eight o'clock a second time.
    S.schedules[0]!.lastRun -= 3 * 3_600_000;
    await morning(first + day * DAY + 20 * 60_000);
    expect(plans()).toHaveLength(day + 1);
    const now = planOf(plans()[0])!;
    expect({ summary: now.summary, jobs: now.jobs.length }).toEqual({ summary, jobs });
    if (!jobs) continue;
    answer = () => says('{"hook":"Look!","caption":"Nice"}');
    seated();
    // A double click is one job.
    await Promise.all([doIt(m, now.jobs[0], plans()[0]), doIt(m, now.jobs[0], plans()[0])]);
    await vi.advanceTimersByTimeAsync(2000);
    expect(now.jobs[0]).toMatchObject({ state: 'done' });
    expect(m.settings.used).toBe(1);
  }
  expect(S.inbox.filter(({ task }) => task.startsWith('Video script'))).toHaveLength(1);
  expect(S.inbox.filter(({ task }) => task.startsWith('Weekly report'))).toHaveLength(2);
  expect(asked.join()).not.toMatch(/Zoe|Quill|Elm Street|mail\.example/);
  // If the owner asks about the report, the AI reads it.
  const report = S.inbox.find(({ task }) => task.startsWith('Weekly report'))!.text;
  expect(report).toContain('Sign for');
  expect(report).not.toMatch(/Zoe|Quill/);
});

test('a failed job is suggested again, also if a teammate had it', async () => {
  const jobs = ['marketing', 'research'].map((type) => ({
    type,
    title: type,
    why: '',
    product: 'moon lamp',
  }));
  for (const day of [22, 23]) {
    answer = () => says(JSON.stringify({ summary: 'Two ideas.', jobs }));
    await morning(new Date(2026, 11, day, 8, 0, 20).getTime());
    const plan = planOf(plans()[0])!;
    expect(plan).toMatchObject({ summary: 'Two ideas.', jobs: { length: 2 } });
    answer = () => ({ ok: false, error: 'Overloaded.' });
    for (const job of plan.jobs) {
      seated();
      await doIt(m, job, plans()[0]);
      await vi.advanceTimersByTimeAsync(2000);
    }
  }
});

test('a job of a teammate can be started again after the owner has stopped it', async () => {
  const jobs = [{ type: 'research', title: 'Look', why: '', product: 'tide clock' }];
  answer = () => says(JSON.stringify({ summary: 'One idea.', jobs }));
  seated();
  m.office.assign('18', 'Plan', [], { biz: 'plan' });
  await vi.advanceTimersByTimeAsync(2000);
  const plan = plans()[0]!;
  const job = planOf(plan)!.jobs[0]!;
  answer = () => ({ ok: false, stopped: true });
  for (let i = 0; i < 2; i++) {
    seated();
    expect(await doIt(m, job, plan)).toBe(true);
    await vi.advanceTimersByTimeAsync(2000);
    expect(m.doneSince(1).filter(({ title }) => title === 'Look')).toEqual([]);
  }
});

test('a question gets the answer or the error of the AI, but never a plan from the shop’s numbers', async () => {
  const ask = async (task: string, said: object) => {
    answer = () => said;
    seated();
    m.office.assign('18', task);
    await vi.advanceTimersByTimeAsync(2000);
    return S.inbox[0]!;
  };
  S.settings.rates.anthropic = { in: 2, out: 10 };
  const before = asked.length;
  const summary = 'Make 5 a day: Zoe waits.';
  expect(planOf(await ask("Is Zoe Quill's sign late?", says(JSON.stringify({ summary }))))).toMatchObject({
    summary,
    jobs: [],
  });
  expect(asked[before]).toContain('Is a buyer sign late?');
  await ask(`${'We would love a dozen. '.repeat(90)}What do I charge?`, says('$90.'));
  expect(asked.at(-1)).toContain('What do I charge?');
  expect(planOf(await ask('What sells best?', says('The **wave vase**.')))!.summary).toBe('The wave vase.');
  expect(await ask('What sells best?', { ok: false, error: 'Overloaded.', inTok: 9000 })).toMatchObject({
    error: true,
    text: 'Overloaded.',
    cost: expect.closeTo(0.018),
  });
});

test('a teammate’s task has the same price as in the Assign tab, and is rejected if it exceeds the monthly limit', async () => {
  const task = 'Find out what similar lamps cost.';
  const job = { id: 'j1', type: 'ask_agent', title: 'Ask', why: '', product: '', state: 'todo' } as const;
  const research = { ...job, helper: 'research', task } as const;
  const price = typicalCost(S.settings, true, 'anthropic');
  expect(estimateOf(m, research).text).toBe(price);
  expect(estimateOf(m, { ...research, helper: 'support' }).text).not.toBe(price);

  const { cap, used } = m.settings;
  const { budget } = S.settings;
  S.settings.budget = S.usage.cost + 0.03;
  const said = vi.fn();
  seated();
  expect(await doIt(m, { ...research }, undefined, said)).toBe(false);
  expect(said).toHaveBeenCalledWith(expect.stringContaining('Monthly limit'));
  expect(m.settings).toMatchObject({ cap, used });
  S.settings.budget = budget;

  // There is no bookkeeper, and the Chief of Staff, who stands in, has become a 3D designer.
  S.team['09']!.role = 'Painter';
  S.team['13']!.t3d = true;
  answer = () => says('Done.');
  // The longest task that is allowed. An emoji counts as one character.
  const long = '🎁'.repeat(600);
  expect(await doIt(m, { ...research, helper: 'money', task: long })).toBe(true);
  await vi.advanceTimersByTimeAsync(2000);
  expect(S.inbox[0]).toMatchObject({ task: long, text: 'Done.' });
  S.team['13']!.t3d = false;
});

test('a job that was done from one plan cannot be started from an older one', async () => {
  const jobs = [{ type: 'marketing', title: 'Film it', why: '', product: '3D printed owls' }];
  answer = () => says(JSON.stringify({ summary: 'Film.', jobs }));
  await morning(new Date(2026, 11, 24, 8, 0, 20).getTime());
  jobs[0]!.product = 'owl';
  const before = asked.length;
  await morning(new Date(2026, 11, 25, 8, 0, 20).getTime());
  expect(asked[before]).toContain(
    'left by the seller (think of something else, unless it matters more now):\\n- Film it',
  );
  const [today, old] = plans();
  answer = () => says('{"hook":"Look!","caption":"Nice"}');
  seated();
  expect(await doIt(m, planOf(today)!.jobs[0], today)).toBe(true);
  await vi.advanceTimersByTimeAsync(2000);
  seated();
  expect(await doIt(m, planOf(old)!.jobs[0], old)).toBe(false);
});

test('schedules that two computers made are merged, so that the plan runs once a day', () => {
  const today = S.schedules.find(({ biz }) => biz === 'plan')!;
  S.schedules.push({ ...today, uid: 'other', created: today.created + 1, lastRun: 0, ranOn: undefined });
  boot(m);
  const { lastRun, ranOn } = today;
  expect(S.schedules.filter(({ biz }) => biz === 'plan')).toMatchObject([
    { uid: 'manager-plan', lastRun, ranOn },
  ]);
});

test('a plan that was interrupted when Pelmora closed is made at the next start', async () => {
  const before = plans().length;
  answer = () => new Promise(() => {});
  await morning(new Date(2026, 11, 28, 8, 0, 20).getTime());
  expect(plans()).toHaveLength(before);
  // The schedule is new, as on the day when the manager is turned on.
  makeSchedules(m);
  boot(m);
  expect(comesAgain(m, { biz: 'listing' })).toBe(false);
  expect(comesAgain(m, { biz: 'plan' })).toBe(true);
  answer = () => says('{"summary":"Here again."}');
  await morning(new Date(2026, 11, 28, 11).getTime());
  expect(plans()).toHaveLength(before + 1);
  shop.quit();
});

test('a request for a plan that is already being made adds no second one', async () => {
  answer = () => new Promise(() => {});
  A['18']!.queue = [];
  await morning(new Date(2026, 11, 29, 8, 0, 20).getTime());
  openBox(m);
  const now = [...document.querySelectorAll('button')].find(
    (one) => one.textContent === "Make today's plan now",
  );
  now!.click();
  await vi.advanceTimersByTimeAsync(0);
  expect(A['18']).toMatchObject({ state: 'working', queue: [] });
});

test('nothing is looked up for a stopped job, or for an agent without Live Research in the Team tab', async () => {
  const pays = vi.fn().mockResolvedValue({ ok: false, cost: 0 });
  const isOn = (id: string) => mayLook(S.team[id]!);
  neighbours.research = { available: () => true, isOn, pays } as unknown as typeof neighbours.research;
  seated();
  m.office.assign('18', 'Plan', [], { biz: 'plan' });
  A['18']!.job!.stopAsked = true;
  await vi.advanceTimersByTimeAsync(2000);

  answer = () => says('{"summary":"Calm."}');
  for (const [id, biz] of [
    ['18', 'plan'],
    [m.writer, 'listing'],
  ] as const) {
    S.team[id]!.research = false;
    seated();
    m.office.assign(id, 'Cups', [], { biz, bizFor: { product: 'Cups' } });
    await vi.advanceTimersByTimeAsync(2000);
    delete S.team[id]!.research;
  }
  expect(pays).not.toHaveBeenCalled();
  expect(planOf(plans()[0])).toMatchObject({ summary: 'Calm.', rsOff: false });
  delete neighbours.research;
});

test('saving the settings keeps what was set for the plan in the Schedule tab', async () => {
  const plan = () => S.schedules.find(({ biz }) => biz === 'plan');
  const set = { paused: true, host: 'studio', restored: true };
  Object.assign(plan()!, set);
  makeSchedules(m);
  expect(plan()).toMatchObject(set);
  // The plan won't run by itself, so the owner has to be told that it was lost.
  expect(comesAgain(m, { biz: 'plan' })).toBe(false);
  delete plan()!.paused;
  expect(comesAgain(m, { biz: 'plan' })).toBe(false);
  const shown = async () => {
    openBox(m);
    await vi.advanceTimersByTimeAsync(0);
    return document.querySelector('#bizBox')!.textContent;
  };
  expect(await shown()).toContain('Paused in your schedule.');
  expect(await shown()).toContain('from My shop, every Monday.');
  S.schedules.find(({ biz }) => biz === 'week')!.paused = true;
  expect(await shown()).toContain('from My shop.');
  delete plan()!.restored;
  answers['sync.status'] = () => ({ on: true, host: 'laptop' });
  expect(await shown()).toMatch(/Comes every day at .* from your other computer, as set in your schedule\./);
});

test('a new job limit does not bring back a deleted schedule', () => {
  const { schedules } = S;
  S.schedules = [];
  openBox(m);
  const box = document.getElementById('bizBox')!;
  const save = () => [...box.querySelectorAll('button')].find((one) => one.textContent === 'Save')!.click();
  const cap = box.querySelector<HTMLSelectElement>('.biz-settings select')!;
  cap.value = '20';
  cap.dispatchEvent(new Event('change'));
  save();
  expect(S.schedules).toEqual([]);
  save();
  expect(S.schedules).toHaveLength(2);
  S.schedules = schedules;
});

test('after a change to an unsupported type of business the manager can be turned off, and leaves once it is back at its desk', async () => {
  seated();
  Object.assign(A['18']!, { queue: [], state: 'returning' });
  changed('active');
  S.settings.biz.type = 'agency';
  changed('team');
  await vi.advanceTimersByTimeAsync(0);
  expect(m.settings.on).toBe(false);
  expect(S.schedules.filter(({ biz }) => biz)).toEqual([]);
  expect(A['18']).toBeDefined();
  seated();
  changed('active');
  expect(A['18']).toBeUndefined();
});
