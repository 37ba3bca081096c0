import { once } from 'node:events';
import { existsSync, mkdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { tempDir } from '../src/base/fixtures/temp_dir.js';
import type { OfficeState } from '../src/office/core/state.js';
import { openApp, type App } from './open_app.js';
import { startServices, type Services } from './services/services.js';

async function play(): Promise<Services> {
  const services = await startServices();
  onTestFinished(() => services.close());
  return services;
}

async function open(services: Services, dataDir = tempDir()): Promise<App> {
  const app = await openApp({ dataDir, services });
  onTestFinished(async () => {
    await app.close();
  });
  return app;
}

/** Writes a file with an old modification time, because sync leaves out files that have just changed. */
function write(path: string, bytes: string | Buffer): void {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, bytes);
  utimesSync(path, 1_700_000_000, 1_700_000_000);
}

const settings = (page: Page) => page.locator('#syncSet');
const office = (dir: string) => JSON.parse(readFileSync(join(dir, 'state.json'), 'utf8')) as OfficeState;

async function openSettings(page: Page): Promise<void> {
  await page.locator('#settingsBtn').click();
  await settings(page).scrollIntoViewIfNeeded();
}

/** Connects two offices as an owner would, and returns the sync code. */
async function pair(first: App, second: App): Promise<string> {
  await openSettings(first.page);
  await settings(first.page).getByText('Sync this PC').click();
  await settings(first.page).getByRole('button', { name: "I don't have the code" }).click();
  await settings(first.page).getByText('Up to date').waitFor();
  await settings(first.page).getByRole('button', { name: 'Show sync code' }).click();
  const shown = settings(first.page).locator('.sync-code');
  await shown.waitFor();
  const code = (await shown.textContent())!;
  await first.page.locator('#cancelSet').click();

  await second.page.getByText('Already use Pelmora on another computer?').click();
  await second.page.getByPlaceholder('ABCDE-12345-…').fill(code);
  const loaded = second.page.waitForEvent('load');
  await second.page.getByRole('button', { name: 'Bring over my office' }).click();
  await loaded;
  return code;
}

test('a result made in the first office appears in the second after Sync now', async () => {
  const services = await play();
  const firstDir = tempDir();
  writeFileSync(join(firstDir, 'state.json'), JSON.stringify({ settings: { setupDone: true } }));
  const first = await open(services, firstDir);
  await first.page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await first.page.reload();
  const second = await open(services);
  const code = await pair(first, second);
  // Keys aren't synced, so the second office asks for one.
  await second.page.getByText('Add an AI key, so that your agents can work.').waitFor();
  await second.page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await second.page.reload();
  // On a busy computer, the office may be synced automatically before "Sync now" is clicked.
  const loaded = second.page.waitForEvent('load');

  await first.page.locator('#agentSel').selectOption('02');
  await first.page.locator('#task').fill('Quote the Brightwater kitchen.');
  await first.page.locator('#send').click();
  await first.page.locator('#unread').getByText('1').waitFor();
  await openSettings(first.page);
  await settings(first.page).getByRole('button', { name: 'Sync now' }).click();
  await settings(first.page).getByRole('button', { name: 'Sync now', disabled: false }).waitFor();
  await expect.poll(() => first.page.locator('#syncSet [aria-busy=true]').count()).toBe(0);

  await openSettings(second.page);
  await settings(second.page).getByRole('button', { name: 'Sync now' }).click();
  await loaded;
  // If it was synced automatically, Settings is still open and would block a real click.
  await second.page.getByRole('tab', { name: 'Inbox' }).dispatchEvent('click');
  await second.page.locator('[role=tabpanel]:visible').getByText('Quote the Brightwater kitchen.').waitFor();

  const seen = services.requests.filter(({ path }) => path.startsWith('/sync/'));
  const text = seen
    .map(({ path, headers, raw }) => path + JSON.stringify(headers) + raw.toString('latin1'))
    .join();
  expect(text.length).toBeGreaterThan(2000);
  for (const secret of ['Brightwater', 'kitchen', 'Quote', code, code.replaceAll('-', '')])
    expect(text).not.toContain(secret);

  // With a server that never answers, quitting takes about four seconds longer. Waiting for its answer would take 20.
  // The first office shows how long this computer usually takes to quit.
  const timeToQuit = async (app: App) => {
    const began = Date.now();
    await app.close();
    return Date.now() - began;
  };
  const usual = await timeToQuit(first);
  services.always('maker', { silent: true });
  expect(await timeToQuit(second)).toBeLessThan(usual + 15_000);
});

