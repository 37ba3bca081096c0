import { expect, test, vi } from 'vitest';
import { h } from '../../../base/page/dom.js';

vi.useFakeTimers();
document.body.innerHTML = '<header><button id="studioBtn">3D Studio</button></header><p>Office</p>';
const studio = document.querySelector<HTMLElement>('#studioBtn')!;
await import('./tools_menu.js');

const button = document.querySelector<HTMLElement>('#toolsBtn')!;
const menu = document.querySelector<HTMLElement>('#toolsMenu')!;
const items = () => [...menu.querySelectorAll('.tools-item')].map(({ id }) => id);
const press = (key: string) =>
  document.activeElement!.dispatchEvent(
    new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }),
  );
const settled = () => vi.advanceTimersByTimeAsync(0);

test('tools have a fixed order in the menu, however late they load, and keep their clicks and dots', async () => {
  const opened = vi.fn();
  const low = h('span#shopDot', { title: '3 items are running low' }, 3);
  const watch = h('span#pwDot', { class: 'bad' });
  studio.after(h('button#watchBtn.icon', 'Print watch', watch));
  await settled();
  studio.after(h('button#shopBtn.icon', { onclick: opened }, 'My shop', low));
  await settled();
  studio.after(h('button#sellBtn.icon', 'Sell personalized'));
  await settled();
  expect(items()).toEqual(['sellBtn', 'photoToolBtn', 'shopBtn', 'watchBtn']);
  expect(button.getAttribute('aria-label')).toBe('Tools: 3 items are running low; Print watch has an alert');
  menu.querySelector<HTMLElement>('#shopBtn')!.click();
  expect(opened).toHaveBeenCalledOnce();

  low.hidden = true;
  watch.className = '';
  await settled();
  expect(button.title).toMatch(/ \(Print watch is on\)$/);
});

test('the arrow keys wrap around and skip hidden tools, and Escape returns to the button', () => {
  menu.querySelector<HTMLElement>('#shopBtn')!.hidden = true;
  button.focus();
  const seen = ['ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowUp', 'Home', 'End'].map((key) => {
    press(key);
    return document.activeElement!.id;
  });
  expect(seen).toEqual(['sellBtn', 'photoToolBtn', 'watchBtn', 'sellBtn', 'watchBtn', 'sellBtn', 'watchBtn']);
  press('Escape');
  expect([menu.hidden, document.activeElement]).toEqual([true, button]);
});

test('"Product photos" is hidden with the 3D Studio, and the menu with its last tool', async () => {
  button.click();
  studio.hidden = true;
  await settled();
  expect([menu.querySelector<HTMLElement>('#photoToolBtn')!.hidden, menu.hidden]).toEqual([true, false]);
  for (const id of ['sellBtn', 'watchBtn']) menu.querySelector<HTMLElement>(`#${id}`)!.hidden = true;
  await settled();
  expect([document.querySelector<HTMLElement>('#toolsWrap')!.hidden, menu.hidden]).toEqual([true, true]);
});
