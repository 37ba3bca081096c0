import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { extname } from 'node:path';
import { answerPage, type ModuleContext } from '../../base/back/context.js';
import { copyOut } from '../../base/back/copy_out.js';
import { proposed } from '../../base/back/dialog_place.js';
import { failure, plain, userErr } from '../../base/back/plain_errors.js';
import { fields, list, text } from '../../base/core/read.js';
import type { Failure } from '../../base/core/result.js';
import { whyMissing } from '../../sync/back/api.js';
import { MODEL_FILES } from '../core/channels.js';
import { foundModels, nameModel } from './found.js';
import { registerImports } from './imports.js';
import { registerPhotos } from './libphoto.js';
import { copyName } from './title.js';

/**
 * File types that are opened in the system's program for them. Any other file, such as a script, is only shown in its
 * folder.
 */
const MODEL_OPEN = new Set(
  'stl 3mf obj glb gltf ply fbx step stp usdz png jpg jpeg webp gif svg dxf pdf mp4 gcode bgcode txt csv html zip'.split(
    ' ',
  ),
);

const gone = (path: unknown, what: string): Failure => ({
  ok: false,
  error: whyMissing(path, `${what} is no longer there.`),
});

type Context = Pick<
  ModuleContext,
  'handle' | 'inModels' | 'MODELS_DIR' | 'shell' | 'dialogs' | 'app' | 'log'
>;

export function register(ctx: ModuleContext): void {
  registerFiles(ctx);
  registerImports(ctx);
  registerPhotos(ctx);
}

/** Lets the page open, copy and display a model's files. The page passes paths that it got from earlier calls. */
export function registerFiles(ctx: Context): void {
  const find = (path: unknown, kind = '') => {
    const file = ctx.inModels(path);
    return file && (!kind || kindOf(file) === kind) && existsSync(file) ? file : null;
  };

  // If the Documents folder is missing, every call throws. Return that as an error that the owner can read.
  const handle: typeof ctx.handle = (channel, answer) =>
    ctx.handle(channel, async (...asked) => {
      try {
        return await answer(...asked);
      } catch (error) {
        return failure(ctx.log, channel, error);
      }
    });

  answerPage({ handle }, MODEL_FILES, {
    async open(path, how) {
      const file = find(path);
      if (!file) return gone(path, 'That file');
      try {
        if (how === 'folder' || !MODEL_OPEN.has(kindOf(file))) ctx.shell.showInFolder(file);
        else await ctx.shell.openPath(file);
        return { ok: true };
      } catch (error) {
        ctx.log('3d:open', error);
        return { ok: false, error: plain(error) };
      }
    },
    async save(path) {
      const file = find(path);
      if (!file) return gone(path, 'That file');
      const kind = kindOf(file);
      const target = await ctx.dialogs.saveFile({
        path: proposed(ctx.app, 'desktop', copyName(file)),
        filters: [{ name: kind.toUpperCase(), extensions: [kind] }],
      });
      if (!target) return { ok: false };
      try {
        await copyOut(file, target);
        return { ok: true, path: target };
      } catch (error) {
        const sorry = "The file couldn't be saved. Pick another folder and try again.";
        return { ok: false, error: userErr(ctx.log, '3d:save', error, sorry, 'that folder') };
      }
    },
    async load(path) {
      const file = find(path, 'glb');
      if (!file) return gone(path, 'The model file');
      return { ok: true, glb: await readFile(file) };
    },
    async image(path) {
      const file = find(path, 'png');
      if (!file) return gone(path, 'That picture');
      return { ok: true, data: await readFile(file, 'base64') };
    },
    async name(models) {
      for (const { dir, name } of list(models).map(fields)) {
        const folder = ctx.inModels(dir);
        if (folder) await nameModel(folder, text(name));
      }
    },
    found: async () => ({ ok: true, models: await foundModels(ctx.MODELS_DIR()) }),
  });
}

const kindOf = (file: string) => extname(file).slice(1).toLowerCase();
