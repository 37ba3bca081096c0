import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { afterEach, describe, expect, test, vi } from 'vitest';
import type { ModuleContext } from '../../base/back/context.js';
import { ownTemp } from '../../base/back/work_folder.js';
import { zip } from '../../base/back/zip.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { elsewhere } from '../../sync/back/api.js';
import { installSlicer, printerModule } from '../fixtures/printer_module.js';
import { PRINTERS } from '../core/tables.js';
import * as midAir from './mid_air.js';

/** Names of files that can't be removed, as if another program used them. */
const held = vi.hoisted((): string[] => []);
vi.mock('node:fs/promises', async (original) => {
  const real = await original<typeof import('node:fs/promises')>();
  const rm: typeof real.rm = async (path, how) => {
    if (held.includes(basename(String(path)))) throw Object.assign(new Error('held'), { code: 'EBUSY' });
    return real.rm(path, how);
  };
  return { ...real, rm };
});

const JOBS = ownTemp('pelmora-print');
const folders = () => (existsSync(JOBS) ? readdirSync(JOBS) : []);
afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
  held.length = 0;
});

/** The text of an STL file with a cube, or a box of the given size. */
function cube(mm: number, x = 0, y = 0, [wide, deep, high] = [mm, mm, mm]): string {
  const corner = (i: number) =>
    `vertex ${x + (i & 1) * wide} ${y + ((i >> 1) & 1) * deep} ${(i >> 2) * high}`;
  const sides = [
    [0, 2, 3, 1],
    [4, 5, 7, 6],
    [0, 1, 5, 4],
    [2, 6, 7, 3],
    [0, 4, 6, 2],
    [1, 3, 7, 5],
  ];
  const triangles = sides.flatMap(([a, b, c, d]) => [
    [a, b, c],
    [a, c, d],
  ]);
  const facet = (triangle: number[]) =>
    `facet normal 0 0 0\nouter loop\n${triangle.map(corner).join('\n')}\nendloop\nendfacet`;
  return `solid cube\n${triangles.map(facet).join('\n')}\nendsolid cube\n`;
}

function withModel(mm = 15, more?: Partial<ModuleContext>) {
  const made = printerModule(more);
  const file = join(made.dir, 'model_v2.stl');
  writeFileSync(file, cube(mm));
  const slice = (request: object = {}) =>
    made.call.slice({ preset: { printer: 'mk4' }, files: [file], ...request });
  return { ...made, slice, file };
}

describe('with the real PrusaSlicer', () => {
  const plain = Object.entries(PRINTERS).filter(([, { family }]) => family === 'fff');
  test.each(plain)(
    'a model becomes a print file for %s, with time and grams',
    async (printer, { name, bed }) => {
      installSlicer();
      vi.stubEnv('LC_ALL', 'xx_XX.UTF-8');
      const { slice, events, api } = withModel();
      const done = await slice({ preset: { printer }, title: '--Dragon: big/small?' });
      expect(done).toMatchObject({ ok: true, name: 'Dragon-big-small.gcode', kind: 'gcode', printer: name });
      const { seconds, grams, job } = done as { seconds: number; grams: number; job: string };
      expect(seconds).toBeGreaterThan(300);
      expect(grams).toBeGreaterThan(1);
      const about = { kind: 'gcode', printer, bed, unsupported: false };
      expect(api.job(job)).toEqual({ name: 'Dragon-big-small.gcode', ...about });

      const told = events.map(({ text }) => Number(/(\d+)%$/.exec(text!)?.[1] ?? 0));
      expect(Math.max(...told)).toBeGreaterThan(0);
      expect(told).toEqual(told.toSorted((a, b) => a - b));
    },
  );

  test('a model that is too big or broken is answered with what to do', async () => {
    installSlicer();
    const before = folders();
    const big = withModel(400);
    expect(await big.slice()).toEqual({
      ok: false,
      code: 'SLICE_FAILED',
      error: "The model doesn't fit on this printer's plate. Make it smaller, or pick your printer.",
    });
    writeFileSync(big.file, 'solid nothing');
    expect(await big.slice()).toEqual({
      ok: false,
      code: 'SLICE_FAILED',
      error: 'PrusaSlicer couldn\'t slice this model. Use "Open in my slicer" to slice it there.',
    });
    expect(folders().filter((name) => !before.includes(name))).toEqual([]);
  });
});

