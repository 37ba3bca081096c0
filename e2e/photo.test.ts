import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { chromium } from 'playwright-core';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import { DIST } from '../build/build_app.js';
import { findChromium } from '../src/desktop/back/chromium/find.js';
import { tempDir } from '../src/base/fixtures/temp_dir.js';
import { fileServer } from '../src/photo/fixtures/file_server.js';
import { openApp } from './open_app.js';

/**
 * Stands in for the neural network runtime. It treats everything dark as the product. First it tries to reach other
 * pages, files and servers, which must fail.
 */
const runtime = (outside: string) => `
const tries = await Promise.allSettled([
  fetch('${outside}', { mode: 'no-cors' }),
  fetch('file:///etc/hostname'),
  fetch('https://pelmora.test/index.html', { mode: 'no-cors' }),
  fetch('/app/photo_bridge.js').then((r) => (r.ok ? r : Promise.reject())),
  new Promise((done, fail) => {
    const socket = new WebSocket('${outside.replace('http', 'ws')}');
    socket.onopen = done;
    socket.onerror = fail;
  }),
]);
const got = tries.flatMap(({ status }, i) => (status === 'fulfilled' ? [i] : []));
if (got.length > 0 || typeof plm !== 'undefined') throw new Error('reached ' + got);
export const env = { wasm: {} };
export class Tensor {
  constructor(type, data, dims) { Object.assign(this, { type, data, dims }); }
}
export const InferenceSession = {
  create: async (url) => ({
    inputNames: ['in'],
    outputNames: ['out'],
    weights: await (await fetch(url)).arrayBuffer(),
    run: async ({ in: { data } }) => ({ out: new Tensor('float32', data.map((v) => -v)) }),
    release: async () => {},
  }),
};`;

async function mugPhoto(folder: string): Promise<string> {
  const picture = join(folder, 'photo.jpg');
  const mug = await sharp({ create: { width: 300, height: 500, channels: 3, background: '#223' } })
    .png()
    .toBuffer();
  await sharp({ create: { width: 1200, height: 900, channels: 3, background: '#eee' } })
    .composite([{ input: mug, left: 500, top: 200 }])
    .jpeg()
    .toFile(picture);
  return picture;
}

test('a photo of a product becomes a cut-out and a white listing photo, in a page without access to anything else', async () => {
  const server = await fileServer();
  onTestFinished(server.close);
  const root = tempDir();
  const outside = server.add('secret', Buffer.from('x')).urls[0]!;
  const entry = server.add('ort.wasm.min.mjs', Buffer.from(runtime(outside)));
  // A model that is too large for Chromium to transfer in one piece.
  const model = server.add('u2netp.onnx', Buffer.alloc(80 << 20));
  const io = { size: [64, 64], post: 'minmax' };
  const packs = {
    'ort-cpu': { kind: 'runtime', label: 'Engine', entry: entry.name, files: [entry] },
    u2netp: { kind: 'model', task: 'cutout', label: 'Small', io, files: [model] },
  };
  writeFileSync(join(root, 'models.json'), JSON.stringify({ packs }));
  const app = await openApp({ env: { PELMORA_AI_MODELS: join(root, 'models.json') } });
  onTestFinished(async () => {
    await app.close();
  });

  const folder = join(app.documents, 'Pelmora', 'Models', 'mug');
  mkdirSync(folder, { recursive: true });
  const picture = await mugPhoto(folder);
  const cutout = (options?: object) =>
    app.page.evaluate(([path, o]) => plm.z48.call('z48:photo:cutout', path, o), [picture, options] as const);

  expect(await cutout()).toMatchObject({ ok: false, needsDownload: { mb: 84 } });
  const result = (await cutout({ allowDownload: true })) as { ok: boolean; path: string };
  expect(result).toMatchObject({ ok: true });
  expect(server.asked).not.toContain('secret');

  const listing = sharp(result.path);
  expect(await listing.metadata()).toMatchObject({ format: 'jpeg', width: 2000, height: 2000 });
  expect(readFileSync(result.path).length).toBeLessThan(1_024_000);
  const { data } = await listing.raw().toBuffer({ resolveWithObject: true });
  const at = (x: number, y: number) => [...data.subarray((y * 2000 + x) * 3, (y * 2000 + x) * 3 + 3)];
  expect(at(5, 5)).toEqual([255, 255, 255]);
  expect(Math.max(...at(1000, 1000))).toBeLessThan(70);
  const alone = await sharp(join(dirname(result.path), 'cutout.png')).metadata();
  expect(alone.hasAlpha).toBe(true);
  expect(Math.abs(alone.width - 320)).toBeLessThan(30);

  // A black mug on a transparent background. Transparent pixels are black as well, so only their opacity tells them
  // apart.
  const mug = await sharp({ create: { width: 300, height: 500, channels: 4, background: '#000' } })
    .extend({ top: 200, bottom: 200, left: 450, right: 450, background: '#0000' })
    .png()
    .toBuffer();
  writeFileSync(join(folder, 'cut out.png'), mug);
  const again = await app.page.evaluate(
    (path) => plm.z48.call('z48:photo:cutout', path),
    join(folder, 'cut out.png'),
  );
  expect(again).toMatchObject({ ok: true });
  const kept = await sharp(join(dirname((again as { path: string }).path), 'cutout.png')).metadata();
  expect(Math.abs(kept.width - 320)).toBeLessThan(30);
});

