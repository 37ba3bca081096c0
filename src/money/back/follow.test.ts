import { mkdirSync, readFileSync, renameSync, rmdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PlainError } from '../../base/core/plain_error.js';
import { offerPrinters, type NeedOf, type PrinterApi } from '../../printer/back/api.js';
import type { PrinterStatus } from '../../printer/core/channels.js';
import type { Print, PrintEnd } from '../../printer/core/prints.js';
import { elsewhere } from '../../sync/back/api.js';
import { doubtsOf, LOOKS_FAILED } from '../core/merge_orders.js';
import { isOutdated, madeForPieces } from '../core/made_for.js';
import type { ShopBook } from '../core/book.js';
import { PRINTED } from '../core/orders.js';
import { good, openShop, SAMPLES } from '../fixtures/open_shop.js';
import { myShop } from './api.js';

const PRINTER = 'pr000000000001';
const OTHER = 'pr000000000002';
const status = vi.fn<(id: string) => Promise<Partial<PrinterStatus>>>();
let shop: ReturnType<typeof openShop>;
let saved: string[];
/** The printers' record of prints. */
let record: Print[];
let tell: (print: Print) => void;
let needOf: NeedOf;
let othersLook: (file: string, failed: boolean) => void;

beforeEach(() => {
  vi.useFakeTimers();
  status.mockReset();
  record = [];
  saved = [PRINTER, OTHER];
  tell = () => {};
  offerPrinters({
    list: () =>
      saved.map((id) => ({
        id,
        name: 'Bench',
        kind: 'moonraker',
        model: id === PRINTER ? 'ender3' : 'mk4',
      })),
    presetFor: () => null,
    job: () => ({ name: 'vase', kind: 'gcode', printer: null }),
    status,
    prints: () => record,
    onPrint: (listener: typeof tell) => void (tell = listener),
    onOthersLook: (listener: typeof othersLook) => void (othersLook = listener),
    answerNeeds: (answer: NeedOf) => void (needOf = answer),
  } as unknown as PrinterApi);
  shop = openShop();
});
afterEach(() => {
  shop.quit();
  vi.useRealTimers();
});

/** An order of one vase that takes 100 g. Its print file has this many plates. */
async function order(plates = 1) {
  const spool = good(await shop.calls.stock_save('spools', { grams: 1000 })).item.id;
  good(await shop.calls.product_save({ name: 'Vase', recipe: { colors: [{ spool, grams: 100 }] } }));
  const { id } = good(await shop.calls.order_save({ items: [{ name: 'Vase' }] })).order;
  const dir = join(shop.dir, 'Models', 'vase');
  mkdirSync(dir, { recursive: true });
  const files = Array.from({ length: plates }, (_, i) => ({ stl: join(dir, `plate_${i + 1}.stl`) }));
  for (const { stl } of files) writeFileSync(stl, 'solid');
  const { file } = good(await shop.calls.order_file(id, files)).order;
  return { id, plates: file!.plates.map((plate) => plate.id) };
}
/** Replaces a print in the record. */
function write(print: Print): Print {
  record = [...record.filter(({ id }) => id !== print.id), print];
  tell(print);
  return print;
}
function start(whose: { id: string; plates: string[] }, plate = 0, more: Partial<Print> = {}): Print {
  const at = Date.now();
  const name = `${record.length}`;
  const print = {
    id: name,
    file: name,
    name,
    printer: PRINTER,
    sent: at,
    started: at,
    seen: true,
    ended: null,
  };
  return write({ ...print, for: { order: whose.id, plate: whose.plates[plate]! }, ...more });
}
const end = (print: Print, how: PrintEnd, progress: number | null = null) =>
  write({ ...print, ended: { how, at: Date.now(), progress } });
const printing = (id = '0') =>
  ({ state: 'Printing', printing: true, progress: 40, minutesLeft: 9, print: { id, own: true } }) as const;
const seen = async (id: string) => {
  const { status: step, file, live } = good(await shop.calls.orders(id)).orders[0]!;
  return { step, plates: file!.plates.map(({ state }) => state), live: Object.values(live) };
};
const grams = async () => good(await shop.calls.state()).spools[0]!.grams;
/** Returns the seconds between requests to the printer. */
async function pauses(count: number): Promise<number[]> {
  const found: number[] = [];
  for (let last = performance.now(); found.length < count;) {
    const asked = status.mock.calls.length;
    while (status.mock.calls.length === asked) await vi.advanceTimersByTimeAsync(500);
    found.push((performance.now() - last) / 1000);
    last = performance.now();
  }
  return found;
}

