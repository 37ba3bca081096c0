import { expect, test } from 'vitest';
import { ownersApp } from './owner.js';

test('a new owner connects a key and the team does its first five pieces', async () => {
  const { app, services } = await ownersApp();
  const { page } = app;
  const setup = page.locator('#setupBox');
  await setup.getByRole('radio', { name: 'Online store' }).check();
  await setup.getByLabel('Business name').fill('Juniper & Oak');
  await setup.getByRole('button', { name: 'Next' }).click();
  await setup.getByText('Juniper & Oak').first().waitFor();
  await setup.getByRole('button', { name: 'Connect my AI' }).click();

  const next = setup.getByRole('button', { name: 'Next' });
  services.next('gemini', 'wrong key');
  await setup.getByLabel('Paste your Gemini key here').fill('AIza-a-key-with-a-typo-in-it');
  await setup.getByText('Check that you copied the whole key').waitFor();
  expect(await next.isDisabled()).toBe(true);
  await setup.getByRole('radio', { name: 'Use Claude' }).check();
  await setup.getByLabel('Paste your Claude key here').fill('sk-ant-a-good-long-key-0123');
  await setup.getByText('✓ Connected.').waitFor();
  await next.click();
  await setup.getByRole('button', { name: 'Start my team' }).click();

  const about = page.getByRole('dialog', { name: 'About your business' });
  await about.getByLabel('What you do, where, and for whom').fill('We make oak toys.');
  expect(services.requests.filter(({ body }) => body.system)).toEqual([]);
  await about.getByRole('button', { name: 'Save' }).click();

  await page.getByText('Your team is on it: 5 starter pieces are being made.').waitFor();
  await page.locator('#unread').getByText('5').waitFor();
  const requests = services.requests.filter(({ path, body }) => path === '/v1/messages' && body.system);
  expect(requests.filter(({ body }) => /Juniper & Oak[^]*oak toys/.test(String(body.system)))).toHaveLength(
    5,
  );

  // After a restart, the key is still there and setup doesn't open again.
  await app.restart();
  await app.page.getByRole('tab', { name: 'Inbox' }).click();
  await app.page.getByRole('listitem').filter({ hasText: 'Policy & FAQ Writer' }).waitFor();
  expect(await app.page.locator('.modal:visible').count()).toBe(0);
});
