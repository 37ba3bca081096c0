import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { expect, test } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import type { ShopBook } from '../core/book.js';
import { stockUsedBy } from '../core/stock_entries.js';
import { good, openShop } from '../fixtures/open_shop.js';

/**
 * A process that imports overlapping files, prints, finishes orders and takes steps back without a pause. It writes
 * how many orders it has.
 */
const SELLER = `
  import { good, openShop } from '../fixtures/open_shop.js';
  import { myShop } from './api.js';

  // The clock runs fast, so that every save makes a backup.
  const clock = Date.now;
  let later = 0;
  Date.now = () => clock() + (later += 700_000);

  const shop = openShop(process.argv[2]);
  for (;;) {
    const { orderCount, board } = good(await shop.calls.state());
    const rows = Array.from({ length: 5 }, (_, i) => orderCount - 2 + i).filter((n) => n >= 0);
    const file = rows.map((n) => '1/2/26,' + (1000 + n) + ',' + n + ',Vase,1,5');
    await shop.bringIn('Sale Date,Order ID,Transaction ID,Item Name,Quantity,Price\\n' + file.join('\\n'));
    process.stdout.write(orderCount + rows.length - Math.min(orderCount, 2) + '\\n');
    for (const { id, status } of board.slice(-3))
      myShop().orders.setStatus(id, status === 'done' ? 'printing' : 'done');
  }
`;

test('a shop that is killed at any moment loses nothing and counts nothing twice', async () => {
  const program = join(tempDir(), 'seller.mjs');
  await build({
    stdin: { contents: SELLER, resolveDir: import.meta.dirname, sourcefile: 'seller.ts', loader: 'ts' },
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
  });

  let taken = 0;
  const seller = async (first: number) => {
    const { dir, calls } = openShop();
    const spool = good(await calls.stock_save('spools', { grams: 100_000 })).item.id;
    good(await calls.product_save({ name: 'Vase', recipe: { colors: [{ spool, grams: 10 }] } }));
    for (let kill = first; kill < 60; kill += 4) {
      const child = spawn(process.execPath, [program, dir], { stdio: ['ignore', 'pipe', 'inherit'] });
      let said = '';
      // Waits for its second output. By then it has finished orders, too.
      const works = new Promise<void>((done) =>
        child.stdout.on('data', (text) => (said += text).split('\n').length > 2 && done()),
      );
      await Promise.race([works, once(child, 'close')]);
      setTimeout(() => child.kill('SIGKILL'), (kill * 7) % 41);
      await once(child, 'close');

      const { orders, spools } = JSON.parse(readFileSync(join(dir, 'money.json'), 'utf8')) as ShopBook;
      expect(orders.map(({ ref }) => ref)).toEqual(orders.map((_, i) => `${1000 + i}`));
      expect(orders.length).toBeGreaterThanOrEqual(Number(said.trim().split('\n').at(-1)));
      const finished = orders.filter(({ status }) => status === 'done');
      expect(finished.flatMap(stockUsedBy)).toHaveLength(finished.length);
      expect(spools[0]!.grams).toBe(100_000 - 10 * finished.length);
      taken += finished.length;
    }
  };
  await Promise.all([0, 1, 2, 3].map(seller));
  expect(taken).toBeGreaterThan(100);
});