test('a printer without a filament changer gets a plate for each color, beside one that has a changer', async () => {
  const { id } = await order();
  const pieces = good(await shop.calls.order_pieces(id)).pieces;
  const { spools } = good(await shop.calls.state());
  good(await shop.calls.stock_save('spools', { ...spools[0]!, color: 'Gray' }));
  good(await shop.calls.settings({ changesFilament: true }));
  const colorFor = async (printer: string | null) => {
    good(await shop.calls.order_printer(id, printer));
    return good(await shop.calls.order_filaments(id, pieces)).filaments[0]!.color;
  };
  expect([await colorFor(PRINTER), await colorFor(OTHER)]).toEqual(['Gray', '']);

  // The printer with a changer may also be at another computer that shares the shop.
  saved = [PRINTER];
  expect(await colorFor(null)).toBe('');
  vi.spyOn(elsewhere(), 'isOn').mockReturnValueOnce(true);
  expect(await colorFor(null)).toBe('Gray');
});

test('printers are asked at a steady pace, less often while they fail, and soon again if they were busy', async () => {
  status.mockResolvedValue(printing());
  const one = await order();
  good(await shop.calls.state());
  start(one);
  expect(await pauses(3)).toEqual([1.5, 20, 20]);
  status.mockResolvedValue({ state: 'Not connected to the printer', printing: false, print: null });
  expect(await pauses(1)).toEqual([20]);
  expect((await seen(one.id)).live).toMatchObject([{ error: 'The printer is off or not connected.' }]);
  status.mockRejectedValue(new PlainError('No answer.'));
  expect(await pauses(6)).toEqual([20, 40, 80, 160, 300, 300]);
  expect((await seen(one.id)).live).toMatchObject([{ error: 'No answer.', progress: 40, printer: PRINTER }]);
  status.mockRejectedValue(Object.assign(new Error(), { code: 'BUSY' }));
  expect(await pauses(2)).toEqual([300, 10]);
  status.mockResolvedValue(printing());
  expect(await pauses(2)).toEqual([10, 20]);
});

test('each plate uses its filament, and the last one finishes the order, whichever printers they are on', async () => {
  const one = await order(3);
  good(await shop.calls.state());
  const [first, second] = [start(one, 0), start(one, 1, { printer: OTHER })];
  expect(await seen(one.id)).toMatchObject({ step: 'printing', plates: ['printing', 'printing', 'todo'] });
  end(second, 'done');
  end(first, 'done');
  expect(await seen(one.id)).toMatchObject({ step: 'printing', plates: ['printed', 'printed', 'todo'] });
  expect(await grams()).toBeCloseTo(933.33, 1);
  end(start(one, 2), 'done');
  expect((await seen(one.id)).step).toBe(PRINTED);
  expect(await grams()).toBe(900);
  expect(shop.events).toContainEqual({ what: 'changed', order: one.id, status: PRINTED, auto: true });
});

test.each(['stopped', 'failed', 'unknown'] as const)(
  'a plate whose print ended "%s" counts as printed after a good second print, or when the seller says so',
  async (how) => {
    const [one, two] = [await order(), await order()];
    good(await shop.calls.state());
    for (const order of [one, two]) {
      end(start(order), how);
      expect(await seen(order.id)).toMatchObject({ step: 'printing', plates: [how] });
    }
    // A stopped print may be started again on the printer itself.
    status.mockResolvedValue(printing());
    expect(await pauses(2)).toEqual([1.5, 20]);
    end(start(one), 'done');
    expect((await seen(one.id)).step).toBe(PRINTED);
    good(await shop.calls.plate_is(two.id, two.plates[0]!, 'printed'));
    expect((await seen(two.id)).step).toBe(PRINTED);
    // Reading the record again changes nothing.
    expect(await grams()).toBe(how === 'unknown' ? 800 : 700);
  },
);

