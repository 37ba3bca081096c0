import { expect, test } from 'vitest';
import { h } from '../dom.js';
import { draw } from '../draw.js';
import { moneyOf } from './form.js';

test('a price is typed in peace while the form is drawn again, and set right when its field is left', () => {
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
