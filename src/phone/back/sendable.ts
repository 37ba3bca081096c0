/*
 * Turns a page request into the bytes to send and the details announced with them. The exported
 * request functions differ in where they start: a path in the Models or Pictures folder, a saved
 * project, a snapshot of the open model, or a file made from that model. Finished files go through
 * prepare, project files through lightCopy. Both routes build the details with the same helpers,
 * which check or clean the title, thumbnail and source that the request gives and fall back to
 * values of their own.
 */
import { existsSync } from 'node:fs';
import { readdir, readFile, stat } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import type { ModuleContext } from '../../base/back/context.js';
import { isFile } from '../../base/back/is_file.js';
import { list, text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { PlainError } from '../../base/core/plain_error.js';
import { modelNow, onModel, sessionOf } from '../../editor/back/api.js';
import { modelFolder, titleOf } from '../../models/back/api.js';
import { whyMissing } from '../../sync/back/api.js';
import { FILE_KINDS, phoneKind } from '../core/file_kinds.js';
import { MAX_FILE, TOO_BIG, type FileAbout } from './files.js';
import { glbInfo, glbPhoneReady } from './glb.js';
import { lightCopy, type Job } from './light_copy.js';

/**
 * Finds the files that the page asks to send, and prepares them for the phone. The page could name any path, so each
 * one is checked here.
 */

export type SendContext = Pick<
  ModuleContext,
  'inModels' | 'inPictures' | 'app' | 'ensureEngine' | 'edits' | 'log' | 'MODELS_DIR'
>;
export interface Ready {
  bytes: Buffer;
  about: FileAbout;
}

const MINUTE = 60_000;
const MOST_EDITS = 400;
const GONE = 'That file is no longer there.';

const endingOf = (path: string) => extname(path).slice(1).toLowerCase();

export async function fileOf(ctx: SendContext, job: Job, request: Fields): Promise<Ready> {
  // A path that neither folder check accepts gets the same error as a missing file.
  const path = ctx.inModels(request.path) ?? pictureAt(ctx, request.path);
  if (!path || !existsSync(path)) throw new PlainError(whyMissing(request.path, GONE));
  return prepare(ctx, job, path, request);
}

export async function modelOf(ctx: SendContext, job: Job, request: Fields): Promise<Ready> {
  const path = ctx.inModels(request.blend);
  if (!path || endingOf(path) !== 'blend' || !isFile(path))
    throw new PlainError(
      whyMissing(request.blend, "The model's project file is missing, so it can't be sent."),
    );
  const src = request.src === 'studio' ? 'studio' : 'models';
  const bytes = await lightCopy(ctx, job, path);
  return { bytes, about: await modelAbout(bytes, path, { ...request, src }) };
}

/** The model as it is on screen, including changes that the engine hasn't applied yet. */
export async function editOf(ctx: SendContext, job: Job, request: Fields): Promise<Ready> {
  const ops = list(request.ops);
  if (ops.length > MOST_EDITS) throw new PlainError("That step isn't available anymore.");
  const model = modelNow(ctx, request.sid, request.base, ops);
  const { session } = model;
  job.showProgress('Getting the model ready', 2);
  const copy = join(job.work, 'model.blend');
  // The snapshot goes into the job's work folder, so the light copy is made from the state on
  // screen and the saved project isn't its source.
  await onModel(model, () => session.send({ cmd: 'edit_snapshot', path: copy }, 2 * MINUTE));
  job.run.check();
  const bytes = await lightCopy(ctx, job, copy);
  // The title is settled here from session.src. Left to modelAbout, a missing title would be
  // derived from the path of the work folder.
  const about = { title: titleFor(request, session.src), thumb: request.thumb, src: 'workshop' };
  return { bytes, about: await modelAbout(bytes, copy, about) };
}

/** A photo, video or game file that was made from the open model. */
export async function motionFileOf(ctx: SendContext, job: Job, request: Fields): Promise<Ready> {
  const session = sessionOf(ctx, request.sid);
  const [sub, name] = [text(request.sub), text(request.name)];
  // join would resolve separators in the name, so a name with a slash or backslash is rejected
  // before a path is built.
  const isFileName = name !== '' && name.length <= 200 && !/[\\/]/.test(name) && basename(name) === name;
  const path =
    /^(photos|videos|game)$/.test(sub) && isFileName ? ctx.inModels(join(session.dir, sub, name)) : null;
  if (!path || !existsSync(path)) throw new PlainError(GONE);
  // The request is rebuilt here, so a uid or src that the page gave is dropped.
  return prepare(ctx, job, path, { title: request.title, thumb: request.thumb, src: 'motion' });
}

function pictureAt(ctx: SendContext, path: unknown): string | null {
  return /\.(png|jpe?g|webp)$/i.test(text(path)) ? ctx.inPictures(path) : null;
}

async function prepare(ctx: SendContext, job: Job, path: string, request: Fields): Promise<Ready> {
  const ending = endingOf(path);
  const kind = phoneKind(path);
  // Files that begin with "~plm-" are still being written.
  if (!kind || /^~plm-/i.test(basename(path)))
    throw new PlainError('Only pictures, videos and 3D models can be sent to your phone.');
  if (!isFile(path)) throw new PlainError(GONE);
  // The size is read before the content, so this method doesn't load a file that is over the
  // limit.
  const fits = (await stat(path)).size <= MAX_FILE;
  if (kind.kind === 'model') {
    // A model that is too big or fails the check isn't refused at once: a light copy from its
    // project file takes its place. Pictures and videos over the limit are refused.
    const bytes = fits ? await readFile(path) : null;
    const check = bytes && glbPhoneReady(bytes);
    if (bytes && check?.ok) return { bytes, about: await modelAbout(bytes, path, request) };
    ctx.log('phone send', 'glb needs a light copy:', check && !check.ok ? check.why : 'too big');
    const copy = await lightCopy(ctx, job, await projectOf(ctx, path));
    return { bytes: copy, about: await modelAbout(copy, path, request) };
  }
  if (!fits) throw new PlainError(TOO_BIG);
  const bytes = await readFile(path);
  const thumb = givenThumb(request) ?? (kind.kind === 'image' ? await smallPicture(bytes) : null);
  return {
    bytes,
    about: {
      ...commonFields(request, path, ending),
      kind: kind.kind,
      mime: kind.mime,
      mm: null,
      tris: null,
      thumb,
    },
  };
}

/**
 * Returns the newest project file in the model file's own folder. Other folders aren't searched, because a game file
 * may differ from the saved model.
 */
async function projectOf({ inModels }: SendContext, glb: string): Promise<string> {
  const dir = dirname(glb);
  // model.blend counts as version 1 and model_v12.blend as 12; other names are dropped. Comparing
  // numbers puts 12 ahead of 9, which comparing names would not.
  const versions = (inModels(dir) ? await readdir(dir) : []).flatMap((name) => {
    const found = /^model(?:_v(\d+))?\.blend$/i.exec(name);
    return found ? [{ name, version: Number(found[1] ?? 1) }] : [];
  });
  const newest = versions.sort((a, b) => b.version - a.version)[0];
  if (newest) return join(dir, newest.name);
  throw new PlainError(
    /^game$/i.test(basename(dir))
      ? 'This version is too detailed for the phone. Send the Light version.'
      : "This model is too detailed for the phone, and its project file is missing, so a lighter copy can't be made.",
  );
}

async function modelAbout(bytes: Buffer, path: string, request: Fields): Promise<FileAbout> {
  // The type is glb even when path ends in .blend, because path only supplies the title and the
  // preview, while bytes is what gets sent.
  const { kind, mime } = FILE_KINDS.glb!;
  const thumb = givenThumb(request) ?? (await previewOf(path));
  return { ...commonFields(request, path, 'glb'), kind, mime, ...glbInfo(bytes), thumb };
}

async function previewOf(path: string): Promise<string | null> {
  // The version suffix carries over: model_v3.glb looks for preview_v3.png in its folder, and
  // model.blend for preview.png.
  const found = /^model(_v\d+)?\.(?:glb|blend)$/i.exec(basename(path));
  const preview = found && join(dirname(path), `preview${found[1] ?? ''}.png`);
  return preview && isFile(preview) ? smallPicture(await readFile(preview)) : null;
}

const SOURCES = ['models', 'studio', 'motion', 'workshop'] as const;

function commonFields(
  request: Fields,
  path: string,
  ending: string,
): Pick<FileAbout, 'name' | 'title' | 'src' | 'uid'> {
  const title = titleFor(request, path);
  // A uid that doesn't fit the pattern below is left out without an error, and an unknown src
  // becomes models.
  const uid = text(request.uid);
  return {
    name: `${safeName(title)}.${ending === 'jpeg' ? 'jpg' : ending}`,
    title,
    src: SOURCES.find((source) => source === request.src) ?? 'models',
    ...(/^[\w-]{1,40}$/.test(uid) && { uid }),
  };
}

/**
 * Turns "Box <1>" into "Box 1". Runs of spaces are collapsed after the replacement, so removed
 * characters leave no double gaps, and the cut to 80 characters comes last.
 */
export function cleanTitle(title: unknown): string {
  return text(title)
    .replace(/[\u0000-\u001f<>]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 80);
}

function titleFor({ title }: Fields, path: string): string {
  return cleanTitle(title) || cleanTitle(titleOf(modelFolder(path)).replace(/[-_]+/g, ' '));
}

function safeName(title: string): string {
  // Dots go too, so the only dot in the file name is the one before the ending: "v1.2" becomes "v1
  // 2". A title made only of such characters gets the fixed name below.
  const name = title
    .replace(/[\\/:*?"|.]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();
  return name.slice(0, 70) || 'Pelmora';
}

function givenThumb({ thumb }: Fields): string | null {
  const dataUrl = text(thumb);
  // The limit leaves room for a thumbnail as large as smallPicture makes: 60,000 bytes become
  // 80,000 base64 characters, plus 23 for the prefix.
  return dataUrl.length <= 82_000 && /^data:image\/jpeg;base64,[\w+/]+=*$/.test(dataUrl) ? dataUrl : null;
}

const QUALITIES = [72, 55, 40];

async function smallPicture(bytes: Buffer): Promise<string | null> {
  try {
    // Imported only when needed, because it would slow down the start.
    const { default: sharp } = await import('sharp');
    const small = sharp(bytes)
      .autoOrient()
      .resize({ width: 320, height: 320, fit: 'inside', withoutEnlargement: true })
      .flatten({ background: '#ffffff' });
    // Each pass encodes a fresh clone at a lower quality until the JPEG has at most 60,000 bytes.
    // If quality 40 is still larger, the result is null, as it is when sharp fails.
    for (const quality of QUALITIES) {
      const jpeg = await small.clone().jpeg({ quality }).toBuffer();
      if (jpeg.length <= 60_000) return `data:image/jpeg;base64,${jpeg.toString('base64')}`;
    }
  } catch {
    // The file is sent without a small picture.
  }
  return null;
}