test.each([
  ['only waits on its printer', 'unknown', { started: null, seen: false }],
  ['goes on', 'printing', {}],
  ['was stopped', 'unknown', { ended: { how: 'stopped', at: Infinity } }],
  ['failed', 'unknown', { ended: { how: 'failed', at: Infinity } }],
  ['is done', 'printed', { ended: { how: 'done', at: Infinity } }],
] as const)(
  'a plate whose first print ended unseen has the right state when its second print %s',
  async (_, state, later) => {
    const [one, both] = [await order(2), await order(2)];
    good(await shop.calls.state());
    const plates = [state, 'todo'];
    // Another computer sends the plate again, because it doesn't know the first print.
    const again = (whose: typeof one) => {
      record = [];
      write({ ...start(whose, 0, { id: 'again' }), ...later });
    };
    end(start(one), 'unknown');
    await vi.advanceTimersByTimeAsync(1000);
    again(one);
    expect(await seen(one.id)).toMatchObject({ plates });
    // Or it sends the plate before the first print has ended.
    const first = start(both);
    again(both);
    end(first, 'unknown');
    expect(await seen(both.id)).toMatchObject({ plates });
    shop.quit();
    shop = openShop(shop.dir);
    good(await shop.calls.state());
    expect(await seen(one.id)).toMatchObject({ plates });
  },
);

test('prints that the book doesn’t know yet are noted when My shop opens', async () => {
  const [begun, over] = [await order(), await order(2)];
  start(begun);
  end(start(over, 0), 'done');
  expect((await seen(begun.id)).plates).toEqual(['todo']);
  good(await shop.calls.state());
  expect(await seen(begun.id)).toMatchObject({ step: 'printing', plates: ['printing'] });
  expect(await seen(over.id)).toMatchObject({ step: 'printing', plates: ['printed', 'todo'] });
  expect(await shop.calls.plate_job(begun.id, begun.plates[0]!)).toMatchObject({ ok: false });
});

test('a printer’s report about a stopped print isn’t shown for the next one', async () => {
  status.mockResolvedValue({
    state: 'Stopped',
    printing: false,
    progress: 60,
    print: { id: '0', own: true },
  });
  const one = await order();
  good(await shop.calls.state());
  end(start(one), 'stopped');
  await vi.advanceTimersByTimeAsync(2000);
  start(one);
  const [live] = (await seen(one.id)).live;
  expect(live).toEqual({ printer: PRINTER, waits: false, error: null });
});

test('a file that is only stored on its printer is followed once its print is started there', async () => {
  status.mockResolvedValue({ state: 'Ready', printing: false, print: null });
  const one = await order();
  good(await shop.calls.state());
  const print = start(one, 0, { started: null, seen: false });
  await vi.advanceTimersByTimeAsync(2000);
  expect(status).toHaveBeenCalledTimes(1);
  expect(await seen(one.id)).toMatchObject({ step: 'file', plates: ['todo'], live: [{ waits: true }] });
  // A print that waits in the printer's queue starts by itself, so its plate must not be sent again.
  write({ ...print, queued: true });
  expect(await seen(one.id)).toMatchObject({ plates: ['printing'], live: [{ waits: true }] });
  write({ ...print, started: Date.now(), seen: true });
  expect(await seen(one.id)).toMatchObject({ step: 'printing', live: [{ waits: false }] });
});

test('a print file isn’t sent after codes or items were changed, but a thank-you in the note doesn’t matter', async () => {
  const { id, plates } = await order();
  const job = () => shop.calls.plate_job(id, plates[0]!);
  good(await shop.calls.order_save({ id, note: 'Thanks, 10 x 10 cm is fine!' }));
  expect(await job()).toMatchObject({ ok: true });
  for (const change of [{ note: 'QX1-TYE5-0-Ava-CE' }, { note: '', items: [{ name: 'Vase', qty: 2 }] }]) {
    good(await shop.calls.order_save({ id, ...change }));
    expect(await job()).toMatchObject({ ok: false, error: expect.stringContaining('Make the file again') });
  }
});

test('an order is done after its print, even if its product was removed meanwhile', async () => {
  const one = await order();
  good(await shop.calls.state());
  const print = start(one);
  const { id } = good(await shop.calls.state()).products[0]!;
  good(await shop.calls.product_remove(id));
  end(print, 'done');
  expect((await seen(one.id)).step).toBe(PRINTED);
});

