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

test('the second click of a double click presses nothing that the first one has brought up', () => {
  const show = (step: number) =>
    draw(
      place,
      // Drawn again, it is the same element.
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

test('the second click opens nothing that has moved to where the button was', () => {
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

test('what the first click has opened stays open, and the next one closes it', () => {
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

test('the second click begins no field that stands where the button was, unless a field was meant', () => {
  const field = h('input');
  const isHeld = (detail: number) =>
    !field.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true, detail }));
  draw(
    place,
    press('Add a product', () => place.append(field)),
  );
  click(place.querySelector('button')!, 1);
  expect([isHeld(2), isHeld(1), isHeld(2)]).toEqual([true, false, false]);
});
