import { EventEmitter } from 'node:events';
import { mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { openPage } from '../../base/fixtures/page.js';
import type { CutRequest } from '../core/work.js';
import { register } from './cutlib.js';

/** A fake worker thread that answers when the test calls `give`. */
class SlowThread extends EventEmitter {
  asked: CutRequest[] = [];
  terminate = vi.fn(() => Promise.resolve());
  postMessage(request: CutRequest): void {
    this.asked.push(request);
  }
  /** Answers the running job, and waits until its caller has continued. */
  async give(r: unknown): Promise<void> {
    this.emit('message', { seq: this.asked.at(-1)!.seq, ok: true, r });
    await vi.advanceTimersByTimeAsync(0);
  }
}

const FILES = { base: 'mia-tag', title: 'Tag', svg: '<svg>', dxf: 'EOF', png: Uint8Array.of(1), how: 'Cut.' };
const fromPage = openPage();
const call = (name: string, ...args: unknown[]) => fromPage.call(`z48:cutlib:${name}`, ...args);
let threads: SlowThread[];
let models: string;
let reset: () => void;
const log = vi.fn();
const ops = () => threads.flatMap(({ asked }) => asked.map(({ op }) => op));

beforeEach(() => {
  vi.useFakeTimers();
  threads = [];
  models = join(tempDir(), 'Models');
  let n = 0;
  const jobDir = (task: string) => join(models, `${task}${n++ ? ` (${n})` : ''}`);
  register(
    {
      handle: fromPage.handle,
      log,
      jobDir,
      onPageReset: (stop) => (reset = stop),
    },
    () => {
      threads.push(new SlowThread());
      return threads.at(-1)!;
    },
  );
});

test('after a running export, the catalog comes first, and only the newest preview is drawn', async () => {
  const made = call('export', 'gift-tag', {});
  const pictures = Array.from({ length: 10 }, (_, i) => call('preview', 'gift-tag', { name: `${i}` }));
  const catalog = call('catalog');
  await threads[0]!.give(FILES);
  await threads[0]!.give({ cats: [] });
  await threads[0]!.give({ ok: true, title: 'newest' });

  expect(ops()).toEqual(['files', 'catalog', 'preview']);
  expect(threads[0]!.asked[2]!.args[1]).toEqual({ name: '9' });
  const answers = await Promise.all(pictures);
  expect(answers.slice(0, 9)).toEqual(Array(9).fill({ ok: false, stale: true }));
  expect(answers[9]).toMatchObject({ title: 'newest' });
  expect(await catalog).toMatchObject({ ok: true, licence: expect.stringContaining('You can sell') });
  vi.useRealTimers();
  expect(await made).toMatchObject({ ok: true, files: [{ type: 'svg' }, {}, {}, { type: 'txt' }] });
});

test('an export writes four files to a new folder', async () => {
  mkdirSync(join(models, 'cut file mia tag'), { recursive: true });
  const made = call('export', 'gift-tag', {}) as Promise<{ dir: string }>;
  await threads[0]!.give(FILES);
  vi.useRealTimers();
  const { dir } = await made;
  expect(dir).toBe(join(models, 'cut file mia tag (2)'));
  expect(readdirSync(dir).sort()).toEqual(['How to cut.txt', 'mia-tag.dxf', 'mia-tag.png', 'mia-tag.svg']);
  expect(readFileSync(join(dir, 'mia-tag.svg'), 'utf8')).toBe('<svg>');
});

test('a thread that is too slow or crashes is replaced', async () => {
  const [slow, broken, good] = [1, 2, 3].map((n) => call('export', `tag-${n}`, {}, n));
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await slow).toEqual({
    ok: false,
    error: 'That took too long. Try shorter words or a smaller size.',
  });
  threads[0]!.emit('exit');
  threads[1]!.emit('error');
  threads[1]!.emit('exit');
  expect(await broken).toMatchObject({ error: 'Something went wrong while making that. Try again.' });
  await threads[2]!.give(FILES);
  vi.useRealTimers();
  expect(await good).toMatchObject({ ok: true });
  expect(threads.map(({ asked }) => asked.length)).toEqual([1, 1, 1]);
  expect(threads[0]!.terminate).toHaveBeenCalledOnce();
});

test("small pictures are drawn once, at most 24 per request, and one that fails doesn't affect the others", async () => {
  const ids = Array.from({ length: 30 }, (_, i) => `tag-${i % 2 ? i - 1 : i}`);
  const many = call('thumbs', ['NO', 7, ...ids, ...Array.from({ length: 30 }, (_, i) => `bag-${i}`)]);
  const taken = threads[0]!.asked[0]!.args[0] as string[];
  expect(taken).toMatchObject({ length: 24, 1: 'tag-2', 23: 'bag-8' });
  await threads[0]!.give(taken.map((id, i) => (i ? { id, svg: '', dark: false } : { id, error: 'bad' })));
  expect(await many).toMatchObject({ ok: true, items: { length: 23 } });
  expect(log).toHaveBeenCalledWith('cutlib thumb', 'tag-0', 'bad');
  await call('thumbs', ['tag-2', 'bag-8']);
  expect(ops()).toHaveLength(1);
});

test('invalid values from the page are dropped or refused', async () => {
  const many = Object.fromEntries(Array.from({ length: 20 }, (_, i) => [`k${i}`, i]));
  const odd = { Bad: 'x', ['a'.repeat(17)]: 1, on: true, far: Infinity, name: 'x'.repeat(300) };
  for (const [values, size] of [
    [many, 0],
    [odd, '50'],
    [null, 150.5],
  ]) {
    void call('export', 'tag', values, size);
    await threads[0]!.give({});
  }
  const [first, second, third] = threads[0]!.asked.map(({ args }) => args);
  expect(Object.keys(first![1] as object)).toHaveLength(16);
  expect(first![2]).toBeUndefined();
  expect(second!.slice(1)).toEqual([{ name: 'x'.repeat(200) }, undefined]);
  expect(third!.slice(1)).toEqual([{}, 150.5]);
  expect(await call('preview', 'tag', ['a'])).toEqual({ ok: false, error: "Those words can't be used." });
  expect(await call('export', '../x', {})).toMatchObject({ error: "That template isn't in the library." });
  expect(await call('thumbs', 'tag')).toEqual({ ok: false, error: 'Nothing to show.' });
});

test('reloading the page cancels the waiting requests, but not the running one', async () => {
  const running = call('preview', 'tag', {});
  const waiting = [call('catalog'), call('thumbs', ['tag'])];
  reset();
  expect(await Promise.all(waiting)).toEqual(Array(2).fill({ ok: false, stale: true }));
  await threads[0]!.give({ ok: true });
  expect(await running).toEqual({ ok: true });
  const catalog = call('catalog');
  await threads[0]!.give({ cats: [] });
  expect(await catalog).toMatchObject({ ok: true });
});
