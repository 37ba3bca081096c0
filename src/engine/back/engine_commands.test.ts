import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { inflateSync } from 'node:zlib';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import { zip } from '../../base/back/zip.js';
import { convert } from '../../editor/back/handoff.js';
import { readMesh, type ScenePart } from '../../editor/core/contract.js';
import { printModel } from '../../editor/core/print_model.js';
import { readStl, stlBytes } from '../../editor/core/stl.js';
import { modelTo3mf } from '../../editor/core/threemf.js';
import { measured, openScene } from '../fixtures/scene.js';
import { Bridge } from './bridge.js';

const { send, refused, apply, printed, file } = await openScene();
const box = { op: 'add', shape: 'box', size: [20, 30, 40], at: [0, 0, 0], color: '#d9402f' } as const;
const ball = { ...box, shape: 'sphere', at: [40, 0, 0], color: '#2f6fd9' } as const;
const folder = (name: string) => {
  // The folder may be there already, because a test whose engine died is repeated.
  mkdirSync(file(name), { recursive: true });
  return file(name);
};

interface Gltf {
  nodes: { name: string; matrix: number[]; extras?: { id: string }; children?: number[] }[];
  materials: { pbrMetallicRoughness: { baseColorFactor: number[] } }[];
  accessors: { min?: number[]; max?: number[] }[];
}
function gltf(path: string): Gltf {
  const bytes = readFileSync(path);
  expect(bytes.readUInt32LE(8)).toBe(bytes.length);
  return JSON.parse(bytes.toString('utf8', 20, 20 + bytes.readUInt32LE(12))) as Gltf;
}
/** A PNG that shows a single plain color has less than 400 bytes. */
function picture(path: string) {
  const bytes = readFileSync(path);
  return { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20), isPlain: bytes.length <= 400 };
}

