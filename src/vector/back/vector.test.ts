import { cpSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';
import sharp from 'sharp';
import { beforeAll, describe, expect, it } from 'vitest';
import { tracers } from '../../../build/tracers.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { evenPicture } from './even_picture.js';
import { decode, make, readTracers, type VectorDeps } from './vector.js';

const dir = tempDir();
const logo = join(dir, 'logo.png');
let deps: VectorDeps;

beforeAll(async () => {
  const outfile = join(dir, 'vector_worker.mjs');
  const entryPoints = [join(import.meta.dirname, 'vector_worker.ts')];
  await build({ entryPoints, outfile, bundle: true, platform: 'node', format: 'esm', packages: 'external' });
  deps = { thread: pathToFileURL(outfile), tracers: readTracers(await tracers()) };
  await sharp({ create: { width: 300, height: 200, channels: 3, background: '#fff' } })
    .composite([{ input: { create: { width: 200, height: 100, channels: 3, background: '#dc1e28' } } }])
    .png()
    .toFile(logo);
});

function job() {
  const said: string[] = [];
  const handle = new AbortController();
  return {
    said,
    handle,
    say: (text: string) => void said.push(text),
    get stopped() {
      return handle.signal.aborted;
    },
  };
}

describe('an Image to SVG job', () => {
  it('writes four files to the job folder', async () => {
    const out = tempDir();
    const made = await make(null, { image: logo, preset: 'sticker' }, out, job(), deps);
    expect(made).toMatchObject({ ok: true, kind: 'files', title: 'Sticker with cut line' });
    expect(made.files!.map(({ path, label, type }) => [path, label, type])).toEqual([
      [join(out, 'sticker.svg'), 'Sticker for Cricut', 'svg'],
      [join(out, 'sticker.dxf'), 'Silhouette Basic, laser', 'dxf'],
      [join(out, 'sticker.png'), 'Print, then cut', 'png'],
      [join(out, 'preview.png'), 'Preview', 'png'],
    ]);
    expect(readFileSync(join(out, 'sticker.svg'), 'utf8')).toContain('color-1-red');
    expect((await sharp(join(out, 'sticker.png')).metadata()).density).toBe(300);
    expect((await sharp(made.preview).metadata()).width).toBe(1000);
  });

  it("doesn't count JPG artifacts on a navy background as a color", async () => {
    const line = (at: string) =>
      `<path transform="${at}" d="M0 40V0l20 26L40 0v40M60 0v40h26M110 0h26M123 0v40M160 20h30M220 40l20-40 20 40M290 0v40h28M350 0v40M380 40V0l26 40V0" stroke="#fca311" stroke-width="7"/>`;
    const drawn = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 500 250" fill="none"><rect width="500" height="250" fill="#14213d"/>
      <path d="M50 110V30l70 80V30M170 30v80h60M260 110l40-80 40 80M380 30h80M420 30v80" stroke="#fff" stroke-width="18"/>
      ${line('translate(40 160)')}${line('translate(40 205) scale(.6)')}</svg>`;
    const image = join(dir, 'navy.jpg');
    await sharp(Buffer.from(drawn)).jpeg({ quality: 75 }).toFile(image);
    const made = await make(null, { image }, tempDir(), job(), deps);
    expect(made.summary).toContain('2 colors: white, ');
  });

  it('ends when it is stopped or takes too long', async () => {
    const stopped = job();
    stopped.say = (text) => {
      if (text === 'Tracing the shapes') stopped.handle.abort();
    };
    const running = make(null, { image: logo }, dir, stopped, deps);
    await expect(running).rejects.toMatchObject({ stopped: true });
    const late = make(null, { image: logo }, dir, job(), { ...deps, timeout: 1 });
    await expect(late).rejects.toMatchObject({
      plain: true,
      message: expect.stringMatching(/took too long/),
    });
  });

  it('ignores a tracer file that was changed, and fails if both were', async () => {
    const changed = tempDir();
    cpSync(await tracers(), changed, { recursive: true });
    writeFileSync(join(changed, 'main.wasm'), 'x');
    const second = { ...deps, tracers: readTracers(changed) };
    const made = await make(null, { image: logo }, dir, job(), second);
    expect(made.stats).toMatchObject({ engine: 'imagetracer' });
    writeFileSync(join(changed, 'fallback.js'), 'x');
    const none = make(null, { image: logo }, dir, job(), { ...deps, tracers: readTracers(changed) });
    await expect(none).rejects.toThrow('no tracer available');
  });

  it('accepts only PNG and JPG pictures', async () => {
    for (const image of ['/a/b.gif', undefined])
      await expect(make(null, { image }, dir, job(), deps)).rejects.toThrow('Use a PNG or JPG picture');
    const bad = join(dir, 'bad.png');
    writeFileSync(bad, 'no picture');
    await expect(make(null, { image: bad }, dir, job(), deps)).rejects.toThrow("can't be read");
  });
});

it('a large sideways photo is shrunk but not turned, and its orientation is returned', async () => {
  const photo = join(dir, 'photo.JPG');
  await sharp({ create: { width: 4000, height: 3000, channels: 3, background: '#336' } })
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toFile(photo);
  expect(await decode(photo)).toMatchObject({ w: 2000, h: 1500, orientation: 6 });
});

it("a phone's photo with a wrong number in its scan header is decoded, a truncated photo is not", async () => {
  const photo = await sharp(logo).jpeg().toBuffer();
  const odd = join(dir, 'odd.jpg');
  const scan = photo.indexOf(Buffer.of(0xff, 0xda));
  // Set the last coefficient of the scan to 0, as some Samsung phones do.
  photo[scan + 2 + photo.readUInt16BE(scan + 2) - 2] = 0;
  writeFileSync(odd, photo);
  await expect(decode(odd)).resolves.toMatchObject({ orientation: 1 });
  writeFileSync(odd, photo.subarray(0, photo.length / 2));
  await expect(decode(odd)).rejects.toThrow("can't be read");
});

it('evening the light on a photographed drawing keeps its orientation', async () => {
  const light = `<svg width="400" height="200"><linearGradient id="l"><stop stop-color="#f4f2ee"/><stop offset="1" stop-color="#a9a7a4"/></linearGradient>
    <path d="M0 0h400v200H0z" fill="url(#l)"/><path d="M100 60h200v80H100z" fill="#222"/></svg>`;
  const photo = join(tempDir(), 'input.jpg');
  await sharp(Buffer.from(light)).withMetadata({ orientation: 6 }).jpeg().toFile(photo);
  const even = sharp(await evenPicture(photo));
  expect(await even.metadata()).toMatchObject({ width: 400, height: 200, orientation: 6 });
  const { data } = await even.raw().toBuffer({ resolveWithObject: true });
  const [left, middle, right] = [10, 200, 390].map((x) => data[(100 * 400 + x) * 4]!);
  expect(Math.abs(left! - right!)).toBeLessThan(6);
  expect(middle).toBeLessThan(60);
  expect(await evenPicture(logo)).toBe(logo);
});
