import { existsSync, mkdirSync, readdirSync, renameSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openDataFolder } from '../../base/back/data_folder.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { openPage } from '../../base/fixtures/page.js';
import type { AiJob, EnlargeJob } from '../core/jobs.js';
import { fakeDesktop, ORIGIN } from '../fixtures/fake_page.js';
import { fileServer } from '../fixtures/file_server.js';
import { AllowList } from './allow_list.js';
import { make, preclean } from './makers.js';
import { PhotoAi } from './photo_ai.js';
import { PickedFolders } from './picked_folders.js';
import { register, registerScheme } from './photo.js';

let server: Awaited<ReturnType<typeof fileServer>>;
beforeAll(async () => void (server = await fileServer()));
afterAll(() => server.close());

/**
 * The photo AI with tiny downloads and a fake hidden page. If `refuse` returns true, no product is found in the
 * photo.
 */
function photoAi({ enlarger = true, refuse = (): boolean => false } = {}) {
  const model = (task: string, label: string, name: string) => ({
    kind: 'model',
    task,
    label,
    files: [server.add(name, Buffer.alloc(2_000_000, name))],
  });
  const list = new AllowList(
    {
      packs: {
        'ort-cpu': {
          kind: 'runtime',
          label: 'Engine',
          entry: 'o',
          files: [server.add('o', Buffer.alloc(9))],
        },
        u2netp: model('cutout', 'Fast cut-out', 'm'),
        ...(enlarger && { 'esrgan-x4v3': model('enlarge', 'Enlarger', 'e') }),
      },
    },
    { anyLink: true },
  );
  const data = Buffer.from('png');
  const work = (job: AiJob) => {
    if (job.op === 'probe') return { webgpu: false, coi: true, cores: 8, adapter: '' };
    if (job.op === 'enlarge')
      return { files: [{ name: 'enlarged.png', data }], stats: { ms: 2000, out: [800, 600] } };
    if (refuse()) return { ok: false, plain: true, error: 'No product was found in that photo.' };
    const names = ['cutout.png', 'listing.jpg', 'preview.png'];
    return { files: names.map((name) => ({ name, data })), stats: { ms: 1500, out: [2000, 2000] } };
  };
  const desktop = fakeDesktop(work);
  const root = tempDir();
  const ai = new PhotoAi({ app: desktop.app, ...openDataFolder(() => root), log() {} }, ORIGIN, list);
  return { ai, ...desktop };
}

function job() {
  const said: string[] = [];
  const handle = new AbortController();
  return { said, say: (text: string) => void said.push(text), handle, stopped: false };
}

async function picture(path: string, width: number, height = 300): Promise<string> {
  await sharp({ create: { width, height, channels: 3, background: '#a33' } }).toFile(path);
  return path;
}

it('asks for the one-time download first, then downloads and makes the listing photo', async () => {
  const { ai } = photoAi();
  const dir = tempDir();
  const image = await picture(join(dir, 'input.png'), 400);
  const values = { image, background: 'wood', size: 'etsy_square', margin: 8, quality: 'best' };
  await expect(make(ai, {}, values, dir, job(), {})).rejects.toMatchObject({
    plain: true,
    needsDownload: { mb: 3 },
  });
  const run = job();
  const made = await make(ai, {}, values, dir, run, { aiDownload: true });
  expect(run.said[0]).toMatch(/^Downloading the photo AI \(one time\): \d+% · \d of 2 MB$/);
  expect(run.said.join()).not.toContain('100%');
  expect(made.title).toBe('Listing photo on a wood table');
  expect(made.files!.map(({ path }) => path.slice(dir.length + 1))).toEqual([
    'listing-2000x2000.jpg',
    'cutout.png',
    'preview.png',
  ]);
  expect(made.summary!.split('\n')).toEqual([
    "Etsy square 2000 × 2000 px listing photo on a wood table with a soft shadow (0 KB, under Etsy's 1 MB).",
    '- Plus a see-through PNG of just your product, for mockups and your own designs.',
    '- Made on this PC with Fast cut-out, in 1.5 s. Nothing was uploaded.',
    "- 'Best edges' isn't available on this version yet, so the next best model was used.",
    '- Your photo is small (400 × 300 px), so the listing photo looks soft. For a sharper one, run it through the Photo sharpener & enlarger first.',
  ]);
  ai.close();
});

