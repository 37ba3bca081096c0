import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './open_app.js';

/**
 * The design kit's example dialog redraws itself every second, because real dialogs are redrawn while they are in
 * use.
 */
let app: App;
beforeAll(async () => {
  app = await openApp();
  await app.page.evaluate(() => (location.hash = 'kit'));
  await app.page.reload();
  await app.page.getByRole('button', { name: 'Open a screen with tabs' }).click();
});
afterAll(() => app.close());

const focused = () => app.page.evaluate(() => document.activeElement?.textContent);

test('text that is being typed in a large dialog survives a redraw', async () => {
  const { page } = app;
  await page.getByRole('tab', { name: 'Products' }).click();
  const name = page.getByRole('textbox', { name: 'Name', exact: true });
  const price = page.getByLabel('Usual price');
  await name.fill('');
  await name.pressSequentially('Moon lamp, large', { delay: 150 });
  await price.fill('');
  await price.pressSequentially('12.50', { delay: 400 });
  expect(await name.inputValue()).toBe('Moon lamp, large');
  expect(await price.inputValue()).toBe('12.50');

  await page.getByRole('tab', { name: 'Orders' }).click();
  await page.getByRole('tab', { name: 'Products' }).click();
  expect(await name.inputValue()).toBe('Moon lamp, large');
  await page.getByRole('tab', { name: 'Flexi dragon' }).click();
  expect(await name.inputValue()).toBe('Flexi dragon');
});

test('a rejected form moves the focus to the field with the error', async () => {
  const { page } = app;
  const price = page.getByLabel('Usual price');
  await price.fill('');
  await page.getByRole('button', { name: 'Save product' }).click();
  expect(await price.evaluate((field) => field === document.activeElement)).toBe(true);
  expect(await price.getAttribute('aria-invalid')).toBe('true');
});

test('a side panel and a sheet give the focus back to what opened them', async () => {
  const { page } = app;
  await page.getByRole('tab', { name: 'Orders' }).click();
  await page.getByRole('button', { name: 'Open', exact: true }).last().press('Enter');
  const panel = page.getByRole('region', { name: 'Order #655102' });
  await panel.waitFor();
  expect(await focused()).toContain('Order #655102');
  await page.keyboard.press('Escape');
  await expect.poll(focused).toBe('Open');

  await page.getByRole('button', { name: 'Import', exact: true }).press('Enter');
  await page
    .getByRole('dialog', { name: 'A sheet over it' })
    .getByRole('button', { name: 'Close' })
    .waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(focused).toBe('Import');
});
