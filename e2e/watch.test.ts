import type { Locator, Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { ownersApp } from './owner.js';
import { startMoonraker } from './services/printers/moonraker.js';
import { startOctoPrint } from './services/printers/octoprint.js';
import { seen, type Scene } from './services/printers/seen.js';

async function openWatch(page: Page): Promise<Locator> {
  await page.locator('#toolsBtn').click();
  await page.locator('#watchBtn').click();
  return page.getByRole('dialog', { name: 'Print watch' });
}

const OFFICE = { settings: { setupDone: true, biz: { type: 'printing3d', name: 'Juniper & Oak' } } };

test("a failing print is stopped, even while other parts of Pelmora read the same printer's status", async () => {
  const [ruby, olive] = await Promise.all([startOctoPrint(), startMoonraker()]);
  onTestFinished(async () => {
    await Promise.all([ruby.close(), olive.close()]);
  });
  const { app } = await ownersApp(OFFICE, ({ desk, options }) =>
    desk === 'notify' && JSON.stringify(options).includes('may have failed') ? 'click' : undefined,
  );
  const { page } = app;
  await page.evaluate(
    async (printers) => {
      await plm.keys.set('anthropic', 'sk-ant-test');
      for (const printer of printers) await plm.z48.call('z48:printer:save', printer);
    },
    [
      { kind: 'octoprint', name: 'Ruby', address: ruby.address, secret: ruby.key, model: 'ender3' },
      { kind: 'moonraker', name: 'Olive', address: olive.address, secret: olive.key, model: 'voron' },
    ],
  );
  await page.reload();
  const box = await openWatch(page);
  await box.getByText('Get an alert when a print fails').waitFor();
  expect(await box.getByRole('tab').count()).toBe(0);
  await page.locator('#pwStart').click();

  const tile = (name: string) => box.getByRole('region', { name });
  const look = async (scene: Scene, says: string) => {
    ruby.camera.picture = seen(scene);
    await expect
      .poll(async () => {
        const now = tile('Ruby').getByRole('button', { name: 'Check now' });
        if (await now.isEnabled()) await now.click();
        return tile('Ruby').textContent();
      })
      .toContain(says);
  };
  ruby.machine.start('fox.gcode', 0.3);
  ruby.camera.picture = seen('half');
  await tile('Ruby').getByText('Watch this printer').click();
  await tile('Ruby').getByText('Looks fine (94% sure)').waitFor();
  await tile('Olive').getByText('Watch this printer').click();
  await tile('Olive').getByText('Waiting for a print', { exact: true }).waitFor();
  await tile('Ruby').getByText('Stop the print automatically').click();
  await page.getByRole('button', { name: 'Stop prints that fail' }).click();

  const shown = () =>
    tile('Ruby')
      .locator('canvas')
      .evaluate((canvas: HTMLCanvasElement) => canvas.toDataURL());
  await look('fine', 'Looks fine (96% sure)');
  const before = await shown();
  await look('empty', 'Looks fine (90% sure)');
  expect(await shown()).not.toBe(before);
  expect(ruby.machine.busy).toBe(true);

  // Reads the printer's status all the time, as the list of printers and the 3D Workshop do. Print watch must still be
  // able to stop the print.
  await page.evaluate(async () => {
    const { printers } = (await plm.z48.call('z48:printer:list')) as { printers: { id: string }[] };
    const ask = () => plm.z48.call('z48:printer:status', printers[0]!.id);
    setInterval(() => void ask(), 100);
  });
  await look('loose', 'The print came loose from the plate (88% sure). Pelmora stopped the print.');
  expect(ruby.machine.state).toBe('cancelled');
  expect(app.asked.filter(({ desk }) => desk === 'notify')).toMatchObject([
    { options: { body: 'Ruby: The print came loose from the plate. Pelmora stopped the print.' } },
  ]);

  // Presses Escape until the window closes, because a busy button ignores the key.
  await expect
    .poll(async () => {
      await page.keyboard.press('Escape');
      return box.isVisible();
    })
    .toBe(false);
  const banner = page.getByRole('alert').filter({ hasText: 'Ruby: your print may have failed' });
  await banner.getByRole('button', { name: 'Show me' }).click();
  await tile('Ruby').getByRole('button', { name: "False alarm (it's fine)" }).click();
  await tile('Ruby').getByText('Your print may have failed').waitFor({ state: 'hidden' });
  await box.getByRole('tab', { name: 'History' }).click();
  await box.getByText('False alarms marked so far: the print came loose from the plate 1.').waitFor();

  await box.getByRole('tab', { name: 'Settings' }).click();
  await box.getByLabel('Most AI checks per day').fill('5');
  await page.waitForTimeout(6000);
  expect(await box.getByLabel('Most AI checks per day').inputValue()).toBe('5');
  await page.locator('#pwSaveLim').click();
  await box.getByText('Saved.').waitFor();
  expect(await box.getByLabel('Most AI checks per day').inputValue()).toBe('10');
});

test("a printer that isn't connected to Pelmora is watched through a webcam, also after a restart", async () => {
  const { app } = await ownersApp(OFFICE);
  await app.page.evaluate(async () => {
    await plm.keys.set('anthropic', 'sk-ant-test');
    await plm.z48.call('z48:watch:settings', { seen: true });
  });
  await app.page.reload();
  const box = await openWatch(app.page);
  await box.getByText('Add your printer first').waitFor();
  await box.getByRole('button', { name: 'Watch with a USB webcam' }).click();
  await app.page.keyboard.type('Old Ender');
  await app.page.keyboard.press('Enter');
  await box.getByRole('button', { name: /fake/ }).first().click();
  const tile = box.getByRole('region', { name: 'Old Ender' });
  await tile.getByText('Watch this printer').click();
  await tile.getByRole('img', { name: 'Camera picture of Old Ender' }).waitFor();
  await tile.getByText('Watching until').waitFor();

  await app.restart();
  await app.page.locator('#toolsWatchDot').waitFor();
  const again = await openWatch(app.page);
  await again.getByRole('img', { name: 'Camera picture of Old Ender' }).waitFor();
});
