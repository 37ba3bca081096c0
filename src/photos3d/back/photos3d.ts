import { existsSync, mkdirSync, readdirSync } from 'node:fs';
import { copyFile, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { answerPage, type ModuleContext } from '../../base/back/context.js';
import { userErr } from '../../base/back/plain_errors.js';
import { fields, text } from '../../base/core/read.js';
import type { Result } from '../../base/core/result.js';
import { engineText, EngineRun, Refusal, STOPPED_ANSWER } from '../../engine/back/api.js';
import { whyMissing } from '../../sync/back/api.js';
import { PHOTOS_3D, type PhotoAnswer, type PhotoLook } from '../core/channels.js';

const LOOKS: readonly PhotoLook[] = ['studio', 'white', 'dark'];
const VIEWS = [
  { view: 'hero', word: 'angle', pct: 5 },
  { view: 'front', word: 'front', pct: 35 },
  { view: 'side', word: 'side', pct: 65 },
];
const FRAMES = 48;
const BATCH = 6;
const MINUTE = 60_000;

type Context = Pick<ModuleContext, 'handle' | 'toWin' | 'inModels' | 'ensureEngine' | 'onPageReset' | 'log'>;
type Tell = (text: string, pct?: number) => void;

/** Makes listing photos and spin videos of a finished model, one job at a time. */
export function register(ctx: Context): void {
  let photoJob: EngineRun | null = null;
  const stop = () => photoJob?.stop();
  ctx.onPageReset(stop);

  answerPage(ctx, PHOTOS_3D, {
    async photos(request) {
      if (photoJob)
        return { ok: false, error: 'Pelmora is already making photos of a model. Wait for it to finish.' };
      const { blend, kind, look } = fields(request);
      const file = ctx.inModels(blend);
      if (!file || !/\.blend$/i.test(file) || !existsSync(file))
        return {
          ok: false,
          error: whyMissing(blend, "The model's project file is missing, so photos can't be made."),
        };
      const run = (photoJob = new EngineRun());
      const tell: Tell = (line, pct) =>
        ctx.toWin(PHOTOS_3D.onPhoto, { blend: text(blend), text: line, ...(pct !== undefined && { pct }) });
      try {
        return await shoot(ctx, run, file, kind === 'spin' ? 'spin' : 'photos', cleanLook(look), tell);
      } finally {
        photoJob = null;
      }
    },
    photosStop() {
      const was = photoJob !== null;
      stop();
      return { ok: true, running: was };
    },
  });
}

const cleanLook = (look: unknown) => LOOKS.find((known) => known === look) ?? 'studio';

async function shoot(
  ctx: Context,
  run: EngineRun,
  blend: string,
  kind: 'photos' | 'spin',
  look: PhotoLook,
  tell: Tell,
): Promise<Result<PhotoAnswer>> {
  const dir = join(dirname(blend), 'photos');
  const made = new Set<string>();
  try {
    const exe = await run.engine(ctx.ensureEngine, (state) => tell(engineText(state)));
    if (!existsSync(dir)) mkdirSync(dir);
    const stamp = freeStamp(dir);
    tell('Starting the 3D engine', 2);
    const result = await run.with(exe, undefined, async () => {
      await run.send({ cmd: 'open', path: blend }, undefined, "The 3D engine couldn't open the model.");
      const make = kind === 'spin' ? spin : photos;
      return make(run, dir, look, stamp, made, tell);
    });
    return { ok: true, kind, look, dir, ...result };
  } catch (error) {
    // End the engine first, because it may still be writing these files.
    await run.end();
    for (const file of made) await rm(file, { recursive: true, force: true }).catch(() => {});
    if (run.stopped) return STOPPED_ANSWER;
    if (error instanceof Refusal) {
      ctx.log('photos engine', String(error.cause).slice(-2000));
      return { ok: false, error: error.message };
    }
    const sorry = "The photos couldn't be made. Try again, or restart Pelmora.";
    return { ok: false, error: userErr(ctx.log, 'photos', error, sorry, "the model's folder") };
  } finally {
    void run.end();
  }
}

/**
 * Returns the time of day for file names, as HHMMSS in UTC. If an earlier photo has the same time, the next free
 * second is used.
 */
export function freeStamp(dir: string, now = Date.now()): string {
  const names = readdirSync(dir);
  for (let at = now; ; at += 1000) {
    const stamp = new Date(at).toISOString().slice(11, 19).replaceAll(':', '');
    if (!names.some((name) => name.includes(`-${stamp}`))) return stamp;
  }
}

async function photos(
  run: EngineRun,
  dir: string,
  look: PhotoLook,
  stamp: string,
  made: Set<string>,
  tell: Tell,
): Promise<Pick<PhotoAnswer, 'files'>> {
  for (const [i, { view, word, pct }] of VIEWS.entries()) {
    tell(`Taking photo ${i + 1} of 3`, pct);
    const path = join(dir, `${look}-${word}-${stamp}.png`);
    made.add(path);
    const sorry = "The photo couldn't be made. Try again, or try another look.";
    await run.send({ cmd: 'photo', path, look, view, size: 1600, samples: 64 }, 10 * MINUTE, sorry);
  }
  tell('Photos ready', 100);
  return { files: [...made] };
}

async function spin(
  run: EngineRun,
  dir: string,
  look: PhotoLook,
  stamp: string,
  made: Set<string>,
  tell: Tell,
): Promise<Pick<PhotoAnswer, 'files' | 'poster'>> {
  const frames = join(dir, `spin-frames-${stamp}`);
  const video = join(dir, `${look}-spin-${stamp}.mp4`);
  const poster = video.replace(/mp4$/, 'png');
  for (const path of [frames, video, poster]) made.add(path);
  mkdirSync(frames, { recursive: true });
  for (let start = 0; start < FRAMES; start += BATCH) {
    const share = start / FRAMES;
    tell(`Filming the spin: ${Math.round(share * 100)}%`, Math.round(3 + share * 90));
    const size = { width: 540, height: 960, samples: 10 };
    const cmd = { cmd: 'spin_frames', dir: frames, start, count: BATCH, total: FRAMES, look, ...size };
    await run.send(cmd, 10 * MINUTE, "The video couldn't be made. Try again, or try another look.");
  }
  tell('Making the video file', 96);
  const sorry = "The video file couldn't be made. Try again.";
  const cmd = { cmd: 'spin_video', dir: frames, path: video, total: FRAMES, fps: 16 };
  const reply = await run.send(cmd, 5 * MINUTE, sorry);
  const file = text(reply.path) || video;
  made.add(file);
  if (!existsSync(file)) throw new Refusal({ ok: false }, sorry);
  const copied = await copyFile(join(frames, 'f0000.png'), poster).then(
    () => true,
    () => false,
  );
  await rm(frames, { recursive: true, force: true }).catch(() => {});
  tell('Video ready', 100);
  return { files: [file], poster: copied ? poster : null };
}
