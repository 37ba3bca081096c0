import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';

/** Bytes without which Chromium ends while starting. */
const BROWSER_NEEDS = 2_000_000;

type FolderName = 'documents' | 'desktop' | 'downloads' | 'temp' | 'home' | 'userData';

export function dataHome(): string {
  return process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share');
}

/** The person's folders. PELMORA_DATA and PELMORA_DOCUMENTS move Pelmora's own elsewhere. */
export function personFolders(): Record<FolderName, string> {
  const { PELMORA_DATA, PELMORA_DOCUMENTS } = process.env;
  return {
    home: homedir(),
    temp: tmpdir(),
    documents: PELMORA_DOCUMENTS ? resolve(PELMORA_DOCUMENTS) : named('DOCUMENTS', 'Documents'),
    desktop: named('DESKTOP', 'Desktop'),
    downloads: named('DOWNLOAD', 'Downloads'),
    userData: PELMORA_DATA ? resolve(PELMORA_DATA) : join(dataHome(), 'Pelmora'),
  };
}

/** Makes the data folder the owner's alone. One that can't be made or changed must not keep Pelmora from starting. */
export function prepareData(dir: string): void {
  try {
    mkdirSync(dir, { recursive: true });
    chmodSync(dir, 0o700);
  } catch {
    // What can't be saved says so when it is saved.
  }
}

/** Where the browser keeps its own files: elsewhere, for this run, when the data folder takes none. */
export function browserFolder(data: string): string {
  const usual = join(data, 'browser');
  const trial = join(usual, 'trial');
  try {
    mkdirSync(usual, { recursive: true });
    try {
      writeFileSync(trial, Buffer.alloc(BROWSER_NEEDS));
    } finally {
      rmSync(trial, { force: true });
    }
    return usual;
  } catch {
    // The disk is full, or something else has that name.
  }
  try {
    const other = mkdtempSync(join(tmpdir(), 'pelmora-browser-'));
    process.once('exit', () => rmSync(other, { recursive: true, force: true }));
    return other;
  } catch {
    return usual;
  }
}

/** Linux desktops translate these folders' names and note them in one file. */
function named(key: string, usual: string): string {
  try {
    const config = process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
    const dirs = readFileSync(join(config, 'user-dirs.dirs'), 'utf8');
    const found = new RegExp(`^XDG_${key}_DIR="(.+)"`, 'm').exec(dirs);
    if (found) return found[1].replace('$HOME', homedir());
  } catch {
    // no such file: the usual name holds
  }
  return join(homedir(), usual);
}
