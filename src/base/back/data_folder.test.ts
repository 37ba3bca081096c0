import { existsSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { PlainError } from '../core/plain_error.js';
import { tempDir } from '../fixtures/temp_dir.js';
import { PREFS_FILE } from '../../shell/core/data.js';
import type { KeptFile } from '../../shell/core/data_files.js';
import { openDataFolder, type DataFolder } from './data_folder.js';
import { removeCutOff } from './whole_file.js';

const [A, B, OTHER, NONE] = ['a', 'b', 'other', 'none'].map(
  (name) => ({ ...PREFS_FILE, name: `${name}.json` }) as unknown as KeptFile,
) as [KeptFile, KeptFile, KeptFile, KeptFile];

let dir: string;
let data: DataFolder;
let onWait: () => void;

beforeEach(() => {
  dir = join(tempDir(), 'not', 'there yet');
  onWait = () => {};
  data = openDataFolder(() => dir, { wait: () => onWait(), now: () => 77 });
});

const put = (name: string, text: string) => writeFileSync(join(dir, name), text);
const get = (name: string) => readFileSync(join(dir, name), 'utf8');
/** Replaces the file with a link to itself: it exists but can't be opened, not even by root. */
const lock = (name: string) => {
  rmSync(join(dir, name));
  symlinkSync(name, join(dir, name));
};
const unlock = (name: string, text: string) => {
  rmSync(join(dir, name));
  put(name, text);
};

test('removeCutOff deletes the temporary files of interrupted saves, and nothing else', () => {
  removeCutOff(dir);
  data.writeJSON(A, {});
  for (const name of ['a.json.12.tmp', 'a.json.now.12.tmp', 'a.json.12.abcdef.tmp', 'a.json.bak1', 'my.tmp'])
    put(name, '{');
  removeCutOff(dir);
  expect(readdirSync(dir).toSorted()).toEqual(['a.json', 'a.json.bak1', 'my.tmp']);
});

test('a saved file is indented JSON, and no temporary file remains', () => {
  data.writeJSON(A, { b: [1] });
  expect(get('a.json')).toBe('{\n  "b": [\n    1\n  ]\n}');
  expect(readdirSync(dir)).toEqual(['a.json']);
});

test('reading returns the content, or the fallback if the file is missing or damaged', () => {
  data.writeJSON(A, null);
  expect(data.readJSON(A, 5)).toBe(null);
  // Windows Notepad starts its files with a byte order mark.
  put('a.json', '\ufeff{"b": 2}');
  expect(data.readJSON(A, 5)).toEqual({ b: 2 });
  for (const bad of ['', '{"b":', 'hello']) {
    put('a.json', bad);
    expect(data.readJSON(A, 5)).toBe(5);
  }
  expect(data.readJSON(NONE, 5)).toBe(5);
});

test('begunAnew is called before a missing or damaged file is written', () => {
  const contentsBefore: string[] = [];
  data = openDataFolder(() => dir, {
    begunAnew: ({ name }) => contentsBefore.push(existsSync(join(dir, name)) ? get(name) : name),
  });
  for (const name of [A, B, A]) data.writeJSON(name, 1);
  put('a.json', '{"cut o');
  data.writeJSON(A, 2);
  expect(contentsBefore).toEqual(['a.json', 'b.json', '{"cut o']);
});

test('settings made while their file was locked never replace it', () => {
  data.writeJSON(PREFS_FILE, { sync: true });
  lock('prefs.json');
  expect(() => data.readJSON(PREFS_FILE)).toThrow(PlainError);
  const guess = data.readJSON<object>(PREFS_FILE, {});
  expect(guess).toEqual({});
  expect(() => data.writeJSON(PREFS_FILE, guess)).toThrow(/couldn't open/);

  // The file can be opened again, but `guess` was still made without its content.
  unlock('prefs.json', '{"sync":true}');
  expect(() => data.writeJSON(PREFS_FILE, guess)).toThrow(/couldn't open/);
  data.writeJSON(PREFS_FILE, { ...data.readJSON<object>(PREFS_FILE, {}), more: 1 });
  expect(data.readJSON(PREFS_FILE, {})).toEqual({ sync: true, more: 1 });
});

test('a file that is locked for a moment is read once it is free', () => {
  data.writeJSON(PREFS_FILE, 1);
  lock('prefs.json');
  onWait = () => unlock('prefs.json', '2');
  expect(data.readJSON(PREFS_FILE, 0)).toBe(2);
});

test('a damaged file, or one of a newer version, is copied before it is replaced', () => {
  data.writeJSON(OTHER, 1);
  put('a.json', '{"owner": "typed th');
  data.writeJSON(A, { v: 1 });
  expect(get('a.damaged-77.json')).toBe('{"owner": "typed th');

  put('b.json', '{"v":9,"future":true}');
  expect(data.readJSON(B, {})).toEqual({ v: 9, future: true });
  data.writeJSON(B, { v: 1 });
  data.writeJSON(B, { v: 1, again: true });
  expect(get('b.newer-77.json')).toBe('{"v":9,"future":true}');
  expect(readdirSync(dir).toSorted()).toEqual([
    'a.damaged-77.json',
    'a.json',
    'b.json',
    'b.newer-77.json',
    'other.json',
  ]);
});
