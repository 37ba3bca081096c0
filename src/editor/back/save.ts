import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { whileHeld } from '../../base/back/copy_out.js';
import { stopError } from '../../base/back/stopped.js';
import { PlainError } from '../../base/core/plain_error.js';
import { list } from '../../base/core/read.js';
import {
  Bridge,
  inTheAir,
  openEdges,
  sceneFaces,
  sceneSize,
  type EngineCommand,
  type EngineReply,
} from '../../engine/back/api.js';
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

  const written = await writeModel(session);
  try {
    return await finish(session, written);
  } catch (error) {
    if (session.cancelled) await takeBack(written.name);
    throw error;
  }
}

/** The model is safe now. What is made here is only missing when it can't be made. */
async function finish(session: EditSession, { version, name, stl, mini }: Written): Promise<SavedVersion> {
  const extra = async (cmd: EngineCommand, ms?: number): Promise<EngineReply | null> => {
    const reply = await session.send(cmd, ms).catch(() => null);
    unlessStopped(session);
    // An engine that died over it leaves half a file.
    if (!reply && typeof cmd.path === 'string') await remove(cmd.path);
    return reply;
  };
  const pieces = await extra({ cmd: 'pieces', path: name('_pieces') });
  const obj = await extra({ cmd: 'obj', path: name('.obj') }, 120_000);
  const check = await extra({ cmd: 'check' });
  const scene = await extra({ cmd: 'scene' });
  const parts = list(pieces?.files).length;
  const glb = await whileHeld(() => readFile(name('.glb')));
  unlessStopped(session);
  return {
    version,
    pieces: parts > 0 ? { dir: name('_pieces'), count: parts } : null,
    files: {
      dir: session.dir,
      blend: name('.blend'),
      glb: name('.glb'),
      stl: stl ? name('.stl') : null,
      ...(mini && { mini: name('_mini.stl') }),
      obj: obj && existsSync(name('.obj')) ? name('.obj') : null,
      preview: null,
    },
    glb,
    preview: null,
    size: sceneSize(scene),
    faces: sceneFaces(scene),
    openEdges: openEdges(check),
    inTheAir: inTheAir(check),
  };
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

type Name = (ending: string) => string;

interface Written {
  version: number;
  name: Name;
  stl: boolean;
  mini: boolean;
}

/** Everything is written aside first: no file in the model folder is ever half a model. */
async function writeModel(session: EditSession): Promise<Written> {
  let claim = claimVersion(session.dir);
  const tag = `~plm-saving-${randomBytes(4).toString('hex')}-v${claim.n}`;
  const aside = (ending: string) => join(session.work, tag + ending);
  const name: Name = (ending) => join(session.dir, `model_v${claim.n}${ending}`);
  try {
    const blend = await session.send({ cmd: 'blend', path: aside('.blend') });
    await session.send({ cmd: 'glb', path: aside('.glb') });
    const stl = await session.ask({ cmd: 'stl', path: aside('.stl') });
    const mini = await session.send({ cmd: 'stl', path: aside('.mini.stl'), mini: true }).catch(() => null);
    unlessStopped(session);
    if (!existsSync(aside('.blend')) || !existsSync(aside('.glb'))) throw new PlainError(NOT_SAVED);

    // The owner's other computer may have brought a version of that number meanwhile.
    while (!(await moveIn(aside('.blend'), name('.blend')))) {
      claim.release();
      claim = claimVersion(session.dir);
    }
    await moveIn(aside('.glb'), name('.glb'));
    if (Array.isArray(blend.photos)) tellPhotos(name('.blend'), blend.photos);
    const move = async (made: boolean, from: string, to: string) =>
      made && existsSync(aside(from)) && (await moveIn(aside(from), name(to)));
    return {
      version: claim.n,
      name,
      stl: await move(stl.ok, '.stl', '.stl'),
      mini: await move(mini !== null, '.mini.stl', '_mini.stl'),
    };
  } finally {
    claim.release();
    for (const ending of ['.blend', '.glb', '.stl', '.mini.stl']) await remove(aside(ending));
  }
}

function unlessStopped({ cancelled }: EditSession): void {
  if (cancelled) throw stopError();
}

/** The project file goes first: without it the rest is no version. */
async function takeBack(name: Name): Promise<void> {
  for (const ending of ['.blend', '.glb', '.stl', '_mini.stl', '.obj', '.mtl', '_pieces'])
    await remove(name(ending));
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
