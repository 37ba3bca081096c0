import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterEach, beforeAll, afterAll, describe, expect, it } from 'vitest';
import { openApp, type App, type AppOptions } from '../open_app.js';

declare const api: {
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  sync(channel: string, ...args: unknown[]): unknown;
};
declare global {
  interface Window {
    last: string;
    refuse: boolean;
    events: unknown[];
    first: { from: string; data: { long: string } };
    fetched: number;
  }
}

const open = (o: AppOptions = {}) => openApp({ main: join(import.meta.dirname, 'main.mjs'), ...o });
const pageFile = pathToFileURL(join(import.meta.dirname, 'page.html')).href;

describe('one window', () => {
  let app: App;
  beforeAll(async () => {
    app = await open({ env: { CAMERA: 'yes' } });
  });
  afterAll(() => app.close());

  it('carries values both ways as they are', async () => {
    const problems = await app.page.evaluate(async () => {
      const long = 'ä"\\\n€😀'.repeat(5000);
      const values = [
        null,
        '',
        '\0b0',
        '\0',
        long,
        { long, inner: [long, { deep: '\0u' }] },
        [undefined, 1, undefined, false],
        { a: 1.5, b: [{}] },
        // Texts that are too long for one message. One of them is split inside an emoji, which is two characters long.
        ...['', 'x'].map((first) => first + '😀'.repeat(200_000)),
      ];
      const wrong: unknown[] = [];
      for (const value of values) {
        const [back] = (await api.invoke('echo', value)) as unknown[];
        if (JSON.stringify(back) !== JSON.stringify(value)) wrong.push(value);
        if (JSON.stringify(api.sync('sync', value)) !== JSON.stringify(value)) wrong.push(['sync', value]);
      }
      const [missing, second] = (await api.invoke('echo', undefined, 2)) as unknown[];
      if (missing !== undefined || second !== 2) wrong.push('undefined');
      // These bytes don't fit into one message.
      const bytes = Uint8Array.from({ length: 10_000_000 }, (_, i) => (i * 7) % 256);
      const [{ file }] = (await api.invoke('echo', { file: bytes })) as [{ file: Uint8Array }];
      if (!(file instanceof Uint8Array) || file.some((b, i) => b !== bytes[i])) wrong.push('bytes');
      return wrong;
    });
    expect(problems).toEqual([]);
  });

  it('has the answer that the page starts with before it asks, and a fresh one later', async () => {
    const found = await app.page.evaluate(() => ({
      first: window.first.from,
      long: window.first.data.long.length,
      // The page has fetched only its script. If it had also fetched the answer, the count would be 2.
      fetched: window.fetched,
      later: api.sync('first'),
    }));
    expect(found).toEqual({ first: 'file', long: 2_000_000, fetched: 1, later: 'asked' });
  });

  it('rejects a failed call with its own message', async () => {
    const errors = await app.page.evaluate(() =>
      Promise.all(['fail', 'nobody'].map((c) => api.invoke(c).catch((e: Error) => e.message))),
    );
    expect(errors).toEqual(['Not today.', 'Nothing answers "nobody".']);
  });

  it('brings events in order, long ones too', async () => {
    await app.page.evaluate(() => api.invoke('events', 6));
    await app.page.waitForFunction(() => window.events.length === 6);
    const order = await app.page.evaluate(() =>
      window.events.map((e) => (typeof e === 'number' ? e : (e as { i: number }).i)),
    );
    expect(order).toEqual([0, 1, 2, 3, 4, 5]);
  });

  it('removes the element that transferred a long answer', async () => {
    const session = await app.page.context().newCDPSession(app.page);
    const fields = async () => {
      const { result } = await session.send('Runtime.evaluate', { expression: 'HTMLInputElement.prototype' });
      const found = await session.send('Runtime.queryObjects', { prototypeObjectId: result.objectId! });
      return Number(/\d+/.exec(found.objects.description!));
    };
    const before = await fields();
    await app.page.evaluate(() => api.invoke('echo', 'x'.repeat(2_000_000)));
    await expect.poll(fields).toBe(before);
  });

  it('names the frame that calls by its file address', async () => {
    await app.page.evaluate(() => {
      location.hash = 'there';
      const frame = document.createElement('iframe');
      frame.src = 'other.html';
      document.body.append(frame);
      return new Promise((done) => (frame.onload = done));
    });
    expect(await app.page.evaluate(() => api.invoke('from'))).toEqual({
      url: `${pageFile}#there`,
      main: true,
    });
    const frame = app.page.frames().find((f) => f.url().endsWith('other.html'));
    expect(await frame?.evaluate(() => api.invoke('from'))).toEqual({
      url: pageFile.replace('page.html', 'other.html'),
      main: false,
    });
  });

  it('never navigates away from the page, and opens secure links in the browser', async () => {
    for (const id of ['web', 'new', 'plain', 'file']) await app.page.click(`#${id}`);
    await app.page.evaluate(() => {
      window.open('https://example.com/d');
      location.href = 'https://example.com/e';
    });
    await expect.poll(() => app.asked.filter((a) => a.desk === 'open')).toHaveLength(4);
    expect(app.asked.map((a) => a.options)).toEqual(
      ['a', 'b', 'd', 'e'].map((p) => `https://example.com/${p}`),
    );
    expect(app.page.url()).toContain('page.html');
    expect(app.page.context().pages()).toHaveLength(1);
  });

  it('asks the camera rule each time, and never gives the microphone', async () => {
    const ask = (wanted: MediaStreamConstraints) =>
      app.page.evaluate(
        (w) =>
          navigator.mediaDevices.getUserMedia(w).then(
            (s) => s.getTracks().length,
            (e: Error) => e.name,
          ),
        wanted,
      );
    expect(await ask({ video: true })).toBe(1);
    expect(await ask({ audio: true })).toBe('NotAllowedError');
    expect(await ask({ video: true, audio: true })).toBe('NotAllowedError');
  });

  it('runs a hidden page that is isolated and reaches nothing but its own files, however large', async () => {
    const session = await app.page.context().browser()!.newBrowserCDPSession();
    const contexts = async () => (await session.send('Target.getBrowserContexts')).browserContextIds.length;
    const before = await contexts();
    await app.page.evaluate(() => api.invoke('open hidden'));
    await expect.poll(() => app.output()).toContain('hidden says');
    const found = JSON.parse(/hidden says (.*)/.exec(app.output())![1]) as object;
    expect(found).toEqual({
      isolated: true,
      own: true,
      network: false,
      camera: false,
      large: [90_000_000, 'first', 5_000_000],
    });
    expect(await contexts()).toBe(before + 1);
    await app.page.evaluate(() => api.invoke('close hidden'));
    await expect.poll(contexts).toBe(before);
  });

  it('prints a file, with its scripts off', async () => {
    const html = join(app.dataDir, 'sheet.html');
    writeFileSync(
      html,
      '<p>One</p><script>document.body.innerHTML += "<p style=\'break-before: page\'>Two</p>"</script>',
    );
    const pdf = await app.page.evaluate(
      async (file) =>
        new TextDecoder('latin1').decode((await api.invoke('pdf', file, { paper: 'A4' })) as Uint8Array),
      html,
    );
    expect(pdf).toMatch(/^%PDF-/);
    expect(pdf).toMatch(/\/Count 1\b/);
    expect(pdf).toMatch(/\/MediaBox \[0 0 59\d/);
  });

  it('opens the page again after a crash', async () => {
    const { page } = app;
    const hellos = () => app.output().split('hello from').length;
    const before = hellos();
    await page.goto('chrome://crash').catch(() => {});
    await expect.poll(() => app.output()).toContain('gone crashed');
    await expect.poll(hellos).toBe(before + 1);
  });
});

describe('leaving', () => {
  let app: App | undefined;
  const dir = mkdtempSync(join(tmpdir(), 'pelmora-host-'));
  afterEach(() => app?.close());
  afterAll(() => rmSync(dir, { recursive: true, force: true, maxRetries: 10, retryDelay: 50 }));

  const saved = () => readFileSync(join(dir, 'last.txt'), 'utf8');
  const lastWords = (letter: string) =>
    app!.page.evaluate((l) => {
      window.last = l.repeat(10_000_000);
    }, letter);

  it('keeps 10 MB that the page saves at the last moment, on reload, restart and quit', async () => {
    app = await open({ dataDir: dir, env: { HOLD: '1' } });
    await lastWords('a');
    await app.page.reload();
    expect(saved()).toBe('a'.repeat(10_000_000));
    await lastWords('b');
    await app.restart();
    expect(saved()).toBe('b'.repeat(10_000_000));
    await lastWords('c');
    expect(await app.close()).toBe(0);
    expect(saved()).toBe('c'.repeat(10_000_000));
    expect(app.output().match(/before quit|will quit/g)).toEqual([
      'before quit',
      'will quit',
      'before quit',
      'will quit',
    ]);
  });

  it('only minimises when the window is closed and the application stays', async () => {
    app = await open({ dataDir: dir });
    await app.page.evaluate(() => api.invoke('stay', true));
    await app.page.close({ runBeforeUnload: true });
    await expect.poll(() => app!.page.evaluate(() => api.invoke('echo', 1))).toEqual([1]);
    await app.page.evaluate(() => api.invoke('stay', false));
    const ended = new Promise((done) => app!.process.once('exit', done));
    await app.page.close({ runBeforeUnload: true });
    expect(await ended).toBe(0);
  });

  it('asks when the page wants to stay', async () => {
    const answers = [0, 1];
    app = await open({ dataDir: dir, answer: (q) => (q.desk === 'leave' ? answers.shift() : undefined) });
    await app.page.evaluate(() => {
      window.refuse = true;
    });
    app.process.kill('SIGTERM');
    await expect.poll(() => app!.output()).toContain('kept');
    expect(await app.page.evaluate(() => api.invoke('echo', 1))).toEqual([1]);
    expect(await app.close()).toBe(0);
    expect(app.asked.map((a) => a.desk)).toEqual(['leave', 'leave']);
  });

  it('ends with its browser, which a logout ends before the page has answered', async () => {
    app = await open({ dataDir: dir, answer: () => new Promise(() => {}) });
    await app.page.evaluate(() => {
      window.refuse = true;
    });
    const ended = new Promise((done) => app!.process.once('exit', done));
    const browser = await app.page.context().browser()!.newBrowserCDPSession();
    const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
    app.process.kill('SIGTERM');
    await expect.poll(() => app!.asked).toHaveLength(1);
    process.kill(processInfo.find(({ type }) => type === 'browser')!.id, 'SIGKILL');
    expect(await ended).toBe(0);
    expect(app.output()).toContain('will quit');
  });

  it('notifies the running copy of a second start, which then ends', async () => {
    app = await open({ dataDir: dir });
    await expect(open({ dataDir: dir })).rejects.toThrow('ended with code 0');
    await expect.poll(() => app!.output()).toContain('second start');
  });
});
