import { expect, test } from 'vitest';
import { parseVariations, chosenColorsIn, designFor } from './variations.js';

const CODE = 'QX1-TYE5-0-Leo-CE';
const ZOE = 'QX1-TYE5-0-Zo.C3.AB_O.27Neill-CE';

test.each([
  ['Happy Birthday', 'Happy Birthday'],
  ['Will', 'Will'],
  ['❤️', '❤️'],
  ['None', ''],
  ['Leo', ''],
  ["Zoë O'Neill", ''],
  [`${CODE} Thank you!`, ''],
])('a text without a code in the field is for the piece: %j', (field, typed) => {
  expect(parseVariations(`Style:Personalized,Personalization:${field}`, [CODE, ZOE])).toEqual({
    chosen: 'Personalized',
    typed,
  });
});

test.each([
  ['Primary color:Sky', ''],
  ['Farbe:Weiß', ''],
  ['Forest green, Small', 'Small'],
  ['Forest', 'Forest'],
  ['Lavender', 'Lavender'],
  ['Fruit:Orange', 'Fruit:Orange'],
  ['Größe:7,5 cm,Primary color:Teal', '7,5 cm'],
  ['Letters:4,1st color:Teal', '4'],
])('choosing a color doesn’t change the piece: %j chooses %j', (variations, chosen) => {
  expect(parseVariations(variations, []).chosen).toBe(chosen);
});

test.each([
  ['Size:Small,Primary color:Cosmic swirl,Personalization:in blue', 'Cosmic swirl'],
  ['Größe:Groß,Hauptfarbe:Schwarz', 'Schwarz'],
  ['Teal, Small', 'Teal'],
  ['Lavender, Small', 'Lavender'],
  ['Fruit:Orange', ''],
  ['Hardware color:Gold', ''],
  ['Hardware color:Gold,Keychain color:Teal', 'Teal,Gold'],
  ['Letter color:Gold,Sign color:Teal', 'Teal,Gold'],
])('the color chosen in %j is %j', (variations, color) => {
  expect(chosenColorsIn(variations).join()).toBe(color);
});

test('a dark blue piece is what a buyer means who chose "Blau" in the listing', () => {
  const code = { code: CODE, times: 1, asks: null, design: 'Tag', instead: false };
  const designs = ['Dunkelblau', 'Rot'].map((color) => designFor('Farbe:Blau', { ...code, colors: [color] }));
  expect(designs).toEqual(['Tag', 'Tag, Rot instead of Blau']);
});
