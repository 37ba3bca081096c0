import { existsSync, mkdirSync, statSync } from 'node:fs';
import { basename, join } from 'node:path';
import { answer, type ModuleContext } from '../../base/back/context.js';
import { freeFile } from '../../base/back/free_file.js';
import { failure } from '../../base/back/plain_errors.js';
import { dropWorkFolder, sweepWorkFolders, workFolder } from '../../base/back/work_folder.js';
import { dayKey } from '../../base/core/dates.js';
import { PlainError } from '../../base/core/plain_error.js';
import { count, fields, list, text } from '../../base/core/read.js';
import type { Result } from '../../base/core/result.js';
import { outDir, MadeFiles, modelNow, onModel, titleOf, type ModelNow } from '../../editor/back/api.js';
import { engineText, EngineRun, STOPPED_ANSWER } from '../../engine/back/api.js';
import { MOTION_PROGRESS, type GameFile, type MotionCalls, type MotionFile } from '../core/channels.js';
import { cleanGame, cleanSpec, type MotionSpec } from '../core/spec.js';

const MINUTE = 60_000;
const WORK = 'plm-motion-';
const MAX_EDITS = 400;

type Context = Pick<
  ModuleContext,
  'handle' | 'app' | 'shell' | 'edits' | 'inModels' | 'ensureEngine' | 'toWin' | 'log' | 'onPageReset'
>;
type Tell = (text: string, pct?: number) => void;
/** What a job needs: an engine of its own that has a copy of the model open, and a folder for frames. */
interface Job {
  run: EngineRun;
  model: ModelNow;
  work: string;
}

