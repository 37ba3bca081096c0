// Builds, checks and draws the Library's parts. `npm run parts` lists the options.
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import type { PartsCatalogue } from '../src/parts/core/catalogue.js';
import { existsSync } from './files.js';
import { engineDoes, enginesDo } from './parts/engine.js';
import { contactSheet, outlineSheet, type Drawn } from './parts/sheet.js';
import { slicedWithout } from './parts/slice.js';

const ROOT = join(import.meta.dirname, '..');
const DATA = join(ROOT, 'src/parts/core/catalogue_data.cjs');
const PICTURES = join(ROOT, 'src/parts/page/assets');
const PHOTO = join(ROOT, 'src/engine/blender/kit/sample_photo.jpg');

const HELP = `npm run parts -- check [CATEGORY|ID|FILE...]       builds parts with all their settings and lists faults
npm run parts -- sheet CATEGORY|ID|FILE... OUT.png  draws quick pictures, side by side with their names
npm run parts -- thumbs [CATEGORY|ID|FILE...]       draws the Library's pictures (--draft quickly, --missing only new ones)
npm run parts -- slice CATEGORY|ID|FILE...          lets PrusaSlicer judge them
npm run parts -- outlines OUT.png                   shows all drawn outlines
npm run parts -- photo                              takes the photo that photo designs show
npm run parts -- catalogue                          writes the catalogue that the page and the back end read
FILE is a family's file, such as flexi_sea. Options: --set key=value, --size 400, --samples 24, --jobs 2`;

const words: string[] = [];
const options = new Map<string, string>();
const params: Record<string, unknown> = {};
const argv = process.argv.slice(2);
for (let i = 0; i < argv.length; i++) {
  const word = argv[i];
  if (!word.startsWith('--')) words.push(word);
  else if (['--draft', '--missing', '--quick'].includes(word)) options.set(word.slice(2), '1');
  else if (word === '--set') {
    const [key, ...value] = (argv[++i] ?? '').split('=');
    params[key] = asValue(value.join('='));
  } else options.set(word.slice(2), argv[++i] ?? '');
}
const [task, ...asked] = words;
const option = (name: string, usual: number) => Number(options.get(name) ?? usual);

function asValue(text: string): unknown {
  if (text === 'true' || text === 'false') return text === 'true';
  return text !== '' && Number.isFinite(Number(text)) ? Number(text) : text;
}

interface Listed {
  catalogue: PartsCatalogue;
  /** The Python file that makes each part, by the part's id. */
  files: Record<string, string>;
  /** Error messages by file, for the Python files that can't be loaded. */
  broken: Record<string, string>;
}

async function listed(): Promise<Listed> {
  let found: Listed | undefined;
  await engineDoes<Listed>({ do: 'catalogue' }, (result) => (found = result));
  if (!found) throw new Error('The 3D engine answered no catalogue.');
  for (const [file, why] of Object.entries(found.broken)) {
    console.log(`${file} can't be read: ${why}`);
    process.exitCode = 1;
  }
  return found;
}

/** Returns the parts that `names` selects by category, part id or file name. Without names, returns all parts. */
function chosen({ catalogue, files }: Listed, names: string[], starters = false) {
  const all: { id: string; name: string; cat: string }[] = [
    ...catalogue.parts,
    ...(starters ? catalogue.starters : []),
  ];
  const means = (name: string, p: { id: string; cat: string }) =>
    name === p.id || name === p.cat || files[p.id]?.endsWith(`.${name.replace(/^.*\/|\.py$/g, '')}`);
  for (const name of names)
    if (!all.some((p) => means(name, p))) throw new Error(`"${name}" is no category, part or file.`);
  return all.filter((p) => names.length === 0 || names.some((name) => means(name, p)));
}

async function check() {
  const ids = chosen(await listed(), asked).map((p) => p.id);
  let faults = 0;
  let done = 0;
  const job = { do: 'check', ids, quick: options.has('quick') } as const;
  await enginesDo<{ id: string; faults: string[] }>(option('jobs', 2), job, ({ id, faults: found }) => {
    for (const fault of found) console.log(`${id}: ${fault}`);
    faults += found.length;
    if (++done % 50 === 0) console.error(`${done} of ${ids.length} checked`);
  });
  console.log(`${ids.length} parts, ${faults} faults`);
  if (faults > 0) process.exitCode = 1;
}