it('asks for the download again if a downloaded file was damaged later', async () => {
  const { ai } = photoAi({ refuse: () => true });
  const dir = tempDir();
  const image = await picture(join(dir, 'input.png'), 400);
  const run = (aiDownload: boolean) => make(ai, {}, { image }, dir, job(), { aiDownload });
  await expect(run(true)).rejects.toThrow('No product');
  await expect(run(false)).rejects.toThrow('No product');
  const [folder, name] = ai.packs.modelInfo('u2netp').url.split('/').slice(-2);
  writeFileSync(ai.packs.find(folder!, name!)!, Buffer.alloc(2_000_000));
  await expect(run(false)).rejects.toThrow('No product');
  await expect(run(false)).rejects.toMatchObject({ needsDownload: { mb: 2 } });
  ai.close();
});

it('makes a listing photo and a cut-out of each picture in a folder, and lists the unusable ones', async () => {
  const folder = tempDir();
  for (const name of ['mug 10.png', 'Mug.jpg', 'mug.png', 'mug 2.png'])
    await picture(join(folder, name), 200);
  renameSync(join(folder, 'mug 2.png'), join(folder, 'mug 2.jfif'));
  writeFileSync(join(folder, 'broken.jpg'), 'no picture');
  // A link to itself, so reading even its size fails.
  symlinkSync(join(folder, 'round.jpg'), join(folder, 'round.jpg'));
  writeFileSync(join(folder, 'empty.png'), '');
  writeFileSync(join(folder, '._mug.png'), "a Mac's own notes");
  const folders = new PickedFolders();
  writeFileSync(join(folder, 'IMG_0001.HEIC'), 'from an iPhone');
  const { token, count, unusable } = folders.add(folder);
  expect({ count, unusable }).toEqual({ count: 5, unusable: 3 });
  let cutouts = 0;
  const { ai } = photoAi({ refuse: () => ++cutouts === 2 });
  const dir = tempDir();
  const run = job();
  const made = await make(ai, {}, {}, dir, run, { aiDownload: true, batch: folders.find(token) });
  expect(made.title).toBe('3 listing photos');
  expect(made.summary).toContain("- 2 pictures couldn't be used: broken.jpg, mug 10.png");
  expect(readdirSync(join(dir, 'photos')).toSorted()).toEqual([
    'Mug cutout.png',
    'Mug listing.jpg',
    'mug (2) cutout.png',
    'mug (2) listing.jpg',
    'mug 2 cutout.png',
    'mug 2 listing.jpg',
  ]);
  expect(run.said).toContain('Photo 3 of 5: mug 10.png');
  ai.close();
});

it('keeps the finished photos of a folder if the owner stops the run', async () => {
  const folder = tempDir();
  for (const name of ['1.png', '2.png', '3.png', '4.png']) await picture(join(folder, name), 200);
  const folders = new PickedFolders();
  const batch = folders.find(folders.add(folder).token);
  const run = (stopAt: number) => {
    const thisJob = job();
    let cutouts = 0;
    const refuse = () => {
      if (++cutouts === stopAt) thisJob.handle.abort();
      return false;
    };
    return make(photoAi({ refuse }).ai, {}, {}, tempDir(), thisJob, { aiDownload: true, batch });
  };
  await expect(run(1)).rejects.toMatchObject({ stopped: true });
  const made = await run(3);
  expect(made.title).toBe('2 listing photos');
  expect(made.files).toHaveLength(2);
  expect(made.summary).toContain('- Not made: 2 more pictures. You stopped it.');
});

