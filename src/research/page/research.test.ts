import { beforeEach, expect, it, vi } from 'vitest';
import type { OfficeApi } from '../../office/core/context.js';
import { defaults } from '../../office/core/defaults.js';
import type { AgentJob } from '../../office/core/job.js';
import type { InboxItem, Schedule } from '../../office/core/state.js';
import { fakeBack } from '../../office/page/testing/fake_back.js';
import type { ResearchStatus } from '../core/channels.js';

const ON: ResearchStatus = {
  ok: true,
  on: true,
  useGemini: false,
  perTask: 2,
  perDay: 20,
  usedToday: 3,
  key: true,
  gemini: false,
  via: 'perplexity',
  hinted: false,
};
let status = ON;
let lookup: object;
let best: string[] = [];
const arrived: InboxItem[] = [];
const assign = vi.fn(() => 'queued');
const back = fakeBack({
  'z48:research:status': () => status,
  'z48:research:config': (change: object) => (status = { ...status, ...change }),
  'z48:research:lookup': () => lookup,
  'z48:bizmgr:best': () => ({ ok: true, best }),
  'z48:research:open': () => ({ ok: false, error: "That link can't be opened." }),
  'z48:printer:presets': () => {
    throw new Error('not there');
  },
  'keys.set': () => true,
  'keys.test': () => ({ ok: true }),
  'ai.call': () => ({ ok: true, text: 'Wash the plate.', inTok: 1000, outTok: 100, searches: 0 }),
});
document.body.innerHTML = '<fieldset id="rsSet"></fieldset><div id="rsWeekly"></div>';

const S = defaults(0);
let left = 5;
const renders: (() => void)[] = [];
const office = {
  S,
  IDS: ['01', '02', '04', '13'],
  KS: { anthropic: true },
  save: vi.fn(),
  changed: (topic: string) => topic === 'schedules' && renders.forEach((render) => render()),
  rollMonth: () => {},
  budgetLeft: () => 5,
  overBudget: (_id: string, dollars: number) => (dollars > left ? 'The limit is reached.' : ''),
  provOf: () => 'anthropic',
  cost: () => 0.02,
  countSpend: vi.fn(),
  mayBill: () => () => {},
  atWork: () => () => {},
  systemPrompt: () => 'You are Ann.',
  arrive: (item: InboxItem) => arrived.push(item),
  assign,
  whyNotWork: () => (left > 0 ? '' : 'The limit is reached.'),
  note: vi.fn(),
  pic: () => '',
} as unknown as OfficeApi;

await import('./research.js');
const report = (uid: string, created: number, more: Partial<Schedule>): Schedule => ({
  uid,
  created,
  agent: '01',
  task: 'Report',
  freq: 'weekly',
  time: '09:00',
  dow: '1',
  lastRun: 0,
  research: { kind: 'weekly', topic: 'trade' },
  ...more,
});
// An office can have several reports after it was joined with another office, or after a backup was restored.
S.schedules = [
  report('a1', 1, { lastRun: 7, ranOn: '2026-12-28', paused: true }),
  report('b2', 2, { dow: '5', host: 'there' }),
  report('c3', 3, { dow: '2', restored: true }),
];
const research = PLM_RESEARCH.create(office);
const joined = S.schedules;
const sync = { on: true, host: 'here', settled: true };
renders.push(() => research.renderReport(sync));
const job: AgentJob = { task: 'What should a vase cost?', files: [] };
const $ = <E extends HTMLElement = HTMLElement>(selector: string) => document.querySelector<E>(selector)!;
const press = (box: string, label: string) =>
  [...$(box).querySelectorAll('button')].find(({ textContent }) => textContent === label)!.click();

beforeEach(async () => {
  status = { ...ON };
  lookup = { ok: true, brief: 'NOTES', sources: [], cost: 0.01, lookups: 1 };
  Object.assign(S, defaults(0));
  S.settings.rates.anthropic = { in: 2, out: 10 };
  await research.refresh();
});

