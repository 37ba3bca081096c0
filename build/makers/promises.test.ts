import { mkdirSync, readFileSync } from 'node:fs';
import { copyFile, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import jsQR from 'jsqr';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { convert } from '../../src/editor/back/handoff.js';
import { printedBy } from '../../src/editor/fixtures/prusa_slicer.js';
import { readStl } from '../../src/editor/core/stl.js';
import type { Values } from '../../src/studio/core/values.js';
import { engineDoes } from './engine.js';
import { folder, runMakers, makers, outDir, ROUGH, samples } from './made.js';
import { jobOf } from './samples.js';

test.each<[id: string, ...Values[]]>([
  [
    'name_sign',
    { text: 'Zoë' },
    { kind: 'cake_topper', text: 'Happy\nBirthday', font: 'pacifico' },
    { kind: 'cake_topper', text: 'Happy Birthday\nJürgen', font: 'luckiest-guy' },
    { kind: 'cake_topper', text: 'José\nMaría', font: 'montserrat' },
    { kind: 'cake_topper', text: 'Zoë\n& Jürgen', font: 'great-vibes' },
    { kind: 'cake_topper', text: "It's a Girl!\nMia", font: 'great-vibes' },
    { kind: 'cake_topper', text: 'Happy Birthday\nPeggy', font: 'montserrat' },
    { kind: 'cake_topper', text: 'Happy 40th Birthday\nGrandpa Joseph', font: 'montserrat' },
  ],
  [
    'ring_maker',
    { size_us: '7' },
    { style: 'braided', band_w: 6, engrave: 'Forever' },
    { stone: 'round' },
    { stone: 'round', stone_mm: 8, setting: 'bezel' },
    { stone: 'princess', stone_mm: 8, style: 'stackable' },
    { stone: 'oval', stone_mm: 10, setting: 'bezel' },
  ],
  [
    'vase_lamp',
    { mode: 'shade' },
    { mode: 'shade', height: 120, width: 200 },
    { height: 80, width: 180 },
    { mode: 'shade', profile: 'cylinder', faceted: true, width: 180, twist: 360 },
  ],
  ['lithophane', { shape: 'nightlight' }],
  ['organizer', { kind: 'phone_stand' }, { kind: 'phone_stand', angle: 80, phone_t: 7 }],
  [
    'charm_bobble',
    { mesh: samples.things.hare.glb },
    { kind: 'bobblehead', mesh: samples.things.hare.glb },
    { kind: 'bobblehead', bobble_height: 80 },
    { kind: 'bobblehead', bobble_height: 60 },
  ],
  [
    'thread_maker',
    {},
    { preset: 'hole', size: 'M6' },
    { preset: 'hole', size: 'M20', fit: 'snug' },
    { preset: 'hole', size: 'M30', length: 6 },
  ],
  ['batch_plate', {}],
  ['helmet_fit', { padding: '0', bed: 'mini' }],
  [
    'split_model',
    { bed: 'mini', connector: 'dovetail' },
    { bed: 'custom', bed_w: 100, bed_d: 100, bed_h: 150, connector: 'pegs' },
  ],
  ['logo_maker', { kind: 'sign', image: samples.logo.jpg }],
  ['stencil', { image: samples.logo.svg }],
  ['text_title', { text: 'Grand opening', text2: 'This Saturday', font: 'pacifico' }],
])('%s keeps what its card promises, measured on its files', async (id, ...tried) => {
  const done = await runMakers(tried.map((values) => [id, values]));
  expect(done.map(({ reply, faults }) => reply.error ?? faults)).toEqual(tried.map(() => []));
});

test("HTML in a page's title is shown as text", async () => {
  const [done] = await runMakers([['viewer_html', { title: '</script><img src=x onerror=alert(1)>' }]]);
  expect(done!.reply.error ?? done!.faults).toEqual([]);
  expect(await readFile(done!.reply.files![0]!.path, 'utf8')).not.toContain('<img');
});

test('the result warns when letters are too small to read', async () => {
  const long = 'Please ring the bell twice and wait for us';
  const done = await runMakers([
    ['ring_maker', { engrave: 'Forever' }],
    ['name_sign', { kind: 'sign', text: long, sign_width: 250 }],
    ['ring_maker', { engrave: 'Forever', style: 'stackable' }],
    ['name_sign', { kind: 'sign', text: long, sign_width: 100, mount: 'stand' }],
    ['name_sign', { kind: 'name_plate', text: long, plate_width: 120 }],
    ['charm_bobble', { kind: 'figurine', figure_height: 60, name: 'Grandpa Joseph' }],
    ['qr_plaque', { label: long, width: 60 }],
    ['terrain', { label_text: 'Great Smoky Mountains', shape: 'hexagon' }],
  ]);
  const small = done.map(({ reply }) => reply.summary?.includes('letters are only'));
  expect(small).toEqual([false, false, true, true, true, true, true, true]);
  expect(done[2]!.reply.summary).toContain('1.1 mm high');
  // For buyers' pieces nobody reads the summary, so the warning is also in `doubt`.
  expect(done.slice(0, 5).map(({ reply }) => Boolean(reply.doubt))).toEqual(small.slice(0, 5));
});

test('the result says how thin a stackable ring is, as its owner typed larger sizes', async () => {
  const [ring] = await runMakers([['ring_maker', { style: 'stackable', band_w: 3, band_t: 1.5 }]]);
  expect(ring!.reply.summary).toContain('1.5 mm wide and 1.2 mm thick');
});

test('the result lists the characters of a text that are missing on the piece', async () => {
  const done = await runMakers([
    ['qr_plaque', { url: 'juniper.example', label: 'Book a visit ♥' }],
    ['ring_maker', { engrave: 'Ann ♥ Ben' }],
    ['mascot', { name: '♥' }],
  ]);
  for (const { reply } of done) expect(reply.summary ?? reply.error).toMatch(/Left out.*: ♥$/);
});

test('a phone reads the code from a photo of the sign', async () => {
  const quality = { scale: 1, samples: 1 };
  const [sign] = await runMakers(
    [['qr_plaque', { qr_kind: 'wifi', ssid: 'Moon; Mint', password: 'pa"ss' }]],
    quality,
  );
  const photo = sharp(sign!.reply.preview).ensureAlpha().raw();
  const { data, info } = await photo.toBuffer({ resolveWithObject: true });
  const read = jsQR(new Uint8ClampedArray(data), info.width, info.height);
  expect(read?.data).toBe('WIFI:T:WPA;S:Moon\\; Mint;P:pa\\"ss;;');
});

test('a floor plan gets the width that is written on it, wherever in the outer walls its lines run', async () => {
  const maker = makers.find(({ id }) => id === 'floorplan')!;
  const plan = (inset: number) => {
    const [x, y] = [9.6 - inset, 7.2 - inset];
    const corners = [[inset, inset], [x, inset], [x, y], [inset, y]]; // prettier-ignore
    return JSON.stringify({
      width_m: 9.6,
      depth_m: 7.2,
      walls: corners.map((at, i) => [at, corners[(i + 1) % 4]].flat()),
    });
  };
  const jobs = [0, 0.075].map((inset) => {
    const plans = { ...samples.plans, floorplan: plan(inset) };
    const out = outDir();
    return { ...jobOf(maker, { known_width: 0 }, { ...samples, plans }, out), quality: ROUGH };
  });
  const sizes: unknown[] = [];
  await engineDoes(jobs, ({ reply }) => sizes.push(reply.stats?.size_mm));
  // The floor extends 0.6 mm beyond the walls on each side.
  expect(sizes).toEqual(jobs.map(() => [97.2, 73.2, expect.any(Number)]));
});

test('a photo file that ends too early is refused', async () => {
  const whole = await readFile(samples.logo.jpg);
  const half = join(folder, 'half.jpg');
  await writeFile(half, whole.subarray(0, whole.length / 2));
  const [relief] = await runMakers([['photo_relief', { image: half }]]);
  expect(relief!.reply.error).toMatch("That picture can't be read.");
});

test("a relief's keyhole has room for a screw's head", async () => {
  const { reply } = (await runMakers([['photo_relief', { hang: 'keyhole' }]]))[0]!;
  const points = readStl(readFileSync(reply.model!.stl!));
  const flat = new Set<number>();
  for (let i = 0; i < points.length; i += 9) {
    const [x, , z] = points.slice(i, i + 3);
    const level = [5, 8].every((k) => Math.abs(points[i + k]! - z!) < 0.001);
    if (level && Math.abs(x!) < 4.4 && z! > 0.5 && z! < 4.5) flat.add(Math.round(z! * 10) / 10);
  }
  const [floor, ceiling] = [...flat].toSorted((a, b) => a - b);
  expect(ceiling! - floor!).toBeGreaterThan(2.7);
});

/** Returns the lines of this color from a folding box's template, each as a list of its corners. */
async function linesOf(path: string, color: string): Promise<number[][][]> {
  const svg = await readFile(path, 'utf8');
  return Array.from(svg.matchAll(new RegExp(`stroke="${color}".* d="([^"]+)"`, 'g')))
    .flatMap(([, d]) => d!.split('M').slice(1))
    .map((line) => line.match(/[\d.]+ [\d.]+/g)!.map((point) => point.split(' ').map(Number)));
}

function span(line: number[][], axis: number): { middle: number; long: number } {
  const all = line.map((point) => point[axis]!);
  return { middle: (Math.min(...all) + Math.max(...all)) / 2, long: Math.max(...all) - Math.min(...all) };
}

test('a folded mailer box has the typed size inside, and its tabs meet their slots', async () => {
  const box = { style: 'mailer', length: 200, width: 150, height: 60, thickness: 3 };
  const { reply } = (await runMakers([['packaging', box]]))[0]!;
  const path = reply.files![0]!.path;
  // For both side walls: where the inner layer begins, where the outer layer ends, and the foot of the wall.
  const [inner, top, foot, otherFoot] = (await linesOf(path, '#0000ff'))
    .filter((line) => span(line, 0).long < 1 && span(line, 1).long > box.width - 1)
    .map((line) => span(line, 0).middle)
    .toSorted((a, b) => a - b);
  const stands = [foot! + top! - inner!, otherFoot! - top! + inner!];
  expect(stands[1]! - stands[0]! - box.thickness).toBeGreaterThan(box.length);
  // The flaps of the front and back walls fit between the two layers.
  const folds = (await linesOf(path, '#0000ff'))
    .filter((line) => span(line, 0).long < 1 && Math.abs(span(line, 1).long - box.height) < 10)
    .map((line) => span(line, 0).middle);
  expect(folds).toHaveLength(4);
  for (const fold of folds)
    for (const layer of [foot!, otherFoot!, ...stands])
      expect(Math.abs(layer - fold)).toBeGreaterThan(box.thickness);
  const slots = (await linesOf(path, '#ff0000')).filter((line) => span(line, 0).long < 5);
  expect(slots).toHaveLength(4);
  for (const slot of slots)
    expect(Math.min(...stands.map((at) => Math.abs(at - span(slot, 0).middle)))).toBeLessThan(0.2);
});

test('a tray slides into its sleeve, though tabs are glued to the inside of its walls', async () => {
  const box = { style: 'sleeve', length: 120, width: 80, height: 30, thickness: 0.5 };
  const { reply } = (await runMakers([['packaging', box]]))[0]!;
  const [sleeve, tray] = await Promise.all([0, 2].map((i) => linesOf(reply.files![i]!.path, '#0000ff')));
  const apart = (lines: number[][][]): number => {
    const [first, second] = lines
      .filter((line) => span(line, 0).long > box.length)
      .map((line) => span(line, 1).middle)
      .toSorted((a, b) => a - b);
    return second! - first!;
  };
  const end = tray!.find((line) => span(line, 0).long < 0.1 && span(line, 1).long > 70)!;
  const wide = Math.max(apart(tray!), span(end, 1).long + 2 * box.thickness);
  expect(wide - 2 * box.thickness).toBeGreaterThanOrEqual(box.width);
  expect(apart(sleeve!) - wide - 2 * box.thickness).toBeGreaterThan(0.5);
});

test("PrusaSlicer opens the makers' 3MF files completely, also after they are converted to the other format and back", async () => {
  const done = await runMakers([
    ['name_sign', { text: 'Zoë' }],
    ['split_model', { bed: 'mini', connector: 'dovetail' }],
  ]);
  const found = done.map(({ reply }) => {
    const path = reply.model!.threemf!;
    const [other, back] = [1, 2].map((n) => `${path}.${n}.3mf`);
    convert({ threemf: path, form: 'components', outPath: other });
    convert({ threemf: other, form: 'ranges', outPath: back });
    expect(readFileSync(other!).includes('Metadata/model_settings.config')).toBe(true);
    const { said: _, ...print } = printedBy(path);
    // This is hundreds of meters of filament. The sum differs slightly with the order of the objects.
    const used = print.used.map((mm) => expect.closeTo(mm, 1) as number);
    expect(printedBy(back!)).toMatchObject({ ...print, used });
    return [print.objects, print.tools, print.height];
  });
  expect(found).toEqual([
    [1, [0, 1], 4.2],
    [3, [0, 1, 2, 3], expect.any(Number)],
  ]);
  const sign = done[0]!.reply;
  const { path: colored } = sign.files!.find((file) => file.path.endsWith('.3mf'))!;
  const plain = join(folder, 'tower.stl');
  await copyFile(samples.things.flower.stl, plain);
  const models = [
    { stl: sign.model!.stl, colored, name: 'Sign', count: 3 },
    { stl: plain, name: 'Flower', count: 1 },
  ];
  const params = { bed: 'custom', bed_w: 200, bed_d: 200, bed_h: 200, spacing: 5, rotate: true, models };
  const out = outDir();
  mkdirSync(out);
  await engineDoes([{ recipe: 'batch_plate', params, out, quality: ROUGH }], ({ reply }) => {
    expect(reply.error).toBeUndefined();
    const plate = reply.files!.find((file) => file.path.endsWith('plate_1.3mf'))!;
    expect(printedBy(plate.path)).toMatchObject({ objects: 4, tools: [0, 1] });
  });
});

test('"Price calculator" weighs a vase as vase mode prints it', async () => {
  const [vase] = await runMakers([['vase_lamp', {}]]);
  const [price] = await runMakers([['print_cost', {}, vase!.reply.model!.blend]]);
  // PrusaSlicer says 20.7 g. With normal infill it would be 197 g.
  expect(price!.reply.summary).toMatch(/ 2\d g of PLA/);
});
