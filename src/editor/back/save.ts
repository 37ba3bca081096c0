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

/** What saving needs of the open editor session. */
interface EditSession {
  dir: string;
  work: string;
  goTo: (base: unknown) => Promise<void>;
  goBack: (base: unknown) => Promise<void>;
  change: (ops: readonly EditOp[], onProgress?: (text: string) => void) => Promise<unknown>;
  /** Set when the owner stopped the save. */
  cancelled: boolean;
  cutHoles: () => Promise<void>;
  ask: (cmd: EngineCommand, ms?: number) => Promise<EngineReply>;
  send: (cmd: EngineCommand, ms?: number) => Promise<EngineReply>;
}

/** Runs as one step of the session. Stopped at any moment, it leaves the model folder as it was. */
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
    const model = await addFiles(asker(session), session.dir, names, solids);
    const glb = await whileHeld(() => readFile(names.glb));
    unlessStopped(session);
    return { ...model, version, glb };
  } catch (error) {
    if (session.cancelled) await takeBack(names);
    throw error;
  }
}

/** The picture of the version just saved. Nobody waits for it: it takes longer than all the rest. */
export async function takePicture(
  session: Pick<EditSession, 'work' | 'send'>,
  { dir, blend }: SavedVersion['files'],
  version: number,
): Promise<SavedPicture | null> {
  const aside = join(session.work, 'picture.png');
  const file = join(dir, `preview_v${version}.png`);
  try {
    await session.send(
      { cmd: 'preview', path: aside, view: 'iso', size: 768, samples: 6, seconds: 3 },
      120_000,
    );
    const png = await readFile(aside);
    return blend && (await moveIn(aside, file)) ? { blend, file, png: png.toString('base64') } : null;
  } catch {
    return null;
  }
}

/** Everything is written aside first: no file in the model folder is ever half a model. */
async function writeVersion(
  session: EditSession,
): Promise<{ version: number; names: ModelNames; solids: Solids }> {
  let claim = claimVersion(session.dir);
  const tag = join(session.work, `~plm-saving-${randomBytes(4).toString('hex')}-v${claim.n}`);
  const aside = { blend: `${tag}.blend`, glb: `${tag}.glb`, stl: `${tag}.stl`, mini: `${tag}.mini.stl` };
  try {
    const made = await writeShape(asker(session), aside, NOT_SAVED);
    // The owner's other computer may have brought a version of that number meanwhile.
    while (!(await moveIn(aside.blend, modelNames(session.dir, claim.n).blend))) {
      claim.release();
      claim = claimVersion(session.dir);
    }
    const names = modelNames(session.dir, claim.n);
    await moveIn(aside.glb, names.glb);
    if (made.photos) tellPhotos(names.blend, made.photos);
    const solids = {
      stl: made.stl && (await moveIn(aside.stl, names.stl)),
      mini: made.mini && (await moveIn(aside.mini, names.mini)),
    };
    return { version: claim.n, names, solids };
  } finally {
    claim.release();
    for (const path of Object.values(aside)) await remove(path);
  }
}

/** Asks the session's engine until the owner stops the save. */
function asker(session: EditSession): Ask {
  return async (cmd, ms) => {
    const reply = await session.ask(cmd, ms).catch((error: unknown) => {
      unlessStopped(session);
      throw error;
    });
    unlessStopped(session);
    return reply;
  };
}

function unlessStopped({ cancelled }: EditSession): void {
  if (cancelled) throw stopError();
}

/** The project file goes first: without it the rest is no version. */
async function takeBack(names: ModelNames): Promise<void> {
  for (const path of Object.values(names)) await remove(path);
}

async function remove(path: string): Promise<void> {
  await rm(path, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});
}

function tellPhotos(file: string, names: unknown[]): void {
  try {
    Bridge.onPhotos?.(file, names);
  } catch {
    // The index of photos is made up for at the model's next opening.
  }
}
