import { expect, test } from 'vitest';
import { choiceIn, colorsIn, saidIn } from './said.js';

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
  'as on the picture',
  'no heart',
  'two please',
  'please do not ship this yet',
  `${CODE} oops its Theo`,
])('%j may mean another piece', (text) => {
  expect(saidIn(text, [CODE])).not.toBe('');
});

test.each([
  ['Hi! Please engrave 12.05.2024, thanks', 'Please engrave 12.05.2024'],
  ['For J.R. Lee; thank you. A.M. on the back', 'For J.R. Lee, A.M. on the back'],
])('what is to be on the piece is quoted as it was written: %j', (text, said) => {
  expect(saidIn(text, [CODE])).toBe(said);
});

test.each([
  ['Happy Birthday', 'Happy Birthday'],
  ['Will', 'Will'],
  ['❤️', '❤️'],
  ['None', ''],
  ['Leo', ''],
  [`${CODE} Thank you!`, ''],
])('what stands alone in the field is to be on the piece: %j', (field, typed) => {
  expect(choiceIn(`Style:Personalized,Personalization:${field}`, [CODE])).toEqual({
    chosen: 'Personalized',
    typed,
  });
});

test.each([
  ['Primary color:Sky', ''],
  ['Forest green, Small', 'Small'],
  ['Forest', 'Forest'],
  ['Lavender', 'Lavender'],
  ['Fruit:Orange', 'Fruit:Orange'],
])('a color is no other piece, but %j chooses %j', (variations, chosen) => {
  expect(choiceIn(variations, []).chosen).toBe(chosen);
});

test.each([
  ['Size:Small,Primary color:Cosmic swirl,Personalization:in blue', 'Cosmic swirl'],
  ['Teal, Small', 'Teal'],
  ['Lavender, Small', 'Lavender'],
  ['Fruit:Orange', ''],
])('%j is to be printed in %j', (variations, color) => {
  expect(colorsIn(variations).join()).toBe(color);
});