test('an order isn’t done if its buyer’s code was changed while it printed, and its new file has to be printed', async () => {
  const [late, linked] = [await order(), await order()];
  good(await shop.calls.state());
  const stl = join(shop.dir, 'Models', 'vase', 'plate_1.stl');
  good(await shop.calls.order_save({ id: linked.id, note: 'QX1-TYE5-0-Ava-CE' }));
  const { file } = good(await shop.calls.order_file(linked.id, [{ stl }])).order;
  const prints = [start(late), start({ ...linked, plates: [file!.plates[0]!.id] })];
  good(await shop.calls.order_save({ id: late.id, note: 'QX1-TYE5-0-Ava-CE' }));
  // Linking a personalized piece to another product changes its costs, but not its file.
  good(await shop.calls.order_link(linked.id, 0, null));
  for (const print of prints) end(print, 'done');
  expect(await seen(late.id)).toMatchObject({ step: 'printing', plates: ['printed'] });
  good(await shop.calls.plate_is(late.id, late.plates[0]!, 'printed'));
  expect((await seen(late.id)).step).toBe('printing');
  for (const file of [[{ stl }], [{ stl }, { stl }]]) {
    good(await shop.calls.order_file(late.id, file));
    expect(await seen(late.id)).toMatchObject({ step: 'file', plates: file.map(() => 'todo') });
  }

  expect((await seen(linked.id)).step).toBe(PRINTED);
  const renamed = good(await shop.calls.order_save({ id: linked.id, note: 'QX1-TYE5-0-Eva-CE' }));
  expect(isOutdated(renamed.order, { products: [], spools: [] })).toBe(true);
});

test('pieces of two materials can’t share a plate, and an item without a recipe gets the material of the others', async () => {
  const { id, plates } = await order();
  const spool = good(await shop.calls.stock_save('spools', { material: 'PETG' })).item.id;
  good(await shop.calls.product_save({ name: 'Cup', recipe: { colors: [{ spool, grams: 9 }] } }));
  const { stl } = good(await shop.calls.orders(id)).orders[0]!.file!.plates.find(
    (one) => one.id === plates[0],
  )!;
  const plateFor = async (...names: string[]) => {
    good(await shop.calls.order_save({ id, items: names.map((name) => ({ name })) }));
    const answer = await shop.calls.order_file(id, [{ stl: stl! }]);
    return answer.ok ? answer.order.file!.plates[0]!.material : answer.error;
  };
  expect(await plateFor('Cup', 'Something')).toBe('PETG');
  expect(await plateFor('Cup', 'Vase')).toBe('These pieces need different plates: PETG and PLA.');
});

test('the seller is warned if an orders file cancels an order that is being printed', async () => {
  const one = await order();
  good(await shop.calls.state());
  good(await shop.calls.order_save({ id: one.id, source: 'etsy', ref: '9000000105' }));
  start(one);
  const file = readFileSync(join(SAMPLES, 'EtsySoldOrders2025-9.csv'), 'utf8');
  const { preview } = await shop.bringIn(file.replace('70.70,,', '70.70,Canceled,'));
  expect(preview.warnings).toContainEqual(expect.stringContaining('being printed now: #9000000105'));
});

test('the seller is warned if an orders file has a half-printed order as shipped', async () => {
  const [half, untouched] = [await order(2), await order(2)];
  good(await shop.calls.order_save({ id: half.id, source: 'etsy', ref: '9000000102' }));
  good(await shop.calls.order_save({ id: untouched.id, source: 'etsy', ref: '9000000103' }));
  good(await shop.calls.plate_is(half.id, half.plates[0]!, 'printed'));
  const { preview } = await shop.bringIn('EtsySoldOrders2025-9.csv');
  expect(preview.warnings).toContainEqual(expect.stringContaining('still unprinted: #9000000102. '));
  expect(await seen(half.id)).toMatchObject({ step: 'shipped', plates: ['printed', 'todo'] });
});

test.each(['goes on', 'ended unseen'])(
  'an order whose print %s takes its filament once if an orders file marks it as shipped',
  async (how) => {
    const { id, plates } = await order(2);
    good(await shop.calls.state());
    good(await shop.calls.order_save({ id, source: 'etsy', ref: '9000000102' }));
    const print = start({ id, plates });
    if (how === 'ended unseen') end(print, 'unknown');
    await shop.bringIn('EtsySoldOrders2025-9.csv');
    expect([(await seen(id)).step, await grams()]).toEqual(['shipped', 900]);
    // Only the label was bought. The seller looks at the printer, and says how the print went.
    good(await shop.calls.order_status(id, 'printing'));
    expect(await grams()).toBe(1000);
    good(await shop.calls.plate_is(id, plates[0]!, 'printed'));
    expect(await grams()).toBe(950);
    good(await shop.calls.order_status(id, 'shipped'));
    expect(await grams()).toBe(900);
  },
);

test('if Print watch sees a print of an order fail, the seller is asked to look at the piece before shipping it', async () => {
  const one = await order();
  good(await shop.calls.state());
  const print = start(one, 0, { id: '9d65467d' });
  const asked = async () => doubtsOf(good(await shop.calls.orders(one.id)).orders[0]!);
  othersLook('vase-9d65467d.gcode', true);
  othersLook('benchy.gcode', true);
  expect(await asked()).toEqual([]);
  end(print, 'done');
  expect((await seen(one.id)).step).toBe(PRINTED);
  expect(await asked()).toEqual([LOOKS_FAILED]);
  othersLook('vase-9d65467d.gcode', false);
  expect(await asked()).toEqual([]);
});

