import { randomBytes } from 'node:crypto';
import { lstat, mkdir, open, rename, rm, rmdir, utimes } from 'node:fs/promises';
import { dirname, extname, join } from 'node:path';
import type { Log } from '../../base/back/context.js';
import { inDir } from '../../base/back/in_dir.js';
import { list, text } from '../../base/core/read.js';
import { readFileKey } from '../core/file_keys.js';
import { plan, type Taken } from '../core/plan.js';
import type { Place } from '../core/portable.js';
import { item, type Item } from '../core/records.js';
import { atOnce } from './at_once.js';
import { ARRIVING, isUnsure, LARGEST_FILE, scanFolders, type Found, type Scan } from './folder_scan.js';
import type { Memory } from './memory.js';
import { PIECE, readPiece, type Pieces } from './pieces.js';
import type { Questions } from './questions.js';
import type { Room } from './room.js';
import { digest } from './secrets.js';
import { Trouble } from './trouble.js';

export interface FilesDeps {
  room: Room;
  memory: Memory;
  pieces: Pieces;
  questions: Questions;
  places: Place[];
  platform: string;
  trash: (path: string) => Promise<void>;
  send: (files: Map<string, Item | null>) => Promise<void>;
  /** Nothing new is fetched while Pelmora quits. */
  sendOnly: boolean;
  /** Another file has that name on another computer, and this one's is still to get its own. */
  isHeld: (key: string) => boolean;
  /** What couldn't be made here so far. All else comes first: these alone may fill each round. */
  late: Set<string>;
  log: Log;
  now: () => number;
}

export interface Round {
  /** Files that are still to come or to go. */
  left: number;
  /** Some of them can move right away. */
  more: boolean;
  tooBig: number;
}

/** A round ends after so much, so that new results never wait for large files. */
const ROUND_BYTES = 64 * 1024 * 1024;
const ROUND_FILES = 200;

/** Moves some of the files that changed here or there. */
export async function exchangeFiles(deps: FilesDeps, signal: AbortSignal): Promise<Round> {
  const { room, memory, pieces, places, platform, late } = deps;
  const scan = await scanFolders(places, platform, deps.now(), memory.folders);
  // A whole folder that is missing was moved or is offline; its files come back.
  for (const folder of scan.replaced)
    memory.forget(
      'files',
      [...memory.base('files').keys()].filter((key) => key.startsWith(`${folder}/`) && !scan.files.has(key)),
    );
  memory.folders = scan.folders;

  const here = await readFiles(scan, pieces, signal);
  const there = room.items('files');
  const planned = plan(
    memory.base('files'),
    here,
    there,
    (key) => isUnsure(scan, key) || !readFileKey(key, platform) || room.unread('files', key),
  );
  deps.questions.hold('files', planned, here, there);
  memory.note({ files: planned.agreed });

  await restorePieces(room, scan, here, signal);

  const lost: string[] = [];
  const coming = [...planned.take]
    .filter(([key]) => !deps.sendOnly && !deps.isHeld(key))
    .toSorted(([a], [b]) => Number(late.has(a)) - Number(late.has(b)));
  const incoming = portion(coming, ([, { value }]) => Number(value?.size) || 0);
  let stuck = 0;
  await atOnce(incoming, async ([key, taken]) => {
    signal.throwIfAborted();
    late.add(key);
    try {
      if (await take(deps, scan.files.get(key), key, taken, signal)) {
        memory.note({ files: new Map([[key, taken.base]]) });
        late.delete(key);
      } else stuck++;
    } catch (error) {
      signal.throwIfAborted();
      if (error instanceof Trouble && error.why !== 'missing' && error.why !== 'damaged') throw error;
      if (error instanceof Trouble && error.blob) lost.push(error.blob);
      // One file that can't be written now must not keep the others away.
      deps.log('sync file', error instanceof Trouble ? error.why : codeOf(error));
      stuck++;
    }
  });

  await room.reportLost(lost, signal);

  const going = [...planned.send].filter(([key]) => !deps.isHeld(key));
  const outgoing = portion(going, ([, one]) => Number(one?.value.size) || 0);
  const ready = await upload(deps, scan, outgoing, signal).catch(async (error: unknown) => {
    if (!(error instanceof Trouble && error.why === 'full')) throw error;
    // It stays full until it knows what was removed. Not only in part: of a renamed file both names have to go along.
    const known = await upload(deps, scan, going, signal, false);
    if (known.size > 0) await deps.send(known);
    throw error;
  });
  if (ready.size > 0) await deps.send(ready);
  memory.save();
  pieces.save(new Set(scan.files.keys()));

  const unread = scan.files.size - here.size;
  const moved = incoming.length - stuck + ready.size;
  const left = planned.take.size + planned.send.size - moved + unread;
  return { left, more: (moved > 0 || unread > 0) && left > stuck, tooBig: scan.tooBig };
}

async function readFiles(scan: Scan, pieces: Pieces, signal: AbortSignal): Promise<Map<string, Item>> {
  const here = new Map<string, Item>();
  let budget = 4 * ROUND_BYTES;
  for (const [key, file] of scan.files) {
    let parts = pieces.known(key, file);
    if (!parts && budget > 0) {
      signal.throwIfAborted();
      budget -= file.size;
      parts = await pieces.read(key, file);
    }
    if (parts) here.set(key, item({ size: file.size, mtime: Math.round(file.mtime), parts }, digest));
    else scan.unsure.add(key);
  }
  return here;
}

