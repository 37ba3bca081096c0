import { expect, test } from 'vitest';
import { plainLetters } from './plain_letters.js';
import { taskName } from './task_name.js';

test.each([
  ['Überraschung größe', 'uberraschung-grosse'],
  ['Zoe\u0308', 'zoe'],
  ['Søren & Łukasz, Æthelþryth', 'soren-lukasz-aethelthryth'],
])('%s keeps all its letters in a name', (words, name) => {
  expect(plainLetters(words)).toMatch(/^[\x20-\x7e]+$/);
  expect(taskName(words, new Date(2026, 4, 1, 9, 30), 'model')).toBe(`2026-05-01 0930 ${name}`);
});
