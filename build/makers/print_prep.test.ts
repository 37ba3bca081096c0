import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { unzipEntry } from '../../src/base/back/unzip.js';
import { printedBy } from '../../src/editor/fixtures/prusa_slicer.js';
import { readStl } from '../../src/editor/core/stl.js';
import { measured, openScene } from '../../src/engine/fixtures/scene.js';
import { needsOfStl } from '../../src/printer/core/needs.js';
import type { Values } from '../../src/studio/core/values.js';
import { runMakers, samples } from './made.js';

const scene = await openScene();

test("only the head of a dog's bobblehead nods: its back stays on the body", async () => {
  const [dog] = await runMakers([['charm_bobble', { kind: 'bobblehead', mesh: samples.things.dog.glb }]]);
  expect(dog).toMatchObject({ reply: { summary: expect.stringContaining('it nods') }, faults: [] });
  const [head, body] = ['Head', 'Body'].map((name) => measured(join(dog!.job.out, `${name}.stl`)).size[1]!);
  expect(head).toBeLessThan(0.8 * body!);
});

test('a figure is hollowed together with its clothes, and gets its supports back', async () => {
  await scene.send('parts_starter', { starter: 'body_hero' });
  await scene.apply({ op: 'supports', on: true });
  const open = scene.file('hero.blend');
  await scene.send('blend', { path: open });
  const full = (await scene.printed()).volume;
  const [done] = await runMakers([['fix_model', { hollow: true }, open]]);
  expect(done!.reply.error ?? done!.faults).toEqual([]);
  await scene.send('open', { path: done!.reply.model!.blend });
  const now = await scene.apply();
  expect(now.parts.map(({ kind }) => kind)).toContain('support');
  expect(measured(done!.reply.model!.stl!).volume).toBeLessThan(0.75 * full);
});

test('a colored model that fits the plate only when turned is saved turned', async () => {
  const [sign] = await runMakers([['name_sign', { kind: 'sign', sign_width: 180 }]]);
  const bed = { bed: 'custom', bed_w: 120, bed_d: 200, bed_h: 60 };
  const [turned, large] = await runMakers([
    ['color_3mf', bed, sign!.reply.model!.blend],
    ['color_3mf', { ...bed, bed_d: 150 }, sign!.reply.model!.blend],
  ]);
  expect(turned!.reply.summary).not.toContain('bigger');
  expect(large!.reply.summary).toContain('bigger');
  const file = unzipEntry(await readFile(turned!.reply.files![0]!.path), '3D/3dmodel.model', 1e8)!;
  const xs = [...file.toString().matchAll(/vertex x="([\d.-]+)"/g)].map(([, x]) => Number(x));
  expect(Math.min(...xs)).toBeGreaterThanOrEqual(0);
  expect(Math.max(...xs)).toBeLessThanOrEqual(120);
});

test('a model that was cut stays in pieces in all other makers', async () => {
  await scene.send('open', { path: samples.things.tower.blend });
  await scene.apply({ op: 'cut', join: 'magnets', at: [0, 0, 50], normal: [0, 0, 1] });
  const open = scene.file('cut.blend');
  await scene.send('blend', { path: open });
  const done = await runMakers([
    ['color_3mf', {}, open],
    ['add_text', { text: 'Ava' }, open],
    ['split_model', {}, open],
    ['fix_model', { solid_mode: 'merge' }, open],
  ]);
  const files = done.map(({ reply }) => reply.files!.find(({ path }) => path.endsWith('.3mf'))!.path);
  expect(Math.max(...files.map((file) => printedBy(file).height))).toBeLessThan(110);
});

