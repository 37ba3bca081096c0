import { beforeEach, expect, test, vi } from 'vitest';
import { GEM_LITE } from '../../core/gemini.js';
import { STARTER } from '../../core/templates/index.js';
import { office, provide } from '../actions.js';
import { fakeBack } from '../testing/fake_back.js';
import { officeHtml } from '../testing/office_html.js';

vi.useFakeTimers();
officeHtml();
let stored: true | object = true;
const back = fakeBack({
  'keys.status': () => ({}),
  'keys.test': () => ({ ok: true }),
  'keys.set': () => stored,
});
const { S } = await import('../state/office.js');
await import('./wizard.js');
const { askThenOffer, wasAsking } = await import('./starter.js');
const assigned: string[] = [];
provide({
  assign: (id) => (assigned.push(id), 'started'),
  note: () => {},
  working: () => {},
  toast: () => {},
  openAbout: async () => {
    expect(assigned).toEqual([]);
  },
  showTab: () => {},
});

const box = document.querySelector<HTMLElement>('#setupBox')!;
const press = async (label: string) => {
  [...box.querySelectorAll('button')].find(({ textContent }) => textContent === label)!.click();
  await vi.advanceTimersByTimeAsync(1);
};
const typed = async (key: string) => {
  const input = box.querySelector<HTMLInputElement>('#wzKey')!;
  input.value = key;
  input.dispatchEvent(new Event('input'));
  await vi.advanceTimersByTimeAsync(500);
};

beforeEach(async () => {
  stored = true;
  assigned.length = 0;
  S.settings.setupDone = false;
  void office.openSetup();
  await vi.advanceTimersByTimeAsync(1);
});

test('setup can restore the backup of another computer', async () => {
  let error = 'That is no Pelmora backup.';
  back.answers['app.restore'] = () => (error ? { ok: false, error } : { ok: true, lost: [] });
  back.answers['app.putBack'] = () => ({ ok: true });
  vi.spyOn(location, 'reload').mockImplementation(() => {});
  await press('Restore it');
  expect(box.textContent).toContain(error);

  error = '';
  await press('Restore it');
  await vi.advanceTimersByTimeAsync(2000);
  expect(location.reload).toHaveBeenCalled();
});

test('"later" keeps the business but leaves setup unfinished', async () => {
  await press('Next');
  await press('Connect my AI');
  await press("I'll do this later");
  expect(S.settings).toMatchObject({ setupDone: false, typePicked: true, biz: { type: 'printing3d' } });
  expect(box.hidden).toBe(true);
});

test('after "later", the owner is asked before a backup replaces the office', async () => {
  const confirm = vi.fn(() => Promise.resolve(false));
  provide({ confirm });
  back.answers['app.restore'] = () => ({ ok: true, lost: ['3 orders'] });
  const replaced = back.asked('app.putBack').length;
  await press('Restore it');
  await vi.advanceTimersByTimeAsync(2000);
  expect(confirm).toHaveBeenCalledOnce();
  expect(back.asked('app.putBack')).toHaveLength(replaced);
});

test('the wizard stays open if the key cannot be saved, and a double click gives the tasks once', async () => {
  await press('Next');
  await press('Connect my AI');
  await typed('AIza-a-good-long-key-0123');
  await press('Next');
  // If Pelmora is closed now, the setup starts again, but keeps the key and the choices.
  expect(back.asked('keys.set')).toHaveLength(1);
  expect(S.settings).toMatchObject({ setupDone: false, typePicked: true, provider: 'gemini' });
  stored = { ok: false, error: 'The vault is locked.' };
  await press('Start my team');
  expect([box.hidden, assigned.length]).toEqual([false, 0]);
  expect(box.textContent).toContain('The vault is locked.');

  stored = true;
  void press('Start my team');
  await press('Start my team');
  expect(assigned).toHaveLength(5);
  expect(S.settings).toMatchObject({
    setupDone: true,
    provider: 'gemini',
    model: { gemini: GEM_LITE },
  });
});

test('a key without credit can be tested again after the owner has bought some', async () => {
  const error =
    'Your Claude key works, but its account has no credit yet. Add credit at the provider, then try again.';
  let credit = false;
  back.answers['keys.test'] = () => (credit ? { ok: true } : { ok: false, error, why: 'limit' });
  await press('Next');
  await press('Connect my AI');
  await typed('sk-ant-a-good-long-key-0123');
  expect(box.textContent).toContain(error);

  credit = true;
  await press('Try again');
  await vi.advanceTimersByTimeAsync(500);
  await press('Next');
  expect(box.querySelector('[aria-current]')!.textContent).toBe('Start');
});

test('setup can be left on a computer that cannot save keys', async () => {
  stored = { ok: false, error: 'Windows encryption is not available on this account.' };
  await press('Next');
  await press('Connect my AI');
  await typed('AIza-a-good-long-key-0123');
  await press('Next');
  await press("Skip, I'll explore first");
  expect(box.hidden).toBe(false);
  await press('Back');
  await press("I'll do this later");
  expect(box.hidden).toBe(true);
});

test('the first tasks are offered again if Pelmora was closed while it asked about the business', async () => {
  S.starterDone = false;
  provide({ openAbout: () => new Promise(() => {}) });
  void askThenOffer();
  expect(wasAsking()).toBe(true);
  provide({ openAbout: async () => {} });
  await askThenOffer();
  expect(document.querySelector<HTMLElement>('#starterBox')!.hidden).toBe(false);
  expect(wasAsking()).toBe(false);
});

test('an owner who keeps their agents is asked once, and sees the tasks for these agents', async () => {
  const confirm = vi.fn(() => Promise.resolve(false));
  provide({ confirm });
  S.settings.biz.type = 'printing3d';
  S.team['01']!.name = 'Ann';
  box.querySelector<HTMLInputElement>('[value="agency"]')!.checked = true;
  await press('Next');
  await press('Connect my AI');
  await typed('AIza-a-good-long-key-0123');
  await press('Next');
  expect(box.textContent).toContain(STARTER.printing3d[1]![1]);
  await press("Skip, I'll explore first");
  expect(confirm).toHaveBeenCalledOnce();
});
