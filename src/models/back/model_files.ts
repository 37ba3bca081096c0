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

/** A refusal resolves; an engine that has died or was stopped fails. */
export type Ask = (cmd: EngineCommand, ms?: number) => Promise<EngineReply>;

/** Where the files of a model's version lie. */
export type ModelNames = ReturnType<typeof modelNames>;

/** Version 1 is the model as first made. */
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

/** The folder with an STL for each piece of the model whose file it is. */
export function piecesBeside(file: string): string {
  const { dir, name } = parse(file);
  return join(dir, name === 'model' ? 'pieces' : `${name}_pieces`);
}

interface Wishes {
  /** What the owner reads when the engine can't say why it wrote no model. */
  sorry?: string;
  /** Every part gets an STL of its own, not only those that were cut. */
  everyPart?: boolean;
  /** Width of the picture in pixels; without it there is none. */
  picture?: number;
}

export interface WrittenModel extends ModelResult {
  /** The folder with an STL for each piece. */
  pieces: { dir: string; count: number } | null;
}

/** All files of the model that the engine holds, whoever made it. Only the project and what the view shows have to be. */
export async function writeModel(
  ask: Ask,
  dir: ModelFolder,
  { sorry, ...more }: Wishes = {},
): Promise<WrittenModel> {
  const names = modelNames(dir);
  const solids = await writeShape(ask, names, sorry);
  return addFiles(ask, dir, names, solids, more);
}

type Shape = Pick<ModelNames, 'blend' | 'glb' | 'stl' | 'mini'>;
/** Which of them there are. */
export type Solids = Record<'stl' | 'mini', boolean>;
type Written = Solids & { photos?: unknown[] };

/** The first half: what makes it a model. */
export async function writeShape(ask: Ask, names: Shape, sorry?: string): Promise<Written> {
  const need = async (cmd: 'blend' | 'glb') => {
    const reply = await ask({ cmd, path: names[cmd] }, 5 * MINUTE);
    if (!reply.ok || !existsSync(names[cmd])) throw new Refusal(reply, sorry);
    return reply;
  };
  const { photos } = await need('blend');
  // The engine puts the file's last version aside.
  await rm(`${names.blend}1`, { force: true }).catch(() => {});
  await need('glb');
  const stl = await ask({ cmd: 'stl', path: names.stl }, 5 * MINUTE);
  if (!stl.ok) await dropHalf(names.stl);
  const mini = await extra(ask, { cmd: 'stl', path: names.mini, mini: true });
  return {
    stl: stl.ok && existsSync(names.stl),
    mini: mini !== null && existsSync(names.mini),
    ...(Array.isArray(photos) && { photos }),
  };
}

/** The second half, which is only missing where it can't be made. */
export async function addFiles(
  ask: Ask,
  dir: ModelFolder,
  names: ModelNames,
  { stl, mini }: Solids,
  { everyPart = false, picture }: Omit<Wishes, 'sorry'> = {},
): Promise<WrittenModel> {
  // The largest files, while the engine writes the others.
  const shape = onDisk([names.blend, names.glb, names.stl, names.mini]);
  const scene = await extra(ask, { cmd: 'scene' });
  const preview =
    picture &&
    (await extra(ask, { cmd: 'preview', path: names.preview, view: 'iso', size: picture }, 5 * MINUTE)) &&
    (await readFile(names.preview, 'base64').catch(() => null));
  const colored = await extra(ask, { cmd: 'obj', path: names.obj, plain: false }, 2 * MINUTE);
  const split = await extra(ask, { cmd: 'pieces', path: names.pieces, every: everyPart });
  const prints = await extra(ask, { cmd: 'plates', path: names.plates }, 5 * MINUTE);
  const plates = list(prints?.files).map((file) => ({ stl: join(names.plates, text(file)) }));
  const check = await extra(ask, { cmd: 'check' }, 2 * MINUTE);
  const pieces = list(split?.files).map((file) => join(names.pieces, text(file)));
  const loose = inTheAir(check);
  await onDisk([names.obj, names.mtl, names.preview, ...pieces, ...plates.map(({ stl: file }) => file)]);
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
 * The owner is told that they are saved, and the editor lets go of its own copy. One by one: a slow disk would hold up
 * whatever else Pelmora reads.
 */
async function onDisk(files: string[]): Promise<void> {
  for (const file of files) await flush(file).catch(() => {});
}

async function extra(ask: Ask, cmd: EngineCommand, ms?: number): Promise<EngineReply | null> {
  const reply = await ask(cmd, ms).catch((error: unknown) => {
    if (wasStopped(error)) throw error;
    return null;
  });
  if (reply?.ok) return reply;
  if (typeof cmd.path === 'string') await dropHalf(cmd.path);
  return null;
}

/** An engine that died over a file, or filled the disk with it, leaves half of it. */
async function dropHalf(path: string): Promise<void> {
  await rm(path, { recursive: true, force: true }).catch(() => {});
}
