import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { zip } from '../../base/back/zip.js';
import { openPage } from '../../base/fixtures/page.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { Bridge } from '../../engine/back/api.js';
import { realEngine } from '../../engine/fixtures/real_engine.js';
import { measured } from '../../engine/fixtures/scene.js';
import { writeModel } from '../../models/back/api.js';
import { laidOf, tooLarge } from '../../workshop/core/fit.js';
import { readStl } from '../core/stl.js';
import { printedBy } from '../fixtures/prusa_slicer.js';
import { EditSession } from './session.js';
import { registerSlicers } from './slicer_calls.js';
import { slicerIO } from './slicers.js';

vi.mock('node:worker_threads', () => ({
  Worker: class {
    constructor() {
      throw new Error('none');
    }
  },
}));

const box = (id: number, [w, d, h]: number[], z = 0) => {
  const corners = [0, 1, 2, 3, 4, 5, 6, 7].map(
    (i) => `<vertex x="${i & 1 ? w : 0}" y="${i & 2 ? d : 0}" z="${z + (i & 4 ? h! : 0)}"/>`,
  );
  const faces = [
    [0, 2, 1],
    [1, 2, 3],
    [4, 5, 6],
    [5, 7, 6],
    [0, 1, 4],
    [1, 5, 4],
    [2, 6, 3],
    [3, 6, 7],
    [0, 4, 2],
    [2, 4, 6],
    [1, 3, 5],
    [3, 7, 5],
  ];
  return `<object id="${id}" type="model"><mesh><vertices>${corners.join('')}</vertices><triangles>${faces
    .map(([a, b, c]) => `<triangle v1="${a}" v2="${b}" v3="${c}"/>`)
    .join('')}</triangles></mesh></object>`;
};
const item = (x: number, y: number, turn = '1 0 0 0 1 0 0 0 1') =>
  `<item objectid="3" transform="${turn} ${x} ${y} 0"/>`;

/** A project as Bambu Studio saves it: its plates are beside each other, a fifth of their width apart. */
function project(size: number[], ...items: string[]) {
  const part = (id: number, filament: number) =>
    `<part id="${id}" subtype="normal_part"><metadata key="extruder" value="${filament}"/></part>`;
  const members = {
    '3D/3dmodel.model': `<model unit="millimeter"><resources>${box(1, size)}${box(2, [10, 10, 2], size[2])}<object id="3" type="model"><components><component objectid="1"/><component objectid="2" transform="1 0 0 0 1 0 0 0 1 5 5 0"/></components></object></resources><build>${items.join('')}</build></model>`,
    'Metadata/model_settings.config': `<config><object id="3"><metadata key="extruder" value="1"/>${part(1, 1)}${part(2, 2)}</object></config>`,
    'Metadata/project_settings.config': '{ "filament_colour": ["#FFFFFF", "#E11D48"] }',
  };
  return zip(Object.entries(members).map(([name, text]) => ({ name, data: Buffer.from(text) })));
}

async function opened(file: Buffer) {
  const models = tempDir();
  const dir = join(models, '2026-05-01 0930 kit');
  mkdirSync(dir);
  const path = join(dir, `original.3mf`);
  writeFileSync(path, file);
  const exe = realEngine();
  const engine = new Bridge(exe);
  await engine.start();
  await engine.send({ cmd: 'user_import', path, fmt: '3mf', name: 'Kit' });
  await engine.send({ cmd: 'user_import_finish', scale: 1 });
  const { files } = await writeModel((cmd) => engine.send(cmd), dir);
  onTestFinished(() => engine.kill());
  const session = new EditSession({ exe, src: files.blend });
  onTestFinished(() => session.kill());
  await session.open();
  const page = openPage();
  const app = { packaged: false, path: () => models };
  const io = { ...slicerIO(), platform: 'none', env: {} };
  registerSlicers(
    {
      handle: page.handle,
      app,
      prefs: () => ({}),
      edits: new Map([['open', session]]),
      inModels: String,
      log() {},
    } as never,
    io,
  );
  const keep = async (request: object) =>
    ((await page.call('slicer:open', { bed: [256, 256, 256], ...request })) as { file: string }).file;
  return { files, keep, engine, dir };
}