async function pictures(ids: string[], folder: string, size: number, samples: number) {
  const job = { do: 'draw', ids, folder, size, samples, params, threads: 2 } as const;
  await mkdir(folder, { recursive: true });
  await enginesDo<{ id: string; fault?: string }>(option('jobs', 2), job, ({ id, fault }) => {
    if (!fault) return;
    console.log(`${id}: ${fault}`);
    process.exitCode = 1;
  });
}

async function sheet() {
  const out = asked.pop();
  if (!out?.endsWith('.png') || asked.length === 0) throw new Error(HELP);
  const parts = chosen(await listed(), asked, true);
  const folder = await mkdtemp(join(tmpdir(), 'parts-'));
  const size = option('size', 256);
  try {
    await pictures(
      parts.map((p) => p.id),
      folder,
      size,
      option('samples', 12),
    );
    const tiles = parts.map((p) => ({ name: p.name, file: join(folder, `${p.id}.jpg`) }));
    await contactSheet(tiles, size, resolve(out));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
  console.log(`${parts.length} pictures in ${out}`);
}

async function thumbs() {
  const parts = chosen(await listed(), asked, true);
  const ids = parts
    .map((p) => p.id)
    .filter((id) => !options.has('missing') || !existsSync(join(PICTURES, `${id}.jpg`)));
  await pictures(ids, PICTURES, option('size', 400), option('samples', options.has('draft') ? 16 : 64));
  console.log(`${ids.length} pictures drawn`);
}

async function slice() {
  const ids = chosen(await listed(), asked).map((p) => p.id);
  const folder = await mkdtemp(join(tmpdir(), 'parts-'));
  try {
    await enginesDo<{ id: string; file?: string; fault?: string }>(
      option('jobs', 2),
      { do: 'stl', ids, folder, params },
      ({ id, fault }) => fault && console.log(`${id}: ${fault}`),
    );
    for (const id of ids)
      for (const complaint of await slicedWithout(join(folder, `${id}.stl`)))
        console.log(`${id}: ${complaint}`);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
  console.log(`${ids.length} parts sliced`);
}

async function catalogue() {
  const found = (await listed()).catalogue;
  for (const part of found.parts) part.thumb = existsSync(join(PICTURES, `${part.id}.jpg`));
  await mkdir(join(DATA, '..'), { recursive: true });
  // Each part has a line of its own, so that a diff shows which part has changed.
  const members = Object.entries(found).map(([name, value]) =>
    Array.isArray(value)
      ? `"${name}": [\n${value.map((row) => JSON.stringify(row)).join(',\n')}\n]`
      : `"${name}": ${JSON.stringify(value)}`,
  );
  await writeFile(
    DATA,
    `// Written by "npm run parts -- catalogue" from the parts' own descriptions. Never edit it by hand.
(function (catalogue) {
  if (typeof module === 'object' && module.exports) module.exports = catalogue;
  else globalThis.PLM_PARTS = catalogue;
})({
${members.join(',\n')}
});
`,
  );
  console.log(`${found.parts.length} parts written`);
}

async function outlines() {
  const out = asked[0];
  if (!out?.endsWith('.png')) throw new Error(HELP);
  const found: Drawn[] = [];
  await engineDoes<Drawn>({ do: 'outlines' }, (one) => found.push(one));
  await outlineSheet(found, resolve(out));
  console.log(`${found.length} outlines in ${out}`);
}

async function photo() {
  await engineDoes<{ file: string }>({ do: 'photo', file: PHOTO }, ({ file }) =>
    console.log(`taken: ${file}`),
  );
}

const tasks: Record<string, () => Promise<void>> = {
  check,
  sheet,
  thumbs,
  slice,
  photo,
  catalogue,
  outlines,
};
if (!tasks[task]) console.log(HELP);
else
  await tasks[task]().catch((error: unknown) => {
    console.error(error instanceof Error ? error.message : error);
    process.exitCode = 1;
  });
