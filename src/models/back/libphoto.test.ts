import { deflateSync } from 'node:zlib';
import { existsSync, mkdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { encodePng } from '../../base/core/png.js';
import { PHOTO_INDEX } from '../core/data.js';
import { cleanUnused } from './photo_cleanup.js';
import { copyIn } from './photo_copy.js';
import { readIndex, recordUse, type PhotoIndex } from './photo_index.js';

const DAY = 86_400_000;
const png = (shade = 0) => encodePng(new Uint8Array(4).fill(shade), 1, 1, (bytes) => deflateSync(bytes));

function place() {
  const root = tempDir();
  const models = join(root, 'Models');
  mkdirSync(join(models, 'lamp'), { recursive: true });
  const dir = join(root, 'data', 'Library photos');
  const write = (name: string, bytes: Uint8Array | string) => {
    writeFileSync(join(root, name), bytes);
    return join(root, name);
  };
  const pick = async (shade: number, now = Date.now()) => {
    const answer = await copyIn(write('cat.png', png(shade)), dir, now);
    if (!answer.ok) throw new Error(answer.error);
    return answer;
  };
  const model = (name: string) => {
    const path = join(models, 'lamp', name);
    writeFileSync(path, '');
    return path;
  };
  return { models, dir, write, pick, model, clean: (now: number) => cleanUnused({ dir, models, now }) };
}

test('a photo is copied only once, even if it is picked again, and keeps its own name for display', async () => {
  const { dir, write, pick } = place();
  const first = await pick(1, 1000);
  expect(first.name).toBe('cat.png');
  expect((await pick(1, 2000)).path).toBe(first.path);
  expect((readIndex(dir) as PhotoIndex).copies[basename(first.path)]).toEqual({
    created: 1000,
    picked: 2000,
  });
  const named = await copyIn(write('photo.JPG', png()), dir);
  expect(named).toMatchObject({ ok: true, path: expect.stringMatching(/\.png$/), name: 'photo.JPG' });

  expect(await copyIn(write('saved from a website.jfif', png()), dir)).toMatchObject({ ok: true });

  const photo = await sharp(png()).jpeg().toBuffer();
  const ended = await copyIn(write('camera.jpg', photo.subarray(0, -2)), dir);
  expect(ended.ok && readFileSync(ended.path).equals(photo)).toBe(true);

  const huge = png();
  new DataView(huge.buffer).setUint32(16, 10_001);
  new DataView(huge.buffer).setUint32(20, 10_000);
  const film = write('film.png', png());
  truncateSync(film, 40 * 1024 * 1024 + 1);
  for (const [path, why] of [
    [write('a.gif', png()), 'Pick a PNG or JPG photo.'],
    [write('a.png', 'GIF89a, really'), "isn't a PNG or JPG"],
    [write('b.png', ''), 'empty'],
    [write('c.png', huge), 'about 100 megapixels'],
    [write('d.jpg', Uint8Array.of(0xff, 0xd8, 0xff, 0xda, ...Array<number>(30))), "couldn't be read"],
    [film, 'bigger than 40 MB'],
    [join(dir, 'gone.png'), "couldn't be opened"],
  ] as const)
    expect(await copyIn(path, dir)).toEqual({ ok: false, error: expect.stringContaining(why) });
});

test('a photo is kept while a model uses it, and deleted once it is unused and a day old', async () => {
  const { dir, pick, model, clean } = place();
  const [used, unused] = [await pick(1), await pick(2)];
  const lamp = model('model.blend');
  recordUse(dir, lamp, [basename(used.path)]);
  const soon = Date.now() + DAY - 60_000;
  expect(clean(soon)).toEqual({ deleted: 0, kept: 2 });
  expect(clean(soon + DAY)).toEqual({ deleted: 1, kept: 1 });
  expect(existsSync(unused.path)).toBe(false);
  rmSync(lamp);
  expect(clean(soon + DAY)).toEqual({ deleted: 1, kept: 0 });
});

test('a photo is kept if it may still be in use', async () => {
  const { dir, models, pick, model, clean } = place();
  const { path } = await pick(1);
  const name = basename(path);
  const later = Date.now() + 3 * DAY;

  // More models use the photo than the index lists. Even if all listed ones are deleted, another one may still use it.
  const users = Array.from({ length: 201 }, (_, i) => model(`model_v${i}.blend`));
  for (const user of users) recordUse(dir, user, [name]);
  for (const user of users.slice(0, 200)) rmSync(user);
  expect(clean(later)).toEqual({ deleted: 0, kept: 1 });

  const indexPath = join(dir, '..', PHOTO_INDEX.name);
  expect(cleanUnused({ dir, models: `${models} moved`, now: later }).skipped).toBe('models folder missing');
  writeFileSync(indexPath, readFileSync(indexPath, 'utf8').slice(0, -1));
  expect(clean(later).skipped).toBe('index damaged');
  // Picking the next photo starts a new index, which doesn't have the earlier models.
  await pick(2);
  await pick(1);
  expect(clean(later)).toEqual({ deleted: 1, kept: 0 });
  expect(existsSync(path)).toBe(true);
});
