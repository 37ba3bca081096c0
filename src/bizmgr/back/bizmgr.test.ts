import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openDataFolder } from '../../base/back/data_folder.js';
import { inDir } from '../../base/back/in_dir.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { openPage } from '../../base/fixtures/page.js';
import { madeForPieces } from '../../money/core/made_for.js';
import { good, openShop } from '../../money/fixtures/open_shop.js';
import { partsCatalogue } from '../../parts/back/api.js';
import { offerCodes } from '../../personalize/back/api.js';
import { buildOffer } from '../../personalize/back/offers.js';
import { pageOffer } from '../../personalize/back/page_offer.js';
import { listSources } from '../../personalize/back/sources.js';
import { encodeCode } from '../../personalize/core/buyer_code.js';
import { KEYCHAIN, offer } from '../../personalize/fixtures/offers.js';
import { loadCatalog } from '../../studio/back/api.js';
import { offerPrinters, type PrinterApi } from '../../printer/back/api.js';
import type { ManagerCalls } from '../core/channels.js';
import { register } from './bizmgr.js';
import { lastWeek } from './last_week.js';

const CODES = ['QX1-AAAA-1-Theo-V5', 'qx1-aaaa-1-mila-v5'];

/** Starts the manager's back end. Start it again with the same `dir` to test a restart. */
function start(dir: string) {
  const page = openPage();
  const logged: unknown[][] = [];
  const { readJSON, writeJSON } = openDataFolder(() => dir);
  const log = (...parts: unknown[]) => void logged.push(parts);
  register({ handle: page.handle, log, readJSON, writeJSON, inModels: (path) => inDir(dir, path) });
  return { calls: page.calls<ManagerCalls>('bizmgr'), logged };
}

/** Writes a print file. */
function printFile(dir: string, name: string) {
  mkdirSync(dir, { recursive: true });
  const stl = join(dir, `${name}.stl`);
  writeFileSync(stl, 'solid');
  return { stl, colored: null };
}

test('without My shop, the calls succeed and say that it is missing', async () => {
  const { calls } = start(tempDir());
  expect(await calls.status()).toEqual({ ok: true, money: false });
  expect(await calls.today()).toMatchObject({ ok: true, money: false, orders: [] });
  expect(await calls.ordermade('or1', CODES[0]!, { stl: '', colored: null })).toEqual({
    ok: true,
    pieces: [],
  });
});

test('buyer codes are removed from a question for the AI, because they contain texts by buyers', async () => {
  const { calls } = start(tempDir());
  const text = `Is ${CODES[0]} printed, and ${CODES[1]}?`;
  expect(await calls.unnamed(text)).toEqual({ ok: true, text: 'Is [code] printed, and [code]?' });
});

test('an order is handed over once the files for all its codes are made, and only while it is new', async () => {
  const bed = [180, 180, 180];
  const printer = { list: () => [{ id: 'pr000000000001' }], presetFor: () => ({ bed }), prints: () => [] };
  offerPrinters({ ...printer, onPrint() {}, onOthersLook() {}, answerNeeds() {} } as unknown as PrinterApi);
  const shop = openShop();
  const dir = tempDir();
  const item = (note: string, qty = 1) => ({
    buyer: 'Kate Miller',
    note,
    items: [{ name: 'Sign for Kate Miller', qty }],
  });
  const two = good(
    await shop.calls.order_save({ ref: '8001', date: '2026-11-02', ...item(CODES.join(' and ')) }),
  ).order;
  const shipped = good(await shop.calls.order_save(item(CODES[0]!, 3))).order;
  const mixed = good(
    await shop.calls.order_save({ items: [{ name: 'Sign', variations: CODES[0] }, { name: 'Vase' }] }),
  ).order;
  const { calls } = start(dir);
  const spool = good(await shop.calls.stock_save('spools', { material: 'PETG', color: 'Red' })).item.id;
  const recipe = { colors: [{ spool, grams: 8 }] };
  await shop.calls.product_save({ name: 'Sign for Kate Miller', recipe });
  const [theo, mila] = [printFile(dir, 'theo'), printFile(dir, 'mila')];
  expect(await calls.ordermade(two.id, CODES[0]!, theo)).toEqual({
    ok: false,
    error: "That order isn't on today's list.",
  });
  const today = good(await calls.today());
  expect(today.orders.find(({ id }) => id === two.id)).toMatchObject({
    title: 'Sign for',
    codes: CODES,
    at: new Date(2026, 10, 2).getTime(),
  });
  expect(JSON.stringify(today)).not.toContain('Miller');

  expect(await calls.ordermade(two.id, CODES[0]!, theo)).toEqual({ ok: true, pieces: [] });
  // After a restart, only the second code is still to be made.
  const next = start(dir);
  const left = good(await next.calls.today()).orders.find(({ id }) => id === two.id);
  expect(left!.codes).toEqual([CODES[1]]);
  // An older plan may still ask for the first file, and gets it.
  expect(await next.calls.madefile(two.id, CODES[0]!.toLowerCase())).toEqual({ ok: true, file: theo });
  const pieces = [theo, mila].map((file) => ({
    ...file,
    name: 'Sign for Kate Miller',
    count: 1,
    material: 'PETG',
    color: 'Red',
  }));
  expect(await next.calls.ordermade(two.id, CODES[1]!.toUpperCase(), mila)).toEqual({
    ok: true,
    pieces,
    layout: { title: 'order 8001', bed },
    // With this, My shop notices if the order changes after its file was made.
    madeFor: {
      ...madeForPieces(two, [], []),
      pieces: CODES.map((code) => expect.objectContaining({ code, count: 1 })),
    },
  });

  expect(await next.calls.ordermade(shipped.id, CODES[0]!, theo)).toMatchObject({ pieces: [{ count: 3 }] });
  await shop.calls.order_status(shipped.id, 'shipped');
  expect(await next.calls.ordermade(shipped.id, CODES[0]!, theo)).toEqual({ ok: true, pieces: [] });
  expect(await next.calls.ordermade(mixed.id, CODES[0]!, theo)).toMatchObject({
    pieces: [],
    note: 'The order has other items too: make its print file in My shop.',
  });

  // The piece was changed in the 3D Workshop, so its new version is used.
  for (const ending of ['blend', 'glb', 'stl']) writeFileSync(join(dir, `model_v2.${ending}`), '');
  expect(await next.calls.madefile(two.id, CODES[0]!)).toMatchObject({
    file: { stl: join(dir, 'model_v2.stl') },
  });
  shop.quit();
});