test('an order that is canceled while it prints is shown until the print ends', async () => {
  const vase = await order();
  const print = start(vase);
  status.mockResolvedValue(printing());
  good(await shop.calls.order_status(vase.id, 'cancelled'));
  await pauses(1);
  const left = async () => good(await shop.calls.state()).asked.map(({ live }) => Object.values(live)[0]);
  expect(await left()).toMatchObject([{ printer: PRINTER, state: 'Printing', progress: 40 }]);
  end(print, 'stopped', 40);
  expect(await left()).toEqual([]);
  expect(await grams()).toBe(960);
});

test('a print of another computer’s print file is followed to its end, even if the order is done', async () => {
  const vase = await order(2);
  status.mockResolvedValue(printing());
  await grams();
  const print = start(vase, 1);
  const path = join(shop.dir, 'money.json');
  const book = JSON.parse(readFileSync(path, 'utf8')) as ShopBook;
  Object.assign(book.orders[0]!.file!.plates[1]!, { extra: true });
  writeFileSync(path, JSON.stringify(book));
  myShop().reread();
  good(await shop.calls.order_status(vase.id, 'done'));
  expect((await seen(vase.id)).live).toHaveLength(1);
  end(print, 'done');
  expect([await grams(), (await seen(vase.id)).plates]).toEqual([800, ['todo']]);
});

test('if a plate is still printed by another computer when the order gets a new file, that print uses filament, too', async () => {
  const vase = await order();
  await grams();
  const print = start(vase);
  const path = join(shop.dir, 'money.json');
  const book = JSON.parse(readFileSync(path, 'utf8')) as ShopBook;
  Object.assign(book.orders[0]!.file!.plates[0]!, { print: 'theirs', alsoPrints: [print.id] });
  writeFileSync(path, JSON.stringify(book));
  myShop().reread();
  end(print, 'done');
  good(await shop.calls.order_file(vase.id, [{ stl: join(shop.dir, 'Models', 'vase', 'plate_1.stl') }]));
  expect(await grams()).toBe(800);
});

test('a reprint for an order that another computer has moved back to Done counts as printed when it ends', async () => {
  const vase = await order();
  await grams();
  good(await shop.calls.order_status(vase.id, 'shipped'));
  const stl = join(shop.dir, 'Models', 'vase', 'plate_1.stl');
  const { file } = good(await shop.calls.order_file(vase.id, [{ stl }])).order;
  const path = join(shop.dir, 'money.json');
  const book = JSON.parse(readFileSync(path, 'utf8')) as ShopBook;
  Object.assign(book.orders[0]!, { status: 'done' });
  writeFileSync(path, JSON.stringify(book));
  myShop().reread();
  end(start({ id: vase.id, plates: [file!.plates[0]!.id] }), 'done');
  expect(await seen(vase.id)).toMatchObject({ step: PRINTED, plates: ['printed'] });
});

test('a book that another program blocks after sync has changed it is opened later', async () => {
  const { id } = await order();
  const [book, aside] = [join(shop.dir, 'money.json'), join(shop.dir, 'aside')];
  renameSync(book, aside);
  mkdirSync(book);
  myShop().reread();
  expect(await shop.calls.order_status(id, 'done')).toMatchObject({ ok: false });
  await vi.advanceTimersByTimeAsync(15_000);
  rmdirSync(book);
  renameSync(aside, book);
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await shop.calls.order_status(id, 'done')).toMatchObject({ ok: true });
});

test('a book that another program blocks when Pelmora starts is opened later, even if nobody opens My shop', async () => {
  const { id } = await order();
  shop.quit();
  const [book, aside] = [join(shop.dir, 'money.json'), join(shop.dir, 'aside')];
  renameSync(book, aside);
  mkdirSync(book);
  shop = openShop(shop.dir);
  await vi.advanceTimersByTimeAsync(5000);
  rmdirSync(book);
  renameSync(aside, book);
  await vi.advanceTimersByTimeAsync(15_000);
  expect(myShop().orders.list()).toMatchObject([{ id }]);
});

