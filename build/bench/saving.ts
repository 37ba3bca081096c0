import { once } from 'node:events';
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { openApp, type App } from '../../e2e/open_app.js';
import { startServices } from '../../e2e/services/services.js';
import { ROOT } from '../build_app.js';
import { inboxClicks } from './inbox.js';
import { middle, middlePair, row, row60, timed, type Pair } from './measure.js';
import { bigOffice } from './office.js';

const TIMES = 3;
const RESULTS = 500;
const monitor = pathToFileURL(join(ROOT, 'build', 'bench', 'loop_monitor.mjs')).href;

/** Returns the longest time for which the back end's event loop was blocked since the last call, in milliseconds. */
async function stoodStill(app: App): Promise<number> {
  const answer = once(app.process, 'message') as Promise<[{ stoodStill: number }]>;
  app.process.send('loop');
  return (await answer)[0].stoodStill;
}

/**
 * Returns a function that waits for the next measurement and returns it. The page measures by itself and writes its
 * results to Pelmora's log, because large calls are several times slower while Playwright is connected.
 */
function resultsOf(dataDir: string): () => Promise<number> {
  let read = 0;
  return async () => {
    for (;;) {
      const file = join(dataDir, 'pelmora.log');
      const log = existsSync(file) ? readFileSync(file, 'utf8') : '';
      const found = log.match(/(?<=page bench )[\d.]+/g) ?? [];
      if (found.length > read) return Number(found[read++]);
      await wait(100);
    }
  };
}

export async function office(temp: string, what: string, bytes: number): Promise<void> {
  const dataDir = join(temp, what);
  const text = bigOffice(RESULTS, bytes);
  const size = `${what} (${(text.length / 1e6).toFixed(0)} MB)`;
  const file = join(dataDir, 'bare');
  mkdirSync(dataDir, { recursive: true });
  const write = () =>
    timed(() => {
      writeFileSync(`${file}.tmp`, text);
      renameSync(`${file}.tmp`, file);
    });
  write();
  writeFileSync(join(dataDir, 'state.json'), text);

  const services = await startServices();
  const app = await openApp({ dataDir, services, env: { NODE_OPTIONS: `--import ${monitor}` } });
  try {
    const next = resultsOf(dataDir);
    await app.page.evaluate((times) => {
      void (async () => {
        const office = JSON.stringify(plm.state.load()?.data);
        for (let i = 0; i < times; i++) {
          await new Promise((done) => setTimeout(done, 1500));
          const from = performance.now();
          await plm.state.save(office);
          await plm.app.log(`bench ${performance.now() - from}`);
        }
      })();
    }, TIMES);
    await app.page.context().browser()?.close();
    const [loads, saves, stills]: Pair[][] = [[], [], []];
    await stoodStill(app);
    for (let i = 0; i < TIMES; i++) {
      const ms = await next();
      const still = await stoodStill(app);
      const bare = write();
      saves!.push({ ms, bare });
      stills!.push({ ms: still, bare });
    }
    row(`Save ${size}`, middlePair(saves!), 'bare write');
    row('  the back end stands still for', middlePair(stills!), 'bare write');

    for (let i = 0; i < TIMES; i++) {
      await app.restart();
      loads!.push({ ms: await waitedForOffice(app), bare: timed(() => readFileSync(file, 'utf8')) });
    }
    row(`Load ${size}`, middlePair(loads!), 'bare read');
    for (const [click, ms] of Object.entries(await inboxClicks(app.page))) row60(`  ${click}`, ms);
    await app.restart();
    await freezes(app, next, false);
    await app.restart();
    await freezes(app, next, true);
  } finally {
    await app.close();
    await services.close();
  }
}

/** Returns how long the page's scripts waited for the saved office, in milliseconds. */
function waitedForOffice({ page }: App): Promise<number> {
  return page.evaluate(
    () => performance.getEntriesByType('resource').find(({ name }) => name.endsWith('/ahead'))!.duration,
  );
}

/** Approves results, which saves the office each time, and measures how long the page and the back end are blocked. */
async function freezes(app: App, next: () => Promise<number>, sync: boolean): Promise<void> {
  await app.page.locator('#settings').waitFor();
  if (sync) {
    await app.page.evaluate(() => plm.sync.startOver());
    while ((await app.page.evaluate(() => plm.sync.status())).state !== 'ok') await wait(500);
  }
  await app.page.evaluate((times) => {
    document.querySelector<HTMLElement>('[data-tab=inbox]')!.click();
    void (async () => {
      const { port1, port2 } = new MessageChannel();
      let last = 0;
      let worst = 0;
      port1.onmessage = () => {
        const now = performance.now();
        worst = Math.max(worst, now - last);
        last = now;
        port2.postMessage(0);
      };
      port2.postMessage(0);
      for (let i = 0; i < times; i++) {
        await new Promise((done) => setTimeout(done, 3000));
        document.querySelector<HTMLElement>('#tab-inbox [data-act=ok]')!.click();
        // Skips the redraw after the click, which inbox.ts measures. Saving begins a little later.
        await new Promise((done) => setTimeout(done, 200));
        worst = 0;
        last = performance.now();
        await new Promise((done) => setTimeout(done, 6000));
        await plm.app.log(`bench ${worst}`);
      }
    })();
  }, TIMES);
  await app.page.context().browser()?.close();
  const [page, back]: number[][] = [[], []];
  await stoodStill(app);
  for (let i = 0; i < TIMES; i++) {
    page!.push(await next());
    back!.push(await stoodStill(app));
  }
  const when = sync ? 'Saving with sync on' : 'Saving while working';
  row60(`  ${when}: the page freezes`, middle(page!));
  row60(`  ${when}: the back end`, middle(back!));
}