/**
 * Stands in for the neural network runtime. Its networks are functions that are applied to each value of the picture.
 * As with the real runtime, the page can't be used again after a network has failed.
 */
const TINY = `
export const env = { wasm: {} };
export class Tensor {
  constructor(type, data, dims) { Object.assign(this, { type, data, dims }); }
}
let spoiled = false;
export const InferenceSession = {
  async create(url) {
    if (spoiled) throw new Error('Aborted()');
    spoiled = url.includes('birefnet');
    const { network } = await import(url);
    return {
      inputNames: ['in'],
      outputNames: ['out'],
      run: async ({ in: { data } }) => ({ out: new Tensor('float32', data.map(network)) }),
      release: async () => {},
    };
  },
};`;

test.each([
  ['fails to load', 'throw new Error("protobuf parsing failed");'],
  ['fails to run', 'export const network = () => { throw new Error("failed to allocate a buffer"); };'],
  // This array is too large, so the browser ends the page at once.
  ['ends its page', 'export const network = () => "x".repeat(2 ** 28).split("");'],
  ['answers an empty mask', 'export const network = () => -20;'],
  ['answers only zeros, as a graphics card that gave up', 'export const network = () => 0;'],
])("when 'Best edges' %s, the fast model makes the cut-out", async (_how, network) => {
  const server = await fileServer();
  onTestFinished(server.close);
  const root = tempDir();
  const entry = server.add('ort.mjs', Buffer.from(TINY));
  const model = (label: string, post: string, text: string) => ({
    kind: 'model',
    task: 'cutout',
    label,
    io: { size: [64, 64], post },
    files: [server.add(`${label}.mjs`, Buffer.from(text))],
  });
  const packs = {
    'ort-cpu': { kind: 'runtime', label: 'Engine', entry: entry.name, files: [entry] },
    u2netp: model('Fast', 'minmax', 'export const network = (v) => -v;'),
    'birefnet-lite': model('Best', 'sigmoid', network),
  };
  writeFileSync(join(root, 'models.json'), JSON.stringify({ packs }));
  writeFileSync(join(root, 'state.json'), JSON.stringify({ settings: { setupDone: true } }));
  const app = await openApp({ dataDir: root, env: { PELMORA_AI_MODELS: join(root, 'models.json') } });
  onTestFinished(async () => {
    await app.close();
  });
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  await page.getByRole('button', { name: '3D Studio' }).click();
  const box = page.getByRole('dialog', { name: '3D Studio' });
  await box.locator('.picture-card', { hasText: 'Product photo studio' }).click();
  await box.locator('input[type=file]').setInputFiles(await mugPhoto(root));
  await box.getByLabel('Cut-out quality').selectOption('best');
  await box.getByRole('button', { name: 'Make it', exact: true }).click();
  await page.getByRole('button', { name: 'Download and make it' }).click();

  const message = await box.locator('.stu-summary, .message.bad:not(:empty)').first().textContent();
  expect(message).toContain('Made on this PC with Fast');
  expect(message).toContain("'Best edges' didn't work on this PC");
  const models = join(app.documents, 'Pelmora', 'Models');
  const alone = await sharp(join(models, readdirSync(models)[0]!, 'cutout.png')).metadata();
  expect(Math.abs(alone.width - 320)).toBeLessThan(30);
});

