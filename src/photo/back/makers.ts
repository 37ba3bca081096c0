import { sysText } from '../../base/core/system_words.js';
import { mkdirSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { basename, extname, join, parse } from 'node:path';
import { fsPlain } from '../../base/back/plain_errors.js';
import { stopError, wasStopped } from '../../base/back/stopped.js';
import { PlainError } from '../../base/core/plain_error.js';
import { plainLetters } from '../../base/core/plain_letters.js';
import type { RecipeFile, RecipeReply, StudioJob } from '../../studio/core/recipe_reply.js';
import { elsewhere } from '../../sync/back/api.js';
import type { CutoutOptions, Made } from '../core/jobs.js';
import { BACKGROUNDS, BEST_EDGES, clamp, PRESETS } from '../core/photo_core.js';
import { plainError } from './errors.js';
import type { AiJobContext, PhotoAi, PhotoChoice } from './photo_ai.js';
import { readInput } from './pictures.js';

export interface PhotoBatch {
  name: string;
  files: string[];
}

interface MakerDeps {
  aiDownload?: boolean;
  batch?: PhotoBatch | null;
  /** Called with a message for the owner if the fast model took over. For callers that don't show the summary. */
  onNotice?: (notice: string) => void;
}

type Values = Record<string, unknown>;

const NOTHING = 'Nothing was made. Try again.';
/** In bytes. Up to this size, the summary says that a photo is under Etsy's 1 MB. */
const SMALL_FILE = 1000 * 1024;
const SOFT_UNDER = 1000;
const SHOWN = 12;
const BEST = { cutout: BEST_EDGES, enlarge: 'esrgan-x4plus' };

const BG_WORDS: Record<CutoutOptions['background'], string> = {
  transparent: 'a see-through background',
  white: 'pure white',
  color: 'your color',
  wood: 'a wood table',
  marble: 'marble',
};

const sizeOf = (bytes: number) =>
  bytes >= 1 << 20 ? `${(bytes / (1 << 20)).toFixed(1)} MB` : `${Math.round(bytes / 1024)} KB`;
const timeOf = (ms: number) => `${(ms / 1000).toFixed(ms >= 10_000 ? 0 : 1)} s`;
const counted = (n: number, one: string) => `${n} ${one}${n === 1 ? '' : 's'}`;

function cutoutOptions(values: Values): CutoutOptions {
  const { background, color, shadow, size, margin } = values;
  return {
    background: BACKGROUNDS.find((option) => option === background) ?? 'white',
    color: /^#[0-9a-f]{6}$/i.test(String(color)) ? String(color) : '#f3efe8',
    shadow: shadow !== false,
    preset:
      (Object.keys(PRESETS) as (keyof typeof PRESETS)[]).find((option) => option === size) ?? 'etsy_square',
    margin: clamp(Number(margin) || 0, 0, 40),
  };
}

export const wanted = ({ quality, model }: Values): string => {
  const want = quality || model;
  return want === 'best' || want === 'fast' ? want : 'auto';
};

function jobFor(job: StudioJob, { aiDownload }: MakerDeps): AiJobContext {
  return { say: (text) => job.say(text), signal: job.handle.signal, mayDownload: aiDownload === true };
}

/** Makes the files when a photo maker runs in the Studio. */
export async function make(
  ai: PhotoAi,
  maker: { ai?: string },
  values: Values,
  dir: string,
  job: StudioJob,
  deps: MakerDeps,
): Promise<RecipeReply> {
  const task = maker.ai === 'enlarge' ? 'enlarge' : 'cutout';
  const work = jobFor(job, deps);
  const choice = await ai.choose(task, wanted(values));
  await ai.prepare(task, choice, work);
  if (job.stopped) throw stopError();
  if (task === 'enlarge') return makeEnlarged(ai, choice, values, dir, work);
  const made = deps.batch
    ? await makeFromFolder(ai, choice, values, deps.batch, dir, work)
    : await makeListing(ai, choice, values, dir, work);
  if (choice.notice) deps.onNotice?.(choice.notice);
  return made;
}

const fileOf = ({ files }: Made, ...names: string[]) =>
  names.map((name) => files.find((file) => file.name === name)).find((file) => file !== undefined);

async function save(dir: string, name: string, data: Uint8Array): Promise<string> {
  const path = join(dir, name);
  await writeFile(path, data);
  return path;
}

const madeHere = (ai: PhotoAi, choice: PhotoChoice, ms: number) =>
  sysText`Made on this PC with ${ai.label(choice.model!)}${ms ? `, in ${timeOf(ms)}` : ''}.${elsewhere().isOn() ? '' : ' Nothing was uploaded.'}`;

async function makeEnlarged(
  ai: PhotoAi,
  choice: PhotoChoice,
  values: Values,
  dir: string,
  job: AiJobContext,
): Promise<RecipeReply> {
  const { buf, w, h } = await readInput(String(values.image));
  // Values from the form are strings.
  const scale = Number(values.scale) === 2 ? 2 : 4;
  const made = await ai.enlarge(buf, choice, scale, job);
  const bigger = fileOf(made, 'enlarged.png');
  if (!bigger) throw plainError(NOTHING);
  const [ow, oh] = made.stats.out ?? [w * scale, h * scale];
  const path = await save(dir, `enlarged-${scale}x.png`, bigger.data);
  const preview = await save(dir, 'preview.png', (fileOf(made, 'preview.png') ?? bigger).data);
  const summary = [
    `Your photo went from ${w} × ${h} to ${ow} × ${oh} px and was sharpened (${sizeOf(bigger.data.length)} PNG).`,
    `- ${madeHere(ai, choice, made.stats.ms)}`,
  ];
  if (wanted(values) === 'best' && choice.model !== BEST.enlarge)
    summary.push(
      sysText`- 'Best' needs a graphics card this PC doesn't have, so the standard model was used.`,
    );
  return {
    ok: true,
    kind: 'files',
    title: `Enlarged ${scale}×: ${ow} × ${oh} px`,
    summary: summary.join('\n'),
    preview,
    stats: { ...made.stats, model: choice.model },
    files: [
      { path, label: `Bigger photo (${ow} × ${oh} px)`, type: 'png' },
      { path: preview, label: 'Preview', type: 'png' },
    ],
  };
}

/** Returns the listing photo and the cut-out among the files that the photo AI has made. */
function photoAndCutout(made: Made) {
  const photo = fileOf(made, 'listing.png', 'listing.jpg');
  const cutout = fileOf(made, 'cutout.png');
  if (!photo || !cutout) throw plainError(NOTHING);
  return { photo, cutout, type: extname(photo.name).slice(1) };
}

async function makeListing(
  ai: PhotoAi,
  choice: PhotoChoice,
  values: Values,
  dir: string,
  job: AiJobContext,
): Promise<RecipeReply> {
  const { buf, w, h } = await readInput(String(values.image));
  const opts = cutoutOptions(values);
  const made = await ai.cutout(buf, choice, opts, job);
  const { photo, cutout, type } = photoAndCutout(made);
  const [ow, oh] = made.stats.out ?? [0, 0];
  const path = await save(dir, `listing-${ow}x${oh}.${type}`, photo.data);
  const cutoutPath = await save(dir, 'cutout.png', cutout.data);
  const preview = await save(dir, 'preview.png', (fileOf(made, 'preview.png') ?? photo).data);

  const preset = PRESETS[opts.preset];
  const bytes = photo.data.length;
  const shadow = opts.shadow && opts.background !== 'transparent' ? ' with a soft shadow' : '';
  const underLimit = type === 'jpg' && bytes <= SMALL_FILE ? ", under Etsy's 1 MB" : '';
  const summary = [
    `${preset ? preset.label : `${ow} × ${oh}`} px listing photo on ${BG_WORDS[opts.background]}${shadow} (${sizeOf(bytes)}${underLimit}).`,
    '- Plus a see-through PNG of just your product, for mockups and your own designs.',
    `- ${madeHere(ai, choice, made.stats.ms)}`,
  ];
  if (choice.notice) summary.push(`- ${choice.notice}`);
  else if (wanted(values) === 'best' && choice.model !== BEST.cutout)
    summary.push("- 'Best edges' isn't available on this version yet, so the next best model was used.");
  if (preset && Math.max(w, h) < SOFT_UNDER) {
    const advice = ai.available().enlarge
      ? 'run it through the Photo sharpener & enlarger first.'
      : 'use a photo of 1000 px or more on its longest side.';
    summary.push(
      `- Your photo is small (${w} × ${h} px), so the listing photo looks soft. For a sharper one, ${advice}`,
    );
  }
  return {
    ok: true,
    kind: 'files',
    title: `Listing photo on ${BG_WORDS[opts.background]}`,
    summary: summary.join('\n'),
    preview,
    stats: { ...made.stats, model: choice.model },
    files: [
      { path, label: `Listing photo (${ow} × ${oh} px)`, type },
      { path: cutoutPath, label: 'See-through cut-out', type: 'png' },
      { path: preview, label: 'Preview', type: 'png' },
    ],
  };
}

/**
 * Returns a function that names the photos of one run. It never returns names that differ only in capital letters,
 * because they would be the same file on Windows and Macs.
 */
function namer(): (file: string) => string {
  const used = new Set<string>();
  return (file) => {
    const base =
      plainLetters(parse(file).name)
        .replace(/[^\w -]/g, '')
        .trim()
        .slice(0, 40) || 'photo';
    let name = base;
    for (let n = 2; used.has(name.toLowerCase()); n++) name = `${base} (${n})`;
    used.add(name.toLowerCase());
    return name;
  };
}

async function makeFromFolder(
  ai: PhotoAi,
  choice: PhotoChoice,
  values: Values,
  batch: PhotoBatch,
  dir: string,
  job: AiJobContext,
): Promise<RecipeReply> {
  const opts = cutoutOptions(values);
  const total = batch.files.length;
  const photos = join(dir, 'photos');
  const nameFor = namer();
  const failed: string[] = [];
  const files: RecipeFile[] = [];
  let preview: string | undefined;
  let ms = 0;
  let notMade = '';
  for (const [i, path] of batch.files.entries()) {
    const file = basename(path);
    job.say(`Photo ${i + 1} of ${total}: ${file.slice(0, 40)}`);
    const input = await readInput(path).catch(() => null);
    if (!input) {
      failed.push(file);
      continue;
    }
    try {
      const made = await ai.cutout(input.buf, choice, opts, { ...job, say: () => {} });
      // Created only now, so that a run without results leaves no empty folder.
      mkdirSync(photos, { recursive: true });
      const { photo, cutout, type } = photoAndCutout(made);
      const name = nameFor(file);
      files.push({
        path: await save(photos, `${name} listing.${type}`, photo.data),
        label: name.slice(0, 60),
        type,
      });
      await save(photos, `${name} cutout.png`, cutout.data);
      preview ??= await save(dir, 'preview.png', (fileOf(made, 'preview.png') ?? photo).data);
      ms += made.stats.ms;
    } catch (error) {
      if (error instanceof PlainError) {
        failed.push(file);
        continue;
      }
      const why = wasStopped(error) ? 'You stopped it.' : fsPlain(error);
      // Keep the finished photos: a hundred of them may have taken an hour.
      if (!why || files.length === 0) throw error;
      notMade = `- Not made: ${counted(total - files.length - failed.length, 'more picture')}. ${why}`;
      break;
    }
  }
  if (files.length === 0)
    throw plainError(
      total === 0
        ? 'The photos of that folder are no longer there. Pick the folder again.'
        : `None of the ${counted(total, 'picture')} could be used. Use photos with one product clearly in view.`,
    );

  const title = counted(files.length, 'listing photo');
  const preset = PRESETS[opts.preset];
  const size = preset ? `, ${preset.w} × ${preset.h} px` : '';
  const names = failed.slice(0, 5).join(', ') + (failed.length > 5 ? '…' : '');
  const each = ms ? `, about ${timeOf(ms / files.length)} each` : '';
  const summary = [
    `Made ${title} from "${batch.name}" on ${BG_WORDS[opts.background]}${size}, and a see-through cut-out of each.`,
    ...(failed.length > 0 ? [`- ${counted(failed.length, 'picture')} couldn't be used: ${names}`] : []),
    ...(notMade ? [notMade] : []),
    sysText`- They're all in the "photos" folder (Show files). Made on this PC with ${ai.label(choice.model!)}${each}.`,
    ...(choice.notice ? [`- ${choice.notice}`] : []),
  ];
  return {
    ok: true,
    kind: 'files',
    title,
    summary: summary.join('\n'),
    preview,
    stats: { photos: files.length, failed: failed.length, model: choice.model },
    files: files.slice(0, SHOWN),
  };
}

/** Pictures whose longer side has at least this many pixels are traced as they are. */
const LARGE_ENOUGH = 1600;

/**
 * Enlarges and sharpens a small picture before Image to SVG traces it. Returns the new file's path, or undefined if
 * the picture is large enough or there is no model for it.
 */
export async function preclean(
  ai: PhotoAi,
  picture: string,
  dir: string,
  job: StudioJob,
  deps: MakerDeps,
): Promise<string | undefined> {
  const { buf, w, h } = await readInput(picture);
  const side = Math.max(w, h);
  if (side >= LARGE_ENOUGH) return undefined;
  const choice = await ai.choose('enlarge', 'auto');
  if (!choice.model) return undefined;
  const work = jobFor(job, deps);
  await ai.prepare('enlarge', choice, work);
  const bigger = fileOf(await ai.enlarge(buf, choice, side < 500 ? 4 : 2, work), 'enlarged.png');
  return bigger && save(dir, 'input-cleaned.png', bigger.data);
}
