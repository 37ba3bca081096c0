import { beforeEach, expect, test, vi } from 'vitest';
import { createSaving } from './saving.js';

let office = 0;
let disk: string[];
/** Writes that have been asked for and not answered yet. */
let running: ((ok: boolean) => void)[];
let warnings: number;
/** A large office takes a while before it can be written. */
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

test('gathers a burst of changes into one write, and changes during it into one more', async () => {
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

test('a change that could not be written is written on closing; the owner hears of it once', async () => {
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

test('what waits for a change to be on disk goes on then, also as the window closes', async () => {
  const saving = start();
  const done: string[] = [];
  saving.saveThen(() => done.push('one'));
  await vi.advanceTimersByTimeAsync(250);
  // The write that runs was made without this one.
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

test('once there is space again, the last change is written without another one', async () => {
  const saving = start();
  saving.save();
  await vi.advanceTimersByTimeAsync(250);
  await answer(false);
  await vi.advanceTimersByTimeAsync(15_000);
  await answer(true);
  expect(disk).toEqual(['0']);
});

test('closing writes a change that still waits, unless another office is being put in place', () => {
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

test('while sync swaps the office nothing else is written', async () => {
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

test('a window closed before the swap is ready keeps the last changes', () => {
  const saving = start();
  office = 7;
  saving.save();
  void saving.prepare();
  saving.closeSave();
  expect(disk).toEqual(['closing 7']);
});

test('a swap that could not save first gives the office back', async () => {
  const saving = start();
  const ready = saving.prepare();
  await answer(false);
  expect(await ready).toBe(false);
  await vi.advanceTimersByTimeAsync(250);
  await answer(true);
  expect(disk).toEqual(['0']);
});
