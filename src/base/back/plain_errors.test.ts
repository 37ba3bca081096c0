/*
 * Checks how errors become sentences for the owner. Made-up errors that carry a code, and
 * sometimes a syscall, go through fsPlain() or plain(). Most calls name the platform, so the
 * wording for Windows, macOS and Linux can be checked on one machine.
 */
import { expect, test } from 'vitest';
import { PlainError } from '../core/plain_error.js';
import { fsPlain, plain } from './plain_errors.js';
import { userPath } from './platform.js';
import { stopError } from './stopped.js';

const failure = (code: string) => Object.assign(new Error(`${code}: /home/ann/x`), { code });

test('a file error becomes advice that fits the operating system', () => {
  expect(plain(failure('ENOSPC'))).toBe('Your disk is full. Free up some space, then try again.');
  expect(fsPlain(failure('EPERM'), 'that folder', 'darwin')).toMatch(
    /^macOS didn't let Pelmora save in that folder/,
  );
  expect(fsPlain(failure('EACCES'), undefined, 'win32')).toMatch(/^Windows didn't let .*antivirus/);
  // On Windows, EPERM from a rename counts as EBUSY, so the advice is to close the other program.
  // On macOS, the same error stays a refused permission.
  const held = Object.assign(failure('EPERM'), { syscall: 'rename' });
  expect(fsPlain(held, undefined, 'win32')).toMatch(/^Another program is using that file/);
  expect(fsPlain(held, undefined, 'darwin')).toMatch(/^macOS didn't let/);
  expect(fsPlain(failure('EACCES'), userPath('Pelmora', 'linux'), 'linux')).toMatch(
    /^The system didn't let .*Documents\/Pelmora\. .*permissions/,
  );
  expect(fsPlain(failure('UNKNOWN'), undefined, 'win32')).toMatch(/OneDrive is running/);
  expect(fsPlain(failure('Unknown system error -11'), undefined, 'darwin')).toMatch(/If iCloud keeps it/);
  expect(fsPlain(failure('ENOENT'), 'X', 'darwin')).toMatch(/Check it in Finder/);
  expect(fsPlain(failure('ENOENT'), 'X', 'linux')).toMatch(/Check it in your file manager/);
  // A folder that starts with "the " opens the sentence itself, with a capital letter, instead of
  // following "The folder".
  expect(fsPlain(failure('ENOENT'), "the model's folder")).toMatch(/^The model's folder is missing/);
  expect(fsPlain('ENOSPC')).toBe(null);
  expect(fsPlain(failure('EWEIRD'))).toBe(null);
});

test('only a message that was written for the owner is shown, however readable others are', () => {
  expect(plain(new PlainError('Pick another folder.'))).toBe('Pick another folder.');
  expect(plain(stopError())).toBe('Stopped.');
  // The PlainError without a message falls through to the fallback, or the owner would see an
  // empty text.
  const otherErrors = [
    new Error('The index is gone.'),
    new PlainError(''),
    'A text.',
    null,
    undefined,
    Object.create(null),
  ];
  for (const error of otherErrors) expect(plain(error, 'Sorry.')).toBe('Sorry.');
});

test('folders are written as the file manager shows them', () => {
  // The empty part is dropped, or the path would have two separators in a row.
  expect(userPath(['Pelmora', '', 'Models'], 'win32')).toBe('Documents\\Pelmora\\Models');
  expect(userPath(['Pelmora', 'Models'], 'darwin')).toBe('Documents › Pelmora › Models');
});
