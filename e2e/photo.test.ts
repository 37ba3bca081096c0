import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import { tempDir } from '../src/base/fixtures/temp_dir.js';
import { fileServer } from '../src/photo/fixtures/file_server.js';
import { openApp } from './open_app.js';

/** Stands in for the neural-network runtime: whatever is dark is the product. First it tries to get out of its page. */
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

test('a photo of one product comes back as a cut-out and a white listing photo, made in a page without a way out', async () => {
  const server = await fileServer();
  onTestFinished(server.close);
  const root = tempDir();
  const outside = server.add('secret', Buffer.from('x')).urls[0]!;
  const entry = server.add('ort.wasm.min.mjs', Buffer.from(runtime(outside)));
  // Larger than what the Chromium host can hand over in one piece.
  const model = server.add('u2netp.onnx', Buffer.alloc(80 << 20));
  const io = { size: [64, 64], post: 'minmax' };
  const packs = {
    'ort-cpu': { kind: 'runtime', label: 'Engine', entry: entry.name, files: [entry] },
    u2netp: { kind: 'model', task: 'cutout', label: 'Small', io, files: [model] },
  };
  writeFileSync(join(root, 'models.json'), JSON.stringify({ packs }));
  const app = await openApp({ env: { PELMORA_AI_MODELS: join(root, 'models.json') } });
  onTestFinished(async () => void (await app.close()));

  const folder = join(app.documents, 'Pelmora', 'Models', 'mug');
  mkdirSync(folder, { recursive: true });
  const picture = join(folder, 'photo.jpg');
  const mug = await sharp({ create: { width: 300, height: 500, channels: 3, background: '#223' } })
    .png()
    .toBuffer();
  await sharp({ create: { width: 1200, height: 900, channels: 3, background: '#eee' } })
    .composite([{ input: mug, left: 500, top: 200 }])
    .jpeg()
    .toFile(picture);
  const cutout = (options?: object) =>
    app.page.evaluate(([path, o]) => plm.z48.call('z48:photo:cutout', path, o), [picture, options] as const);

  expect(await cutout()).toMatchObject({ ok: false, needsDownload: { mb: 84 } });
  const made = (await cutout({ allowDownload: true })) as { ok: boolean; path: string };
  expect(made).toMatchObject({ ok: true });
  expect(server.asked).not.toContain('secret');

  const listing = sharp(made.path);
  expect(await listing.metadata()).toMatchObject({ format: 'jpeg', width: 2000, height: 2000 });
  expect(readFileSync(made.path).length).toBeLessThan(1_024_000);
  const { data } = await listing.raw().toBuffer({ resolveWithObject: true });
  const at = (x: number, y: number) => [...data.subarray((y * 2000 + x) * 3, (y * 2000 + x) * 3 + 3)];
  expect(at(5, 5)).toEqual([255, 255, 255]);
  expect(Math.max(...at(1000, 1000))).toBeLessThan(70);
  const alone = await sharp(join(dirname(made.path), 'cutout.png')).metadata();
  expect(alone.hasAlpha).toBe(true);
  expect(Math.abs(alone.width - 320)).toBeLessThan(30);
});
