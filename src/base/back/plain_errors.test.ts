import { expect, test } from 'vitest';
import { fsPlain, isPlain, plain } from './plain_errors.js';
import { userPath } from './platform.js';

const failure = (code: string) => Object.assign(new Error(`${code}: /home/ann/x`), { code });

test('file failures become advice in the words of the system', () => {
  expect(plain(failure('ENOSPC'))).toBe('Your disk is full. Free up some space, then try again.');
  expect(fsPlain(failure('EPERM'), 'that folder', 'darwin')).toMatch(
    /^macOS didn't let Pelmora save in that folder/,
  );
  expect(fsPlain(failure('EACCES'), undefined, 'linux')).toMatch(
    /^Windows didn't let .*Documents\\Pelmora\. /,
  );
  expect(fsPlain(failure('ENOENT'), 'X', 'darwin')).toMatch(/Check it in Finder/);
  expect(fsPlain(failure('ENOENT'), "the model's folder")).toMatch(/^The model's folder is missing/);
  expect(fsPlain('ENOSPC')).toBe(null);
  expect(fsPlain(failure('EWEIRD'))).toBe(null);
});

test.each([
  ['Export failed. Pick another folder.', true],
  ['x'.repeat(399), true],
  ['Use either/or and 1/2/3', true],
  ['', false],
  [undefined, false],
  ['x'.repeat(400), false],
  ['c:\\Users\\ann', false],
  ['cannot open "/usr/lib', false],
  ['TRACEBACK (most recent', false],
  ['File "x"', false],
  ['TypeError: x', false],
  ['at foo.bar (x', false],
  ['see render.py now', false],
  ['EPERM happened', false],
])('%j may be shown: %s', (message, shown) => {
  expect(isPlain(message)).toBe(shown);
});

test('what is not plain gives the fallback, whatever is thrown', () => {
  expect(plain(new Error(''), 'Sorry.')).toBe('Sorry.');
  expect(plain('The owner can read this.')).toBe('The owner can read this.');
  for (const odd of [null, undefined, Object.create(null)]) expect(plain(odd, 'Sorry.')).toBe('Sorry.');
});

test('folders read as in the file manager', () => {
  expect(userPath(['Pelmora', '', 'Models'], 'win32')).toBe('Documents\\Pelmora\\Models');
  expect(userPath(['Pelmora', 'Models'], 'darwin')).toBe('Documents › Pelmora › Models');
});
