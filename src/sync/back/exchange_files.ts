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
  /**
   * Whether a file has to wait, because another computer has a different one of the same name. This computer's file
   * gets a new name first.
   */
  isHeld: (key: string) => boolean;
  /**
   * Files that couldn't be taken in so far. They come last, because enough of them would fill each round and keep
   * all others away.
   */
  postponed: Set<string>;
  log: Log;
  now: () => number;
}

export interface Round {
  /** Files that are still to be sent or fetched. */
  left: number;
  /** Whether another round can go on right away. */
  more: boolean;
  tooBig: number;
}

/** A round ends after this much, so that new results never wait for large files. */
const ROUND_BYTES = 64 * 1024 * 1024;
const ROUND_FILES = 200;

/** Exchanges one round of the files that changed here or on other computers. */
export async function exchangeFiles(deps: FilesDeps, signal: AbortSignal): Promise<Round> {
  const { room, memory, pieces, places, platform, postponed } = deps;
  const scan = await scanFolders(places, platform, deps.now(), memory.folders);
  // A main folder that is missing was moved, or its drive isn't connected. Its files don't count as removed, and are
  // fetched again.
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
  const toTake = [...planned.take]
    .filter(([key]) => !deps.sendOnly && !deps.isHeld(key))
    .toSorted(([a], [b]) => Number(postponed.has(a)) - Number(postponed.has(b)));
  const incoming = portion(toTake, ([, { value }]) => Number(value?.size) || 0);
  let stuck = 0;
  await atOnce(incoming, async ([key, taken]) => {
    signal.throwIfAborted();
    postponed.add(key);
    try {
      if (await take(deps, scan.files.get(key), key, taken, signal)) {
        memory.note({ files: new Map([[key, taken.base]]) });
        postponed.delete(key);
      } else stuck++;
    } catch (error) {
      signal.throwIfAborted();
      if (error instanceof Trouble && error.why !== 'missing' && error.why !== 'damaged') throw error;
      if (error instanceof Trouble && error.blob) lost.push(error.blob);
      // One file that can't be written now must not keep the others from coming.
      deps.log('sync file', error instanceof Trouble ? error.why : codeOf(error));
      stuck++;
    }
  });

  await room.reportLost(lost, signal);

  const toSend = [...planned.send].filter(([key]) => !deps.isHeld(key));
  const outgoing = portion(toSend, ([, file]) => Number(file?.value.size) || 0);
  const uploaded = await upload(deps, scan, outgoing, signal).catch(async (error: unknown) => {
    if (!(error instanceof Trouble && error.why === 'full')) throw error;
    // The server frees space only when it learns which files were removed. So all changes that need no new space are
    // sent, not only this round's. If the old name of a renamed file were removed without adding the new one, the
    // file would disappear from the other computers.
    const needingNoSpace = await upload(deps, scan, toSend, signal, false);
    if (needingNoSpace.size > 0) await deps.send(needingNoSpace);
    throw error;
  });
  if (uploaded.size > 0) await deps.send(uploaded);
  memory.save();
  pieces.save(new Set(scan.files.keys()));

  const unread = scan.files.size - here.size;
  const exchanged = incoming.length - stuck + uploaded.size;
  const left = planned.take.size + planned.send.size - exchanged + unread;
  return { left, more: (exchanged > 0 || unread > 0) && left > stuck, tooBig: scan.tooBig };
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

function portion<T>(all: readonly T[], size: (file: T) => number): T[] {
  const some: T[] = [];
  let bytes = 0;
  for (const file of all) {
    if (some.length === ROUND_FILES || bytes >= ROUND_BYTES) break;
    some.push(file);
    bytes += size(file);
  }
  return some;
}

/**
 * Uploads the files' pieces, and returns the files that the server then has completely. Without `hasSpace` nothing is
 * uploaded, so only files without new pieces are returned.
 */
async function upload(
  { room }: FilesDeps,
  scan: Scan,
  outgoing: [string, Item | null][],
  signal: AbortSignal,
  hasSpace = true,
): Promise<Map<string, Item | null>> {
  const blobs = new Map<string, () => Promise<Uint8Array | null>>();
  const notUploaded = new Set<unknown>();
  for (const [key, file] of outgoing)
    list(file?.value.parts).forEach((part, index) =>
      blobs.set(text(part), async () => {
        const piece = hasSpace ? await readPiece(scan.files.get(key)!, index) : null;
        if (!piece) notUploaded.add(part);
        return piece;
      }),
    );
  await room.upload(blobs, signal);
  return new Map(
    outgoing.filter(([, file]) => !list(file?.value.parts).some((part) => notUploaded.has(part))),
  );
}

/** Sends pieces again that another computer couldn't read, if this one still has their file. */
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

/**
 * Makes one file here match the head: fetches, replaces or removes it. False: not now, because the file is in
 * use or changing.
 */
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
    if (!found || !(await isUnchanged(found))) return false;
    await deps.trash(found.path);
    await removeEmpty(dirname(found.path), folder);
    return true;
  }

  // `inDir` also finds a folder here that spells its accents differently.
  const path = inDir(folder, join(folder, ...parts));
  if (!path) return false;
  await mkdir(dirname(path), { recursive: true });
  const partFile = join(dirname(path), `${ARRIVING}${randomBytes(6).toString('hex')}.tmp`);
  try {
    const pieces = list(value.parts).map(text);
    await receive(deps.room, partFile, pieces, signal);
    const mtime = Number(value.mtime) || deps.now();
    await utimes(partFile, mtime / 1000, mtime / 1000);
    return await inTurn(async () => {
      if (found ? !(await isUnchanged(found)) : await exists(path)) return false;
      if (found && copy) await rename(found.path, await freeName(found.path));
      await rename(partFile, found?.path ?? path);
      const written = await lstat(found?.path ?? path);
      deps.pieces.learn(key, { size: written.size, mtime: written.mtimeMs }, pieces);
      return true;
    });
  } finally {
    await rm(partFile, { force: true });
  }
}

let lastJob: Promise<unknown> = Promise.resolve();

/** Runs one job after the other. Otherwise two files that arrive together could both take the same free name. */
function inTurn<T>(job: () => Promise<T>): Promise<T> {
  const turn = lastJob.then(job);
  lastJob = turn.catch(() => {});
  return turn;
}

async function receive(room: Room, path: string, pieces: string[], signal: AbortSignal): Promise<void> {
  if (pieces.length * PIECE > LARGEST_FILE + PIECE) throw new Trouble('damaged');
  const file = await open(path, 'wx');
  try {
    // On a full disk, `write` may write only a part without an error. `writeFile` fails.
    for (const hash of pieces) await file.writeFile(await room.download(hash, signal));
    await file.sync();
  } finally {
    await file.close();
  }
}

async function isUnchanged({ path, size, mtime }: Found): Promise<boolean> {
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

/** Removes the folders that this leaves empty, such as a model's folder after its last file. */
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
