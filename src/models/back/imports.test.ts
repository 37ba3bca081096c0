import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { PlainError } from '../../base/core/plain_error.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { openPage } from '../../base/fixtures/page.js';
import { Bridge } from '../../engine/back/bridge.js';
import { takeSpare } from '../../engine/back/spare.js';
import { realEngine, tinyPictures } from '../../engine/fixtures/real_engine.js';
import type { ImportedModel, ImportQuestion } from '../core/channels.js';
import { importUnitChoices } from '../core/units.js';
import { copyIn, prepare } from './copy_in.js';
import { niceName } from './import3d.js';
import { registerImports } from './imports.js';

tinyPictures();

const dir = tempDir();
const file = (name: string, content: string | Uint8Array) => {
  writeFileSync(join(dir, name), content);
  return join(dir, name);
};
/** An OBJ of a closed block with sides of these lengths. */
function block(...[x, y, z]: [number, number, number]) {
  const corner = (i: number) => `v ${i & 1 ? x : 0} ${i & 2 ? y : 0} ${i & 4 ? z : 0}`;
  const faces = ['1 3 4 2', '5 6 8 7', '1 2 6 5', '3 7 8 4', '1 5 7 3', '2 4 8 6'];
  return [
    ...Array.from({ length: 8 }, (_, i) => corner(i)),
    'usemtl red',
    ...faces.map((f) => `f ${f}`),
  ].join('\n');
}

function imports(patience?: number) {
  const models = tempDir();
  const inModels = vi.fn((path: unknown) => (String(path).startsWith(models) ? String(path) : null));
  const page = openPage();
  const picks: string[] = [];
  let reload = () => {};
  registerImports(
    {
      handle: page.handle,
      toWin() {},
      dialogs: { openFile: async () => picks.splice(0, 1) } as never,
      app: { path: () => dir } as never,
      jobDir: (task) => join(models, task),
      ensureEngine: async () => realEngine(),
      inModels,
      onPageReset: (stop) => (reload = stop),
      log() {},
    },
    patience,
  );
  const call = (name: string, ...args: unknown[]) =>
    page.call(`models:import${name}`, ...args) as Promise<unknown>;
  const pick = (path: string) => (picks.push(path), call(''));
  end = () => call('-cancel');
  return { call, pick, models, inModels, reload: () => reload() };
}
let end = async (): Promise<unknown> => null;
afterEach(() => end());

