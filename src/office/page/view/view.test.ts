import { beforeEach, expect, test, vi } from 'vitest';
import { forYou, READ_FIRST, received } from '../../core/for_you.js';
import type { InboxItem } from '../../core/state.js';
import { office, provide } from '../actions.js';
import { changed } from '../events.js';
import { fakeBack } from '../testing/fake_back.js';
import { neighbours } from '../neighbours.js';
import { officeHtml } from '../testing/office_html.js';

vi.useFakeTimers();
officeHtml();
const back = fakeBack({ 'app.exportDoc': () => ({ ok: true, path: '/d/Message to Ann.pdf' }) });
const { S } = await import('../state/office.js');
const { A } = await import('../room/agents.js');
await import('./view.js');
provide({
  note: () => {},
  working: () => {},
  keptJob: () => undefined,
  whyNotWork: () => '',
  assign(id, task, _files, extra) {
    Object.assign(A[id]!, { state: 'working', job: { task, files: [], started: 0, ...extra } });
    return 'started';
  },
});

const item = (uid: string): InboxItem => ({
  uid,
  id: '01',
  task: 'Quote',
  files: [],
  text: 'Dear Ann',
  at: 0,
});
const box = document.querySelector<HTMLElement>('#viewBox')!;
const question = box.querySelector<HTMLTextAreaElement>('#vwAsk')!;
const editor = box.querySelector<HTMLTextAreaElement>('.vw-editor')!;
const line = () => box.querySelector('.message')!.textContent;
const click = (label: string) =>
  [...box.querySelectorAll('button')].find(({ textContent }) => textContent === label)!.click();

beforeEach(() => {
  S.inbox = [item('a'), item('b')];
  Object.assign(A['01']!, { state: 'idle', job: null, queue: [] });
});

test('typed text is there again after closing, until it is saved or canceled', () => {
  office.openView(S.inbox[0]!);
  question.value = 'Make it sho';
  click('Edit');
  editor.value = 'Dear Anna';
  click('Close');
  office.openView(S.inbox[1]!);
  expect([question.value, editor.hidden]).toEqual(['', true]);
  click('Close');

  office.openView(S.inbox[0]!);
  expect([question.value, editor.value, editor.hidden]).toEqual(['Make it sho', 'Dear Anna', false]);
  click('Cancel');
  click('Close');
  office.openView(S.inbox[0]!);
  expect(editor.hidden).toBe(true);
  expect(S.inbox[0]!.text).toBe('Dear Ann');
  click('Close');
});

test.each(['Save edits', 'Cancel'])(
  '"%s" ends the edits also when Pelmora is closed over the view',
  (how) => {
    office.openView(S.inbox[0]!);
    click('Edit');
    editor.value = 'Dear Anna';
    editor.dispatchEvent(new Event('input'));
    click(how);
    office.openView(S.inbox[0]!);
    expect([editor.hidden, line()]).toEqual([true, '']);
    click('Close');
  },
);

test.each([
  ['failed', 'Out of credit.'],
  ['was stopped', 'Stopped. Your message is back in its box.'],
])('a follow-up that %s comes back into its box', async (how, told) => {
  office.openView(S.inbox[1]!);
  question.value = 'Shorter';
  click('Send to agent');
  await vi.advanceTimersByTimeAsync(0);
  expect([question.value, line()]).toEqual(['', "Sent. The answer appears here when it's ready."]);
  Object.assign(A['01']!, { state: 'idle', job: null });
  if (how === 'failed') S.inbox.unshift({ ...item('c'), text: told, error: true, threadOf: 'b' });
  changed('inbox', 'active');
  expect([question.value, line()]).toEqual(['Shorter', told]);
  question.value = '';
  click('Close');
});

test('a message that is stopped just as its result is opened again stays in its box', async () => {
  const talk = S.inbox[1]!;
  await office.sendBack(talk, 'Shorter', false);
  office.openView(talk);
  A['01']!.job!.calledOff!();
  Object.assign(A['01']!, { state: 'idle', job: null });
  changed('active');
  click('Close');
  office.openView(talk);
  expect(question.value).toBe('Shorter');
  question.value = '';
  click('Close');
});

