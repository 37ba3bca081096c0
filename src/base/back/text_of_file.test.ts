import { expect, test } from 'vitest';
import { textOfFile } from './text_of_file.js';

test.each(['name,note\nZoé\n', 'Zoé', 'Übergröße für Ava\r\n'])(
  "%j keeps its last letters in Windows' own",
  (text) => {
    expect(textOfFile(Buffer.from(text, 'latin1'))).toBe(text);
  },
);

test('a text that broke off within a letter keeps the ones before', () => {
  expect(textOfFile(Buffer.from('Café ☕').subarray(0, -1))).toBe('Café ');
});
