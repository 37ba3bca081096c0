import { createHash } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { PlainError } from '../../base/core/plain_error.js';
import { isRecord } from '../../base/core/result.js';

/** Folder of our scripts, fonts and starter files, which are loaded into the engine. */
export const engineRoot = join(import.meta.dirname, '../blender');
/** The script that every engine starts with. */
export const bridgePath = (): string => join(engineRoot, 'bridge.py');
/** SHA-256 of each file in `engineRoot`, written by the build. */
const MANIFEST = join(import.meta.dirname, '../engine_manifest.json');

export const BROKEN =
  "Pelmora's 3D files were changed or damaged. Please reinstall Pelmora (your models and settings are kept).";

/**
 * File types that Python can load. If somebody added one beside our scripts, Python might import it in place of ours.
 */
const LOADABLE = /\.(?:py|pyw|pyc|pth|so|pyd|dll|dylib)$/i;

/**
 * Returns a function that checks the engine's files against the build's list. Files unchanged since the last check
 * aren't read again.
 */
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
      refuseAddedFiles(root, files);
      return true;
    } catch (cause) {
      throw new PlainError(BROKEN, { cause });
    }
  };
}

/** Returns true, or throws an error whose message can be shown to the owner. */
export const engineFilesOk = fileCheck();

function refuseAddedFiles(root: string, files: object, folder = ''): void {
  for (const entry of readdirSync(join(root, folder), { withFileTypes: true })) {
    const name = folder + entry.name;
    // The engine never reads `__pycache__`: its compiled scripts are in `compiledFolder`.
    if (entry.isDirectory() && entry.name !== '__pycache__') refuseAddedFiles(root, files, `${name}/`);
    // Links are refused as well, because they may lead to a folder of scripts.
    else if (
      !entry.isDirectory() &&
      (LOADABLE.test(name) || entry.isSymbolicLink()) &&
      !Object.hasOwn(files, name)
    )
      throw new Error(`${name} was added`);
  }
}

/**
 * Returns the folder for the engine's compiled scripts. Changed scripts get a new folder, and the old ones are deleted.
 * Returns null without a build list or a data folder: the engine then compiles its scripts at every start.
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