test('a project file keeps ids, settings and hole blocks', async () => {
  await send('reset');
  const { parts } = await apply(box, { op: 'block', shape: 'cone', size: [5, 5, 5], hole: true });
  const made = await apply({ op: 'mod_add', id: parts[0]!.id, kind: 'simplify', settings: { keep: 1 } });
  for (const cmd of ['blend', 'edit_snapshot']) {
    const path = file(`${cmd}.blend`);
    await send(cmd, { path });
    await send('reset');
    expect((await send('scene')).scene).toMatchObject({ total_faces: 0 });
    expect((await send('edit_open', { path })).parts).toEqual(made.parts);
  }
  await send('edit_holes');
  const { scene } = await send('open', { path: file('blend.blend') });
  expect(scene).toMatchObject({ total_faces: made.parts[0]!.faces, bounds_mm: { size: [20, 30, 40] } });
  expect(await refused('edit_open', { path: file('none.blend') })).toMatch(/couldn't be opened/);
});

test('a model is saved as GLB in meters or millimeters, as OBJ, as pieces, and as one STL for each color', async () => {
  await send('reset');
  const { parts } = await apply(box, ball);
  const [one, two] = parts;
  await send('glb', { path: file('m.glb') });
  await send('glb', { path: file('mm.glb'), units: 'mm' });
  await send('edit_glb', { path: file('e.glb') });
  const [m, mm] = [gltf(file('m.glb')), gltf(file('mm.glb'))];
  expect(m.nodes[0]!.matrix[0]).toBeCloseTo(0.001);
  expect(mm.nodes[0]!.matrix.slice(0, 12)).toEqual([1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 0]);
  expect(mm.nodes.slice(1).map((n) => n.extras!.id)).toEqual([one!.id, two!.id]);
  // The red in #d9402f, as linear light.
  expect(mm.materials[0]!.pbrMetallicRoughness.baseColorFactor[0]).toBeCloseTo(0.694, 2);

  const stl = await send('stl', { path: file('a.stl'), colors: true });
  expect(stl.colors).toEqual(['#D9402F', '#2F6FD9']);
  expect(measured(file('a.c0.stl')).volume).toBeCloseTo(24_000, 0);
  expect(measured(file('a.stl')).size).toEqual([60, 30, 40]);
  await send('stl', { path: file('b.stl'), ids: [two!.id] });
  expect(measured(file('b.stl')).size[0]).toBeCloseTo(20);
  expect(await refused('stl', { path: file('mini.stl'), mini: true })).toMatch(/nothing printable/);

  await send('obj', { path: file('c.obj') });
  expect(readFileSync(file('c.obj'), 'utf8')).toMatch(/^mtllib c.mtl\n/);
  expect(readFileSync(file('c.mtl'), 'utf8').match(/newmtl/g)).toHaveLength(2);
  expect((await send('pieces', { path: file('none') })).files).toEqual([]);
  expect((await send('pieces', { path: file('all'), every: true })).files).toEqual(readdirSync(file('all')));

  await send('mesh_get', { part: one!.id, path: file('mesh.bin') });
  const mesh = readMesh(readFileSync(file('mesh.bin')));
  expect(mesh.places).toHaveLength(24);
  expect(mesh.corners).toHaveLength(24);
  expect([...mesh.sizes]).toEqual([4, 4, 4, 4, 4, 4]);
});

test('a cut model is exported as pieces side by side on the plate, and stays together in the editor', async () => {
  await send('reset');
  const { parts } = await apply({ ...box, size: [400, 300, 100] });
  const cut = await apply({ op: 'cut', ids: [parts[0]!.id], bed: [256, 256, 256], join: 'magnets' });
  await send('stl', { path: file('cut.stl'), colors: true });
  const { low, size, volume } = measured(file('cut.stl'));
  expect(low[2]).toBe(0);
  expect(size.map(Math.round)).toEqual([408, 308, 100]);
  expect(volume / 12e6).toBeCloseTo(1, 3);
  await send('obj', { path: file('cut.obj') });
  const x = [...readFileSync(file('cut.obj'), 'utf8').matchAll(/^v (\S+)/gm)].map((m) => Number(m[1]));
  expect(Math.max(...x) - Math.min(...x)).toBeCloseTo(size[0]!, 2);
  expect((await apply({ op: 'rename', id: cut.parts[0]!.id, name: cut.parts[0]!.name })).parts).toEqual(
    cut.parts,
  );
});

test.each([
  // Planes through the whole model would also cut a slice of 7 mm off a piece that fits.
  ['castle_dice_tower', 150, 2],
  // Its roofs and towers have surfaces that cross themselves.
  ['mountain_village_tower', 120, 5],
])('%s is split for a bed of %i mm into few pieces that fit', async (part, side, count) => {
  await send('reset');
  const { parts } = await apply({ op: 'part', part, params: {}, plate: true });
  const cut = await apply({ op: 'cut', ids: [parts[0]!.id], bed: [side, side, side], join: 'pegs' });
  expect(cut.parts).toHaveLength(count);
  const sides = cut.parts.flatMap(({ low, high }) => high.map((mm, i) => mm - low[i]!));
  expect(Math.max(...sides)).toBeLessThanOrEqual(side);
});

test("limbs that a cut leaves side by side become separate pieces if they can't stand on the same side", async () => {
  await send('reset');
  // A frame whose upper right corner is missing.
  const bars = await apply(
    { ...box, size: [200, 20, 20] },
    { ...box, size: [20, 20, 200], at: [-90, 0, 0] },
    { ...box, size: [140, 20, 20], at: [-30, 0, 180] },
    { ...box, size: [20, 14, 140], at: [90, 0, 0] },
  );
  const [id, ...others] = bars.parts.map((part) => part.id);
  await apply({ op: 'union', id, with: others });
  const open = file('frame.blend');
  await send('blend', { path: open });
  const cut = await apply({ op: 'cut', ids: [id!], bed: [120, 120, 120], join: 'pegs' });
  expect(cut.parts).toHaveLength(5);
  const bed = { mode: 'auto', bed: 'custom', bed_w: 120, bed_d: 120, bed_h: 120 };
  const params = { ...bed, connector: 'pegs', pin_d: 5, clearance: 0.25, magnet: '6x2' };
  const split = await send('studio', { recipe: 'split_model', params, open, out: file('') });
  expect(split.summary).toContain('5 pieces');
});

test('"Split for printing" cuts no slices off pieces that fit already, and leaves nothing in mid-air', async () => {
  await send('reset');
  // A tower that reaches a little across the middle of its tray, with a lamp on either side.
  const made = await apply(
    { ...box, size: [100, 150, 20] },
    { ...box, size: [60, 60, 180], at: [0, 28, 0] },
    { ...box, size: [116, 10, 10], at: [0, 28, 100] },
    { ...box, size: [6, 6, 20], at: [-55, 28, 85] },
    { ...box, size: [6, 6, 20], at: [55, 28, 85] },
  );
  const [id, ...others] = made.parts.map((part) => part.id);
  await apply({ op: 'union', id, with: others });
  const open = file('tray.blend');
  await send('blend', { path: open });
  const bed = { mode: 'auto', bed: 'custom', bed_w: 120, bed_d: 120, bed_h: 120 };
  const params = { ...bed, connector: 'pegs', pin_d: 5, clearance: 0.25, magnet: '6x2' };
  const split = await send('studio', { recipe: 'split_model', params, out: file(''), open });
  // One of the pieces holds the lower ends of both lamps.
  expect(split.summary).toContain('4 pieces');
});

test('"Assembly instructions" are refused for loose pieces in one part, because their places are unknown', async () => {
  await send('reset');
  const open = file('kit.blend');
  const guide = { recipe: 'assembly', params: { title: '' }, out: file(''), open };
  const { parts } = await apply(box, ball);
  await apply({ op: 'join', ids: parts.map(({ id }) => id) });
  await send('blend', { path: open });
  expect(await refused('studio', guide)).toMatch(/^Its 2 pieces lie side by side/);
  await send('reset');
  await apply(box);
  await send('blend', { path: open });
  expect(await refused('studio', guide)).toMatch(/only one part/);
});

test('a stray triangle beside a model that is too big does not keep it from being cut', async () => {
  await send('reset');
  await apply({ ...box, size: [30, 30, 100] });
  const stl = file('stray.stl');
  await send('stl', { path: stl });
  const bytes = readFileSync(stl);
  const stray = Buffer.alloc(50);
  [40, 10, 50, 60, 10, 50, 50, 20, 50].forEach((mm, i) => stray.writeFloatLE(mm, 12 + 4 * i));
  bytes.writeUInt32LE(bytes.readUInt32LE(80) + 1, 80);
  writeFileSync(stl, Buffer.concat([bytes, stray]));
  const bed = { bed: 'custom', bed_w: 60, bed_d: 60, bed_h: 60, spacing: 5, rotate: true, split: true };
  const params = { ...bed, models: [{ stl, name: 'Tower', count: 1 }] };
  expect((await send('studio', { recipe: 'batch_plate', params, out: file('') })).summary).toMatch(
    /^2 pieces/,
  );
  await send('user_import', { path: stl, fmt: 'stl', name: 'Tower' });
  const cut = await apply({ op: 'cut', at: [0, 0, 50], normal: [0, 0, 1], join: 'flat' });
  expect(cut.parts).toHaveLength(2);
});

test("pieces that fit only the other way round are turned instead of cut, and don't touch the rest", async () => {
  await send('reset');
  await apply({ ...box, size: [20, 20, 20] });
  const { select } = await apply({ op: 'part', part: 'growth_chart', params: {}, plate: true });
  const { parts } = await apply({ op: 'cut', ids: select!, bed: [250, 210, 220], join: 'flat' });
  const sizes = parts.map(({ low, high }) => [0, 1].map((i) => Math.round(high[i]! - low[i]!)).join(' × '));
  expect(sizes.toSorted()).toEqual(['20 × 20', ...Array<string>(5).fill('211 × 46')]);
  const meet = (a: ScenePart, b: ScenePart) =>
    a !== b && [0, 1].every((i) => a.low[i]! < b.high[i]! && b.low[i]! < a.high[i]!);
  expect(parts.filter((a) => parts.some((b) => meet(a, b)))).toEqual([]);
});

test('a model is turned where it then takes fewer pieces', async () => {
  await send('reset');
  const { parts } = await apply({ ...box, size: [400, 240, 10] });
  const cut = await apply({ op: 'cut', ids: [parts[0]!.id], bed: [250, 210, 220], join: 'flat' });
  expect(cut.parts).toHaveLength(2);
  await send('stl', { path: file('turned.stl'), ids: [cut.parts[0]!.id] });
  expect(measured(file('turned.stl')).size.map(Math.round)).toEqual([240, 200, 10]);
});

test('paint prints as closed solids that together fill the part', async () => {
  await send('reset');
  const { parts } = await apply(box);
  const blob = new Uint8Array(Uint16Array.of(0, 1, 2, 0, 0, 0).buffer);
  await apply({ op: 'facemat', id: parts[0]!.id, colors: ['#ffffff', '#ff0000', '#0000ff'], blob });
  const { colors } = await send('stl', { path: file('p.stl'), colors: true });
  const volumes = (colors as string[]).map((_, i) => measured(file(`p.c${i}.stl`)).volume);
  expect(Math.min(...volumes)).toBeGreaterThan(300);
  expect(volumes.reduce((a, b) => a + b) / 24_000).toBeCloseTo(1, 3);
});

test("paint on a slope doesn't reach beyond the cut above it", async () => {
  await send('reset');
  const { parts } = await apply({ ...ball, size: [40, 40, 40] });
  const at = [0, 0, parts[0]!.low[2] + 10];
  const cut = await apply({ op: 'cut', ids: [parts[0]!.id], at, normal: [0, 0, 1], join: 'pegs' });
  const { id } = cut.parts[0]!;
  await send('mesh_get', { part: id, path: file('cap.bin') });
  const { places, corners, sizes } = readMesh(readFileSync(file('cap.bin')));
  const heights = Array.from(corners, (point) => places[3 * point + 2]!);
  const face = Math.min(...heights) + 10;
  let corner = 0;
  const paint = Uint16Array.from(sizes, (count, i) =>
    heights.slice(corner, (corner += count)).some((z) => z < face - 0.01) ? i % 2 : 0,
  );
  const blob = new Uint8Array(paint.buffer);
  await apply({ op: 'facemat', id, colors: ['#ffffff', '#ff0000'], blob });
  const { colors } = await send('stl', { path: file('cap.stl'), ids: [id], colors: true });
  const red = measured(file(`cap.c${(colors as string[]).indexOf('#FF0000')}.stl`));
  expect(red.size[2]).toBeCloseTo(10, 2);
});

test('the rounding preview writes only its part', async () => {
  await send('reset');
  const { parts } = await apply(box, ball);
  const ops = [{ op: 'round', ids: [parts[0]!.id], radius: 2 }];
  const reply = await send('edit_preview', { ops, part: parts[0]!.id, path: file('preview.glb') });
  expect(reply.faces).toBeGreaterThan(100);
  expect(gltf(file('preview.glb')).nodes).toHaveLength(2);
});

test('for marketplaces the background is pure white, and the model keeps its colors and its shadow', async () => {
  await send('reset');
  await apply(box);
  await send('photo', { path: file('white.png'), look: 'white', view: 'hero', size: 128, samples: 32 });
  const { data, info } = await sharp(file('white.png')).raw().toBuffer({ resolveWithObject: true });
  const rows = Array.from({ length: 128 }, (_, y) =>
    Array.from({ length: 128 }, (_, x) => [...data.subarray((y * 128 + x) * info.channels).subarray(0, 3)]),
  );
  const edge = [...rows[0]!, ...rows[127]!, ...rows.flatMap((row) => [row[0]!, row[127]!])];
  expect(Math.min(...edge.flat())).toBe(255);
  const [red, green] = rows[64]![64]!;
  expect(red! - green!).toBeGreaterThan(80);
  const shade = rows.flat().filter(([r, g, b]) => r! < 250 && r! > 120 && Math.abs(r! - b!) < 40 && g! < 250);
  expect(shade.length).toBeGreaterThan(50);
});

test('a picture shows a bent bar as finely as it prints', async () => {
  await send('reset');
  const { parts } = await apply({ ...box, size: [80, 10, 6] });
  const [{ id }] = parts as [ScenePart];
  const look = async () => {
    await send('preview', { path: file('bar.png'), view: 'front', size: 96, samples: 4 });
    return sharp(file('bar.png')).raw().toBuffer();
  };
  await apply({ op: 'mod_add', id, kind: 'bend', settings: { angle: 150, axis: 'x' } });
  const bent = await look();
  await apply({ op: 'tomesh', ids: [id] });
  const plain = await look();
  const other = bent.filter((light, i) => Math.abs(light - plain[i]!) > 40);
  expect(other.length).toBeLessThan(10);
});

test('pictures show the model, and a turning video is made of single frames', async () => {
  await send('reset');
  expect(await refused('preview', { path: file('p.png'), view: 'iso', size: 32 })).toBe(
    'Nothing to look at yet.',
  );
  await apply(box, ball);
  for (const view of ['iso', 'top']) {
    await send('preview', { path: file(`${view}.png`), view, size: 48 });
    expect(picture(file(`${view}.png`))).toEqual({ width: 48, height: 48, isPlain: false });
  }
  await send('photo', { path: file('photo.png'), look: 'dark', view: 'hero', size: 48, samples: 1 });
  expect(picture(file('photo.png'))).toEqual({ width: 48, height: 48, isPlain: false });
  const dir = folder('spin');
  const turn = { dir, total: 4, look: 'white', width: 36, height: 64, samples: 1 };
  await send('spin_frames', { ...turn, start: 0, count: 2 });
  await send('spin_frames', { ...turn, start: 2, count: 2 });
  expect(readdirSync(dir)).toEqual(['f0000.png', 'f0001.png', 'f0002.png', 'f0003.png']);
  const { path } = await send('spin_video', { dir, path: file('spin.mp4'), total: 4, fps: 16 });
  expect(readFileSync(String(path)).toString('latin1', 4, 8)).toBe('ftyp');
});

const studio = { look: 'studio', camera: 'front', move: 'still', quality: 'quick', size: '480p', fps: 24 };
test.each([
  ['fly', { kind: 'logo', motion: 'fly', from: 'left', path: 'circle', pieces: 6, ids: [] }],
  ['assemble', { kind: 'logo', motion: 'assemble', from: 'left', path: 'circle', pieces: 8, ids: [] }],
  ['drop', { kind: 'drop', ids: [], apart: true, bounce: 0.4 }],
  ['cloth', { kind: 'cloth', cloth: 'unveil', color: 'gold' }],
])('the model moves in a video of the kind "%s"', async (name, spec) => {
  await send('reset');
  await apply(box, ball);
  const dir = folder(name);
  const path = file(`${name}.mp4`);
  const reply = await send('motion_render', {
    spec: { ...spec, seconds: 0.3, studio },
    dir,
    path,
    small: true,
  });
  expect(reply).toMatchObject({ frames: 7, width: 212, height: 120 });
  const frames = readdirSync(dir).map((f) => readFileSync(`${dir}/${f}`));
  expect(frames[0]!.equals(frames[5]!)).toBe(false);
  expect(statSync(path).size).toBeGreaterThan(1000);
});

test('a video has its full size even while the model is still outside of the picture', async () => {
  await send('reset');
  await apply(box);
  const spec = {
    kind: 'logo',
    motion: 'fly',
    from: 'left',
    path: 'circle',
    pieces: 6,
    ids: [],
    seconds: 0.05,
    studio,
  };
  const reply = await send('motion_render', { spec, dir: folder('full'), path: file('full.mp4') });
  expect(reply.height).toBe(480);
});

test('a figure walks, and becomes a light game file', async () => {
  await send('parts_starter', { starter: 'body_child' });
  const id = (await apply()).parts[0]!.id;
  const clip = { kind: 'clip', clip: 'walk', part: id, amount: 1, speed: 1, seconds: 0.2, studio };
  await send('motion_render', { spec: clip, dir: folder('walk'), path: file('walk.mp4'), small: true });
  expect(existsSync(file('walk.mp4'))).toBe(true);
  const levels = { light: file('light.glb') };
  const game = await send('motion_game', {
    levels,
    tex: 512,
    normal: true,
    scale: 'life',
    ids: [],
    small: true,
  });
  const [light] = game.files as { level: string; tris: number }[];
  expect(light!.tris).toBeGreaterThan(2000);
  expect(light!.tris).toBeLessThanOrEqual(12_000);
  // As tall as a person, in meters.
  const { min, max } = gltf(file('light.glb')).accessors[0]!;
  expect(max![1]! - min![1]!).toBeCloseTo(1.75, 1);

  // Imported again, the figure has its picture, and a few printable colors.
  await send('reset');
  const back = await send('import', {
    path: file('light.glb'),
    name: 'Kid',
    size_mm: 80,
    fit: 'height',
    location: [5, 0, 2],
  });
  expect(back.scene).toMatchObject({ bounds_mm: { min: [expect.any(Number), expect.any(Number), 2] } });
  const [kid] = (await apply()).parts;
  expect(kid!.high[2] - kid!.low[2]).toBeCloseTo(80);
  expect(kid!.colors.length).toBeGreaterThan(3);
});

/** Returns how many pixels of a picture are clearly red, and how many are clearly blue. */
async function redAndBlue(png: Buffer | string) {
  const { data } = await sharp(png).removeAlpha().raw().toBuffer({ resolveWithObject: true });
  const found = [0, 0];
  for (let i = 0; i < data.length; i += 3) {
    const [r, , b] = data.subarray(i, i + 3) as unknown as [number, number, number];
    if (Math.abs(r - b) > 120) found[r > b ? 0 : 1]!++;
  }
  return found;
}
const twoColors = Buffer.from([255, 0, 0, 255, 0, 0, 255, 255]);

/** Makes a white plate, and lays a red and blue picture on it. */
async function laidOn() {
  await send('reset');
  const { parts } = await apply({ ...box, size: [40, 30, 6], color: '#ffffff' });
  const place = { at: [0, 0, 3], normal: [0, 0, 1], up: [0, 1, 0], size: 24 };
  await apply({ op: 'paint_image', id: parts[0]!.id, width: 2, height: 1, ...place, blob: twoColors });
}

/** Opens a file with one triangle, whose own picture is half red and half blue. */
async function cameWith() {
  const png = await sharp(twoColors, { raw: { width: 2, height: 1, channels: 4 } })
    .png()
    .toBuffer();
  const bytes = Buffer.from(Float32Array.of(0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 1).buffer);
  const uri = (type: string, data: Buffer) => `data:${type};base64,${data.toString('base64')}`;
  const model = {
    asset: { version: '2.0' },
    scenes: [{ nodes: [0] }],
    nodes: [{ mesh: 0 }],
    images: [{ uri: uri('image/png', png) }],
    textures: [{ source: 0 }],
    materials: [{ pbrMetallicRoughness: { baseColorTexture: { index: 0 } } }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0, TEXCOORD_0: 1 }, material: 0 }] }],
    buffers: [{ byteLength: 60, uri: uri('application/octet-stream', bytes) }],
    bufferViews: [
      { buffer: 0, byteLength: 36 },
      { buffer: 0, byteOffset: 36, byteLength: 24 },
    ],
    accessors: [
      { bufferView: 0, componentType: 5126, count: 3, type: 'VEC3', min: [0, 0, 0], max: [1, 1, 0] },
      { bufferView: 1, componentType: 5126, count: 3, type: 'VEC2' },
    ],
  };
  writeFileSync(file('came.gltf'), JSON.stringify(model));
  await send('user_import', { path: file('came.gltf'), fmt: 'gltf', name: 'Scan' });
}