/** Makes videos, photos and game files. One job runs at a time, in an engine of its own. */
export function register(ctx: Context): void {
  let running: EngineRun | null = null;
  const stopJob = () => running?.stop();
  ctx.onPageReset(stopJob);
  ctx.app.onWillQuit(stopJob);
  void sweepWorkFolders(WORK);
  const small = !ctx.app.packaged && process.env.PLM_TEST_MOTION === '1';
  const made = new MadeFiles(ctx, 60, {
    gone: 'That file is no longer there.',
    noProgram: 'No program to open that file was found. Show it in its folder instead.',
  });
  const tell: Tell = (line, pct) =>
    ctx.toWin(MOTION_PROGRESS, { text: line.slice(0, 160), pct: pct === undefined ? null : Math.round(pct) });

  async function job<T extends object>(
    kind: string,
    [sid, base, ops]: [unknown, unknown, unknown],
    prepare: (job: Job) => () => Promise<T>,
  ): Promise<Result<T>> {
    if (running)
      return {
        ok: false,
        error: 'A video or game export is already being made. Wait for it, or press Stop.',
      };
    const run = (running = new EngineRun());
    let work = '';
    try {
      const model = modelNow(ctx, sid, base, ops);
      if (model.ops.length > MAX_EDITS) throw new PlainError('Bad request.');
      work = workFolder(WORK);
      tell('Getting the model ready', 2);
      const copy = join(work, 'model.blend');
      await onModel(model, () => model.session.send({ cmd: 'edit_snapshot', path: copy }, 2 * MINUTE));
      const exe = await run.engine(ctx.ensureEngine, (state) => tell(engineText(state)));
      tell('Starting the 3D engine', 4);
      const make = prepare({ run, model, work });
      const made = await run.with(exe, undefined, async () => {
        run.yieldToWindow();
        await run.send({ cmd: 'open', path: copy }, 3 * MINUTE, "The 3D engine couldn't open the model.");
        return make();
      });
      return { ok: true, ...made };
    } catch (error) {
      return run.stopped ? STOPPED_ANSWER : failure(ctx.log, `motion ${kind}`, error);
    } finally {
      await run.end();
      if (work) await dropWorkFolder(work);
      running = null;
    }
  }

  answer<MotionCalls>(ctx, 'motion', {
    async make(sid, base, ops, request) {
      const spec = cleanSpec(request);
      if (!spec) return { ok: false, error: 'Pick what to make.' };
      return job(spec.kind, [sid, base, ops], (at) => {
        const still = spec.kind === 'still';
        const dir = outDir(ctx, at.model, still ? 'photos' : 'videos');
        const file = freeFile(dir, `${titleOf(at.model)} ${wordFor(spec)}`, still ? '.png' : '.mp4');
        return async (): Promise<MotionFile> => {
          const { path, reply } = await render(ctx, at, spec, file, small, tell);
          const number = (value: unknown) => (typeof value === 'number' && value > 0 ? value : null);
          return {
            token: made.add(path),
            name: basename(path),
            kind: spec.kind,
            still,
            frames: number(reply.frames),
            seconds: number(reply.seconds),
            width: number(reply.width),
            height: number(reply.height),
            bytes: statSync(path).size,
          };
        };
      });
    },
    async game(sid, base, ops, given) {
      const { levels, ...options } = cleanGame(given);
      if (!levels.length) return { ok: false, error: 'Pick at least one version.' };
      return job('game', [sid, base, ops], ({ run, model }) => {
        const dir = outDir(ctx, model, 'game');
        const day = dayKey();
        const paths = Object.fromEntries(
          levels.map((level) => [level, freeFile(dir, `${titleOf(model)} ${level} ${day}`, '.glb')]),
        );
        return async () => {
          tell('Making the game files', 6);
          const sorry = "The game files couldn't be made. Try again.";
          const cmd = { cmd: 'motion_game', levels: paths, ...options, small };
          const reply = await run.send(cmd, 32 * MINUTE, sorry, (line) => tell(line));
          const files = list(reply.files).flatMap((row): GameFile[] => {
            const { level: name, tris } = fields(row);
            const level = levels.find((known) => known === name);
            if (!level || !existsSync(paths[level])) return [];
            const path = paths[level];
            return [
              {
                level,
                name: basename(path),
                token: made.add(path),
                tris: count(tris),
                bytes: statSync(path).size,
              },
            ];
          });
          if (!files.length) throw new PlainError(sorry);
          tell('Game files ready', 100);
          return { files, tex: count(reply.tex) || options.tex };
        };
      });
    },
    stop() {
      const was = running !== null;
      stopJob();
      return { ok: true, running: was };
    },
    busy: () => ({ ok: true, busy: running !== null }),
    open: (token) => made.open(token),
    show: (token) => made.show(token),
  });
}

async function render(
  ctx: Context,
  { run, work }: Job,
  spec: MotionSpec,
  path: string,
  small: boolean,
  tell: Tell,
) {
  const still = spec.kind === 'still';
  const dir = join(work, 'frames');
  mkdirSync(dir, { recursive: true });
  tell(still ? 'Taking the photo' : 'Filming', 6);
  const limit = (spec.studio.quality === 'best' ? 62 : 22) * MINUTE;
  const sorry = "The video couldn't be made. Try again, or try Quick quality.";
  const reply = await run.send({ cmd: 'motion_render', spec, dir, path, small }, limit, sorry, (line) => {
    const [, n, of] = /frame (\d+) of (\d+)/.exec(line) ?? [];
    tell(line, n ? 6 + (88 * Number(n)) / Number(of) : undefined);
  });
  // The engine may have saved another type of video file.
  const file = ctx.inModels(text(reply.path)) ?? path;
  if ((statSync(file, { throwIfNoEntry: false })?.size ?? 0) < 100)
    throw new PlainError("The file couldn't be made. Try again.");
  tell(still ? 'Photo ready' : 'Video ready', 100);
  return { path: file, reply };
}

function wordFor(spec: MotionSpec): string {
  switch (spec.kind) {
    case 'pose':
      return 'animation';
    case 'clip':
      return spec.clip;
    case 'logo':
      return spec.motion;
    case 'cloth':
      return spec.cloth;
    case 'still':
      return 'photo';
    default:
      return spec.kind;
  }
}
