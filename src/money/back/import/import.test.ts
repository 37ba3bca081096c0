import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { good, openShop, SAMPLES } from '../../fixtures/open_shop.js';
import { isDayFirst, parseDate, parseId, parseMoney } from './cells.js';
import { readOrders } from './read_orders.js';

const ITEMS = 'EtsySoldOrderItems2025-9.csv';
const ORDERS = 'EtsySoldOrders2025-9.csv';
const TIKTOK = 'All order-2026-09-14-07_16.csv';
const sample = (name: string) => readFileSync(join(SAMPLES, name), 'utf8');

test.each([
  ['(12.50)', -12.5],
  ['EUR 1.234,50', 1234.5],
  ['MXN 1,234.50', 1234.5],
  ['BRL 35,91', 35.91],
  ['1,234', 1234],
  ['12,5', 12.5],
  ['1.234', 1.23],
  ['1.234.567', 1234567],
  ['-$5', -5],
  ['$-5', -5],
  ['1,2345', null],
  ['1.2.3', null],
  ['04. Mai', null],
  ['24. Sep', null],
  ['--', null],
  ['2000000000', null],
])('the amount %j is read as %j', (cell, amount) => {
  expect(parseMoney(cell)).toBe(amount);
});

test.each([
  ['2026-03-07T10:00', '2026-03-07'],
  ['3/7/26', '2026-03-07'],
  ['13/7/2026', '2026-07-13'],
  ['09.06.2025', '2025-09-06'],
  ['Mar 7, 2026', '2026-03-07'],
  ['7 March 2026', '2026-03-07'],
  ['09/13/2026 10:17:29 PM\t', '2026-09-13'],
  ['2/30/2026', null],
  ['1999-12-31', null],
])('the date %j is read as %j', (cell, date) => {
  expect(parseDate(cell)).toBe(date);
});

test('numbers above 12 tell whether a date begins with the day, or else the times do', () => {
  expect(isDayFirst(['5/7/2026', '13/7/2026'])).toBe(true);
  expect(isDayFirst(['13/7/2026', '7/13/2026'])).toBe(false);
  expect(isDayFirst(['04/09/2026 12:45:05'], true)).toBe(true);
  expect(isDayFirst(['04/09/2026 12:45:05 PM\t'], true)).toBe(false);
  expect(parseDate('5/7/2026', true)).toBe('2026-07-05');
});

test.each([
  ['="9000000101"', { id: '9000000101' }],
  ["'999000000000000101\t", { id: '999000000000000101' }],
  ['9,99E+17', { bad: 'excel' }],
  ['a b', { bad: 'format' }],
  [' ', { bad: 'empty' }],
])('the order number %j is read as %j', (cell, id) => {
  expect(parseId(cell)).toEqual(id);
});

