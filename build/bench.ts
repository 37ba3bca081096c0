import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { launch } from '../src/desktop/back/chromium/browser.js';
import { openApp, type App } from '../e2e/open_app.js';
import { cutFiles } from './bench/cutlib.js';
import { inboxClicks } from './bench/inbox.js';
import { largeModels } from './bench/models.js';
import { bigOffice } from './bench/office.js';
import { roomWork } from './bench/room.js';
import { tracing } from './bench/tracing.js';
import { ROOT } from './build_app.js';
import { buildIfStale } from './fresh.js';
import { installChromium } from './install_chromium.js';

// Every number is also given against the bare browser or a bare file in the same run, because machines differ.

const CALLS = 2000;
/** One picture of a 60 Hz screen. */
const FRAME = 1000 / 60;
const FIRST_PAINT = `new Promise((done) => new PerformanceObserver((list) =>
  done(performance.timeOrigin + list.getEntries()[0].startTime)).observe({ type: 'paint', buffered: true }))`;

const temp = mkdtempSync(join(tmpdir(), 'pelmora-bench-'));
const monitor = pathToFileURL(join(ROOT, 'build', 'bench', 'loop_monitor.mjs')).href;

function row(what: string, ms: number, bare: number, than: string): void {
  const times = (ms / bare).toFixed(ms < bare * 10 ? 1 : 0);
  console.log(
    `${what.padEnd(34)}${ms.toFixed(ms < 10 ? 2 : 0).padStart(7)} ms  ${times.padStart(5)} × ${than}`,
  );
}
const at = (sorted: number[], part: number) => sorted[Math.floor(sorted.length * part)];
function timed(f: () => void): number {
  const from = performance.now();
  f();
  return performance.now() - from;
}

/** The browser alone: its start to the first paint, and the times of small questions to it. */
async function bareBrowser(): Promise<{ paint: number; calls: number[] }> {
  const from = Date.now();
  const browser = launch(join(temp, 'bare'), 'data:text/html,<h1>Pelmora', {
    headless: true,
    onEnd: () => {},
  });
  const { cdp } = browser;
  const { targetInfos } = await cdp.call<{ targetInfos: { type: string; targetId: string }[] }>(
    'Target.getTargets',
  );
  const targetId = targetInfos.find((t) => t.type === 'page')!.targetId;
  const { sessionId } = await cdp.call<{ sessionId: string }>('Target.attachToTarget', {
    targetId,
    flatten: true,
  });
  const evaluate = (expression: string) =>
    cdp.call<{ result: { value: number } }>(
      'Runtime.evaluate',
      { expression, awaitPromise: true, returnByValue: true },
      sessionId,
    );
  // The question is lost when the page is only just being opened.
  const painted = await evaluate(FIRST_PAINT).catch(() => evaluate(FIRST_PAINT));
  const paint = painted.result.value - from;
  const calls: number[] = [];
  for (let i = 0; i < CALLS; i++) {
    const began = performance.now();
    await evaluate('0');
    calls.push(performance.now() - began);
  }
  await browser.end();
  return { paint, calls: calls.sort((a, b) => a - b) };
}

/** How long the back end's event loop stood still since the last time it was asked. */
async function stoodStill(app: App): Promise<number> {
  const answer = once(app.process, 'message') as Promise<[{ stoodStill: number }]>;
  app.process.send('loop');
  return (await answer)[0].stoodStill;
}

/** The page's nth result. */
async function logged(dataDir: string, nth: number): Promise<number> {
  for (;;) {
    const lines = readFileSync(join(dataDir, 'pelmora.log'), 'utf8').match(/(?<=page bench )[\d.]+/g) ?? [];
    if (lines.length >= nth) return Number(lines[nth - 1]);
    await wait(100);
  }
}

async function office(what: string, results: number, bytes: number): Promise<void> {
  const dataDir = join(temp, what);
  const text = bigOffice(results, bytes);
  const size = `${what} (${(text.length / 1e6).toFixed(0)} MB)`;
  const file = join(dataDir, 'bare');
  mkdirSync(dataDir, { recursive: true });
  const write = timed(() => {
    writeFileSync(`${file}.tmp`, text);
    renameSync(`${file}.tmp`, file);
  });
  const read = timed(() => readFileSync(file, 'utf8'));
  writeFileSync(join(dataDir, 'state.json'), text);

  const app = await openApp({ dataDir, env: { NODE_OPTIONS: `--import ${monitor}` } });
  // Playwright watches the network, which makes large calls several times slower: the page measures by itself and
  // tells its results through the log.
  await app.page.evaluate(() => {
    void (async () => {
      let office = '';
      for (const step of ['load', 'save']) {
        await new Promise((done) => setTimeout(done, 1500));
        const from = performance.now();
        if (step === 'load') office = JSON.stringify(plm.state.load()?.data);
        else await plm.state.save(office);
        await plm.app.log(`bench ${performance.now() - from}`);
      }
    })();
  });
  await app.page.context().browser()?.close();
  const load = await logged(dataDir, 1);
  await stoodStill(app);
  const save = await logged(dataDir, 2);
  const still = await stoodStill(app);
  row(`Save ${size}`, save, write, 'bare write');
  row(`  the back end stands still for`, still, write, 'bare write');
  row(`Load ${size}`, load, read, 'bare read');
  // The page started on an empty office; now it has this one.
  await app.restart();
  for (const [click, ms] of Object.entries(await inboxClicks(app.page)))
    row(`  ${click}`, ms, FRAME, 'frame');
  await app.close();
}

await installChromium();
await buildIfStale();
try {
  const bare = await bareBrowser();
  const from = Date.now();
  const app = await openApp();
  const painted = (await app.page.evaluate(FIRST_PAINT)) as number;
  row('Start to first paint', painted - from, bare.paint, 'bare browser');
  const calls = await app.page.evaluate(async (count) => {
    const took: number[] = [];
    for (let i = 0; i < count; i++) {
      const began = performance.now();
      await plm.app.info();
      took.push(performance.now() - began);
    }
    return took.sort((a, b) => a - b);
  }, CALLS);
  row('Small call, half are faster', at(calls, 0.5), at(bare.calls, 0.5), 'bare browser');
  row('Small call, 99 of 100 are faster', at(calls, 0.99), at(bare.calls, 0.99), 'bare browser');
  await app.close();
  const { resting, walking } = await roomWork(mkdtempSync(join(temp, 'room-')));
  const [page, drawing] = [resting.page, resting.drawing].map((percent) => percent.toFixed(1));
  console.log(
    `${'Office at rest'.padEnd(34)}${page!.padStart(7)} %   of a core, and ${drawing} % for drawing it`,
  );
  row('Walking, half the pictures', at(walking, 0.5), FRAME, 'frame');
  row('Walking, 99 of 100 pictures', at(walking, 0.99), FRAME, 'frame');
  await office('office', 500, 6e6);
  await office('huge office', 500, 60e6);
  for (const { what, ms, bare, than } of [...cutFiles(), ...largeModels(temp)]) row(what, ms, bare, than);
  for (const line of await tracing()) console.log(line);
} finally {
  rmSync(temp, { recursive: true, force: true, maxRetries: 10, retryDelay: 50 });
}
