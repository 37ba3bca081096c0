import { expect, test } from 'vitest';
import { saidIn } from './small_talk.js';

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
  'leave the front',
  'I need a dog',
  'I need a lot of these',
  'A please',
  'Gift for Will',
  'Can I have an A',
  'Thank you ↵ A',
  'as on the picture',
  'no heart',
  'two please',
  'please do not ship this yet',
  `${CODE} oops its Theo`,
])('%j may be about the piece', (text) => {
  expect(saidIn(text, [CODE])).not.toBe('');
});

test.each([
  ['Hi! Please engrave 12.05.2024, thanks', 'Please engrave 12.05.2024'],
  ['Thank you! ↵ Name: The Millers ↵ Est. 2024', 'Name: The Millers ↵ Est. 2024'],
  ['Text: ↵ Happy Birthday ↵ Grandma', 'Text: ↵ Happy Birthday ↵ Grandma'],
  ['For J.R. Lee; thank you. A.M. on the back', 'For J.R. Lee, A.M. on the back'],
])('text for the piece is returned as the buyer wrote it: %j', (text, said) => {
  expect(saidIn(text, [CODE])).toBe(said);
});
