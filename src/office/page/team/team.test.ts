import { expect, test } from 'vitest';
import { watchEscape } from '../../../base/page/kit/escape.js';
import { office } from '../actions.js';
import { changed } from '../events.js';
import { neighbours } from '../neighbours.js';
import { fakeBack } from '../testing/fake_back.js';
import { officeHtml } from '../testing/office_html.js';

officeHtml();
fakeBack({ 'keys.status': () => ({ anthropic: true, gemini: false }) });
const { S } = await import('../state/office.js');
const { refreshKeys } = await import('../state/keys.js');
await refreshKeys();
await import('./team.js');

const form = document.querySelector<HTMLFormElement>('#agentEdit form')!;
const box = <E extends HTMLElement = HTMLInputElement>(label: string) =>
  [...form.querySelectorAll('label')]
    .find(({ textContent }) => textContent!.startsWith(label))!
    .querySelector('input, select, textarea') as E;
const saveForm = () => form.dispatchEvent(new Event('submit', { cancelable: true }));

test('an agent keeps their name if the field is empty, and Live Research is saved only if it was changed', () => {
  neighbours.research = { isOn: () => true, available: () => true } as never;
  office.openAgent('01');
  const { name } = S.team['01']!;
  box('Name').value = '  ';
  box('Job title').value = 'Quotes';
  box('Monthly budget').value = '';
  saveForm();
  expect(S.team['01']).toMatchObject({ name, role: 'Quotes', budget: 0 });
  expect(S.team['01']).not.toHaveProperty('research');

  office.openAgent('01');
  box('Can look things up').checked = false;
  saveForm();
  expect(S.team['01']!.research).toBe(false);
});

test('Escape closes the form, unless instructions were typed', () => {
  watchEscape();
  const layer = form.parentElement!;
  const escape = () =>
    document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', cancelable: true }));
  office.openAgent('01');
  escape();
  expect(layer.hidden).toBe(true);

  office.openAgent('01');
  box('Instructions').value = 'Always mention our workshop hours.';
  box('Instructions').dispatchEvent(new Event('input'));
  escape();
  expect(layer.hidden).toBe(false);

  // The form is created again, as after a reload.
  office.openAgent('02');
  office.openAgent('01');
  expect(box('Instructions').value).toBe('Always mention our workshop hours.');
  [...form.querySelectorAll('button')].find(({ textContent }) => textContent === 'Cancel')!.click();
  office.openAgent('01');
  expect(box('Instructions').value).toBe(S.team['01']!.instr);
});

test("an agent's provider stays selected when its key is removed", () => {
  S.team['02']!.provider = 'gemini';
  office.openAgent('02');
  const runsOn = box<HTMLSelectElement>('Runs on');
  expect(runsOn.value).toBe('gemini');
  const open = [...runsOn.options].filter(({ disabled }) => !disabled).map(({ value }) => value);
  expect(open).toEqual(['', 'anthropic', 'gemini']);
  saveForm();
  expect(S.team['02']!.provider).toBe('gemini');
});

test('the provider picked for all agents stays selected when the list is redrawn', async () => {
  fakeBack({ 'keys.status': () => ({ anthropic: true, gemini: true }) });
  await refreshKeys();
  changed('keys');
  const all = document.querySelector<HTMLSelectElement>('#allOn')!;
  all.value = 'gemini';
  all.dispatchEvent(new Event('change', { bubbles: true }));
  changed('agents', 'meter');
  document.querySelector<HTMLElement>('.team-all button')!.click();
  expect(S.team['01']!.provider).toBe('gemini');
  expect(all.value).toBe('gemini');
});
