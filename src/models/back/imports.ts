import { randomBytes } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { answerPage, type ModuleContext } from '../../base/back/context.js';
import { proposed } from '../../base/back/dialog_place.js';
import { fsPlain, userErr } from '../../base/back/plain_errors.js';
import { userPath } from '../../base/back/platform.js';
import { PlainError } from '../../base/core/plain_error.js';
import { count, fields } from '../../base/core/read.js';
import type { Failure, Result } from '../../base/core/result.js';
import { EngineDied, EngineRun, NOT_SET_UP, Refusal, STOPPED_ANSWER, warmUp } from '../../engine/back/api.js';
import { IMPORTS, type ImportedModel, type ImportQuestion } from '../core/channels.js';
import type { Size } from '../core/model.js';
import { importBase, importUnitChoices, scaleOf } from '../core/units.js';
import { EXTS, niceName, SIMPLIFY_AT } from './import3d.js';
import { writeModel } from './model_files.js';
import { nameIt } from './name_it.js';
import { setImportFolder } from './importing.js';
import { prepareAsync } from './prepare_async.js';
import { shownTitle } from './title.js';

const MINUTE = 60_000;
const IMPORT_TIMEOUT = 15 * MINUTE;
const SIMPLIFIED_FACES = 500_000;
const MODELS = userPath(['Pelmora', 'Models']);
const BUSY: Failure = {
  ok: false,
  error: 'A 3D file is already being opened. Wait for it, or cancel it first.',
};
const NOT_OPENED =
  "This file couldn't be opened. Try again, or export it again from the program it came from.";
const DAMAGED = "This file couldn't be opened. It may be damaged: try another version of the model.";
const GONE: Failure = { ok: false, error: "That file isn't being opened anymore. Open it again." };

interface Import {
  src: string;
  token: string;
  run: EngineRun;
  dir: string;
  /** False while the import waits for the owner's answer. */
  busy: boolean;
  name: string;
  fmt: string;
  size: Size;
  faces: number;
  broken: boolean;
  timer?: NodeJS.Timeout;
}

type Context = Pick<
  ModuleContext,
  'handle' | 'toWin' | 'dialogs' | 'app' | 'inModels' | 'jobDir' | 'ensureEngine' | 'onPageReset' | 'log'
>;

let importJob: Import | null = null;

setImportFolder(() => importJob?.dir ?? null);

/**
 * Imports the owner's own 3D files, one at a time. `patience` is how many milliseconds to wait for the owner's
 * answer.
 */