test("a slicer doesn't see the API keys in Pelmora's environment", async () => {
  installSlicer('env > "$HOME/seen"');
  const home = tempDir();
  const needed = { XDG_RUNTIME_DIR: '/run/1', DISPLAY: ':1' };
  for (const [name, value] of Object.entries({ HOME: home, ...needed, SHOP_API_KEY: 'sk-1' }))
    vi.stubEnv(name, value);
  await withModel().slice();
  const seen = readFileSync(join(home, 'seen'), 'utf8');
  for (const [name, value] of Object.entries(needed)) expect(seen).toContain(`${name}=${value}`);
  expect(seen).not.toContain('sk-1');
});

test('a newly installed slicer is found, even if the clock was set back', async () => {
  vi.stubEnv('PLM_TEST_SLICER_ROOT', tempDir());
  const { call } = printerModule();
  expect(await call.slicers()).toEqual({ ok: true, list: [] });
  installSlicer('');
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 3_600_000 });
  expect(await call.slicers()).toMatchObject({ list: [{ id: 'prusa' }] });
});

test('a row of cut pieces that is longer than the plate is laid out anew, and too many pieces are refused', async () => {
  installSlicer();
  const { slice, file } = withModel();
  const row = (count: number) =>
    writeFileSync(file, Array.from({ length: count }, (_, i) => cube(70, 78 * i)).join(''));
  writeFileSync(file, cube(70));
  const one = (await slice()) as { grams: number };
  row(4);
  expect(await slice()).toMatchObject({ ok: true, grams: expect.closeTo(4 * one.grams, -1) });
  row(7);
  expect(await slice()).toMatchObject({ code: 'TOO_MANY', error: expect.stringMatching(/at once/) });
});

test('a read-only model, as from a disc, can be laid out anew', async () => {
  installSlicer('ls -l model.stl > "$HOME/seen"');
  const home = tempDir();
  vi.stubEnv('HOME', home);
  const { slice, file } = withModel();
  chmodSync(file, 0o444);
  await slice();
  expect(readFileSync(join(home, 'seen'), 'utf8')).toMatch(/^-rw/);
});

const box = (size: [number, number, number], x = 0) => cube(0, x, 0, size);
test.each([
  ['one that fits only when turned', [box([100, 240, 3])], false],
  ['one that leaves no room for a skirt', [box([248, 208, 1])], false],
  ['one that leaves 3 mm for a brim', [box([244, 204, 1])], true],
  ['pieces whose skirt would run off as they lie', [0, 1, 2, 3].map((i) => box([56, 30, 2], 64 * i)), true],
  [
    'strips around a square wider than the plate',
    [
      cube(0, 0, 0, [215, 30, 3]),
      cube(0, 223, 0, [30, 215, 3]),
      cube(0, 38, 223, [215, 30, 3]),
      cube(0, 0, 38, [30, 215, 3]),
    ],
    false,
  ],
  // This row is longer than the plate, so it is laid out anew.
  ['five flat boxes in a row', [0, 1, 2, 3, 4].map((i) => box([40, 40, 3], 60 * i)), false],
  ['a small one on a small printer', [box([40, 40, 3])], false, [90, 80, 100]],
])('%s prints within the plate', async (_what, boxes, brim, plate?: number[]) => {
  installSlicer();
  const { slice, file } = withModel();
  writeFileSync(file, boxes.join(''));
  const before = folders();
  const printer = plate ? 'generic' : 'mk4';
  expect(await slice({ preset: { printer, brim }, plate, title: 'flat' })).toMatchObject({ ok: true });
  const made = folders().find((name) => !before.includes(name))!;
  const gcode = readFileSync(join(JOBS, made, 'flat.gcode'), 'utf8');
  const drawn = [...gcode.matchAll(/^G1 X([-\d.]+) Y([-\d.]+) E[\d.]/gm)];
  const [wide, deep] = plate ?? [250, 210];
  for (const [axis, end] of [
    [1, wide],
    [2, deep],
  ]) {
    const places = drawn.map((move) => Number(move[axis!]));
    expect(places.reduce((a, b) => Math.min(a, b))).toBeGreaterThanOrEqual(0);
    expect(places.reduce((a, b) => Math.max(a, b))).toBeLessThanOrEqual(end!);
  }
});

