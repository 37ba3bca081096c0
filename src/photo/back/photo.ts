import { dirname } from 'node:path';
import { existsSync } from 'node:fs';
import { answerSafely, type ModuleContext } from '../../base/back/context.js';
import { fields } from '../../base/core/read.js';
import type { Failure } from '../../base/core/result.js';
import type { DesktopHost } from '../../desktop/back/api.js';
import type { PhotoCalls, PhotoPlan } from '../core/channels.js';
import { plainError, type Flags } from './errors.js';
import { photosFor, type PhotoOptions } from './for_others.js';
import { make as makeFor, preclean as precleanFor, wanted, type PhotoBatch } from './makers.js';
import { PhotoAi, type Task } from './photo_ai.js';
import { PickedFolders } from './picked_folders.js';

/** The makers that use the photo AI. Image to SVG can use it to sharpen a small picture first. */
const TASKS: Record<string, Task> = {
  photo_studio: 'cutout',
  photo_enlarge: 'enlarge',
  image_svg: 'enlarge',
};
const MB = 1_000_000;

const SCHEME = 'plm-ai';

let origin = '';

/** Registers the URL scheme of the hidden page. This is only possible while the desktop starts. */
export function registerScheme(host: Pick<DesktopHost, 'privateScheme'>): void {
  origin = host.privateScheme(SCHEME);
}

interface Started {
  ai: PhotoAi;
  folders: PickedFolders;
  photos: ReturnType<typeof photosFor>;
}
let started: Started | undefined;

function tools(): Started {
  if (!started) throw plainError("The photo tools aren't ready yet. Try again in a moment.");
  return started;
}

type After<F> = F extends (ai: PhotoAi, ...rest: infer R) => infer A ? (...rest: R) => A : never;

/** These call makers.ts with the photo AI that was started in `register`. */
export const make: After<typeof makeFor> = async (...rest) => makeFor(tools().ai, ...rest);
export const preclean: After<typeof precleanFor> = async (...rest) => precleanFor(tools().ai, ...rest);
export const batchFor = (token: unknown): PhotoBatch | null => started?.folders.find(token) ?? null;
export const available = (): { cutout: boolean; enlarge: boolean } => tools().ai.available();
export const photoCutout = async (picture: string, options?: PhotoOptions): Promise<string> =>
  tools().photos.cutout(picture, options);
export const photoEnlarge = async (picture: string, options?: PhotoOptions): Promise<string> =>
  tools().photos.enlarge(picture, options);

export function register(
  ctx: Pick<
    ModuleContext,
    | 'app'
    | 'DATA'
    | 'dialogs'
    | 'handle'
    | 'inModels'
    | 'jobDir'
    | 'log'
    | 'onPageReset'
    | 'readJSON'
    | 'writeJSON'
  >,
): void {
  const ai = new PhotoAi(ctx, origin);
  const folders = new PickedFolders();
  const photos = photosFor(ai, ctx.jobDir);
  started = { ai, folders, photos };
  ctx.onPageReset(() => ai.close());
  ctx.app.onWillQuit(() => ai.close());

  answerSafely<PhotoCalls>(
    ctx,
    'photo',
    {
      plan: async (maker, values) => ({ ok: true, ...(await plan(ai, maker, fields(values))) }),
      async pick_folder() {
        const [folder] = await ctx.dialogs.openFile({
          title: 'Pick the folder with your product photos',
          folder: true,
        });
        return folder === undefined ? { ok: false } : { ok: true, ...folders.add(folder) };
      },
      avail: () => ({ ok: true, ...ai.available() }),
      async cutout(path, options) {
        const picture = ctx.inModels(path);
        if (!picture || !existsSync(picture)) throw plainError("That picture isn't in your Models folder.");
        const { background, size, shadow, allowDownload } = fields(options);
        let notice: string | undefined;
        const made = await photos.cutout(picture, {
          background: background === 'color' ? 'white' : background,
          size,
          shadow,
          allowDownload: allowDownload === true,
          outDir: dirname(picture),
          onNotice: (text) => (notice = text),
        });
        return { ok: true, path: made, notice };
      },
      forget_downloads: async () => ({ ok: await ai.forget() }) as { ok: true } | Failure,
    },
    { more: flagsOf },
  );
}

function flagsOf(error: unknown): Pick<Flags, 'needsDownload' | 'notAvailable'> {
  const { needsDownload, notAvailable } = (error ?? {}) as Flags;
  return { ...(needsDownload && { needsDownload }), ...(notAvailable && { notAvailable }) };
}

async function plan(ai: PhotoAi, maker: unknown, values: Record<string, unknown>): Promise<PhotoPlan> {
  const task = Object.hasOwn(TASKS, String(maker)) ? TASKS[String(maker)] : undefined;
  if (!task) throw plainError("That maker doesn't use the photo AI.");
  const { env, model, ids, ready, mb, bestCutout, bestEnlarge } = await ai.choose(task, wanted(values));
  const { packs } = ai;
  return {
    task,
    available: model !== null,
    ready,
    mb,
    parts: ids
      .filter((id) => !packs.installed(id))
      .map((id) => ({ label: ai.label(id), mb: Math.max(1, Math.round(packs.bytesOf(id) / MB)) })),
    model: model ? ai.label(model) : '',
    webgpu: env.webgpu === true,
    cores: env.cores ?? 1,
    bestCutout,
    bestEnlarge,
  };
}
