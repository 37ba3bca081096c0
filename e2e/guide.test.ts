import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir } from '../src/base/fixtures/temp_dir.js';
import { ownersApp } from './owner.js';

test('a newcomer gets from the offer to a print file, by the guide or by their own clicks', async () => {
  const programs = tempDir();
  vi.stubEnv('PLM_TEST_SLICER_ROOT', programs);
  const { app } = await ownersApp({ settings: { setupDone: true, guide: { state: 'offered', at: 1 } } });
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  const title = (words: string) => page.locator('#obTitle', { hasText: words }).waitFor();
  const guide = () => page.locator('#obTip').isVisible();
  /** Waits until the guide's ring is around this button, the button can be clicked, and no text covers it. */
  const pointsAt = (name: string) =>
    expect
      .poll(() =>
        page.evaluate(() => {
          const middle = (box: DOMRect) => [box.x + box.width / 2, box.y + box.height / 2] as const;
          const box = (id: string) => document.querySelector(id)!.getBoundingClientRect();
          const [tip, ring] = [box('#obTip'), box('#obSpot')];
          const apart =
            tip.right <= ring.left ||
            tip.left >= ring.right ||
            tip.bottom <= ring.top ||
            tip.top >= ring.bottom;
          const hit = document.elementFromPoint(...middle(ring))?.closest('.ob-target');
          return apart && hit?.textContent;
        }),
      )
      .toContain(name);
  await page.setViewportSize({ width: 960, height: 600 });

  await page.getByRole('button', { name: 'Show me how', exact: true }).click();
  await page.locator('#obPrinter').selectOption({ label: 'Prusa MINI' });
  await page.keyboard.press('Escape');
  await page.getByText('Guide closed.').waitFor();
  expect(await guide()).toBe(false);

  // After a search without results, the guide must still be able to show a design.
  await page.locator('#libTopBtn').click();
  await page.getByRole('searchbox', { name: 'Search all designs' }).fill('qqq');
  await page.getByText('Nothing here for').waitFor();
  await page.locator('#workshop').getByRole('button', { name: 'Hide' }).click();
  await page.locator('#settingsBtn').click();
  await page.getByRole('button', { name: 'Show me how to make my first print' }).click();
  await page.locator('#obPrinter').selectOption({ label: 'Prusa MINI' });
  await page.getByRole('button', { name: 'Next' }).click();
  await title('Open the Library');
  await pointsAt('Library');
  // The guide goes on after the owner's own clicks, as it does after its own button.
  await page.locator('#libTopBtn').click();
  await title('Pick a design');
  await pointsAt('Name keychain');
  await page.locator('[data-id=name_keychain]').click();
  await title('Make it yours');
  await expect
    .poll(() => page.evaluate(() => document.activeElement?.matches('.wl-params input')))
    .toBe(true);
  await page.keyboard.type('Mila');
  await page.keyboard.press('Enter');
  await page.getByText('Nice! Your design changes in a moment.').waitFor();
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('Next');
  /** Whether the guide's text leaves the bottom line of the Workshop visible. */
  const free = () =>
    page.evaluate(() => {
      const foot = document.querySelector('.ws-foot')!.getBoundingClientRect();
      return document.querySelector('#obTip')!.getBoundingClientRect().bottom <= foot.top;
    });
  expect(await free()).toBe(true);

  // An empty plate has no design to personalize, so the guide goes back one step.
  await page.locator('#wsEditPanel').getByRole('button', { name: 'Delete' }).click();
  await title('Pick a design');
  expect(await free()).toBe(true);
  await page.locator('#wsUndo').click();
  await title('Make it yours');

  // After the owner has discarded the design, the guide asks to pick one again.
  await page.getByRole('button', { name: 'Close editor' }).click();
  await page.locator('#wsDiscard').click();
  await title('Pick a design');
  await page.getByText('Your design was closed.').waitFor();
  await page.getByRole('button', { name: 'Open it for me' }).or(page.locator('#wsTopLib')).first().click();
  await page.getByRole('button', { name: 'Use the Name keychain' }).click();
  await title('Make it yours');

  await page.locator('#wsPrintBtn').click();
  await pointsAt('Done');
  await page.locator('.ob-acts').getByRole('button', { name: 'Next' }).click();
  await pointsAt('Open in my slicer');
  await page.getByRole('button', { name: 'Do it for me' }).click();
  await title('Your print file is saved');
  await pointsAt('Show file in folder');
  await page.locator('.ob-acts').getByRole('button', { name: 'Next' }).click();
  await page.locator('#obTip b', { hasText: 'PrusaSlicer' }).waitFor();
  await page.getByRole('button', { name: 'Finish' }).click();
  expect(await guide()).toBe(false);
  expect(readdirSync(join(app.documents, 'Pelmora', 'Print files'))).toEqual(['Name keychain.3mf']);
  // The Workshop now uses the printer that was picked in the guide.
  await page.locator('#wsSliceBtn').click();
  expect(await page.locator('#wsPrinter').inputValue()).toBe('mini');

  // When slicers are installed later, the guide preselects the one that suits the printer.
  for (const [folder, program] of Object.entries({
    'Bambu Studio': 'bambu-studio',
    PrusaSlicer: 'prusa-slicer',
  })) {
    mkdirSync(join(programs, folder));
    writeFileSync(join(programs, folder, `${program}.exe`), '#!/bin/sh\n', { mode: 0o755 });
  }
  await page.locator('#workshop').getByRole('button', { name: 'Hide' }).click();
  await page.locator('#settingsBtn').click();
  await page.getByRole('button', { name: 'Show me how to make my first print' }).click();
  await page.getByRole('button', { name: 'Next' }).click();
  await title('Make it yours');
  await page.locator('#wsBtn').click();
  await page.locator('.ob-acts').getByRole('button', { name: 'Next' }).click();
  await page.getByRole('button', { name: 'Do it for me' }).click();
  await page.getByText('Pick the slicer you print with').waitFor();
  await pointsAt('Open');
  await page.getByRole('button', { name: 'Do it for me' }).click();
  await page.getByText('in PrusaSlicer, pick your printer').waitFor();
  await page.getByRole('button', { name: 'Finish' }).click();

  // Saves the model. Otherwise Pelmora would ask about unsaved work when the test closes it.
  await page.getByRole('button', { name: 'Save as new version' }).click();
  await page.getByText(/^Saved as version/).waitFor();
});