test('earlier prints change neither the step to which the seller moves an order, nor what they say about a plate', async () => {
  status.mockResolvedValue(printing());
  const [moved, anew] = [await order(), await order()];
  good(await shop.calls.state());
  const print = start(moved);
  await vi.advanceTimersByTimeAsync(2000);
  good(await shop.calls.order_status(moved.id, 'file'));
  await vi.advanceTimersByTimeAsync(60_000);
  expect(status).toHaveBeenCalledTimes(1);
  end(print, 'done');
  expect(await seen(moved.id)).toMatchObject({ step: 'file', plates: ['printed'], live: [] });

  end(start(anew), 'done');
  good(await shop.calls.order_status(anew.id, 'printing'));
  good(await shop.calls.plate_is(anew.id, anew.plates[0]!, 'todo'));
  good(await shop.calls.state());
  expect(await seen(anew.id)).toMatchObject({ step: 'printing', plates: ['todo'] });
});

test('a plate that another computer is printing again can’t be sent from here as well', async () => {
  const made = await order(2);
  good(await shop.calls.state());
  const first = end(start(made), 'failed');
  expect((await seen(made.id)).plates).toEqual(['failed', 'todo']);
  const here = record;
  end(start(made), 'stopped');
  start(made);
  expect((await seen(made.id)).plates).toEqual(['printing', 'todo']);
  // The same book, with a record that only has the first print.
  record = here;
  tell(first);
  expect((await seen(made.id)).plates).toEqual(['printing', 'todo']);
});

test.each([
  ['done', 'printed', 900],
  ['failed', 'failed', 960],
] as const)(
  'a print that is %s while the book can’t be saved is noted soon after',
  async (how, state, left) => {
    status.mockResolvedValue(printing());
    const one = await order();
    good(await shop.calls.state());
    const print = start(one);
    await vi.advanceTimersByTimeAsync(2000);
    const [book, aside] = [join(shop.dir, 'money.json'), join(shop.dir, 'aside')];
    renameSync(book, aside);
    mkdirSync(book);
    end(print, how, 40);
    expect(await seen(one.id)).toMatchObject({ plates: ['printing'] });
    rmdirSync(book);
    renameSync(aside, book);
    await vi.advanceTimersByTimeAsync(20_000);
    expect(await seen(one.id)).toMatchObject({ plates: [state] });
    expect(await grams()).toBe(left);
  },
);