test.each([
  ['came with', cameWith],
  ['was laid on', laidOn],
])('a light copy shows the picture that a model %s', async (_, make) => {
  await make();
  await send('motion_game', { levels: { light: file('pictured.glb') }, small: true });
  const glb = readFileSync(file('pictured.glb'));
  const [red, blue] = await redAndBlue(glb.subarray(glb.indexOf('\x89PNG', 0, 'latin1')));
  expect(red).toBeGreaterThan(100);
  expect(blue).toBeGreaterThan(100);
});

test.each([
  ['assemble', { kind: 'logo', motion: 'assemble', pieces: 6 }],
  ['drop', { kind: 'drop' }],
])('a picture that was laid on a model moves with it: %s', async (name, spec) => {
  await laidOn();
  const dir = folder(`laid ${name}`);
  const film = { ...spec, seconds: 0.8, studio: { ...studio, camera: 'top' } };
  await send('motion_render', { spec: film, dir, path: file('laid.mp4'), small: true });
  const last = readdirSync(dir).toSorted().at(-1)!;
  expect((await redAndBlue(`${dir}/${last}`))[0]).toBeGreaterThan(50);
});

test('a model that is assembled in a video keeps its eight colors, even with a logo on it', async () => {
  await send('reset');
  const { parts } = await apply(ball);
  const { id, faces } = parts[0]!;
  const colors = ['00', '20', '40', '60', '80', 'a0', 'c0', 'e0'].map((gray) => `#${gray.repeat(3)}`);
  const each = Buffer.from(Uint16Array.from({ length: faces }, (_, i) => i % colors.length).buffer);
  const place = { at: [40, 0, 40], normal: [0, 0, 1], up: [0, 1, 0], size: 5 };
  await apply(
    { op: 'facemat', id, colors, blob: each },
    { op: 'paint_image', id, width: 2, height: 1, ...place, blob: twoColors },
  );
  const spec = { kind: 'logo', motion: 'assemble', pieces: 2, seconds: 0.2, studio };
  await send('motion_render', { spec, dir: folder('eight'), path: file('eight.mp4'), small: true });
  expect((await apply()).parts.flatMap((piece) => piece.colors)).toEqual(expect.arrayContaining(colors));
});

async function shownBy(recipe: 'viewer_html' | 'ar_files', name: string) {
  await send('blend', { path: file('shown.blend') });
  const out = folder('shown');
  const look = { title: 'Sign', background: '#ffffff', auto_rotate: false, shadow: false, show_size: false };
  const params = recipe === 'viewer_html' ? look : { model_name: 'Sign' };
  await send('studio', { recipe, params, out, open: file('shown.blend') });
  return readFileSync(join(out, name), 'latin1');
}
const webPage = () => shownBy('viewer_html', 'Sign.html');

test('a web page of a model shows the picture that was laid on it', async () => {
  await laidOn();
  const [data] = /[\w+/=]{200,}/.exec(await webPage())!;
  // Each corner has twelve bytes. The last six are the direction that it faces, and its color.
  const corners = Buffer.from(data, 'base64');
  const [ways, colors] = [new Set<string>(), new Set<string>()];
  for (let at = 6; at < corners.length; at += 12) {
    ways.add(corners.toString('hex', at, at + 3));
    colors.add(corners.toString('hex', at + 3, at + 6));
  }
  expect([...colors].toSorted()).toEqual(['0000ff', 'ff0000', 'ffffff']);
  expect(ways.size, 'the sides of a plate are flat').toBe(6);
});

test('a web page of a model that came with a picture has as many copies as the model', async () => {
  await cameWith();
  const { parts } = await apply();
  await apply({ op: 'mod_add', id: parts[0]!.id, kind: 'array', settings: { count: 3, x: 2 } });
  expect(await webPage()).toContain('"size": [5.0, ');
});

test('a web page of four parts with pictures is small enough to be mailed', async () => {
  await cameWith();
  const { parts } = await apply();
  const copy = { op: 'duplicate', ids: [parts[0]!.id] } as const;
  await apply(copy, copy, copy);
  expect((await webPage()).length).toBeLessThan(5e6);
});

