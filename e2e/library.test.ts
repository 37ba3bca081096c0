import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { unzipEntry } from '../src/base/back/unzip.js';
import { ownersApp } from './owner.js';

test('the first minutes: a name keychain from the Library, with a name typed, becomes a print file', async () => {
  const { app } = await ownersApp({ settings: { setupDone: true } });
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  await page.locator('#libTopBtn').click();
  await page.locator('#wlTabs [data-tab="p:gifts"]').waitFor();
  await page.keyboard.type('name keychian');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');

  // The text of the name field is selected, so typing replaces it.
  const name = page.locator('.wl-params').getByLabel('Name', { exact: true });
  await name.waitFor();
  await expect.poll(() => name.evaluate((field) => field === document.activeElement)).toBe(true);
  await page.keyboard.type('Mila');
  const print = page.locator('#wsSlicerBtn');
  await print.click();
  await page.locator('#wspNone').waitFor();
  await page.locator('#wspCancel').click();

  const file = (title: string) => {
    const path = join(app.documents, 'Pelmora', 'Print files', `${title}.3mf`);
    return unzipEntry(readFileSync(path), '3D/3dmodel.model')!;
  };
  const first = file('Name keychain');
  await page.locator('#wsUndo').click();
  await expect.poll(() => name.inputValue()).not.toBe('Mila');
  await page.locator('#wsRedo').click();
  await expect.poll(() => name.inputValue()).toBe('Mila');
  await print.click();
  await page.locator('#wspNone').waitFor();
  // The first file already contained the text that was typed just before.
  expect(file('Name keychain (2)').equals(first)).toBe(true);
  await page.locator('#wspCancel').click();

  // Pressing a button ends the editing of the width. The new size may add a line above the button, which must not
  // move the button away before the click is complete.
  const width = page.locator('.measures').getByLabel('Width');
  await width.fill('90');
  await page.getByRole('button', { name: 'Duplicate' }).click({ delay: 90 });
  await expect.poll(() => page.locator('#wsParts li').count()).toBe(2);
  expect(await width.inputValue()).toBe('90');
});