/** Stands in for the neural network runtime. It enlarges each tile four times by repeating its pixels. */
const ENLARGER = `
export const env = { wasm: {} };
export class Tensor {
  constructor(type, data, dims) { Object.assign(this, { type, data, dims }); }
}
export const InferenceSession = {
  create: async () => ({
    inputNames: ['in'],
    outputNames: ['out'],
    release: async () => {},
    async run({ in: { data, dims: [, , h, w] } }) {
      const out = new Float32Array(3 * 16 * w * h);
      for (let c = 0; c < 3; c++)
        for (let y = 0; y < 4 * h; y++)
          for (let x = 0; x < 4 * w; x++)
            out[(c * 4 * h + y) * 4 * w + x] = data[(c * h + (y >> 2)) * w + (x >> 2)];
      return { out: new Tensor('float32', out) };
    },
  }),
};`;

test('a transparent picture is enlarged tile by tile, even if it is very narrow', async () => {
  const browser = await chromium.launch({ executablePath: findChromium()!, args: ['--no-sandbox'] });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  await page.route('https://ai.test/**', async (route) => {
    const name = new URL(route.request().url()).pathname.slice(1);
    const body = name === 'ort.mjs' ? ENLARGER : readFileSync(join(DIST, 'photo/page', name));
    await route.fulfill({ body, contentType: name.endsWith('.html') ? 'text/html' : 'text/javascript' });
  });
  await page.addInitScript(() => {
    const listeners: ((job: object) => void)[] = [];
    const work = (job: object) =>
      new Promise((done) => {
        const messages: string[] = [];
        Object.assign(ai, { done: (answer: object) => done({ ...answer, said: messages }) });
        Object.assign(ai, { progress: (_id: number, text: string) => messages.push(text) });
        listeners[0]!(job);
      });
    const ai = { onJob: (f: (job: object) => void) => void listeners.push(f), ready() {} };
    Object.assign(globalThis, { plmAi: ai, work });
  });
  await page.goto('https://ai.test/worker.html');
  await page.waitForLoadState();

  const enlarge = async (width: number, height: number, scale: number) => {
    const create = { width: Math.ceil(width / 2), height, channels: 4 as const, background: '#c04020' };
    const input = await sharp({ create: { width, height, channels: 4, background: '#0000' } })
      .composite([{ input: { create }, left: 0, top: 0 }])
      .png()
      .toBuffer();
    const answer = await page.evaluate(
      async ([bytes, wished]) => {
        const { work } = globalThis as unknown as { work(job: object): Promise<EnlargedAnswer> };
        const answer = await work({
          id: 1,
          op: 'enlarge',
          input: Uint8Array.from(bytes),
          model: { id: 'm', url: '/m', io: { scale: 4, tile: 256, pad: 10 } },
          rt: { pack: 'ort-cpu', base: 'https://ai.test/', entry: 'ort.mjs', gpu: false, threads: 0 },
          opts: { scale: wished, maxMP: 36 },
        });
        return { ...answer, files: answer.files?.map((file) => [...file.data]) };
      },
      [[...input], scale] as const,
    );
    return { ...answer, files: answer.files?.map((bytes) => Buffer.from(bytes)) };
  };

  const result = await enlarge(300, 200, 2);
  expect(result.said).toContain('Enlarging: part 2 of 2');
  const { data, info } = await sharp(result.files![0]).raw().toBuffer({ resolveWithObject: true });
  expect(info).toMatchObject({ width: 600, height: 400 });
  const at = (x: number, y: number) => [...data.subarray((y * 600 + x) * 4, (y * 600 + x) * 4 + 4)];
  expect(at(100, 200)).toEqual([0xc0, 0x40, 0x20, 255]);
  expect(at(500, 200)[3]).toBe(0);

  const thin = await enlarge(1500, 1, 4);
  expect(await sharp(thin.files![1]).metadata()).toMatchObject({ width: 640, height: 1 });
  expect(await enlarge(1600, 1600, 4)).toMatchObject({
    ok: false,
    plain: true,
    error: expect.stringMatching(/41 megapixels.*1500 px/),
  });
});

interface EnlargedAnswer {
  ok: boolean;
  said: string[];
  files?: { data: Uint8Array }[];
}
