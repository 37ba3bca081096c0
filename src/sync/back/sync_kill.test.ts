import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { expect, onTestFinished, test } from 'vitest';
import { startServices } from '../../../e2e/services/services.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';

/** Starts like Pelmora, uses one gram and sends that, again and again until it is killed. */
const USER = `
  import { readFileSync, writeFileSync, renameSync } from 'node:fs';
  import { createSync } from './api.js';

  const [dir, api, code] = process.argv.slice(2);
  const book = dir + '/money.json';
  const options = {
    DATA: () => dir, docsRoot: () => dir + '/docs', libRoot: () => dir + '/photos', host: () => dir.slice(-6), newHost() {},
    code: () => code, setCode() {}, api: () => api, log: console.error, prefs: () => ({ sync: true }), savePrefs() {},
    trash: async () => {}, toPage() {}, askPage: async () => 'busy', later: () => () => {},
  };
  for (let first = true; ; first = false) {
    const sync = createSync(options);
    await sync.startup(20_000);
    if (process.argv[5] === 'once') break;
    const shop = JSON.parse(readFileSync(book, 'utf8'));
    shop.spools[0].grams--;
    const part = shop.parts[process.argv[5]];
    part.qty++;
    const id = String(Math.random());
    shop.spools[0].refills = { ...shop.spools[0].refills, [id]: -1 };
    part.refills = { ...part.refills, [id]: 1 };
    writeFileSync(book + '.new', JSON.stringify(shop));
    renameSync(book + '.new', book);
    if (first) process.stdout.write('ready\\n');
    await sync.flush(20_000);
  }
`;

test('two computers agree on every gram, even if sync is killed again and again', async () => {
  const services = await startServices();
  onTestFinished(() => services.close());
  const program = join(tempDir(), 'user.mjs');
  await build({
    stdin: { contents: USER, resolveDir: import.meta.dirname, sourcefile: 'user.ts', loader: 'ts' },
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
  });
  const code = 'ABCDEFGHJKMNPQRSTVWXYZ012';
  const dirs = [tempDir(), tempDir()];
  const books = dirs.map((dir) => join(dir, 'money.json'));
  const parts = ['one', 'two'].map((id) => ({ id, qty: 0 }));
  writeFileSync(books[0]!, JSON.stringify({ v: 2, spools: [{ id: 'sp', grams: 100_000 }], parts }));
  for (const dir of dirs) mkdirSync(join(dir, 'docs'));

  const run = (computer: number, what: string) =>
    spawn(process.execPath, [program, dirs[computer]!, `${services.url}/maker`, code, what], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
  const settle = async () => {
    for (const computer of [0, 1, 0, 1]) await once(run(computer, 'once'), 'close');
  };
  await settle();
  for (let kill = 0; kill < 24; kill++) {
    const child = run(kill % 2, String(kill % 2));
    await once(child.stdout, 'data');
    setTimeout(() => child.kill('SIGKILL'), (kill * 37) % 60);
    await once(child, 'close');
  }
  await settle();

  const [first, second] = books.map((book) => JSON.parse(readFileSync(book, 'utf8')) as Book);
  expect(second).toEqual(first);
  // Each save used one gram and made one piece.
  const piecesMade = first!.parts[0]!.qty + first!.parts[1]!.qty;
  expect(piecesMade).toBeGreaterThan(20);
  expect(first!.spools[0]!.grams).toBe(100_000 - piecesMade);
});

interface Book {
  spools: { grams: number }[];
  parts: { qty: number }[];
}
