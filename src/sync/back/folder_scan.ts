import type { Stats } from 'node:fs';
import { lstat, rm } from 'node:fs/promises';
import { entriesIn } from '../../base/back/folder_entries.js';
import { isRecord } from '../../base/core/result.js';
import { isDraft } from '../../models/core/model.js';
import { readFileKey, neverSyncs } from '../core/file_keys.js';
import type { Place } from '../core/portable.js';

export interface Found {
  path: string;
  size: number;
  mtime: number;
}

export interface Scan {
  files: Map<string, Found>;
  /**
   * Files and folders whose state isn't known: they can't be read, are too big, or are just being changed. Nothing in
   * them counts as removed.
   */
  unsure: Set<string>;
  /** The ids of the main folders. A new folder with the name of an old one has another id. */
  folders: Map<string, string>;
  /**
   * Main folders that are missing, or were replaced since the last scan. Files that are missing in them were
   * moved, not removed.
   */
  replaced: Set<string>;
  tooBig: number;
}

export const LARGEST_FILE = 250 * 1024 * 1024;
/**
 * Begins the name of a file that is being received. Nothing is received during a scan, so such a file was cut off and
 * can be removed.
 */
export const ARRIVING = '.plm-sync-';
/** A file that changed this recently may still be written to. */
const SETTLED_MS = 2000;

export async function scanFolders(
  places: Place[],
  platform: string,
  now: number,
  lastFolders: ReadonlyMap<string, string> = new Map(),
): Promise<Scan> {
  const scan: Scan = {
    files: new Map(),
    unsure: new Set(),
    folders: new Map(),
    replaced: new Set(),
    tooBig: 0,
  };

  async function scanFolder(dir: string, key: string): Promise<void> {
    let entries;
    try {
      const id = await idOf(dir);
      entries = await entriesIn(dir);
      if ((await idOf(dir)) !== id) throw new Error('It was replaced just now.');
      if (isMain(key)) scan.folders.set(key, id);
      if (isMain(key) && (lastFolders.get(key) ?? id) !== id) scan.replaced.add(key);
    } catch (error) {
      const isRoot = !key.includes('/');
      if (isRoot && isRecord(error) && error.code === 'ENOENT') scan.replaced.add(key);
      else scan.unsure.add(key);
      return;
    }
    // The folder of an unsaved model may disappear at any moment.
    if (isDraft(entries.map(({ name }) => name))) {
      scan.unsure.add(key);
      return;
    }
    for (const { name, path, about } of entries) {
      const child = `${key}/${name.normalize('NFC')}`;
      if (name.startsWith(ARRIVING)) await rm(path, { recursive: true, force: true }).catch(() => {});
      if (neverSyncs(name)) continue;
      if (about?.isDirectory()) await scanFolder(path, child);
      else if (about?.isFile() && readFileKey(child, platform)) add(path, child, about);
      else scan.unsure.add(child);
    }
  }

  function add(path: string, key: string, { size, mtimeMs }: Stats): void {
    if (size > LARGEST_FILE) scan.tooBig++;
    if (size > LARGEST_FILE || Math.abs(now - mtimeMs) < SETTLED_MS) scan.unsure.add(key);
    else scan.files.set(key, { path, size, mtime: mtimeMs });
  }

  for (const { name, path } of places) await scanFolder(path, name);
  return scan;
}

/**
 * Whether a key stands for a main folder: a synced folder, or one right inside it, such as Documents/Pelmora/Models.
 */
const isMain = (key: string): boolean => key.split('/').length <= 2;

/** A folder's id on its disk. It changes when a new folder takes the place of the old one. */
const idOf = async (dir: string): Promise<string> => String((await lstat(dir, { bigint: true })).ino);

/** Whether a file, or a folder above it, is among the unsure ones. */
export function isUnsure({ unsure }: Scan, key: string): boolean {
  for (let at = key.length; at > 0; at = key.lastIndexOf('/', at - 1))
    if (unsure.has(key.slice(0, at))) return true;
  return false;
}
