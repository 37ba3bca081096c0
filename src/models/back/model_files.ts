import { existsSync } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { flush } from '../../base/back/copy_out.js';
import { wasStopped } from '../../base/back/stopped.js';
import { list, text } from '../../base/core/read.js';
import {
  inTheAir,
  openEdges,
  Refusal,
  sceneFaces,
  sceneSize,
  type EngineCommand,
  type EngineReply,
} from '../../engine/back/api.js';
import type { ModelFolder, ModelResult } from '../core/model.js';

const MINUTE = 60_000;

/** Sends a command to the engine. Resolves even if the engine refuses it. Rejects if the engine dies or is stopped. */
export type Ask = (cmd: EngineCommand, ms?: number) => Promise<EngineReply>;

/** The paths of all files of one version of a model. */
export type ModelNames = ReturnType<typeof modelNames>;

/** Version 1 is the model as it was first made. */
export function modelNames(dir: ModelFolder, version = 1) {
  const v = version > 1 ? `_v${version}` : '';
  const name = (ending: string) => join(dir, `model${v}${ending}`);
  return {
    blend: name('.blend'),
    glb: name('.glb'),
    stl: name('.stl'),
    mini: name('_mini.stl'),
    obj: name('.obj'),
    mtl: name('.mtl'),
    pieces: piecesBeside(name('.stl')),
    plates: name('_plates'),
    preview: join(dir, `preview${v}.png`),
  };
}

/** Returns the folder for the pieces of a cut model. `file` is any file of that version. */
export function piecesBeside(file: string): string {
  const { dir, name } = parse(file);
  return join(dir, name === 'model' ? 'pieces' : `${name}_pieces`);
}

interface SaveOptions {
  /** What the owner reads if the model can't be saved and the engine doesn't say why. */
  sorry?: string;
  /** Save an STL of every part, not only of those that were cut. */
  everyPart?: boolean;
  /** The width of the picture in pixels. Left out means no picture. */
  picture?: number;
}

export interface WrittenModel extends ModelResult {
  /** The folder with an STL for each piece. */
  pieces: { dir: string; count: number } | null;
}

/**
 * Saves all files of the model that is open in the engine. Throws only if the project file or the GLB can't be saved.
 */
export async function writeModel(
  ask: Ask,
  dir: ModelFolder,
  { sorry, ...more }: SaveOptions = {},
): Promise<WrittenModel> {
  const names = modelNames(dir);
  const solids = await writeShape(ask, names, sorry);
  return addFiles(ask, dir, names, solids, more);
}

type Shape = Pick<ModelNames, 'blend' | 'glb' | 'stl' | 'mini'>;
/** Whether these files were written. */
export type Solids = Record<'stl' | 'mini', boolean>;
type Written = Solids & { photos?: unknown[] };

/** Writes the files with the model's shape. Throws if the project file or the GLB can't be written. */
export async function writeShape(ask: Ask, names: Shape, sorry?: string): Promise<Written> {
  const need = async (cmd: 'blend' | 'glb') => {
    const reply = await ask({ cmd, path: names[cmd] }, 5 * MINUTE);
    if (!reply.ok || !existsSync(names[cmd])) throw new Refusal(reply, sorry);
    return reply;
  };
  const { photos } = await need('blend');
  // The engine has renamed the previous file to .blend1.
  await rm(`${names.blend}1`, { force: true }).catch(() => {});
  await need('glb');
  const stl = await ask({ cmd: 'stl', path: names.stl }, 5 * MINUTE);
  if (!stl.ok) await deletePartial(names.stl);
  const mini = await tryToAsk(ask, { cmd: 'stl', path: names.mini, mini: true });
  return {
    stl: stl.ok && existsSync(names.stl),
    mini: mini !== null && existsSync(names.mini),
    ...(Array.isArray(photos) && { photos }),
  };
}

/** Writes all other files of the model. Leaves out those that can't be written. */
export async function addFiles(
  ask: Ask,
  dir: ModelFolder,
  names: ModelNames,
  { stl, mini }: Solids,
  { everyPart = false, picture }: Omit<SaveOptions, 'sorry'> = {},
): Promise<WrittenModel> {
  // Flush the largest files to the disk while the engine writes the others.
  const shape = flushAll([names.blend, names.glb, names.stl, names.mini]);
  const scene = await tryToAsk(ask, { cmd: 'scene' });
  const preview =
    picture &&
    (await tryToAsk(ask, { cmd: 'preview', path: names.preview, view: 'iso', size: picture }, 5 * MINUTE)) &&
    (await readFile(names.preview, 'base64').catch(() => null));
  const colored = await tryToAsk(ask, { cmd: 'obj', path: names.obj, plain: false }, 2 * MINUTE);
  const split = await tryToAsk(ask, { cmd: 'pieces', path: names.pieces, every: everyPart });
  const prints = await tryToAsk(ask, { cmd: 'plates', path: names.plates }, 5 * MINUTE);
  const plates = list(prints?.files).map((file) => ({ stl: join(names.plates, text(file)) }));
  const check = await tryToAsk(ask, { cmd: 'check' }, 2 * MINUTE);
  const pieces = list(split?.files).map((file) => join(names.pieces, text(file)));
  const loose = inTheAir(check);
  await flushAll([names.obj, names.mtl, names.preview, ...pieces, ...plates.map(({ stl: file }) => file)]);
  await shape;
  return {
    files: {
      dir,
      blend: names.blend,
      glb: names.glb,
      stl: stl ? names.stl : null,
      ...(mini && { mini: names.mini }),
      obj: colored && existsSync(names.obj) ? names.obj : null,
      preview: preview ? names.preview : null,
      ...(plates.length > 1 && { plates }),
    },
    pieces: pieces.length > 0 ? { dir: names.pieces, count: pieces.length } : null,
    preview: preview || null,
    size: sceneSize(scene),
    faces: sceneFaces(scene),
    openEdges: openEdges(check),
    inTheAir: loose,
  };
}

/**
 * Flushes files to the disk, because the owner is told that they are saved, and the editor deletes its own copy. They
 * are flushed one by one, so that a slow disk doesn't hold up everything else that Pelmora reads.
 */
async function flushAll(files: string[]): Promise<void> {
  for (const file of files) await flush(file).catch(() => {});
}

async function tryToAsk(ask: Ask, cmd: EngineCommand, ms?: number): Promise<EngineReply | null> {
  const reply = await ask(cmd, ms).catch((error: unknown) => {
    if (wasStopped(error)) throw error;
    return null;
  });
  if (reply?.ok) return reply;
  if (typeof cmd.path === 'string') await deletePartial(cmd.path);
  return null;
}

/** Deletes a file that may be incomplete, because the engine has died or the disk is full. */
async function deletePartial(path: string): Promise<void> {
  await rm(path, { recursive: true, force: true }).catch(() => {});
}