test.each(['new', 'done'] as const)(
  'a file for a plan from another computer is accepted if the order is "%s"',
  async (step) => {
    const shop = openShop();
    const { order } = good(await shop.calls.order_save({ note: CODES[0], items: [{ name: 'Sign' }] }));
    good(await shop.calls.order_status(order.id, step));
    const dir = tempDir();
    const { calls } = start(dir);
    expect(await calls.madefile(order.id, CODES[0]!)).toEqual({ ok: true, file: null });
    expect(await calls.ordermade(order.id, CODES[0]!, printFile(dir, 'theo'))).toMatchObject({ ok: true });
    shop.quit();
  },
);

test('a plan makes no files for codes that the note replaces, and none for canceled orders', async () => {
  const draft = buildOffer(
    offer(KEYCHAIN),
    listSources(await loadCatalog(), partsCatalogue()),
    '0a1b2c3d4e5f',
  );
  const page = pageOffer(draft);
  offerCodes(() => Promise.resolve([page]));
  onTestFinished(() => offerCodes(() => Promise.resolve([])));
  const codeOf = (name: string) => (encodeCode(page, { d: 0, texts: [name] }) as { code: string }).code;
  const [paula, paulina] = [codeOf('Paula'), codeOf('Paulina')];
  const damaged = codeOf('Mila').replace('Mila', 'Mlia');

  const shop = openShop();
  const dir = tempDir();
  const { calls } = start(dir);
  for (const old of [paula, damaged]) {
    const item = { name: 'Keychain', qty: 1, variations: old };
    const { order } = good(await shop.calls.order_save({ items: [item], note: `Make it ${paulina}` }));
    expect(good(await calls.today()).orders.find(({ id }) => id === order.id)).toMatchObject({
      codes: [paulina],
      unsure: true,
    });
    expect(await calls.madefile(order.id, old)).toMatchObject({ ok: false });
    expect(await calls.madefile(order.id, paulina)).toEqual({ ok: true, file: null });
    const made = await calls.ordermade(order.id, paulina, printFile(dir, order.id));
    expect(made).toMatchObject({ pieces: [], note: expect.stringContaining('has a question') });

    await shop.calls.order_status(order.id, 'cancelled');
    expect(await calls.madefile(order.id, paulina)).toMatchObject({ ok: false });
  }

  // Both codes are for keychains, but one of the items is a coaster, so nothing is handed over.
  const items = [{ name: 'Keychain', variations: paula }, { name: 'Coaster' }];
  const { order } = good(await shop.calls.order_save({ items, note: paulina }));
  expect(good(await calls.today()).orders.find(({ id }) => id === order.id)!.codes).toEqual([paulina]);
  expect(await calls.ordermade(order.id, paulina, printFile(dir, order.id))).toMatchObject({
    pieces: [],
    note: expect.stringContaining('has a question'),
  });

  const clear = { name: 'Name keychain', variations: codeOf('Zoe') };
  const { order: next } = good(
    await shop.calls.order_save({ items: [clear, { ...clear, variations: codeOf('Max') }] }),
  );
  expect(good(await calls.today()).orders[0]).toMatchObject({
    id: next.id,
    codes: [codeOf('Zoe'), codeOf('Max')],
  });
  shop.quit();
});

