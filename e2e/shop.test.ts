import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { stlBytes } from '../src/editor/core/stl.js';
import type { ShopBook } from '../src/money/core/book.js';
import { COLUMNS, STEPS } from '../src/money/core/orders.js';
import { SAMPLES } from '../src/money/fixtures/open_shop.js';
import { installSlicer } from '../src/printer/fixtures/printer_module.js';
import { ownersApp } from './owner.js';
import { startOctoPrint } from './services/printers/octoprint.js';

const OFFICE = { settings: { setupDone: true, biz: { type: 'printing3d', name: 'Juniper & Oak' } } };

const [O, X, Y, Z] = [
  [0, 0, 0],
  [20, 0, 0],
  [0, 20, 0],
  [0, 0, 20],
];
const PYRAMID = new Float32Array([O, Y, X, O, X, Z, O, Z, Y, X, Y, Z].flat());

async function openShop(page: Page) {
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  await page.locator('#toolsBtn').click();
  await page.locator('#shopBtn').click();
  const box = page.getByRole('dialog', { name: 'My shop' });
  await box.getByText('Good to know').waitFor();
  return {
    box,
    tab: (name: string) => box.getByRole('tab', { name }).click(),
    column: (name: string) => box.getByRole('region', { name }),
  };
}

test('first day: filament, a product, a sale typed by hand, and its way over the board by keyboard', async () => {
  const { app } = await ownersApp(OFFICE);
  const { page } = app;
  const { box, tab, column } = await openShop(page);

  // When a sheet is closed, the focus returns to the button that opened it.
  const byHand = box.getByRole('button', { name: 'Add a sale by hand' });
  await byHand.click();
  await page.keyboard.press('Escape');
  await expect.poll(() => byHand.evaluate((it) => it === document.activeElement)).toBe(true);

  const addSpool = box.getByRole('button', { name: 'Add a spool' });
  await addSpool.click();
  // The browser reports this typed value only when the form closes. The value must not appear in the next form.
  await box.getByLabel('Left on it').fill('450');
  await page.keyboard.press('Escape');
  await addSpool.click();
  await page.keyboard.press('Tab');
  await page.keyboard.type('Teal');
  await box.getByLabel('…or what the spool cost').fill('25');
  await box.getByRole('button', { name: 'Add the spool' }).click();
  await box.getByText('1,000 g left').waitFor();
  const { spools } = app.saved<{ spools: { hex: string }[] }>('money.json');
  expect(spools[0]!.hex).toBe('#0f766e');

  await tab('Products');
  await box.getByRole('button', { name: 'Add a product' }).first().click();
  await page.keyboard.type('Kindergeburtstagsdekoration');
  await box.getByLabel('Usual price').fill('20');
  await box.getByLabel('Print time').fill('0');
  const costs = box.getByRole('complementary', { name: 'What one piece costs' });
  await costs.getByText('Total per piece$0.26').waitFor();
  // Reloads the page, as happens after a crash or a sync. The unsaved product must still be there.
  await page.reload();
  await openShop(page);
  await tab('Products');
  await costs.getByText('Total per piece$0.26').waitFor();
  await box.getByLabel('Grams, line 1').fill('100');
  await costs.getByText('Total per piece$2.63').waitFor();
  await box.getByRole('button', { name: 'Add the product' }).click();
  await box.getByRole('tab', { name: 'Kindergeburtstagsdekoration' }).waitFor();

  await tab('Overview');
  await box.getByRole('button', { name: 'Add a sale by hand' }).click();
  const sale = page.getByRole('dialog', { name: 'Add an order' });
  await sale.getByLabel('Buyer').fill('Ada');
  await sale.getByLabel('How many').fill('2');
  await expect.poll(() => sale.getByLabel('Price paid').inputValue()).toBe('40.00');
  await page.reload();
  await openShop(page);
  await box.getByRole('button', { name: 'Add a sale by hand' }).click();
  await sale.getByText('what you typed last time').waitFor();
  expect(await sale.getByLabel('Price paid').inputValue()).toBe('40.00');
  await sale.getByLabel('How many').press('Enter');
  await sale.waitFor({ state: 'hidden' });
  await tab('Orders');
  const card = box.locator('.order-card', { hasText: 'Ada' });
  await column('New').getByText('$34.75 profit').waitFor();
  // A very long word must not make the card's text wider than the card, or the ends of the other lines would be
  // hidden.
  expect(await card.locator('.order-items').evaluate((it) => it.scrollWidth <= it.clientWidth)).toBe(true);

  // The card keeps the focus while it is moved with the keyboard.
  await card.focus();
  for (const step of COLUMNS.slice(1, COLUMNS.indexOf('shipped'))) {
    await page.keyboard.press('Shift+ArrowRight');
    await column(STEPS[step].word).getByText('Ada').waitFor();
    await expect.poll(() => card.evaluate((it) => it === document.activeElement)).toBe(true);
  }

  // Shipping asks for the tracking number. The typed text is kept while the shop changes in the background.
  await page.keyboard.press('Shift+ArrowRight');
  const tracking = box.getByLabel('Tracking number');
  await expect.poll(() => tracking.evaluate((it) => it === document.activeElement)).toBe(true);
  await page.keyboard.type('9400 11');
  await page.evaluate(async () => {
    const { orders } = (await plm.z48.call('z48:money:orders')) as { orders: { id: string }[] };
    await plm.z48.call('z48:money:order_status', orders[0]!.id, 'done');
  });
  await column('Done').getByText('Ada').waitFor();
  await page.keyboard.type('18');
  await page.keyboard.press('Enter');
  await column('Shipped').getByText('Tracking added').waitFor();
  expect(await tracking.inputValue()).toBe('9400 1118');

  // Escape closes one panel at a time.
  await page.keyboard.press('Escape');
  await tracking.waitFor({ state: 'detached' });
  await tab('Stock');
  await box.getByText('800 g left').waitFor();
  await page.keyboard.press('Escape');
  await box.waitFor({ state: 'hidden' });
});

