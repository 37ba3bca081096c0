/*
 * Gives textOfFile() bytes without naming their encoding and compares the text that it returns.
 * The samples are short names and notes, because the same byte stands for different letters in
 * different encodings, and only the letters around it show which one is meant.
 */
import { expect, test } from 'vitest';
import { textOfFile } from './text_of_file.js';

test.each(['name,note\nZoé\n', 'Zoé', 'Übergröße für Ava\r\n'])(
  '%j in Windows-1252 keeps its last letters',
  (text) => {
    // For these letters, latin1 writes the same bytes as Windows-1252. The é of 'Zoé' becomes
    // 0xE9, which in UTF-8 would begin a longer character, so the text resembles one that was cut
    // off.
    expect(textOfFile(Buffer.from(text, 'latin1'))).toBe(text);
  },
);

test('a UTF-8 text that was cut off within a character keeps everything before it', () => {
  // The cup takes three bytes in UTF-8, and two of them remain.
  expect(textOfFile(Buffer.from('Café ☕').subarray(0, -1))).toBe('Café ');
});

test.each([
  // Mac Roman has Ä Å Ç É Ñ Ö Ü á à â ä ã å ç é è ê ë í ì î ï ñ ó ò ô ö õ ú ù û ü from 0x80 on.
  ['Zo\x8e;5', 'Zoé;5'],
  ['Cr\x8fme br\x9el\x8ee', 'Crème brûlée'],
  ['M\x9fller\r\n', 'Müller\r\n'],
  ['Dad\xd5s sign', 'Dad’s sign'],
  ['\x83lodie, \x81sa', 'Élodie, Åsa'],
])('%j is recognized as Mac Roman', (bytes, text) => {
  expect(textOfFile(Buffer.from(bytes, 'latin1'))).toBe(text);
});

// Byte 0x8E is Ž here, but é in the Mac Roman samples above.
test.each([
  ['\x8eiga, Matja\x9e', 'Žiga, Matjaž'],
  ['KO\x8eA \x80 5', 'KOŽA € 5'],
  ['Dad\x92s \x93sign\x94 \x96 Stra\xdfe', 'Dad’s “sign” – Straße'],
  ['M\xfcller PLA\x95PETG c\x9cur', 'Müller PLA•PETG cœur'],
])('%j is recognized as Windows-1252', (bytes, text) => {
  expect(textOfFile(Buffer.from(bytes, 'latin1'))).toBe(text);
});

test.each([
  ['windows-1250', 'Ma\xb3gorzata, Ku\x9fnia', 'Małgorzata, Kuźnia'],
  ['windows-1250', 'Jm\xe9no;St\xf9l\r\n\x8eofie \xc8ern\xe1;3', 'Jméno;Stůl\r\nŽofie Černá;3'],
  ['windows-1250', 'Ji\xf8\xed Dvo\xf8\xe1k', 'Jiří Dvořák'],
  [
    'windows-1251',
    '3 \xea\xf0\xf3\xe6\xea\xe8 \xf1 \xe8\xec\xe5\xed\xe5\xec \xc0\xed\xed\xe0, \xe7\xe0\xf0\xff\xe4\xea\xe0 \xec\xc0\xf7',
    '3 кружки с именем Анна, зарядка мАч',
  ],
  ['shift_jis', '\x93\xfa\x96{,\x83}\x83O\x83J\x83b\x83v', '日本,マグカップ'],
  ['windows-1253', '\xc3\xe9\xdc\xed\xed\xe7\xf2', 'Γιάννης'],
  ['windows-1255', '12 \xeb\xe5\xf1\xe5\xfa, \xe3\xf0\xe4', '12 כוסות, דנה'],
  ['windows-1256', '\xe3\xd1\xcd\xc8\xc7 \xe1\xed\xe1\xec', 'مرحبا ليلى'],
  ['windows-1252', 'f\xfcr: \xe4\xf6\xfc\xdf', 'für: äöüß'],
  ['windows-1252', 'Forl\xec, o\xf9, S\xf8ren, pi\xf9', 'Forlì, où, Søren, più'],
])('%s is recognized by its letters', (_name, bytes, text) => {
  // The encoding's name only labels the test. Byte 0xF8 has to become ř in 'Dvořák' but ø in
  // 'Søren'.
  expect(textOfFile(Buffer.from(bytes, 'latin1'))).toBe(text);
});