test('a repaired copy still warns of parts that start in midair', async () => {
  const box = { op: 'add', shape: 'box', size: [20, 20, 20], color: '#d9402f' } as const;
  const works: Parameters<typeof runMakers>[0] = [];
  for (const gap of [0, 0.5]) {
    await scene.send('reset');
    await scene.apply({ ...box, at: [0, 0, 0] }, { ...box, at: [0, 0, 20 + gap] });
    const open = scene.file(`gap ${gap}.blend`);
    await scene.send('blend', { path: open });
    works.push(['fix_model', {}, open]);
  }
  const needs = (await runMakers(works)).map(({ reply }) => needsOfStl(readFileSync(reply.model!.stl!)));
  expect(needs).toEqual([[], ['hold']]);
});

test('a model is cut at the typed positions, even if they are typed without spaces', async () => {
  const manual = { mode: 'manual', connector: 'none' };
  const done = await runMakers(
    ['20,40,60', '20, 40; 60 mm', '20,5', '2, 2 cm, 2 CM, 20 mm'].map((cuts) => [
      'split_model',
      { ...manual, cuts },
    ]),
  );
  expect(done.map(({ reply }) => /\d+ pieces/.exec(reply.summary!)?.[0])).toEqual([
    '4 pieces',
    '4 pieces',
    '2 pieces',
    '2 pieces',
  ]);
});

test('the length of a head is understood in different notations', async () => {
  const done = await runMakers(
    ['7.5', '7,5 in', '7 1/2', '7½'].map((head_length) => [
      'helmet_fit',
      { head_circ: 22, head_unit: 'in', head_length, split: false },
    ]),
  );
  const messages = done.map(({ reply }) => reply.error ?? /^.*? wide/.exec(reply.summary!)?.[0]);
  expect(messages).toEqual(messages.map(() => messages[0]));
  expect(messages[0]).toContain('wide');
});

test("a helmet's horns and muzzle don't count as room for the head", async () => {
  const { helmet, dragon } = samples.things;
  const done = await runMakers(
    [helmet, dragon].map(({ blend }) => ['helmet_fit', { head_circ: 58, split: false }, blend]),
  );
  const sizes = done.map(({ reply }) => /^(\d+) ×.*(Inside .*? wide)/.exec(reply.summary!)?.slice(1));
  expect(sizes).toEqual([
    ['187', 'Inside it is now 178 × 220 mm wide'],
    ['187', 'Inside it is now 178 × 220 mm wide'],
  ]);
});

test("a helmet's visor is resized with the helmet and stays a separate piece", async () => {
  await scene.send('open', { path: samples.things.helmet.blend });
  await scene.send('exec', {
    code: "put('Visor', block('Visor', '#dddddd', 90, 2, 34), 0, -110, 91, apart=True)",
  });
  const open = scene.file('visor.blend');
  await scene.send('blend', { path: open });
  const [done] = await runMakers([['helmet_fit', { head_circ: 58, split: false }, open]]);
  expect(done!.reply.summary).toMatch(/Inside it is now 178 × 220 mm wide.* 2 pieces/);
});

test("a helmet's halves have a joint in each block that was made for one", async () => {
  const done = await runMakers(['magnets', 'both'].map((join) => ['helmet_fit', { head_circ: 57, join }]));
  expect(done.map(({ faults }) => faults)).toEqual([[], []]);
  const magnets = done.map(({ reply }) => /need (\d+) magnets/.exec(reply.summary!)?.[1]);
  expect(magnets).toEqual(['12', '6']);
});

test.each([
  ['toadstool_lamp', 'ender3', 4, 'nothing was cut'],
  // The strips of this growth chart fit only when they are turned.
  ['growth_chart', 'mk4', 5, 'nothing was cut'],
  ['growth_chart', 'mini', 10, '10 pieces.'],
])('%s is split for the %s into %i pieces that fit as they lie', async (part, bed, pieces, words) => {
  const path = scene.file(`${part}.blend`);
  await scene.send('reset');
  await scene.apply({ op: 'part', part, params: {}, plate: true });
  await scene.send('blend', { path });
  const { reply, faults } = (await runMakers([['split_model', { bed, connector: 'none' }, path]]))[0]!;
  expect(faults).toEqual([]);
  expect(reply.summary).toContain(words);
  expect(reply.files!.filter((file) => file.type === 'stl')).toHaveLength(pieces);
});

