import { randomUUID } from 'node:crypto';
import { readdir, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { ModuleContext } from '../../base/back/context.js';
import { isFile } from '../../base/back/is_file.js';
import { jobId } from '../../base/back/jobs.js';
import { fsPlain } from '../../base/back/plain_errors.js';
import { newFolder } from '../../base/back/new_folder.js';
import { STOPPED, stopError, wasStopped } from '../../base/back/stopped.js';
import { hasDecimalComma } from '../../base/core/amount.js';
import { usualPaper } from '../../base/core/paper.js';
import { fields, list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { PlainError } from '../../base/core/plain_error.js';
import { EngineRun, engineText } from '../../engine/back/api.js';
import { coloredBeside, notePieces, titleOf } from '../../models/back/api.js';
import { stuKeep } from '../../office/core/secrets.js';
import * as photo from '../../photo/back/api.js';
import { whyMissing } from '../../sync/back/api.js';
import { grab, imageTo3d, paidFor, running as builds } from '../../threed/back/api.js';
import { CREDIT_USD } from '../../threed/core/meshy_price.js';
import { ONE_RUN, type MakerDescriptor, type MakerField, type StudioResult } from '../core/channels.js';
import { makeQr } from '../core/qr.js';
import type { RecipeReply } from '../core/recipe_reply.js';
import { sanitize, takesPicture, type Values } from '../core/values.js';
import { aiPlan } from './ai_plan.js';
import { Job } from './job.js';
import { writePicture, type InputPicture } from './pictures.js';
import { checkReply, printPage, resultOf } from './reply.js';
import { terrain, type MapServices } from './terrain.js';

/** Loaded only when needed, because its picture library takes long to load. */
const vector = () => import('../../vector/back/api.js');

type RunContext = Pick<ModuleContext, 'inModels' | 'jobDir' | 'ensureEngine' | 'keyFor' | 'log' | 'app'>;

interface RunOptions {
  makers: readonly MakerDescriptor[];
  /** Shows the owner what a job is doing. */
  tell(news: { jobId: string; text: string }): void;
  maps?: Pick<MapServices, 'geocodeUrl' | 'terrainUrl'>;
}

/** The engine's parameters: the form's values, and others that may be lists or objects. */
type Params = Record<string, unknown>;

type Refused = Extract<StudioResult, { ok: false }>;

const MINUTE = 60_000;
const jobs = new Map<string, Job>();

export const running = (): number => jobs.size;

export function stop(id: unknown): boolean {
  const job = jobs.get(text(id));
  job?.stop();
  return job !== undefined;
}
export function stopAll(): void {
  for (const job of jobs.values()) job.stop();
}

/** Runs a maker, one of the 3D Studio's tools. Never throws: a failure is returned, with what the run has cost. */
export async function run(given: unknown, ctx: RunContext, options: RunOptions): Promise<StudioResult> {
  const request = fields(given);
  const refused = (error: string) => ({ ok: false as const, error });
  const maker = options.makers.find(({ id }) => id === request.recipe);
  if (!maker) return refused("That 3D Studio tool isn't available in this version.");
  if (maker.pre === 'meshy' && !ctx.keyFor('meshy'))
    return {
      ...refused('Add your Meshy key in Settings first (Settings › 3D Workshop).'),
      needKey: 'meshy',
    };
  // There must be no `await` between this check and jobs.set(). Otherwise, two requests could both take the last free
  // place.
  if (builds.full)
    return {
      ...refused('Two 3D jobs are already running. Wait for one to finish, then try again.'),
      busy: true,
    };
  const id = jobId(request.jobId) ?? randomUUID();
  if (jobs.has(id)) return refused('That job is already running.');
  const job = new Job((line) => options.tell({ jobId: id, text: line }));
  jobs.set(id, job);

  const work = new Work(maker, request, job, ctx, options);
  try {
    return { ok: true, jobId: id, ...(await work.make()), ...job.usage };
  } catch (error) {
    await work.tidy();
    return { ok: false, ...work.whyNot(error), ...job.usage };
  } finally {
    jobs.delete(id);
  }
}

class Work {
  private dir = '';
  /** The picture that was sent to Meshy. It's the key under which `paidFor` keeps the model that was paid for. */
  private sentPicture = '';
  /** The question to the AI. It's the key under which `paidFor` keeps the AI's plan. */
  private askedPlan = '';
  /** Folders with the owner's models, which the engine has to read. */
  private readonly modelFolders: string[] = [];
  private readonly values: Values;

  constructor(
    private readonly maker: MakerDescriptor,
    private readonly request: Fields,
    private readonly job: Job,
    private readonly ctx: RunContext,
    private readonly options: RunOptions,
  ) {
    this.values = sanitize(maker, request.params);
  }

  async make() {
    const { maker, request, job, ctx } = this;
    const models = this.models();
    const dir = (this.dir = newFolder(text(request.title) || maker.title, ctx.jobDir));
    const batch = this.photoFolder();
    const picture = batch ? null : await this.picture();
    const params: Params = { ...this.values, ...models, ...(picture && { image: picture.file }) };
    Object.assign(params, await this.prepared(picture));
    this.throwIfStopped();

    const reply = await this.runWorker(params, batch);
    // Forgets the plan even if the recipe reports an error, because the plan itself may be the reason. If the engine
    // crashes, runWorker() throws, and the plan is kept.
    if (this.askedPlan) paidFor.drop(this.askedPlan);
    checkReply(reply, maker, ctx.log, this.hide);
    await printPage(reply, dir, job, ctx);
    const made = { ...(await resultOf(reply, maker, dir)), dir, input: picture?.file ?? null };
    const pieces = list(models.models).map((model) => text(fields(model).stl));
    if (pieces.length > 0) await notePieces(dir, pieces);
    if (this.sentPicture) paidFor.drop(this.sentPicture);
    return made;
  }

  whyNot(error: unknown): Omit<Refused, 'ok'> {
    return { ...this.reason(error), ...(this.sentPicture && paidFor.of(this.sentPicture) && { kept: true }) };
  }

  private reason(error: unknown): Omit<Refused, 'ok'> {
    if (this.job.stopped || wasStopped(error)) return { stopped: true, error: STOPPED };
    if (error instanceof PlainError) {
      const { needKey, needsDownload, tooMuch } = error as Partial<Refused>;
      return { error: error.message, needKey, needsDownload, tooMuch };
    }
    const { message, stack } = error instanceof Error ? error : { message: String(error) };
    this.ctx.log('studio run', this.maker.id, this.hide(stack ?? message));
    return { error: fsPlain(error) ?? 'Something went wrong while making that. Try again.' };
  }

  /** Removes the folder of a failed run, unless something was already made in it. */
  async tidy(): Promise<void> {
    if (!this.dir) return;
    const names = await readdir(this.dir).catch(() => ['unknown']);
    if (names.every((name) => name === 'tiles' || name.startsWith('input.')))
      await rm(this.dir, { recursive: true, force: true }).catch(() => {});
  }

  /** Whether somebody has chosen the color. For a sold piece that is always so, even if it has the form's default. */
  private isColorChosen(): boolean {
    const isChanged = ({ type, key, default: usual }: MakerField) =>
      type === 'color' && this.values[key] !== usual;
    return fields(this.request.params).as_sold === true || this.maker.fields.some(isChanged);
  }

  private throwIfStopped(): void {
    if (this.job.stopped) throw stopError();
  }

  /** Removes passwords and other secrets from a text that is logged or reported. */
  private readonly hide = (words: string): string => {
    const notSecret = stuKeep(this.values);
    const secrets = Object.entries(this.values).filter(([key, value]) => !(key in notSecret) && value !== '');
    return secrets.reduce((rest, [, value]) => {
      const escaped = JSON.stringify(String(value)).slice(1, -1);
      return rest.replaceAll(String(value), '…').replaceAll(escaped, '…');
    }, words);
  };

  /** Returns the owner's models that the maker works on, as parameters for the engine. */
  private models(): Params {
    const { request, ctx } = this;
    const find = (path: unknown, kind: string) => {
      const file = ctx.inModels(path);
      if (!file?.toLowerCase().endsWith(kind) || !isFile(file)) return null;
      // The whole folder, because a colored model's materials are next to it.
      this.modelFolders.push(dirname(file));
      return file;
    };
    if (this.maker.needs === 'model') {
      const open = find(request.model, '.blend');
      if (!open)
        throw new PlainError(
          whyMissing(
            request.model,
            'Pick one of your 3D models first. (If you picked one, its files were moved or deleted.)',
          ),
        );
      // Removes the point at the end: the name may be a sentence from a task, and more words will follow it.
      const name = (text(request.modelName) || titleOf(dirname(open))).slice(0, 80);
      return { open, model_name: name.replace(/[\s.]+$/, '') || name };
    }
    if (this.maker.needs !== 'models') return {};
    const picked = list(request.models).map(fields);
    if (picked.length === 0) throw new PlainError('Pick at least one of your 3D models first.');
    const countOf = ({ count }: Fields) => Math.max(1, Math.round(Number(count)) || 1);
    // Refuses too many models instead of leaving some out. The owner might only miss those when packing the order.
    if (picked.length > ONE_RUN.models || picked.some((model) => countOf(model) > ONE_RUN.copies))
      throw new PlainError(
        `That's too much for one go. Take up to ${ONE_RUN.models} models and up to ${ONE_RUN.copies} of each, and make the rest after that.`,
      );
    const models = picked.map((model) => {
      const { stl: path, colored: inColors, hex, name } = model;
      const stl = find(path, '.stl');
      if (!stl)
        throw new PlainError(
          whyMissing(path, 'One of the models you picked was moved or deleted. Pick them again.'),
        );
      // eslint-disable-next-line no-control-regex
      const called = (text(name) || titleOf(dirname(stl))).replace(/[\u0000-\u001f]/g, ' ').slice(0, 80);
      const colored = find(inColors, '.3mf') ?? find(inColors, '.obj') ?? coloredBeside(stl);
      return {
        stl,
        ...(colored && { colored }),
        ...(/^#[0-9a-f]{6}$/.test(text(hex)) && { hex }),
        name: called,
        count: countOf(model),
      };
    });
    return { models };
  }

  /** Returns the folder of photos that the owner picked instead of one picture. */
  private photoFolder() {
    const { maker, request } = this;
    if (maker.local !== 'photo' || !maker.batch || !text(request.batchToken)) return null;
    const folder = photo.batchFor(request.batchToken);
    if (!folder) throw new PlainError('Pick the folder again.');
    return folder;
  }

  private async picture(): Promise<InputPicture | null> {
    const { maker, values, request } = this;
    const given = (isRecord(request.image) && request.image.data) || request.imagePath;
    if (!takesPicture(maker, values) || (maker.imageOptional && !given)) return null;
    return writePicture(request, maker, this.dir, this.ctx.inModels);
  }

  /** Prepares what the engine can't make itself, such as a QR code or an AI's plan. */
  private async prepared(picture: InputPicture | null): Promise<Params> {
    const { maker, values, job, ctx, request } = this;
    switch (maker.pre) {
      case 'qr':
        return { qr: makeQr(values) };
      case 'terrain': {
        const services = { ...this.options.maps, log: ctx.log, version: ctx.app.version };
        return { ...(await terrain(values, this.dir, job, services)) };
      }
      case 'meshy':
        return { mesh: await this.mesh(picture) };
      case 'ai_remodel':
      case 'ai_floorplan': {
        const { plan, question } = await aiPlan(maker.pre, values, picture, request, job, ctx);
        this.askedPlan = question;
        return { plan };
      }
      default:
        return {};
    }
  }

  private async mesh(picture: InputPicture | null): Promise<string> {
    const { job, ctx } = this;
    if (!picture || picture.mime === 'image/svg+xml')
      throw new PlainError('Image to 3D needs a PNG or JPG picture.');
    const addCredits = (credits: unknown) => {
      job.usage.credits += Number(credits) || 0;
      job.usage.cost = job.usage.credits * CREDIT_USD;
    };
    job.say('Sending your picture to Meshy');
    const { signal } = job.handle;
    const onProgress = (percent: number) =>
      job.say(`Meshy is turning your picture into 3D: ${Math.round(percent)}%`);
    const file = join(this.dir, 'meshy.glb');
    try {
      const sent = { mime: picture.mime, data: picture.bytes.toString('base64') };
      this.sentPicture = sent.data;
      const left = Number(this.request.left ?? Infinity);
      const mayPay = (dollars: number) => dollars <= left - job.usage.cost + 1e-6;
      const model = await imageTo3d(ctx.keyFor('meshy'), sent, { signal, onProgress, mayPay });
      addCredits(model.credits);
      job.say('Downloading the model from Meshy');
      await grab(model.glb, file, 300, signal);
    } catch (error) {
      // Meshy bills a model as soon as it has begun, even if the owner stops the run.
      addCredits(fields(error).credits);
      this.throwIfStopped();
      throw error;
    }
    return file;
  }

  private async runWorker(
    params: Params,
    batch: ReturnType<Work['photoFolder']>,
  ): Promise<RecipeReply | undefined> {
    const { maker, dir, job, request } = this;
    const deps = { aiDownload: request.aiDownload === true };
    if (maker.local === 'photo') return photo.make(maker, params, dir, job, { ...deps, batch });
    if (maker.local !== 'vector') {
      const { image } = params;
      const traced = maker.accept === 'logo' && typeof image === 'string' && !image.endsWith('.svg');
      return this.runRecipe(
        traced ? { ...params, image: await (await vector()).evenPicture(image) } : params,
      );
    }
    const cleaner = params.preclean === true && (await photo.preclean(String(params.image), dir, job, deps));
    return (await vector()).make(maker, { ...params, ...(cleaner && { image: cleaner }) }, dir, job);
  }

  private async runRecipe({ open, ...params }: Params): Promise<RecipeReply> {
    const { maker, job, ctx, dir } = this;
    const engine = new EngineRun();
    const kill = () => engine.stop();
    job.handle.signal.addEventListener('abort', kill);
    try {
      // The owner may have stopped the run before the listener was added.
      this.throwIfStopped();
      const exe = await engine.engine(ctx.ensureEngine, (state) => job.say(engineText(state)));
      job.say('Starting the 3D engine');
      // The engine never gets secrets. It doesn't need them: the Wi-Fi password, for example, is already in the QR
      // code.
      const secret = Object.keys(this.values).filter((key) => !(key in stuKeep(this.values)));
      const safe = { ...params, ...Object.fromEntries(secret.map((key) => [key, ''])) };
      const minutes = Math.min(120, Math.max(1, maker.timeout ?? maker.timeout_min ?? 20));
      const command = {
        cmd: 'studio',
        recipe: maker.id,
        params: {
          ...safe,
          paper: usualPaper(ctx.app.locale()),
          decimal_comma: hasDecimalComma(ctx.app.locale()),
          color_chosen: this.isColorChosen(),
        },
        out: dir,
        ...(open != null && { open }),
      };
      return await engine.with(exe, { dir, reads: this.modelFolders }, () =>
        engine.bridge!.send(command, minutes * MINUTE, (line) => job.say(line)),
      );
    } finally {
      job.handle.signal.removeEventListener('abort', kill);
      void engine.end();
    }
  }
}
