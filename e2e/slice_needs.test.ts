import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { installSlicer } from '../src/printer/fixtures/printer_module.js';
import { ownersApp } from './owner.js';
import { startOctoPrint } from './services/printers/octoprint.js';

const OFFICE = { settings: { setupDone: true, biz: { type: 'printing3d', name: 'Juniper & Oak' } } };
const SLICER =
  'while [ "$1" != --output ]; do shift; done; printf "G28\\n; filament used [g] = 182\\n" > "$2"';

test("a vase that needs vase mode isn't called ready, neither in the Print panel nor on an order's plate", async () => {
  installSlicer(SLICER);
  const octo = await startOctoPrint();
  onTestFinished(() => octo.close());
  const picked: string[] = [];
  const { app } = await ownersApp(OFFICE, ({ desk }) =>
    desk === 'openFile' ? picked.splice(0, 1) : undefined,
  );
  const { page } = app;
  await page.evaluate(
    async ([address, secret]) => {
      await plm.keys.set('anthropic', 'sk-ant-test');
      await plm.z48.call('z48:printer:save', {
        kind: 'octoprint',
        name: 'Ruby',
        address,
        secret,
        model: 'ender3',
      });
    },
    [octo.address, octo.key] as const,
  );
  await page.reload();
  await page.getByRole('button', { name: '3D Studio' }).click();
  const studio = page.getByRole('dialog', { name: '3D Studio' });
  await studio.getByText('Vases & lamp shades').click();
  await studio.getByRole('button', { name: 'Make it', exact: true }).click();
  await studio.getByRole('button', { name: 'View in 3D' }).click();

  await page.locator('#wsPrint').click();
  const warning = page.locator('#wpNeeds');
  await warning.getByText('"Hollow walls"').waitFor();
  await page.getByRole('button', { name: 'Slice it anyway' }).click();
  await page.locator('#wpNext').click();
  await page.getByRole('button', { name: 'Print it anyway' }).waitFor();
  expect(await page.locator('.sliced-file:visible .tag').textContent()).toBe('Check');

  await page.reload();
  const call = (name: string, given: unknown) =>
    page.evaluate(([channel, value]) => plm.z48.call(`z48:money:${channel}`, value), [name, given] as const);
  const { product } = (await call('product_save', { name: 'Vase', price: 20 })) as {
    product: { id: string };
  };
  const models = join(app.documents, 'Pelmora', 'Models');
  picked.push(join(models, readdirSync(models)[0]!, 'model.stl'));
  await call('product_model', product.id);
  await call('order_save', {
    buyer: 'Ada',
    items: [{ name: 'Vase', qty: 1, unit: 20, productId: product.id }],
  });
  await page.locator('#toolsBtn').click();
  await page.locator('#shopBtn').click();
  const shop = page.getByRole('dialog', { name: 'My shop' });
  await shop.getByRole('tab', { name: 'Orders' }).click();
  await shop.locator('.order-card').getByRole('button', { name: 'Make the file' }).click();
  const send = shop.getByRole('button', { name: /to Ruby and start/ });
  await send.waitFor();
  const plate = shop.locator('.print-file');
  await plate.getByText('This vase needs vase mode.').waitFor();

  // The product gets a hollow vase. The order's plate keeps the solid one until its file is made again.
  const hollow = await page.evaluate(() =>
    plm.studio.run({ recipe: 'vase_lamp', params: { hollow: true, height: 50 } }),
  );
  picked.push((hollow.ok && hollow.model?.stl) || '');
  await shop.getByRole('tab', { name: 'Products' }).click();
  await shop.getByRole('tab', { name: 'Vase' }).click();
  await shop.getByRole('button', { name: 'Change file' }).click();
  await page.getByText('Using model.stl.').first().waitFor();
  await shop.getByRole('tab', { name: 'Orders' }).click();
  await shop.locator('.order-card').getByText('Ada').click();
  await plate.getByText('This vase needs vase mode.').waitFor();
  await shop.getByRole('button', { name: 'Make the file again' }).click();
  await plate.getByText('Sliced file ready').waitFor();
  expect(await plate.locator('.notice').count()).toBe(0);
  expect(await send.textContent()).toBe('Send to Ruby and start');
});

test('a flat photo design causes a warning about its infill, which disappears together with the design', async () => {
  const { app } = await ownersApp(OFFICE);
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  await page.locator('#libTopBtn').click();
  await page.locator('#wlTabs [data-tab="p:gifts"]').waitFor();
  await page.keyboard.type('photo keychain');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await page.locator('.wl-params').getByText('Shape').waitFor();
  await page.locator('#wsPrintBtn').click();
  const warning = page.locator('#wpNeeds');
  await warning.getByText('set the infill to 100%').waitFor();
  await page.locator('#wsUndo').click();
  await warning.waitFor({ state: 'detached' });
  expect(await page.locator('#wpMake').textContent()).toBe('Slice it');
});
