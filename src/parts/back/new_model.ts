import { mkdirSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { answerPage, type ModuleContext } from '../../base/back/context.js';
import { fsPlain, userErr } from '../../base/back/plain_errors.js';
import { userPath } from '../../base/back/platform.js';
import { text } from '../../base/core/read.js';
import type { Result } from '../../base/core/result.js';
import {
  engineReady,
  EngineRun,
  NOT_SET_UP,
  Refusal,
  STOPPED_ANSWER,
  warmUp,
} from '../../engine/back/api.js';
import { writeModel } from '../../models/back/api.js';
import { DRAFT_MARK, NEW_MODEL } from '../../models/core/model.js';
import { STARTERS, type NewModel } from '../core/channels.js';

const MODELS = userPath(['Pelmora', 'Models']);
const MINUTES_2 = 120_000;

type Context = Pick<ModuleContext, 'handle' | 'jobDir' | 'ensureEngine' | 'onPageReset' | 'log'>;
type Make = (run: EngineRun, dir: string) => Promise<NewModel>;

interface Kind {
  /** Names in the log: `tag` if a preparing step fails, and `failed` if making the model itself fails. */
  tag: string;
  failed: string;
  folder: string;
  draft: boolean;
  sorry: string;
  make: Make;
}

/** Makes new models without an agent: a starter shape or an empty model. Only one is made at a time. */
export function registerNewModels(ctx: Context): void {
  let starterJob: EngineRun | null = null;
  const stop = () => starterJob?.stop();
  ctx.onPageReset(stop);

  async function makeOne(kind: Kind): Promise<Result<NewModel>> {
    if (starterJob)
      return {
        ok: false,
        busy: true,
        error: 'A new model is already being made. Wait for it, or stop it first.',
      };
    const run = (starterJob = new EngineRun());
    try {
      return await makeModel(ctx, run, kind);
    } finally {
      starterJob = null;
    }
  }

  answerPage(ctx, STARTERS, {
    async newModel(id, label) {
      if (typeof id !== 'string' || !/^[a-z0-9_]{1,48}$/.test(id))
        return { ok: false, error: 'Pick a starter shape.' };
      const name = text(label) || id;
      return makeOne({
        tag: 'starter',
        failed: 'starter',
        folder: `starter ${name.slice(0, 40)}`,
        draft: false,
        sorry: "The starter shape couldn't be made. Try again, or restart Pelmora.",
        make: (run, dir) => makeStarter(run, dir, id, name),
      });
    },
    newEmpty: (label) =>
      makeOne({
        tag: 'empty',
        failed: 'empty model',
        folder: text(label).trim() ? text(label).slice(0, 60) : 'new model',
        draft: true,
        sorry: "A new model couldn't be made. Try again, or restart Pelmora.",
        make: makeEmpty,
      }),
    async warmUp() {
      // If the engine isn't set up, don't do that now: the owner hasn't asked for it.
      if (engineReady()) warmUp(await ctx.ensureEngine(() => {}, new AbortController().signal));
    },
    stop() {
      const was = starterJob !== null;
      stop();
      return { ok: true, running: was };
    },
  });
}

async function makeModel(ctx: Context, run: EngineRun, kind: Kind): Promise<Result<NewModel>> {
  const failed = (tag: string, error: unknown, sorry: string, place: string): Result<never> =>
    run.stopped
      ? STOPPED_ANSWER
      : { ok: false, error: userErr(ctx.log, `${kind.tag} ${tag}`, error, sorry, place) };
  let exe: string;
  try {
    exe = await run.engine(ctx.ensureEngine);
  } catch (error) {
    return failed('engine', error, NOT_SET_UP, "the app's data folder");
  }
  let dir = '';
  try {
    dir = ctx.jobDir(kind.folder);
    mkdirSync(dir, { recursive: true });
    if (kind.draft) writeFileSync(join(dir, DRAFT_MARK), '');
  } catch (error) {
    if (dir) await removeFolder(dir);
    return failed('dir', error, "The model's folder couldn't be made. Try again.", MODELS);
  }
  try {
    const model = await run.with(exe, 'any', () => kind.make(run, dir));
    run.handOn();
    return { ok: true, ...model };
  } catch (error) {
    await run.end();
    await removeFolder(dir);
    if (run.stopped) return STOPPED_ANSWER;
    ctx.log(kind.failed, error);
    const own = error instanceof Refusal && !error.vague ? error.message : null;
    return { ok: false, error: own ?? fsPlain(error, MODELS) ?? kind.sorry };
  } finally {
    void run.end();
  }
}

const removeFolder = (dir: string) =>
  rm(dir, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});

async function makeStarter(run: EngineRun, dir: string, id: string, label: string): Promise<NewModel> {
  const sorry = "That starter shape couldn't be made.";
  const { name } = await run.send({ cmd: 'parts_starter', starter: id }, 240_000, sorry);
  const { pieces: _, ...model } = await writeModel(run.ask, dir, { picture: 768 });
  return { name: text(name) || label, ...model };
}

async function makeEmpty(run: EngineRun, dir: string): Promise<NewModel> {
  const files = {
    dir,
    blend: join(dir, 'model.blend'),
    glb: join(dir, 'model.glb'),
    stl: null,
    preview: null,
  };
  await run.send({ cmd: 'reset' }, MINUTES_2);
  await run.send({ cmd: 'blend', path: files.blend }, MINUTES_2);
  await run.send({ cmd: 'edit_glb', path: files.glb }, MINUTES_2);
  return { name: NEW_MODEL, files, preview: null, size: null, faces: 0, openEdges: 0 };
}