const HALF = Math.SQRT1_2;
const PLATE = [100, 60, 5];
const over = (stl: string) => tooLarge([256, 256, 256], [laidOf(readStl(readFileSync(stl)))]);

test('a project of three plates goes to the slicer as objects that each fit on a plate, and can be imported again', async () => {
  const turned = item(400, 0, `${HALF} ${HALF} 0 -${HALF} ${HALF} 0 0 0 1`);
  const larger = item(700, 0, '1.5 0 0 0 1.5 0 0 0 1');
  const { files, keep } = await opened(project(PLATE, item(50, 0), turned, larger));
  expect(over(files.stl!)).toBe('');
  const sent = await keep({ files: [files.obj, files.stl] });
  const whole = { objects: 3, height: 7, tools: [0, 1] };
  expect(printedBy(sent)).toMatchObject(whole);
  expect(printedBy(await keep({ sid: 'open', base: 0, ops: [] }))).toMatchObject(whole);

  const again = await opened(readFileSync(sent));
  const [before, after] = [measured(files.stl!), measured(again.files.stl!)];
  expect(after.volume / before.volume).toBeCloseTo(1, 3);
  expect(Math.max(...after.size)).toBeLessThan(256.01);
});

test("a project of one plate stays as it is, and an object that is too large isn't made smaller", async () => {
  const one = await opened(project(PLATE, item(0, 0), item(110, 0), item(0, 80)));
  expect(printedBy(await one.keep({ files: [one.files.obj, one.files.stl] })).objects).toBe(1);
  const large = await opened(project(PLATE, item(50, 0), item(400, 0, '3 0 0 0 3 0 0 0 1')));
  expect(over(large.files.stl!)).toBe('44 mm too wide');
  expect(printedBy(await large.keep({ files: [large.files.obj, large.files.stl] })).objects).toBe(2);
});

test('a kit that is larger than the plate is laid out on several plates and keeps its colors', async () => {
  const { files, engine, dir } = await opened(project(PLATE, item(50, 0), item(357, 0), item(664, 0)));
  const bed = { bed: 'custom', bed_w: 180, bed_d: 180, bed_h: 180, spacing: 5, rotate: true, split: false };
  const tag = { op: 'add', shape: 'box', size: [9, 9, 7], color: '#d4a63a' };
  await engine.send({ cmd: 'reset' });
  await engine.send({ cmd: 'edit_apply', ops: [tag] });
  // Only `gold` has a GLB, which tells its color. `any` is like a file of the seller's own.
  const [gold, any] = [join(dir, 'gold'), join(dir, 'any')];
  for (const path of [`${gold}.stl`, `${any}.stl`]) await engine.send({ cmd: 'stl', path });
  await engine.send({ cmd: 'glb', path: `${gold}.glb` });
  const models = [
    { stl: files.stl, colored: files.obj, name: 'Kit', count: 2 },
    ...[gold, any].map((path) => ({ stl: `${path}.stl`, name: 'Tag', count: 1 })),
  ];
  const answer = await engine.send({
    cmd: 'studio',
    recipe: 'batch_plate',
    params: { ...bed, models },
    out: dir,
  });
  const { plates } = answer.model as { plates: { stl: string; threemf: string }[] };
  const printed = plates.map(({ threemf }) => printedBy(threemf));
  expect(printed.reduce((sum, { objects }) => sum + objects, 0)).toBe(8);
  const kit = { height: 7, tools: expect.arrayContaining([0, 1]) as unknown };
  for (const plate of printed) expect(plate).toMatchObject(kit);
  expect(new Set(printed.flatMap(({ tools }) => tools)).size).toBe(3);
  for (const { stl } of plates) expect(Math.max(...measured(stl).size)).toBeLessThan(180);
});
