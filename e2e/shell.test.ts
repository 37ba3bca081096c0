import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { DIST } from '../build/build_app.js';
import { KEY_NAMES } from '../src/ai/core/providers.js';
import { tempDir } from '../src/base/fixtures/temp_dir.js';
import type { OfficeState } from '../src/office/core/state.js';
import { openApp, type AppOptions } from './open_app.js';

async function open(options?: AppOptions) {
  const app = await openApp(options);
  onTestFinished(async () => {
    await app.close();
  });
  return app;
}

test('a key and the office survive a restart, and the key is never readable on disk', async () => {
  const app = await open();
  expect(await app.page.evaluate(() => plm.keys.set('gemini', 'AIza-my-secret'))).toBe(true);
  // The office page saves its own state too, so this one is saved last, when the window closes.
  await app.page.evaluate(() => {
    const office = { ...(plm.state.load()?.data as object), marked: 'by the test' };
    addEventListener('beforeunload', () => plm.state.saveNow(JSON.stringify(office)));
  });
  await app.restart();
  const status = await app.page.evaluate(() => plm.keys.status());
  expect(Object.keys(status)).toEqual(KEY_NAMES);
  expect(status.gemini).toBe(true);
  expect(readFileSync(join(app.dataDir, 'vault.json'), 'utf8')).not.toContain('secret');
  expect(await app.page.evaluate(() => plm.state.load())).toMatchObject({
    from: 'file',
    data: { marked: 'by the test' },
  });
});

test('a damaged office opens from its backup, and the damaged file is kept', async () => {
  const dataDir = tempDir();
  writeFileSync(join(dataDir, 'state.json'), '{"team": {"01"');
  writeFileSync(join(dataDir, 'state.bak.json'), '{"marked":"backup"}');
  const app = await open({ dataDir });
  expect(await app.page.evaluate(() => plm.app.info())).toMatchObject({ store: false });
  const kept = readdirSync(dataDir).find((name) => name.startsWith('state.damaged-'));
  expect(readFileSync(join(dataDir, kept!), 'utf8')).toBe('{"team": {"01"');
});

test('if the office and its copy are lost, the owner is told first and can restore a backup', async () => {
  const dataDir = tempDir();
  const file = join(dataDir, 'office.plmbackup');
  const state = {
    settings: { setupDone: true, budget: 1e9 },
    inbox: [{ uid: 'a1', id: '01', task: 'Vases' }],
  };
  const plan = { uid: 's1', agent: '01', task: 'Posts', time: '00:00', freq: 'daily', dow: '1' };
  writeFileSync(file, JSON.stringify({ kind: 'pelmora-backup', state: { ...state, schedules: [plan] } }));
  writeFileSync(join(dataDir, 'state.json'), '{"team": {"01"');
  const { page } = await open({ dataDir, answer: ({ desk }) => (desk === 'openFile' ? [file] : undefined) });
  const reloaded = page.waitForEvent('load');
  await page.getByRole('button', { name: 'Restore from a backup' }).click();
  await reloaded;
  await page.locator('#settings').getByRole('button', { name: 'Close' }).click();
  await page.getByRole('button', { name: 'Take a look' }).click();
  await page.getByRole('button', { name: 'Yes, let it run' }).click();
  const saved = () => page.evaluate(() => plm.state.load()?.data as OfficeState);
  await expect.poll(async () => (await saved()).schedules[0]).not.toHaveProperty('restored');
  expect(await saved()).toMatchObject({ settings: { budget: 20 }, inbox: [{ task: 'Vases' }] });
});

test('a second start on the same data folder ends at once without an error', async () => {
  const app = await open();
  const second = spawn(process.execPath, [join(DIST, 'shell', 'back', 'main.js')], {
    env: { ...process.env, PELMORA_TEST: '1', PELMORA_DATA: app.dataDir },
  });
  expect(await once(second, 'exit')).toEqual([0, null]);
  expect(await app.page.evaluate(() => plm.app.info())).toMatchObject({ packaged: false });
  await app.page.evaluate(() => plm.app.log('still here'));
  expect(readFileSync(join(app.dataDir, 'pelmora.log'), 'utf8')).toContain('still here');
});

test('the office page cannot be replaced by another address', async () => {
  const app = await open();
  for (const address of ['about:blank', 'ftp://example.com/a', 'https://example.com/', 'blob:'])
    await app.page.evaluate((to) => {
      location.href = to === 'blob:' ? URL.createObjectURL(new Blob(['x'], { type: 'text/html' })) : to;
    }, address);
  await app.page.evaluate(() => history.back());
  await new Promise((done) => setTimeout(done, 1000));
  expect(await app.page.locator('#tabs').count()).toBe(1);
  expect(app.asked).toMatchObject([{ desk: 'open', options: 'https://example.com/' }]);
});