test('an iPhone file with a picture is small enough to send', async () => {
  await laidOn();
  expect((await shownBy('ar_files', 'Sign.usdz')).length).toBeLessThan(3e6);
});

test('a file is measured in its own unit, and then resized to millimeters', async () => {
  await send('reset');
  await apply(box, ball);
  await send('glb', { path: file('own.glb') });
  await send('stl', { path: file('own.stl') });
  await send('obj', { path: file('own.obj') });
  convert({ stl: file('own.stl'), title: 'Mine', outPath: file('own.3mf') });
  const sizes = { glb: [0.06, 0.03, 0.04], '3mf': [60, 30, 40], stl: [60, 30, 40], obj: [60, 30, 40] };
  for (const [fmt, size] of Object.entries(sizes)) {
    const reply = await send('user_import', { path: file(`own.${fmt}`), fmt, name: 'Mine' });
    (reply.size as number[]).forEach((v, i) => expect(v, fmt).toBeCloseTo(size[i]!, 3));
    await send('user_import_finish', { scale: 60 / size[0]!, simplify: fmt === 'stl' ? 500 : 0 });
    const made = await printed();
    expect(made.open, fmt).toBe(0);
    expect(made.low[2]).toBeCloseTo(0, 3);
    expect(made.size[0]).toBeCloseTo(60, 0);
  }
});

test('solids that touch are still closed when their STL is opened', async () => {
  await send('reset');
  await apply(box, { ...box, size: [20, 30, 60], at: [20, 0, 0], color: '#2f6fd9' });
  await send('stl', { path: file('touching.stl') });
  await send('user_import', { path: file('touching.stl'), fmt: 'stl', name: 'Two' });
  const made = await printed();
  expect(made).toMatchObject({ open: 0, size: [40, 30, 60] });
  expect(made.volume).toBeCloseTo(20 * 30 * 100, -1);
});

test('the engine finds the same triangles in an STL as the rest of Pelmora, also in one that others wrote', async () => {
  const corners = ['0 0 0', '20 0 0', '0 20 0', '0 0 20'];
  const faces = ['021', '013', '123', '203'].map((face) => [...face].map((i) => corners[Number(i)]!));
  const sound = Buffer.from(stlBytes(Float32Array.from(faces.flat().join(' ').split(' ').map(Number))));
  const saying = (count: number, name = '', end = 0) => {
    const bytes = Buffer.concat([sound, Buffer.alloc(end)]);
    bytes.write(name);
    bytes.writeUInt32LE(count, 80);
    return bytes;
  };
  const facets = faces.map((face) => `facet outer loop vertex ${face.join(' vertex ')} endloop endfacet`);
  const text = ['solid', ...facets, 'endsolid'].join('\n');
  for (const [what, bytes, found] of [
    ['padded', saying(4, '', 3), 4],
    ['no count', saying(0), 4],
    ['a name like a text', saying(4, 'solid of 1 facet'), 4],
    ['a name like a text, padded', saying(4, 'solid', 60), 4],
    ['text in capitals', Buffer.from(text.toUpperCase()), 4],
    ['text that breaks off', Buffer.from(text.slice(0, text.lastIndexOf('facet outer'))), 3],
  ] as const) {
    const path = file('strange.stl');
    writeFileSync(path, bytes);
    expect(readStl(bytes).length / 9, what).toBe(found);
    expect((await send('user_import', { path, fmt: 'stl', name: what })).faces, what).toBe(found);
  }
  // A file that was cut short is refused. Otherwise half a model would print as if it were complete.
  writeFileSync(file('strange.stl'), saying(9));
  const cutShort = { path: file('strange.stl'), fmt: 'stl', name: 'Cut short' };
  expect(await refused('user_import', cutShort)).toMatch(/flat or empty/);
});

test('single faces that look inwards are turned, and a cavity stays a cavity', async () => {
  const corner = (i: number, size: number) =>
    `v ${[1, 2, 4].map((bit) => (i & bit ? size : -size)).join(' ')}`;
  const faces = ['1 3 4 2', '5 6 8 7', '1 2 6 5', '3 7 8 4', '1 5 7 3', '2 4 8 6'].map((f) => f.split(' '));
  const lines = [10, 5].flatMap((size) => Array.from({ length: 8 }, (_, i) => corner(i, size)));
  const turned = faces.map((f, i) => (i % 3 ? f : f.toReversed()));
  const inner = turned.map((f) => f.map((n) => Number(n) + 8).toReversed());
  writeFileSync(
    file('turned.obj'),
    [...lines, ...[...turned, ...inner].map((f) => `f ${f.join(' ')}`)].join('\n'),
  );
  await send('user_import', { path: file('turned.obj'), fmt: 'obj', name: 'Turned' });
  const made = await printed();
  expect({ ...made, volume: Math.round(made.volume) }).toMatchObject({ open: 0, volume: 20 ** 3 - 10 ** 3 });
});

test('a house with a wall between its rooms is one solid, and a sheet on it does not tear it open', async () => {
  const points = [0, 9, 18].flatMap((x) => [0, 9].flatMap((y) => [0, 9].map((z) => [x, y, z])));
  const room = ['1 5 6 2', '3 4 8 7', '1 3 7 5', '2 6 8 4'];
  const next = room.map((f) => f.replace(/\d/g, (n) => String(Number(n) + 4)));
  const sides = [...room, ...next, '1 2 4 3', '9 11 12 10', '5 6 8 7'];
  const open = async (faces: string[]) => {
    const lines = [...points, [9, -9, 0], [9, -9, 9]].map((point) => `v ${point.join(' ')}`);
    writeFileSync(file('house.obj'), [...lines, ...faces.map((f) => `f ${f}`)].join('\n'));
    await send('user_import', { path: file('house.obj'), fmt: 'obj', name: 'House' });
    await send('stl', { path: file('house.stl') });
    const f = readStl(readFileSync(file('house.stl')));
    return new Set(Array.from({ length: f.length / 3 }, (_, i) => f.subarray(3 * i, 3 * i + 3).join())).size;
  };
  // Some programs write faces that look inwards, so turn some of them.
  for (const some of [0, 3, 4]) {
    const turned = [...next.slice(0, some), ...(some ? ['5 6 8 7'] : [])];
    const faces = sides.map((f) => (turned.includes(f) ? f.split(' ').toReversed().join(' ') : f));
    expect(await open(faces)).toBe(points.length);
    const made = await printed();
    expect({ ...made, volume: Math.round(made.volume) }, `${some}`).toMatchObject({
      open: 0,
      volume: 2 * 9 ** 3,
    });
  }
  // If the sheet tore the house apart, only one of the rooms would be printed.
  expect(await open([...sides, '5 13 14 6'])).toBe(points.length + 2);
});

test('all walls within a house of eight rooms are removed, even if half of the outer ones look inwards', async () => {
  const ends = [0, 9, 18];
  const walls = ends.flatMap((at) =>
    [0, 9].flatMap((u) =>
      [0, 9].map((v) => [
        [at, u, v],
        [at, u + 9, v],
        [at, u + 9, v + 9],
        [at, u, v + 9],
      ]),
    ),
  );
  // Add the same walls in all three directions.
  const corners = [0, 1, 2].flatMap((turn) =>
    walls.flat().map((p) => `v ${[0, 1, 2].map((i) => p[(i + turn) % 3]).join(' ')}`),
  );
  const faces = Array.from(
    { length: corners.length / 4 },
    (_, i) => `f ${[1, 2, 3, 4].map((k) => 4 * i + k).join(' ')}`,
  );
  const open = async (more: string[] = []) => {
    writeFileSync(file('floors.obj'), [...corners, ...faces, ...more].join('\n'));
    await send('user_import', { path: file('floors.obj'), fmt: 'obj', name: 'Floors' });
  };
  await open();
  const made = await printed();
  expect({ ...made, volume: Math.round(made.volume) }).toMatchObject({ open: 0, volume: 18 ** 3 });
  // Eaves without thickness don't prevent a cut.
  await open(['v 0 0 18', 'v 9 0 18', 'v 9 -2 17', 'v 0 -2 17', 'f -4 -3 -2 -1']);
  await apply({ op: 'cut', at: [9, 9, 5], normal: [0, 0, 1], join: 'flat' });
  const cut = await printed();
  expect({ ...cut, volume: Math.round(cut.volume) }).toMatchObject({ open: 0, volume: 18 ** 3 });
});

