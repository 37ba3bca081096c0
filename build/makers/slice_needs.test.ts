import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir } from '../../src/base/fixtures/temp_dir.js';
import { readStl } from '../../src/editor/core/stl.js';
import { openScene, type Sent } from '../../src/engine/fixtures/scene.js';
import type { PartsCatalogue } from '../../src/parts/core/catalogue.js';
import { needsOf } from '../../src/printer/core/needs.js';
import { loadCatalog } from '../../src/studio/back/catalog.js';
import { sanitize, type Values } from '../../src/studio/core/values.js';
import { engineDoes } from './engine.js';

// Slicing knows these models by how the engine lays their triangles: here they come from the engine itself.

const PHOTO = join(import.meta.dirname, '../../src/engine/blender/kit/sample_photo.jpg');
const library = createRequire(import.meta.url)('../../src/parts/core/catalogue_data.cjs') as PartsCatalogue;
const makers = await loadCatalog();
const scene = await openScene();
const needsIn = (stl: string) => needsOf(readStl(readFileSync(stl))).join();

/** Answers each one's folder. */
async function made(works: [recipe: string, values: Values, more?: object][]): Promise<string[]> {
  const jobs = works.map(([recipe, values, more]) => ({
    recipe,
    params: {
      ...sanitize(
        makers.find(({ id }) => id === recipe)!,
        values,
      ),
      image: PHOTO,
      ...more,
    },
    out: tempDir(),
    quality: { scale: 0.08, samples: 0.04 },
  }));
  await engineDoes(jobs, ({ reply }) => expect(reply.error).toBeUndefined());
  return jobs.map(({ out }) => out);
}

let files = 0;
/** The open model's print file after these edits. */
async function after(...ops: Sent[]): Promise<string> {
  await scene.apply(...ops);
  const path = scene.file(`${files++}.stl`);
  await scene.send('stl', { path });
  return path;
}
async function design(part: string, params: object = {}): Promise<string> {
  await scene.send('reset');
  return after({ op: 'part', part, params, plate: true });
}
async function placed(matrix: number[]): Promise<Sent> {
  const { parts } = await scene.apply();
  return { op: 'xform', items: parts.map(({ id }) => ({ id, matrix })) };
}
const larger = (by: number) => placed([0, -by, 0, 7, by, 0, 0, 3, 0, 0, by, 0, 0, 0, 0, 1]);

test("of the Studio's models only a solid vase needs another slicer", async () => {
  const cases: [string, Values, string][] = [
    ['vase_lamp', {}, 'vase_mode'],
    ['vase_lamp', { height: 250, ribs: 48, twist: 360 }, 'vase_mode'],
    ['vase_lamp', { faceted: true, ribs: 3, height: 50, width: 220 }, 'vase_mode'],
    ['vase_lamp', { hollow: true }, ''],
    ['vase_lamp', { hollow: true, faceted: true }, ''],
    ['vase_lamp', { mode: 'shade' }, ''],
    ['lithophane', {}, ''],
    // No light goes through it, though it is as thin as a photo of that size.
    ['photo_relief', { width: 200 }, ''],
  ];
  const dirs = await made(cases.map(([recipe, values]) => [recipe, values]));
  expect(cases.map(([id, values], i) => [id, values, needsIn(join(dirs[i]!, 'model.stl'))])).toEqual(cases);
}, 300_000);

test("the Library's photos need solid infill unless they stand", async () => {
  const standing = /cylinder|lantern|moon_lamp|cube|sleeve|curved/;
  const photos = library.parts.filter(({ params }) => params.some(({ type }) => type === 'photo'));
  const cases: [string, object, string][] = [
    ...photos.map(({ id }): [string, object, string] => [id, {}, standing.test(id) ? '' : 'solid_infill']),
    ['litho_keychain', { form: 'heart', wide: 32 }, 'solid_infill'],
    // Puffed up as finely, or round with a flat top.
    ...['bubble_name_sign', 'bat_wall_flock', 'puck_display_stand', 'keepsake_pet_urn'].map(
      (id): [string, object, string] => [id, {}, ''],
    ),
  ];
  const found = [];
  for (const [id, params] of cases) found.push([id, params, needsIn(await design(id, params))]);
  expect(found).toEqual(cases);
}, 600_000);

test('what was changed in the Workshop, or lies on a plate with other pieces, is known as what it is now', async () => {
  const photo = await design('litho_keychain');
  expect(needsIn(await after(await larger(1.4)))).toBe('solid_infill');
  const upright = await placed([1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 30, 0, 0, 0, 1]);
  expect(needsIn(await after(upright))).toBe('');
  const name = await design('name_keychain');

  const [dir] = await made([['vase_lamp', {}]]);
  await scene.send('open', { path: join(dir!, 'model.blend') });
  expect(needsIn(await after(await larger(0.7)))).toBe('vase_mode');
  const hole = (size: number[], at: number[]): Sent[] => [
    { op: 'block', shape: 'cylinder', size, at, hole: true },
    { op: 'hole_cut' },
  ];
  expect(needsIn(await after(...hole([20, 20, 20], [40, 3, 40])))).toBe('vase_mode');
  expect(needsIn(await after(...hole([25, 25, 120], [7, 3, 10])))).toBe('');

  const on = (...stls: string[]) => ({ models: stls.map((stl) => ({ stl, name: 'Piece', count: 2 })) });
  const plates = await made([
    ['batch_plate', {}, on(join(dir!, 'model.stl'), photo, name)],
    ['batch_plate', {}, on(name)],
  ]);
  expect(plates.map((plate) => needsIn(join(plate, 'plate_1.stl')))).toEqual(['vase_mode,solid_infill', '']);
}, 300_000);
