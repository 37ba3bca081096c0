import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { openApp } from '../../e2e/open_app.js';
import { startServices } from '../../e2e/services/services.js';

const REST = 10_000;
/** How long the load is measured while agents walk, in milliseconds. They walk a little longer than that. */
const WALK = 3000;
const WALKERS = ['01', '06', '08', '15'];
const PICTURES = 300;

export interface RoomWork {
  /** The processor load while nobody walks. */
  resting: Share;
  working: Share;
  /** Milliseconds between two frames while agents walk, sorted. */
  pictures: number[];
}

/** The load in percent of one processor core, for the page itself and for the browser that draws it. */
export interface Share {
  page: number;
  drawing: number;
}

export async function roomWork(dataDir: string): Promise<RoomWork> {
  writeFileSync(join(dataDir, 'state.json'), JSON.stringify({ settings: { setupDone: true } }));
  const services = await startServices();
  const app = await openApp({ dataDir, services });
  try {
    await app.page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-bench'));
    await app.page.reload();
    const { page } = app;
    await page.locator('#agentSel').selectOption(WALKERS[0]!);
    await page.waitForTimeout(2000);
    const resting = await coreShare(page, REST);
    for (const id of WALKERS) {
      await page.locator('#agentSel').selectOption(id);
      await page.locator('#task').fill('Write to the school.');
      await page.locator('#send').click();
    }
    await page
      .locator('.working .tag', { hasText: 'Bringing it to you' })
      .nth(WALKERS.length - 1)
      .waitFor();
    const working = await coreShare(page, WALK);
    return { resting, working, pictures: await pictureTimes(page) };
  } finally {
    await app.close();
    await services.close();
  }
}

async function coreShare(page: Page, ms: number): Promise<Share> {
  const browser = await page.context().browser()!.newBrowserCDPSession();
  const used = async (kind: string) => {
    const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
    return processInfo.filter(({ type }) => type === kind).reduce((sum, { cpuTime }) => sum + cpuTime, 0);
  };
  const before = [await used('renderer'), await used('GPU')] as const;
  const from = performance.now();
  await page.waitForTimeout(ms);
  const percent = 100_000 / (performance.now() - from);
  return {
    page: ((await used('renderer')) - before[0]) * percent,
    drawing: ((await used('GPU')) - before[1]) * percent,
  };
}

function pictureTimes(page: Page): Promise<number[]> {
  return page.evaluate(async (count) => {
    const drawn: number[] = [];
    while (drawn.length <= count) drawn.push(await new Promise(requestAnimationFrame));
    return drawn
      .slice(1)
      .map((now, i) => now - drawn[i]!)
      .sort((a, b) => a - b);
  }, PICTURES);
}
