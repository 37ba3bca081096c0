import { expect, test } from 'vitest';
import { h } from '../dom.js';
import { draw } from '../draw.js';
import { watchDoubleClicks } from './double_click.js';
import { press } from './drawn.js';

watchDoubleClicks();

const place = h('div');
document.body.append(place);
const done: string[] = [];

function click(target: HTMLElement, detail: number): void {
  for (const type of ['mousedown', 'click'])
    target.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, detail }));
}

test('the second click of a double-click presses no button that the first one brought up', () => {
  const show = (step: number) =>
    draw(
      place,
      // Preact reuses the element for the next button.
      step
        ? press('Send and print', () => done.push('print'))
        : press('Next: send it', () => {
            done.push('next');
            show(1);
          }),
    );
  show(0);
  const button = place.querySelector('button')!;
  click(button, 1);
  click(button, 2);
  click(button, 3);
  expect([button.textContent, done]).toEqual(['Send and print', ['next']]);
  click(button, 1);
  expect(done).toEqual(['next', 'print']);
});

test('the second click of a double-click opens nothing that moved to where the button was', () => {
  const card = h('div', { onclick: () => done.push('opened') });
  done.length = 0;
  draw(
    place,
    press('Remove', () => place.append(card)),
  );
  click(place.querySelector('button')!, 1);
  click(card, 2);
  expect(done).toEqual([]);
  click(card, 1);
  click(card, 2);
  expect(done).toEqual(['opened', 'opened']);
});

test('a button that stays takes every click', () => {
  let many = 0;
  draw(
    place,
    press('+', () => many++),
  );
  for (const detail of [1, 2, 3]) click(place.querySelector('button')!, detail);
  expect(many).toBe(3);
});

test('a double-click opens something without closing it again, and the next click closes it', () => {
  let open = false;
  const show = () =>
    draw(
      place,
      press(
        'Tools',
        () => {
          open = !open;
          show();
        },
        '',
        { 'aria-expanded': String(open) },
      ),
    );
  show();
  const button = place.querySelector('button')!;
  click(button, 1);
  click(button, 2);
  expect(open).toBe(true);
  click(button, 1);
  expect(open).toBe(false);

  const fold = h('details', h('summary', 'More'));
  place.append(fold);
  const summary = fold.querySelector('summary')!;
  click(summary, 1);
  click(summary, 2);
  expect(fold.open).toBe(true);
});

test('the second click of a double-click focuses no field that appeared where the button was', () => {
  const field = h('input');
  const isPrevented = (detail: number) =>
    !field.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true, detail }));
  draw(
    place,
    press('Add a product', () => place.append(field)),
  );
  click(place.querySelector('button')!, 1);
  expect([isPrevented(2), isPrevented(1), isPrevented(2)]).toEqual([true, false, false]);
});
