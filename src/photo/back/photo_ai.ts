import { sysText } from '../../base/core/system_words.js';
import { availableParallelism, freemem, totalmem } from 'node:os';
import { join } from 'node:path';
import type { ModuleContext } from '../../base/back/context.js';
import { wasStopped } from '../../base/back/stopped.js';
import { fields } from '../../base/core/read.js';
import type { AiWork, CutoutOptions, EnlargeOptions, Made } from '../core/jobs.js';
import {
  BEST_EDGES,
  maxOutMP,
  pickCutoutModel,
  pickEnlargeModel,
  pickRuntime,
  type AiPower,
} from '../core/photo_core.js';
import { AllowList, readAllowList } from './allow_list.js';
import { plainError, type Flags } from './errors.js';
import { HiddenPage } from './hidden_page.js';
import { Packs } from './packs.js';
import { LEARNED } from '../core/data.js';

export type Task = 'cutout' | 'enlarge';

export interface AiDevice extends AiPower {
  coi: boolean;
  adapter: string;
}

export interface PhotoChoice {
  env: AiDevice;
  model: string | null;
  /** The fast model, downloaded with 'Best edges': it becomes the job's `model` when that one fails. */
  spare: string | null;
  /** For the owner, once that has happened. */
  notice?: string;
  runtime: string | null;
  ids: string[];
  ready: boolean;
  mb: number;
  bestCutout: boolean;
  bestEnlarge: boolean;
}

/** What a job may use of the owner's run. */
export interface AiJobContext {
  say: (text: string) => void;
  signal: AbortSignal;
  /** The owner agreed to the one-time download. */
  mayDownload: boolean;
}

type Context = Pick<ModuleContext, 'app' | 'DATA' | 'log' | 'readJSON' | 'writeJSON'>;

const MB = 1_000_000;
const SAY_EVERY = 400;
const PROBE_MS = 30_000;
/** 'Best edges' without a word, and the owner's own patience. */
const HANGS = 240_000;
const TOO_SLOW = 90_000;

const SOON = {
  enlarge: "The photo enlarger is coming soon, in a free update. There's nothing to download for it yet.",
  cutout: 'The photo AI is coming soon, in a free update.',
};

const FAILED = sysText`'Best edges' didn't work on this PC, so the fast photo AI took over. From now on Pelmora picks the fast one here.`;
const NOT_FETCHED = "'Best edges' couldn't be downloaded this time, so the fast photo AI took over.";

/** A developer's copy may bring an allow-list, and so a server, of its own. */
function allowList(packaged: boolean): AllowList {
  const other = packaged ? undefined : process.env.PELMORA_AI_MODELS;
  return new AllowList(readAllowList(other), { anyLink: other !== undefined });
}

/** The photo AI of this computer: what it can run, what it has downloaded, and the page that does the work. */
export class PhotoAi {
  readonly packs: Packs;
  private readonly page: HiddenPage;
  private readonly threads: number;
  private device: Promise<AiDevice> | undefined;
  /** 'Best edges' failed, or couldn't be downloaded, since Pelmora started. */
  private gaveWay = false;
  private runsBest = false;

  constructor(
    private readonly ctx: Context,
    origin: string,
    list = allowList(ctx.app.packaged),
  ) {
    const { app, DATA } = ctx;
    this.packs = new Packs(list, join(DATA(), 'ai-runtime'), origin);
    this.page = new HiddenPage(app, origin, this.packs);
    this.threads = (!app.packaged && Number(process.env.PLM_TEST_AI_THREADS)) || 0;
  }

  close(): void {
    this.page.close();
  }

  async forget(): Promise<boolean> {
    this.close();
    return this.packs.remove();
  }

  /** Which tools this version can run at all; starts nothing. */
  available(): { cutout: boolean; enlarge: boolean } {
    const { list } = this.packs;
    const runtime = list.pinned('ort-cpu') || list.pinned('ort-gpu');
    const has = (task: Task) => runtime && list.availableIds(task).length > 0;
    return { cutout: has('cutout'), enlarge: has('enlarge') };
  }

  /** Found out once; a look that was cut short is taken again. */
  private probe(): Promise<AiDevice> {
    this.device ??= this.page.call({ op: 'probe' }, { idleMs: PROBE_MS }).then(
      (found) => this.deviceOf(found),
      (error: unknown) => {
        if (wasStopped(error)) this.device = undefined;
        return this.deviceOf({});
      },
    );
    return this.device;
  }

  private deviceOf({ webgpu = false, coi = false, cores = 0, adapter = '' }: Partial<AiDevice>): AiDevice {
    return {
      webgpu,
      coi,
      cores: Math.max(1, cores || availableParallelism()),
      memGB: Math.round(totalmem() / 1e9),
      adapter: adapter.slice(0, 80),
    };
  }

  async choose(task: Task, want: string): Promise<PhotoChoice> {
    const env = await this.probe();
    const { list } = this.packs;
    const pick = task === 'enlarge' ? pickEnlargeModel : pickCutoutModel;
    const models = list.availableIds(task);
    const first = pick(env, models, want);
    const others = models.filter((id) => id !== BEST_EDGES);
    const fast = first === BEST_EDGES ? pickCutoutModel(env, others, 'fast') : null;
    const [model, spare] = fast && want !== 'best' && this.failedHere() ? [fast, null] : [first, fast];
    const runtime = [pickRuntime(env), 'ort-cpu'].find((id) => list.pinned(id)) ?? null;
    const ids = model && runtime ? [runtime, ...(spare ? [spare] : []), model] : [];
    return {
      env,
      model,
      spare,
      runtime,
      ids,
      ready: ids.length > 0 && ids.every((id) => this.packs.installed(id)),
      mb: this.packs.mbOf(ids),
      bestCutout: list.pinned(BEST_EDGES),
      bestEnlarge: env.webgpu === true && list.pinned('esrgan-x4plus'),
    };
  }