test('a hollow ball is closed and stays hollow, even if its file repeats faces', async () => {
  await send('reset');
  await apply({ ...ball, size: [40, 40, 40], at: [0, 0, 0] });
  await send('stl', { path: file('ball.stl') });
  const f = readStl(readFileSync(file('ball.stl')));
  const outer = Array.from({ length: f.length / 9 }, (_, i) => [...f.subarray(9 * i, 9 * i + 9)]);
  const turned = (t: number[]) => [...t.slice(6), ...t.slice(3, 6), ...t.slice(0, 3)];
  const inner = outer.map((t) => turned(t).map((mm, i) => (i % 3 < 2 ? mm * 0.8 : mm * 0.8 + 4)));
  const shells = [...outer, ...inner];
  const facing = [...outer.filter((t) => t[0]! > 15), ...inner.filter((t) => t[0]! > 12)];
  const full = 0.488 * measured(file('ball.stl')).volume;
  for (const [why, triangles] of Object.entries({
    'copied in place': [...shells, ...facing],
    'copied and turned': [...shells, ...facing.map(turned)],
    'all copied': [...shells, ...shells],
    'both sides written': shells.flatMap((t) => [t, turned(t)]),
  })) {
    writeFileSync(file('twice.stl'), stlBytes(Float32Array.from(triangles.flat())));
    convert({ stl: file('twice.stl'), title: 'Twice', outPath: file('twice.3mf') });
    for (const fmt of ['stl', '3mf']) {
      await send('user_import', { path: file(`twice.${fmt}`), fmt, name: 'Twice' });
      const made = await printed();
      expect([made.open, Math.round(made.volume / 10)], `${why}, ${fmt}`).toEqual([0, Math.round(full / 10)]);
    }
  }
});

test('sheets that meet at one edge all stay', async () => {
  const ends = Array.from({ length: 58 }, (_, k) => [0.1 * k, 9].map((z) => [k + 1, (k * k) % 7, z])).flat();
  const points = [[0, 0, 0], [0, 0, 9], ...ends].map((point) => `v ${point.join(' ')}`);
  const faces = Array.from({ length: 58 }, (_, k) => `f 1 2 ${2 * k + 4}\nf 1 ${2 * k + 4} ${2 * k + 3}`);
  writeFileSync(file('fan.obj'), [...points, ...faces].join('\n'));
  expect(await send('user_import', { path: file('fan.obj'), fmt: 'obj', name: 'Fan' })).toMatchObject({
    faces: 116,
  });
});

test('solids that touch are both printed, even with a face turned inwards, and each keeps its color', async () => {
  const side = (x: number, color: string) =>
    [0, 9].flatMap((z) => [`${x} 0 ${z} ${color}`, `${x} 9 ${z} ${color}`]);
  const points = [
    ...side(0, '255 0 0'),
    ...side(9, '255 0 0'),
    ...side(9, '0 0 255'),
    ...side(18, '0 0 255'),
  ];
  const sides = [0, 8].flatMap((at) =>
    ['0451', '2376', '0264', '1573', '0132', '4675'].map((f) =>
      [4, ...[...f].map((n) => Number(n) + at)].join(' '),
    ),
  );
  const properties = ['float x', 'float y', 'float z', 'uchar red', 'uchar green', 'uchar blue'];
  const head = [
    'ply',
    'format ascii 1.0',
    `element vertex ${points.length}`,
    ...properties.map((property) => `property ${property}`),
    `element face ${sides.length}`,
    'property list uchar int vertex_indices',
    'end_header',
  ];
  writeFileSync(file('two.ply'), `${[...head, ...points, ...sides].join('\n')}\n`);
  await send('user_import', { path: file('two.ply'), fmt: 'ply', name: 'Two' });
  await send('user_import_finish', { scale: 1 });
  expect((await apply()).parts.map(({ colors }) => [...colors].sort())).toEqual([['#0000ff', '#ff0000']]);
  const triangles = sides.flatMap((side) => {
    const [a, b, c, d] = side
      .split(' ', 5)
      .slice(1)
      .map((n) => points[Number(n)]!.split(' ', 3).join(' '));
    return [
      [a, b, c],
      [a, c, d],
    ];
  });
  triangles[4]!.reverse();
  const facets = triangles.map((t) => `facet outer loop vertex ${t.join(' vertex ')} endloop endfacet`);
  writeFileSync(file('two.stl'), ['solid', ...facets, 'endsolid'].join('\n'));
  for (const fmt of ['ply', 'stl']) {
    await send('user_import', { path: file(`two.${fmt}`), fmt, name: 'Two' });
    const made = await printed();
    expect({ ...made, volume: Math.round(made.volume) }, fmt).toMatchObject({ open: 0, volume: 2 * 9 ** 3 });
  }
});

test('a mirrored body is turned outwards, and points that lie slightly apart are merged', async () => {
  await send('reset');
  await apply(box, { ...box, at: [40, 0, 0] });
  await send('stl', { path: file('apart.stl') });
  const sound = readStl(readFileSync(file('apart.stl')));
  const points = sound.map((_, i) => {
    const face = i - (i % 9);
    const corner = Math.floor((i % 9) / 3);
    const mirrored = sound[face]! > 20;
    return sound[face + 3 * (mirrored ? 2 - corner : corner) + (i % 3)]! + (face % 2) * 4e-5;
  });
  writeFileSync(file('apart.stl'), stlBytes(points));
  await send('user_import', { path: file('apart.stl'), fmt: 'stl', name: 'Two' });
  const made = await printed();
  expect([made.open, Math.round(made.volume / 100)]).toEqual([0, 2 * 240]);
});

test('a solid of cubes is closed, even if corners lie on the edges of larger faces', async () => {
  // Five cubes. Two columns of them touch along an edge.
  const corners = [
    '111 121 120 110 212 222 221 211 302 312 310 300 310 320 322 312',
    '400 410 412 402 300 400 402 302 110 310 311 111 211 311 312 212',
    '312 412 410 310 121 321 320 120 222 322 321 221 120 320 310 110',
    '310 410 400 300 111 211 221 121 212 312 322 222 302 402 412 312',
  ].flatMap((row) => row.split(' '));
  const points = corners.map((corner) => `v ${[...corner].map((at) => 10 * Number(at)).join(' ')}`);
  const faces = corners.flatMap((_, i) => (i % 4 ? [] : [`f ${i + 1} ${i + 2} ${i + 3} ${i + 4}`]));
  writeFileSync(file('cubes.obj'), [...points, ...faces].join('\n'));
  await send('user_import', { path: file('cubes.obj'), fmt: 'obj', name: 'Cubes' });
  expect(await printed()).toMatchObject({ open: 0, volume: expect.closeTo(5000, -1) });
});

test('a round hole through a landscape of cubes is complete, even if its edges lie exactly on theirs', async () => {
  const high = (i: number, j: number) =>
    Math.min(i, j) < 0 || Math.max(i, j) > 15 ? 0 : 6 + ((3 * i * i + 5 * j + 2 * i * j) % 5);
  const triangles: number[] = [];
  const face = (...ring: number[][]) =>
    triangles.push(...[0, 1, 2, 0, 2, 3].flatMap((corner) => ring[corner]!));
  /** A wall from a to b. It faces to the right, as seen from above. */
  const wall = (a: number[], b: number[], from: number, to: number) => {
    for (let z = from; z < to; z++) face([...a, z], [...b, z], [...b, z + 1], [...a, z + 1]);
  };
  for (let i = 0; i < 16; i++)
    for (let j = 0; j < 16; j++) {
      const [k, l, top] = [i + 1, j + 1, high(i, j)];
      face([i, j, top], [k, j, top], [k, l, top], [i, l, top]);
      face([i, j, 0], [i, l, 0], [k, l, 0], [k, j, 0]);
      wall([k, j], [k, l], high(k, j), top);
      wall([i, l], [i, j], high(i - 1, j), top);
      wall([k, l], [i, l], high(i, l), top);
      wall([i, j], [k, j], high(i, j - 1), top);
    }
  writeFileSync(file('land.stl'), stlBytes(Float32Array.from(triangles)));
  const volumes = [];
  for (const aside of [0, 0.01]) {
    await send('user_import', { path: file('land.stl'), fmt: 'stl', name: 'Land' });
    await send('user_import_finish', { scale: 1 });
    const hole = {
      op: 'block',
      shape: 'cylinder',
      size: [4, 4, 24],
      at: [aside, aside, -2],
      hole: true,
    } as const;
    await apply(hole, { op: 'hole_cut' });
    volumes.push((await printed()).volume);
  }
  expect(volumes[0]! - volumes[1]!).toBeCloseTo(0, 0);
});

test('a thousand objects are opened in seconds', async () => {
  const shapes = Array.from({ length: 1000 }, (_, i) => `o a${i}\nf 1 2 3`);
  writeFileSync(file('many.obj'), ['v 0 0 0', 'v 9 0 0', 'v 0 9 0', ...shapes].join('\n'));
  const open = { path: file('many.obj'), fmt: 'obj', name: 'Many' };
  const begun = performance.now();
  expect(await send('user_import', open)).toMatchObject({ size: [9, 9, 0] });
  expect(performance.now() - begun).toBeLessThan(30_000);
});

test("many crumbs in one part don't become separate parts when they are cut", async () => {
  await send('reset');
  const crumbs = Array.from({ length: 61 }, (_, i) => ({ ...box, size: [2, 2, 2], at: [4 * i, 0, 0] }));
  const { parts } = await apply(...crumbs);
  const ids = parts.map(({ id }) => id);
  const cut = await apply(
    { op: 'join', ids },
    { op: 'cut', ids: [ids[0]!], bed: [180, 180, 180], join: 'flat' },
  );
  expect(cut.parts).toHaveLength(2);
});

