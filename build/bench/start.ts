import { mkdtempSync } from 'node:fs';
import { join } from 'node:path';
import { launch } from '../../src/desktop/back/chromium/browser.js';
import { openApp } from '../../e2e/open_app.js';
import { at, middlePair, row, type Pair } from './measure.js';

const STARTS = 5;
const CALLS = 2000;
const FIRST_PAINT = `new Promise((done) => new PerformanceObserver((list) =>
  done(performance.timeOrigin + list.getEntries()[0].startTime)).observe({ type: 'paint', buffered: true }))`;

interface Start {
  painted: number;
  /** Milliseconds until the page's scripts have run, so that the owner can click. */
  usable: number;
  calls: number[];
}

/** Times a browser without Pelmora: from its start to the first paint, and the round trips of small calls. */
async function bareBrowser(temp: string): Promise<Start> {
  const from = Date.now();
  const browser = launch(mkdtempSync(join(temp, 'bare-')), 'data:text/html,<h1>Pelmora', {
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
  // The first call fails if the page is still being opened.
  const painted = await evaluate(FIRST_PAINT).catch(() => evaluate(FIRST_PAINT));
  const calls: number[] = [];
  for (let i = 0; i < CALLS; i++) {
    const began = performance.now();
    await evaluate('0');
    calls.push(performance.now() - began);
  }
  await browser.end();
  const paint = painted.result.value - from;
  return { painted: paint, usable: paint, calls: calls.sort((a, b) => a - b) };
}

async function office(): Promise<Start> {
  const from = Date.now();
  const app = await openApp();
  const painted = (await app.page.evaluate(FIRST_PAINT)) as number;
  const loaded = (await app.page.evaluate(
    "performance.timeOrigin + performance.getEntriesByType('navigation')[0].loadEventEnd",
  )) as number;
  const calls = await app.page.evaluate(async (count) => {
    const took: number[] = [];
    for (let i = 0; i < count; i++) {
      const began = performance.now();
      await plm.app.info();
      took.push(performance.now() - began);
    }
    return took.sort((a, b) => a - b);
  }, CALLS);
  await app.close();
  return { painted: painted - from, usable: Math.max(loaded, painted) - from, calls };
}

export async function starts(temp: string): Promise<void> {
  const all: { bare: Start; ours: Start }[] = [];
  while (all.length < STARTS) all.push({ bare: await bareBrowser(temp), ours: await office() });
  const tell = (what: string, of: (start: Start) => number) =>
    row(
      what,
      middlePair(all.map(({ bare, ours }): Pair => ({ ms: of(ours), bare: of(bare) }))),
      'bare browser',
    );
  tell('Start to first paint', ({ painted }) => painted);
  tell('Start to a usable office', ({ usable }) => usable);
  tell('Small call, half are faster', ({ calls }) => at(calls, 0.5));
  tell('Small call, 99 of 100 are faster', ({ calls }) => at(calls, 0.99));
}