/** An order takes 90 g and a box, on three plates. What is left of 1000 g and 50 boxes after these events. */
test.each([
  ['two are printed', ['print 0', 'print 1'], { grams: 940, boxes: 50 }],
  ['canceled after two', ['print 0', 'print 1', 'cancelled'], { grams: 940, boxes: 50 }],
  ['removed after two', ['print 0', 'print 1', 'remove'], { grams: 940, boxes: 50 }],
  [
    'canceled while the third prints',
    ['print 0', 'print 1', 'start 2', 'cancelled', 'end'],
    { grams: 910, boxes: 50 },
  ],
  [
    'canceled after two, and yet done',
    ['print 0', 'print 1', 'cancelled', 'new', 'done'],
    { grams: 910, boxes: 49 },
  ],
  ['the last one skipped', ['print 0', 'print 1', 'done'], { grams: 910, boxes: 49 }],
  [
    'back and forth',
    ['print 0', 'print 1', 'print 2', 'printing', 'done', 'packed', 'new'],
    { grams: 910, boxes: 50 },
  ],
  [
    'returned',
    ['print 0', 'print 1', 'print 2', 'shipped', 'cancelled', 'restart'],
    { grams: 910, boxes: 50 },
  ],
  ['never printed here', ['done', 'cancelled'], { grams: 1000, boxes: 50 }],
  ['sliced, then canceled', ['sliced 0 45', 'print 0', 'cancelled'], { grams: 955, boxes: 50 }],
  ['more pieces meanwhile', ['print 0', 'qty 2', 'done', 'qty 3', 'restart'], { grams: 730, boxes: 47 }],
  [
    'another recipe meanwhile',
    ['print 0', 'recipe 60', 'print 1', 'print 2', 'recipe 80'],
    { grams: 940, boxes: 49 },
  ],
  ['failed at 80 %', ['fail 0 80', 'print 0', 'print 1', 'print 2'], { grams: 886, boxes: 49 }],
  ['failed, and yet good', ['fail 0 80', 'said 0', 'print 1', 'print 2'], { grams: 910, boxes: 49 }],
  ['stopped while it got ready', ['fail 0 0', 'print 0', 'print 1', 'print 2'], { grams: 910, boxes: 49 }],
  [
    'failed at the very end, and done',
    ['print 0', 'print 1', 'fail 2 99.7', 'done', 'packed'],
    { grams: 910, boxes: 49 },
  ],
  [
    'failed, done, and yet made again',
    ['fail 0 80', 'done', 'restart', 'printing', 'print 0', 'done'],
    { grams: 886, boxes: 49 },
  ],
  [
    'failed, done, back, and yet good',
    ['fail 0 80', 'done', 'printing', 'said 0', 'done'],
    { grams: 910, boxes: 49 },
  ],
  ['failed, done, then removed', ['fail 0 80', 'done', 'remove'], { grams: 976, boxes: 50 }],
  ['failed, done, then canceled by a file', ['fail 0 80', 'done', 'import'], { grams: 976, boxes: 50 }],
  ['failed, then canceled', ['print 0', 'fail 1 50', 'restart', 'cancelled'], { grams: 955, boxes: 50 }],
  [
    'one broke',
    ['print 0', 'print 1', 'print 2', 'printing', 'again 1', 'print 1'],
    { grams: 880, boxes: 49 },
  ],
  [
    'all made anew',
    ['print 0', 'print 1', 'print 2', 'file', 'print 0', 'print 1', 'print 2'],
    { grams: 820, boxes: 49 },
  ],
  [
    'one made anew while it prints',
    ['start 0', 'again 0', 'end', 'print 0', 'print 1', 'print 2'],
    { grams: 880, boxes: 49 },
  ],
  [
    'one printed, then all made anew',
    ['print 0', 'file', 'said 0', 'said 1', 'said 2'],
    { grams: 880, boxes: 49 },
  ],
  [
    'all made anew while one prints',
    ['start 0', 'file', 'end', 'print 0', 'print 1', 'print 2'],
    { grams: 880, boxes: 49 },
  ],
  ['failed while nobody looked', ['unseen 0', 'print 0', 'print 1', 'print 2'], { grams: 880, boxes: 49 }],
  [
    'all said to be printed, and made anew',
    ['said 0', 'said 1', 'said 2', 'file', 'said 0', 'said 1', 'said 2'],
    { grams: 820, boxes: 49 },
  ],
  ['done elsewhere, and made anew', ['done', 'file', 'done'], { grams: 820, boxes: 49 }],
  ['sent, and a new file', ['print 0', 'print 1', 'print 2', 'shipped', 'file'], { grams: 910, boxes: 49 }],
  [
    'sent, and one plate printed once more',
    ['print 0', 'print 1', 'print 2', 'shipped', 'file', 'fail 0 50', 'print 0'],
    { grams: 865, boxes: 49 },
  ],
  [
    'sent, and all printed once more',
    ['print 0', 'print 1', 'print 2', 'shipped', 'file', 'print 0', 'print 1', 'said 2', 'restart'],
    { grams: 820, boxes: 48 },
  ],
  [
    'sent, and made once more twice',
    ['done', ...Array(2).fill(['shipped', 'file', 'said 0', 'said 1', 'said 2']).flat()],
    { grams: 730, boxes: 47 },
  ],
  [
    'sent, made once more and sent again',
    ['done', 'shipped', 'file', 'printing', 'done'],
    { grams: 820, boxes: 48 },
  ],
  ['a word taken back', ['said 0', 'again 0', 'print 0', 'print 1', 'print 2'], { grams: 910, boxes: 49 }],
  ['a word taken back, and a new file', ['said 0', 'again 0', 'file'], { grams: 1000, boxes: 50 }],
])('stock after %s', async (_, events, left) => {
  const made = await order(3);
  const { id } = made;
  const box = good(await shop.calls.stock_save('packaging', { qty: 50 })).item.id;
  const product = good(await shop.calls.state()).products[0]!;
  const colors = [{ ...product.recipe.colors[0]!, grams: 90 }];
  const recipe = { colors, packaging: [{ id: box, qty: 1 }] };
  good(await shop.calls.product_save({ id: product.id, recipe }));
  const stock = async () => {
    const { spools, packaging } = good(await shop.calls.state());
    return { grams: spools[0]!.grams, boxes: packaging[0]!.qty };
  };
  const plates = async () => good(await shop.calls.orders(id)).orders[0]?.file!.plates ?? [];
  let last: Print;
  const run: Record<string, (plate: number, value: number) => unknown> = {
    start: (plate) => (last = start(made, plate)),
    end: () => end(last, 'done'),
    print: (plate) => end(start(made, plate), 'done'),
    fail: (plate, progress) => end(start(made, plate), 'failed', progress),
    unseen: (plate) => end(start(made, plate), 'failed'),
    said: (plate) => shop.calls.plate_is(id, made.plates[plate]!, 'printed'),
    again: (plate) => shop.calls.plate_is(id, made.plates[plate]!, 'todo'),
    file: async () =>
      shop.calls.order_file(
        id,
        (await plates()).map(({ stl }) => ({ stl: stl! })),
      ),
    qty: (qty) => shop.calls.order_save({ id, items: [{ name: 'Vase', qty }] }),
    recipe: (grams) =>
      shop.calls.product_save({ id: product.id, recipe: { colors: [{ ...colors[0]!, grams }] } }),
    sliced: (plate, grams) =>
      shop.calls.plate_sliced(id, made.plates[plate]!, {
        job: '0'.repeat(18),
        grams,
        seconds: null,
        material: 'PLA',
      }),
    async import() {
      good(await shop.calls.order_save({ id, source: 'etsy', ref: '9000000105' }));
      const file = readFileSync(join(SAMPLES, 'EtsySoldOrders2025-9.csv'), 'utf8');
      await shop.bringIn(file.replace('70.70,,', '70.70,Canceled,'));
    },
    remove: () => shop.calls.order_remove(id),
    restart() {
      shop.quit();
      shop = openShop(shop.dir);
    },
  };
  await stock();
  for (const event of events) {
    const [what = '', ...values] = event.split(' ');
    const [one = 0, two = 0] = values.map(Number);
    await (run[what] ?? (() => shop.calls.order_status(id, what as 'done')))(one, two);
    made.plates = (await plates()).map((plate) => plate.id);
    await stock();
  }
  expect(await stock()).toEqual(left);
});