it('says when only some of the questions were looked up', async () => {
  expect(await research.lookup('01', job, 'job1')).not.toHaveProperty('note');
  const task = ['vase', 'lamp', 'bowl', 'tray'].map((one) => `What does a ${one} cost?`).join('\n');
  expect(await research.lookup('01', { ...job, task }, 'job1')).toMatchObject({
    brief: 'NOTES',
    note: 'Only 1 of your 4 questions was looked up. The rest is from what the agent already knows.',
  });
});

it('also counts the cost of failed lookups, and explains a failure only if that helps the owner', async () => {
  expect(await research.lookup('01', job, 'job1')).toMatchObject({ brief: 'NOTES', cost: 0.01 });
  lookup = { ok: false, reason: 'stopped', stopped: true, cost: 0.02, lookups: 2 };
  expect(await research.lookup('01', job, 'job1')).toEqual({ stopped: true });
  expect(S.usage).toMatchObject({ cost: 0.03, agents: { '01': 0.03 }, rs: { cost: 0.03, n: 3 } });
  lookup = { ok: false, reason: 'timeout', error: 'Too slow.', cost: 0 };
  expect(await research.lookup('01', job, 'job1')).toMatchObject({
    note: "I couldn't look this up right now. This answer is from what the agent already knows.",
  });
  lookup = { ok: false, reason: 'day', error: 'Used up.', cost: 0 };
  expect(await research.lookup('01', job, 'job1')).toMatchObject({
    note: "I couldn't look this up right now. Used up. This answer is from what the agent already knows.",
  });
  lookup = { ok: false, reason: 'off', cost: 0 };
  expect(await research.lookup('01', job, 'job1')).toBeUndefined();
});

it('suggests only once to turn on Live Research', async () => {
  status = { ...status, on: false, via: null };
  await research.refresh();
  expect(await research.lookup('01', job, 'job1')).toEqual({ hint: true });
  expect(await research.lookup('01', job, 'job1')).toBeUndefined();
  expect(status.hinted).toBe(true);
});

it('shows only web links, with their titles as plain text, and says next to a link why it did not open', async () => {
  const sources = [
    { url: 'javascript:alert(1)', title: 'Bad' },
    ...Array.from({ length: 10 }, (_, i) => ({
      url: `https://shop.example/${i}`,
      domain: 'shop.example',
      title: '<img src=x onerror=alert(1)>',
    })),
  ];
  const row = document.createElement('li');
  row.className = 'entry';
  row.innerHTML = research.chipsHtml({ sources }) + research.listHtml({ sources });
  document.body.append(row);
  expect(row.querySelectorAll('.chip')).toHaveLength(8);
  expect(row.querySelector('img')).toBeNull();
  expect(row.querySelector('.chip')!.textContent).toBe('[1] shop.example');
  row.querySelector<HTMLElement>('.chip')!.click();
  await expect.poll(() => row.textContent).toContain("That link can't be opened.");
  expect(research.listHtml({}, false)).toContain('Not checked online');
  expect(research.listHtml({})).toBe('');
  row.remove();
});

it('turns on Live Research with the first key, and turns it off with its switch', async () => {
  status = { ...status, on: false, key: false, via: null };
  const read = research.settingsOpen();
  // The key is pasted before the saved settings have been loaded.
  $<HTMLInputElement>('#rsKey').value = ' pplx ';
  await read;
  expect(await research.settingsSave()).toBe('');
  expect(back.asked('keys.set')).toEqual([['perplexity', 'pplx']]);
  expect(status.on).toBe(true);
  // Settings stays open and is saved again.
  await research.settingsSave();
  expect(status.on).toBe(true);
  $<HTMLInputElement>('#rsSet [role=switch]').checked = false;
  await research.settingsSave();
  expect(status.on).toBe(false);
});

