import { join } from 'node:path';
import sharp from 'sharp';
import { expect, it, onTestFinished, vi } from 'vitest';
import { openDataFolder } from '../../base/back/data_folder.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { fakeDesktop, ORIGIN } from '../fixtures/fake_page.js';
import { fileServer } from '../fixtures/file_server.js';
import { AllowList } from './allow_list.js';
import { photosFor } from './for_others.js';
import { make } from './makers.js';
import { PhotoAi } from './photo_ai.js';

vi.mock('node:os', async (real) => ({ ...(await real<object>()), totalmem: () => 16e9 }));

const [BEST, FAST] = ['birefnet-lite', 'u2netp'];
const MADE = {
  files: ['cutout.png', 'listing.jpg'].map((name) => ({ name, data: Buffer.from('png') })),
  stats: { ms: 1500, out: [2000, 2000] },
};
const BROKE = { ok: false, plain: false, error: 'Device lost' };
const EMPTY = { ok: false, plain: true, blameless: true, error: 'No product was found.' };

interface Setting {
  /** What the hidden page answers for each model. `stop` does what the owner's Stop button does. */
  best?: (stop: () => void) => object | void;
  fast?: (stop: () => void) => object | void;
  /** The pack that can't be downloaded. */
  refused?: string;
  writeJSON?: () => void;
}

/** A strong computer with a graphics card, on which nothing is downloaded yet. */
async function computer({ best = () => MADE, fast = () => MADE, refused, ...files }: Setting = {}) {
  const server = await fileServer();
  onTestFinished(server.close);
  const pack = (id: string, more: object) => {
    const file = server.add(
      id,
      Buffer.from(id),
      id === refused ? (_, to) => to.writeHead(403).end() : undefined,
    );
    return [id, { label: id, files: [file], ...more }];
  };
  const packs = Object.fromEntries([
    pack('ort-gpu', { kind: 'runtime' }),
    ...[FAST, BEST].map((id) => pack(id, { kind: 'model', task: 'cutout' })),
  ]) as object;
  const root = tempDir();
  const image = join(root, 'mug.png');
  await sharp({ create: { width: 40, height: 30, channels: 3, background: '#a33' } }).toFile(image);
  const handle = new AbortController();
  const { app, jobs } = fakeDesktop((job) =>
    job.op === 'probe'
      ? { webgpu: true, cores: 8 }
      : ((job.model.id === BEST ? best : fast)(() => handle.abort()) ?? undefined),
  );
  const start = () => {
    const ctx = { app, ...openDataFolder(() => root), ...files, log() {} };
    const started = new PhotoAi(ctx, ORIGIN, new AllowList({ packs }, { anyLink: true }));
    onTestFinished(() => started.close());
    return started;
  };
  const ai = start();
  const job = { say() {}, handle, stopped: false };
  return {
    ai,
    image,
    run: (deps = {}) => make(ai, {}, { image }, tempDir(), job, { aiDownload: true, ...deps }),
    ran: () => jobs.filter((one) => one.op === 'cutout'),
    usual: async () => (await ai.choose('cutout', 'auto')).model,
    /** The model chosen after a restart of Pelmora. Don't use `ai` afterwards. */
    afterRestart: async (want = 'auto') => (await start().choose('cutout', want)).model,
  };
}

it("uses 'Best edges' by default, and downloads the fast model along with it", async () => {
  const pc = await computer();
  expect((await pc.ai.choose('cutout', 'auto')).ids).toEqual(['ort-gpu', FAST, BEST]);
  const { summary } = await pc.run();
  expect(summary).toContain(`Made on this PC with ${BEST}`);
  expect(summary).not.toContain('took over');
  expect(await pc.afterRestart()).toBe(BEST);
});

it.each([
  ['breaks', BROKE],
  ['finds nothing', EMPTY],
])(
  "uses the fast model for the whole folder if 'Best edges' %s, and remembers that",
  async (_how, answer) => {
    const pc = await computer({ best: () => answer });
    const made = await pc.run({ batch: { name: 'Mugs', files: [pc.image, pc.image] } });
    expect(made.title).toBe('2 listing photos');
    expect(made.summary).toMatch(/with u2netp.*\n- 'Best edges' didn't work on this PC/);
    expect(pc.ran().map(({ model, rt }) => [model.id, rt.gpu])).toEqual([
      [BEST, true],
      [FAST, false],
      [FAST, true],
    ]);
    expect(await pc.afterRestart()).toBe(FAST);
    expect(await pc.afterRestart('best')).toBe(BEST);
  },
);

it.each<[string, Setting, object, string]>([
  ['Stop', { best: (stop) => stop() }, { stopped: true }, BEST],
  ['a photo without a product', { best: () => ({ ...EMPTY, empty: true }) }, { message: EMPTY.error }, BEST],
  ['a photo that neither can use', { best: () => EMPTY, fast: () => EMPTY }, { message: EMPTY.error }, BEST],
  ['Stop after the best broke', { best: () => BROKE, fast: (stop) => stop() }, { stopped: true }, FAST],
  ["a runtime that can't be had", { refused: 'ort-gpu' }, { fatal: true }, BEST],
])('blames the model only for its own failures: %s', async (_what, setting, error, usual) => {
  const pc = await computer(setting);
  await expect(pc.run()).rejects.toMatchObject(error);
  expect(await pc.usual()).toBe(usual);
  expect(await pc.afterRestart()).toBe(usual);
});

it("doesn't choose 'Best edges' again if it crashed Pelmora, or was stopped after a long wait", async () => {
  let began = () => {};
  const running = new Promise<void>((done) => (began = done));
  const pc = await computer({ best: () => (began(), undefined) });
  void pc.run().catch(() => {});
  await running;
  expect(await pc.usual()).toBe(BEST);
  expect(await pc.afterRestart()).toBe(FAST);

  const slow = await computer({
    best(stop) {
      vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 120_000);
      stop();
    },
  });
  await expect(slow.run()).rejects.toMatchObject({ stopped: true });
  vi.restoreAllMocks();
  expect(await slow.afterRestart()).toBe(FAST);
});

it("uses the fast model if 'Best edges' can't be downloaded, and tries again after a restart", async () => {
  const pc = await computer({ refused: BEST });
  expect((await pc.run()).summary).toContain("'Best edges' couldn't be downloaded");
  expect((await pc.run({ aiDownload: false })).stats).toMatchObject({ model: FAST });
  expect(await pc.afterRestart()).toBe(BEST);
});

it("uses 'Best edges' even if the fast model can't be downloaded", async () => {
  const pc = await computer({ refused: FAST });
  expect((await pc.run()).stats).toMatchObject({ model: BEST });
});

it("also tells other features that the fast model took over, even if that can't be saved", async () => {
  const pc = await computer({
    best: () => BROKE,
    writeJSON() {
      throw new Error('ENOSPC');
    },
  });
  const onNotice = vi.fn();
  const path = await photosFor(pc.ai, () => tempDir()).cutout(pc.image, { allowDownload: true, onNotice });
  expect(path).toMatch(/listing-2000x2000\.jpg$/);
  expect(onNotice).toHaveBeenCalledWith(expect.stringContaining('took over'));
  expect(await pc.usual()).toBe(FAST);
});
