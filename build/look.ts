import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { openApp } from '../e2e/open_app.js';
import { startServices } from '../e2e/services/services.js';
import { ROOT } from './build_app.js';
import { demoFolder } from './demo/folder.js';
import { demoPrinters } from './demo/printers.js';
import { buildIfStale } from './fresh.js';
import { installChromium } from './install_chromium.js';
import { NEW_OFFICE, SCREENS } from './screens.js';

const ORDERS = join(ROOT, 'src/money/fixtures/orders/EtsySoldOrderItems2025-9.csv');
const USAGE = `npm run look -- NAME [FILE.png] [WIDTHxHEIGHT]

Saves a picture of one screen of the sample office (1440x900 unless you say otherwise).
Names: ${Object.keys(SCREENS).join(', ')}`;

const [name = '', ...rest] = process.argv.slice(2);
const go = Object.hasOwn(SCREENS, name) ? SCREENS[name] : undefined;
if (!go) {
  console.log(USAGE);
  process.exit(name ? 1 : 0);
}
const size = rest.find((a) => /^\d+x\d+$/.test(a)) ?? '1440x900';
const [width, height] = size.split('x').map(Number);
const file = resolve(rest.find((a) => a !== size) ?? `${name}.png`);

await installChromium();
await buildIfStale();
const dataDir = await mkdtemp(join(tmpdir(), 'pelmora-look-'));
const services = await startServices({ pace: 500 });
const env = NEW_OFFICE.includes(name) ? {} : await demoFolder(dataDir, false);
const printers = await demoPrinters(dataDir);
/** Stands in for the owner: when a file dialog opens, an Etsy orders file is picked. */
const answer = ({ desk }: { desk: string }) => (desk === 'openFile' ? [ORDERS] : undefined);
const app = await openApp({ dataDir, services, answer, env: { ...env, ...printers.env } });
try {
  const { page } = app;
  page.setDefaultTimeout(15_000);
  await page.setViewportSize({ width, height });
  await go(page);
  // Waits for fonts and pictures that the screen has only just requested.
  await page.evaluate(() => document.fonts.ready);
  await page.waitForTimeout(400);
  await page.screenshot({ path: file });
  console.log(file);
} finally {
  await app.close();
  await printers.close();
  await services.close();
  // The browser may still be writing its last files. Unlike rmSync, `rm` lists the folder again for each retry, so it
  // deletes them too.
  await rm(dataDir, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
}
// A stand-in service may still have a delayed answer pending, which would keep this process running.
process.exit();
