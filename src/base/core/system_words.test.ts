import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { globSync } from '../../../build/files.js';
import { linuxText, macText } from './system_words.js';

test.each([
  ['Press Ctrl+Z to undo', 'Press ⌘+Z to undo'],
  ['Alt-click a part. Alt+drag. Alt and arrows', 'Option-click a part. Option+drag. Option and arrows'],
  ['Alternative', 'Alternative'],
  ['Made on this PC by the built-in 3D engine', 'Made on this Mac by the built-in 3D engine'],
  ['any PC, PCB, a PC, two PCs', 'any PC, PCB, a Mac, two Macs'],
  ['the free on-PC check, the best for my PC', 'the free on-Mac check, the best for my Mac'],
  [
    "Windows didn't let Pelmora save in Documents\\Pelmora\\Models.",
    "macOS didn't let Pelmora save in Documents › Pelmora › Models.",
  ],
  ['Documents\\Pelmora\\Models\\2026-12-21\\cup', 'Documents › Pelmora › Models\\2026-12-21\\cup'],
  ['(Windows may be blocking that folder)', '(macOS may be blocking that folder)'],
  ['It keeps running in the system tray', 'It keeps running in the menu bar'],
  ['Open it from the system tray', 'Open it from the menu bar'],
  [
    'Start Pelmora in the tray when Windows starts',
    'Start Pelmora in the menu bar when you log in to your Mac',
  ],
  ['', ''],
  [7, 7],
])('%j on a Mac', (words, expected) => {
  expect(macText(words)).toBe(expected);
});

test.each([
  [
    "Windows didn't let Pelmora save in Documents\\Pelmora\\Models. Check your antivirus, then try again.",
    "The system didn't let Pelmora save in Documents/Pelmora/Models. Check the folder's permissions, then try again.",
  ],
  ['(Windows may be blocking that folder)', '(the system may be blocking that folder)'],
  ['Start Pelmora in the tray when Windows starts', 'Start Pelmora in the tray when this PC starts'],
])('%j on Linux', (words, expected) => {
  expect(linuxText(words)).toBe(expected);
});

test("every sentence of Pelmora's own is written for the owner's system", () => {
  // Matches comments as well as strings, so that an apostrophe in a comment isn't taken for the start of a string.
  const PIECES =
    /\/\/.*|\/\*[^]*?\*\/|(sysText)?(?:'(?:[^'\\\n]|\\.)*'|"(?:[^"\\\n]|\\.)*"|`(?:[^`\\]|\\.)*`)/g;
  const isOwn = (file: string) =>
    !/\.test\.ts$|fixtures|\/testing\/|templates|system_words|platform\.ts/.test(file);
  const isRewritten = (text: string) => macText(text) !== text || linuxText(text) !== text;
  const missed = globSync('src', (name) => name.endsWith('.ts') && isOwn(name)).flatMap((file) =>
    [...readFileSync(file, 'utf8').matchAll(PIECES)]
      .filter(([piece]) => !piece.startsWith('/'))
      // A `sysText` string that no rule changes would say "PC" on a Mac, too.
      .filter(([piece, marked]) => Boolean(marked) !== isRewritten(piece.replaceAll('\\\\', '\\')))
      .map(([piece]) => `${file}: ${piece.slice(0, 100)}`),
  );
  expect(missed).toEqual([]);

  // No rule is applied to the texts of the 3D engine and its Library, so they must not name a PC.
  const engines = globSync('src', (name) => /\.(?:py|cjs)$/.test(name));
  const names = engines.filter((file) =>
    /\b(?:this|your) PC\b|File Explorer/i.test(readFileSync(file, 'utf8')),
  );
  expect(names).toEqual([]);
});
