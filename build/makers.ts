// Checks the Studio's makers that run in the 3D engine, and paints the pictures on their cards. `npm run makers`
// lists the options.
import { mkdtemp, mkdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { loadCatalog } from '../src/studio/back/catalog.js';
import type { MakerDescriptor } from '../src/studio/core/channels.js';
import type { Values } from '../src/studio/core/values.js';
import { enginesDo, type Done } from './makers/engine.js';
import { EXAMPLES } from './makers/examples.js';
import { jobOf, makeSamples, shrunk } from './makers/samples.js';
import { tries, verdict } from './makers/sweep.js';

const ROOT = join(import.meta.dirname, '..');
const PICTURES = join(ROOT, 'src/studio/page/assets');

const HELP = `npm run makers -- check [ID...]               makes everything with all choices and lists faults
npm run makers -- make ID [key=value...] OUT  makes one thing into a folder
npm run makers -- pictures [ID...]            paints the example pictures of the cards
Options: --jobs 2, --draft (rough pictures)`;

const argv = process.argv.slice(2);
const option = (name: string) => {
  const at = argv.indexOf(name);
  return at < 0 ? undefined : argv.splice(at, 2)[1];
};
const jobs = Number(option('--jobs') ?? 2);
const draft = argv.includes('--draft');
const [task, ...words] = argv.filter((word) => word !== '--draft');

async function chosen(ids: string[]): Promise<MakerDescriptor[]> {
  const all = (await loadCatalog(console.error)).filter((maker) => !maker.local);
  for (const id of ids)
    if (!all.some((maker) => maker.id === id)) throw new Error(`"${id}" is no maker of the engine.`);
  return all.filter((maker) => ids.length === 0 || ids.includes(maker.id));
}

async function inFolder<T>(work: (folder: string) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(tmpdir(), 'makers-'));
  try {
    return await work(folder);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function check() {
  const makers = await chosen(words);
  let faults = 0;
  await inFolder(async (folder) => {
    const samples = await makeSamples(folder);
    for (const maker of makers) {
      const all = tries(maker, samples, folder);
      const done = new Map<string, Done>();
      const quality = { scale: 0.08, samples: 0.04 };
      const work = all.map(({ job }) => ({ ...job, judge: true, quality }));
      await enginesDo(jobs, work, (one) => {
        done.set(one.id!, one);
        void rm(all.find(({ job }) => job.id === one.id)!.job.out, { recursive: true, force: true });
      });
      const found = verdict(all, done);
      for (const fault of found) console.log(`${maker.id}: ${fault}`);
      console.log(`${maker.id}: made ${all.length} times`);
      faults += found.length;
    }
  });
  console.log(`${makers.length} makers, ${faults} faults`);
  if (faults > 0) process.exitCode = 1;
}

async function make() {
  const out = resolve(words.pop() ?? '');
  const [maker] = await chosen(words.slice(0, 1));
  const values: Values = Object.fromEntries(words.slice(1).map((word) => word.split(/=(.*)/s).slice(0, 2)));
  await inFolder(async (folder) => {
    const job = jobOf(maker!, values, await makeSamples(folder), out);
    const quality = draft ? { scale: 0.5, samples: 0.4 } : undefined;
    await enginesDo(1, [{ ...job, judge: true, quality }], ({ reply, faults, seconds }) => {
      console.log(reply.ok ? `${reply.title}\n${reply.summary}` : (reply.detail ?? reply.error));
      console.log(`${seconds} s${faults?.map((fault) => `\nFault: ${fault}`).join('') ?? ''}`);
    });
  });
}

async function pictures() {
  const makers = await chosen(words);
  await mkdir(PICTURES, { recursive: true });
  await inFolder(async (folder) => {
    const samples = await makeSamples(folder);
    const work = makers.map((maker) => {
      const example = EXAMPLES[maker.id]?.(samples) ?? {};
      const job = jobOf(maker, example.values ?? {}, samples, join(folder, maker.id));
      const quality = draft ? { scale: 0.5, samples: 0.4 } : (example.quality ?? { scale: 1, samples: 0.9 });
      return {
        ...job,
        open: example.open ?? job.open,
        id: maker.id,
        card: { wide: 800, high: 500 },
        shot: example.shot ?? 0,
        quality,
      };
    });
    await enginesDo(jobs, work, ({ id, reply }) => {
      if (!reply.ok) {
        console.log(`${id}: ${reply.detail ?? reply.error}`);
        process.exitCode = 1;
        return;
      }
      const picture = EXAMPLES[id!]?.(samples).picture;
      waiting.push(
        shrunk(picture ? join(folder, id!, picture) : reply.preview!, join(PICTURES, `${id}.jpg`)),
      );
      console.log(`${id} painted`);
    });
    await Promise.all(waiting);
  });
}
const waiting: Promise<void>[] = [];

const tasks: Record<string, () => Promise<void>> = { check, make, pictures };
if (!task || !tasks[task]) console.log(HELP);
else
  await tasks[task]().catch((error: unknown) => {
    console.error(error instanceof Error ? error.message : error);
    process.exitCode = 1;
  });
