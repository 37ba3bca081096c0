import { expect, test } from 'vitest';
import { objectIn } from './ai_json.js';

test.each<[string, object | null]>([
  ['Sure!\n```json\n{"a": [1, 2]}\n```\nAnything else?', { a: [1, 2] }],
  ['{"size": "14" wide, 9" high", "b": ["x", "y",],}', { size: '14" wide, 9" high', b: ['x', 'y'] }],
  ['{"text": "One,\n\ttwo", "b": "it\\\'s \\"new\\" \\u00e9"}', { text: 'One,\n\ttwo', b: 'it\'s "new" é' }],
  ['{"a": "a word, ]", "b": ""}', { a: 'a word, ]', b: '' }],
  ['{"a": {"b": "one, two"}}\n```\n```json\n{"a": {"b": "one, two"}}\n```', { a: { b: 'one, two' } }],
  ['{"a": "cut off', null],
  ['[1, 2]', null],
  ['No', null],
])('%j', (answer, object) => {
  expect(objectIn(answer)).toEqual(object);
});
