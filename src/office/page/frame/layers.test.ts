import { beforeEach, expect, test, vi } from 'vitest';
import { h } from '../../../base/page/dom.js';
import { dialog } from '../../../base/page/kit/dialog.js';
import { onEscape } from '../../../base/page/kit/escape.js';
import { fakeBack } from '../testing/fake_back.js';

vi.useFakeTimers();
fakeBack();
document.body.innerHTML =
  '<div id="app"><button id="office">Office</button><div id="tabs"><button aria-selected="true">Inbox</button></div></div>';
document.head.innerHTML =
  '<style>[hidden] { display: none } .modal { z-index: 10 } #askBox { z-index: 13 } .ws { z-index: 9 }</style>';

const { askConfirm } = await import('./confirm.js');
const { syncInert, topLayer, watchLayers } = await import('../../../base/page/kit/layers.js');
const { watchEscape } = await import('../../../base/page/kit/escape.js');

const close = onEscape(document.createElement('button'));
const settings = dialog({ id: 'settings', title: 'Settings', body: close });
const about = dialog({ id: 'aboutBox', title: 'About your business', body: document.createElement('input') });
close.onclick = () => (settings.hidden = true);
watchLayers();
watchEscape();

const app = document.querySelector<HTMLElement>('#app')!;
const ask = () => document.querySelector<HTMLElement>('#askBox')!;
const press = (key: string, at: Element = document.body) =>
  at.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
const question = { title: 'Delete?', text: 'It is gone then.', yes: 'Delete' };

beforeEach(() => {
  for (const layer of document.querySelectorAll<HTMLElement>('.modal')) layer.hidden = true;
});

test('only the top dialog can be used, and the office only when all dialogs are closed', () => {
  settings.hidden = false;
  about.hidden = false;
  expect([app.inert, settings.inert, about.inert]).toEqual([true, true, false]);
  about.hidden = true;
  expect([app.inert, settings.inert]).toEqual([true, false]);
  settings.hidden = true;
  expect(app.inert).toBe(false);
});

test('a question stays above dialogs that are opened after it', async () => {
  const answer = askConfirm(question);
  about.hidden = false;
  expect(topLayer()).toBe(ask());
  press('Escape', ask());
  expect(await answer).toBe(false);
  expect(about.hidden).toBe(false);
});

test('Escape closes the top dialog through its close button, and does nothing in a form without one', () => {
  settings.hidden = false;
  about.hidden = false;
  press('Escape');
  expect([settings.hidden, about.hidden]).toEqual([false, false]);
  about.hidden = true;
  press('Escape');
  expect(settings.hidden).toBe(true);
});

test('Enter and Escape are ignored while a Japanese word is being composed', () => {
  const heard = vi.fn();
  const field = h('input', { onkeydown: heard });
  settings.append(field);
  settings.hidden = false;
  const type = (key: string, isComposing: boolean) =>
    field.dispatchEvent(new KeyboardEvent('keydown', { key, isComposing, bubbles: true }));
  type('Enter', true);
  type('Escape', true);
  expect([heard.mock.calls.length, settings.hidden]).toEqual([0, false]);
  type('Enter', false);
  expect(heard).toHaveBeenCalledOnce();
  field.remove();
});

test('a dialog gets the focus when it opens, and returns it when it closes', async () => {
  document.querySelector<HTMLElement>('#office')!.focus();
  about.hidden = false;
  await vi.advanceTimersByTimeAsync(50);
  expect(about.contains(document.activeElement)).toBe(true);
  about.hidden = true;
  expect(document.activeElement?.id).toBe('office');
});

test('a dialog focuses the button with autofocus, not the first one', async () => {
  const yes = h('button', { autofocus: true });
  const photo = dialog({ id: 'photoAsk', title: 'Download?', body: [h('button'), yes] });
  photo.hidden = false;
  syncInert();
  await vi.advanceTimersByTimeAsync(50);
  expect(document.activeElement).toBe(yes);
  photo.remove();
});

test('the Workshop gets the focus only if it was opened by keyboard', async () => {
  const workshop = document.createElement('section');
  workshop.className = 'ws';
  workshop.hidden = true;
  workshop.innerHTML = '<button>My models</button>';
  document.body.append(workshop);
  const office = document.querySelector<HTMLElement>('#office')!;
  office.focus();
  for (const keyboard of [false, true]) {
    vi.spyOn(office, 'matches').mockReturnValue(keyboard);
    workshop.hidden = false;
    syncInert();
    await vi.advanceTimersByTimeAsync(50);
    expect(workshop.contains(document.activeElement)).toBe(keyboard);
    workshop.hidden = true;
    syncInert();
    expect(document.activeElement).toBe(office);
  }
  workshop.remove();
});

test('the focus returns to the current tab if the button that opened a dialog is gone', async () => {
  const opener = document.createElement('button');
  app.append(opener);
  opener.focus();
  about.hidden = false;
  await vi.advanceTimersByTimeAsync(50);
  opener.remove();
  about.hidden = true;
  expect(document.activeElement?.textContent).toBe('Inbox');
});

test("a dialog opened from a menu returns the focus to the menu's button", async () => {
  const opener = document.createElement('button');
  opener.setAttribute('aria-controls', 'menu');
  const menu = document.createElement('div');
  menu.id = 'menu';
  const item = document.createElement('button');
  menu.append(item);
  app.append(opener, menu);
  item.focus();
  about.hidden = false;
  menu.hidden = true;
  await vi.advanceTimersByTimeAsync(50);
  about.hidden = true;
  expect(document.activeElement).toBe(opener);
});

test('Enter right after a question appears answers no', async () => {
  const office = document.querySelector<HTMLElement>('#office')!;
  office.focus();
  const answer = askConfirm(question);
  await vi.advanceTimersByTimeAsync(50);
  (document.activeElement as HTMLElement).click();
  expect(await answer).toBe(false);
  expect(document.activeElement).toBe(office);
});

test('a second question answers the first with no', async () => {
  const first = askConfirm(question);
  const second = askConfirm({ ...question, yes: 'Replace' });
  expect(await first).toBe(false);
  document.querySelector<HTMLElement>('#confirmYes')!.click();
  expect(await second).toBe(true);
});