test('a candle maker without a printer can stock wax by the kilogram and gets a price idea once all costs are known', async () => {
  const { app } = await ownersApp(OFFICE, ({ desk }) =>
    desk === 'openFile' ? [join(SAMPLES, 'EtsySoldOrderItems2025-9.csv')] : undefined,
  );
  const { box, tab } = await openShop(app.page);
  await tab('Stock');
  await box.getByLabel('New parts name').fill('Wax');
  await box.getByLabel('How many', { exact: true }).first().fill('2,5');
  await box.getByLabel('Cost each', { exact: true }).first().fill('8');
  await box.getByLabel('Cost each', { exact: true }).first().press('Enter');
  await box.getByLabel('Warn me below, Wax').fill('1.125');
  // Escape undoes a value that was typed into the wrong row.
  await box.getByLabel('Cost of one Wax').fill('80');
  await box.getByLabel('Cost of one Wax').press('Escape');
  await box.getByLabel('How many Wax to add').fill('1.125');
  await box.getByLabel('How many Wax to add').press('Enter');
  await box.getByText('3.625', { exact: true }).waitFor();
  expect(app.saved<ShopBook>('money.json').parts[0]).toMatchObject({ lowAt: 1.125, unitCost: 8 });
  await box.getByText('A new price? It counts for all sales').waitFor();
  await box.getByLabel('New packaging name').fill('Straw, 1 g');
  await box.getByLabel('Cost each', { exact: true }).last().fill('0,0148');
  await box.getByLabel('Cost each', { exact: true }).last().press('Enter');
  await expect.poll(() => box.getByLabel('Cost of one Straw, 1 g').inputValue()).toBe('0.0148');

  await tab('Products');
  await box.getByRole('button', { name: 'Add a product' }).first().click();
  // The orders file contains this name in two orders: alone, and together with something that isn't a product.
  await box.getByLabel('Name', { exact: true }).fill('Desk Tidy, hexagon');
  const names = box.getByLabel('Names or SKUs');
  await names.fill('TIDY-0');
  // Two cells from a spreadsheet are pasted after the existing SKU.
  await app.page.evaluate(() => navigator.clipboard.writeText('TIDY-1\r\nTIDY-2\r\n'));
  await app.page.keyboard.press('ControlOrMeta+v');
  await expect.poll(() => names.inputValue()).toBe('TIDY-0, TIDY-1, TIDY-2');
  await box.getByLabel('Your hands-on minutes').fill('1h30');
  await box.getByRole('button', { name: 'Add part' }).click();
  await box.getByLabel('How many, line 1').fill('0.125');
  expect(await box.getByLabel('Your hands-on minutes').inputValue()).toBe('90');
  const idea = box.getByText('Price idea');
  await box.getByText('No filament is counted yet').waitFor();
  expect(await idea.count()).toBe(0);
  await box.getByLabel('Print time').fill('0');
  await idea.waitFor();
  await box.getByRole('button', { name: 'Add the product' }).click();
  await box.getByRole('tab', { name: 'Desk Tidy, hexagon $1.00 per piece' }).waitFor();

  await box.getByRole('button', { name: 'Import orders' }).click();
  const sheet = app.page.getByRole('dialog', { name: 'Import orders' });
  const profits = { '106': '$14.84', '102': '≈ $46.21' };
  for (const [ref, profit] of Object.entries(profits))
    await sheet
      .getByRole('row', { name: `#9000000${ref}` })
      .getByText(profit, { exact: true })
      .waitFor();
  await sheet.getByRole('button', { name: 'Import 6 orders' }).click();
  for (const [ref, profit] of Object.entries(profits))
    await box.locator('.order-card', { hasText: ref }).getByText(`${profit} profit`).waitFor();
});

