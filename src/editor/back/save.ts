import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { whileHeld } from '../../base/back/copy_out.js';
import { stopError } from '../../base/back/stopped.js';
import { PlainError } from '../../base/core/plain_error.js';
import { Bridge, type EngineCommand, type EngineReply } from '../../engine/back/api.js';
import {
  addFiles,
  modelNames,
  writeShape,
  type Ask,
  type ModelNames,
  type Solids,
} from '../../models/back/api.js';
import type { SavedPicture, SavedVersion } from '../core/channels.js';
import type { EditOp } from '../core/edit_ops.js';
import { claimVersion, moveIn, sweepSaving } from './versions.js';

const NO_FOLDER =
  "The model's folder isn't where it was. Give it its old name and place again, then save again.";
const NOT_SAVED = "The model couldn't be saved. Check there's free space on the disk, then save again.";

/** The members of an editor session that saving uses. */
interface EditSession {
  dir: string;
  work: string;
  goTo: (base: unknown) => Promise<void>;
  goBack: (base: unknown) => Promise<void>;
  change: (ops: readonly EditOp[], onProgress?: (text: string) => void) => Promise<unknown>;
  cancelled: boolean;
  cutHoles: () => Promise<void>;
  ask: (cmd: EngineCommand, ms?: number) => Promise<EngineReply>;
  send: (cmd: EngineCommand, ms?: number) => Promise<EngineReply>;
}

/**
 * Saves the model as its next version. Call it as one step of the session. If the owner stops it, the model folder
 * stays as it was.
 */
export async function saveVersion(
  session: EditSession,
  base: unknown,
  ops: readonly EditOp[],
  onProgress?: (text: string) => void,
): Promise<SavedVersion> {
  if (!existsSync(session.dir)) throw new PlainError(NO_FOLDER);
  await session.goTo(base);
  if (ops.length > 0)
    try {
      await session.change(ops, onProgress);
    } catch (error) {
      await session.goBack(base);
      throw error;
    }
  await session.cutHoles();
  await sweepSaving(session.dir);

  const written = await writeVersion(session);
  const { version, names, solids } = written;
  try {
    const model = await addFiles(askUnlessStopped(session), session.dir, names, solids);
    const glb = await whileHeld(() => readFile(names.glb));
    throwIfStopped(session);
    return { ...model, version, glb };
  } catch (error) {
    if (session.cancelled) await removeVersion(names);
    throw error;
  }
}

/** Renders the picture of a saved version. This takes longer than saving, so the owner doesn't wait for it. */
export async function takePicture(
  session: Pick<EditSession, 'work' | 'send'>,
  { dir, blend }: SavedVersion['files'],
  version: number,
): Promise<SavedPicture | null> {
  const temporary = join(session.work, 'picture.png');
  const file = join(dir, `preview_v${version}.png`);
  try {
    await session.send(
      { cmd: 'preview', path: temporary, view: 'iso', size: 768, samples: 6, seconds: 3 },
      120_000,
    );
    const png = await readFile(temporary);
    return blend && (await moveIn(temporary, file)) ? { blend, file, png: png.toString('base64') } : null;
  } catch {
    return null;
  }
}

/**
 * Writes a version's files to the work folder and then moves them, so that the model folder never has a half-written
 * file.
 */
async function writeVersion(
  session: EditSession,
): Promise<{ version: number; names: ModelNames; solids: Solids }> {
  let claim = claimVersion(session.dir);
  const tag = join(session.work, `~plm-saving-${randomBytes(4).toString('hex')}-v${claim.n}`);
  const temporary = { blend: `${tag}.blend`, glb: `${tag}.glb`, stl: `${tag}.stl`, mini: `${tag}.mini.stl` };
  try {
    const shape = await writeShape(askUnlessStopped(session), temporary, NOT_SAVED);
    // In the meantime, sync may have brought a version with this number from the owner's other computer.
    while (!(await moveIn(temporary.blend, modelNames(session.dir, claim.n).blend))) {
      claim.release();
      claim = claimVersion(session.dir);
    }
    const names = modelNames(session.dir, claim.n);
    await moveIn(temporary.glb, names.glb);
    if (shape.photos) indexPhotos(names.blend, shape.photos);
    const solids = {
      stl: shape.stl && (await moveIn(temporary.stl, names.stl)),
      mini: shape.mini && (await moveIn(temporary.mini, names.mini)),
    };
    return { version: claim.n, names, solids };
  } finally {
    claim.release();
    for (const path of Object.values(temporary)) await remove(path);
  }
}

/** Returns a function that sends commands to the engine, and throws once the owner has stopped the save. */
function askUnlessStopped(session: EditSession): Ask {
  return async (cmd, ms) => {
    const reply = await session.ask(cmd, ms).catch((error: unknown) => {
      throwIfStopped(session);
      throw error;
    });
    throwIfStopped(session);
    return reply;
  };
}

function throwIfStopped({ cancelled }: EditSession): void {
  if (cancelled) throw stopError();
}

/**
 * Deletes a version's files. The project file goes first: without it, files that can't be deleted don't count as a
 * version.
 */
async function removeVersion(names: ModelNames): Promise<void> {
  for (const path of Object.values(names)) await remove(path);
}

async function remove(path: string): Promise<void> {
  await rm(path, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});
}

function indexPhotos(file: string, names: unknown[]): void {
  try {
    Bridge.onPhotos?.(file, names);
  } catch {
    // The photo index catches up when the model is opened next time.
  }
}