  private failedHere(): boolean {
    const { bestFailed, bestRuns } = fields(this.ctx.readJSON(LEARNED, {}));
    // A run that is still noted, and isn't this one's, ended with Pelmora or the whole computer.
    return this.gaveWay || bestFailed === true || (bestRuns === true && !this.runsBest);
  }

  /** Hands the rest of a job from 'Best edges' to the fast model. */
  private giveWay(choice: PhotoChoice, notice: string): void {
    this.gaveWay = true;
    Object.assign(choice, { model: choice.spare, spare: null, notice });
  }

  private remember(learned: { bestFailed?: true; bestRuns?: true }): void {
    try {
      this.ctx.writeJSON(LEARNED, learned);
    } catch (error) {
      // A full disk or a held file is no reason to end the job.
      this.ctx.log('photo', LEARNED.name, error);
    }
  }

  label(model: string): string {
    return this.packs.list.pack(model)?.label ?? '';
  }

  /** Makes sure that what was chosen is there, downloading it if the owner agreed. */
  async prepare(task: Task, choice: PhotoChoice, job: AiJobContext): Promise<void> {
    const { ids, ready, mb, runtime, model, spare } = choice;
    if (ids.length === 0) throw plainError(SOON[task], { notAvailable: true });
    if (ready) return;
    if (!job.mayDownload)
      throw plainError(`The photo AI needs a one-time download (about ${mb} MB) first.`, {
        needsDownload: { mb },
      });
    try {
      await this.download(ids, job);
    } catch (error) {
      if (wasStopped(error) || !spare || !this.packs.installed(runtime!)) throw error;
      this.ctx.log('photo', 'download', error);
      // The two models come from different servers, and either makes a cut-out.
      if (this.packs.installed(spare)) this.giveWay(choice, NOT_FETCHED);
      else await this.download([model!], job);
    }
  }

  private async download(ids: readonly string[], job: AiJobContext): Promise<void> {
    let said = 0;
    await this.packs.setup(ids, {
      signal: job.signal,
      onProgress({ have, total }) {
        if (Date.now() - said < SAY_EVERY && have < total) return;
        said = Date.now();
        const percent = Math.min(99, Math.floor((have / total) * 100));
        const [got, all] = [have, total].map((bytes) => Math.round(bytes / MB));
        job.say(`Downloading the photo AI (one time): ${percent}% · ${got} of ${all} MB`);
      },
    });
  }

  /** Every cut-out comes through here. When 'Best edges' fails, `choice` is changed for the job's other photos too. */
  async cutout(
    input: Uint8Array,
    choice: PhotoChoice,
    opts: CutoutOptions,
    job: AiJobContext,
  ): Promise<Made> {
    const work = { op: 'cutout' as const, input, ...this.tools(choice), opts };
    const { spare } = choice;
    if (!spare) return this.runOne(work, job);
    const began = Date.now();
    this.runsBest = true;
    this.remember({ bestRuns: true });
    try {
      const made = await this.runOne(work, job, true);
      this.remember({});
      return made;
    } catch (error) {
      // Nobody waits that long for a photo and then wants the same again.
      this.remember(wasStopped(error) && Date.now() - began > TOO_SLOW ? { bestFailed: true } : {});
      const { blameless, empty } = error as Flags;
      // The fast model would take something else for a product.
      if (wasStopped(error) || empty) throw error;
      this.ctx.log('photo', choice.model, error);
      const failed = () => {
        this.remember({ bestFailed: true });
        this.giveWay(choice, FAILED);
      };
      // An empty mask is the model's fault only when the fast one finds a product in the same photo.
      if (!blameless) failed();
      job.say('Going on with the fast photo AI');
      await this.download([spare], job);
      // On the processor: the graphics card may have gone down with the large model.
      const rt = { ...work.rt, gpu: false };
      const made = await this.runOne({ ...work, model: this.packs.modelInfo(spare), rt }, job);
      if (blameless) failed();
      return made;
    } finally {
      this.runsBest = false;
    }
  }

  enlarge(
    input: Uint8Array,
    choice: PhotoChoice,
    scale: EnlargeOptions['scale'],
    job: AiJobContext,
  ): Promise<Made> {
    const opts = { scale, maxMP: maxOutMP(Math.round(freemem() / MB)) };
    return this.runOne({ op: 'enlarge', input, ...this.tools(choice), opts }, job);
  }

  private tools({ model, runtime }: PhotoChoice) {
    return { model: this.packs.modelInfo(model!), rt: this.packs.runtimeInfo(runtime!, this.threads) };
  }

  private async runOne(
    work: Extract<AiWork, { input: Uint8Array }>,
    { say, signal }: AiJobContext,
    heavy = false,
  ): Promise<Made> {
    const options = { signal, onProgress: say, ...(heavy && { idleMs: HANGS }) };
    const { files, stats } = await this.page.call(work, options).catch(async (error: unknown) => {
      if (!wasStopped(error) && !(error as Flags).blameless)
        await this.packs.recheck([work.rt.pack, work.model.id]);
      throw error;
    });
    return {
      files: files.filter(({ name, data }) => /^[a-z]+\.(png|jpg)$/.test(name) && data.length > 0),
      stats,
    };
  }
}
