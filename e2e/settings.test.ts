import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { OfficeState } from '../src/office/core/state.js';
import { ownersApp } from './owner.js';

const office = (name: string) => ({
  settings: { setupDone: true, biz: { type: 'contractor', name } },
  starterDone: true,
});

test('one Save stores the keys typed on two tabs, and a change of business renews the team', async () => {
  const { app } = await ownersApp(office('Brightline'));
  const settings = app.page.locator('#settings');
  const save = settings.getByRole('button', { name: 'Save', exact: true });
  await save.click();
  await settings.getByText('Paste at least one AI key to let your agents work.').waitFor();

  await settings.getByRole('tab', { name: 'Claude' }).click();
  await settings.getByLabel('Claude API key').fill('sk-ant-one');
  await settings.getByRole('tab', { name: 'Grok' }).click();
  await settings.getByLabel('Grok API key').fill('xai-two');
  await settings.getByRole('tab', { name: 'Claude ✓' }).waitFor();
  await settings.getByLabel('Main provider').selectOption('grok');
  await settings.getByLabel('Business type').selectOption('printing3d');
  await settings.getByLabel('Monthly limit').fill('');
  await save.click();
  await app.page.getByText('Settings saved.').waitFor();

  expect(await app.page.evaluate(() => plm.keys.status())).toMatchObject({ anthropic: true, grok: true });
  await app.close();
  const state = app.saved<OfficeState>('state.json');
  expect(state.settings).toMatchObject({ provider: 'grok', budget: 20, biz: { name: 'Brightline' } });
  expect(state.team['04']).toMatchObject({ name: '3D Designer', t3d: true });
});

test('restoring a backup replaces the office but keeps its keys and check-in', async () => {
  let file = '';
  const { app } = await ownersApp(
    { ...office('Before'), stats: { first: 1000, delivered: 3 }, review: { done: true, asked: 1, at: 5 } },
    ({ desk }) => (desk === 'saveFile' ? file : desk === 'openFile' ? [file] : undefined),
  );
  file = join(app.documents, 'office.plmbackup');
  await app.page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-one'));
  const addPart = (name: string) =>
    app.page.evaluate((name) => plm.z48.call('z48:money:stock_save', 'parts', { name }), name);
  const shop = () =>
    app.page.evaluate(() => plm.z48.call('z48:money:state') as Promise<{ parts: { name: string }[] }>);
  await addPart('Magnet');
  await app.page.reload();
  const settings = app.page.locator('#settings');
  await app.page.locator('#settingsBtn').click();
  await settings.getByRole('button', { name: 'Back up my office' }).click();
  await settings.getByText(`Backup saved: ${file}`).waitFor();
  await addPart('Later');
  const backup = JSON.parse(readFileSync(file, 'utf8')) as { state: OfficeState };
  expect(backup.state.settings.biz.name).toBe('Before');

  await settings.getByLabel('Business name').fill('After');
  await settings.getByRole('button', { name: 'Save', exact: true }).click();
  await app.page.getByText('Settings saved.').waitFor();
  await app.page.locator('#settingsBtn').click();
  await settings.getByRole('button', { name: 'Restore from a backup' }).click();
  const reloaded = app.page.waitForEvent('load');
  await app.page.getByRole('button', { name: 'Replace my office' }).click();
  await reloaded;
  await app.page.locator('#settingsBtn').click();
  await expect.poll(() => settings.getByLabel('Business name').inputValue()).toBe('Before');
  expect(await app.page.evaluate(() => plm.keys.status())).toMatchObject({ anthropic: true });
  expect((await shop()).parts.map(({ name }) => name)).toEqual(['Magnet']);
  expect(await app.page.evaluate(() => plm.state.load()?.data)).toMatchObject({
    stats: { first: 1000 },
    review: { done: true, asked: 1 },
  });
});
