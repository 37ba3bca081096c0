import { expect, test } from 'vitest';
import { saidIn } from './said.js';

const CODE = 'QX1-TYE5-0-Leo-CE';

test.each([
  'Thank you so much, love your shop! ❤️',
  "It's a gift for my sister. Please no receipt",
  'Please leave it at the back door',
  'I need it by December 20th if possible',
  `Leo: ${CODE} and 2x ${CODE.replaceAll('-', ' - ')}, thx`,
])('%j is small talk', (text) => {
  expect(saidIn(text, [CODE])).toBe('');
});

test.each([
  'not Leo please no rush',
  'put Theo on the door',
  'for the front door please',
  'I need a dog',
  'I need a lot of these',
  'A please',
  'Can I have an A',
  'as on the picture',
  'no heart',
  'two please',
  'please do not ship this yet',
  `${CODE} oops its Theo`,
])('%j may mean another piece', (text) => {
  expect(saidIn(text, [CODE])).not.toBe('');
});
