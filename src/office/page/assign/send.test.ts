import { beforeEach, expect, test, vi } from 'vitest';
import type { JobExtra } from '../../core/job.js';
import { office, provide } from '../actions.js';
import { fakeBack } from '../testing/fake_back.js';
import { officeHtml } from '../testing/office_html.js';

officeHtml();
const keys = { anthropic: true, openai: false, deepseek: true };
const back = fakeBack({ 'keys.status': () => keys });
const sent: { id: string; task: string; files: string[]; extra?: JobExtra }[] = [];
const openSettings = vi.fn(async () => {});
let stop: () => void;
provide({
  assign(id, task, files = [], { calledOff, ...extra } = {}) {
    sent.push({ id, task, files: files.map(({ name }) => name), extra });
    stop = calledOff!;
    return 'started';
  },
  openSettings,
});
const form = await import('./form.js');
const { addFiles, pending, removeFiles } = await import('./files.js');
const { send } = await import('./send.js');
const { S } = await import('../state/office.js');
await import('./assign.js');
const { changed } = await import('../events.js');
await import('../frame/tabs.js');
const note = () => document.querySelector('#note')!.textContent;
const bringBack = () =>
  [...form.form.querySelectorAll('button')].find((one) => one.textContent === 'Bring it back')!;
const file = (name: string, megabytes = 0) => {
  const made = new File(['words'], name);
  if (megabytes) Object.defineProperty(made, 'size', { value: megabytes * 1024 * 1024 });
  return made;
};

beforeEach(() => {
  changed('agents');
  office.chooseAgent('01', '');
  removeFiles([...pending]);
  sent.length = 0;
  keys.anthropic = true;
  openSettings.mockClear();
});

test('a double click sends a task once, with the text at the first click', async () => {
  form.taskBox.value = 'Write to Ann';
  await addFiles([file('notes.txt')]);
  const first = send();
  const second = send();
  form.taskBox.value = 'The next task';
  await Promise.all([first, second]);
  expect(sent).toEqual([{ id: '01', task: 'Write to Ann', files: ['notes.txt'], extra: { watch: true } }]);
  expect(form.taskBox.value).toBe('The next task');
  expect(pending).toEqual([]);
});

test('stopped tasks can be brought back with their files, one after the other, within an hour', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const stops: (() => void)[] = [];
  for (const [task, name] of [
    ['Write to Ann', 'ann.txt'],
    ['Write to Ben', 'ben.txt'],
  ] as const) {
    form.taskBox.value = task;
    await addFiles([file(name)]);
    await send();
    stops.push(stop);
  }
  for (const each of stops) each();
  const inForm = () => [form.taskBox.value, pending.map(({ name }) => name)];
  bringBack().click();
  expect(inForm()).toEqual(['Write to Ben', ['ben.txt']]);
  await send();
  bringBack().click();
  expect(inForm()).toEqual(['Write to Ann', ['ann.txt']]);
  stop();
  vi.setSystemTime(Date.now() + 3_600_000);
  await send();
  expect(bringBack().parentElement!.hidden).toBe(true);
  vi.useRealTimers();
});

test('text that a ready-made task has replaced can be restored, until the owner edits or sends the task', async () => {
  const undo = () => [...form.form.querySelectorAll('button')].find((one) => one.textContent === 'Undo')!;
  const isOffered = () => !undo().parentElement!.hidden;
  form.taskBox.value = 'My own words';
  for (const idea of [...form.ideas.querySelectorAll('button')].slice(0, 2)) idea.click();
  expect(form.taskBox.value).not.toBe('My own words');
  expect(isOffered()).toBe(true);
  undo().click();
  expect([form.taskBox.value, isOffered()]).toEqual(['My own words', false]);
  form.ideas.querySelector('button')!.click();
  form.taskBox.value += 'Ann';
  form.taskBox.dispatchEvent(new Event('input'));
  expect(isOffered()).toBe(false);
  form.ideas.querySelector('button')!.click();
  form.taskBox.value += 'Ann';
  await send();
  expect([form.taskBox.value, isOffered()]).toEqual(['', false]);
});

test('a ready-made task is sent only with the details or a file that it asks for', async () => {
  [...form.ideas.querySelectorAll('button')].find((one) => one.textContent.endsWith('✎'))!.click();
  await send();
  expect(sent).toEqual([]);
  expect(note()).toContain('Paste your details at the end');
  await addFiles([file('lead.txt')]);
  await send();
  expect(sent).toHaveLength(1);
});

test('without a key, Settings opens, and the task stays in its box', async () => {
  keys.anthropic = false;
  form.taskBox.value = 'Write to Ann';
  await send();
  expect(sent).toEqual([]);
  expect(openSettings).toHaveBeenCalledOnce();
  expect(note()).toBe('Add your Claude key in Settings first.');
  expect(form.taskBox.value).toBe('Write to Ann');
});

