import { readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { PlainError } from '../core/plain_error.js';
import { tempDir } from '../fixtures/temp_dir.js';
import { openDataFolder, type DataFolder } from './data_folder.js';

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
/** A file that is there but can't be opened, also for root: a link to itself. */
const lock = (name: string) => {
  rmSync(join(dir, name));
  symlinkSync(name, join(dir, name));
};
const unlock = (name: string, text: string) => {
  rmSync(join(dir, name));
  put(name, text);
};

test('a written file is whole, indented, and alone', () => {
  data.writeJSON('a.json', { b: [1] });
  expect(get('a.json')).toBe('{\n  "b": [\n    1\n  ]\n}');
  expect(readdirSync(dir)).toEqual(['a.json']);
});

test('reading gives what is there, and the fallback for anything unusable', () => {
  data.writeJSON('a.json', null);
  expect(data.readJSON('a.json', 5)).toBe(null);
  for (const bad of ['', '{"b":', 'hello']) {
    put('a.json', bad);
    expect(data.readJSON('a.json', 5)).toBe(5);
  }
  expect(data.readJSON('none.json', 5)).toBe(5);
});

test('settings made while their file was locked never replace it', () => {
  data.writeJSON('prefs.json', { sync: true });
  lock('prefs.json');
  expect(() => data.readJSON('prefs.json')).toThrow(PlainError);
  const guess = data.readJSON<object>('prefs.json', {});
  expect(guess).toEqual({});
  expect(() => data.writeJSON('prefs.json', guess)).toThrow(/couldn't open/);

  // The lock passes between the two: the value was still made without the old one.
  unlock('prefs.json', '{"sync":true}');
  expect(() => data.writeJSON('prefs.json', guess)).toThrow(/couldn't open/);
  data.writeJSON('prefs.json', { ...data.readJSON<object>('prefs.json', {}), more: 1 });
  expect(data.readJSON('prefs.json', {})).toEqual({ sync: true, more: 1 });
});

test('a lock that passes quickly is waited for', () => {
  data.writeJSON('prefs.json', 1);
  lock('prefs.json');
  onWait = () => unlock('prefs.json', '2');
  expect(data.readJSON('prefs.json', 0)).toBe(2);
});

test('damaged bytes and a newer version are kept before they are replaced', () => {
  data.writeJSON('other.json', 1);
  put('a.json', '{"owner": "typed th');
  data.writeJSON('a.json', { v: 1 });
  expect(get('a.damaged-77.json')).toBe('{"owner": "typed th');

  put('b.json', '{"v":9,"future":true}');
  expect(data.readJSON('b.json', {})).toEqual({ v: 9, future: true });
  data.writeJSON('b.json', { v: 1 });
  data.writeJSON('b.json', { v: 1, again: true });
  expect(get('b.newer-77.json')).toBe('{"v":9,"future":true}');
  expect(readdirSync(dir).toSorted()).toEqual([
    'a.damaged-77.json',
    'a.json',
    'b.json',
    'b.newer-77.json',
    'other.json',
  ]);
});
