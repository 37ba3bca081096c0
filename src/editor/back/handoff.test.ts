import { existsSync, readFileSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';
import { beforeAll, expect, test } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { unzipEntry } from '../../base/back/unzip.js';
import { colorParts, to3mfFile } from './handoff.js';

const dir = tempDir();
const file = (name: string, text = '') => {
  const path = join(dir, name);
  if (text) writeFileSync(path, text);
  return path;
};
const stl = (size: number) =>
  `solid x\nfacet\nvertex 0 0 0\nvertex ${size} 0 0\nvertex 0 ${size} 0\nendfacet`;
const out = file('out.3mf');
const script = (code: string) => new URL(`data:text/javascript,${encodeURIComponent(code)}`);

let thread: URL;
beforeAll(async () => {
  const outfile = file('handoff_worker.mjs');
  const entryPoints = [join(import.meta.dirname, 'handoff_worker.ts')];
  await build({ entryPoints, outfile, bundle: true, platform: 'node', format: 'esm' });
  thread = pathToFileURL(outfile);
});

test('a worker thread writes a 3MF with one part per color', async () => {
  const colors = ['#FF0000', '#00FF00', '#0000FF'];
  colors.forEach((_, i) => file(`lamp.c${i}.stl`, stl(i + 1)));
  const parts = colorParts(file('lamp.stl'), colors)!;
  expect(await to3mfFile({ parts, title: 'Lamp' }, out, undefined, thread)).toBe(1);
  const settings = unzipEntry(readFileSync(out), 'Metadata/model_settings.config')!.toString();
  expect([...settings.matchAll(/key="name" value="(\w+)"/g)].map((m) => m[1])).toEqual([
    'Lamp',
    'Blue',
    'Green',
    'Red',
  ]);
  expect(colorParts(file('lamp.stl'), [...colors, '#FFFFFF'])).toBeNull();
});

test('a failed conversion says why', async () => {
  const convert = (job: object, by = thread) => to3mfFile(job, out, undefined, by);
  await expect(convert({ stl: file('none.stl') })).rejects.toThrow("The model file couldn't be found.");
  await expect(convert({ stl: file('bad.stl', 'solid') })).rejects.toThrow("That model file can't be read.");
  const huge = file('huge.obj', 'v 0 0 0');
  truncateSync(huge, 2 ** 32);
  await expect(convert({ obj: huge })).rejects.toThrow('The model was too big to convert.');
  await expect(convert({}, script('process.exit(3)'))).rejects.toThrow('The model was too big to convert.');
  await expect(convert({}, script('throw new Error("no luck")'))).rejects.toThrow('no luck');
  const full = `import { parentPort } from 'node:worker_threads';
    parentPort.postMessage({ error: { message: 'ENOSPC', code: 'ENOSPC' } });`;
  await expect(convert({}, script(full))).rejects.toThrow('Your disk is full.');
});

test('stopping a conversion deletes its unfinished file', async () => {
  const half = file('half.3mf');
  const slow = script(`
    import { writeFileSync } from 'node:fs';
    writeFileSync(${JSON.stringify(half)}, 'PK');
    setInterval(() => {}, 1000);`);
  const stop = new AbortController();
  const converting = to3mfFile({}, half, stop.signal, slow);
  await expect.poll(() => existsSync(half)).toBe(true);
  stop.abort();
  await expect(converting).rejects.toThrow('Stopped.');
  await expect.poll(() => existsSync(half)).toBe(false);
});
