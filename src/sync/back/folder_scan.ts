import type { Stats } from 'node:fs';
import { lstat, rm } from 'node:fs/promises';
import { entriesIn } from '../../base/back/folder_entries.js';
import { isRecord } from '../../base/core/result.js';
import { isDraft } from '../../models/core/model.js';
import { readFileKey, staysHere } from '../core/file_keys.js';
import type { Place } from '../core/portable.js';

export interface Found {
  path: string;
  size: number;
  mtime: number;
}

export interface Scan {
  files: Map<string, Found>;
  /** Files and folders whose content can't be told now: nothing in them counts as removed. */
  unsure: Set<string>;
  /** What tells the main folders from others of their names. */
  folders: Map<string, string>;
  /** Main folders that aren't there, or were missing since the last scan: what isn't in them was moved with them. */
  replaced: Set<string>;
  tooBig: number;
}

export const LARGEST_FILE = 250 * 1024 * 1024;
/** A file on its way in. Only one program brings them, so one found while nothing arrives was cut off. */
export const ARRIVING = '.plm-sync-';
/** What was written a moment ago may still be written to. */
const SETTLED_MS = 2000;

/** `known`: the folders of the last scan. */
export async function scanFolders(
  places: Place[],
  platform: string,
  now: number,
  known: ReadonlyMap<string, string> = new Map(),
): Promise<Scan> {
  const scan: Scan = {
    files: new Map(),
    unsure: new Set(),
    folders: new Map(),
    replaced: new Set(),
    tooBig: 0,
  };

  async function look(dir: string, key: string): Promise<void> {
    let entries;
    try {
      const id = await idOf(dir);
      entries = await entriesIn(dir);
      if ((await idOf(dir)) !== id) throw new Error('It was replaced just now.');
      if (isMain(key)) scan.folders.set(key, id);
      if (isMain(key) && (known.get(key) ?? id) !== id) scan.replaced.add(key);
    } catch (error) {
      const isRoot = !key.includes('/');
      if (isRoot && isRecord(error) && error.code === 'ENOENT') scan.replaced.add(key);
      else scan.unsure.add(key);
      return;
    }
    // Its folder may disappear any moment.
    if (isDraft(entries.map(({ name }) => name))) {
      scan.unsure.add(key);
      return;
    }
    for (const { name, path, about } of entries) {
      const child = `${key}/${name.normalize('NFC')}`;
      if (name.startsWith(ARRIVING)) await rm(path, { recursive: true, force: true }).catch(() => {});
      if (staysHere(name)) continue;
      if (about?.isDirectory()) await look(path, child);
      else if (about?.isFile() && readFileKey(child, platform)) add(path, child, about);
      else scan.unsure.add(child);
    }
  }

  function add(path: string, key: string, { size, mtimeMs }: Stats): void {
    if (size > LARGEST_FILE) scan.tooBig++;
    if (size > LARGEST_FILE || Math.abs(now - mtimeMs) < SETTLED_MS) scan.unsure.add(key);
    else scan.files.set(key, { path, size, mtime: mtimeMs });
  }

  for (const { name, path } of places) await look(path, name);
  return scan;
}

/** The synced folders, and those right inside: Documents/Pelmora/Models. */
const isMain = (key: string): boolean => key.split('/').length <= 2;

/** Another one when a folder was made anew in the place of the old one. */
const idOf = async (dir: string): Promise<string> => String((await lstat(dir, { bigint: true })).ino);

/** The key itself or a folder above it is unsure. */
export function isUnsure({ unsure }: Scan, key: string): boolean {
  for (let at = key.length; at > 0; at = key.lastIndexOf('/', at - 1))
    if (unsure.has(key.slice(0, at))) return true;
  return false;
}