describe('files', () => {
  const bytes = (content: Uint8Array) => readOrders(content, async () => {});
  const read = (text: string) => bytes(Buffer.from(text));

  test('a CSV file may have any quotes, line ends and separators', async () => {
    const text =
      'Order ID;Item Name;"Listing ID,a,b,c";Transaction ID;Date Paid\r1;"a ""b""\r\nc;d";x;9;1/2/26\r\n\n2;e "f";;8;1/2/26';
    const { orders } = await read(text);
    expect(orders.map(({ items }) => items[0]!.name)).toEqual(['a "b" c;d', 'e "f"']);
  });

  test.each([
    ['The Millers\r\nEst. 2024\n', 'The Millers ↵ Est. 2024'],
    ['QX1-TYE5-0-Ava\n_Rose-CE', 'QX1-TYE5-0-Ava _Rose-CE'],
  ])('line breaks that a buyer typed are marked, but not inside a code: %j', async (typed, variations) => {
    const text = `Order ID,Item Name,Transaction ID,Date Paid,Variations\n1,Sign,9,1/2/26,"${typed}"`;
    const { orders } = await read(text);
    expect(orders[0]!.items).toMatchObject([{ variations }]);
  });

  test.each(['sep=;\r\n', 'Table 1\n', '\n\n', ';;;\r\n', 'Orders, September\n\n'])(
    'what a spreadsheet writes above the columns: %j',
    async (above) => {
      const text = 'Order ID;Item Name;Listing ID;Date Paid\n1;Vase;1;1/2/26\n2;Mug;x;1/2/26';
      const { orders, rows } = await read(above + text);
      expect([orders.map(({ items }) => items[0]!.name), rows]).toEqual([['Vase', 'Mug'], 2]);
    },
  );

  test.each(['utf16le', 'latin1', 'utf8'] as const)('%s', async (encoding) => {
    const text = '\ufeffOrder ID,Item Name,Listing ID,Date Paid\n1,Käthe’s Vase,1,1/2/26';
    const content = Buffer.from(encoding === 'latin1' ? text.slice(1).replace('’', '\x92') : text, encoding);
    expect((await bytes(content)).orders[0]!.items[0]!.name).toBe('Käthe’s Vase');
  });

  test.each([
    ['\n\n', 'That file is empty.'],
    ['PK\x03\x04', "That's an Excel file."],
    ['Payment ID,Buyer Username,Buyer Name,Order ID,Gross Amount,Fees,Net Amount', "doesn't look like"],
    ['Date,Type,Title,Info,Currency,Amount,Fees & Taxes,Net,Tax Details', "doesn't look like"],
    ['Order/adjustment ID,Type,Order created time', "doesn't look like"],
  ])('%j is refused', async (text, why) => {
    await expect(read(text)).rejects.toThrow(why);
  });

  test('rows are skipped if a spreadsheet has rounded or shortened their order numbers', async () => {
    const { orders, skipped } = await read(sample('TikTok-orders-damaged-by-spreadsheet.csv'));
    expect([orders, skipped.length]).toEqual([[], 4]);
    expect((await read(sample(ORDERS).replace(/\b9000000/g, '900000000'))).orders).toHaveLength(5);
    const [head, , , only] = sample(TIKTOK).split('\n');
    expect((await read(`${head}\n${only!.replace(/^\d+/, '576461413038785000')}\n`)).orders).toHaveLength(1);
  });

  test('a SKU that a spreadsheet has shortened is ignored, and "2,00" means two pieces', async () => {
    const damaged = sample(ITEMS).replace(
      '"Mara Testwell (maratestwell)",1,',
      '"Mara Testwell (maratestwell)","2,00",',
    );
    const { orders, warnings } = await read(damaged.replace('KEY-01', '4.00638E+12'));
    expect(warnings[0]).toContain('shortened the SKU of 1 item, so it is known by name only');
    expect(orders[0]!.items).toMatchObject([{ sku: '', listingId: '9100000031', qty: 2 }]);
  });

  test('if two TikTok files were joined, an order in both of them counts once, as the later file has it', async () => {
    const [head, ...rows] = sample(TIKTOK).trimEnd().split('\n');
    const older = rows.map((row) => row.replace('Shipped,In transit', 'To ship,Awaiting shipment'));
    const { orders } = await read(`${[head, ...rows].join('\n')}\n`);
    for (const between of [[], [head!.replace(/^\ufeff/, '')]])
      for (const both of [
        [...older, ...between, ...rows],
        [...rows, ...between, ...older],
      ])
        expect((await read(`${[head, ...both].join('\n')}\n`)).orders).toEqual(orders);
  });

  test.each([1, 2])(
    'if two TikTok files were joined, an order at the end of one and the start of the next counts once, with all of %s equal lines',
    async (equal) => {
      const [head, line] = sample(TIKTOK).split('\n');
      const paid = line!.replace(',62.69,', `,${(18 * equal + 4.99 + 0.28 + 3.92).toFixed(2)},`);
      const file = Array.from({ length: equal }, () => paid);
      for (const times of [1, 2, 3]) {
        const rows = Array.from({ length: times }, () => file).flat();
        const { orders } = await read(`${[head, ...rows].join('\n')}\n`);
        expect(orders.map(({ items }) => items.length)).toEqual([equal]);
      }
    },
  );

  test('files of two months that were joined may have different columns', async () => {
    const month = sample(TIKTOK).trimEnd();
    const later = month
      .replace(/^\ufeff/, '')
      .replaceAll('9990000', '9980000')
      .split('\n')
      .map((line) => line.split(',').toSpliced(7, 1).join(','))
      .join('\n');
    const both = await read(`${month}\n${later}\n`);
    const alone = (await read(`${month}\n`)).orders;
    expect(both.skipped).toEqual([]);
    expect(both.orders.slice(alone.length)).toEqual(
      alone.map((order) => ({ ...order, ref: order.ref.replace('9990000', '9980000') })),
    );
  });

  test('the last row of an interrupted download is skipped', async () => {
    const whole = sample(ITEMS);
    const half = whole.indexOf(',online', whole.indexOf('Lee Nobody'));
    for (const end of [half - 3, whole.indexOf('"Lee Nobody') + 4]) {
      const { orders, skipped, warnings } = await read(whole.slice(0, end));
      expect(orders.map(({ ref }) => ref)).toEqual(['9000000101', '9000000102']);
      expect(skipped).toEqual([{ line: 5, reason: 'The file ends in the middle of this row.' }]);
      expect(warnings).toContainEqual(expect.stringContaining('more orders may be missing'));
    }
    // Some spreadsheets write no line break after the last line. But it has all its cells.
    expect((await read(whole.trimEnd())).skipped).toEqual([]);
  });

  test('a partly refunded Etsy order isn’t canceled', async () => {
    const part = sample(ORDERS).replace(',81.32,,', ',81.32,Partially Refunded,');
    const { orders } = await read(part.replace(',39.00,,', ',39.00,Refunded,'));
    expect(orders.map(({ status }) => status)).toMatchObject({ 2: 'cancelled', 3: 'shipped' });
    const untold = await read(part.replace('2.11,59.95', '0.00,0.00'));
    expect(untold.orders[3]!.status).toBe('shipped');
    // The seller kept a part of the money, such as the shipping.
    const off = await read(part.replace('Partially Refunded', 'Canceled'));
    expect(off.orders[3]!.status).toBe('cancelled');
  });

  test('the seller is warned if a spreadsheet has swapped days and months', async () => {
    const { warnings } = await read(sample(ORDERS).replace('09/04/25', '2009-04-25'));
    expect(warnings[0]).toContain('from 2009-04-25 to 2025-09-23');
  });
});