test.each([
  ['too tall', [box([50, 50, 239])], { over: '59 mm too tall' }],
  ['wide one way round only', [box([175, 100, 5])], { over: '' }],
  [
    'loose pieces in a long row',
    [0, 1, 2].map((i) => box([100, 50, 5], 120 * i)),
    { over: '', spread: true },
  ],
])('what is too large for a plate is known before it is sliced: %s', async (_what, boxes, answer) => {
  const { call, file } = withModel();
  writeFileSync(file, boxes.join(''));
  expect(await call.about(file, [110, 180, 180])).toEqual({ ok: true, needs: [], ...answer });
});

test("a surface without thickness can't be printed, but a box with a small hole can", async () => {
  const { call, file } = withModel();
  const triangles = box([50, 50, 5]).split('endfacet');
  const needs = async (some: string[]) => {
    writeFileSync(file, `${some.join('endfacet')}endfacet`);
    return ((await call.about(file)) as { needs: string[] }).needs;
  };
  expect(await needs(triangles.slice(0, 2))).toEqual(['thickness']);
  expect(await needs(triangles.slice(0, 11))).toEqual([]);
});

test("the owner's choices are kept for their next model, but those made for an order aren't", async () => {
  installSlicer();
  const { slice, call } = withModel();
  await slice({ preset: { printer: 'ender3', quality: 'fine' } });
  await slice({ preset: { printer: 'mk4' }, once: true });
  expect(await call.presets()).toMatchObject({ last: { printer: 'ender3', quality: 'fine' } });
});

test('flat models print at a good pace, although they are solid', async () => {
  installSlicer();
  const { slice, file } = withModel();
  writeFileSync(file, box([100, 60, 3]));
  expect(((await slice()) as { seconds: number }).seconds).toBeLessThan(3600);
});

/** A cube, and models that are each raised by that many millimeters. */
const cubeAnd = (...models: [model: string, mm: number][]) =>
  [cube(15), ...models.map(([model, mm]) => model.replace(/[\d.]+$/gm, (z) => String(Number(z) + mm)))]
    .join('')
    .replaceAll('endsolid cube\nsolid cube\n', '');

test('the owner is warned about an arm that hangs in the air, unless it gets supports', async () => {
  installSlicer();
  const { slice, file, api } = withModel();
  expect(await slice()).toMatchObject({ ok: true, unsupported: false });
  writeFileSync(file, cubeAnd([box([45, 8, 5]), 10]));
  const done = await slice();
  expect(done).toMatchObject({ ok: true, unsupported: true });
  expect(api.job((done as { job: string }).job)).toMatchObject({ unsupported: true });
  const preset = { printer: 'mk4', supports: 'auto' };
  expect(await slice({ preset })).toMatchObject({ ok: true, unsupported: false });
});

test('the owner is warned about thin parts that begin in mid-air, but not about bridges and short drops', async () => {
  installSlicer();
  const { slice, file } = withModel();
  const arm = cube(0, 5, 5, [15, 2.6, 2]);
  const hand = (mm: number) => cube(0, 17.4, 5, [2.6, 2.6, mm]);
  const beam = cube(0, 5, 5, [45, 2.6, 2]);
  const warned = async (...parts: Parameters<typeof cubeAnd>) => {
    writeFileSync(file, cubeAnd(...parts));
    return ((await slice()) as { unsupported: boolean }).unsupported;
  };
  expect(await warned([arm, 12], [hand(5), 7])).toBe(true);
  expect(await warned([arm, 12], [hand(0.8), 11.2])).toBe(false);
  expect(await warned([beam, 12])).toBe(true);
  expect(await warned([beam, 12], [cube(15, 40), 0])).toBe(false);
  const bent = cube(0, 27, 5.2, [20, 2.6, 2]);
  expect(await warned([cube(0, 5, 5, [23, 2.6, 2]), 12], [bent, 12], [cube(15, 40), 0])).toBe(false);
});

test('the owner is warned about a gap that the slicer finds in a model', async () => {
  installSlicer();
  const { slice, file, api } = withModel();
  expect(await slice()).toMatchObject({ ok: true, gap: undefined });
  writeFileSync(file, cubeAnd([cube(15), 20]));
  const gap = expect.stringContaining('between 15 and 20 mm up there is nothing to print');
  const done = await slice();
  expect(done).toMatchObject({ ok: true, gap });
  expect(api.job((done as { job: string }).job)).toMatchObject({ gap });
});

