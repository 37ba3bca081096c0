import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ownersApp } from './owner.js';

test('a maker is found, filled in and made on the real engine; the Inbox keeps it, and makes another', async () => {
  const { app } = await ownersApp({
    settings: { setupDone: true, biz: { type: 'printing3d', name: 'Juniper & Oak' } },
  });
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  // A search in the Inbox must not hide results that arrive later.
  await page.getByRole('tab', { name: 'Inbox' }).click();
  await page.getByLabel('Search results').fill('lamp');
  await page.getByRole('button', { name: '3D Studio' }).click();
  const box = page.getByRole('dialog', { name: '3D Studio' });
  const cards = box.locator('.picture-card:visible');
  await expect.poll(() => cards.count()).toBe(35);
  expect(await box.getByRole('tab', { selected: true }).textContent()).toContain('All');

  // The thread maker's text contains the same words, but the best match is the maker with this name.
  await box.getByRole('searchbox').fill('printer tests');
  await page.keyboard.press('Enter');
  await box.getByRole('heading', { name: 'Printer tests' }).waitFor();

  // Makers are also found by other names of what they make, and whatever that is for.
  await box.getByRole('searchbox').fill('name tags for coats');
  await page.keyboard.press('Enter');
  await box.getByRole('heading', { name: 'Names & signs' }).waitFor();
  await box.getByRole('searchbox').fill('wedding rings');
  await page.keyboard.press('Enter');
  await box.getByRole('heading', { name: 'Rings & bracelets' }).waitFor();
  await box.getByRole('searchbox').fill('phone case');
  await page.keyboard.press('Enter');
  await box.getByRole('heading', { name: 'Product mockups' }).waitFor();

  // The search also finds words from a maker's tips, which aren't on its card.
  await box.getByRole('searchbox').fill('test-scan');
  await expect.poll(() => cards.count()).toBe(1);
  await page.keyboard.press('Enter');
  await box.getByRole('heading', { name: 'QR code plaques' }).waitFor();
  expect(await box.getByRole('tab', { selected: true }).count()).toBe(0);

  const models = join(app.documents, 'Pelmora', 'Models');
  const make = box.getByRole('button', { name: 'Make it', exact: true });
  await make.click();
  await box.getByText('Type the link the code should open.').waitFor();
  expect(existsSync(models) ? readdirSync(models) : []).toEqual([]);

  await box.getByText('Wi-Fi login').click();
  expect(await box.getByLabel('Link', { exact: true }).count()).toBe(0);
  await box.getByLabel('Wi-Fi name').fill('Moon & Mint');
  await box.getByLabel('Wi-Fi password').fill('lavender-latte');
  const width = box.getByLabel('Plate width');
  await width.fill('500');
  expect(await width.inputValue()).toBe('500');
  await width.press('Tab');
  expect(await width.inputValue()).toBe('200');
  await width.fill('60');
  await page.keyboard.press('Control+Enter');
  await box.getByText('You can close this window.').waitFor();
  expect(await page.locator('#studioDot').textContent()).toBe('1');

  await box.getByText('Ready', { exact: true }).waitFor();
  const again = box.getByRole('button', { name: 'Make another' });
  const top = async () => (await again.boundingBox())!.y;
  const before = await top();
  await width.fill('500');
  await width.press('Tab');
  await box.getByText('Made before your last change.').waitFor();
  expect(Math.abs((await top()) - before), 'a press that ends the typing hits it').toBeLessThan(15);
  await box.getByRole('button', { name: 'Open in inbox' }).click();
  const entry = page.locator('#tab-inbox [data-uid]').first();
  expect(await entry.textContent()).toContain('3D Studio');

  // The earlier search must not hide any of the tools for this model.
  await entry.getByRole('button', { name: 'Model tools' }).click();
  await expect.poll(() => cards.count()).toBe(13);
  await page.keyboard.press('Escape');

  await entry.getByRole('button', { name: 'Make another' }).click();
  await expect.poll(() => box.getByLabel('Wi-Fi name').inputValue()).toBe('Moon & Mint');
  expect(await box.getByLabel('Wi-Fi password').inputValue()).toBe('');
  expect(await width.inputValue()).toBe('60');

  // Escape closes the window but keeps the filled-in form.
  await box.getByLabel('Wi-Fi name').fill('Back room');
  await page.keyboard.press('Escape');
  await box.waitFor({ state: 'hidden' });
  await page.getByRole('button', { name: '3D Studio' }).click();
  expect(await box.getByLabel('Wi-Fi name').inputValue()).toBe('Back room');
});

test('a drawing that repeats its parts without end is refused, and one that repeats a few is shown', async () => {
  const { app } = await ownersApp({ settings: { setupDone: true, biz: { type: 'printing3d' } } });
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  await page.getByRole('button', { name: '3D Studio' }).click();
  const box = page.getByRole('dialog', { name: '3D Studio' });
  await box.locator('.picture-card:visible', { hasText: 'Stencil' }).first().click();
  const pick = (name: string, levels: number) => {
    const groups = Array.from(
      { length: levels },
      (_, i) => `<g id="a)${i + 1}">${`<s.x:use href="#a)${i}"/>`.repeat(8)}</g>`,
    );
    const space = '"http://www.w3.org/2000/svg"';
    const svg = `<svg xmlns=${space} xmlns:s.x=${space} width="90" height="90"><path id="a)0" d="M0 0h80v80z"/>${groups.join('')}</svg>`;
    return box
      .locator('input[type=file]')
      .first()
      .setInputFiles({ name, mimeType: 'image/svg+xml', buffer: Buffer.from(svg) });
  };
  await pick('few.svg', 2);
  await box.getByText('few.svg').waitFor();
  await pick('endless.svg', 9);
  await box.getByText("That SVG can't be drawn here").waitFor();
  expect(await box.getByText('few.svg').isVisible()).toBe(true);
});
