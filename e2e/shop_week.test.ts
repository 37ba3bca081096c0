import { once } from 'node:events';
import { chmodSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { zip } from '../src/base/back/zip.js';
import { tempDir } from '../src/base/fixtures/temp_dir.js';
import { stlBytes } from '../src/editor/core/stl.js';
import type { ShopState } from '../src/money/core/channels.js';
import { PRINTED } from '../src/money/core/orders.js';
import { FINISHING } from '../src/money/core/stock_entries.js';
import { ownersApp } from './owner.js';
import { startBambu } from './services/printers/bambu.js';
import type { Machine } from './services/printers/machine.js';
import { startOctoPrint } from './services/printers/octoprint.js';

interface Sale {
  ref: string;
  coasters: number;
  /** Each tray fills a whole plate. */
  trays: number;
}
const sale = (n: number, coasters: number, trays: number): Sale => ({ ref: `${1000 + n}`, coasters, trays });
const DAYS = [
  [sale(1, 1, 2), sale(2, 1, 0)],
  [sale(3, 0, 1), sale(4, 1, 0)],
];
const GRAMS = { coaster: 10, tray: 100 };

/**
 * Returns an STL file with this many boxes on top of each other. The sliced files record the size of the model, which
 * shows how many boxes were printed.
 */
function boxes(size: number, count: number): Uint8Array {
  const triangles = '021 123 456 576 014 154 263 367 042 246 135 375'.replaceAll(' ', '');
  const points = Array.from({ length: count }, (_, n) =>
    [...triangles].flatMap((corner) => {
      const bits = Number(corner);
      return [bits & 1 ? size : 0, bits & 2 ? size : 0, n * 2 + (bits & 4 ? 1 : 0)];
    }),
  );
  return stlBytes(new Float32Array(points.flat()));
}

/** Installs stand-in slicers for both printers. Their files contain only the size of the model. */
function installSlicers(): void {
  const root = tempDir();
  const SIZE = 'SIZE000000000';
  const sliced = join(root, 'sliced.3mf');
  const whole = zip(['Metadata/plate_1.gcode', SIZE].map((name) => ({ name, data: Buffer.alloc(0) })));
  writeFileSync(sliced, whole);
  const add = (folder: string, program: string, script: string) => {
    mkdirSync(join(root, folder));
    const exe = join(root, folder, `${program}.exe`);
    const start = 'for model; do :; done; size=$(printf SIZE%09d $(wc -c < "$model"))';
    writeFileSync(exe, `#!/bin/sh\n${start}\n${script}\n`);
    chmodSync(exe, 0o755);
  };
  const option = (name: string) => `while [ "$1" != ${name} ]; do shift; done`;
  // Each box weighs 10 g, as in the products' recipes.
  const grams = 'grams=$((($(wc -c < "$model") - 84) / 60))';
  add(
    'PrusaSlicer',
    'prusa-slicer',
    `${grams}; ${option('--output')}; echo "; $size\n; filament used [g] = $grams" > "$2"`,
  );
  const patch = `dd of="$2" bs=1 seek=${whole.indexOf(SIZE)} conv=notrunc 2> /dev/null`;
  add(
    'Bambu Studio',
    'bambu-studio',
    `${option('--export-3mf')}; cp '${sliced}' "$2"; printf $size | ${patch}`,
  );
  vi.stubEnv('PLM_TEST_SLICER_ROOT', root);
}

test('in a busy week every piece is printed exactly once, even if prints fail or are stopped, or Pelmora is killed', async () => {
  installSlicers();
  const [ruby, pearl] = await Promise.all([startOctoPrint({ seconds: 9999 }), startBambu({ seconds: 9999 })]);
  onTestFinished(async () => {
    await Promise.all([ruby.close(), pearl.close()]);
  });
  vi.stubEnv('PLM_TEST_PRINTER_PORTS', pearl.ports.join());
  pearl.silence = 1500;
  const picked: string[] = [];
  const { app } = await ownersApp(
    { settings: { setupDone: true, biz: { type: 'printing3d' } } },
    ({ desk }) => (desk === 'openFile' ? picked.splice(0, 1) : undefined),
  );
  const call = async <T = object>(name: string, ...args: unknown[]): Promise<T> => {
    const answer = await app.page.evaluate(([channel, given]) => plm.z48.call(`z48:${channel}`, ...given), [
      name,
      args,
    ] as const);
    expect(answer).toMatchObject({ ok: true });
    return answer as T;
  };
  /** Reads a printer's status. It is retried, because My shop may be reading the same printer at that moment. */
  const look = (printer: string) =>
    expect
      .poll(() => app.page.evaluate((id) => plm.z48.call('z48:printer:status', id), printer))
      .toMatchObject({ ok: true });
  const state = () => call<ShopState>('money:state');

  // Set up the shop: filament, two products and two printers.
  const { item } = await call<{ item: { id: string } }>('money:stock_save', 'spools', { grams: 100_000 });
  for (const [name, size, count] of [
    ['coaster', 60, 1],
    ['tray', 150, 10],
  ] as const) {
    const dir = join(app.documents, 'Pelmora', 'Models', name);
    mkdirSync(dir, { recursive: true });
    writeFileSync(join(dir, 'model.stl'), boxes(size, count));
    const recipe = { colors: [{ spool: item.id, grams: GRAMS[name] }] };
    const saved = await call<{ product: { id: string } }>('money:product_save', { name, price: 20, recipe });
    picked.push(join(dir, 'model.stl'));
    await call('money:product_model', saved.product.id);
  }
  const save = async (form: object) =>
    (await call<{ printer: { id: string } }>('printer:save', form)).printer.id;
  const { address, key, machine } = ruby;
  const printers: { name: string; id: string; machine: Machine; sent: () => Buffer | undefined }[] = [
    {
      name: 'Ruby',
      id: await save({ kind: 'octoprint', name: 'Ruby', address, secret: key, model: 'ender3' }),
      machine,
      sent: () => ruby.files.get(machine.file!),
    },
    {
      name: 'Pearl',
      id: await save({
        kind: 'bambu',
        name: 'Pearl',
        address: pearl.address,
        serial: pearl.serial,
        secret: pearl.code,
        model: 'bambu_a1',
      }),
      machine: pearl.machine,
      sent: () => pearl.card.files.get(`${pearl.machine.file}.gcode.3mf`),
    },
  ];
  const { id: second } = printers[1]!;
  await app.page.evaluate((id) => plm.z48.call('z48:printer:test', id), second);
  await call('printer:trust', second, pearl.certificate.fp);

  /** The number of boxes in prints that ended well, by order. */
  const printed = new Map<string, number>();
  function end(printer: (typeof printers)[0], how: 'done' | 'fault' | 'cancelled'): void {
    const order = /^order-(\d+)/.exec(printer.machine.file!)![1]!;
    const size = Number(/SIZE(\d+)/.exec(printer.sent()!.toString('latin1'))![1]);
    if (how === 'done') printed.set(order, (printed.get(order) ?? 0) + (size - 84) / 50 / 12);
    printer.machine.end(how);
  }

  await app.page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await app.page.reload();
  const openBoard = async () => {
    await app.page.locator('#toolsBtn').click();
    await app.page.locator('#shopBtn').click();
    await app.page.getByRole('tab', { name: 'Orders' }).click();
  };
  const plates = async (ref: string) =>
    (await state()).board.find((order) => order.ref === ref)!.file?.plates.map((plate) => plate.state) ?? [];

  /**
   * Prints an order as the seller would: opens the order, picks the printer, makes the print file if there is none,
   * and sends it.
   */
  async function send(ref: string, printer: string): Promise<void> {
    const { page } = app;
    await page.locator('.order-card', { hasText: `#${ref}` }).click();
    const panel = page.getByRole('region', { name: `Order #${ref}` });
    await panel.getByLabel('Printer', { exact: true }).selectOption({ label: printer });
    if ((await plates(ref)).length === 0) await panel.getByRole('button', { name: 'Make the file' }).click();
    await panel.getByRole('button', { name: new RegExp(`^Send .*to ${printer} and start`) }).click();
  }
  /** Returns the first order that still has something to print. */
  const next = async () =>
    (await state()).board.find(
      ({ status, file }) =>
        ['new', 'file', 'printing'].includes(status) &&
        (!file || file.plates.some((plate) => !['printed', 'printing'].includes(plate.state))),
    )?.ref;

  /**
   * Kills Pelmora at the moment when the printer receives the command to start, so that Pelmora can't save that it
   * has started.
   */
  const killAtStart = () => {
    const { heard } = pearl;
    pearl.heard = Object.assign([], {
      push: (request: Record<string, unknown>) => {
        if (JSON.stringify(request).includes('project_file')) {
          app.process.kill('SIGKILL');
          pearl.heard = heard;
        }
        return heard.push(request);
      },
    });
  };

  const ends: Parameters<typeof end>[1][] = ['fault', 'cancelled'];
  for (const [day, sales] of DAYS.entries()) {
    for (const { ref, coasters, trays } of sales)
      await call('money:order_save', {
        ref,
        items: [
          { name: 'coaster', qty: coasters, unit: 20 },
          { name: 'tray', qty: trays, unit: 20 },
        ].filter(({ qty }) => qty > 0),
      });
    if (day === 0) await openBoard();
    await app.page.evaluate('PLM_SHOP.refresh()');
    if (day === 1) killAtStart();
    for (;;) {
      for (const printer of printers) {
        const ref = !printer.machine.busy && (await next());
        if (!ref) continue;
        const before = (await plates(ref)).filter((one) => one === 'printing').length;
        const killed = day === 1 && printer.name === 'Pearl' && once(app.process, 'exit');
        await send(ref, printer.name);
        if (killed) {
          await killed;
          await app.restart();
          // Pelmora was killed before it noted the print in the order. It finds the print in the record of prints.
          expect(await plates(ref)).toEqual(['printing']);
          await openBoard();
        }
        await expect.poll(() => printer.machine.busy).toBe(true);
        await look(printer.id);
        await expect
          .poll(async () => (await plates(ref)).filter((one) => one === 'printing').length)
          .toBe(before + 1);
      }
      const busy = printers.filter((printer) => printer.machine.busy);
      if (!(await next())) break;
      const [first] = busy;
      end(first!, ends.shift() ?? 'done');
      await look(first!.id);
    }
    // The last prints end while Pelmora is closed.
    const closed = once(app.process, 'exit');
    const opened = app.restart();
    await closed;
    for (const printer of printers) if (printer.machine.busy) end(printer, 'done');
    await opened;
    await openBoard();
    for (const { id } of printers) await look(id);
  }
  const { board, spools, reports } = await state();
  const sales = DAYS.flat();
  expect(board.map(({ ref, status }) => `${ref} ${status}`)).toEqual(
    sales.map(({ ref }) => `${ref} ${PRINTED}`),
  );
  expect(Object.fromEntries(printed)).toEqual(
    Object.fromEntries(sales.map(({ ref, coasters, trays }) => [ref, coasters + 10 * trays])),
  );
  const pieces = (name: 'coasters' | 'trays') => sales.reduce((sum, one) => sum + one[name], 0);
  const gramsLeft = 100_000 - GRAMS.coaster * pieces('coasters') - GRAMS.tray * pieces('trays');
  expect(spools[0]!.grams).toBe(gramsLeft);
  expect(reports.all).toMatchObject({
    sales: sales.length,
    revenue: 20 * (pieces('coasters') + pieces('trays')),
  });
  // Printed filament stays used, even if the order is canceled afterward. The amount is the one that the slicers
  // reported.
  const { ref, id, used: entries } = board[0]!;
  const { coasters, trays } = sales.find((one) => one.ref === ref)!;
  const recipe = GRAMS.coaster * coasters + GRAMS.tray * trays;
  const used = Object.entries(entries)
    .flatMap(([cause, lines]) => (cause === FINISHING ? [] : lines))
    .reduce((sum, { amount }) => sum + amount, 0);
  expect(Math.abs(used - recipe)).toBeLessThan(GRAMS.coaster);
  await call('money:order_status', id, 'cancelled');
  expect((await state()).spools[0]!.grams).toBe(gramsLeft + recipe - used);
});
