import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { replaceFile } from '../../base/back/whole_file.js';
import { AS_THEY_ARE } from '../../base/core/data_file.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { reopened } from '../../sync/back/api.js';
import { PHOTO_INDEX } from '../core/data.js';

/**
 * The photos for Library designs, and the saved models that use them. The index is beside the photos' folder. A photo
 * that isn't listed is never deleted.
 */
export interface PhotoIndex {
  v: 1;
  copies: Record<string, { created: number; picked: number }>;
  /** The paths of the models that use each photo, in the form in which they are stored (see `Paths`). */
  refs: Record<string, string[]>;
  /** Photos that are used by more models than `refs` can list. */
  full?: string[];
}

/** A photo's file name is the hash of its content. Earlier versions of Pelmora used shorter random names. */
export const NAME_RE = /^(?:[0-9a-f]{64}|[0-9a-f]{24})\.(?:png|jpg)$/;
const MAX_COPIES = 20_000;
const MAX_REFS = 200;
const MAX_PATH = 4096;

const indexFile = (dir: string) => join(dirname(dir), PHOTO_INDEX.name);

export function readIndex(dir: string): PhotoIndex | 'damaged' | 'none' {
  let text: string;
  try {
    text = readFileSync(indexFile(dir), 'utf8');
  } catch (error) {
    return isRecord(error) && error.code === 'ENOENT' ? 'none' : 'damaged';
  }
  try {
    return checked(JSON.parse(text)) ?? 'damaged';
  } catch {
    return 'damaged';
  }
}

function checked(value: unknown): PhotoIndex | null {
  if (!isRecord(value) || value.v !== 1) return null;
  const { copies, refs, full } = value;
  if (!isPlain(copies) || !isPlain(refs)) return null;
  if (![...Object.keys(copies), ...Object.keys(refs)].every((name) => NAME_RE.test(name))) return null;
  const index: PhotoIndex = { v: 1, copies: {}, refs: {}, full: [] };
  for (const [name, copy] of Object.entries(copies)) {
    if (!isRecord(copy) || !isTime(copy.created)) return null;
    index.copies[name] = { created: copy.created, picked: isTime(copy.picked) ? copy.picked : copy.created };
  }
  for (const [name, users] of Object.entries(refs)) {
    if (!Array.isArray(users) || !users.every(isPath)) return null;
    index.refs[name] = users.slice(0, MAX_REFS);
    if (users.length > MAX_REFS) index.full!.push(name);
  }
  if (Array.isArray(full)) index.full!.push(...full.filter((name) => typeof name === 'string'));
  return index;
}

const isPlain = (value: unknown): value is Fields => isRecord(value) && !Array.isArray(value);
const isTime = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);
const isPath = (path: unknown): path is string =>
  typeof path === 'string' && path !== '' && path.length <= MAX_PATH;

const forWriting = (dir: string): PhotoIndex => {
  const index = readIndex(dir);
  if (typeof index !== 'string') return index;
  reopened(dirname(dir), 'uses');
  return { v: 1, copies: {}, refs: {}, full: [] };
};

export function writeIndex(dir: string, { copies, refs, full = [] }: PhotoIndex): boolean {
  const once = [...new Set(full)];
  try {
    replaceFile(
      indexFile(dir),
      JSON.stringify({ v: 1, copies, refs, ...(once.length > 0 && { full: once }) }),
    );
    return true;
  } catch {
    return false;
  }
}

/**
 * Notes that a photo was picked. `wasThere` means that its copy existed before. If such a copy isn't listed, the
 * index was lost, and with it perhaps the models that use the photo. So it stays unlisted and is never deleted.
 */
export function noteCopy(dir: string, name: string, now: number, wasThere = false): boolean {
  if (!NAME_RE.test(name)) return false;
  const index = forWriting(dir);
  const old = index.copies[name];
  if (!old && (wasThere || Object.keys(index.copies).length >= MAX_COPIES)) return false;
  index.copies[name] = { created: old?.created ?? now, picked: now };
  return writeIndex(dir, index);
}

/** Notes that a model uses exactly these photos. */
export function recordUse(dir: string, modelFile: unknown, names: unknown, paths = AS_THEY_ARE): boolean {
  if (!isPath(modelFile) || !Array.isArray(names)) return false;
  const index = paths.fromFile(forWriting(dir));
  const same = (path: string) => forCompare(path) === forCompare(modelFile);
  for (const [name, users] of Object.entries(index.refs)) {
    index.refs[name] = users.filter((path) => !same(path));
    if (index.refs[name].length === 0) delete index.refs[name];
  }
  for (const name of new Set<unknown>(names)) {
    if (typeof name !== 'string' || !NAME_RE.test(name)) continue;
    const users = (index.refs[name] ??= []);
    if (users.length < MAX_REFS) users.push(modelFile);
    else (index.full ??= []).push(name);
  }
  return writeIndex(dir, paths.toFile(index));
}

export const forCompare = (path: string) => (process.platform === 'win32' ? path.toLowerCase() : path);