/** Makes "$2" the path where the slicer has to put its result. */
const OUT = 'while [ "$1" != --output ]; do shift; done';
const GCODE = 'G28\nG1 X5 Y5\nG1 X6 Y6\n';

test.each([
  ['half a file after a crash', 139, GCODE, false],
  ['a whole file with another exit code', 1, `${GCODE}; filament used [g] = 3.2\n`, true],
  ['nothing at all', 0, '', false],
])('%s is judged by the file, not the exit code', async (_what, code, gcode, good) => {
  installSlicer(`${OUT}; printf '${gcode.replaceAll('\n', '\\n')}' > "$2"; exit ${code}`);
  expect(await withModel().slice()).toMatchObject(good ? { ok: true, grams: 3.2 } : { code: 'SLICE_FAILED' });
});

test('a print file is made even while an antivirus still reads the model', async () => {
  installSlicer('while [ "$1" != --output ]; do shift; done; echo "; filament used [g] = 12.5" > "$2"');
  held.push('model.stl');
  expect(await withModel().slice()).toMatchObject({ ok: true, grams: 12.5 });
});

test("a print file is made even if it can't be checked for parts in mid-air", async () => {
  installSlicer(`${OUT}; echo "; filament used [g] = 12.5" > "$2"`);
  vi.spyOn(midAir, 'beginsInMidAir').mockRejectedValueOnce(new Error('EBUSY'));
  expect(await withModel().slice()).toMatchObject({ ok: true, grams: 12.5, unsupported: false });
});

test('Bambu Studio is started with small presets, which are deleted afterwards', async () => {
  const { slice, dir } = withModel();
  const sliced = join(dir, 'made.3mf');
  writeFileSync(sliced, zip([{ name: 'Metadata/plate_1.gcode', data: Buffer.from(GCODE) }]));
  const argsFile = join(dir, 'args');
  const warning =
    'plate 1: found NON_CRITICAL slicing warnings: It seems object model.stl has floating cantilever.';
  installSlicer(`printf '%s\\n' "$@" > '${argsFile}'; echo '${warning}' >&2; cp '${sliced}' Vase.gcode.3mf`, [
    'Bambu Studio',
    'bambu-studio',
  ]);
  const done = await slice({ preset: { printer: 'bambu_a1m', material: 'abs' }, title: 'Vase' });
  expect(done).toMatchObject({
    name: 'Vase.gcode.3mf',
    kind: '3mf',
    slicer: 'Bambu Studio',
    unsupported: true,
    note: expect.stringContaining('A1 mini'),
  });
  const folder = /.*(?=.model\.stl)/.exec(readFileSync(argsFile, 'utf8'))![0];
  const args = readFileSync(argsFile, 'utf8').replaceAll(folder, '.').trim().replaceAll('\n', ' ');
  expect(args).toBe(
    '--debug 2 --slice 0 --arrange 1 --load-settings ./machine.json;./process.json --load-filaments ./filament.json --outputdir . --export-3mf Vase.gcode.3mf ./model.stl',
  );
  expect(readdirSync(folder)).toEqual(['Vase.gcode.3mf', 'owner']);
});

test('Stop ends the slicer and leaves no folder, and only one model is sliced at a time', async () => {
  // The owner's own script may start the slicer and wait for it, as this one does with "sleep".
  installSlicer('echo "12 => Working"; sleep 20; true');
  const { slice, call, events } = withModel();
  const before = folders();
  const slicing = slice();
  await expect.poll(() => events.at(-1)).toMatchObject({ text: 'Slicing with PrusaSlicer... 12%', pct: 12 });
  expect(await slice()).toEqual({ ok: false, error: 'A slice is already running.', code: 'BUSY' });
  const asked = Date.now();
  expect(await call.slice_cancel()).toEqual({ ok: true });
  expect(await slicing).toEqual({ ok: false, error: 'Slicing was stopped.', code: 'ABORT' });
  expect(Date.now() - asked).toBeLessThan(15_000);
  expect(folders().filter((name) => !before.includes(name))).toEqual([]);
  expect(await call.slice_cancel()).toEqual({ ok: false });
});

