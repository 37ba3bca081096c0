import { beforeEach, expect, test, vi } from 'vitest';
import type { Attachment } from '../../../ai/core/request.js';
import type { JobExtra } from '../../core/job.js';
import type { InboxItem } from '../../core/state.js';
import { office, provide } from '../actions.js';
import { changed } from '../events.js';
import { neighbours } from '../neighbours.js';
import { fakeBack } from '../testing/fake_back.js';
import { officeHtml } from '../testing/office_html.js';

vi.useFakeTimers();
officeHtml();
const back = fakeBack({
  'img.load': () => ({ ok: true, name: 'vase.png', mime: 'image/png', data: 'AAAA' }),
});
const { S } = await import('../state/office.js');
const { keepUnsent } = await import('../view/unsent.js');
await import('./inbox.js');
await import('../state/sync_swap.js');

let sent: { id: string; task: string; files: Attachment[]; extra?: JobExtra }[] = [];
let notes: string[] = [];
const chosen = vi.fn();
provide({
  assign(id, task, files = [], extra) {
    sent.push({ id, task, files, extra });
    return 'started';
  },
  note: (message) => void notes.push(message),
  showTab: () => {},
  chooseAgent: chosen,
  keptJob: () => undefined,
  whyNotWork: () => '',
  filesWaiting: () => false,
});

const item = (uid: string, more: Partial<InboxItem> = {}): InboxItem => ({
  uid,
  id: '01',
  task: `Task ${uid}`,
  files: [],
  text: 'Done',
  at: 0,
  ...more,
});
const entry = (uid: string) => document.querySelector<HTMLElement>(`[data-uid="${uid}"]`)!;
const click = (uid: string, action: string) =>
  entry(uid).querySelector<HTMLElement>(`[data-act="${action}"]`)!.click();
const show = (...items: InboxItem[]) => {
  S.inbox = items;
  changed('inbox');
};
const undo = () => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === 'Undo');

beforeEach(() => {
  [sent, notes] = [[], []];
  vi.runOnlyPendingTimers();
});

test('a model with a floating part is not called ready to print', () => {
  const files = { dir: '', blend: '', glb: '', stl: 'model.stl', preview: null };
  show(
    item('a', { kind: '3d', model: { ...files, openEdges: 0 } }),
    item('b', { kind: '3d', model: { ...files, openEdges: 0, inTheAir: ['Left wing'] } }),
  );
  expect(entry('a').textContent).toContain('ready to print: no holes or gaps');
  expect(entry('b').textContent).toContain('not ready to print: Left wing would begin in the air');
  expect(entry('b').textContent).not.toContain('no holes');
});

test('a model that the owner made is shown as theirs, not as the 3D designer’s', () => {
  show(item('a', { kind: '3d', by: 'you' }), item('b', { kind: '3d' }));
  const maker = (uid: string) => entry(uid).querySelector('.entry-head strong')!.textContent;
  expect([maker('a'), maker('b')]).toEqual(['You', S.team['01']!.name]);
});

test('only the latest removal can be undone, and only for a while', () => {
  document.getElementById('raBox')!.style.display = 'none';
  show(item('a'), item('b'), item('c'));
  click('b', 'del');
  click('c', 'del');
  S.inbox = [];
  // If sync loaded another office now, the removed result could not be restored.
  expect(PLM_SYNC.busy()).toBe(true);
  undo()!.click();
  expect(S.inbox.map(({ uid }) => uid)).toEqual(['c']);
  click('c', 'del');
  vi.advanceTimersByTime(15_000);
  expect(PLM_SYNC.busy()).toBe(false);
  expect(undo()).toBeUndefined();
});

test('half-typed feedback stays when the list is redrawn', () => {
  show(item('a', { kind: 'img' }));
  click('a', 'redo');
  const box = () => entry('a').querySelector('textarea')!;
  box().value = 'Make it blue';
  show(item('b'), ...S.inbox);
  S.inbox[1]!.status = 'approved';
  changed('inbox');
  expect(box().value).toBe('Make it blue');
  expect(box().checkVisibility()).toBe(true);
  expect([...document.querySelectorAll<HTMLElement>('.entry')].map((e) => e.dataset.uid)).toEqual(['b', 'a']);
  // A search hides it as this does.
  click('a', 'del');
  undo()!.click();
  expect(box().value).toBe('Make it blue');
  expect(box().checkVisibility()).toBe(true);
});

test('sent feedback returns to its box if the job is stopped or the agent has left', async () => {
  show(item('a', { kind: 'img' }), item('b', { kind: 'img', id: '18' }));
  for (const uid of ['a', 'b']) {
    click(uid, 'redo');
    const box = entry(uid).querySelector('textarea')!;
    box.value = 'Make it blue';
    click(uid, 'resend');
    click(uid, 'resend');
    await vi.advanceTimersByTimeAsync(0);
    expect(box.value).toBe(uid === 'a' ? '' : 'Make it blue');
  }
  expect(sent).toHaveLength(1);
  sent[0]!.extra!.calledOff!();
  expect(entry('a').querySelector('textarea')!.value).toBe('Make it blue');
});

