import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import jsQR from 'jsqr';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, test, vi } from 'vitest';
import { tempDir } from '../src/base/fixtures/temp_dir.js';
import { encodeCode } from '../src/personalize/core/buyer_code.js';
import { fromHash, unpackOffer } from '../src/personalize/core/offer_link.js';
import { ownersApp } from './owner.js';

const SHOP = { settings: { setupDone: true, biz: { type: 'printing3d', name: 'Juniper & Oak' } } };

async function openSell(page: Page) {
  await page.locator('#toolsBtn').click();
  await page.getByRole('menuitem', { name: 'Sell personalized' }).click();
  return page.getByRole('dialog', { name: 'Sell personalized' });
}

/** Returns the code that a buyer copies from the page behind the link. */
function buyersCode(link: string, d: number, text: string): string {
  const read = unpackOffer(fromHash(link));
  const encoded = read.ok ? encodeCode(read.offer, { d, texts: [text] }) : read;
  if (!encoded.ok) throw new Error(encoded.error);
  return encoded.code;
}

test('an offer is built and sold, and its orders become print files', async () => {
  const programs = tempDir();
  vi.stubEnv('PLM_TEST_SLICER_ROOT', programs);
  const { app } = await ownersApp(SHOP);
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  const box = await openSell(page);
  const press = (name: string) => box.getByRole('button', { name, exact: true }).click();

  await press('Build my first offer');
  await page.keyboard.type('Name gifts');
  for (const [words, id] of [
    ['keychain', 'maker:name_sign:keychain'],
    ['bowl', 'design:name_bowl_stand'],
  ]) {
    await press('+ Add a design');
    await page.keyboard.type(words);
    await box.locator(`[data-id="${id}"]`).click();
  }
  await press('Save and make the link');
  const link = await box.getByLabel('Buyer link').inputValue();

  // Reads the QR code from a screenshot, as a phone would.
  const qr = box.getByAltText('QR code of the buyer link');
  const seen = sharp(await qr.screenshot())
    .ensureAlpha()
    .extend({ top: 12, bottom: 12, left: 12, right: 12, background: '#fff' });
  const { data, info } = await seen.resize(800).raw().toBuffer({ resolveWithObject: true });
  expect(jsQR(new Uint8ClampedArray(data), info.width, info.height)?.data).toBe(link);

  await press('Edit as a new copy');
  await box.getByRole('tab', { name: 'Name gifts' }).click();
  await page.locator('#askBox').getByRole('button', { name: 'Cancel' }).click();
  await press('Save and make the link');
  await expect.poll(() => box.getByRole('tab', { name: 'Name gifts' }).count()).toBe(2);
  expect(await box.getByLabel('Buyer link').inputValue()).not.toBe(link);

  await press('Make orders');
  const [ava, bowl] = [buyersCode(link, 0, 'Ava'), buyersCode(link, 1, 'Rex')];
  const codes = box.getByLabel('Codes from your orders');
  const pasted = `Hi, ${ava}!\n> ${bowl.slice(0, 12)}\n> ${bowl.slice(12)}`;
  await codes.fill(pasted);
  await press('Check codes');
  const all = box.getByRole('button', { name: 'Make all 2 files' });
  await all.waitFor();
  // After a change of the text, the checked codes no longer apply.
  await codes.fill('The next order');
  await all.waitFor({ state: 'detached' });
  await codes.fill(pasted);
  await all.click();
  // The files are still made after the window is closed.
  await press('Close');
  await openSell(page);
  await expect.poll(() => box.getByText('File made').count()).toBe(2);
  await expect.poll(() => box.getByAltText('The print file').count()).toBe(2);

  // After a restart, finished files aren't made again.
  await page.reload();
  await openSell(page);
  await box.getByRole('tab', { name: 'Make orders' }).click();
  await box.getByLabel('Codes from your orders').fill(`${ava} ${bowl}`);
  await press('Check codes');
  await box.getByText('0 ready · 2 made · 0 with a problem').waitFor();
  await expect.poll(() => box.getByAltText('The print file').count()).toBe(2);
  const models = join(app.documents, 'Pelmora', 'Models');
  const folders = readdirSync(models);
  expect(folders.map((name) => name.slice(16).split(' ')[0]).toSorted()).toEqual([
    'name-bowl-stand-rex',
    'name-keychain-ava',
  ]);
  for (const folder of folders)
    expect(readdirSync(join(models, folder)).filter((name) => /\.stl$|draft/.test(name))).toHaveLength(1);

  const opened = join(programs, 'opened');
  const slicer = join(programs, 'OrcaSlicer', 'orca-slicer.exe');
  mkdirSync(join(programs, 'OrcaSlicer'));
  writeFileSync(slicer, `#!/bin/sh\nprintf %s "$1" > '${opened}'\n`);
  chmodSync(slicer, 0o755);
  const sent = async () => {
    await box.getByRole('button', { name: 'Open in my slicer' }).first().click();
    await expect.poll(() => existsSync(opened) && readFileSync(opened, 'utf8')).toBeTruthy();
    return statSync(readFileSync(opened, 'utf8')).size;
  };
  const asMade = await sent();
  rmSync(opened);

  // If the seller edits the model by hand, the slicer gets the edited version.
  await press('Close');
  await page.locator('#wsBtn').click();
  await page.locator('#workshop').getByText('Name keychain ava').click();
  await page.getByRole('button', { name: 'Edit model' }).click();
  await page.locator('#workshop.editing').waitFor();
  await page.locator('#wsAddBtn').click();
  await page.getByRole('menuitem', { name: 'Sphere' }).click();
  await page.locator('#wsParts [aria-pressed=true]', { hasText: 'Sphere' }).waitFor();
  await page.keyboard.press('Control+s');
  await page.getByText('Saved as version 2.').waitFor();
  await page.locator('#workshop').getByRole('button', { name: 'Hide' }).click();
  await openSell(page);
  expect(await sent()).toBeGreaterThan(asMade);
});
