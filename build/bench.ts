import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { cutFiles } from './bench/cutlib.js';
import { engineWork } from './bench/engine.js';
import { at, row, row60 } from './bench/measure.js';
import { largeModels } from './bench/models.js';
import { roomWork, type Share } from './bench/room.js';
import { office } from './bench/saving.js';
import { starts } from './bench/start.js';
import { tracing } from './bench/tracing.js';
import { workshop } from './bench/workshop.js';
import { buildIfStale } from './fresh.js';
import { installChromium } from './install_chromium.js';

// Machines differ in speed, so each measurement is also given as a ratio: against a bare browser, a plain file copy
// and so on, timed in the same run. Each is the median of several runs, because a machine's load varies.

const temp = mkdtempSync(join(tmpdir(), 'pelmora-bench-'));

async function room(): Promise<void> {
  const { resting, working, pictures } = await roomWork(mkdtempSync(join(temp, 'room-')));
  const tell = (what: string, { page, drawing }: Share) =>
    console.log(
      `${what.padEnd(36)}${page.toFixed(1).padStart(7)} %   of a core, and ${drawing.toFixed(1)} % for drawing it`,
    );
  tell('Office at rest', resting);
  tell('Agents walking', working);
  row60('Walking, half the pictures', at(pictures, 0.5));
  row60('Walking, 99 of 100 pictures', at(pictures, 0.99));
}

/** The benchmarks by name. `npm run bench -- start cut` runs only "start" and "cut". */
const PARTS: Record<string, () => Promise<void>> = {
  start: () => starts(temp),
  room,
  office: () => office(temp, 'office', 6e6),
  huge: () => office(temp, 'huge office', 60e6),
  async cut() {
    for (const { what, than, ...pair } of await cutFiles()) row(what, pair, than);
  },
  async models() {
    for (const { what, than, ...pair } of await largeModels(temp)) row(what, pair, than);
  },
  async engine() {
    for (const { what, than, ...pair } of await engineWork(temp)) row(what, pair, than);
  },
  workshop: () => workshop(temp),
  async tracing() {
    for (const line of await tracing()) console.log(line);
  },
};

await installChromium();
await buildIfStale();
try {
  const names = process.argv.slice(2);
  for (const [name, run] of Object.entries(PARTS)) if (!names.length || names.includes(name)) await run();
} finally {
  await rm(temp, { recursive: true, force: true, maxRetries: 20, retryDelay: 200 });
}
