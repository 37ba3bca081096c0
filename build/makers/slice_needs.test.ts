/*
 * Checks which slicing needs can be read back from an STL file, whether a recipe, a Library part
 * or an edit produced it. Recipes go through `runToFolders`, which sends jobs to the engine and
 * hands back folders. Parts and edits go through `design` and `after`, which work on one scene
 * that all tests share and export it after each change. Both paths end in `needsIn`, which joins
 * the needs with commas, so an expected value also fixes their order.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir } from '../../src/base/fixtures/temp_dir.js';
import { openScene, type Sent } from '../../src/engine/fixtures/scene.js';
import type { PartsCatalogue } from '../../src/parts/core/catalogue.js';
import { needsOfStl } from '../../src/printer/core/needs.js';
import { loadCatalog } from '../../src/studio/back/catalog.js';
import { sanitize, type Values } from '../../src/studio/core/values.js';
import { engineDoes } from './engine.js';

const PHOTO = join(import.meta.dirname, '../../src/engine/blender/kit/sample_photo.jpg');
const library = createRequire(import.meta.url)('../../src/parts/core/catalogue_data.cjs') as PartsCatalogue;
const makers = await loadCatalog();
const scene = await openScene();
const needsIn = (stl: string) => needsOfStl(readFileSync(stl)).join();

/** Returns the folder of each result. */
async function runToFolders(works: [recipe: string, values: Values, more?: object][]): Promise<string[]> {
  // Only the form values pass through `sanitize`. The photo and `more` are spread in afterwards,
  // so they reach the engine unchanged and replace values with the same key.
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
  // Taken from the jobs and not from the replies, so the folders match the order of `works`
  // whatever order the engine answers in.
  return jobs.map(({ out }) => out);
}

/**
 * Gives each export its own file name, so that paths kept from earlier steps still lead to their
 * own models when the plates are made.
 */
let files = 0;
/** Applies the edits to the open model and returns its STL file. */
async function after(...ops: Sent[]): Promise<string> {
  await scene.apply(...ops);
  const path = scene.file(`${files++}.stl`);
  await scene.send('stl', { path });
  return path;
}
/**
 * Resets first, because the scene still holds what the previous call left there.
 */
async function design(part: string, params: object = {}): Promise<string> {
  await scene.send('reset');
  return after({ op: 'part', part, params, plate: true });
}

test("of the Studio's models, only solid vases and lithophanes need another slicer", async () => {
  const cases: [string, Values, said: string][] = [
    ['vase_lamp', {}, 'vase_mode'],
    ['vase_lamp', { height: 250, ribs: 48, twist: 360 }, 'vase_mode'],
    ['vase_lamp', { faceted: true, ribs: 3, height: 50, width: 220 }, 'vase_mode'],
    ['vase_lamp', { hollow: true }, ''],
    ['vase_lamp', { hollow: true, faceted: true }, ''],
    ['vase_lamp', { mode: 'shade' }, ''],
    ['lithophane', {}, 'solid_infill'],
    // A relief isn't made for light to shine through, although it is as thin as a lithophane of the same size.
    ['photo_relief', { width: 200 }, ''],
  ];
  const dirs = await runToFolders(cases.map(([recipe, values]) => [recipe, values]));
  const found = cases.map(([id, values], i) => [id, values, needsIn(join(dirs[i]!, 'model.stl'))]);
  expect(found).toEqual(cases);
}, 300_000);

test("the Library's photos need solid infill", async () => {
  const photos = library.parts.filter(({ params }) => params.some(({ type }) => type === 'photo'));
  const cases: [string, object, said: string][] = [
    ...photos.map(({ id }): (typeof cases)[0] => [id, {}, 'solid_infill']),
    ['litho_keychain', { form: 'heart', wide: 32 }, 'solid_infill'],
    ['bubble_name_sign', {}, ''],
  ];
  const found = [];
  // One after another, because each design resets the shared scene.
  for (const [id, params] of cases) found.push([id, params, needsIn(await design(id, params))]);
  expect(found).toEqual(cases);
}, 600_000);

test('a model keeps its slicing needs when it is changed, saved, cut apart or put on a plate with others', async () => {
  const photo = await design('litho_keychain');
  const name = await design('name_keychain');

  const [dir] = await runToFolders([['vase_lamp', {}]]);
  await scene.send('open', { path: join(dir!, 'model.blend') });
  const { id } = (await scene.apply()).parts[0]!;
  expect(needsIn(await after({ op: 'deform', ids: [id], kind: 'stretch', axis: 'x', amount: 1.05 }))).toBe(
    'vase_mode',
  );
  const cut = await after({ op: 'cut', ids: [id], at: [0, 0, 60], normal: [0, 0, 1], join: 'flat' });
  expect(needsIn(cut)).toBe('vase_mode');
  const blend = scene.file('changed.blend');
  // Saving and reopening shows that the need is stored in the file and not just in the running
  // scene.
  await scene.send('blend', { path: blend });
  await scene.send('open', { path: blend });
  const vase = await after();
  expect(needsIn(vase)).toBe('vase_mode');
  const { parts } = await scene.apply({ op: 'part', part: 'litho_keychain', params: {}, plate: true });
  // The vase was there first, yet `solid_infill` leads, so the needs don't follow the order of the
  // parts.
  expect(needsIn(await after())).toBe('solid_infill,vase_mode');
  // Chosen by need and not by `id`, because the cut can leave several pieces of the vase.
  const needVaseMode = parts.filter(({ needs }) => needs?.includes('vase_mode')).map((part) => part.id);
  expect(needsIn(await after({ op: 'delete', ids: needVaseMode }))).toBe('solid_infill');

  // Two of each model makes six pieces on the wide bed, of which only the first plate is read. The
  // plate with just the name sign is the counterexample.
  const on = (...stls: string[]) => ({ models: stls.map((stl) => ({ stl, name: 'Piece', count: 2 })) });
  const plates = await runToFolders([
    ['batch_plate', { bed_w: 400, bed_d: 400 }, on(vase, photo, name)],
    ['batch_plate', {}, on(name)],
  ]);
  expect(plates.map((plate) => needsIn(join(plate, 'plate_1.stl')))).toEqual(['solid_infill,vase_mode', '']);
}, 300_000);
