import { beforeEach, describe, expect, test } from 'vitest';
import { draw, el } from './draw.js';
import { h } from './dom.js';

const place = h('div');
document.body.append(place);
document.head.append(h('style', '[hidden] { display: none }'));
beforeEach(() => draw(place));

const list = (...names: string[]) =>
  draw(
    place,
    names.map((name) => el('p', { key: name }, el('input', { name }), el('button', { name }, 'Remove'))),
  );
const at = (name: string) => place.querySelector<HTMLInputElement>(`input[name=${name}]`)!;

test('typed text and the focus stay while other elements are added, removed and moved', () => {
  list('a', 'b');
  const typed = at('b');
  typed.value = 'half a sentence';
  typed.focus();
  list('new', 'b', 'a');
  expect(at('b')).toBe(typed);
  expect([typed.value, document.activeElement]).toEqual(['half a sentence', typed]);
});

test('after an entry was removed by keyboard, the next one has the focus, or the one before if it was the last', () => {
  const focusedName = () => (document.activeElement as HTMLButtonElement).name;
  list('a', 'b', 'c');
  place.querySelector<HTMLElement>('button[name=b]')!.focus();
  list('a', 'c');
  expect(focusedName()).toBe('c');
  place.querySelector<HTMLElement>('button[name=c]')!.focus();
  list('a');
  expect(focusedName()).toBe('a');
});

test('going back gives the focus to the card that was opened', () => {
  const show = (open: boolean) =>
    draw(
      place,
      el('div', { hidden: open }, el('button', 'One'), el('button', 'Two')),
      open && el('button', 'Back'),
    );
  show(false);
  const card = place.querySelectorAll('button')[1]!;
  card.focus();
  show(true);
  expect(document.activeElement?.textContent).toBe('Back');
  show(false);
  expect(document.activeElement).toBe(card);
});

test('an element that was built once is reused', () => {
  const canvas = h('canvas');
  draw(place, el('p', 'One'), canvas);
  draw(place, false, el('section', canvas));
  expect(place.querySelector('section canvas')).toBe(canvas);
  expect(place.querySelectorAll('canvas')).toHaveLength(1);
});

test('an element that takes the focus while it is drawn keeps it', () => {
  const close = el('button', { key: 'close' }, 'Close');
  draw(place, close);
  place.querySelector('button')!.focus();
  draw(
    place,
    close,
    el('button', { key: 'keep', ref: (button: HTMLElement | null) => button?.focus() }, 'Keep'),
  );
  expect(document.activeElement?.textContent).toBe('Keep');
});

describe('a form that is drawn again after each event', () => {
  const form = (key: string, name: string) =>
    draw(
      place,
      el('form', { key }, el('input', { value: name }), el('select', { value: 'b' }, OPTIONS.map(option))),
    );
  const OPTIONS = ['a', 'b', 'c'];
  const option = (value: string) => el('option', { key: value, value }, value);
  const type = (field: HTMLInputElement | HTMLSelectElement, text: string, event = 'input') => {
    field.focus();
    field.value = text;
    field.dispatchEvent(new Event(event, { bubbles: true }));
  };
  const input = () => place.querySelector('input')!;
  const select = () => place.querySelector('select')!;

  test('keeps what was typed and chosen, even after the field was left', () => {
    form('1', 'Lamp');
    type(input(), 'Moon la');
    form('1', 'Lamp');
    type(input(), 'Moon lamp', 'change');
    type(select(), 'c', 'change');
    form('1', 'Lamp');
    expect([input().value, select().value]).toEqual(['Moon lamp', 'c']);
  });

  test('gives the focus to its first field only once', () => {
    const again = () =>
      draw(
        place,
        el('select', { value: 'b', ref: (field) => field?.focus() }, OPTIONS.map(option)),
        el('textarea'),
      );
    again();
    expect(document.activeElement?.tagName).toBe('SELECT');
    place.querySelector('textarea')!.focus();
    again();
    expect(document.activeElement?.tagName).toBe('TEXTAREA');
  });

  test('shows a new value, but not while somebody is typing', () => {
    form('1', 'Lamp');
    type(input(), 'Moon la');
    form('1', 'Renamed elsewhere');
    expect(input().value).toBe('Moon la');
    input().dispatchEvent(new Event('change', { bubbles: true }));
    form('1', 'Dragon');
    expect(input().value).toBe('Dragon');
  });

  test('corrects a field right after its change, and empties one whose oninput draws an empty value', () => {
    const limited = () => draw(place, el('input', { value: '100', onchange: limited }));
    limited();
    type(input(), '999');
    type(input(), '999', 'change');
    expect(input().value).toBe('100');
    const tag = () => draw(place, el('input', { key: 'tag', value: '', oninput: tag }));
    tag();
    type(input(), 'red panda');
    expect(input().value).toBe('');
  });
});

test('a row whose button disappears gets the focus, so that a second Enter does nothing', () => {
  const row = (approved: boolean) =>
    draw(
      place,
      el('ul', el('li', !approved && el('button', { key: 'ok' }, 'Approve'), el('button', 'Remove'))),
    );
  row(false);
  place.querySelector('button')!.focus();
  row(true);
  expect(document.activeElement?.localName).toBe('li');
});

test('an object that a damaged file has in place of a text can still be saved after it was drawn', () => {
  const saved = JSON.parse('{"name":{}}') as { name: string };
  draw(place, el('p', 'From ', saved.name));
  expect([place.textContent, JSON.stringify(saved)]).toEqual(['From ', '{"name":{}}']);
});
