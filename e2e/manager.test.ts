import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { demoOffers } from '../build/demo/offers.js';
import { demoShop } from '../build/demo/shop.js';
import { tempDir } from '../src/base/fixtures/temp_dir.js';
import { openApp } from './open_app.js';
import { startServices } from './services/services.js';

/** Opens Pelmora with the sample shop, whose newest order contains two personalization codes. */
async function shopsApp() {
  const dataDir = tempDir();
  const save = (name: string, value: unknown) => writeFileSync(join(dataDir, name), JSON.stringify(value));
  save('money.json', demoShop());
  save('personalize.json', demoOffers());
  save('state.json', { settings: { setupDone: true, biz: { type: 'printing3d', name: 'Juniper & Oak' } } });
  const services = await startServices();
  onTestFinished(() => services.close());
  const app = await openApp({ dataDir, services });
  onTestFinished(async () => {
    await app.close();
  });
  await app.page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await app.page.reload();
  return { app, services, dataDir };
}

const tab = (page: Page, name: string) => page.getByRole('tab', { name }).click();
const confirm = (page: Page) => page.locator('#confirmYes').click();

test('a plan becomes print files, a product with its listing, and no buyer is named to an AI', async () => {
  const { app, services, dataDir } = await shopsApp();
  const { page } = app;
  const box = page.locator('#bizBox');
  await page.locator('#agentSel').selectOption({ label: '+ Business Manager (free, turn on)' });
  await page.getByRole('button', { name: 'Turn on', exact: true }).click();
  await box.getByLabel('Morning plan at').fill('08:50');
  await box.getByRole('button', { name: 'Turn on Business Manager' }).click();
  await box.getByText('joined your team').waitFor();
  await box.getByLabel('Your idea').fill('12');
  await box.getByRole('button', { name: 'Start' }).click();
  await box.getByText('Type the product in a few words first.').waitFor();
  await box.getByRole('button', { name: "Make today's plan now" }).click();

  await tab(page, 'Inbox');
  const jobs = page.locator('.plan-jobs > li');
  await jobs.first().waitFor();
  const order = () =>
    (JSON.parse(readFileSync(join(dataDir, 'money.json'), 'utf8')) as ReturnType<typeof demoShop>).orders.at(
      -1,
    )!;
  const theo = jobs.filter({ hasText: 'Theo' });
  await theo.getByRole('button').dblclick();
  await theo.getByRole('button', { name: 'Show file' }).waitFor();
  // The order has a second piece, so it isn't ready yet.
  expect(order().status).toBe('new');
  await jobs.filter({ hasText: 'Ava' }).getByRole('button').click();
  await jobs.filter({ hasText: 'Ava' }).getByText('Done').waitFor();
  expect(order().status).toBe('file');
  // Theo's keychain is red and Ava's blue, so each is a plate of its own.
  expect(order().file!.plates).toHaveLength(2);

  const panda = jobs.filter({ hasText: 'Red panda' });
  await panda.getByRole('button').click();
  await page.locator('#confirmNo').click();
  await panda.getByRole('button').click();
  await confirm(page);
  const card = page.locator('.entry', { has: page.locator('.product-design') });
  await card.getByRole('button', { name: 'Open listing' }).waitFor();
  await card.getByRole('button', { name: 'Make the print file' }).click();
  await card.getByRole('button', { name: 'Make photos' }).click();
  // Without the owner's consent, the photo AI isn't downloaded.
  await page.locator('#confirmNo').click();
  // If Pelmora is closed during a job, the job can be started again.
  await card.getByText('Taking photos…').waitFor();
  await app.restart();
  await tab(app.page, 'Inbox');
  await app.page.getByRole('button', { name: 'Make photos' }).waitFor();

  const office = app.saved<{
    biz: { used: number };
    schedules: { agent: string; biz: string; time: string; freq: string }[];
    inbox: {
      kind?: string;
      kindNote?: string;
      model?: { stl: string };
      biz?: { jobs?: { file?: { stl: string } }[] };
    }[];
  }>('state.json');
  const files = office.inbox.flatMap(({ model, biz }) => [
    model?.stl,
    ...(biz?.jobs ?? []).map(({ file }) => file?.stl),
  ]);
  const stls = files.filter((file) => file !== undefined);
  expect(stls).toHaveLength(3);
  for (const stl of stls) expect(readFileSync(stl).length).toBeGreaterThan(10_000);
  expect(office.inbox.some(({ kindNote }) => kindNote === 'listing')).toBe(true);
  expect(office.schedules.map(({ biz, freq, time }) => [biz, freq, time])).toEqual([
    ['plan', 'daily', '08:50'],
    ['week', 'weekly', '09:05'],
  ]);
  // The jobs so far: two order files, a product, its print file and its photos.
  expect(office.biz.used).toBe(5);

  const sent = services.requests.map(({ raw }) => raw.toString()).join('\n');
  for (const { buyer } of demoShop().orders) expect(sent).not.toContain(buyer);
  expect(sent).not.toMatch(/Theo|\bAva\b|9400 1118|before Friday/);
});
