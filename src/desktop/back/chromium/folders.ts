import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';

/** Free space in bytes that Chromium needs. With less, it ends while starting. */
const BROWSER_NEEDS = 2_000_000;

type FolderName = 'documents' | 'desktop' | 'downloads' | 'temp' | 'home' | 'userData';

export function dataHome(): string {
  return process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share');
}

/** The person's folders. PELMORA_DATA and PELMORA_DOCUMENTS replace Pelmora's data folder and Documents. */
export function personFolders(): Record<FolderName, string> {
  const { PELMORA_DATA, PELMORA_DOCUMENTS } = process.env;
  return {
    home: homedir(),
    temp: tmpdir(),
    documents: PELMORA_DOCUMENTS ? resolve(PELMORA_DOCUMENTS) : personFolder('DOCUMENTS', 'Documents'),
    desktop: personFolder('DESKTOP', 'Desktop'),
    downloads: personFolder('DOWNLOAD', 'Downloads'),
    userData: PELMORA_DATA ? resolve(PELMORA_DATA) : join(dataHome(), 'Pelmora'),
  };
}

/** Creates the data folder, with access only for its owner. Pelmora has to start even if that fails. */
export function prepareData(dir: string): void {
  try {
    mkdirSync(dir, { recursive: true });
    chmodSync(dir, 0o700);
  } catch {
    // Anything that can't be saved later is reported then.
  }
}

/** Returns the folder for the browser's own files. If it can't be used, this run gets a temporary one. */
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

/** Finds one of the person's folders. Linux desktops translate the names of these folders and list them in one file. */
function personFolder(key: string, usual: string): string {
  try {
    const config = process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
    const dirs = readFileSync(join(config, 'user-dirs.dirs'), 'utf8');
    const found = new RegExp(`^XDG_${key}_DIR="(.+)"`, 'm').exec(dirs);
    if (found) return found[1].replace('$HOME', homedir());
  } catch {
    // Without that file, the folder has its usual name.
  }
  return join(homedir(), usual);
}
