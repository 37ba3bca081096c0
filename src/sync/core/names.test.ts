import { expect, test } from 'vitest';
import { readFileKey } from './file_keys.js';
import { fromPortable, toPortable, type Place } from './portable.js';
import { makeCode, readCode, showCode } from './sync_code.js';

test.each([
  ['docs/Models/2026-01-02 lamp/model.stl', 'win32', true],
  ['docs/../vault.json', 'linux', false],
  ['docs/a/../../vault.json', 'linux', false],
  ['docs/..\\..\\vault.json', 'linux', false],
  ['docs//etc/passwd', 'linux', false],
  ['docs/C:/Windows/x.dll', 'win32', false],
  ['docs/notes.txt:hidden', 'win32', false],
  ['docs/What now?.md', 'win32', false],
  ['docs/What now?.md', 'darwin', true],
  ['docs/nul.txt', 'win32', false],
  ['docs/x. ', 'win32', false],
  ['docs/.ssh/config', 'linux', false],
  ['docs/a\0b', 'linux', false],
  ['docs', 'linux', false],
  ['data/vault.json', 'linux', false],
  [`photos/${'a'.repeat(64)}.jpg`, 'linux', true],
  ['photos/vault.json', 'linux', false],
  [`photos/x/${'a'.repeat(64)}.jpg`, 'linux', false],
])('the file name %j on %s: accepted %s', (key, platform, accepted) => {
  expect(readFileKey(key, platform) !== null).toBe(accepted);
});

test('paths in the office hold on another computer, and none leads out of the folders', () => {
  const windows: Place[] = [{ name: 'docs', path: 'C:\\Users\\Ann\\Documents\\Pelmora' }];
  const mac: Place[] = [{ name: 'docs', path: '/Users/ann/Documents/Pelmora' }];
  const office = {
    model: { dir: 'C:\\Users\\Ann\\Documents\\Pelmora\\Models\\lamp', size: 3 },
    text: 'C:\\Users\\Ann\\Documents\\Pelmora2\\x',
    out: ['C:\\Users\\Ann\\Documents\\Pelmora\\~draft.tmp'],
  };
  const travelling = toPortable(office, windows, 'win32');
  expect(fromPortable(travelling, windows, 'win32')).toEqual(office);
  expect(fromPortable(travelling, mac, 'darwin')).toEqual({
    ...office,
    model: { dir: '/Users/ann/Documents/Pelmora/Models/lamp', size: 3 },
  });
  const outside = { dir: '\0docs/../../.ssh/config' };
  expect(fromPortable(outside, mac, 'darwin')).toEqual(outside);
});

test('a sync code survives being read aloud, and a typing mistake is noticed', () => {
  const code = makeCode(Uint8Array.from({ length: 24 }, (_, i) => i * 37));
  const shown = showCode(code);
  expect(shown).toMatch(/^(\w{5}-){4}\w{5}$/);
  expect(readCode(` ${shown.toLowerCase().replace(/0/g, 'o').replace(/1/g, 'l')} `)).toBe(code);
  for (let i = 0; i < code.length; i++)
    expect(readCode(code.slice(0, i) + (code[i] === 'Z' ? 'Y' : 'Z') + code.slice(i + 1))).toBe(null);
  expect(readCode('')).toBe(null);
});
