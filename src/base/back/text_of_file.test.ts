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

test.each([
  // Ä Å Ç É Ñ Ö Ü á à â ä ã å ç é è ê ë í ì î ï ñ ó ò ô ö õ ú ù û ü stand from 0x80 on.
  ['Zo\x8e;5', 'Zoé;5'],
  ['Cr\x8fme br\x9el\x8ee', 'Crème brûlée'],
  ['M\x9fller\r\n', 'Müller\r\n'],
  ['Dad\xd5s sign', 'Dad’s sign'],
  ['\x83lodie, \x81sa', 'Élodie, Åsa'],
])("%j is read in the Mac's own letters", (bytes, text) => {
  expect(textOfFile(Buffer.from(bytes, 'latin1'))).toBe(text);
});

test.each([
  ['\x8eiga, Matja\x9e', 'Žiga, Matjaž'],
  ['KO\x8eA \x80 5', 'KOŽA € 5'],
  ['Dad\x92s \x93sign\x94 \x96 Stra\xdfe', 'Dad’s “sign” – Straße'],
  ['M\xfcller PLA\x95PETG c\x9cur', 'Müller PLA•PETG cœur'],
])("%j is read in Windows' own", (bytes, text) => {
  expect(textOfFile(Buffer.from(bytes, 'latin1'))).toBe(text);
});
