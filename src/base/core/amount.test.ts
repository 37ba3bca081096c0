import { expect, test } from 'vitest';
import { readAmount, readPieces } from './amount.js';

test.each([
  ['9.5', 9.5],
  ['4,50', 4.5],
  ['$1,250.40', 1250.4],
  ['1.250,40 €', 1250.4],
  ['1,250', 1250],
  ['1.250', 1.25],
  ['0,125', 0.125],
  ['4,310,000', 4310000],
  ['1 250', 1250],
  ['1 234 567,5 €', 1234567.5],
  ['4, 50', 4.5],
  ['12.50\t3', null],
  ['12 15', null],
  ['12.50 300', null],
  ['-3', -3],
  ['１，２５０．５', 1250.5],
  ['12.', 12],
  ['12..50', 12.5],
  ['$12.50.', 12.5],
  ['kr. 150', 150],
  ['Fr.12.50', 12.5],
  ['лв. 12.50', 12.5],
  ['руб. 150', 150],
  ['.5', 0.5],
  ['22 1/2', 22.5],
  ['1/2/26', null],
  ['', null],
  ['abc', null],
  ['1-2', null],
  ['.', null],
])('%s is read as %s', (typed, amount) => {
  expect(readAmount(typed)).toBe(amount);
});

test.each([
  ['1,000', 1000],
  ['+1.000', 1000],
  ['-2', -2],
])('%s pieces are %i', (typed, pieces) => {
  expect(readAmount(typed, 'pcs')).toBe(pieces);
});

test.each([
  ['1.000', 1000],
  ['1.125', 1.125],
  ['0,18', 0.18],
  ['1,250', 1250],
  ['3,482', 3.482, 'de-DE'],
  ['1,000', 1, 'de-DE'],
  ['1.000', 1000, 'de-DE'],
  ['1.500', 1500, 'de-DE'],
  ['1.500', 1.5, 'fr-FR'],
  ['1.125', 1.125, 'de-DE'],
  ['1.250,5', 1250.5, 'de-DE'],
])('%s of a part is %f', (typed, pieces, locale = 'en-US') => {
  expect(readPieces(typed, locale)).toBe(pieces);
});

test.each([
  ['1.250', 1250],
  ['1.250,40 €', 1250.4],
  ['0.125', 0.125],
])('%s as a price is %f', (typed, price) => {
  expect(readAmount(typed, '', true)).toBe(price);
});

test.each([
  ['1,5', 1.5],
  ['2.5.', 2.5],
  ['1:30', 1.5],
  ['01:30:36 h', 1.51],
  ['1h 30m', 1.5],
  ['1 h 15', 1.25],
  ['90 min', 1.5],
  ['1 day 2 hours 30 minutes', 26.5],
  ['2 1/2', 2.5],
  ['two', null],
  ['2 weeks', null],
])('%s in a field for hours is %s', (typed, hours) => {
  expect(readAmount(typed, 'h')).toBe(hours);
});

test.each([
  ['90', 90],
  ['7,5 min', 7.5],
  ['1h30', 90],
  ['1:30', 90],
  ['1 h 30 min', 90],
  ['1,5 h', 90],
  ['1 min 30', 1.5],
  ['1/2 h', 30],
  ['two', null],
])('%s in a field for minutes is %s', (typed, minutes) => {
  expect(readAmount(typed, 'min')).toBe(minutes);
});

test.each([
  ['1,000', 1000],
  ['12,5', 12.5],
  ['2 in', 50.8],
  ['1/2 inch', 12.7],
  ['10"', 254],
  ['1.5cm', 15],
  ['2 feet', null],
  ['16 1/4"', 412.75],
  ['1-1/4 in', 31.75],
  ['-1/2 in', -12.7],
  ['16¼″', 412.75],
  ['2½ cm', 25],
  ['10”', 254],
  ["23 1/2''", 596.9],
  ["2'", null],
  ['5\'4"', null],
  ['1/0 in', null],
  ['100/150', null],
  ["1'250", 1250],
])('%s in a field for millimeters is %s', (typed, mm) => {
  expect(readAmount(typed, 'mm')).toBe(mm);
});

test.each([
  ['1 kg', 1000],
  ['0,75kg', 750],
  ['2 lbs', 907.2],
  ['250 g', 250],
  ['1,250 kg', 1250],
  ['1/4 kg', 250],
  ['1,250', 1250],
])('%s in a field for grams is %s', (typed, grams) => {
  expect(readAmount(typed, 'g')).toBeCloseTo(grams);
});

test.each([
  ['12,5', 12.5],
  ['2 in', 5.08],
  ['150 mm', 15],
])('%s in a field for centimeters is %s', (typed, cm) => {
  expect(readAmount(typed, 'cm')).toBeCloseTo(cm);
});