test('the arrow keys move through the list of products, and only the picked product is remembered', async () => {
  const { app } = await ownersApp(OFFICE);
  const { page } = app;
  await page.evaluate(async () => {
    for (const name of ['Bowl', 'Cup', 'Dish']) await plm.z48.call('z48:money:product_save', { name });
    await plm.z48.call('z48:money:order_save', { buyer: 'Ada', items: [{ name: 'Gift' }] });
  });
  const { box, tab, column } = await openShop(page);
  await tab('Orders');
  await column('New').getByText('Ada').click();
  await box.getByLabel('Product for Gift').focus();
  for (const key of [
    'ArrowDown',
    'ArrowDown',
    'Escape',
    'Space',
    'ArrowDown',
    'Escape',
    'd',
    'ArrowUp',
    'Enter',
  ])
    await page.keyboard.press(key);
  const savedProducts = () => {
    const { products, orders } = app.saved<Pick<ShopBook, 'products' | 'orders'>>('money.json');
    return {
      matches: products.map(({ match }) => match),
      picked: orders[0]!.written?.products?.length,
    };
  };
  await expect.poll(savedProducts).toEqual({ matches: [[], ['Gift'], []], picked: 1 });

  // The typed tracking number is saved with whichever button marks the order as shipped.
  await box.getByLabel('Tracking number').fill('9400 1118');
  await box.getByRole('group', { name: 'Step' }).getByRole('button', { name: 'Shipped' }).click();
  await column('Shipped').getByText('Tracking added').waitFor();
});