test('if there are too many orders, those with a code come first', async () => {
  const shop = openShop();
  const save = (note = '') => shop.calls.order_save({ note, items: [{ name: 'Vase', qty: 1 }] });
  const coded: string[] = [];
  for (let i = 0; i < 120; i++) {
    const { order } = good(await save(i % 60 === 30 ? CODES[0] : ''));
    if (order.codes.length) coded.push(order.id);
  }
  const { orders, count } = good(await start(tempDir()).calls.today());
  expect(count).toBe(120);
  expect(orders).toHaveLength(50);
  expect(orders.slice(0, 2).map(({ id }) => id)).toEqual(coded);
  shop.quit();
});

test('a buyer is recognized by the full name or the first name', async () => {
  const shop = openShop();
  for (const buyer of ['Kate Miller', 'Zoë Müller', 'Li Wu', 'Sam Black'])
    await shop.calls.order_save({ buyer, items: [{ name: 'Sign', qty: 1 }] });
  const texts: Record<string, boolean> = {
    'Thank Kate for her order.': true,
    "kate miller's sign comes first.": true,
    "Zoe's lamp": true,
    'Ask Li Wu.': true,
    'Print the mill and a skate ramp.': false,
    'Black Friday: Miller vases': false,
  };
  expect(await start(tempDir()).calls.named(Object.keys(texts))).toEqual({
    ok: true,
    named: Object.values(texts),
  });
  shop.quit();
});

test('an agent gets the prices, costs, filament and printers of the shop, but no names of buyers', async () => {
  const ruby = { id: 'pr000000000001', name: 'Ruby', model: 'mk4', bed: [250, 210, 220] };
  const printer = {
    list: () => [ruby],
    presetFor: () => null,
    prints: () => [],
    onPrint() {},
    onOthersLook() {},
    answerNeeds() {},
  };
  offerPrinters(printer as unknown as PrinterApi);
  const shop = openShop();
  const { calls } = start(tempDir());
  expect(await calls.facts('Am I too cheap?')).toEqual({ ok: true, facts: '' });
  // A new owner may have entered only the costs, and no sales or stock yet.
  await shop.calls.settings({ kwh: 0.345, labourRate: 18 });
  await shop.calls.fees({ tiktok: { referralPct: 8.5 } });
  expect(good(await calls.facts('Price a print')).facts).toContain(
    'Costs in My shop: filament without a price of its own $20 per kg; power 120 W at $0.345 per kWh; 5% of prints fail; work $18 an hour; Etsy takes: Listing renewal (1 × $0.20), Transaction fee 6.5%, Payment processing 3% + $0.25, only for sales from Offsite Ads 15%; TikTok Shop takes: Referral fee 8.5%.',
  );

  const white = { material: 'PLA' as const, color: 'White', grams: 420, costPerKg: 20 };
  const { item: spool } = good(await shop.calls.stock_save('spools', white));
  const recipe = { colors: [{ spool: spool.id, grams: 100 }], hours: 3 };
  for (let i = 0; i < 40; i++) await shop.calls.product_save({ name: `Vase ${i}`, price: 5 });
  await shop.calls.product_save({ name: 'Ghost planter', price: 18, recipe });
  await shop.calls.product_save({ name: 'Sign for Zoe Quill', price: 30 });
  await shop.calls.product_save({ name: 'Ghost planter', price: 30, recipe });
  const items = [{ name: 'Ghost planter', qty: 2, unit: 18 }];
  await shop.calls.order_save({ buyer: 'Zoe Quill', items });

  const { facts } = good(await calls.facts('Are my ghost planters too cheap?'));
  expect(facts).toMatch(
    /- Ghost planter: price \$18\.00, costs \$\d\.\d\d to make, takes 3 h and 100 g, 2 sold, .* 2 to make for orders/,
  );
  // A second product has the same name.
  expect(facts).toMatch(/- Ghost planter: price \$30\.00, .*, none sold lately/);
  expect(facts).toContain('Filament left: White PLA: 420 g, $20 per kg.');
  // A cost without the filament would be much too low, and the price would seem high enough.
  expect(facts).toContain('- Vase 0: price $5.00, costs to make not all known,');
  expect(facts).toContain('Orders on the board: 1 new.');
  expect(facts).toContain('Printers: Ruby (');
  expect(facts).not.toMatch(/Zoe|Quill/);
  expect(facts.length).toBeLessThan(4000);
  shop.quit();
});

test('the week ends yesterday', () => {
  vi.stubEnv('TZ', 'America/New_York');
  expect(lastWeek(new Date(2026, 9, 26, 9))).toEqual({
    from: '2026-10-19',
    to: '2026-10-25',
    fromText: 'Oct 19',
    toText: 'Oct 25',
  });
  expect(lastWeek(new Date(2026, 2, 1)).to).toBe('2026-02-28');
});