function portion<T>(all: readonly T[], size: (one: T) => number): T[] {
  const some: T[] = [];
  let bytes = 0;
  for (const one of all) {
    if (some.length === ROUND_FILES || bytes >= ROUND_BYTES) break;
    some.push(one);
    bytes += size(one);
  }
  return some;
}

/** Brings the pieces to the server, unless there is no room for `more`; gives the files that are whole there. */
async function upload(
  { room }: FilesDeps,
  scan: Scan,
  outgoing: [string, Item | null][],
  signal: AbortSignal,
  more = true,
): Promise<Map<string, Item | null>> {
  const blobs = new Map<string, () => Promise<Uint8Array | null>>();
  const left = new Set<unknown>();
  for (const [key, one] of outgoing)
    list(one?.value.parts).forEach((part, index) =>
      blobs.set(text(part), async () => {
        const piece = more ? await readPiece(scan.files.get(key)!, index) : null;
        if (!piece) left.add(part);
        return piece;
      }),
    );
  await room.upload(blobs, signal);
  return new Map(outgoing.filter(([, one]) => !list(one?.value.parts).some((part) => left.has(part))));
}

/** Sends pieces again that another computer could not read, where their file is still here. */
async function restorePieces(
  room: Room,
  scan: Scan,
  here: Map<string, Item>,
  signal: AbortSignal,
): Promise<void> {
  if (room.lost.size === 0) return;
  const found = new Map<string, () => Promise<Uint8Array | null>>();
  for (const [key, { value }] of here)
    list(value.parts).forEach((part, index) => {
      if (room.lost.has(text(part))) found.set(text(part), () => readPiece(scan.files.get(key)!, index));
    });
  await room.restore(found, signal);
}

/** Makes one file here what it is there. False: not now, because it is in use or changing. */
async function take(
  deps: FilesDeps,
  found: Found | undefined,
  key: string,
  { value, copy }: Taken,
  signal: AbortSignal,
): Promise<boolean> {
  const { root, parts } = readFileKey(key, deps.platform)!;
  const folder = deps.places.find(({ name }) => name === root)!.path;
  if (!value) {
    if (!found || !(await isStill(found))) return false;
    await deps.trash(found.path);
    await removeEmpty(dirname(found.path), folder);
    return true;
  }

  // In the folder that is there, however that spells its accents.
  const path = inDir(folder, join(folder, ...parts));
  if (!path) return false;
  await mkdir(dirname(path), { recursive: true });
  const part = join(dirname(path), `${ARRIVING}${randomBytes(6).toString('hex')}.tmp`);
  try {
    const pieces = list(value.parts).map(text);
    await receive(deps.room, part, pieces, signal);
    const mtime = Number(value.mtime) || deps.now();
    await utimes(part, mtime / 1000, mtime / 1000);
    return await oneByOne(async () => {
      if (found ? !(await isStill(found)) : await exists(path)) return false;
      if (found && copy) await rename(found.path, await freeName(found.path));
      await rename(part, found?.path ?? path);
      const written = await lstat(found?.path ?? path);
      deps.pieces.learn(key, { size: written.size, mtime: written.mtimeMs }, pieces);
      return true;
    });
  } finally {
    await rm(part, { force: true });
  }
}

let settling: Promise<unknown> = Promise.resolve();

/** A name that is free, or free for a moment, must not be taken by two files that arrive together. */
function oneByOne<T>(settle: () => Promise<T>): Promise<T> {
  const turn = settling.then(settle);
  settling = turn.catch(() => {});
  return turn;
}

async function receive(room: Room, path: string, pieces: string[], signal: AbortSignal): Promise<void> {
  if (pieces.length * PIECE > LARGEST_FILE + PIECE) throw new Trouble('damaged');
  const file = await open(path, 'wx');
  try {
    // Unlike write, this never leaves out a part, as a full disk would have it.
    for (const hash of pieces) await file.writeFile(await room.download(hash, signal));
    await file.sync();
  } finally {
    await file.close();
  }
}

async function isStill({ path, size, mtime }: Found): Promise<boolean> {
  const now = await lstat(path).catch(() => null);
  return now !== null && now.size === size && now.mtimeMs === mtime;
}

async function exists(path: string): Promise<boolean> {
  return lstat(path).then(
    () => true,
    () => false,
  );
}

async function freeName(path: string): Promise<string> {
  const end = extname(path);
  for (let n = 2; ; n++) {
    const name = `${path.slice(0, path.length - end.length)} (${n})${end}`;
    if (!(await exists(name))) return name;
  }
}

/** A model folder goes with its last file. */
async function removeEmpty(dir: string, root: string): Promise<void> {
  for (; dir.length > root.length; dir = dirname(dir))
    try {
      await rmdir(dir);
    } catch {
      return;
    }
}

function codeOf(error: unknown): string {
  return error instanceof Error && 'code' in error ? String(error.code) : 'failed';
}