test("a running engine can read the owner's first photo, a phone's photo is turned upright, and half a photo is refused", async () => {
  // Outside of the temporary folder, which is always open to the engine.
  const home = join(process.cwd(), '.cache/first photo');
  onTestFinished(() => {
    Bridge.photoDir = undefined;
    rmSync(home, { recursive: true });
  });
  const photos = join(home, 'Library photos');
  Bridge.photoDir = () => photos;
  const own = await openScene();
  const photo = join(photos, 'a.png');
  mkdirSync(photos, { recursive: true });
  await sharp({ create: { width: 64, height: 64, channels: 3, background: '#888' } }).toFile(photo);
  const { parts } = await own.apply({ op: 'part', part: 'litho_pet_paw_lamp', params: { photo } });
  expect(parts).toHaveLength(1);

  // A model from another computer has the photo's path on that computer.
  const windowsPath = 'C:\\Users\\Zoë\\AppData\\Roaming\\Pelmora\\Library photos\\a.png';
  const changed = await own.apply({ op: 'part_update', id: parts[0]!.id, params: { photo: windowsPath } });
  expect(changed.parts).toHaveLength(1);

  // Both photos of a lamp have stayed on the old computer. The owner picks them again, one after the other.
  const old = join(photos, 'old.png');
  writeFileSync(old, readFileSync(photo));
  const params = { photo: old, second: old };
  const lamp = (await own.apply({ op: 'part', part: 'litho_book_lamp', params })).select![0]!;
  rmSync(old);
  for (const side of Object.keys(params))
    await own.apply({ op: 'part_update', id: lamp, params: { [side]: photo } });

  // The sky is at the top, so the middle of this picture has none. Lying on its side, as in the phone's file, it would
  // have some.
  const sky = { width: 400, height: 270, channels: 3, background: '#fff' } as const;
  const view = await sharp({ create: { ...sky, height: 900, background: '#666' } })
    .composite([{ input: { create: sky }, top: 0, left: 0 }])
    .png()
    .toBuffer();
  const [upright, phone, fine, half] = ['upright.jpg', 'phone.jpg', '16bit.png', 'half.jpg'].map((name) =>
    join(photos, name),
  );
  await sharp(view).jpeg().toFile(upright!);
  await sharp(view).rotate(270).jpeg().withMetadata({ orientation: 6 }).toFile(phone!);
  await sharp(view).toColourspace('rgb16').png().toFile(fine!);
  writeFileSync(half!, readFileSync(upright!).subarray(0, -200));
  const panel = (file?: string) =>
    ({ op: 'part', part: 'litho_curved_panel', params: { photo: file } }) as const;
  const volume = async (file?: string) => {
    await own.send('reset');
    await own.apply(panel(file));
    return (await own.printed()).volume;
  };
  const right = await volume(upright);
  for (const same of [phone, fine]) expect((await volume(same)) / right).toBeCloseTo(1, 2);
  expect(await own.refused('edit_apply', { ops: [panel(half)] })).toMatch(/can't be read/);
});

test('a damaged file and one that claims billions of points are refused with a plain message', async () => {
  writeFileSync(file('bad.stl'), 'solid nothing');
  expect(await refused('user_import', { path: file('bad.stl'), fmt: 'stl', name: 'Bad' })).toMatch(
    /This file/,
  );
  const claim = JSON.stringify({
    asset: { version: '2.0' },
    accessors: [{ count: 4e9, componentType: 5126, type: 'VEC3', bufferView: 0 }],
    bufferViews: [{ buffer: 0, byteLength: 12 }],
  });
  writeFileSync(file('big.gltf'), claim);
  expect(await refused('user_import', { path: file('big.gltf'), fmt: 'gltf', name: 'Big' })).toMatch(
    /damaged/,
  );
});

test('exact parts get a drawing with sizes and shopping list, and their joints are checked', async () => {
  await send('reset');
  const { parts } = await apply(
    { op: 'cad_new', kind: 'hinge', values: {} },
    { op: 'cad_hw_place', hardware: 'screw', size: 'M4x16' },
  );
  const asked = { path: file('d.pdf'), title: 'Regal Größe Полка', sheet: 'A4', ids: [] };
  expect(await send('cad_drawing', asked)).toMatchObject({
    pages: 3,
    list: [{ name: 'Hinge', qty: 1 }],
    buy: [{ name: 'Screw M4 × 16', qty: 1 }],
  });
  expect(readFileSync(file('d.pdf')).toString('latin1', 0, 5)).toBe('%PDF-');
  const hinge = { part: parts[0]!.id };
  expect(await send('cad_check', hinge)).toMatchObject({ kind: 'hinge', free: true, at: 180, safe: true });
  await apply({ op: 'cad_new', kind: 'snap_hook', values: { long: 6, thick: 3 } });
  const hook = (await apply()).parts.at(-1)!.id;
  expect(await send('cad_check', { part: hook })).toMatchObject({ kind: 'snap_hook', safe: false });
  // The screw is bought, not printed.
  expect((await printed()).size[2]).toBeLessThan(10);
  const narrow = { op: 'cad_new', kind: 'plate', values: { wide: 10 } };
  expect(await refused('edit_apply', { ops: [narrow] })).toMatch(/too far from the edge/);
  // This many parts fill a sheet, so the list of what to buy is on the next one.
  const box = (_: unknown, i: number) => ({ op: 'add', shape: 'box', size: [9 + i, 9, 9] }) as const;
  await apply(...Array.from({ length: 27 }, box));
  expect(await send('cad_drawing', asked)).toMatchObject({ pages: 1 + 29 + 2 });
});

test("an exact part's settings are on its drawing only while they match its size", async () => {
  const drawn = async () => {
    await send('cad_drawing', { path: file('d.pdf'), title: 'Plate', sheet: 'A4', ids: [] });
    const pdf = readFileSync(file('d.pdf'));
    return inflateSync(pdf.subarray(pdf.indexOf('stream\n') + 7)).toString('latin1');
  };
  await send('reset');
  const { id } = (await apply({ op: 'cad_new', kind: 'plate', values: { wide: 60 } })).parts[0]!;
  expect(await drawn()).toContain('Width: 60 mm');
  await apply({ op: 'xform', items: [{ id, matrix: [1.5, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1] }] });
  expect(await drawn()).not.toContain('Width: 60 mm');
});

const PARENTS = Array.from(
  { length: 12 },
  (_, i) =>
    `<object id="${i + 1}"><components>${i ? `<component objectid="${i}"/>`.repeat(10) : ''}</components></object>`,
);
test.each([
  ['contain each other', `${PARENTS.join('')}</resources><build><item objectid="12"/></build>`],
  ['are placed a million times', `</resources><build>${'<item objectid="1"/>'.repeat(1e6)}</build>`],
])('a 3MF of empty objects that %s is refused at once', async (_, inside) => {
  const model = `<model><resources>${inside}</model>`;
  const config = '<object id="1">'.repeat(200_000);
  const members = { '3D/3dmodel.model': model, 'Metadata/Slic3r_PE_model.config': config };
  const named = Object.entries(members).map(([name, data]) => ({ name, data: Buffer.from(data) }));
  writeFileSync(file('nested.3mf'), zip(named));
  expect(await refused('user_import', { path: file('nested.3mf'), fmt: '3mf', name: 'Empty' })).toMatch(
    /too detailed/,
  );
});

test('a 3MF of ten thousand colors opens with sixteen, and part ranges that run backwards are ignored', async () => {
  const each = (text: (i: number) => string) => Array.from({ length: 10_000 }, (_, i) => text(i)).join('');
  const hex = (i: number) => `#${(i * 1677).toString(16).padStart(6, '0')}`;
  const corner = (x: number, y: number, z: number) => `<vertex x="${x}" y="${y}" z="${z}"/>`;
  const model = `<model><resources>
<basematerials id="1">${each((i) => `<base displaycolor="${hex(i)}"/>`)}</basematerials>
<object id="2"><mesh>
<vertices>${each((i) => corner(i, 0, 0) + corner(i + 1, 0, 0) + corner(i, 1, 1))}</vertices>
<triangles>${each((i) => `<triangle v1="${3 * i}" v2="${3 * i + 1}" v3="${3 * i + 2}" pid="1" p1="${i}"/>`)}</triangles>
</mesh></object></resources><build><item objectid="2"/></build></model>`;
  const everyFace = '<volume firstid="0" lastid="9999"></volume>';
  const config = `<object id="2">${everyFace.repeat(99)}<volume firstid="999999" lastid="0"></volume></object>`;
  const members = { '3D/3dmodel.model': model, 'Metadata/Slic3r_PE_model.config': config };
  const named = Object.entries(members).map(([name, data]) => ({ name, data: Buffer.from(data) }));
  writeFileSync(file('many.3mf'), zip(named));
  const opened = await send('user_import', { path: file('many.3mf'), fmt: '3mf', name: 'Many' });
  expect(opened).toMatchObject({ faces: 10_000 });
  expect((await apply()).parts.map(({ colors }) => colors.length)).toEqual([16]);
});

test('a 3MF from Bambu Studio keeps its parts, their names and their colors', async () => {
  const mesh = `<mesh><vertices>${['0 0 0', '9 0 0', '0 9 0', '0 0 9']
    .map((at) => at.replace(/(.) (.) (.)/, '<vertex x="$1" y="$2" z="$3"/>'))
    .join('')}</vertices><triangles>${['0 2 1', '0 1 3', '1 2 3', '2 0 3']
    .map((at) => at.replace(/(.) (.) (.)/, '<triangle v1="$1" v2="$2" v3="$3"/>'))
    .join('')}</triangles></mesh>`;
  const model = (inside: string) =>
    `<model unit="millimeter" xmlns="http://schemas.microsoft.com/3dmanufacturing/core/2015/02" xmlns:p="http://schemas.microsoft.com/3dmanufacturing/production/2015/06">${inside}</model>`;
  const part = (id: number, name: string, filament: number, kind = 'normal') =>
    `<part id="${id}" subtype="${kind}_part"><metadata key="name" value="${name}"/><metadata key="extruder" value="${filament}"/></part>`;
  const members = {
    '3D/3dmodel.model': model(
      `<resources><object id="3" type="model"><components>${[1, 2]
        .map(
          (id) =>
            `<component p:path="/3D/Objects/sign_1.model" objectid="${id}" transform="1 0 0 0 1 0 0 0 1 ${20 * id} 0 0"/>`,
        )
        .join('')}</components></object></resources><build><item objectid="3"/></build>`,
    ),
    '3D/Objects/sign_1.model': model(
      `<resources><object id="1" type="model">${mesh}</object><object id="2" type="model">${mesh}</object></resources>`,
    ),
    'Metadata/model_settings.config': `<config><object id="3"><metadata key="name" value="Sign"/><metadata key="extruder" value="1"/>${part(1, 'Plate', 1)}${part(2, 'Letters', 3)}</object></config>`,
    'Metadata/project_settings.config': '{ "filament_colour": ["#FFFFFF", "#000000", "#E11D48"] }',
  };
  writeFileSync(
    file('sign.3mf'),
    zip(Object.entries(members).map(([name, text]) => ({ name, data: Buffer.from(text) }))),
  );
  await send('user_import', { path: file('sign.3mf'), fmt: '3mf', name: 'Sign' });
  await send('user_import_finish', { scale: 1 });
  expect((await apply()).parts.map(({ name, colors }) => [name, colors])).toEqual([
    ['Plate', ['#ffffff']],
    ['Letters', ['#e11d48']],
  ]);

  // A slicer's helper parts aren't printed. One kind is cut out of the model, another only changes settings.
  const config = (kind: string) =>
    `<config><object id="3">${part(1, 'Plate', 1)}${part(2, 'Helper', 1, kind)}</object></config>`;
  const faces: Record<string, number> = {};
  for (const kind of ['normal', 'modifier', 'negative']) {
    const changed = {
      ...members,
      '3D/3dmodel.model': members['3D/3dmodel.model'].replace('1 40 0 0', '1 21 1 1'),
      'Metadata/model_settings.config': config(kind),
    };
    const data = Object.entries(changed).map(([name, text]) => ({ name, data: Buffer.from(text) }));
    writeFileSync(file('helper.3mf'), zip(data));
    const opened = await send('user_import', { path: file('helper.3mf'), fmt: '3mf', name: 'Sign' });
    faces[kind] = opened.faces as number;
  }
  expect(faces).toMatchObject({ normal: 8, modifier: 4 });
  expect(faces.negative).toBeGreaterThan(4);
});

const BAMBU = { 'Metadata/project_settings.config': '{ "filament_colour": ["#FFFFFF", "#E11D48"] }' };
const PRUSA = {
  'Metadata/Slic3r_PE.config': '; extruder_colour = #FFFFFF;""\n; filament_colour = #FF8000;#E11D48\n',
};
const onFilament = (first: number, last: number, filament: number) =>
  `<volume firstid="${first}" lastid="${last}"><metadata type="volume" key="extruder" value="${filament}"/></volume>`;

// If a quarter of a side is painted, that side has four faces, and each of the three sides beside it has two.
test.each([
  ['whole sides', BAMBU, 'paint_color="8"', [['#c9c4b8', '#e11d48']], 4],
  ['a part of a side in Bambu Studio', BAMBU, 'paint_color="80003"', [['#c9c4b8', '#e11d48']], 10],
  [
    'a part of a side in PrusaSlicer',
    {
      ...PRUSA,
      'Metadata/Slic3r_PE_model.config': `<config><object id="1">${onFilament(0, 7, 1)}</object></config>`,
    },
    'slic3rpe:mmu_segmentation="80003"',
    [['#ffffff', '#e11d48']],
    10,
  ],
  [
    'another filament from a height on in Bambu Studio',
    {
      ...BAMBU,
      'Metadata/model_settings.config':
        '<config><plate><metadata key="plater_id" value="2"/><model_instance><metadata key="object_id" value="1"/></model_instance></plate></config>',
      'Metadata/custom_gcode_per_layer.xml':
        '<custom_gcodes_per_layer><plate><plate_info id="1"/><layer top_z="1" type="2" extruder="1" color="#000000"/></plate><plate><plate_info id="2"/><layer top_z="3.2" type="2" extruder="2" color="#E11D48" gcode="tool_change"/><mode value="MultiAsSingle"/></plate></custom_gcodes_per_layer>',
    },
    '',
    [['#c9c4b8', '#e11d48']],
    10,
  ],
  [
    'another filament from a height on in PrusaSlicer',
    {
      'Metadata/Slic3r_PE.config': '; first_layer_height = 0.3\n; layer_height = 0.1\n',
      'Metadata/Prusa_Slicer_custom_gcode_per_print_z.xml':
        '<custom_gcodes_per_print_z bed_idx="0"><code print_z="2" type="1" extruder="1" color="" gcode="M601"/><code print_z="3.1" type="0" extruder="1" color="#E11D48" extra="" gcode="M600"/><code print_z="9.1" type="0" extruder="1" color="#000000"/><mode value="SingleExtruder"/></custom_gcodes_per_print_z>',
    },
    '',
    [['#c9c4b8', '#e11d48']],
    10,
  ],
  ['a brush that nobody knows', BAMBU, 'paint_color="Z3"', [['#c9c4b8']], 4],
])('a 3MF that was painted in a slicer keeps its colors: %s', async (_, settings, brush, colors, faces) => {
  const corners = ['0,0,0', '9,0,0', '0,9,0', '0,0,9'].map((at) => at.split(','));
  const points = corners.map(([x, y, z]) => `<vertex x="${x}" y="${y}" z="${z}"/>`).join('');
  const sides = ['021', '013', '032', '123'].map(
    ([a, b, c], i) => `<triangle v1="${a}" v2="${b}" v3="${c}" ${i ? '' : brush}/>`,
  );
  const mesh = `<mesh><vertices>${points}</vertices><triangles>${sides.join('')}</triangles></mesh>`;
  const model = `<model unit="millimeter"><resources><object id="1">${mesh}</object></resources><build><item objectid="1"/></build></model>`;
  const members = Object.entries({ '3D/3dmodel.model': model, ...settings });
  writeFileSync(file('painted.3mf'), zip(members.map(([name, text]) => ({ name, data: Buffer.from(text) }))));
  const opened = await send('user_import', { path: file('painted.3mf'), fmt: '3mf', name: 'Painted' });
  expect(opened).toMatchObject({ faces });
  await send('user_import_finish', { scale: 1 });
  expect((await apply()).parts.map((part) => part.colors)).toEqual(colors);
});

test.each([
  ['an object that is switched off', '', ' printable="0"', 4],
  ['a support', ' type="support"', '', 4],
  ["Cura's support blocker", `><metadata name="cura:anti_overhang_mesh">True</metadata`, '', 4],
  ['another object', ' type="model"', ' printable="1"', 8],
])('a 3MF with %s beside the model', async (_, object, item, faces) => {
  const corners = ['0,0,0', '9,0,0', '0,9,0', '0,0,9'].map((at) => at.split(','));
  const points = corners.map(([x, y, z]) => `<vertex x="${x}" y="${y}" z="${z}"/>`).join('');
  const sides = ['021', '013', '032', '123'].map(([a, b, c]) => `<triangle v1="${a}" v2="${b}" v3="${c}"/>`);
  const mesh = `<mesh><vertices>${points}</vertices><triangles>${sides.join('')}</triangles></mesh>`;
  const model = `<model unit="millimeter"><resources><object id="1">${mesh}</object><object id="2"${object}>${mesh}</object>
</resources><build><item objectid="1"/><item objectid="2" transform="1 0 0 0 1 0 0 0 1 20 0 0"${item}/></build></model>`;
  writeFileSync(file('off.3mf'), zip([{ name: '3D/3dmodel.model', data: Buffer.from(model) }]));
  expect(await send('user_import', { path: file('off.3mf'), fmt: '3mf', name: 'Off' })).toMatchObject({
    faces,
  });
});

test('a figure is imported without its bones, and refused with a huge picture or a million movements', async () => {
  const corners = Buffer.from(new Float32Array([0, 0, 0, 1, 0, 0, 0, 1, 0]).buffer).toString('base64');
  const figure = {
    asset: { version: '2.0' },
    scenes: [{ nodes: [0, 1] }],
    nodes: [{ mesh: 0, skin: 0 }, {}],
    skins: [{ joints: [1] }],
    // A note from the file's author. Pelmora's own materials use the same name for something else.
    materials: [{ extras: { color: 'fur' } }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 }, material: 0 }] }],
    buffers: [{ byteLength: 36, uri: `data:application/octet-stream;base64,${corners}` }],
    bufferViews: [{ buffer: 0, byteLength: 36 }],
    accessors: [
      { bufferView: 0, componentType: 5126, count: 3, type: 'VEC3', min: [0, 0, 0], max: [1, 1, 0] },
    ],
  };
  const open = { path: file('figure.gltf'), fmt: 'gltf', name: 'Figure' };
  writeFileSync(open.path, JSON.stringify(figure));
  expect(await send('user_import', open)).toMatchObject({ size: [1, 0, 1], faces: 1 });
  const grey = { create: { width: 11_000, height: 10_000, channels: 3, background: '#888' } } as const;
  const huge = await sharp(grey).toColourspace('b-w').png({ compressionLevel: 1 }).toBuffer();
  const uri = `data:image/png;base64,${huge.toString('base64')}`;
  const painted = {
    images: [{ uri }],
    textures: [{ source: 0 }],
    materials: [{ pbrMetallicRoughness: { baseColorTexture: { index: 0 } } }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 }, material: 0 }] }],
  };
  writeFileSync(open.path, JSON.stringify({ ...figure, ...painted }));
  expect(await refused('user_import', open)).toMatch(/pictures are too large/);
  const animations = [{ channels: Array.from({ length: 1e6 }, () => ({})) }];
  writeFileSync(open.path, JSON.stringify({ ...figure, animations }));
  expect(await refused('user_import', open)).toMatch(/too detailed/);
});

