import { readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';

export type FolderName = 'documents' | 'desktop' | 'downloads' | 'temp' | 'home' | 'userData';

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