test('imported orders can be made and sent to the printer, and are done when the print has finished', async () => {
  installSlicer(
    'while [ "$1" != --output ]; do shift; done; printf "G28\\nG1 X5 Y5\\n; filament used [g] = 3.2\\n" > "$2"',
  );
  const octo = await startOctoPrint();
  onTestFinished(() => octo.close());
  const picked: string[] = [];
  const { app } = await ownersApp(OFFICE, ({ desk }) =>
    desk === 'openFile' ? picked.splice(0, 1) : undefined,
  );
  const { page } = app;
  const model = join(app.documents, 'Pelmora', 'Models', 'tidy');
  mkdirSync(model, { recursive: true });
  writeFileSync(join(model, 'model.stl'), stlBytes(PYRAMID));
  await page.evaluate(() => plm.z48.call('z48:money:product_save', { name: 'Tidy', price: 14 }));
  const { box, tab, column } = await openShop(page);
  await tab('Products');
  await box.getByRole('tab', { name: 'Tidy' }).click();
  picked.push(join(model, 'model.stl'));
  await box.getByRole('button', { name: 'Pick the STL file' }).click();
  await box.getByRole('button', { name: 'Change file' }).waitFor();

  picked.push(join(SAMPLES, 'EtsySoldOrderItems2025-9.csv'));
  await box.getByRole('button', { name: 'Import orders' }).first().click();
  const sheet = page.getByRole('dialog', { name: 'Import orders' });
  await sheet.getByLabel('Product for Desk Tidy, hexagon').selectOption('Tidy');
  await sheet.getByRole('button', { name: 'Import 6 orders' }).click();
  await sheet.waitFor({ state: 'hidden' });

  await column('New').getByText('Lee Nobody').click();
  await box
    .getByRole('region', { name: 'Order #9000000106' })
    .getByRole('button', { name: 'Make the file' })
    .click();
  await column('File ready').getByText('Lee Nobody').waitFor();
  // If there is only one printer, it is preselected, and the existing model is sliced for it.
  await page.evaluate(
    async ([address, secret]) => {
      const form = { kind: 'octoprint', name: 'Ruby', address, secret, model: 'ender3' };
      await plm.z48.call('z48:printer:save', form);
    },
    [octo.address, octo.key] as const,
  );
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await page.locator('#toolsBtn').click();
  await page.locator('#shopBtn').click();
  await column('File ready').getByText('Lee Nobody').click();
  await box.getByRole('button', { name: 'Slice it for Ruby' }).click();
  // A busy printer receives the file, but prints it only when the owner says so.
  octo.machine.start('other.gcode');
  await box.getByRole('button', { name: 'Send to Ruby and start' }).click();
  await column('File ready').getByText('Ruby is busy with another print').waitFor();
  octo.machine.end('cancelled');
  await box.getByRole('button', { name: 'Send to Ruby and start' }).click();
  await column('Printing').getByText('Lee Nobody').waitFor();
  // Waits until My shop has seen the print running. Otherwise the print would count as done only after a while.
  await column('Printing').getByText('Ruby · Printing').waitFor();
  octo.machine.end('done');
  // My shop reads the status of printers only every 20 seconds, so the usual timeout could be too short.
  const next = COLUMNS[COLUMNS.indexOf('printing') + 1]!;
  await column(STEPS[next].word).getByText('Lee Nobody').waitFor({ timeout: 240_000 });
  // The first file is still waiting on the printer, and the second was printed. Neither replaced the other.
  expect([...octo.files.keys()]).toHaveLength(2);
  expect(octo.machine.file).toBe([...octo.files.keys()].at(-1));

  // A canceled order disappears from the board, but can still be found and restored.
  await column('New').getByText('Zoe Madeup').click();
  await box.getByRole('button', { name: 'Mark canceled' }).click();
  await box.getByText('It counts in none of your sums').waitFor();
  await page.keyboard.press('Escape');
  await box.getByLabel('Find an order').fill('madeup zo');
  const found = box.getByRole('button', { name: /Zoe Madeup.* Canceled/ });
  await found.click();
  await box.getByRole('group', { name: 'Step' }).getByRole('button', { name: 'New' }).click();
  await column('New').getByText('Zoe Madeup').waitFor();
  // A removed order can't be found anymore.
  await box.getByRole('button', { name: 'Mark canceled' }).click();
  await found.waitFor();
  await box.getByRole('button', { name: 'Remove order' }).click();
  await page.locator('#confirmYes').click();
  await found.waitFor({ state: 'hidden' });
});
