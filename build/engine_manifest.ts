import { createHash } from 'node:crypto';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';

/**
 * Writes a list of the engine's files with their SHA-256 digests. An installed Pelmora starts the engine only with
 * files that match it.
 */
export async function writeEngineManifest(engine: string): Promise<void> {
  const root = join(engine, 'blender');
  const files: Record<string, string> = {};
  const entries = await readdir(root, { recursive: true, withFileTypes: true });
  const paths = entries.filter((e) => e.isFile()).map((e) => join(e.parentPath, e.name));
  for (const path of paths.toSorted()) {
    const name = relative(root, path).split(sep).join('/');
    files[name] = createHash('sha256')
      .update(await readFile(path))
      .digest('hex');
  }
  await writeFile(join(engine, 'engine_manifest.json'), JSON.stringify({ v: 1, files }, null, 1));
}
