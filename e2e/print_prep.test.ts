import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir } from '../src/base/fixtures/temp_dir.js';
import { ownersApp } from './owner.js';

test('a model is cut for a small printer, changed by the robot helper, and opened in the slicer', async () => {
  const programs = tempDir();
  vi.stubEnv('PLM_TEST_SLICER_ROOT', programs);
  const { app } = await ownersApp({
    settings: { setupDone: true, biz: { type: 'printing3d', name: 'Juniper & Oak' } },
  });
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  await page.locator('#wsBtn').click();
  await page.getByRole('button', { name: 'Start an empty model' }).click();
  await page.locator('#workshop.editing').waitFor();
  // The helper doesn't ask the AI about an empty model. If the model is still being created, the helper waits for it.
  await page.locator('#wsHelperBtn').click();
  await page.locator('#hpText').fill('make it 30 mm tall');
  await page.keyboard.press('Enter');
  await page.getByText('There is nothing to change yet.').waitFor();
  await page.locator('#wsMakerBtn').click();
  await page.locator('[data-kind=plate]').click();
  const parts = () => page.locator('#wsParts li').count();
  await page.getByRole('button', { name: 'Done' }).click();

  // The helper shows its plan first and changes nothing until the owner agrees.
  await page.locator('#hpText').press('Enter');
  await page.getByText('Make the model 30 mm tall.').waitFor();
  expect(await parts()).toBe(1);
  const size = page.locator('#wsDims');
  expect(await size.textContent()).toBe('60 × 40 × 3 mm');
  await page.keyboard.press('Enter');
  await expect.poll(() => size.textContent()).toBe('600 × 400 × 30 mm');
  await page.locator('#wsHelperBtn').click();

  await page.locator('#wsSliceBtn').click();
  await page.locator('#wsPrinter').selectOption({ label: 'Prusa MINI (180 × 180 × 180 mm)' });
  await page.getByText('420 mm too wide.').waitFor();
  await page.getByRole('button', { name: 'Done' }).click();
  // The owner is told here that the model is too large, not only in the slicer.
  await page.locator('#wsSlicerBtn').click();
  await page.getByText('It is 420 mm too wide for your Prusa MINI.').waitFor();
  await page.locator('#wsTooLarge').getByRole('button', { name: 'Split to fit' }).click();
  await page.getByText('Now every piece fits.').waitFor();
  await expect.poll(parts).toBe(12);

  // Without a slicer, the print file is still saved. A slicer that is installed later is found.
  await page.locator('#wsSlicerBtn').click();
  await page.locator('#wspNone').waitFor();
  await page.locator('#wspCancel').click();
  expect(readdirSync(join(app.documents, 'Pelmora', 'Print files'))).toEqual(['Plate.3mf']);
  await page.locator('#wsPrintBtn').click();
  await page.getByText('No slicer was found on this PC yet.').waitFor();
  const opened = join(programs, 'opened');
  const slicer = join(programs, 'OrcaSlicer', 'orca-slicer.exe');
  mkdirSync(join(programs, 'OrcaSlicer'));
  writeFileSync(slicer, `#!/bin/sh\nprintf %s "$1" > '${opened}'\n`);
  chmodSync(slicer, 0o755);
  await page.evaluate(() => dispatchEvent(new Event('focus')));
  await page.getByText('Opens in OrcaSlicer.').waitFor();
  await page.locator('#wsSlicerBtn').click();
  await page.getByText('Opened in OrcaSlicer.').waitFor();
  await expect.poll(() => existsSync(opened) && readFileSync(opened, 'utf8')).toMatch(/Plate\.3mf$/);

  await page.locator('#wsHelperBtn').click();
  await page.locator('#hpText').fill('make it 20 mm tall');
  await page.keyboard.press('Control+s');
  await page.locator('#hpText').press('Enter');
  await page.getByText('Saved as version 2.').waitFor();
  const models = join(app.documents, 'Pelmora', 'Models');
  const [folder] = readdirSync(models);
  expect(readdirSync(join(models, folder, 'model_v2_pieces'))).toHaveLength(12);
  // The helper was given a task while the model was being saved. It must not wait for an answer forever.
  await page.locator('#wsEdit').click();
  await page.getByText('Tell me what to change').waitFor();
});
