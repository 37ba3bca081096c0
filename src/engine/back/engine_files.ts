import { createHash } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { PlainError } from '../../base/core/plain_error.js';
import { isRecord } from '../../base/core/result.js';

/** The engine's own scripts, fonts and starter files. */
export const engineRoot = join(import.meta.dirname, '../blender');
/** The script that every engine starts with. */
export const bridgePath = (): string => join(engineRoot, 'bridge.py');
/** Their digests, written by the build. */
const MANIFEST = join(import.meta.dirname, '../engine_manifest.json');

export const BROKEN =
  "Pelmora's 3D files were changed or damaged. Please reinstall Pelmora (your models and settings are kept).";

/** Whatever Python would load; one of these dropped beside ours would be taken in its place. */
const LOADABLE = /\.(?:py|pyw|pyc|pth|so|pyd|dll|dylib)$/i;

/** Checks the engine's files against the build's list; those unchanged since the last check aren't read again. */
export function fileCheck(root = engineRoot, manifest = MANIFEST): () => true {
  const okStat = new Map<string, string>();
  return () => {
    try {
      const { files } = JSON.parse(readFileSync(manifest, 'utf8')) as { files: unknown };
      if (!isRecord(files) || Object.keys(files).length === 0) throw new Error('no files listed');
      for (const [name, digest] of Object.entries(files)) {
        const path = join(root, ...name.split('/'));
        const { size, mtimeMs } = statSync(path);
        const stamp = `${size}:${mtimeMs}`;
        if (okStat.get(name) === stamp) continue;
        okStat.delete(name);
        if (sha256(readFileSync(path)) !== digest) throw new Error(`${name} was changed`);
        okStat.set(name, stamp);
      }
      refuseStrangers(root, files);
      return true;
    } catch (cause) {
      throw new PlainError(BROKEN, { cause });
    }
  };
}

/** True, or a failure with the owner's sentence. */
export const engineFilesOk = fileCheck();

function refuseStrangers(root: string, files: object, folder = ''): void {
  for (const entry of readdirSync(join(root, folder), { withFileTypes: true })) {
    const name = folder + entry.name;
    // The engine keeps its compiled scripts elsewhere and reads none of these.
    if (entry.isDirectory() && entry.name !== '__pycache__') refuseStrangers(root, files, `${name}/`);
    // A link may lead to a folder of scripts.
    else if (
      !entry.isDirectory() &&
      (LOADABLE.test(name) || entry.isSymbolicLink()) &&
      !Object.hasOwn(files, name)
    )
      throw new Error(`${name} was added`);
  }
}

/**
 * The folder for the engine's compiled scripts. Another set of scripts gets another folder, and the old ones go.
 * Null without a list of digests or a data folder: the engine then compiles at every start.
 */
export function compiledFolder(data: string, manifest = MANIFEST): string | null {
  try {
    const base = join(data, 'engine-pyc');
    const key = sha256(readFileSync(manifest)).slice(0, 24);
    const folder = join(base, key);
    mkdirSync(folder, { recursive: true });
    for (const old of readdirSync(base))
      if (old !== key) rmSync(join(base, old), { recursive: true, force: true });
    return statSync(folder).isDirectory() ? folder : null;
  } catch {
    return null;
  }
}

export function isEmptyFolder(folder: string | null): boolean {
  try {
    return folder !== null && readdirSync(folder).length === 0;
  } catch {
    return false;
  }
}

function sha256(bytes: Buffer): string {
  return createHash('sha256').update(bytes).digest('hex');
}