test('edits of an old answer never replace a newer one', () => {
  office.openView(S.inbox[0]!);
  click('Edit');
  editor.value = 'Dear Anna';
  S.inbox[0]!.text = 'Hola Ann';
  office.newAnswer('a');
  click('Save edits');
  expect([S.inbox[0]!.text, editor.value]).toEqual(['Hola Ann', 'Dear Anna']);
  expect(line()).toMatch(/^A newer answer has come in/);
  click('Close');
  // The edits are kept, because the owner may still need them.
  office.openView(S.inbox[0]!);
  expect([editor.value, line()]).toEqual(['Dear Anna', expect.stringMatching(/^A newer answer has come in/)]);
  click('Cancel');
  click('Close');
});

test('the view says when a conversation is too long for the agent to see all of it', () => {
  const head = () => box.querySelector('.vw-ask-head')!.textContent;
  office.openView(S.inbox[0]!);
  expect(head()).toContain('this whole conversation');
  S.inbox[1]!.text = 'A long guide. '.repeat(5000);
  office.openView(S.inbox[1]!);
  expect(head()).toContain('only the beginning and the end');
  click('Close');
});

test('messages and code are copied without Markdown and without the notes to the owner', async () => {
  S.inbox[0]!.text = 'Run **this**:\n```\n# Sizes\nwide = 2**3 * **more\n```\n\nFor you:\nCheck the price.';
  const written = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue();
  office.openView(S.inbox[0]!);
  click('Copy');
  await expect.poll(line).toBe('Copied.');
  const text = await written.mock.calls[0]![0][0]!.getType('text/plain');
  expect(await text.text()).toBe('Run this:\n# Sizes\nwide = 2**3 * **more');
});

test('a table keeps its lines in an email', async () => {
  S.inbox[0]!.text = 'Dear Ann,\n\n| Home | Price |\n|---|---|\n| 9 Elm St | $605,000 |';
  const written = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue();
  office.openView(S.inbox[0]!);
  click('Copy');
  await expect.poll(line).toBe('Copied.');
  const html = await written.mock.lastCall![0][0]!.getType('text/html');
  expect(await html.text()).toMatch(/<table [^>]*border="1".*\$605,000/s);
});

test('a CSV list is saved as a file that Excel opens', () => {
  S.inbox[0]!.text = '```csv\nDeutsch;Español\nMieter;inquilino\n```';
  office.openView(S.inbox[0]!);
  click('Save as text');
  expect(back.asked('app.save')).toEqual([['Document.csv', '\ufeffDeutsch;Español\nMieter;inquilino\n']]);
});

test('a postscript that the owner adds to a letter is copied with it', () => {
  S.inbox[0]!.text = received('<send>\nDear Ann\n</send>\nCall her.', '', false);
  office.openView(S.inbox[0]!);
  click('Edit');
  expect(editor.value).toBe('Dear Ann');
  expect(box.querySelector('.vw-answer')!.textContent).toMatch(/^For you.*Call her\.$/);
  editor.value += '\n\nP.S. I left out the gate. Check it before you send this back.';
  click('Save edits');
  expect(forYou(S.inbox[0]!.text)).toMatchObject({ work: editor.value, notes: 'Call her.' });
  click('Close');
});

test("a customer's letter is saved under its own name, without its web sources", async () => {
  neighbours.research = {
    plainSources: () => '\n\nSources:\n1. A page',
    noteHtml: () => '',
    listHtml: () => '',
  } as never;
  Object.assign(S.inbox[0]!, {
    task: 'tell ann the porch is 900',
    text: 'Dear Ann,\n\nit costs $900 [1].\n\nBest,\nMia',
  });
  office.openView(S.inbox[0]!);
  expect(box.textContent).toContain(READ_FIRST);
  click('Save as PDF');
  await expect.poll(line).toBe('Saved Message to Ann.pdf.');
  S.inbox[0]!.text = '# Porch prices\n\nMost cost $900 [1].';
  changed('inbox');
  expect(box.textContent).not.toContain(READ_FIRST);
  click('Save as PDF');
  await expect.poll(() => back.asked('app.exportDoc').length).toBe(2);
  expect(back.asked('app.exportDoc').map((asked) => asked.slice(1, 3))).toEqual([
    ['Message to Ann', 'Dear Ann,\n\nit costs $900.\n\nBest,\nMia'],
    ['Porch prices', '# Porch prices\n\nMost cost $900 [1].\n\nSources:\n1. A page'],
  ]);
});