describe("the owner's own file", () => {
  test('for a file in meters, the owner is asked for the unit, and it becomes a normal model', async () => {
    const { pick, call, models } = imports();
    const asked = (await pick(file('dragon.obj', block(0.12, 0.05, 0.1)))) as ImportQuestion;
    expect(asked).toMatchObject({ ask: true, name: 'dragon', simplify: false, units: { def: 'm' } });
    expect(asked.units!.choices.find(({ id }) => id === 'm')!.size).toContain(120);
    expect(await call('')).toMatchObject({ error: expect.stringMatching(/already being opened/) });
    expect(await call('-finish', 'other', {})).toMatchObject({ error: expect.stringMatching(/anymore/) });
    const made = (await call('-finish', asked.token, { unit: 'm', simplify: true })) as ImportedModel;
    expect(made).toMatchObject({ ok: true, fmt: 'obj', simplified: false, openEdges: 0 });
    expect(Math.max(...made.size!)).toBeCloseTo(120, 2);
    expect(readdirSync(join(models, 'dragon')).toSorted()).toEqual([
      'model.blend',
      'model.glb',
      'model.stl',
      'original.obj',
      'preview.png',
    ]);

    // Its project file can be opened as a new model. A project file from outside the Models folder is refused.
    const before = await pick(made.files.blend);
    expect(before).toMatchObject({ ok: true, name: 'Dragon (copy of version 1)', size: made.size });
    expect((before as ImportedModel).files.dir).not.toBe(made.files.dir);
    expect(await pick(file('other.blend', ''))).toMatchObject({ ok: false });
    expect(await call('-cancel')).toEqual({ ok: true, running: false });

    // An engine for the editor was started in advance. It has never opened an imported file.
    const { bridge, ready } = takeSpare(realEngine())!;
    await ready;
    expect(await bridge.send({ cmd: 'scene' })).toMatchObject({ ok: true, scene: { objects: [] } });
    await bridge.quit();
  });

  test('the error for a refused file names the file, and no folder is left', async () => {
    const { pick, models } = imports();
    const sentences = [
      [file('cube.stl', 'solid'), /^cube\.stl looks damaged/],
      [file('flat.obj', 'v 0 0 0\nv 0 0 0\nv 0 0 0\nf 1 2 3'), /^flat\.obj/],
      [file('notes.txt', 'x'), /^notes\.txt: That kind of file can't be opened/],
    ] as const;
    for (const [path, sentence] of sentences)
      expect(await pick(path)).toMatchObject({ ok: false, error: expect.stringMatching(sentence) });
    expect(readdirSync(models)).toEqual([]);
  });

  test('a PLY with faces whose points are missing is opened and marked as broken', async () => {
    const text = [
      'ply\nformat ascii 1.0\nelement vertex 4\nproperty float x\nproperty float y\nproperty float z',
      'element face 4\nproperty list uchar int vertex_indices\nend_header\n0 0 0\n20 0 0\n0 20 0\n0 0 20',
      '3 0 2 1\n3 0 1 3\n3 1 2 3\n3 2 0 77\n',
    ].join('\n');
    const { pick } = imports();
    expect(await pick(file('lamp.ply', text))).toMatchObject({ ok: true, faces: 3, broken: true });
    expect(await pick(file('whole.ply', text.replace('77', '3')))).toMatchObject({ broken: false });
  });

  test("if the Documents folder can't be found for a moment, the next import works again", async () => {
    const { pick, inModels } = imports();
    const project = file('old.blend', '');
    inModels.mockImplementationOnce(() => {
      throw new PlainError("Windows can't find your Documents folder.");
    });
    expect(await pick(project)).toEqual({ ok: false, error: "Windows can't find your Documents folder." });
    expect(await pick(project)).toMatchObject({
      error: expect.stringMatching(/^old\.blend: That kind of file/),
    });
  });

  test('a file that crashes the engine is reported as damaged', async () => {
    const spy = vi.mocked(Bridge.prototype.send);
    const send = spy.getMockImplementation()!;
    spy.mockImplementation(function (this: Bridge, cmd, ...rest) {
      if (cmd.cmd === 'user_import') this.proc!.kill('SIGKILL');
      return send.call(this, cmd, ...rest);
    });
    onTestFinished(() => void spy.mockImplementation(send));
    const { pick, models } = imports();
    expect(await pick(file('bad.obj', block(10, 10, 10)))).toMatchObject({
      ok: false,
      error: expect.stringMatching(/may be damaged: export it again/),
    });
    expect(readdirSync(models)).toEqual([]);
  });

  test("an import ends if its question isn't answered in time, or the page is reloaded", async () => {
    const small = file('tiny.obj', block(0.1, 0.1, 0.1));
    const { pick, call, models } = imports(50);
    const { token } = (await pick(small)) as ImportQuestion;
    await expect.poll(() => existsSync(join(models, 'tiny'))).toBe(false);
    expect(await call('-finish', token, {})).toMatchObject({ ok: false });

    const other = imports();
    const opening = other.pick(small);
    await expect.poll(() => existsSync(join(other.models, 'tiny'))).toBe(true);
    other.reload();
    expect(await opening).toEqual({ ok: false, stopped: true, error: 'Stopped.' });
    expect(readdirSync(other.models)).toEqual([]);
  });
});

test.each([
  [0.12, 'stl', 'm'],
  [9000, 'stl', 'fit'],
  [6, 'glb', 'mm'],
  [2, 'stl', 'inch'],
  [0.3, 'stl', 'm'],
])('a longest side of %s in %s looks like %s', (longest, fmt, unit) => {
  const units = importUnitChoices([longest, 0, 0], fmt);
  expect(units.def).toBe(unit);
  expect(Math.max(...units.choices.at(-1)!.size)).toBe(150);
});

test.each([
  ['Dragon v2 final.stl', 'Dragon v2 final'],
  ['***.stl', 'My 3D file'],
  ['.stl', 'My 3D file'],
  ['a/Müller & Söhne  <1>.obj', 'Müller Söhne 1'],
  ['แก้วน้ำ ❤️.stl', 'แก้วน้ำ'],
  ['❤️.stl', 'My 3D file'],
])('%s is called %s', (path, name) => {
  expect(niceName(path)).toBe(name);
});

describe('the copy that the engine opens', () => {
  const copied = (obj: string) => {
    const to = join(tempDir(), 'new');
    mkdirSync(to);
    const copy = copyIn(file('cup.obj', obj), to, { fmt: 'obj' });
    const mtl = join(to, 'original.mtl');
    return { obj: readFileSync(copy, 'utf8'), mtl: existsSync(mtl) ? readFileSync(mtl, 'utf8') : null };
  };

  test.each([
    'SOLID A\r\nFACET NORMAL 0 0 1\r\nVERTEX 1.5 0 2\r\n',
    'solid a\nfacet normal 0 0 1\nvertex 1,5 0 2\n',
  ])('a text STL is rewritten so that the engine can read it: %j', (text) => {
    const copy = copyIn(file('a.stl', text + ' '.repeat(90)), tempDir(), { fmt: 'stl' });
    expect(readFileSync(copy, 'utf8').split(/\s+/).slice(2, 9).join(' ')).toBe(
      'facet normal 0 0 1 vertex 1.5',
    );
  });

  test('keeps the colors, but no line that names another file', () => {
    file(
      'my cup.mtl',
      'newmtl red\r\n Kd 1 0 0\r\nmap_Kd /etc/x.png\nKd 1 /x\ndissolve 1\nd 1\nnewmtl Wood/Oak\nKd 0 1 0',
    );
    file('second.mtl', 'newmtl blue');
    expect(
      copied('\ufeffmtllib my cup.mtl\r\n call x.sh\r\nmtllib second.mtl\r\no tassé\r\nusemtl red\nv 0 0 0'),
    ).toEqual({
      obj: 'mtllib original.mtl\no tassé\nusemtl red\nv 0 0 0\n',
      mtl: 'newmtl red\n Kd 1 0 0\nd 1\nnewmtl Wood/Oak\nKd 0 1 0\n',
    });
    for (const name of ['../new/x.mtl', 'gone.mtl', '.mtl', ''])
      expect(copied(`mtllib ${name}\nv 0 0 0`)).toEqual({ obj: 'v 0 0 0\n', mtl: null });
    file('tassé & co.mtl', 'newmtl green');
    for (const folder of ['', './', 'C:\\cups\\', '../'])
      expect(copied(`mtllib ${folder}tassé & co.mtl`).mtl).toBe('newmtl green\n');
    expect(copied('v\t0\t0\t0\nf\t1\t2\t3').obj).toBe('v 0 0 0\nf 1 2 3\n');
    // The engine treats every control character as a space, and joins lines after a backslash.
    for (const line of [
      '\x01mtllib x.mtl',
      'mtllib\x01x.mtl',
      '\x1f mtllib\\\r\nx.mtl',
      'maplib\x02x',
      'load x.obj',
    ])
      expect(copied(`${line}\n f 1 2 \\\n3\nv 0 0 0`).obj).toBe('f 1 2  3\nv 0 0 0\n');
  });

  test("a comment that ends with a backslash isn't joined with the next line", () => {
    expect(copied('# C:\\models\\\r\nv 0 0 0').obj).toBe('# C:\\models\nv 0 0 0\n');
  });

  test('a byte order mark is removed, and a file in UTF-16 is refused', () => {
    expect(copied('\ufeffv 0 0 0').obj).toBe('v 0 0 0\n');
    expect(() => copied('v\0 \x000\0')).toThrow('OBJ files are text');
  });

  test('a line that is split between two pieces stays whole', () => {
    const long = `# ${'é'.repeat(2.2 * 1024 * 1024)}`;
    expect(copied(`${long}\nv 0 0 0\n`).obj === `${long}\nv 0 0 0\n`).toBe(true);
  });

  test('an STL that can be refused by its first bytes is never copied', () => {
    const to = tempDir();
    const none = Buffer.alloc(84);
    expect(() => prepare(file('none.stl', none), to)).toThrow(/./);
    expect(readdirSync(to)).toEqual([]);
    expect(() => prepare(file('text.stl', 'solid'), to)).toThrow(/damaged/);
    expect(readdirSync(to)).toEqual(['original.stl']);
  });
});