const RED = '#ff0000';
const BLUE = '#0000ff';

test.each([
  ['pale', RED, { tint: 0.8 }],
  ['dark', '#7b0000', { tint: 0.2 }],
  ['beside colors of its points', RED, { attributes: { COLOR_0: 0 } }],
  ['with its own light', RED, { material: { extensions: { KHR_materials_unlit: {} } } }],
  ['on its second unfolding', BLUE, { texture: { texCoord: 1 } }],
  ['moved', BLUE, { texture: { extensions: { KHR_texture_transform: { offset: [0.5, 0] } } } }],
] as [string, string, { tint?: number; attributes?: object; material?: object; texture?: object }][])(
  "a scan's picture stays: %s",
  async (_, color, { tint = 1, attributes, material, texture }) => {
    // The two faces below share a corner in the middle of the slanted face's edge.
    const below = [0, 0, 0, 0, 1, 0, 0.5, 0.5, 0, 0, 0, 0, 0.5, 0.5, 0, 1, 0, 0];
    const sides = [0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 1, 0];
    const points = [...below, ...sides, 1, 0, 0, 0, 1, 0, 0, 0, 1];
    const atEachCorner = (...uv: number[]) => points.slice(0, 15).flatMap(() => uv);
    const data = [atEachCorner(1, 1, 1), points, atEachCorner(0.25, 0.5), atEachCorner(0.75, 0.5)].map(
      (list) => Float32Array.from(list),
    );
    const bytes = Buffer.concat(data.map(({ buffer }) => Buffer.from(buffer)));
    const starts = [0, 180, 360, 480];
    const halves = Buffer.from([255, 0, 0, 0, 0, 255]);
    const png = await sharp(halves, { raw: { width: 2, height: 1, channels: 3 } })
      .png()
      .toBuffer();
    const model = {
      asset: { version: '2.0' },
      scenes: [{ nodes: [0] }],
      nodes: [{ mesh: 0 }],
      extensionsUsed: ['KHR_materials_unlit', 'KHR_texture_transform'],
      images: [{ uri: `data:image/png;base64,${png.toString('base64')}` }],
      textures: [{ source: 0 }],
      materials: [
        {
          ...material,
          pbrMetallicRoughness: {
            baseColorFactor: [tint, tint, tint, 1],
            baseColorTexture: { index: 0, ...texture },
          },
        },
      ],
      meshes: [
        {
          primitives: [
            { attributes: { POSITION: 1, TEXCOORD_0: 2, TEXCOORD_1: 3, ...attributes }, material: 0 },
          ],
        },
      ],
      buffers: [
        { byteLength: bytes.length, uri: `data:application/octet-stream;base64,${bytes.toString('base64')}` },
      ],
      bufferViews: data.map((list, i) => ({ buffer: 0, byteOffset: starts[i], byteLength: list.byteLength })),
      accessors: data.map((_list, i) => ({
        bufferView: i,
        componentType: 5126,
        count: 15,
        type: i < 2 ? 'VEC3' : 'VEC2',
        ...(i === 1 && { min: [0, 0, 0], max: [1, 1, 1] }),
      })),
    };
    writeFileSync(file('scan.gltf'), JSON.stringify(model));
    await send('user_import', { path: file('scan.gltf'), fmt: 'gltf', name: 'Scan' });
    expect((await apply()).parts[0]!.colors).toEqual([color]);
    expect((await printed()).open).toBe(0);
  },
);

