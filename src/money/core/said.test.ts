import { expect, test } from 'vitest';
import { choiceIn, colorsIn } from './said.js';

const CODE = 'QX1-TYE5-0-Leo-CE';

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
  ['Größe:Groß,Hauptfarbe:Schwarz', 'Schwarz'],
  ['Teal, Small', 'Teal'],
  ['Lavender, Small', 'Lavender'],
  ['Fruit:Orange', ''],
])('%j is to be printed in %j', (variations, color) => {
  expect(colorsIn(variations).join()).toBe(color);
});
