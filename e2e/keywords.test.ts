import { expect, test } from 'vitest';
import { teamFrom } from '../src/office/core/defaults.js';
import { ownersApp } from './owner.js';

const SHOP = {
  settings: { setupDone: true, biz: { type: 'printing3d', name: 'Juniper & Oak' } },
  team: teamFrom('printing3d'),
};

test('phrases with their numbers become a listing that can be edited and copied', async () => {
  const { app, services } = await ownersApp(SHOP);
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  await page.locator('#agentSel').selectOption('08');
  await page.getByRole('button', { name: 'Keyword and price research' }).click();
  const box = page.locator('#kwBox');
  const press = (name: string) => box.getByRole('button', { name, exact: true }).click();
  await box.getByLabel('What are you selling?').fill('ab');
  await press("Next: Etsy's numbers");
  await box.getByText("Type what you're selling first").waitFor();
  await box.getByLabel('What are you selling?').fill('red panda fidget');
  await box.getByLabel('Words a buyer might type').fill('red panda fidget\nred panda toy');
  await press("Next: Etsy's numbers");

  const searches = box.getByLabel('Searches for red panda toy');
  await searches.fill('abc');
  await press('See results');
  await box.getByText("Some numbers can't be read.").waitFor();
  await searches.fill('400');
  await box.getByLabel('Listings for red panda toy').fill('1k');
  await box.getByText('Strong').waitFor();
  // Reloads the page, as happens after a crash or a sync. What was typed must still be there.
  await page.reload();
  await page.locator('#agentSel').selectOption('08');
  await page.getByRole('button', { name: 'Keyword and price research' }).click();
  await press('See results');
  await box.getByText('Live Research is off').waitFor();
  await press('Write my listing');
  await box.getByText("Prices weren't checked online.").waitFor();
  await press('Back');
  await press('Turn on Live Research');
  await page.locator('#rsKey').fill('pplx-test');
  await page.locator('#rsSet').getByRole('button', { name: 'Test' }).click();
  await page.getByText('Key works. Click Save to turn Live Research on.').waitFor();
  await page.locator('#saveSet').click();
  await page.getByRole('button', { name: 'Keyword and price research' }).click();
  await box.getByText('Checked online').waitFor();
  await press('Write my listing');
  await box.getByText('Price estimate: ').waitFor();
  await box.getByRole('textbox', { name: 'Title' }).fill('x'.repeat(150));
  await box.getByText('10 characters too long for Etsy.').waitFor();
  await box.getByRole('button', { name: 'Remove tag desk decoration' }).click();
  await page.keyboard.type('Panda/Gift');
  await page.keyboard.press('Enter');
  await box.getByText('Added as "panda gift".').waitFor();
  expect(services.requests.filter(({ raw }) => raw.includes('Listing tool'))).toHaveLength(2);

  await press('Done');
  await page.getByRole('tab', { name: 'Inbox' }).click();
  await page.getByText('Etsy listing: red panda fidget').first().waitFor();
});
