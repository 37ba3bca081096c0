import { expect, it, onTestFinished, vi } from 'vitest';
import type { AiJob } from '../core/jobs.js';
import { AI_DONE } from '../core/jobs.js';
import { fakeDesktop, ORIGIN } from '../fixtures/fake_page.js';
import { HiddenPage, resolveUrl } from './hidden_page.js';

const files = {
  find: (folder: string, name: string) => (folder === 'a-1' && name === 'm.onnx' ? '/x/m.onnx' : undefined),
};
const probe = { op: 'probe' } as const;

function page(work?: (job: AiJob, say: (text: string) => void) => object | undefined) {
  const desktop = fakeDesktop(work);
  return { ...desktop, ai: new HiddenPage(desktop.app, ORIGIN, files, 'bridge.js') };
}

it.each<[string, string | undefined]>([
  ['/app/worker.html', 'text/html; charset=utf-8'],
  ['/rt/a-1/m.onnx', 'application/octet-stream'],
  ['/rt/a-1/other.onnx', undefined],
  ['/app/worker.html?x=1', undefined],
  ['/app/%2e%2e/worker.html', undefined],
  ['/app/photo_bridge.js', undefined],
  ['/rt/a-1/m%2Eonnx', undefined],
])('serves nothing but its own files: %s', (path, type) => {
  expect(resolveUrl(ORIGIN + path, ORIGIN, files)?.type).toBe(type);
  expect(resolveUrl(`https://elsewhere.test${path}`, ORIGIN, files)).toBeUndefined();
});

it('answers only GET requests', async () => {
  const { ai, pages } = page(() => ({ cores: 4 }));
  await ai.call(probe);
  const { serve } = pages[0]!.options;
  expect(serve('GET', `${ORIGIN}/app/worker.html`)).toMatchObject({
    status: 200,
    headers: { 'cross-origin-embedder-policy': 'require-corp' },
  });
  expect(serve('POST', `${ORIGIN}/app/worker.html`).status).toBe(404);
  ai.close();
});

it('a stopped job ends at once, and the jobs behind it run in a new page', async () => {
  const { ai, pages, jobs } = page((job) => (job.id === 1 ? undefined : { cores: job.id }));
  const handle = new AbortController();
  const first = ai.call(probe, { signal: handle.signal });
  const second = ai.call(probe);
  const third = new AbortController();
  const waiting = ai.call(probe, { signal: third.signal });
  const last = ai.call(probe);
  await expect.poll(() => jobs.length).toBe(1);
  third.abort();
  await expect(waiting).rejects.toMatchObject({ stopped: true });
  expect(pages[0]!.destroyed).toBe(false);
  handle.abort();
  expect(pages[0]!.destroyed).toBe(true);
  await expect(first).rejects.toMatchObject({ stopped: true });
  expect(await second).toMatchObject({ cores: 2 });
  expect(await last).toMatchObject({ cores: 3 });
  expect(pages).toHaveLength(2);
  ai.close();
});

it('a job times out only without progress, and a job that waits for its turn never does', async () => {
  const { ai } = page((job, say) => {
    if (job.id > 1) return { cores: 2 };
    for (let i = 1; i <= 6; i++) setTimeout(() => say(`part ${i}`), i * 60);
    return undefined;
  });
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const said: string[] = [];
  const first = ai.call(probe, { idleMs: 200, onProgress: (text) => said.push(text) });
  const second = ai.call(probe, { idleMs: 200 });
  const late = expect(first).rejects.toMatchObject({
    plain: true,
    message: expect.stringMatching(/took too long/),
  });
  await vi.advanceTimersByTimeAsync(1000);
  await late;
  expect(said).toHaveLength(6);
  expect(await second).toMatchObject({ cores: 2 });
  ai.close();
});

it.each([
  ['memory', /ran out of memory/],
  ['crashed', /stopped unexpectedly/],
] as const)('a job fails if its page crashes: %s', async (why, message) => {
  const { ai, pages, jobs } = page();
  const job = ai.call(probe);
  await expect.poll(() => jobs.length).toBe(1);
  pages[0]!.gone(why);
  await expect(job).rejects.toMatchObject({ plain: true, message: expect.stringMatching(message) });
  ai.close();
});

it('gives the next job a new page after a failure, because the old one may have lost the graphics card', async () => {
  const { ai, pages } = page(() => (pages.length > 1 ? { cores: 2 } : { ok: false, error: 'Device lost' }));
  await expect(ai.call(probe)).rejects.toThrow('Device lost');
  expect(await ai.call(probe)).toMatchObject({ cores: 2 });
  ai.close();
});

it('accepts messages only from its own page, and closing it stops all jobs', async () => {
  const { ai, jobs, tell } = page();
  const running = ai.call(probe);
  const waiting = ai.call(probe);
  await expect.poll(() => jobs.length).toBe(1);
  tell(AI_DONE, { id: 1, ok: true }, 'https://pelmora.test/index.html');
  ai.close();
  await expect(running).rejects.toMatchObject({ stopped: true });
  await expect(waiting).rejects.toMatchObject({ stopped: true });
});