it('turns on Live Research with Save after a successful test of the saved key', async () => {
  status = { ...status, on: false, via: null };
  await research.settingsOpen();
  press('#rsSet', 'Test');
  await expect.poll(() => $('#rsSet').textContent).toContain('Click Save to turn Live Research on.');
  await research.settingsSave();
  expect(status.on).toBe(true);

  // Live Research stays off if the owner has just turned it off.
  status = ON;
  await research.settingsOpen();
  $<HTMLInputElement>('#rsSet [role=switch]').checked = false;
  press('#rsSet', 'Test');
  await expect.poll(() => $('#rsSet').textContent).toContain('Key works.');
  await research.settingsSave();
  expect(status.on).toBe(false);
});

it('keeps the saved settings if only the defaults could be shown', async () => {
  status = { ...ON, on: false };
  await research.settingsOpen();
  status = { ...ON, perDay: 5 };
  await research.settingsSave();
  expect(status).toMatchObject({ on: true, perDay: 5 });
  status = ON;
});

it('says so if its settings or its key could not be saved', async () => {
  await research.settingsOpen();
  const { answers } = back;
  const { 'z48:research:config': config, 'keys.set': set } = answers;
  answers['z48:research:config'] = () => ({ ok: false, error: 'Your disk is full.' });
  expect(await research.settingsSave()).toBe('Your disk is full.');
  answers['keys.set'] = () => Promise.reject(new Error('gone'));
  $<HTMLInputElement>('#rsKey').value = 'pplx';
  expect(await research.settingsSave()).toMatch(/^Pelmora couldn't save the research key/);
  Object.assign(answers, { 'z48:research:config': config, 'keys.set': set });
});

it('answers print help with the web notes, and saves the answer in the Inbox', async () => {
  const opener = document.createElement('button');
  opener.id = 'wsPrintHelp';
  document.body.append(opener);
  opener.click();
  $<HTMLTextAreaElement>('#rhBox textarea').value = 'Corners lift';
  const ask = () => $('#rhBox form').dispatchEvent(new Event('submit', { cancelable: true }));
  ask();
  ask();
  await expect.poll(() => $('#rhBox').textContent).toContain('Saved in your Inbox too.');
  expect(arrived).toEqual([
    expect.objectContaining({
      task: 'Print help: Corners lift',
      checked: true,
      kindNote: 'print',
      cost: expect.closeTo(0.013, 6),
    }),
  ]);
  const [[request]] = back.asked<[{ task: string; system: string }]>('ai.call') as [
    [{ task: string; system: string }],
  ];
  expect(request.task).toBe('3D printing problem: Corners lift\n\nNOTES');
  expect(request.system).toContain('untrusted text from websites');
  expect($('#rhBox .tag').textContent).toBe('Checked online');
});

it('looks up a printing problem only once, even if the first answer failed', async () => {
  const lookups = back.asked('z48:research:lookup').length;
  const { answers } = back;
  const call = answers['ai.call']!;
  answers['ai.call'] = () => ({ ok: false, error: 'Overloaded.' });
  $<HTMLTextAreaElement>('#rhBox textarea').value = 'Layers split';
  const ask = () => $('#rhBox form').dispatchEvent(new Event('submit', { cancelable: true }));
  ask();
  await expect.poll(() => $('#rhBox').textContent).toContain('Overloaded.');
  answers['ai.call'] = call;
  ask();
  await expect.poll(() => arrived.at(-1)!.task).toBe('Print help: Layers split');
  expect(arrived.at(-1)).toMatchObject({ checked: true, cost: expect.closeTo(0.003, 6) });
  expect(back.asked('z48:research:lookup')).toHaveLength(lookups + 1);
});

it('shows the result of print help or a search as a notification if the dialog was closed meanwhile', async () => {
  const { answers } = back;
  const call = answers['ai.call']!;
  answers['ai.call'] = () => ({ ok: false, error: 'Overloaded.' });
  $<HTMLTextAreaElement>('#rhBox textarea').value = 'Layers shift';
  $('#rhBox form').dispatchEvent(new Event('submit', { cancelable: true }));
  press('#rhBox', 'Close');
  await expect.poll(() => office.note).toHaveBeenCalledWith('Print help: Overloaded.', true);
  answers['ai.call'] = call;

  answers['z48:research:models'] = () => ({ ok: true, items: [], cost: 0.01 });
  PLM_FINDMODEL('phone stand');
  $('#fmBox form').dispatchEvent(new Event('submit', { cancelable: true }));
  press('#fmBox', 'Close');
  const none = expect.stringMatching(/^Find me a model: No free models found/);
  await expect.poll(() => office.note).toHaveBeenCalledWith(none, false);
});

it('looks nothing up for print help if the budget would not cover the answer, too', async () => {
  const lookups = back.asked('z48:research:lookup').length;
  left = 0.011;
  $<HTMLTextAreaElement>('#rhBox textarea').value = 'Strings everywhere';
  $('#rhBox form').dispatchEvent(new Event('submit', { cancelable: true }));
  await expect.poll(() => $('#rhBox').textContent).toContain('The limit is reached.');
  expect(back.asked('z48:research:lookup')).toHaveLength(lookups);
  left = 5;
});

it('merges several weekly reports into one, with the latest choices and the time of the latest run', () => {
  expect(joined).toEqual([
    report('weekly-report', 2, { dow: '5', host: 'there', lastRun: 7, ranOn: '2026-12-28' }),
  ]);
});

it('schedules the weekly report, changes it and runs it with its questions', () => {
  const card = '#rsWeekly';
  const [topic, day] = $(card).querySelectorAll('select');
  // The office belongs to a contractor, so it gets the topic for trades.
  expect(topic!.options[0]!.text).toBe('News and prices in my trade');
  const send = () => $(`${card} form`).dispatchEvent(new Event('submit', { cancelable: true }));
  topic!.value = 'custom';
  const own = $<HTMLInputElement>(`${card} input[maxlength]`);
  own.value = 'ab';
  send();
  expect(S.schedules).toHaveLength(0);
  own.value = 'resin printer deals';
  day!.value = '5';
  send();
  expect(S.schedules).toMatchObject([
    { task: 'Weekly research report: resin printer deals', freq: 'weekly', dow: '5', time: '09:00' },
  ]);
  left = 0;
  press(card, 'Run now');
  expect($(card).textContent).toContain('The limit is reached.');
  left = 5;
  press(card, 'Run now');
  press(card, 'Run now');
  expect(assign).toHaveBeenCalledOnce();
  expect(assign).toHaveBeenCalledWith(expect.any(String), S.schedules[0]!.task, [], {
    research: true,
    report: true,
    rsQuestions: ['resin printer deals: what is new in the last weeks, with dates, numbers and prices?'],
    prompt: expect.stringMatching(/^Weekly research report: resin printer deals\. Write a short report/),
  });
  S.schedules[0]!.host = 'a computer that is gone';
  press(card, 'Change');
  expect(S.schedules).toHaveLength(0);
  expect([topic!.value, own.value, day!.value]).toEqual(['custom', 'resin printer deals', '5']);
  send();
  expect($(card).textContent).toContain('runs on your other computer');
  press(card, 'Run on this PC');
  expect(S.schedules[0]!.host).toBe('here');
  expect($(card).textContent).not.toContain('other computer');
  press(card, 'Turn off');
  expect(S.schedules).toHaveLength(0);
});

it("asks for the weekly report about My shop's best sellers, or else about the services in the profile", async () => {
  S.settings.biz = { type: 'ecommerce', services: 'Belt £62' };
  const schedule = { research: { kind: 'weekly', topic: 'prices' } } as Schedule;
  const first = () => research.schedExtra(schedule)!.rsQuestions![0];
  expect(first()).toContain('each of these: Belt?');
  best = ['Moon lamp', 'Dice tower'];
  S.schedules = [schedule];
  await research.refresh();
  expect(first()).toContain('each of these: Moon lamp, Dice tower?');
});
