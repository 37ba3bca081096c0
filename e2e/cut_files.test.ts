import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ownersApp } from './owner.js';
import type {} from '../src/cutlib/page/cutlib.js';

test('a cut file is found, filled with a name, made and copied; Escape goes back, then out', async () => {
  const { app } = await ownersApp(
    { settings: { setupDone: true, biz: { type: 'printing3d', name: 'Juniper & Oak' } } },
    () => copy,
  );
  const copy = join(app.dataDir, 'copy.svg');
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  await page.locator('#toolsBtn').click();
  await page.locator('#cutBtn').click();
  const box = page.getByRole('dialog', { name: 'Cut-file library' });
  const pictures = box.locator('.picture-card img');
  await expect.poll(() => pictures.count()).toBeGreaterThan(5);

  await page.keyboard.type('age topper');
  await box.getByText(/^\d found$/).waitFor();
  await box.getByRole('button', { name: 'Name and age cake topper' }).click();
  await box.getByText('Backing and stakes').waitFor();
  const big = box.getByRole('img', { name: 'Picture of Name and age cake topper' });
  const before = await big.getAttribute('src');
  await page.keyboard.press('Control+a');
  await page.keyboard.type('Mila');
  await expect.poll(() => big.getAttribute('src')).not.toBe(before);

  await box.getByRole('button', { name: 'Make my files' }).click();
  await box.getByText('Your files are ready').waitFor();
  const models = join(app.documents, 'Pelmora', 'Models');
  const folder = readdirSync(models).find((name) => name.includes('cut-file-mila'))!;
  expect(readdirSync(join(models, folder))).toHaveLength(4);
  await box.getByRole('button', { name: 'Save a copy' }).first().click();
  await box.getByText('Your copy is saved.').waitFor();
  expect(readFileSync(copy, 'utf8')).toContain('<svg');

  // After a change of size, the files above no longer match the design, so they disappear.
  await box.getByLabel('Size (longest side)').fill('200');
  await expect.poll(() => box.getByText('Your files are ready').count()).toBe(0);

  await page.keyboard.press('Escape');
  await box.getByText(/^\d found$/).waitFor();
  expect(await box.isVisible()).toBe(true);
  await page.keyboard.press('Escape');
  await box.waitFor({ state: 'hidden' });

  await page.evaluate(() => PLM_CUTLIB.open());
  await box.locator('#cutlBody #cutlGrid').waitFor();
  expect(await box.locator('#cutlTitle').textContent()).toBe('Cut-file library');
  expect(await page.evaluate(() => PLM_CUTLIB.state())).toMatchObject({
    open: true,
    q: 'age topper',
    t: null,
  });
  await box.locator('#cutlClose').click();
  expect(await page.evaluate(() => PLM_CUTLIB.state().open)).toBe(false);
});
