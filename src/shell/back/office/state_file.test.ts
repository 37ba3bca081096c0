import { readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { openDataFolder } from '../../../base/back/data_folder.js';
import { tempDir } from '../../../base/fixtures/temp_dir.js';
import { openStateFile, type StateFile } from './state_file.js';
import { writeState } from './state_write.js';

let dir: string;
let state: StateFile;
let time: number;
const reopened = vi.fn();
/** Delays the next slow save until the test releases it. */
let beforeWrite: () => Promise<void>;

beforeEach(() => {
  dir = tempDir();
  time = 10_000_000;
  beforeWrite = async () => {};
  state = open();
});

const open = () =>
  openStateFile(
    openDataFolder(() => dir),
    () => {},
    {
      async write(job) {
        await beforeWrite();
        return writeState(job);
      },
      reopened: () => reopened(),
      wait() {},
      now: () => time,
    },
  );
const put = (name: string, text: string) => writeFileSync(join(dir, name), text);
const get = (name: string) => readFileSync(join(dir, name), 'utf8');
const files = () => readdirSync(dir).toSorted();

const BAD = ['{"office":', 'null', '7', '[]', ''];

test('the first start has no office, and the next one has what was saved', async () => {
  expect(state.load()).toBe(null);
  await state.save('{"n":1}');
  state.saveNow('{"n":2}');
  expect(open().load()).toEqual({ data: { n: 2 }, from: 'file' });
  rmSync(join(dir, 'state.json'));
  expect(open().load()).toEqual({ data: { n: 1 }, from: 'backup' });
});

test.each(BAD)('if the office file holds %j, it is kept and the backup is opened', async (text) => {
  put('state.json', text);
  expect(state.load()).toEqual({ data: null, from: 'damaged' });
  put('state.bak.json', '{"good":1}');
  reopened.mockClear();
  expect(state.load()).toEqual({ data: { good: 1 }, from: 'backup' });
  expect(get(`state.damaged-${time}.json`)).toBe(text);
  // Otherwise sync would take whatever the backup lacks for deleted.
  expect(reopened).toHaveBeenCalledOnce();

  await state.save('{"new":1}');
  expect(get('state.bak.json')).toBe('{"good":1}');
  await state.save('{"new":2}');
  expect(get('state.bak.json')).toBe('{"new":1}');
});

test.each([...BAD, 7, undefined, {}])('%j is never saved as an office', async (text) => {
  state.saveNow('{"n":1}');
  expect(() => state.saveNow(text)).toThrow();
  await expect(state.save(text)).rejects.toThrow();
  expect(files()).toEqual(['state.json']);
  expect(get('state.json')).toBe('{"n":1}');
});

test('the backup is updated every ten minutes', () => {
  for (const n of [1, 2, 3]) state.saveNow(`{"n":${n}}`);
  expect(get('state.bak.json')).toBe('{"n":1}');
  time += 10 * 60_000 + 1;
  state.saveNow('{"n":4}');
  expect(get('state.bak.json')).toBe('{"n":3}');
  // The clock was set back.
  time -= 60 * 60_000;
  state.saveNow('{"n":5}');
  expect(get('state.bak.json')).toBe('{"n":4}');
});

test('loading waits for a file that another program holds for seconds, because the backup is older', () => {
  put('state.bak.json', '{"old":1}');
  symlinkSync('state.json', join(dir, 'state.json'));
  let waited = 0;
  const wait = (ms: number) => {
    waited += ms;
    if (waited < 3000) return;
    rmSync(join(dir, 'state.json'));
    put('state.json', '{"new":1}');
  };
  const held = openStateFile(
    openDataFolder(() => dir),
    () => {},
    { wait },
  );
  expect(held.load()).toMatchObject({ from: 'file', data: { new: 1 } });
});

test('an office file that stays locked is never replaced before it was copied', async () => {
  symlinkSync('state.json', join(dir, 'state.json'));
  put('state.bak.json', '{"old":1}');
  expect(state.load()).toEqual({ data: { old: 1 }, from: 'backup' });
  await expect(state.save('{"old":2}')).rejects.toThrow();
  expect(state.unsaved()).toBe(true);

  rmSync(join(dir, 'state.json'));
  put('state.json', '{"newest":1}');
  await state.save('{"old":2}');
  expect(get(`state.damaged-${time}.json`)).toBe('{"newest":1}');
  expect(get('state.json')).toBe('{"old":2}');
  expect(state.unsaved()).toBe(false);
});

test('a slow save never replaces a later one', async () => {
  let release = () => {};
  beforeWrite = () => new Promise((resolve) => (release = resolve));
  const slow = state.save('{"n":1}');
  const next = state.save('{"n":2}');
  await Promise.resolve();
  state.saveNow('{"n":3}');
  release();
  await Promise.all([slow, next]);
  expect(get('state.json')).toBe('{"n":3}');
  expect(files().filter((name) => name.endsWith('.tmp'))).toEqual([]);
});

test('a save in progress is finished before quitting or loading', async () => {
  beforeWrite = () => new Promise(() => {});
  void state.save('{"n":1}');
  expect(state.load()).toEqual({ data: { n: 1 }, from: 'file' });
  void state.save('{"n":2}');
  state.finish();
  expect(get('state.json')).toBe('{"n":2}');
});