test.each([
  ['a solid with a crack stays solid', 0.4, 1.05, 1.2],
  ['a vase gets walls', 20, 0.05, 0.2],
])('thickened, %s', async (_, gap, least, most) => {
  await send('reset');
  await apply({ ...box, size: [40, 40, 40] });
  await send('stl', { path: file('sound.stl') });
  // Move the right edge of the top inwards, which leaves a gap.
  const points = readStl(readFileSync(file('sound.stl')));
  const torn = Array.from(points);
  for (let face = 0; face < torn.length; face += 9) {
    const top = [2, 5, 8].every((i) => torn[face + i] === 40);
    for (const x of top ? [0, 3, 6] : []) if (torn[face + x] === 20) torn[face + x] -= gap;
  }
  writeFileSync(file('torn.stl'), stlBytes(Float32Array.from(torn)));
  await send('user_import', { path: file('torn.stl'), fmt: 'stl', name: 'Torn' });
  const id = (await apply()).parts[0]!.id;
  await apply({ op: 'mod_add', id, kind: 'smooth', settings: { strength: 0 } });
  await apply({ op: 'mod_add', id, kind: 'thicken', settings: { thickness: 1.2 } });
  const { volume } = await printed();
  expect(volume / 40 ** 3).toBeGreaterThan(least);
  expect(volume / 40 ** 3).toBeLessThan(most);
});

test('a house of separate walls that touch keeps all of them when it is cut', async () => {
  const block = (x0: number, y0: number, x1: number, y1: number) => [
    [x0, y0],
    [x1, y0],
    [x1, y1],
    [x0, y1],
  ];
  const floor = [...block(0, 0, 100, 50).slice(0, 3), [60, 50], [60, 80], [0, 80]];
  const walls = [
    block(0, 0, 100, 3),
    block(97, 3, 100, 50),
    block(60, 47, 97, 50),
    block(57, 47, 60, 80),
    block(0, 77, 57, 80),
    block(0, 3, 3, 77),
  ];
  const lines: string[] = [];
  let first = 1;
  for (const ring of [floor, ...walls]) {
    const [low, high] = ring === floor ? [0, 3] : [3, 28];
    const below = ring.map((_, i) => first + i);
    const above = below.map((i) => i + ring.length);
    const after = (i: number) => (i + 1) % ring.length;
    for (const z of [low, high]) lines.push(...ring.map(([x, y]) => `v ${x} ${y} ${z}`));
    lines.push(`f ${below.toReversed().join(' ')}`, `f ${above.join(' ')}`);
    lines.push(...below.map((a, i) => `f ${a} ${below[after(i)]} ${above[after(i)]} ${above[i]}`));
    first += 2 * ring.length;
  }
  writeFileSync(file('house.obj'), lines.join('\n'));
  await send('user_import', { path: file('house.obj'), fmt: 'obj', name: 'House' });
  await send('user_import_finish', { scale: 1 });
  const { volume } = await printed();
  await apply({ op: 'cut', at: [14, 0, 0], normal: [1, 0, 0], join: 'flat' });
  // Without one of the walls, more than 2,000 mm³ would be missing.
  expect(Math.abs((await printed()).volume - volume)).toBeLessThan(100);
});

test('unknown makers and commands are refused', async () => {
  expect(await refused('studio', { recipe: '../bridge', params: {}, out: file('o') })).toMatch(/maker/);
  expect(await refused('nonsense', {})).toMatch(/command/);
});

test("a 3MF's parts keep their names, even with quotes, and the size that its unit gives", async () => {
  await send('reset');
  await apply(box);
  await send('stl', { path: file('part.stl') });
  const f = readStl(readFileSync(file('part.stl')));
  const beside = f.map((v, i) => (i % 3 ? v : v + 100));
  const colors = [
    { f, hex: '#ff0000' },
    { f: beside, hex: '#0000ff' },
  ];
  const members = modelTo3mf(printModel(colors), 'Two', 'ranges').map(({ name, data }) => ({
    name,
    data: Buffer.from(
      Buffer.from(data)
        .toString()
        .replaceAll('value="Red"', `value='3" &amp; more'`)
        .replace('unit="millimeter"', 'unit="inch"'),
    ),
  }));
  writeFileSync(file('two.3mf'), zip(members));
  const { size } = await send('user_import', { path: file('two.3mf'), fmt: '3mf', name: 'Two' });
  expect((size as number[])[0]! / 25.4).toBeCloseTo(
    100 + Math.max(...f.filter((_, i) => i % 3 === 0)) * 2,
    2,
  );
  await send('user_import_finish', { scale: 1 });
  expect((await apply()).parts.map(({ name }) => name).sort()).toEqual(['3" & more', 'Blue']);
});
