import { expect, test } from 'vitest';
import { readFileKey } from './file_keys.js';
import { fromPortable, toPortable, type Here } from './portable.js';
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

const WINDOWS: Here = {
  places: [
    { name: 'docs', path: 'C:\\Users\\Zoë\\OneDrive\\Documents\\Pelmora' },
    { name: 'photos', path: 'C:\\Users\\Zoë\\AppData\\Roaming\\Pelmora\\Library photos' },
  ],
  platform: 'win32',
};
const MAC: Here = {
  places: [
    { name: 'docs', path: '/Users/ann/Documents/Pelmora' },
    { name: 'docs', path: '/Volumes/Data/Documents/Pelmora' },
  ],
  platform: 'darwin',
};
const PHOTO = `${'a'.repeat(64)}.jpg`;

test.each([
  ['of this computer', 'C:\\Users\\Zoë\\OneDrive\\Documents\\Pelmora\\Models\\lamp', 'Models/lamp'],
  [
    'with accents as characters of their own',
    'C:\\Users\\Zoe\u0308\\OneDrive\\Documents\\Pelmora\\Café',
    'Café',
  ],
  ['from before Documents was moved', 'C:\\Users\\Zoë\\Documents\\Pelmora\\Models\\lamp', 'Models/lamp'],
  ['of another user', '/home/ben/Dokumente/Pelmora/Pictures/cat.png', 'Pictures/cat.png'],
  ['through a link', '/Volumes/Data/Documents/Pelmora/Print files/a.3mf', 'Print files/a.3mf'],
])('an absolute path %s becomes one that works on any computer', (_which, path, key) => {
  const here = path.startsWith('/Volumes') ? MAC : WINDOWS;
  const portable = toPortable({ model: [path], size: 3 }, here);
  expect(portable).toEqual({ model: [`\0docs/${key}`], size: 3 });
  expect(fromPortable(portable, MAC)).toEqual({ model: [`${MAC.places[0]!.path}/${key}`], size: 3 });
  expect(fromPortable(portable, WINDOWS)).toEqual(fromPortable({ model: [path], size: 3 }, WINDOWS));
});

test('a Library photo is found on any computer', () => {
  const path = `${WINDOWS.places[1]!.path}\\${PHOTO}`;
  expect(toPortable(path, MAC)).toBe(`\0photos/${PHOTO}`);
  expect(fromPortable(`/home/ben/.local/share/Pelmora/Library photos/${PHOTO}`, WINDOWS)).toBe(path);
});

test.each([
  'C:\\Users\\Zoë\\OneDrive\\Documents\\Pelmora2\\x',
  'C:\\Users\\Zoë\\OneDrive\\Documents\\Pelmora\\~draft.tmp',
  '/media/usb/lamp.stl',
  'See C:\\Users\\Zoë\\Documents\\Pelmora\\Models\\lamp',
  '\0docs/../../.ssh/config',
])('%j stays as it is', (text) => {
  expect(toPortable(text, WINDOWS)).toBe(text);
  expect(fromPortable(text, WINDOWS)).toBe(text);
});

test('a sync code can be typed as it was read aloud, and a typing mistake is noticed', () => {
  const code = makeCode(Uint8Array.from({ length: 24 }, (_, i) => i * 37));
  const shown = showCode(code);
  expect(shown).toMatch(/^(\w{5}-){4}\w{5}$/);
  expect(readCode(` ${shown.toLowerCase().replace(/0/g, 'o').replace(/1/g, 'l')} `)).toBe(code);
  for (let i = 0; i < code.length; i++)
    expect(readCode(code.slice(0, i) + (code[i] === 'Z' ? 'Y' : 'Z') + code.slice(i + 1))).toBe(null);
  expect(readCode(`“${shown.replaceAll('-', '‑')}.”`)).toBe(code);
  expect(readCode('')).toBe(null);
});