test('a print uses filament for the pieces in its file, even if the order was changed since', async () => {
  const { id } = await order();
  const items = async (qty: number) =>
    good(await shop.calls.order_save({ id, items: [{ name: 'Vase', qty }] })).order;
  const made = await items(3);
  const { pieces } = good(await shop.calls.order_pieces(id));
  const stl = join(shop.dir, 'Models', 'vase', 'plate_1.stl');
  const { file } = good(
    await shop.calls.order_file(id, [{ stl }, { stl }], madeForPieces(made, pieces, [])),
  ).order;
  await items(1);
  good(await shop.calls.plate_is(id, file!.plates[0]!.id, 'printed'));
  expect(await grams()).toBe(850);
  good(await shop.calls.plate_is(id, file!.plates[1]!.id, 'printed'));
  good(await shop.calls.order_status(id, 'done'));
  expect(await grams()).toBe(700);
});

test('two plates use the order’s filament once, even if only one of them was sliced and has a material', async () => {
  const { id, plates } = await order(2);
  const sliced = { job: '0'.repeat(18), grams: 55, seconds: 60, material: 'PETG' };
  good(await shop.calls.plate_sliced(id, plates[0]!, sliced));
  for (const plate of plates) good(await shop.calls.plate_is(id, plate, 'printed'));
  expect(await grams()).toBe(900);
});

test('a print that ends after its order was packed uses the roll that the order was packed with', async () => {
  const one = await order();
  const print = start(one);
  good(await shop.calls.order_status(one.id, 'packed'));
  const { id, material, color } = good(await shop.calls.state()).spools[0]!;
  good(await shop.calls.stock_remove('spools', id));
  good(await shop.calls.stock_save('spools', { material, color, grams: 1000 }));
  end(print, 'done');
  expect(await grams()).toBe(1000);
});

test('the printer module learns which files still have to be printed', async () => {
  const two = await order(2);
  good(await shop.calls.state());
  const need = (plate = 0) => needOf({ order: two.id, plate: two.plates[plate]! });
  end(start(two), 'done');
  expect([need(0), need(1)]).toEqual(['over', 'awaited']);
  good(await shop.calls.order_status(two.id, 'cancelled'));
  expect(need(1)).toBe('dropped');
  good(await shop.calls.order_status(two.id, 'file'));
  expect(need(1)).toBe('awaited');
  good(await shop.calls.order_file(two.id, [{ stl: join(shop.dir, 'Models', 'vase', 'plate_1.stl') }]));
  expect(need(1)).toBe('dropped');
  good(await shop.calls.order_status(two.id, 'file'));
  good(await shop.calls.order_remove(two.id));
  expect(need(1)).toBe('dropped');
  // An order may be missing because an older book was restored.
  expect(needOf({ order: 'or000000000000', plate: two.plates[1]! })).toBe('over');
});
