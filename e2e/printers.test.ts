import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { zip } from '../src/base/back/zip.js';
import { tempDir } from '../src/base/fixtures/temp_dir.js';
import { installSlicer } from '../src/printer/fixtures/printer_module.js';
import { ownersApp } from './owner.js';
import { startBambu } from './services/printers/bambu.js';
import { startOctoPrint } from './services/printers/octoprint.js';

test('from a model to a running print: printers are added, one with its own certificate, and one gets the file', async () => {
  installSlicer();
  const [ruby, pearl] = await Promise.all([startOctoPrint(), startBambu()]);
  onTestFinished(async () => {
    await Promise.all([ruby.close(), pearl.close()]);
  });
  vi.stubEnv('PLM_TEST_PRINTER_PORTS', pearl.ports.join());
  const sliced = join(tempDir(), 'Vase.gcode.3mf');
  writeFileSync(sliced, zip([{ name: 'Metadata/plate_1.gcode', data: Buffer.alloc(100_000) }]));
  const { app } = await ownersApp(
    { settings: { setupDone: true, biz: { type: 'printing3d', name: 'Juniper & Oak' } } },
    ({ desk }) => (desk === 'openFile' ? [sliced] : undefined),
  );
  const { page } = app;
  const panel = page.locator('#wsEditPanel');
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  await page.locator('#wsBtn').click();
  await page.getByRole('button', { name: 'Start an empty model' }).click();
  await page.locator('#workshop.editing').waitFor();
  await page.locator('#wsMakerBtn').click();
  await page.locator('[data-kind=plate]').click();
  await page.getByRole('button', { name: 'Done' }).click();
  await expect.poll(() => page.locator('#wsParts li').count()).toBe(1);

  await page.locator('#wsPrintBtn').click();
  await page.getByRole('tab', { name: 'Send to printer' }).click();
  await page.locator('#wpAdd').click();
  await panel.getByLabel('Model').selectOption('Bambu Lab P1S');
  await panel.getByLabel('Name').fill('Pearl, the P1S by the window');
  await panel.getByLabel('Address').fill(pearl.address);
  await panel.getByLabel('Serial number').fill(pearl.serial);
  await panel.getByLabel('Access code').fill(pearl.code);
  await page.keyboard.press('Enter');
  await page.getByText('Is this your printer?').waitFor();
  const shown = await page.locator('.fingerprint').textContent();
  expect(shown).toBe(pearl.certificate.fp);
  await page.locator('#wpTrust').click();
  await page.getByText('It answers.').waitFor();

  await page.locator('#wpAdd').click();
  await page.locator('.printer-kinds').getByText('OctoPrint').click();
  await panel.getByLabel('Name').fill('Ruby');
  await panel.getByLabel('Address').fill(ruby.address);
  await panel.getByLabel('API key').fill('not-the-right-one');
  await page.locator('#wpSave').click();
  // The model is required, because with the wrong plate size the first print could run off the plate.
  await page.getByText("Pick your printer's model").waitFor();
  await panel.getByLabel('Model').selectOption('Prusa MINI');
  await page.locator('#wpSave').click();
  await page.getByText('check the API key').waitFor();
  await panel.getByLabel('API key').fill(ruby.key);
  await page.locator('#wpSave').click();
  await page.getByText('It answers.').waitFor();
  expect(await page.locator('.printer').count()).toBe(2);
  // Printers of the same make often differ only at the end of their names, so that must not be cut off.
  const name = page.locator('.printer b', { hasText: 'Pearl' });
  expect(await name.evaluate((it) => it.scrollWidth <= it.clientWidth)).toBe(true);

  await page.getByRole('tab', { name: 'Slice', exact: true }).click();
  await page.locator('#wpMake').click();
  await page.locator('#wpNext').click();
  await page
    .getByText(/For Ruby · .*min · [\d.]+ g · ≈.\$/)
    .last()
    .waitFor();
  // After a setting has changed, the main button no longer prints the old file.
  await page.getByRole('tab', { name: 'Slice', exact: true }).click();
  await panel.getByLabel('Quality').selectOption('Fine (0.12 mm)');
  await page.getByRole('tab', { name: 'Send to printer' }).click();
  await page.getByRole('button', { name: 'Print the older file' }).waitFor();
  await page.getByRole('button', { name: 'Slice it again' }).click();
  await page.locator('#wpNext').click();
  await page.getByRole('button', { name: 'Send and print' }).click();
  await page.getByText('Ruby has started.').waitFor();
  expect(ruby.machine.file).toMatch(/^Plate-\w{8}\.gcode$/);
  expect(ruby.files.get(ruby.machine.file!)!.toString()).toContain('; filament used [g] = ');

  // When the print has finished, the message says so and no longer that it has started.
  await page.locator('.printer', { hasText: 'Ruby' }).getByText('%').waitFor();
  ruby.machine.end('done');
  await page.getByText('Ruby has finished.').waitFor();

  // This printer reports a new print only after some seconds.
  pearl.silence = 5000;
  await page.getByRole('tab', { name: 'Slice', exact: true }).click();
  await page.getByRole('button', { name: 'Pick a sliced file' }).click();
  await page.locator('#wpNext').click();
  await page.locator('.printer', { hasText: 'Pearl' }).click();
  await page.locator('#wpSend').click();
  await page.getByText('by the window has started.').waitFor();
  expect(pearl.machine.busy).toBe(false);
  await page.locator('.printer', { hasText: 'Pearl' }).getByText('Getting ready').waitFor();
  await panel.getByRole('button', { name: 'Stop the print' }).waitFor();

  await page.locator('#wsPrintBtn').focus();
  await page.keyboard.press('Tab');
  await panel.getByRole('button', { name: 'Done' }).focus();
  await page.keyboard.press('Escape');
  await expect.poll(() => page.evaluate(() => document.activeElement?.id)).toBe('wsPrintBtn');

  // The saved file contains what the view shows. If something can't be included, the owner is told.
  await panel.getByRole('button', { name: 'Delete' }).click();
  await page.locator('#wsShapeBtn').click();
  await page.getByRole('button', { name: 'Add a hole' }).click();
  await page.getByRole('button', { name: 'Cut all holes' }).waitFor();
  await page.getByRole('button', { name: 'Done' }).click();
  await page.locator('#wsAddBtn').click();
  await page.getByRole('menuitem', { name: 'Box' }).click();
  await expect.poll(() => page.locator('#wsParts li').count()).toBe(2);
  await panel.getByRole('button', { name: 'Round edges' }).click();
  await panel.getByRole('button', { name: 'Round them' }).waitFor();
  await page.keyboard.press('Control+s');
  await page.getByText("Saved as version 2. 1 hole isn't cut yet.").waitFor();
  const state = join(app.dataDir, 'state.json');
  const faces = () =>
    (JSON.parse(readFileSync(state, 'utf8')) as { inbox: { model: { faces: number } }[] }).inbox[0]!.model
      .faces;
  await expect.poll(faces).toBeGreaterThan(50);
});