it('enlarges by the factor in the form, whether that is a string or a number', async () => {
  const { ai, jobs } = photoAi();
  const dir = tempDir();
  const image = await picture(join(dir, 'input.png'), 400);
  for (const scale of ['2', 2, '4'])
    await make(ai, { ai: 'enlarge' }, { image, scale }, dir, job(), { aiDownload: true });
  const scales = jobs.flatMap((one) => (one.op === 'enlarge' ? [(one as EnlargeJob).opts.scale] : []));
  expect(scales).toEqual([2, 2, 4]);
  expect(existsSync(join(dir, 'enlarged-2x.png'))).toBe(true);
  ai.close();
});

it("gives the size of a phone's upright photo as it is displayed, not as it is stored", async () => {
  const { ai } = photoAi();
  const dir = tempDir();
  const image = join(dir, 'input.jpg');
  const lying = sharp({ create: { width: 200, height: 150, channels: 3, background: '#a33' } });
  await lying.withMetadata({ orientation: 6 }).toFile(image);
  const summary = async (maker: { ai?: string }) =>
    (await make(ai, maker, { image }, dir, job(), { aiDownload: true })).summary;
  expect(await summary({ ai: 'enlarge' })).toContain('went from 150 × 200 to');
  expect(await summary({})).toContain('Your photo is small (150 × 200 px)');
  ai.close();
});

it('sharpens only small pictures for Image to SVG, and only where that is possible', async () => {
  const dir = tempDir();
  const { ai, jobs } = photoAi();
  const cleaned = async (width: number, by = ai) =>
    preclean(by, await picture(join(dir, `${width}.png`), width), dir, job(), { aiDownload: true });
  expect(await cleaned(1600)).toBeUndefined();
  expect(await cleaned(499)).toBe(join(dir, 'input-cleaned.png'));
  await cleaned(500);
  expect(jobs.flatMap((one) => (one.op === 'enlarge' ? [one.opts.scale] : []))).toEqual([4, 2]);
  expect(await cleaned(499, photoAi({ enlarger: false }).ai)).toBeUndefined();
  ai.close();
});

it('tells the page which tools there are, and refuses pictures outside the Models folder', async () => {
  const fromPage = openPage();
  const root = tempDir();
  mkdirSync(join(root, 'inside'));
  const { app } = fakeDesktop(() => ({ cores: 2 }));
  registerScheme({ privateScheme: () => ORIGIN });
  register({
    app,
    ...openDataFolder(() => root),
    dialogs: { openFile: async () => [join(root, 'inside')] } as never,
    handle: fromPage.handle,
    inModels: (path) => (typeof path === 'string' && dirname(path) === root ? path : null),
    jobDir: () => root,
    log() {},
    onPageReset() {},
  });
  const call = (name: string, ...args: unknown[]) => fromPage.call(`z48:photo:${name}`, ...args);
  expect(await call('avail')).toEqual({ ok: true, cutout: true, enlarge: false });
  expect(await call('plan', 'photo_studio', { quality: 'best' })).toMatchObject({
    ok: true,
    task: 'cutout',
    available: true,
    ready: false,
    mb: 134,
    bestCutout: true,
  });
  expect(await call('plan', 'lithophane', {})).toEqual({
    ok: false,
    error: "That maker doesn't use the photo AI.",
  });
  expect(await call('pick_folder')).toEqual({ ok: false, error: 'That folder has no PNG or JPG photos.' });
  expect(await call('cutout', '/etc/passwd')).toEqual({
    ok: false,
    error: "That picture isn't in your Models folder.",
  });
  const image = await picture(join(root, 'mug.png'), 300);
  expect(await call('cutout', image)).toMatchObject({ ok: false, needsDownload: { mb: 19 } });
  expect(readdirSync(root).filter((name) => name.startsWith('Product'))).toEqual([]);
});