test('a repeated task becomes a schedule, which takes no files', async () => {
  form.taskBox.value = 'Plan the week';
  form.repeat.value = 'weekly';
  form.repeat.dispatchEvent(new Event('change'));
  expect([form.sendButton.textContent, form.whenRow.hidden]).toEqual(['Save schedule', false]);
  await addFiles([file('notes.txt')]);
  await send();
  expect([S.schedules.length, note()]).toEqual([
    0,
    "Scheduled jobs can't carry attachments yet. Put the details in the task text.",
  ]);
  removeFiles([...pending]);
  await send();
  expect(S.schedules).toMatchObject([{ agent: '01', task: 'Plan the week', freq: 'weekly', dow: '1' }]);
  expect([form.repeat.value, form.sendButton.textContent, sent]).toEqual(['once', 'Send to agent', []]);
});

test('a task waits until its files are read, and is not sent if one of them is refused', async () => {
  form.taskBox.value = 'Sum up the catalog';
  void addFiles([file('catalog.pdf')]);
  await send();
  expect([sent.map(({ files }) => files), pending]).toEqual([[['catalog.pdf']], []]);
  form.taskBox.value = 'Compare both';
  void addFiles([file('a.csv'), file('b.xlsx')]);
  await send();
  expect([sent.length, note()]).toEqual([1, expect.stringContaining('b.xlsx')]);
  await send();
  expect(sent[1]!.files).toEqual(['a.csv']);
});

test('the owner is told that a long file is cut, and its cost counts toward the monthly limit', async () => {
  const { budget } = S.settings;
  S.settings.budget = 0.2;
  S.settings.rates.anthropic = { in: 2, out: 10 };
  form.taskBox.value = 'Add up the sales';
  await addFiles([1, 2, 3].map((n) => new File(['Mug,12.50\n'.repeat(18_000)], `${n}.csv`)));
  expect(form.costLine.textContent).toContain('The attached files add about 36¢.');
  await send();
  expect([sent, note()]).toEqual([[], expect.stringContaining('this costs about 37¢')]);
  S.settings.budget = budget;
  removeFiles([...pending]);
  expect(form.costLine.textContent).not.toContain('attached files');
});

test('Meshy shows its own price, and refuses more than one picture', async () => {
  Object.assign(S.team['04']!, { t3d: true });
  form.agentSel.value = '04';
  await addFiles([file('front.jpg'), file('back.jpg')]);
  form.pictureUse.value = 'meshy';
  form.pictureUse.dispatchEvent(new Event('change'));
  expect(form.costLine.textContent).toMatch(
    /^Meshy makes a 3D model of one picture for about 60¢\. It sees only the picture/,
  );
  form.taskBox.value = 'Our dog';
  await send();
  expect([sent, note()]).toEqual([[], expect.stringContaining('Remove the other files')]);
  removeFiles(pending.slice(1));
  Object.assign(keys, { meshy: true });
  await send();
  stop();
  bringBack().click();
  expect(form.costLine.textContent).toContain('60¢');
  removeFiles([...pending]);
  expect(form.costLine.textContent).toContain('Typical cost per model');
});

test('two drops at the same time stay within 20 MB together', async () => {
  await Promise.all([addFiles([file('a.pdf', 15)]), addFiles([file('b.pdf', 6), file('c.pdf', 1)])]);
  expect(pending.map(({ name }) => name)).toEqual(['a.pdf']);
  expect(note()).toBe('Attachments are limited to 20 MB per task.');
});

test('the same file is attached once, a corrected one replaces it, and two with one name in a batch are both kept', async () => {
  const texts = () => pending.map(({ data }) => atob(data));
  const other = new File(['other'], 'notes.txt');
  await Promise.all([addFiles([file('notes.txt'), file('b.pdf', 15)]), addFiles([file('notes.txt')])]);
  expect(texts()).toEqual(['words', 'words']);
  await addFiles([other, new File(['longer words'], 'b.pdf')]);
  expect(texts()).toEqual(['other', 'longer words']);
  expect(note()).toContain('notes.txt, b.pdf: taken in place of the earlier one');
  removeFiles([...pending]);
  await addFiles([file('notes.txt'), other]);
  expect(texts()).toEqual(['words', 'other']);
});

test("a file's name is shown as text", async () => {
  await addFiles([file('<img src=x onerror=alert(1)>.txt')]);
  const chip = document.querySelector('.assign-files li')!;
  expect(chip.querySelector('img')).toBeNull();
  expect(chip.textContent).toContain('<img src=x');
  expect(back.asked('ai.call')).toEqual([]);
});

test('while changes cannot be saved, the warning comes back after every other message', () => {
  vi.useFakeTimers();
  office.unsaved('Not on the disk');
  office.note('Ann is on it.');
  expect(note()).toBe('Ann is on it.');
  vi.advanceTimersByTime(8000);
  expect(note()).toBe('Not on the disk');
  office.unsaved('');
  expect(note()).toBe('');
  vi.useRealTimers();
});

test('a half-written task survives a reload, with its agent and its time', async () => {
  office.chooseAgent('04', 'Dear Ann, about the');
  form.repeat.value = 'weekly';
  form.weekday.value = '5';
  dispatchEvent(new Event('pagehide'));
  vi.resetModules();
  officeHtml();
  await import('./assign.js');
  (await import('../events.js')).changed('agents');
  const shown = (id: string) => document.querySelector<HTMLInputElement>(id)!.value;
  expect([shown('#task'), shown('#agentSel'), shown('#repeat')]).toEqual([
    'Dear Ann, about the',
    '04',
    'weekly',
  ]);
  expect(document.querySelector('#send')!.textContent).toBe('Save schedule');
});