export function registerImports(ctx: Context, patience = IMPORT_TIMEOUT, prepare = prepareAsync): void {
  const tell = (text: string) => ctx.toWin(IMPORTS.onImport, { text });
  ctx.onPageReset(() => void cancel());

  answerPage(ctx, IMPORTS, {
    async importFile(options) {
      if (importJob) return BUSY;
      const [src] = await ctx.dialogs.openFile({
        title: 'Open my own 3D file',
        filters: [{ name: '3D files (STL, OBJ, 3MF, GLB, GLTF, PLY)', extensions: [...EXTS, 'blend'] }],
        ...(fields(options).from === 'downloads' && { dir: proposed(ctx.app, 'downloads') }),
      });
      if (!src) return { ok: false, canceled: true };
      if (importJob) return BUSY;
      const job: Import = {
        src,
        token: randomBytes(12).toString('hex'),
        run: new EngineRun(),
        dir: '',
        busy: true,
        name: niceName(src),
        fmt: '',
        size: [0, 0, 0],
        faces: 0,
        broken: false,
      };
      importJob = job;
      return runStep(job, 'import', () => {
        const project = /\.blend$/i.test(src) ? ctx.inModels(src) : null;
        return project ? reopen(job, project) : open(job);
      });
    },
    async importFinish(token, ans) {
      const job = importJob;
      if (!job || token !== job.token || job.busy) return GONE;
      const { unit, simplify } = fields(ans);
      const scale = scaleOf(unit, job.size, job.fmt);
      if (!(scale > 0 && Number.isFinite(scale))) return { ok: false, error: 'Pick a size.' };
      return runStep(job, 'import finish', () => finish(job, scale, simplify === true));
    },
    async importCancel(token) {
      if (!importJob) return { ok: true, running: false };
      if (token != null && token !== importJob.token) return { ok: false };
      await cancel();
      return { ok: true, running: true };
    },
  });

  async function cancel(): Promise<void> {
    const job = importJob;
    job?.run.stop();
    // A running step notices the stop and cleans up by itself.
    if (job && !job.busy) await importDrop(job, false);
  }

  /** Ends an import, so that the next one can begin at once. Deletes the new model's folder unless `keep` is true. */
  async function importDrop(job: Import, keep: boolean): Promise<void> {
    clearTimeout(job.timer);
    if (importJob === job) importJob = null;
    await job.run.end();
    if (!keep && job.dir) await rm(job.dir, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
  }

  /** Runs one step of an import. If it fails or is stopped, the new model's folder is deleted. */
  async function runStep<T extends object>(
    job: Import,
    tag: string,
    step: () => Promise<T>,
  ): Promise<Result<T>> {
    job.busy = true;
    clearTimeout(job.timer);
    try {
      return { ok: true, ...(await step()) };
    } catch (error) {
      await importDrop(job, false);
      if (job.run.stopped) return STOPPED_ANSWER;
      return { ok: false, error: nameIt(importPlain(tag, error), job.src) };
    }
  }

  function importPlain(tag: string, error: unknown): string {
    if (error instanceof PlainError) return error.message;
    ctx.log(tag, error);
    if (error instanceof Refusal) return error.message;
    return fsPlain(error, MODELS) ?? NOT_OPENED;
  }

  /**
   * Opens a project file from the Models folder as a new model. So the owner can use an earlier version, and the
   * newest one isn't changed.
   */
  async function reopen(job: Import, project: string): Promise<ImportedModel> {
    const version = /_v(\d+)\.blend$/i.exec(project)?.[1] ?? 1;
    job.name = `${shownTitle(dirname(project))} (copy of version ${version})`;
    job.fmt = 'blend';
    tell(`Opening ${job.name}…`);
    makeFolder(job);
    await startEngine(job, [dirname(project)]);
    await job.run.send({ cmd: 'edit_open', path: project }, 5 * MINUTE, DAMAGED);
    return save(job, false);
  }

  function makeFolder(job: Import): void {
    job.dir = ctx.jobDir(job.name);
    mkdirSync(job.dir, { recursive: true });
  }

  async function startEngine({ run, dir }: Import, reads: string[] = []): Promise<void> {
    const exe = await run.engine(ctx.ensureEngine).catch((error: unknown) => {
      throw new PlainError(userErr(ctx.log, 'import engine', error, NOT_SET_UP, "the app's data folder"));
    });
    await run.start(exe, { dir, reads });
  }

  async function open(job: Import): Promise<ImportedModel | ImportQuestion> {
    const { run } = job;
    tell('Checking the file…');
    makeFolder(job);
    const { fmt, copy, faces, cut } = await prepare(job.src, job.dir).catch((error: unknown) => {
      if (error instanceof PlainError) throw error;
      ctx.log('import check', error);
      throw new PlainError("That file couldn't be read. Copy it to your Documents folder and try again.");
    });
    job.fmt = fmt;
    run.check();
    tell(`Opening ${job.name}…`);
    await startEngine(job);
    const sorry =
      "This file couldn't be opened. It may be damaged: export it again from the program it came from.";
    const cmd = { cmd: 'user_import', path: copy, fmt, name: job.name };
    const found = await run.send(cmd, 15 * MINUTE, sorry).catch((error: unknown) => {
      // The engine doesn't refuse every damaged file: some make it crash.
      throw error instanceof EngineDied ? new PlainError(sorry, { cause: error }) : error;
    });
    job.size = sizeOf(found.size);
    job.faces = count(found.faces);
    // The engine leaves out the faces of a PLY whose points are missing. It also leaves out faces without an area,
    // and many good scans have a few, so 1% may be missing.
    job.broken = cut === true || (fmt === 'ply' && job.faces < 0.99 * (faces ?? 0));
    const longest = Math.max(...job.size) * importBase(fmt);
    if (!(longest > 0))
      throw new PlainError("This file's shape is flat or empty, so there's nothing to print.");

    const doubtful = longest < 1 || longest > 5000;
    const heavy = job.faces > SIMPLIFY_AT;
    if (!doubtful && !heavy) return finish(job, importBase(fmt), false);
    job.busy = false;
    job.timer = setTimeout(() => {
      if (importJob === job && !job.busy) void importDrop(job, false);
    }, patience).unref();
    return {
      ask: true,
      token: job.token,
      name: job.name,
      fmt,
      faces: job.faces,
      simplify: heavy,
      units: doubtful ? importUnitChoices(job.size, fmt) : null,
    };
  }

  async function finish(job: Import, scale: number, wanted: boolean): Promise<ImportedModel> {
    const { run, name } = job;
    const simplified = wanted && job.faces > SIMPLIFY_AT;
    tell(simplified ? `Simplifying ${name}… (this can take a minute)` : `Opening ${name}…`);
    const simplify = simplified ? SIMPLIFIED_FACES : 0;
    const cmd = { cmd: 'user_import_finish', scale, simplify };
    await run.send(cmd, 15 * MINUTE, "This file couldn't be opened.");
    return save(job, simplified);
  }

  async function save(job: Import, simplified: boolean): Promise<ImportedModel> {
    const { run, dir, name, fmt, broken } = job;
    // The editor will open the model next. It needs another engine, because this one can only read this folder.
    warmUp(run.bridge!.exe);
    const { pieces: _, ...made } = await writeModel(run.ask, dir, { sorry: NOT_OPENED, picture: 768 });
    const model: ImportedModel = { name, fmt, simplified, broken, ...made };
    await importDrop(job, true);
    return model;
  }
}

function sizeOf(value: unknown): Size {
  const good = Array.isArray(value) && value.length === 3 && value.every((n) => Number.isFinite(n) && n >= 0);
  return good ? (value as Size) : [0, 0, 0];
}