test('Stop doesn’t wait for the engine, and what the engine still writes is deleted', async () => {
  installSlicer();
  let end = () => {};
  const engine = new Promise<void>((done) => (end = done));
  const exportStl = vi.fn(async (_base: unknown, _ops: unknown, file: string) => {
    await engine;
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, cube(15));
  });
  const { slice, call } = withModel(15, { edits: new Map([['open', { exportStl }]]) } as object);
  const before = folders();
  const request = { files: undefined, sid: 'open', base: 0, ops: [] };
  const slicing = slice(request);
  await expect.poll(() => exportStl.mock.calls.length).toBe(1);
  await call.slice_cancel();
  expect(await slicing).toMatchObject({ code: 'ABORT' });
  end();
  await exportStl.mock.results[0].value;

  const early = slice(request);
  await call.slice_cancel();
  expect(await early).toMatchObject({ code: 'ABORT' });
  expect(exportStl).toHaveBeenCalledOnce();
  await expect.poll(() => folders().filter((name) => !before.includes(name))).toEqual([]);
});

test('only STL files of saved models go to a slicer', async () => {
  installSlicer('exit 1');
  const { slice, dir } = withModel();
  const unsaved = 'This model has no printable file yet. Save it first.';
  expect(await slice({ files: [join(dir, 'plate.3mf')] })).toMatchObject({
    error: 'This model has no STL file. Click Edit model, then make the print file from there.',
  });
  expect(await slice({ files: ['/etc/hostname.stl', 7] })).toMatchObject({ error: unsaved });
  vi.spyOn(elsewhere(), 'mayCome').mockReturnValueOnce(true);
  expect(await slice({ files: [join(dir, 'synced.stl')] })).toMatchObject({
    error: expect.stringContaining('comes within a few minutes'),
  });
  expect(await slice({ files: undefined, sid: 'gone' })).toMatchObject({
    error: 'The editor was closed. Open it again.',
  });
  expect(await slice({ preset: { printer: 'bambu_a1' } })).toMatchObject({ code: 'NO_SLICER' });
});

test('PrusaSlicer from Flatpak works, with access to one folder only', async () => {
  const home = tempDir();
  const programs = tempDir();
  const program = (folder: string, name: string, script: string) => {
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`);
    chmodSync(join(folder, name), 0o755);
  };
  program(join(home, '.local/share/flatpak/exports/bin'), 'com.prusa3d.PrusaSlicer', 'exit 1');
  program(
    programs,
    'flatpak',
    `printf '%s ' "$1" "$2" "$3" "$4" > '${home}/run'; ${OUT}; printf '${GCODE.replaceAll('\n', '\\n')}' > "$2"`,
  );
  vi.stubEnv('HOME', home);
  vi.stubEnv('PATH', `${programs}:/usr/bin:/bin`);
  const { slice } = withModel(15);
  expect(await slice()).toMatchObject({ ok: true, slicer: 'PrusaSlicer' });
  expect(readFileSync(join(home, 'run'), 'utf8')).toMatch(
    /^run --die-with-parent --filesystem=\S+pelmora-print\S+ com\.prusa3d\.PrusaSlicer $/,
  );
});

test("a print file can be saved anywhere, and the owner's own print files can be sent", async () => {
  installSlicer(`${OUT}; printf '${GCODE.replaceAll('\n', '\\n')}' > "$2"`);
  const chosen = { save: null as string | null, open: [] as string[] };
  const dialogs = {
    saveFile: async () => chosen.save,
    openFile: async () => chosen.open,
    ask: async () => 0,
  };
  const { slice, call, dir, quit } = withModel(15, { dialogs });
  const { job } = (await slice()) as { job: string };
  expect(await call.save_job(job)).toEqual({ ok: false, canceled: true });
  chosen.save = join(dir, 'mine.gcode');
  expect(await call.save_job(job)).toMatchObject({ ok: true });
  expect(readFileSync(chosen.save, 'utf8')).toBe(GCODE);
  expect(await call.save_job('no job')).toMatchObject({ error: 'Slice the model again first.' });

  expect(await call.pick_file()).toEqual({ ok: false, canceled: true });
  const own = join(dir, 'My vase (1).bgcode');
  writeFileSync(own, GCODE);
  chosen.open = [own];
  expect(await call.pick_file()).toMatchObject({
    name: 'My-vase-1.bgcode',
    kind: 'gcode',
    size: GCODE.length,
  });
  quit();
  expect(existsSync(own)).toBe(true);
  expect(await call.save_job(job)).toMatchObject({ ok: false });
});