test('letters engraved into a thin wall leave it thick enough', async () => {
  const thin = { profile: 'cylinder', hollow: true, ribs: 0, width: 80, height: 100, wall: 1.2 };
  const [vase] = await runMakers([['vase_lamp', thin]]);
  const [done] = await runMakers([['add_text', { text: 'AVA', style: 'engrave' }, vase!.reply.model!.blend]]);
  const points = readStl(readFileSync(done!.reply.model!.stl!));
  // Points between the inside and the outside of the wall belong to the floor of the engraved letters.
  const ground: number[] = [];
  for (let i = 0; i < points.length; i += 3) {
    const far = Math.hypot(points[i]!, points[i + 1]!);
    if (Math.abs(points[i + 2]! - 50) < 8 && far > 38.85 && far < 39.85) ground.push(far);
  }
  expect(Math.min(...ground)).toBeGreaterThan(38.8 + 0.7);
  expect(ground.length).toBeGreaterThan(50);
});

test('overlapping letters can be engraved into a ribbed vase', async () => {
  const [vase] = await runMakers([['vase_lamp', { hollow: true, width: 95, height: 170, wall: 2 }]]);
  const on = vase!.reply.model!.blend;
  const [done] = await runMakers([['add_text', { text: 'Tom', style: 'engrave', size: 14 }, on]]);
  expect(done).toMatchObject({ reply: { ok: true }, faults: [] });
});

test('text goes on a jar, not across jar and lid', async () => {
  const [jar] = await runMakers([['thread_maker', { preset: 'jar' }]]);
  const on = jar!.reply.model!.blend;
  const [written, long] = await runMakers([
    ['add_text', { text: 'Cinnamon', place: 'top' }, on],
    ['add_text', { text: 'Sugar\nand\nspice\nMia' }, on],
  ]);
  expect(written).toMatchObject({ reply: { ok: true }, faults: [] });
  expect(long!.reply.error).toBe('Only 3 lines fit. Left over: Mia.');
});

test('the instructions of a jar end with its lid on, also of one that was made smaller, a sign ends in its stand, and a stamp on its handle', async () => {
  const [jar, sign, stamp] = await runMakers([
    ['thread_maker', { preset: 'jar', inner_d: 40, jar_h: 80 }],
    ['qr_plaque', {}],
    ['logo_maker', { kind: 'stamp' }],
  ]);
  const less = { fit_bed: true, bed: 'custom', bed_w: 80, bed_d: 80, bed_h: 50 };
  const [small] = await runMakers([['fix_model', less, jar!.reply.model!.blend]]);
  const works = [jar, small, sign, stamp].map((one): [string, Values, string] => [
    'assembly',
    {},
    one!.reply.model!.blend!,
  ]);
  const guides = await runMakers(works, { scale: 0.3, samples: 0.1 });
  const shapes = guides.map(async ({ reply, job }) => {
    expect(reply.error).toBeUndefined();
    const finished = sharp(join(job.out, 'finished.png')).trim({ threshold: 30 });
    const { info } = await finished.toBuffer({ resolveWithObject: true });
    return info.height / info.width;
  });
  const [whole, smaller, standing, held] = await Promise.all(shapes);
  expect(whole).toBeGreaterThan(1.2);
  // If the sign weren't in its stand, the picture would be taller for its width.
  expect(standing).toBeLessThan(1.55);
  expect(held).toBeGreaterThan(0.7);
  expect(smaller).toBeCloseTo(whole!, 1);
});

test('the instructions of a split model put its pins in before the next piece, not last', async () => {
  const [split] = await runMakers([['split_model', { bed: 'mini' }]]);
  const [guide] = await runMakers([['assembly', {}, split!.reply.model!.blend]]);
  const html = await readFile(guide!.reply.files![0]!.path, 'utf8');
  expect(html).toContain('put the pins into the holes');
  expect(html).not.toContain('Add Pins');
});
