import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { BLOCKED, openDataFolder } from '../../base/back/data_folder.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { applyLoginItem, chosenPrefs, deviceSecret, maySync, openPrefs, startAtLogin } from './prefs.js';

test('a choice made in an older version counts, and other preferences stay', () => {
  const dir = tempDir();
  const file = openPrefs(openDataFolder(() => dir));
  expect(file.prefs()).toEqual({ trayOnClose: true, startWithWindows: false });

  writeFileSync(join(dir, 'prefs.json'), '{"startAtLogin":true,"startWithWindows":false,"slicer":"orca"}');
  expect(startAtLogin(file.prefs())).toBe(false);

  file.change(chosenPrefs({ startWithWindows: true }));
  expect(JSON.parse(readFileSync(join(dir, 'prefs.json'), 'utf8'))).toEqual({
    trayOnClose: false,
    startWithWindows: true,
    startAtLogin: true,
    slicer: 'orca',
  });
});

test('while another program holds the preferences, the login item is not changed', () => {
  const dir = tempDir();
  // A folder in place of the file can't be opened as a file either.
  mkdirSync(join(dir, 'prefs.json'));
  const file = openPrefs(openDataFolder(() => dir, { wait: () => {} }));
  const loginItem = vi.fn();
  applyLoginItem({ packaged: true, loginItem }, file.known(), false);
  expect(loginItem).not.toHaveBeenCalled();
  // Settings must not show the defaults either, because its Save button would write them.
  expect(file.shown).toThrow(BLOCKED);

  rmSync(join(dir, 'prefs.json'), { recursive: true });
  applyLoginItem({ packaged: true, loginItem }, file.known(), false);
  expect(loginItem).toHaveBeenCalledOnce();
});

test.each([
  ['{"sync":true}', true],
  ['{"sync":false}', false],
  ['{"sync":tr', true],
  ['', true],
  [null, false],
])('with %j in the preferences, maySync returns %s', (text, may) => {
  const dir = tempDir();
  if (text !== null) writeFileSync(join(dir, 'prefs.json'), text);
  expect(maySync(openDataFolder(() => dir))).toBe(may);
});

test('a computer keeps its id', () => {
  const dir = tempDir();
  const id = deviceSecret(openDataFolder(() => dir));
  expect(id).toMatch(/^[0-9a-f-]{36}$/);
  expect(deviceSecret(openDataFolder(() => dir))).toBe(id);
});
