import { createHash } from 'node:crypto';
import { mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { existsSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { PATIENT, whileHeld } from '../src/base/back/copy_out.js';

const ROOT = join(import.meta.dirname, '..');
const SOURCE = join(ROOT, 'src/vector/tracer');
const FALLBACK = createRequire(import.meta.url).resolve('imagetracerjs');
const CACHE = join(ROOT, '.cache/tracers');

const sha256 = (...parts: Uint8Array[]) =>
  parts.reduce((hash, part) => hash.update(part), createHash('sha256')).digest('hex');

/**
 * Returns the folder with the two tracers of Image to SVG and their digests. Compiling the main tracer to WebAssembly
 * takes seconds, so the result is cached until its source changes.
 */
export async function tracers(): Promise<string> {
  const names = (await readdir(SOURCE)).filter((name) => name.endsWith('.ts')).sort();
  const sources = await Promise.all(names.map((name) => readFile(join(SOURCE, name))));
  const done = join(CACHE, sha256(...sources).slice(0, 16));
  if (existsSync(done)) return done;

  await mkdir(CACHE, { recursive: true });
  const out = await mkdtemp(join(CACHE, 'new-'));
  const wasm = join(out, 'main.wasm');
  const { main } = await import('assemblyscript/asc');
  const options = ['-O3', '--noAssert', '--runtime', 'stub', '--use', 'abort='];
  const { error, stderr } = await main([join(SOURCE, 'index.ts'), '--outFile', wasm, ...options]);
  if (error) throw new Error(`${stderr.toString()}\n${error.message}`);
  const fallback = await readFile(FALLBACK);
  await writeFile(join(out, 'fallback.js'), fallback);
  const digests = { 'main.wasm': sha256(await readFile(wasm)), 'fallback.js': sha256(fallback) };
  await writeFile(join(out, 'digests.json'), JSON.stringify(digests));
  // Another build may have created the same folder meanwhile. On Windows, an antivirus may still be reading the new
  // files, so the move is retried.
  await whileHeld(async () => existsSync(done) || rename(out, done), PATIENT).catch(() => {});
  await rm(out, { recursive: true, force: true });
  return done;
}
