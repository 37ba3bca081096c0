import { copyFileSync, mkdirSync, mkdtempSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { unzipEntry } from '../../base/back/unzip.js';
import { openPage } from '../../base/fixtures/page.js';
import { realEngine } from '../../engine/fixtures/real_engine.js';
import { measured } from '../../engine/fixtures/scene.js';
import { foundModels } from '../../models/back/found.js';
import { needsOfStl } from '../../printer/core/needs.js';
import makers from '../../studio/core/makers/print.js';
import { sanitize } from '../../studio/core/values.js';
import { laidOf, tooLarge } from '../../workshop/core/fit.js';
import type { Edit } from '../core/contract.js';
import { sideBySide } from '../core/side_by_side.js';
import { readStl } from '../core/stl.js';
import { openModel } from '../fixtures/open_model.js';
import { printedBy } from '../fixtures/prusa_slicer.js';
import { EditSession } from './session.js';
import { registerSlicers } from './slicer_calls.js';
import { slicerIO } from './slicers.js';

// The worker's script isn't built in tests. Without a worker, the conversion runs in this thread.
vi.mock('node:worker_threads', () => ({
  Worker: class {
    constructor() {
      throw new Error('none');
    }
  },
}));

const box = (size: number[], at: number[], color: string) =>
  ({ op: 'add', shape: 'box', size, at, color }) as unknown as Edit;
/** A tag with letters in two colors. It is 5.4 mm high, or only 3 mm if a slicer drops the letters onto the plate. */
const KEYCHAIN = [
  box([60, 30, 3], [0, 0, 1.5], '#16a34a'),
  box([10, 10, 2.6], [-15, 0, 4.3], '#e11d48'),
  box([10, 10, 1.4], [15, 0, 3.7], '#2563eb'),
];

async function handing(first: readonly Edit[]) {
  const model = await openModel(first);
  const page = openPage();
  const { handle } = page;
  const app = { packaged: false, path: () => model.dir } as never;
  const none = { ...slicerIO(), platform: 'none', env: {} };
  registerSlicers({ ...model.ctx, handle, app, prefs: () => ({}) }, none);
  const keep = async (request: object) => {
    const answer = (await page.call('slicer:open', request)) as { file: string };
    expect(answer).toMatchObject({ none: true, kept: true });
    return answer.file;
  };
  /** Makes the Studio's 3MF with colors from a saved model. */
  const inColors = async (open: string) => {
    const bed = { bed: 'custom', bed_w: 200, bed_d: 200, bed_h: 200 };
    const params = { default_color: '#ffffff', merge: 'exact', max_colors: 8, ...bed };
    const made = await model.session.send({
      cmd: 'studio',
      recipe: 'color_3mf',
      params,
      out: model.dir,
      open,
    });
    return (made.files as { path: string }[])[0].path;
  };
  return { ...model, page, keep, inColors };
}

test('letters stay on top of a tag, and each color gets its filament, for an open model and a saved one', async () => {
  const { session, base, keep, dir, parts, inColors } = await handing(KEYCHAIN);
  const open = printedBy(await keep({ sid: 'open', base, ops: [] }));
  expect(open).toMatchObject({ objects: 1, tools: [0, 1, 2] });
  expect(open.height).toBeGreaterThan(5.3);
  const { files } = await session.save(base, []);
  expect(printedBy(await keep({ files: [files.obj, files.stl] }))).toMatchObject({
    height: open.height,
    used: open.used,
  });
  const obj = await keep({ files: [files.obj] });
  expect(unzipEntry(readFileSync(obj), '3D/3dmodel.model')!.toString()).toContain('displaycolor="#E11D48FF"');

  // A plate with two tags, a coin in another color, and three models that can take any filament on the plate.
  const all = { op: 'delete', ids: parts.map(({ id }) => id) } as unknown as Edit;
  const coin = await session.save(base, [all, box([20, 20, 2], [0, 0, 1], '#facc15')]);
  const design = { op: 'part', part: 'journal_stencil', params: {}, plate: true } as unknown as Edit;
  const stencil = await session.save(base, [all, design]);
  const organizer = makers.find(({ id }) => id === 'organizer')!;
  const grid = await session.send({
    cmd: 'studio',
    recipe: 'organizer',
    params: { ...sanitize(organizer, { kind: 'gridfinity_base' }), color_chosen: false },
    out: mkdtempSync(join(dir, 'grid')),
  });
  const plain = join(dir, 'own.stl');
  copyFileSync(coin.files.stl!, plain);
  const models = [
    { stl: files.stl, colored: files.obj, name: 'Tag', count: 2 },
    { stl: coin.files.stl, name: 'Coin', count: 1 },
    { stl: stencil.files.stl, name: 'Stencil', count: 1 },
    { stl: (grid.model as { stl: string }).stl, name: 'Grid', count: 1 },
    { stl: plain, name: 'Own', count: 1 },
  ];
  const params = { bed: 'custom', bed_w: 200, bed_d: 200, bed_h: 200, spacing: 5, rotate: true, models };
  const plate = await session.send({ cmd: 'studio', recipe: 'batch_plate', params, out: dir });
  const { path } = (plate.files as { path: string }[]).find((file) => file.path.endsWith('.3mf'))!;
  expect(printedBy(path)).toMatchObject({ objects: 6, height: open.height, tools: [0, 1, 2, 3] });
  expect(unzipEntry(readFileSync(path), '3D/3dmodel.model')!.toString()).not.toContain('Filament 5');
  // The plate has the same colors in the 3D Workshop.
  const { blend } = plate.model as { blend: string };
  const shown = unzipEntry(readFileSync(await inColors(blend)), '3D/3dmodel.model')!.toString();
  expect(shown).toContain('displaycolor="#E11D48FF"');
  // On an order's plate, the stencil and the grid keep the colors that their buyer has seen. The last piece gets the
  // color of its spool.
  const ordered = [...models.slice(0, 4), { ...models[4], hex: '#123456' }];
  const sold = { ...params, color_chosen: true, models: ordered };
  const order = await session.send({ cmd: 'studio', recipe: 'batch_plate', params: sold, out: dir });
  const colored = (order.files as { path: string }[]).find((file) => file.path.endsWith('.3mf'))!;
  expect(unzipEntry(readFileSync(colored.path), '3D/3dmodel.model')!.toString()).toMatch(
    /"Filament 7" displaycolor="#123456FF"/,
  );
});

test('painted faces are printed in their colors', async () => {
  const { session, base, parts, keep, inColors } = await handing([box([20, 30, 10], [0, 0, 5], '#ffffff')]);
  const blob = new Uint8Array(Uint16Array.of(0, 1, 2, 0, 0, 0).buffer);
  const painted = await session.apply(base, [
    { op: 'facemat', id: parts[0].id, colors: ['#ffffff', '#ff0000', '#0000ff'], blob } as unknown as Edit,
  ]);
  const { files } = await session.save(painted.snap, []);
  const whole = { objects: 1, height: 10, tools: [0, 1, 2] };
  expect(printedBy(await keep({ files: [files.obj, files.stl] }))).toMatchObject(whole);
  expect(printedBy(await inColors(files.blend))).toMatchObject(whole);
});

test('cut pieces become separate objects', async () => {
  const { session, base, parts, keep } = await handing([box([400, 300, 20], [0, 0, 10], '#16a34a')]);
  const cut = await session.apply(base, [
    { op: 'cut', ids: [parts[0].id], bed: [256, 256, 256], join: 'flat' } as unknown as Edit,
  ]);
  expect(cut.parts).toHaveLength(4);
  const open = printedBy(await keep({ sid: 'open', base: cut.snap, ops: [] }));
  expect(open.objects).toBe(4);
  const { files } = await session.save(cut.snap, []);
  expect(printedBy(await keep({ files: [files.obj, files.stl] }))).toMatchObject({
    objects: 4,
    used: open.used,
  });
});

test('a picture on a model is printed in its colors, from the open model, the saved one and the Studio', async () => {
  const { session, base, parts, keep, inColors } = await handing([box([40, 30, 6], [0, 0, 3], '#ffffff')]);
  const place = { at: [0, 0, 6], normal: [0, 0, 1], up: [0, 1, 0], size: 20 };
  const blob = new Uint8Array([255, 0, 0, 255, 0, 0, 255, 255]);
  const laid = await session.apply(base, [
    { op: 'paint_image', id: parts[0].id, width: 2, height: 1, ...place, blob } as unknown as Edit,
  ]);
  const whole = { objects: 1, height: 6, tools: [0, 1, 2] };
  expect(printedBy(await keep({ sid: 'open', base: laid.snap, ops: [] }))).toMatchObject(whole);
  const { files } = await session.save(laid.snap, []);
  expect(printedBy(await keep({ files: [files.obj, files.stl] }))).toMatchObject(whole);
  expect(printedBy(await inColors(files.blend))).toMatchObject(whole);
  // The model itself keeps the picture, in full detail.
  expect((await session.apply(laid.snap, [])).parts[0].layers).toHaveLength(1);
});

test('a model split by the Studio keeps its colors', async () => {
  const { session, dir, base } = await handing(KEYCHAIN);
  const { files } = await session.save(base, []);
  const bed = { bed: 'custom', bed_w: 40, bed_d: 40, bed_h: 40 };
  const params = { ...bed, mode: 'auto', connector: 'none', pin_d: 5, clearance: 0.2, magnet: '6x2' };
  const made = await session.send({
    cmd: 'studio',
    recipe: 'split_model',
    params,
    out: dir,
    open: files.blend,
  });
  const { threemf } = made.model as { threemf: string };
  expect(printedBy(threemf)).toMatchObject({ objects: 2, tools: [0, 1, 2] });
});

test('a model that is larger than the plate is cut into pieces that fit on it', async () => {
  const parts = [box([239, 60, 10], [0, 0, 5], '#16a34a'), box([20, 20, 30], [0, 90, 15], '#e11d48')];
  const { session, base, dir } = await handing(parts);
  const { files } = await session.save(base, []);
  const bed = { bed: 'custom', bed_w: 180, bed_d: 150, bed_h: 180 };
  const models = [{ stl: files.stl, name: 'Sign', count: 2 }];
  const params = { ...bed, spacing: 5, rotate: true, split: true, models };
  const made = await session.send({ cmd: 'studio', recipe: 'batch_plate', params, out: dir });
  const plates = (made.model as { plates: { stl: string }[] }).plates.map(({ stl }) =>
    readStl(readFileSync(stl)),
  );
  expect(tooLarge([180, 150, 180], plates.map(laidOf))).toBe('');
  // Two signs in two pieces each, and one post for each sign.
  expect(plates.flatMap(sideBySide)).toHaveLength(6);
});

test('a model of two plates still has two after it is saved again, also when it is found by its folder', async () => {
  const { session, base, dir } = await handing([box([150, 150, 10], [0, 0, 5], '#16a34a')]);
  const { files } = await session.save(base, []);
  const plates = join(dirname(dir), '2026-05-02 0930 plates');
  mkdirSync(plates);
  const bed = { bed: 'custom', bed_w: 180, bed_d: 180, bed_h: 180, spacing: 5, rotate: true };
  const params = { ...bed, models: [{ stl: files.stl, name: 'Tile', count: 2 }] };
  const made = await session.send({ cmd: 'studio', recipe: 'batch_plate', params, out: plates });
  const open = new EditSession({ exe: realEngine(), src: (made.model as { blend: string }).blend });
  onTestFinished(() => open.kill());
  await open.open();
  const more = box([5, 5, 5], [205, 0, 10], '#e11d48');
  const saved = await open.save(0, [more]);
  const sizes = saved.files.plates?.map(({ stl }) => measured(stl!).size.map(Math.round));
  expect(sizes).toEqual([
    [150, 150, 10],
    [150, 150, 15],
  ]);
  const [found] = await foundModels(dirname(dir));
  expect(found).toMatchObject({ version: 2, files: { plates: saved.files.plates } });
});

test('an exported file notes that a part starts in the air, unless that part is exported alone', async () => {
  const { session, base, dir, parts, page } = await handing([
    box([20, 20, 5], [0, 0, 2.5], '#16a34a'),
    box([5, 5, 5], [0, 0, 20], '#e11d48'),
  ]);
  const needs = async (...ops: Edit[]) =>
    needsOfStl(readFileSync(await session.exportStl(base, ops, join(dir, 'print.stl'))));
  expect(await needs()).toEqual(['hold']);
  // The owner is told so when the slicer opens.
  expect(await page.call('slicer:open', { sid: 'open', base, ops: [] })).toMatchObject({ needs: ['hold'] });
  expect(await needs({ op: 'delete', ids: [parts[0].id] } as unknown as Edit)).toEqual([]);
});

test('a vase needs vase mode until something is joined to it', async () => {
  const { session, dir } = await handing([]);
  const params = sanitize(
    makers.find(({ id }) => id === 'vase_lamp')!,
    { height: 60 },
  );
  const made = await session.send({ cmd: 'studio', recipe: 'vase_lamp', params, out: dir });
  const vase = new EditSession({ exe: realEngine(), src: (made.model as { blend: string }).blend });
  onTestFinished(() => vase.kill());
  await vase.open();
  const { parts, snap } = await vase.apply(0, [box([20, 20, 20], [45, 0, 10], '#e11d48')]);
  const needs = (model: typeof parts) => model.map((part) => part.needs);
  expect(needs(parts)).toEqual([['vase_mode'], []]);
  const [id, other] = parts.map((part) => part.id);
  const edit = async (op: string) =>
    needs((await vase.apply(snap, [{ op, id, with: [other] } as unknown as Edit])).parts);
  expect(await edit('union')).toEqual([[]]);
  expect(await edit('difference')).toEqual([['vase_mode']]);
});

test('a part is first split into its loose things, and only those that are too large are cut', async () => {
  const boxes = [box([100, 20, 10], [0, 0, 5], '#16a34a'), box([40, 20, 30], [0, 40, 15], '#e11d48')];
  const { session, base, parts, keep } = await handing(boxes);
  const fit = (id: string, side: number) =>
    ({ op: 'cut', ids: [id], bed: [side, side, side], join: 'flat' }) as unknown as Edit;
  const ids = parts.map(({ id }) => id);
  const cut = await session.apply(base, [{ op: 'join', ids }, fit(ids[0], 60)]);
  const sizes = cut.parts.map(({ low, high }) => high.map((mm, i) => Math.round(mm - low[i])).join(' × '));
  expect(sizes.toSorted()).toEqual(['40 × 20 × 30', '50 × 20 × 10', '50 × 20 × 10']);

  const lamp = await session.apply(0, [{ op: 'part', part: 'toadstool_lamp', params: {}, plate: true }]);
  const heights = ({ parts }: typeof lamp) => Math.max(...parts.map(({ high }) => high[2]));
  const loose = await session.apply(lamp.snap, [fit(lamp.parts[0].id, 180)]);
  expect(loose.parts).toHaveLength(4);
  expect(heights(loose)).toBe(heights(lamp));
  expect(printedBy(await keep({ sid: 'open', base: loose.snap, ops: [] })).objects).toBe(4);
});
