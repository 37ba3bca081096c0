import { expect, onTestFinished, test, vi } from 'vitest';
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
  const { app } = await ownersApp({
    settings: { setupDone: true, biz: { type: 'printing3d', name: 'Juniper & Oak' } },
  });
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
  await panel.getByLabel('Name').fill('Pearl');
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
  await page.getByText('check the API key').waitFor();
  await panel.getByLabel('API key').fill(ruby.key);
  await page.locator('#wpSave').click();
  await page.getByText('It answers.').waitFor();
  expect(await page.locator('.printer').count()).toBe(2);

  await page.getByRole('tab', { name: 'Print file' }).click();
  await page.locator('#wpMake').click();
  await page.locator('#wpNext').click();
  await page
    .getByText(/For Ruby · .*min · [\d.]+ g · ≈.\$/)
    .last()
    .waitFor();
  await page.locator('#wpSend').click();
  await page.getByText('Ruby has started.').waitFor();
  expect(ruby.machine.file).toBe('Plate.gcode');
  expect(ruby.files.get('Plate.gcode')!.toString()).toContain('; filament used [g] = ');

  // Unsaved work would keep the office from closing.
  await page.keyboard.press('Control+s');
  await page.getByText(/^Saved as version/).waitFor();
});
