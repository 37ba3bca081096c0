import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ownersApp } from './owner.js';

test('a newcomer gets from the offer to a print file, by the guide or by their own clicks', async () => {
  const { app } = await ownersApp({ settings: { setupDone: true, guide: { state: 'offered', at: 1 } } });
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  const title = (words: string) => page.locator('#obTitle', { hasText: words }).waitFor();
  const guide = () => page.locator('#obTip').isVisible();

  await page.getByRole('button', { name: 'Show me how', exact: true }).click();
  await page.locator('#obPrinter').selectOption({ label: 'Prusa MINI' });
  await page.keyboard.press('Escape');
  await page.getByText('Guide closed.').waitFor();
  expect(await guide()).toBe(false);

  await page.locator('#settingsBtn').click();
  await page.getByRole('button', { name: 'Show me how to make my first print' }).click();
  await page.locator('#obPrinter').selectOption({ label: 'Prusa MINI' });
  await page.getByRole('button', { name: 'Next' }).click();
  await title('Open the Library');
  // The owner's own clicks count as much as the guide's button.
  await page.locator('#libTopBtn').click();
  await title('Pick a design');
  await page.locator('[data-id=name_keychain]').click();
  await title('Make it yours');
  await page.keyboard.type('Mila');
  await page.keyboard.press('Enter');
  await page.getByText('Nice! Your design changes in a moment.').waitFor();

  // A design that was thrown away is picked again.
  await page.getByRole('button', { name: 'Close editor' }).click();
  await page.locator('#wsDiscard').click();
  await title('Pick a design');
  await page.getByText('Your design was closed.').waitFor();
  await page.getByRole('button', { name: 'Open it for me' }).or(page.locator('#wsTopLib')).first().click();
  await page.getByRole('button', { name: 'Use the Name keychain' }).click();
  await title('Make it yours');

  await page.locator('.ob-acts').getByRole('button', { name: 'Next' }).click();
  await page.getByRole('button', { name: 'Do it for me' }).click();
  await title('Your print file is saved');
  await page.locator('.ob-acts').getByRole('button', { name: 'Next' }).click();
  await page.getByText('PrusaSlicer').waitFor();
  await page.getByRole('button', { name: 'Finish' }).click();
  expect(await guide()).toBe(false);
  expect(readdirSync(join(app.documents, 'Pelmora', 'Print files'))).toEqual(['Name keychain.3mf']);
  expect(await page.evaluate(() => localStorage.getItem('plm.printer'))).toBe('4');
});
