import { beforeEach, expect, test } from 'vitest';
import { GEM_DEFAULT } from '../../../ai/core/gemini.js';
import { GEM_LITE } from '../../core/gemini.js';
import { office, provide } from '../actions.js';
import { fakeBack } from '../testing/fake_back.js';
import { officeHtml } from '../testing/office_html.js';

officeHtml();
const back = fakeBack({
  'keys.status': () => ({ anthropic: true }),
  'keys.trouble': () => '',
  'keys.set': () => true,
  'prefs.get': () => ({ trayOnClose: true }),
  'prefs.set': () => ({ trayOnClose: true }),
  'app.info': () => ({ version: '1.0.0' }),
  't3d.status': () => ({ found: true, dir: 'D:\\Models' }),
  'z48:designs:get': () => ({ ok: false }),
});
const { S } = await import('../state/office.js');
await import('./settings.js');
let sure = true;
const notes: string[] = [];
provide({ confirm: async () => sure, note: (message) => void notes.push(message) });

const box = document.querySelector<HTMLElement>('#settings')!;
const field = <E extends HTMLElement = HTMLInputElement>(selector: string) => box.querySelector<E>(selector)!;
function type(selector: string, text: string): void {
  field(selector).value = text;
  for (const event of ['input', 'change']) field(selector).dispatchEvent(new Event(event, { bubbles: true }));
}
async function save(): Promise<void> {
  field('form').dispatchEvent(new Event('submit', { cancelable: true }));
  await new Promise((done) => setTimeout(done, 20));
}

beforeEach(async () => {
  S.settings.setupDone = true;
  S.settings.provider = 'anthropic';
  notes.length = 0;
  await office.openSettings();
});

test("if this computer's preferences can't be saved, the office still is, and the owner sees an error", async () => {
  back.answers['prefs.set'] = () => ({ ok: false, error: 'Your disk is full.' });
  type('#setBudget', '5,00');
  await save();
  back.answers['prefs.set'] = () => ({ trayOnClose: true });
  expect([S.settings.budget, box.hidden, field('#setError').textContent]).toEqual([
    5,
    false,
    'Your disk is full.',
  ]);
  await save();
  expect([box.hidden, notes]).toEqual([true, ['Settings saved.']]);
});

test('if the owner refuses to replace their agents, the business type stays and the rest is saved', async () => {
  S.team['02']!.name = 'Bob';
  sure = false;
  field('#setType').value = 'agency';
  field('#setName').value = ' Brightline ';
  await save();
  expect(S.settings.biz).toMatchObject({ type: 'contractor', name: 'Brightline' });
  expect(S.team['02']!.name).toBe('Bob');
  sure = true;
  await office.openSettings();
  field('#setType').value = 'agency';
  await save();
  expect(S.team['02']!.name).toBe('Proposal Writer');
});

test('Close warns once about unsaved changes, and opening another screen saves them first', async () => {
  const close = field('#cancelSet');
  close.click();
  expect(box.hidden).toBe(true);
  await office.openSettings();
  type('#setKey', 'sk-ant-tested');
  close.click();
  expect([box.hidden, close.textContent, field('#setError').textContent]).toEqual([
    false,
    'Close without saving',
    "Your changes aren't saved yet. Click Save to keep them.",
  ]);
  close.click();
  expect([box.hidden, back.asked('keys.set')]).toEqual([true, []]);

  await office.openSettings();
  expect(close.textContent).toBe('Close');
  type('#setKey', 'sk-ant-tested');
  let started = false;
  provide({ openAbout: async () => {}, openStarter: () => void (started = true) });
  [...box.querySelectorAll('button')].find((one) => one.textContent === 'Run the starter pack')!.click();
  await expect.poll(() => started).toBe(true);
  expect(back.asked('keys.set')).toEqual([['anthropic', 'sk-ant-tested']]);
});

test('a rejected key never replaces a saved one', async () => {
  const before = back.asked('keys.set').length;
  back.answers['keys.test'] = () => ({ ok: false, error: 'Rejected.', why: 'rejected' });
  type('#setKey', 'sk-ant-with-a-typo');
  [...box.querySelectorAll('button')].find((one) => one.textContent === 'Test key')!.click();
  await save();
  expect([box.hidden, back.asked('keys.set').length]).toEqual([false, before]);
  expect(field('#setError').textContent).toContain('clear the box to keep your saved key');
  type('#setKey', '');
  await save();
  expect(box.hidden).toBe(true);
});

test('a switch whose setting could not be read is not saved', async () => {
  await save();
  expect(back.asked('z48:designs:set')).toEqual([]);
  expect(back.asked('z48:errreport:set')).not.toEqual([]);

  const before = back.asked('prefs.set').length;
  const get = back.answers['prefs.get']!;
  back.answers['prefs.get'] = () => Promise.reject(new Error('Another program has the file.'));
  await office.openSettings();
  await save();
  back.answers['prefs.get'] = get;
  expect([box.hidden, back.asked('prefs.set').length]).toEqual([true, before]);
});

test('a synced office without keys is offered a free Gemini key, on the model with the largest free allowance', async () => {
  const before = back.answers['keys.status']!;
  back.answers['keys.status'] = () => ({});
  await office.openSettings();
  expect(field<HTMLElement>('.set-free').hidden).toBe(false);
  field<HTMLElement>('.set-free button').click();
  field('#setKey').value = 'AIzaSy';
  field('#setKey').dispatchEvent(new Event('input'));
  expect([field('#setKey').value, field('#setModel').value]).toEqual(['AIzaSy', GEM_LITE]);
  // Typing another key doesn't undo the owner's choice of a model.
  type('#setModel', GEM_DEFAULT);
  type('#setKey', '');
  type('#setKey', 'AIzaSz');
  expect(field('#setModel').value).toBe(GEM_DEFAULT);
  back.answers['keys.status'] = before;
});
