// Makes the example pictures of "Image to SVG" and the product photo studio. `npm run makers` can't make them, because
// these two makers don't run in the 3D engine. The built application does the work:
//   node --import tsx build/makers/photo_cards.ts RUNTIME MODEL.onnx [PHOTO.png]
//   RUNTIME     the `dist` folder of the onnxruntime-web package, in the version that ai_models.json names
//   MODEL.onnx  an ISNet network for cut-outs
//   PHOTO.png   the photo to cut out. Without it, only the picture of "Image to SVG" is made. This renders the photo:
//               blender -b --factory-startup --python build/makers/photo_scene.py -- PHOTO.png
// Don't commit the runtime and the model.
import { copyFile, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp, { type Sharp } from 'sharp';
import { openApp } from '../../e2e/open_app.js';
import { fileServer } from '../../src/photo/fixtures/file_server.js';
import { DIST } from '../build_app.js';
import { shrunk } from './samples.js';

const PICTURES = join(import.meta.dirname, '../../src/studio/page/assets');
const [WIDE, HIGH] = [364, 420];

/** Saves a card: `before` on the left, `after` on the right, on the background color of the maker's group. */
async function card(id: string, tint: string, accent: string, before: Buffer, after: Buffer, folder: string) {
  const mask = Buffer.from(
    `<svg width="${WIDE}" height="${HIGH}"><rect width="100%" height="100%" rx="18"/></svg>`,
  );
  const tile = (picture: Buffer) =>
    sharp(picture)
      .resize(WIDE, HIGH, { fit: 'cover' })
      .composite([{ input: mask, blend: 'dest-in' }])
      .png()
      .toBuffer();
  const arrow = `<svg width="800" height="500"><circle cx="400" cy="250" r="38" fill="${accent}" stroke="${tint}" stroke-width="8"/>
    <path d="M383 250h32m-13-14 14 14-14 14" fill="none" stroke="#fff" stroke-width="7" stroke-linecap="round" stroke-linejoin="round"/></svg>`;
  const whole = join(folder, `${id}.png`);
  await sharp({ create: { width: 800, height: 500, channels: 3, background: tint } })
    .composite([
      { input: await tile(before), left: 28, top: 40 },
      { input: await tile(after), left: 408, top: 40 },
      { input: Buffer.from(arrow) },
    ])
    .toFile(whole);
  await shrunk(whole, join(PICTURES, `${id}.jpg`));
  console.log(`${id} painted`);
}

async function imageToSvg(folder: string) {
  // The tracer's worker thread exists only in the built application.
  const { make } = (await import(
    join(DIST, 'vector/back/api.js')
  )) as typeof import('../../src/vector/back/api.js');
  const drawing = (await readFile(join(import.meta.dirname, 'inputs/logo.svg'), 'utf8'))
    .replace(/<!DOCTYPE[\s\S]*?\]>/, '')
    .replace(/ xmlns:x="[^"]*"/, '');
  const image = join(folder, 'logo.jpg');
  await sharp(Buffer.from(drawing))
    .resize(260)
    .flatten({ background: '#fff' })
    .jpeg({ quality: 72 })
    .toFile(image);
  const job = { say() {}, stopped: false, handle: new AbortController() };
  const values = { image, preset: 'logo', colors: 3, size: 100, background: 'remove', detail: 'less' };
  const result = await make({}, values, folder, job);
  const svg = result.files!.find(({ type }) => type === 'svg')!.path;
  const onPaper = async (picture: Sharp) => {
    const input = await picture.flatten({ background: '#fff' }).png().toBuffer();
    return sharp({ create: { width: WIDE, height: HIGH, channels: 3, background: '#fff' } })
      .composite([{ input, gravity: 'centre' }])
      .png()
      .toBuffer();
  };
  // So small that its pixels are visible on the card.
  const coarse = await sharp(image).resize(54).png().toBuffer();
  const before = await onPaper(sharp(coarse).resize(324, 324, { kernel: 'nearest' }));
  const after = await onPaper(sharp(svg, { density: 300 }).resize(324, 324));
  await card('image_svg', '#e5daf2', '#7a55c4', before, after, folder);
}

async function photoStudio(folder: string, runtime: string, model: string, photo: string) {
  const server = await fileServer();
  const file = async (name: string, path: string) => server.add(name, await readFile(path));
  const names = ['ort.wasm.min.mjs', 'ort-wasm-simd-threaded.mjs', 'ort-wasm-simd-threaded.wasm'];
  const engine = await Promise.all(names.map((name) => file(name, join(runtime, name))));
  const io = { size: [1024, 1024], mean: [0.5, 0.5, 0.5], std: [1, 1, 1], post: 'minmax' };
  const packs = {
    'ort-cpu': { kind: 'runtime', label: 'Engine', entry: names[0], files: engine },
    isnet: { kind: 'model', task: 'cutout', label: 'ISNet', io, files: [await file('isnet.onnx', model)] },
  };
  const list = join(folder, 'models.json');
  await writeFile(list, JSON.stringify({ packs }));
  const app = await openApp({ env: { PELMORA_AI_MODELS: list, PLM_TEST_AI_THREADS: '2' } });
  try {
    const place = join(app.documents, 'Pelmora/Models/planter');
    await mkdir(place, { recursive: true });
    const picture = join(place, 'photo.png');
    await copyFile(photo, picture);
    const cutout = (await app.page.evaluate(
      (path) =>
        plm.z48.call('z48:photo:cutout', path, { allowDownload: true, background: 'white', shadow: true }),
      picture,
    )) as { ok: boolean; path: string; error?: string };
    if (!cutout.ok) throw new Error(cutout.error);
    await card(
      'photo_studio',
      '#f4dbe4',
      '#c04a78',
      await readFile(photo),
      await readFile(cutout.path),
      folder,
    );
  } finally {
    await app.close();
    server.close();
  }
}

const [runtime, model, photo] = process.argv.slice(2);
const folder = await mkdtemp(join(tmpdir(), 'cards-'));
try {
  await imageToSvg(folder);
  if (runtime && model && photo) await photoStudio(folder, runtime, model, photo);
} finally {
  await rm(folder, { recursive: true, force: true });
}
