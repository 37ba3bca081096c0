import { beforeEach, expect, test, vi } from 'vitest';
import { createSaving } from './saving.js';

let office = 0;
let disk: string[];
/** Writes that have started and aren't finished. */
let running: ((ok: boolean) => void)[];
let warnings: number;
/** Set to simulate a large office, whose text takes a while to prepare. */
let preparing: Promise<void> | undefined;

function start() {
  return createSaving({
    ready: () => preparing,
    text: () => [String(office)],
    write: (text) =>
      new Promise((resolve) =>
        running.push((ok) => {
          if (ok) disk.push(text.join(''));
          resolve({ ok });
        }),
      ),
    writeNow: (text) => disk.push(`closing ${text}`) > 0,
    unsaved: (failed) => (warnings += Number(failed)),
    wait: (ms, then) => setTimeout(then, ms) as unknown as number,
    cancel: (timer) => clearTimeout(timer),
    sleep: (ms) => new Promise((done) => setTimeout(done, ms)),
  });
}

const answer = async (ok: boolean) => {
  running.shift()!(ok);
  await vi.advanceTimersByTimeAsync(0);
};

beforeEach(() => {
  vi.useFakeTimers();
  [office, disk, running, warnings, preparing] = [0, [], [], 0, undefined];
});

test('many quick changes cause one write, and changes during that write cause one more', async () => {
  const saving = start();
  for (office = 1; office < 20; office++) saving.save();
  await vi.advanceTimersByTimeAsync(249);
  expect(running).toHaveLength(0);
  await vi.advanceTimersByTimeAsync(1);
  expect(running).toHaveLength(1);

  for (; office < 30; office++) {
    saving.save();
    await vi.advanceTimersByTimeAsync(250);
  }
  expect(running).toHaveLength(1);
  await answer(true);
  await answer(true);
  expect(running).toHaveLength(0);
  expect(disk).toEqual(['20', '30']);
  saving.closeSave();
  expect(disk).toHaveLength(2);
});

test('a change whose write is still being prepared is not lost on closing', async () => {
  const saving = start();
  preparing = new Promise(() => {});
  saving.save();
  await vi.advanceTimersByTimeAsync(300);
  saving.closeSave();
  expect(disk).toEqual(['closing 0']);
});

test('a change that could not be saved is saved on closing, and the owner is warned once', async () => {
  const saving = start();
  for (const ok of [false, false]) {
    saving.save();
    await vi.advanceTimersByTimeAsync(250);
    await answer(ok);
  }
  expect(warnings).toBe(1);
  saving.closeSave();
  expect(disk).toEqual(['closing 0']);
});

test('callbacks run once their change is on disk, also while the window closes', async () => {
  const saving = start();
  const done: string[] = [];
  saving.saveThen(() => done.push('one'));
  await vi.advanceTimersByTimeAsync(250);
  // The running write doesn't contain this change yet.
  saving.saveThen(() => done.push('two'));
  await answer(false);
  expect(done).toEqual([]);
  await vi.advanceTimersByTimeAsync(250);
  await answer(true);
  expect(done).toEqual(['one', 'two']);
  saving.saveThen(() => done.push('three'));
  saving.closeSave();
  expect(done).toHaveLength(3);
});

test('a failed save is retried by itself', async () => {
  const saving = start();
  saving.save();
  await vi.advanceTimersByTimeAsync(250);
  await answer(false);
  await vi.advanceTimersByTimeAsync(15_000);
  await answer(true);
  expect(disk).toEqual(['0']);
});

test('closing saves a waiting change, unless another office is being loaded', () => {
  const saving = start();
  saving.save();
  saving.closeSave();
  expect(disk).toEqual(['closing 0']);
  saving.save();
  saving.replace();
  saving.save();
  saving.closeSave();
  expect(disk).toEqual(['closing 0']);
});

test('nothing is written while sync replaces the office', async () => {
  const saving = start();
  saving.save();
  const ready = saving.prepare();
  await answer(true);
  expect(await ready).toBe(true);
  expect(saving.dirty()).toBe(false);

  office = 5;
  saving.save();
  await vi.advanceTimersByTimeAsync(500);
  saving.closeSave();
  expect(saving.dirty()).toBe(true);
  expect(disk).toEqual(['0']);

  saving.release();
  await vi.advanceTimersByTimeAsync(250);
  await answer(true);
  expect(disk).toEqual(['0', '5']);
});

test('closing the window before sync is ready still saves the last changes', () => {
  const saving = start();
  office = 7;
  saving.save();
  void saving.prepare();
  saving.closeSave();
  expect(disk).toEqual(['closing 7']);
});

test('saving continues if sync could not prepare the office', async () => {
  const saving = start();
  const ready = saving.prepare();
  await answer(false);
  expect(await ready).toBe(false);
  await vi.advanceTimersByTimeAsync(250);
  await answer(true);
  expect(disk).toEqual(['0']);
});
