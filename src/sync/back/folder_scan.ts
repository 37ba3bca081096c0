import { lstat, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../base/core/result.js';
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
  /** Roots that aren't there at all. */
  gone: Set<string>;
  tooBig: number;
}

export const LARGEST_FILE = 250 * 1024 * 1024;
/** A model that was never saved; its folder may disappear any moment. */
const DRAFT = '.plm-draft';
/** A file on its way in. Only one program brings them, so one found while nothing arrives was cut off. */
export const ARRIVING = '.plm-sync-';
/** What was written a moment ago may still be written to. */
const SETTLED_MS = 2000;

export async function scanFolders(places: Place[], platform: string, now: number): Promise<Scan> {
  const scan: Scan = { files: new Map(), unsure: new Set(), gone: new Set(), tooBig: 0 };

  async function look(dir: string, key: string): Promise<void> {
    let entries;
    try {
      entries = await readdir(dir, { withFileTypes: true });
    } catch (error) {
      const isRoot = !key.includes('/');
      if (isRoot && isRecord(error) && error.code === 'ENOENT') scan.gone.add(key);
      else scan.unsure.add(key);
      return;
    }
    if (entries.some(({ name }) => name === DRAFT)) {
      scan.unsure.add(key);
      return;
    }
    for (const entry of entries) {
      const path = join(dir, entry.name);
      const child = `${key}/${entry.name.normalize('NFC')}`;
      if (entry.name.startsWith(ARRIVING)) await rm(path, { force: true }).catch(() => {});
      if (staysHere(entry.name)) continue;
      if (entry.isDirectory()) await look(path, child);
      else if (entry.isFile() && readFileKey(child, platform)) await add(path, child);
      else scan.unsure.add(child);
    }
  }

  async function add(path: string, key: string): Promise<void> {
    try {
      const { size, mtimeMs } = await lstat(path);
      if (size > LARGEST_FILE) scan.tooBig++;
      if (size > LARGEST_FILE || Math.abs(now - mtimeMs) < SETTLED_MS) scan.unsure.add(key);
      else scan.files.set(key, { path, size, mtime: mtimeMs });
    } catch {
      scan.unsure.add(key);
    }
  }

  for (const { name, path } of places) await look(path, name);
  return scan;
}

/** The key itself or a folder above it is unsure. */
export function isUnsure({ unsure }: Scan, key: string): boolean {
  for (let at = key.length; at > 0; at = key.lastIndexOf('/', at - 1))
    if (unsure.has(key.slice(0, at))) return true;
  return false;
}
