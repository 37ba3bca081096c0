import { expect, test } from 'vitest';
import { keyOf } from './key_of.js';

test.each([
  ['A', 'KeyA', {}, 'a'],
  ['ArrowLeft', 'ArrowLeft', { altKey: true }, 'arrowleft'],
  ['å', 'KeyA', { altKey: true }, 'a'],
  ['Dead', 'KeyN', { altKey: true }, 'n'],
  ['–', 'Minus', { altKey: true }, '-'],
  ['я', 'KeyZ', { ctrlKey: true }, 'z'],
  ['z', 'KeyY', { ctrlKey: true }, 'z'],
  // AltGr on a Polish keyboard in Windows types a letter.
  ['ś', 'KeyS', { ctrlKey: true, altKey: true }, 'ś'],
])('%s of %s is the key %s', (key, code, held, meant) => {
  expect(keyOf({ key, code, ctrlKey: false, altKey: false, ...held } as KeyboardEvent)).toBe(meant);
});