describe('in the shop', () => {
  let shop: ReturnType<typeof openShop>;
  beforeEach(() => void (shop = openShop()));

  /** Returns a value for each order, by the last three digits of its number. */
  const book = async <T>(look: (order: Awaited<ReturnType<typeof all>>[number]) => T) =>
    Object.fromEntries((await all()).map((order) => [order.ref.slice(-3), look(order)]));
  const all = async () => good(await shop.calls.orders()).orders;

  test('Etsy: the revenue is what the seller received, including gift wrap and minus partial refunds', async () => {
    await shop.bringIn(ORDERS);
    // The payment before Etsy's fee, minus the refund: "Card Processing Fees" + "Order Net".
    expect(await book(({ money, tax }) => Math.round((money.revenue + tax) * 100) / 100)).toEqual({
      101: 22.51,
      102: 53.1,
      103: 39,
      104: 58,
      105: 70.7,
    });
    expect(await book(({ processingActual }) => processingActual)).toMatchObject({ 101: 0.97, 104: 2.11 });
    expect(await book(({ status }) => status)).toMatchObject({ 101: 'shipped', 104: 'shipped', 105: 'new' });
  });

  test('in the accountant’s file, sales, discounts and shipping add up to the revenue, even with gift wrap and refunds', async () => {
    await shop.bringIn(ORDERS);
    const file = join(shop.dir, 'sales.csv');
    shop.pick(file);
    good(await shop.calls.export(null, null));
    const rows = readFileSync(file, 'utf8').trim().split('\r\n').slice(1);
    const sums = rows.map(
      (row) => row.split(',').slice(6, 10).map(Number) as [number, number, number, number],
    );
    expect(sums).toHaveLength(5);
    for (const [sales, discount, shipping, revenue] of sums)
      expect(sales - discount + shipping).toBeCloseTo(revenue, 5);
  });

  test('sales tax of typed sales is listed apart from what the marketplaces collected', async () => {
    await shop.bringIn(ORDERS);
    await shop.bringIn(TIKTOK);
    good(await shop.calls.order_save({ tax: 2.1, items: [{ name: 'Vase', total: 30 }] }));
    const { report } = good(await shop.calls.report(null, null));
    expect(report).toMatchObject({ tax: 8.7, taxByHand: 2.1 });
  });

  test('Etsy files with British words are read', async () => {
    const { preview } = await shop.bringIn('EtsySoldOrders2020-british.csv');
    expect(preview.warnings).toContainEqual(expect.stringContaining('2 orders are in GBP'));
    expect(await book((order) => [order.shipping, order.status, order.money.revenue])).toEqual({
      201: [6, 'shipped', 34],
      202: [0, 'new', 36],
    });
  });

  test('both Etsy files together make each order once, in whichever order they are imported, and importing them again adds nothing', async () => {
    const wanted = { items: ['Planter "Wave", small', 'Desk Tidy, hexagon'], revenue: 53.1, fee: 1.97 };
    const second = () =>
      book((order) => ({
        items: order.items.map(({ name }) => name),
        revenue: order.money.revenue,
        fee: order.processingActual,
      }));
    expect(await shop.bringIn(ITEMS)).toMatchObject({ added: 6, updated: 0 });
    const { preview, ...done } = await shop.bringIn(ORDERS);
    expect([done.added, done.updated, preview.missing]).toEqual([0, 5, ['9000000106']]);
    expect(await second()).toMatchObject({ 102: wanted });
    const both = await all();
    expect((await shop.bringIn(ITEMS)).preview).toMatchObject({ fresh: 0, update: 0, same: 6 });
    expect(await all()).toEqual(both);

    shop = openShop();
    await shop.bringIn(ORDERS);
    await shop.bringIn(ITEMS);
    expect(await second()).toMatchObject({ 102: wanted });
  });

  test('a file moves an order to Shipped, but never back to New, and a canceled order stays canceled', async () => {
    const spool = good(await shop.calls.stock_save('spools', {})).item.id;
    const recipe = { colors: [{ spool, grams: 20 }] };
    good(await shop.calls.product_save({ name: 'Desk Tidy, hexagon', recipe }));
    await shop.bringIn(ITEMS);
    const ids = await book(({ id }) => id);
    good(await shop.calls.order_status(ids[106]!, 'printing'));
    good(await shop.calls.order_status(ids[101]!, 'done'));
    good(await shop.calls.order_status(ids[103]!, 'cancelled'));
    const posted = sample(ITEMS).replace('09/15/2025,,', '09/15/2025,09/17/2025,');
    const { preview } = await shop.bringIn(posted);
    // An order without a print takes no stock if a file moves it to Shipped. The seller is warned before.
    expect(preview.warnings).toContainEqual(expect.stringContaining('1 order on your board is shipped'));
    expect(await book(({ status }) => status)).toMatchObject({
      101: 'done',
      103: 'cancelled',
      105: 'new',
      106: 'shipped',
    });
  });

  test('orders without codes get them from a file, but a note that the seller has edited stays', async () => {
    const typed = { items: [{ name: 'Keychain', total: 18 }] };
    good(await shop.calls.order_save({ ...typed, ref: '9000000101', note: 'Pink bag' }));
    good(await shop.calls.order_save({ ...typed, ref: '999000000000000101' }));
    await shop.bringIn(ITEMS, {}, true);
    await shop.bringIn(TIKTOK, {}, true);
    const notes = async () =>
      (await all()).flatMap(({ note, codes }) => (codes.length > 0 ? [[note, codes.length]] : []));
    const code = 'QX1-TYE5-0-Ava_Rose-CE';
    const etsy = [`Pink bag · Primary color:Teal,Personalization:${code}`, 1];
    expect(await notes()).toEqual([etsy, [`My code: ${code}`, 1]]);

    // The buyer has written more, and then the seller has chosen a code.
    const both = `My code: ${code} Sorry: QX1-TYE5-0-Eva_Rose-7H`;
    const added = sample(TIKTOK).replaceAll(`My code: ${code}`, both);
    await shop.bringIn(added);
    expect(await notes()).toEqual([etsy, [both, 2]]);
    const { id } = (await all()).find(({ note }) => note === both)!;
    good(await shop.calls.order_save({ id, note: '' }));
    await shop.bringIn(added);
    expect(await notes()).toEqual([etsy]);
  });

  test('TikTok: new text is added to a note, and an unchanged note changes nothing', async () => {
    const code = 'QX1-TYE5-0-Ava_Rose-CE';
    const noted = (seller: string) => sample(TIKTOK).replaceAll(/(Credit card,,,\t),/g, `$1,${seller}`);
    const note = async () => (await book((order) => order.note))[101];
    await shop.bringIn(noted(`My code: ${code}`));
    expect((await shop.bringIn(noted(`My code: ${code}`))).preview).toMatchObject({ update: 0 });
    expect(await note()).toBe(`My code: ${code} · My code: ${code}`);
    await shop.bringIn(noted('Blue bag'));
    expect(await note()).toBe(`My code: ${code} · My code: ${code} · Blue bag`);
  });

  test('another code for a known order causes one warning, and a question when the order is made', async () => {
    const [ava, eva] = ['QX1-TYE5-0-Ava_Rose-CE', 'QX1-TYE5-0-Eva_Rose-7H'];
    await shop.bringIn(ITEMS);
    const corrected = sample(ITEMS).replace(ava, eva);
    const warnings = async (file: string) => (await shop.bringIn(file)).preview.warnings.join();
    expect(await warnings(corrected)).toContain('than your book for #9000000101.');
    expect(await warnings(corrected)).not.toContain('than your book');
    const known = async () => (await book(({ id, codes, note }) => ({ id, codes, note })))[101]!;
    expect(await known()).toMatchObject({ codes: [ava, eva], note: expect.stringContaining(eva) });

    // The seller has asked the buyer and emptied the note.
    good(await shop.calls.order_save({ id: (await known()).id, note: '' }));
    expect(await warnings(corrected)).not.toContain('than your book');
    expect(await known()).toMatchObject({ codes: [ava], note: '' });

    // Without its offer, the code was read together with the next word.
    shop = openShop();
    await shop.bringIn(sample(ITEMS).replace(ava, `${ava.replace('-', ' - ')}-thanks`));
    expect(await warnings(ITEMS)).not.toContain('than your book');

    // A code that was cut off may be for any name, so the seller is warned.
    shop = openShop();
    await shop.bringIn(ITEMS);
    expect(await warnings(sample(ITEMS).replace(ava, 'QX1-TYE5-0'))).toContain('than your book');
  });

  test('TikTok: amounts that every line repeats count once, refunds are subtracted, and canceled orders return their stock', async () => {
    const spool = good(await shop.calls.stock_save('spools', { grams: 1000 })).item.id;
    const recipe = { colors: [{ spool, grams: 100 }] };
    good(await shop.calls.product_save({ name: 'Cookie cutter set', recipe }));
    const paid = sample(TIKTOK)
      .replace('Canceled,Canceled,Cancel,', 'To ship,,,')
      .replace(',35,35,', ',35,0,')
      .replace('09/11/2026 1:00:00 PM', '');
    await shop.bringIn(paid);
    const money = () => book((order) => [order.status, order.money.revenue, order.tax]);
    expect(await money()).toEqual({ 101: ['new', 62.99, 4.2], 102: ['shipped', 36, 0], 103: ['new', 35, 0] });
    const ids = await book(({ id }) => id);
    good(await shop.calls.order_status(ids[103]!, 'done'));
    const grams = async () => good(await shop.calls.state()).spools[0]!.grams;
    expect(await grams()).toBe(900);
    await shop.bringIn(TIKTOK);
    expect([(await money())[103]![0], await grams()]).toEqual(['cancelled', 1000]);
  });

  test('TikTok: an order with some canceled pieces still has to be made', async () => {
    const part = sample(TIKTOK)
      .replace(
        ',Awaiting shipment,,Normal,999100000000001011',
        ',Awaiting shipment,Cancel,Normal,999100000000001011',
      )
      .replace(',2,0,22.5', ',2,1,22.5');
    const canceled = () => book(({ items }) => items.reduce((sum, item) => sum + (item.canceled ?? 0), 0));
    await shop.bringIn(part.replace(/^.*999100000000001010.*\r\n/m, ''));
    expect(await book(({ status }) => status)).toMatchObject({ 101: 'new', 103: 'cancelled' });
    expect(await canceled()).toMatchObject({ 101: 1 });
    await shop.bringIn(TIKTOK);
    expect(await canceled()).toMatchObject({ 101: 0 });
    // The variation may have been renamed since.
    await shop.bringIn(part.replace(',Small,', ',S (5 in),'));
    expect(await canceled()).toMatchObject({ 101: 1 });
    // If the seller adds the piece again, it stays.
    const order = good(await shop.calls.orders()).orders.find(({ ref }) => ref.endsWith('101'))!;
    good(
      await shop.calls.order_save({
        id: order.id,
        items: order.items.map((item) => ({ ...item, canceled: 0 })),
      }),
    );
    await shop.bringIn(part);
    expect(await canceled()).toMatchObject({ 101: 0 });
  });

  test('TikTok: if a later file cancels one of two equal lines, the other stays', async () => {
    const [, line] = /^(.*999100000000001010.*\r\n)/m.exec(sample(TIKTOK))!;
    const twice = sample(TIKTOK).replace(line!, line! + line!);
    const wanted = () =>
      book(({ items }) => items.reduce((sum, { qty, canceled = 0 }) => sum + qty - canceled, 0));
    const less = twice.replace(line!, line!.replace(',1,0,18,', ',1,1,18,'));
    const { preview } = await shop.bringIn(less);
    expect(preview.sample[0]).toMatchObject({
      items: [{ qty: 1 }, { qty: 2 }],
      money: (await book(({ money }) => money))[101],
    });
    await shop.bringIn(twice);
    expect(await wanted()).toMatchObject({ 101: 4 });
    await shop.bringIn(less);
    expect(await wanted()).toMatchObject({ 101: 3 });
  });

  test('TikTok: an order whose buyer asked to cancel comes back if a later file has it as open', async () => {
    const asked = sample(TIKTOK).replaceAll('Awaiting shipment,,', 'Awaiting shipment,Cancel,');
    await shop.bringIn(TIKTOK);
    good(await shop.calls.order_status((await book(({ id }) => id))[101]!, 'file'));
    expect((await shop.bringIn(asked)).preview).toMatchObject({ update: 1, same: 2 });
    const status = () => book((order) => order.status);
    expect(await status()).toMatchObject({ 101: 'cancelled' });
    // The file may be older than the last one.
    await shop.bringIn(TIKTOK);
    expect(await status()).toMatchObject({ 101: 'cancelled' });
    const later = sample(TIKTOK).replace('09/11/2026 12:30', '09/11/2099 12:30');
    expect((await shop.bringIn(later)).preview).toMatchObject({ update: 2 });
    expect(await status()).toEqual({ 101: 'new', 102: 'shipped', 103: 'cancelled' });
    // What was made before the order was canceled isn't made again.
    await shop.calls.order_status((await book(({ id }) => id))[101]!, 'packed');
    await shop.bringIn(asked);
    expect(await status()).toMatchObject({ 101: 'cancelled' });
    await shop.bringIn(later);
    expect(await status()).toMatchObject({ 101: 'packed' });
  });

  test('TikTok: a partial refund lowers the revenue, and the seller is told that it may include tax', async () => {
    const { preview } = await shop.bringIn(sample(TIKTOK).replace('62.69,,', '62.69,10,'));
    expect(preview.warnings).toContainEqual(
      expect.stringContaining('1 order with sales tax was partly refunded'),
    );
    expect(await book(({ money, tax }) => [money.revenue, tax])).toMatchObject({ 101: [52.99, 4.2] });
  });

  test('TikTok files in other languages are read: dates begin with the day, and the times tell the status', async () => {
    await shop.bringIn('TikTok-orders-day-first-other-language.csv');
    expect(await book((order) => [order.date, order.status])).toEqual({
      201: ['2026-09-04', 'shipped'],
      202: ['2026-09-03', 'cancelled'],
      203: ['2026-09-02', 'new'],
    });
  });

  test('an amount that a spreadsheet has damaged is restored, left out or reported, but never silently 0', async () => {
    const { preview } = await shop.bringIn('EtsySoldOrderItems-saved-by-german-spreadsheet.csv');
    expect(preview.warnings.join('\n')).toContain('shipping, tax or discount of 2 orders');
    expect(await book(({ items }) => [items[0]!.name, items[0]!.total])).toEqual({
      301: ['Dad’s Tool Sign – large', 24.9],
      302: ['Mini Vase', 6.24],
    });
    await shop.bringIn(ORDERS);
    const right = await all();
    // One damaged amount follows from the others in its row. Two of them don't.
    await shop.bringIn(sample(ORDERS).replace(',18.00,,,0.00,0,4.51', ',18. Mai,,,0.00,0,4.51'));
    expect(await all()).toEqual(right);
    const spoilt = await shop.bringIn(
      sample(ORDERS).replace(',18.00,,,0.00,0,4.51', ',18. Mai,,,0.00,0,04. Mai'),
    );
    expect(spoilt.preview.skipped).toMatchObject([{ line: 2, reason: expect.stringContaining('"18. Mai"') }]);
    expect(await all()).toEqual(right);
  });

  test('importing an undamaged file corrects a damaged one, but nothing that the seller typed', async () => {
    const facts = () =>
      book(({ date, shipping, items, money }) => [date, shipping, items.length, money.revenue]);
    await shop.bringIn(ITEMS);
    const right = await facts();

    shop = openShop();
    const spool = good(await shop.calls.stock_save('spools', { grams: 1000 })).item.id;
    const recipe = { colors: [{ spool, grams: 100 }] };
    good(await shop.calls.product_save({ name: 'Desk Tidy, hexagon', recipe }));
    good(await shop.calls.product_save({ name: 'Planter "Wave", small', recipe }));
    const damaged = sample(ITEMS)
      .replace(/^(.....).25/gm, '$1/24')
      .replace(',4.51,', ',0,')
      .replace(/^.*9200000011.*\n/m, '');
    await shop.bringIn(damaged);
    expect(await facts()).toMatchObject({ 101: ['2024-09-21', 0, 1, 18], 102: ['2024-09-18', 0, 1, 39.1] });
    const ids = await book(({ id }) => id);
    good(await shop.calls.order_status(ids[102]!, 'done'));
    good(await shop.calls.order_save({ id: ids[103]!, date: '2025-01-02', shipping: 1 }));

    expect((await shop.bringIn(ITEMS)).preview).toMatchObject({ fresh: 0, update: 5, same: 1 });
    expect(await facts()).toEqual({ ...right, 103: ['2025-01-02', 1, 1, 31] });
    // This includes the tidy that was missing in the first file.
    expect(good(await shop.calls.state()).spools[0]!.grams).toBe(700);
    expect((await shop.bringIn(ITEMS)).preview.same).toBe(6);
  });

  test('an order that the seller canceled stays canceled when an older file is imported', async () => {
    await shop.bringIn(ORDERS);
    const [first] = await all();
    good(await shop.calls.order_status(first!.id, 'cancelled'));
    await shop.bringIn(ORDERS);
    expect((await all())[0]).toMatchObject({ status: 'cancelled' });
  });

  test('orders missing at the start or end of a month are listed as maybe canceled, but not those too new for Etsy’s files', async () => {
    const etsy = (ref: string, date: string) =>
      shop.calls.order_save({ source: 'etsy', ref, date, items: [{ name: 'Vase', total: 5 }] });
    for (const date of ['2025-08-31', '2025-09-01', '2025-09-30', '2025-10-01']) good(await etsy(date, date));
    const missing = async () => (await shop.bringIn(ORDERS)).preview.missing;
    expect(await missing()).toEqual(['2025-09-01', '2025-09-30']);
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(2025, 8, 25) });
    onTestFinished(() => void vi.useRealTimers());
    expect(await missing()).toEqual(['2025-09-01']);
  });

  test('an older file undoes neither a refund nor a return, and a refund is added to a typed discount', async () => {
    const before = sample(TIKTOK)
      .replace(',48,12,', ',48,0,')
      .replace('Canceled,Canceled,Cancel,', 'Shipped,,,')
      .replace(',35,35,', ',35,0,')
      .replace('09/11/2026 1:00:00 PM', '');
    const older = sample(ORDERS).replace('0.00,2.11,59.95', '0.00,0.00,0.00');
    const facts = () => book(({ status, discount, money }) => [status, discount, money.revenue]);
    await shop.bringIn(before);
    expect(await facts()).toMatchObject({ 102: ['shipped', 0, 48], 103: ['shipped', 0, 35] });
    good(await shop.calls.order_save({ id: (await book(({ id }) => id))[102]!, discount: 3 }));
    await shop.bringIn(TIKTOK);
    expect(await facts()).toMatchObject({ 102: ['shipped', 15, 33], 103: ['cancelled', 0, 35] });
    await shop.bringIn(before);
    await shop.bringIn(TIKTOK);
    expect(await facts()).toMatchObject({ 102: ['shipped', 15, 33], 103: ['cancelled', 0, 35] });

    shop = openShop();
    await shop.bringIn(older);
    expect((await facts())[104]![2]).toBe(76);
    await shop.bringIn(ORDERS);
    const right = await all();
    expect((await facts())[104]![2]).toBe(58);
    expect((await shop.bringIn(older)).preview.update).toBe(5);
    expect(await all()).toEqual(right);
  });

  test('a refund higher than the price of the items also lowers the shipping', async () => {
    // Of $72 for the items and $4 for shipping, $74 were refunded.
    const back = sample(ORDERS).replace('0.00,2.11,59.95', '0.00,0.50,1.64');
    await shop.bringIn(back);
    expect((await book(({ money }) => money.revenue))[104]).toBe(2);
  });

  test('an item that the seller takes out of an order is refunded once, whether the file told the refund before or after', async () => {
    const back = sample(TIKTOK).replace(',62.69,,', ',62.69,18,');
    const order = async () => (await all()).find(({ ref }) => ref.endsWith('101'))!;
    for (const [before, after] of [
      [back, back],
      [TIKTOK, back],
    ] as const) {
      shop = openShop();
      await shop.bringIn(before);
      const { id, items } = await order();
      good(await shop.calls.order_save({ id, items: items.slice(1) }));
      await shop.bringIn(after);
      // $63 for the items, minus a discount of $5, and $4.99 for shipping.
      expect((await order()).money).toMatchObject({ revenue: 44.99, discount: 5 });
      good(await shop.calls.order_save({ id, discount: 7 }));
      expect((await order()).money.revenue).toBe(42.99);
    }
  });

  test('an order whose items aren’t known is never linked to a product', async () => {
    const { product } = good(await shop.calls.product_save({ name: 'Tidy' }));
    const { preview } = await shop.bringIn(ORDERS);
    expect([preview.unmatched, preview.warnings.at(-1)]).toEqual([
      [],
      expect.stringContaining('Order Items'),
    ]);
    const [one] = await all();
    good(await shop.calls.order_link(one!.id, 0, product.id, true));
    expect((await all()).filter(({ money }) => money.unknown === 0)).toHaveLength(1);
  });

  test('the seller chooses an item’s product only once', async () => {
    const { product } = good(await shop.calls.product_save({ name: 'Tidy' }));
    const { preview } = await shop.bringIn(ITEMS, { 'Desk Tidy, hexagon': product.id });
    expect(preview.unmatched).toContainEqual({ name: 'Desk Tidy, hexagon', qty: 2 });
    const tidies = async () =>
      (await all()).flatMap(({ items }) => items).filter(({ productId }) => productId === product.id).length;
    expect(await tidies()).toBe(2);
    await shop.bringIn(sample(ITEMS).replaceAll(',9000000', ',9100000').replaceAll(',92000000', ',92000001'));
    expect(await tidies()).toBe(4);
  });

  test('importing a large file doesn’t block anything, and changes made meanwhile are kept', async () => {
    const rows = Array.from({ length: 20_000 }, (_, i) => `1/2/26,${i},${i},Vase,1,5`);
    writeFileSync(
      join(shop.dir, 'big.csv'),
      `Sale Date,Order ID,Transaction ID,Item Name,Quantity,Price\n${rows.join('\n')}`,
    );
    shop.pick(join(shop.dir, 'big.csv'));
    let turns = 0;
    const clock = setInterval(() => turns++, 5);
    const { token } = good(await shop.calls.import_pick());
    const commit = shop.calls.import_commit(token);
    const spool = good(await shop.calls.stock_save('spools', { grams: 7 })).item;
    expect(await commit).toEqual({ ok: true, added: 20_000, updated: 0 });
    clearInterval(clock);
    expect(good(await shop.calls.state())).toMatchObject({ orderCount: 20_000, spools: [spool] });
    const told = shop.events.flatMap((event) => (event.what === 'progress' ? [event.pct] : []));
    expect(Math.min(turns, told.length)).toBeGreaterThan(9);
  });

  test('a file that the book has no room for can be imported later, and only once', async () => {
    const orders = Array.from({ length: 19_998 }, (_, i) => ({ id: `or${String(i).padStart(8, '0')}` }));
    writeFileSync(join(shop.dir, 'money.json'), JSON.stringify({ v: 2, orders }));
    shop.pick(join(SAMPLES, TIKTOK));
    const { token } = good(await shop.calls.import_pick());
    expect(await shop.calls.import_commit(token)).toMatchObject({
      error: expect.stringContaining('this file has 3 new ones (room for 2).'),
    });
    good(await shop.calls.order_remove(orders[0]!.id));
    expect(await shop.calls.import_commit(token)).toEqual({ ok: true, added: 3, updated: 0 });
    expect(await shop.calls.import_commit(token)).toMatchObject({ ok: false });
  });
});