test('the focus stays on the entry after approving by keyboard', async () => {
  show(item('a'), item('b'));
  entry('b').querySelector<HTMLElement>('[data-act="ok"]')!.focus();
  click('b', 'ok');
  await vi.advanceTimersByTimeAsync(0);
  expect(entry('b').querySelector('[data-act="ok"]')).toBeNull();
  expect(entry('b').contains(document.activeElement)).toBe(true);
});

test('feedback is sent with the picture or the project file, and a model goes to the current 3D designer', async () => {
  const model = { dir: '', blend: 'm.blend', glb: '', stl: null, preview: null };
  const vase = item('b', { kind: '3d', model });
  await office.sendBack(vase, 'Taller', false, { pieces: true });
  S.team['08']!.t3d = true;
  await office.sendBack(vase, 'Wider', false);
  S.team['08']!.t3d = false;
  const picture = item('a', { kind: 'img', for3d: true, pics: [{ path: 'x', mime: '' }] });
  await office.sendBack(picture, 'Blue', true);
  const job = { kind: 'model', changes: 'b', from: 'm.blend', watch: false };
  expect(sent).toMatchObject([
    { id: '01', task: 'Taller\n\n(Original request: Task b)', extra: { ...job, pieces: true } },
    { id: '08', task: 'Wider\n\n(Original request: Task b)', extra: job },
    {
      id: '01',
      task: 'Blue\n\n(Change the attached picture. It was made for: Task a)',
      extra: { kind: 'picture', changes: 'a', for3d: true },
    },
  ]);
  back.answers['img.load'] = () => ({ ok: false, error: 'That picture was moved or deleted.' });
  expect(await office.sendBack(picture, 'Red', true)).toMatchObject({
    ok: false,
    error: expect.stringMatching(/moved or deleted/),
  });
  expect(sent).toHaveLength(3);
});

test('after a restart, a failed task can be tried again, but its files have to be attached again', () => {
  show(
    item('plain', { error: true, cost: 0.6 }),
    item('files', { error: true, files: ['a.pdf', 'b.pdf'], from: { kind: 'text' } }),
    item('logo', { error: true, files: ['logo.png'], from: { kind: 'model', changes: 'talk' } }),
    item('chat', { error: true, threadOf: 'talk', files: ['a.pdf'] }),
    item('talk'),
    item('wings', { error: true, from: { kind: 'model', from: 'm.blend' } }),
  );
  click('plain', 'retry');
  expect(notes.at(-1)).toMatch(/is trying again\. The first try may have been billed too \(about 60¢\)\.$/);
  click('logo', 'retry');
  click('files', 'retry');
  expect(sent).toHaveLength(1);
  expect(chosen).toHaveBeenCalledWith('01', 'Task files', { kind: 'text' });
  expect(notes.at(-1)).toBe(
    "Attach a.pdf, b.pdf again, then click Send. Files aren't kept after Pelmora restarts.",
  );
  click('chat', 'retry');
  expect(sent[1]).toMatchObject({ task: 'Task chat', extra: { threadOf: 'talk' } });
  click('wings', 'retry');
  expect(sent[2]).toMatchObject({ task: 'Task wings', extra: { kind: 'model', from: 'm.blend' } });
  expect(S.inbox.map(({ uid }) => uid)).toEqual(['files', 'logo', 'talk']);
});

test('after a restart, "Send back" says which files the agent no longer has', () => {
  show(item('a', { kind: 'img', files: ['logo.png'] }), item('b', { kind: 'img' }));
  for (const uid of ['a', 'b']) click(uid, 'redo');
  expect(notes).toEqual([expect.stringContaining('no longer has logo.png')]);
});

test('"Copy" says if it left out edits that are not saved yet', async () => {
  vi.spyOn(navigator.clipboard, 'write').mockResolvedValue();
  show(item('a'), item('b'));
  keepUnsent('a', { edit: { text: 'Done at 3:30', of: 'Done' } });
  for (const uid of ['a', 'b']) click(uid, 'copy');
  await vi.waitFor(() => expect(entry('b').textContent).toContain('Copied'));
  expect(entry('a').textContent).toContain('Copied without your unsaved edits');
  expect(entry('b').textContent).not.toContain('edits');
});

test("after a restart, a schedule's failed task is tried again with its options", () => {
  const schedule = {
    uid: 's',
    agent: '01',
    task: 'Task weekly',
    freq: 'weekly',
    time: '09:00',
    dow: '1',
  } as const;
  S.schedules = [{ ...schedule, created: 0, lastRun: 0 }];
  neighbours.manager = {
    sched: () => ({ prompt: 'All of it', biz: 'week' }),
  } as unknown as typeof neighbours.manager;
  show(item('weekly', { error: true }));
  click('weekly', 'retry');
  expect(sent).toMatchObject([{ task: 'Task weekly', extra: { prompt: 'All of it', biz: 'week' } }]);
  delete neighbours.manager;
});

test('a failed task stays in the Inbox if its agent has left', () => {
  show(item('a', { id: '18', error: true }));
  click('a', 'retry');
  expect([sent.length, S.inbox.length, notes]).toEqual([0, 1, ["That agent isn't in your office anymore."]]);
});