async function joinOffice(first: App, second: App): Promise<void> {
  const code = await first.page.evaluate(async () => {
    await plm.sync.startOver();
    await plm.sync.now();
    const answer = await plm.sync.code();
    return answer.ok ? answer.code : '';
  });
  const loaded = second.page.waitForEvent('load');
  // The call fails, because the page is reloaded when the other office arrives.
  second.page.evaluate((typed) => plm.sync.join(typed), code).catch(() => {});
  await loaded;
}

test('a sale of one computer appears in the open shop of the other', async () => {
  const services = await play();
  const dir = tempDir();
  writeFileSync(join(dir, 'state.json'), JSON.stringify({ settings: { setupDone: true } }));
  const first = await open(services, dir);
  const second = await open(services);
  await joinOffice(first, second);
  const sell = { ref: 'Market day', items: [{ name: 'Vase', total: 20 }] };
  await second.page.evaluate('void PLM_SHOP.open("orders")');
  for (const { page } of [second, first]) {
    await page.evaluate((form) => plm.z48.call('z48:money:order_save', form), sell);
    await page.evaluate(() => plm.sync.now());
  }
  await second.page.evaluate(() => plm.sync.now());
  await expect.poll(() => second.page.locator('.order-card').count()).toBe(2);
});

test('two offices end up the same after lost connections, a crash and weeks apart', async () => {
  const services = await play();
  const firstDir = tempDir();
  writeFileSync(
    join(firstDir, 'state.json'),
    JSON.stringify({ settings: { setupDone: true }, inbox: [item('one', 1), item('two', 2)] }),
  );
  let first = await open(services, firstDir);
  let second = await open(services);
  const secondDir = second.dataDir;
  await joinOffice(first, second);
  const sync = (app: App) => app.page.evaluate(() => plm.sync.now());
  write(join(second.documents, 'Pelmora', 'old.md'), 'old');
  await sync(second);
  await second.close();

  // The upload of a large file is interrupted several times, then the application is killed.
  const video = Buffer.alloc(30_000_000, 'frames of a spinning lamp ');
  for (let at = 0; at < video.length; at += 1_000_000) video.writeUInt32LE(at, at);
  write(join(first.documents, 'Pelmora', 'Videos', 'spin.mp4'), video);
  let pieces = 0;
  let enough = () => {};
  const cutOff = new Promise<void>((done) => (enough = done));
  services.always('maker', ({ method, path }) => {
    if (method !== 'PUT' || !path.includes('/blob/') || ++pieces <= 3) return undefined;
    if (pieces > 6) enough();
    return { lost: 'before' };
  });
  void sync(first).catch(() => {});
  await cutOff;
  const ended = once(first.process, 'exit');
  first.process.kill('SIGKILL');
  await ended;
  services.always('maker', null);

  // Three weeks pass on the first computer. Meanwhile, the second one's office is edited offline.
  const edit = (dir: string, change: (state: OfficeState) => void) => {
    const state = office(dir);
    change(state);
    writeFileSync(join(dir, 'state.json'), JSON.stringify(state));
  };
  for (let week = 0; week < 3; week++) {
    edit(firstDir, ({ inbox }) => inbox.unshift(item(`week ${week}`, 10 + week)));
    if (week === 1) edit(firstDir, (state) => (state.inbox = state.inbox.filter(({ uid }) => uid !== 'one')));
    if (week === 1) rmSync(join(first.documents, 'Pelmora', 'old.md'), { force: true });
    first = await open(services, firstDir);
    await sync(first);
    await first.close();
  }
  edit(secondDir, ({ inbox }) => inbox.unshift(item('from the old one', 5)));
  second = await open(services, secondDir);
  await sync(second);
  first = await open(services, firstDir);
  await sync(first);

  for (const dir of [firstDir, secondDir])
    expect(office(dir).inbox.map(({ uid }) => uid)).toEqual([
      'week 2',
      'week 1',
      'week 0',
      'from the old one',
      'two',
    ]);
  expect(readFileSync(join(second.documents, 'Pelmora', 'Videos', 'spin.mp4')).equals(video)).toBe(true);
  for (const app of [first, second]) expect(existsSync(join(app.documents, 'Pelmora', 'old.md'))).toBe(false);
});

function item(uid: string, at: number) {
  return { uid, id: '02', task: uid, files: [], text: `The ${uid}.`, at };
}
