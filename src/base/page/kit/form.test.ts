import { expect, test, vi } from 'vitest';
import { h } from '../dom.js';
import { draw } from '../draw.js';
import { moneyOf, numberBox } from './form.js';

test('redrawing does not disturb the typing of a price, which is corrected when its field is left', () => {
  const place = h('div');
  document.body.append(place);
  let price: number | null = 39;
  const show = () =>
    draw(
      place,
      moneyOf({
        label: 'Price',
        value: price,
        max: 500,
        error: price === null ? 'Type a price.' : '',
        onvalue: (value) => {
          price = value;
          show();
        },
      }),
    );
  show();
  const field = place.querySelector('input')!;
  const type = (text: string, event: string) => {
    field.focus();
    field.value = text;
    field.dispatchEvent(new Event(event, { bubbles: true }));
    return [field.value, price, field.getAttribute('aria-invalid')];
  };
  expect(field.value).toBe('39.00');
  expect(type('12.', 'input')).toEqual(['12.', 12, null]);
  expect(type('', 'input')).toEqual(['', null, 'true']);
  expect(type('4,5', 'change')).toEqual(['4.50', 4.5, null]);
  expect(type('9000', 'change')).toEqual(['500.00', 500, null]);
  expect(document.getElementById(field.getAttribute('aria-labelledby')!)?.textContent).toBe('Price');
});

test.each([
  [3, '0,155', '0.155'],
  [3, '0,2', '0.20'],
  [4, '0,0148', '0.0148'],
  [4, '0,2', '0.20'],
  // With three decimals, the field would read the price as thousands when it is edited.
  [4, '1.1250', '1.1250'],
  [4, '1.250', '1250.00'],
])('a price field with %i decimals shows %s as %s', (decimals, typed, shown) => {
  const place = h('div');
  draw(place, moneyOf({ label: 'Price', decimals, value: 0, onvalue() {} }));
  const field = place.querySelector('input')!;
  field.value = typed;
  field.dispatchEvent(new Event('change', { bubbles: true }));
  expect(field.value).toBe(shown);
});

test('a number field that is built once takes fractions and arrow keys, and shows its usual value when left without a number', () => {
  const size = numberBox({ unit: 'mm', max: 500, usual: 100 });
  size.value = 20;
  document.body.append(size.field);
  const field = size.field.querySelector('input')!;
  const type = (text: string) => {
    field.focus();
    field.value = text;
    field.dispatchEvent(new Event('change', { bubbles: true }));
    return [field.value, size.value];
  };
  expect(type('16 1/4"')).toEqual(['412.75', 412.75]);
  expect(type('none')).toEqual(['100', 100]);
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowUp', shiftKey: true, bubbles: true }));
  expect(size.value).toBe(110);
  size.value = 7;
  expect(field.value).toBe('7');

  const time = numberBox({ unit: 'min' });
  time.value = 0;
  const down = new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true });
  time.field.querySelector('input')!.dispatchEvent(down);
  expect(time.value).toBe(0);

  vi.spyOn(navigator, 'language', 'get').mockReturnValue('de-DE');
  expect(type('132,625')).toEqual(['132.63', 132.63]);
});
