import { existsSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { basename, dirname, extname } from 'node:path';
import type { ModuleContext } from '../../base/back/context.js';
import { inDir } from '../../base/back/in_dir.js';
import { isFile } from '../../base/back/is_file.js';
import { isPaper } from '../../base/core/paper.js';
import { count, fields, list, text } from '../../base/core/read.js';
import { PlainError } from '../../base/core/plain_error.js';
import { engine as reportEngine } from '../../errreport/back/api.js';
import type { Size } from '../../models/core/model.js';
import type { MakerDescriptor, StudioFile, StudioResult } from '../core/channels.js';
import type { RecipeReply } from '../core/recipe_reply.js';
import type { Job } from './job.js';

const FILE_TYPES = 'png jpg mp4 svg dxf html pdf 3mf usdz glb stl csv txt zip blend obj'.split(' ');
const MAP_CREDIT =
  'Elevation data: Mapzen Terrain Tiles (AWS Open Data); place search © OpenStreetMap contributors';
const PDF = 'PDF to print or send';

/** Returns the real path of a file, or null if it isn't in the job's folder. */
export function inside(dir: string, path: unknown): string | null {
  const real = inDir(dir, path);
  return real && isFile(real) ? real : null;
}

/**
 * Throws an error that can be shown to the owner if a run has made nothing. `hide` removes the owner's secrets from a
 * text.
 */
export function checkReply(
  reply: Partial<RecipeReply> | undefined,
  { id }: MakerDescriptor,
  log: ModuleContext['log'],
  hide: (text: string) => string,
): asserts reply is RecipeReply {
  const detail = hide(text(reply?.detail));
  if (detail) {
    log('studio recipe', id, detail.slice(-1500));
    try {
      reportEngine(detail);
    } catch {
      // A report that fails must not cost the owner the result.
    }
  }
  if (reply?.ok) return;
  const error = hide(text(reply?.error)).trim();
  const last = error.split('\n').at(-1)!.slice(0, 400);
  if (last && !reply?.fault) throw Object.assign(new PlainError(last), reply?.too_much && { tooMuch: true });
  if (error) log('studio recipe error', id, error.slice(-1500));
  throw new PlainError('Something went wrong while making that. Try different settings.');
}

/** Makes a PDF of the page that a recipe wrote, such as a guide. If that fails, the result comes without the PDF. */
export async function printPage(
  reply: RecipeReply,
  dir: string,
  job: Job,
  { app, log }: Pick<ModuleContext, 'app' | 'log'>,
): Promise<void> {
  const page = inside(dir, reply.pdf_from_html);
  const pdf = inDir(dir, reply.pdf_path);
  if (!page || !/\.html?$/i.test(page) || !pdf || !/\.pdf$/i.test(pdf) || !existsSync(dirname(pdf))) return;
  if (existsSync(pdf)) return;
  job.say('Making the PDF');
  try {
    const bytes = await app.printPdf(page, {
      paper: isPaper(reply.pdf_page) ? reply.pdf_page : 'Letter',
      landscape: reply.pdf_landscape === true,
      background: true,
      cssSize: true,
    });
    await writeFile(pdf, bytes, { flag: 'wx' });
  } catch (error) {
    log('studio pdf', error);
  }
}

type Made = Extract<StudioResult, { ok: true }>;

/** Returns what the owner gets. Only includes files that are in the job's folder. */
export async function resultOf(
  reply: RecipeReply,
  maker: MakerDescriptor,
  dir: string,
): Promise<Pick<Made, 'kind' | 'title' | 'summary' | 'files' | 'preview' | 'model' | 'stats'>> {
  const files = filesOf(reply, dir);
  const kind = reply.kind === 'model' ? 'model' : 'files';
  const model = kind === 'model' ? modelOf(reply, dir) : null;
  if (files.length === 0 && !model) throw new PlainError('Nothing was made. Try different settings.');
  const preview = inside(dir, reply.preview);
  const summary = text(reply.summary).replaceAll('\r', '').slice(0, 3000).trim();
  return {
    kind,
    title: (text(reply.title) || maker.title).slice(0, 120),
    summary: maker.pre === 'terrain' ? `${summary}\n${MAP_CREDIT}`.trim() : summary,
    files,
    preview: preview && /\.png$/i.test(preview) ? await readFile(preview, 'base64') : null,
    model,
    stats: { ...fields(reply.stats) },
  };
}

function filesOf(reply: RecipeReply, dir: string): StudioFile[] {
  const found = new Map<string, StudioFile>();
  const add = (entry: unknown) => {
    const { path: given, label, type } = fields(entry);
    const path = inside(dir, given);
    if (!path || found.has(path.toLowerCase())) return;
    const kinds = [type, extname(path).slice(1).toLowerCase().replace('jpeg', 'jpg')];
    found.set(path.toLowerCase(), {
      path,
      label: (text(label) || basename(path)).slice(0, 80),
      type:
        FILE_TYPES.find((one) => kinds[0] === one) ?? FILE_TYPES.find((one) => kinds[1] === one) ?? 'file',
    });
  };
  list(reply.files).forEach(add);
  add({ path: reply.pdf_path, label: text(reply.pdf_label) || PDF, type: 'pdf' });
  return [...found.values()];
}

function modelOf(reply: RecipeReply, dir: string): Made['model'] {
  const model = fields(reply.model);
  const file = (name: string) => inside(dir, model[name]);
  const plates = list(model.plates)
    .map(fields)
    .map(({ stl, threemf }) => ({ stl: inside(dir, stl), threemf: inside(dir, threemf) }))
    .filter(({ stl }) => stl !== null);
  const [blend, glb] = [file('blend'), file('glb')];
  const doubt = text(reply.doubt).slice(0, 400);
  if (!blend || !glb) throw new PlainError("The model files weren't saved. Try again.");
  const { faces, size_mm } = fields(reply.stats);
  const size = list(size_mm).map(Number);
  return {
    dir,
    blend,
    glb,
    stl: file('stl'),
    preview: file('preview'),
    photo: file('photo'),
    threemf: file('threemf'),
    ...(plates.length > 0 && { plates }),
    ...(doubt && { doubt }),
    faces: count(faces),
    size: size.length === 3 && size.every(Number.isFinite) ? (size as Size) : null,
    openEdges: count(reply.open_edges),
  };
}
