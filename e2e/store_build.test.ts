import { createHash } from 'node:crypto';
import { copyFileSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { tempDir } from '../src/base/fixtures/temp_dir.js';
import { openApp } from './open_app.js';

const KEY = `sk-ant-${'aB3'.repeat(12)}`;

const OFFICE = {
  settings: { setupDone: true, biz: { type: 'ecommerce', name: 'Juniper & Oak' } },
  team: { '01': { name: 'Robin' } },
  inbox: [
    {
      uid: 'reply001',
      id: '01',
      task: 'Answer Emma',
      files: [],
      text: `Your key is ${KEY}.`,
      at: Date.now() - 60_000,
      status: 'new',
    },
  ],
};

const print = (dir: string) =>
  (readdirSync(dir, { recursive: true }) as string[])
    .filter((name) => statSync(join(dir, name)).isFile())
    .map((name) => [
      name,
      createHash('sha1')
        .update(readFileSync(join(dir, name)))
        .digest('hex'),
    ]);

test('the Store build brings over the downloaded office and says where updates come from', async () => {
  const dir = tempDir();
  const old = join(dir, 'old');
  const dataDir = join(dir, 'package', 'Pelmora');
  const photo = join('Library photos', `${'0f'.repeat(32)}.png`);
  mkdirSync(join(old, 'Library photos'), { recursive: true });
  writeFileSync(join(old, 'state.json'), JSON.stringify(OFFICE));
  writeFileSync(join(old, photo), 'picture');

  // A downloaded Pelmora has saved a key on the same account. On Windows, the file "Local State" is needed to decrypt
  // it.
  const download = await openApp({ dataDir: old });
  await download.page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-mine'));
  await download.close();
  writeFileSync(join(old, 'Local State'), '{}');
  mkdirSync(dataDir, { recursive: true });
  copyFileSync(join(old, 'seal.key'), join(dataDir, 'seal.key'));
  const before = print(old);

  const app = await openApp({
    dataDir,
    env: {
      PLM_TEST_STORE: '1',
      PLM_TEST_STORE_ROOT: join(dir, 'package'),
      PLM_TEST_STORE_OLD: old,
      PLM_TEST_STORE_RELAUNCH: '1',
    },
  });
  onTestFinished(async () => {
    await app.close();
  });
  const first = app.page;
  const offer = first.getByRole('dialog', { name: 'Bring over your office?' });
  await offer.getByText('Your business: Juniper & Oak').waitFor();
  await offer.getByRole('button', { name: 'Bring over my office' }).click();
  await vi.waitFor(() => expect(app.page).not.toBe(first), { timeout: 120_000, interval: 100 });

  const { page } = app;
  await page.getByText('Your office from the downloaded version is here.').waitFor();
  expect(await page.evaluate(() => plm.keys.status())).toMatchObject({ anthropic: true });
  expect(readFileSync(join(dataDir, photo), 'utf8')).toBe('picture');
  expect(print(old)).toEqual(before);

  await page.getByRole('tab', { name: 'Inbox' }).click();
  await page.getByRole('button', { name: 'Report', exact: true }).click();
  await page.getByLabel("What's wrong?").fill('It shows a key.');
  await page.getByRole('button', { name: 'Email it to us' }).click();
  await page.getByText('Your email app should open with the report filled in.').waitFor();
  const link = String(app.asked.find(({ desk }) => desk === 'open')?.options);
  expect(new URL(link).searchParams.get('body')).toContain('Your key is [removed].');
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByText('Updates come from the Microsoft Store.').waitFor();
  expect(await page.getByRole('button', { name: 'Check for updates' }).count()).toBe(0);
});
