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
  /**
   * The fast model, which is downloaded together with 'Best edges'. If 'Best edges' fails, this replaces `model` for
   * the rest of the job.
   */
  spare: string | null;
  /** What the owner reads if the fast model took over. */
  notice?: string;
  runtime: string | null;
  ids: string[];
  ready: boolean;
  mb: number;
  bestCutout: boolean;
  bestEnlarge: boolean;
}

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
/**
 * 'Best edges' counts as failed if it makes no progress for BEST_IDLE_MS, or if the owner stops it after TOO_SLOW_MS.
 */
const BEST_IDLE_MS = 240_000;
const TOO_SLOW_MS = 90_000;

const SOON = {
  enlarge: "The photo enlarger is coming soon, in a free update. There's nothing to download for it yet.",
  cutout: 'The photo AI is coming soon, in a free update.',
};

const FAILED = sysText`'Best edges' didn't work on this PC, so the fast photo AI took over. From now on Pelmora picks the fast one here.`;
const NOT_FETCHED = "'Best edges' couldn't be downloaded this time, so the fast photo AI took over.";

/** During development, PELMORA_AI_MODELS can name a different allow-list, with links to any server. */
function allowList(packaged: boolean): AllowList {
  const other = packaged ? undefined : process.env.PELMORA_AI_MODELS;
  return new AllowList(readAllowList(other), { anyLink: other !== undefined });
}

/** The photo AI of this computer. Chooses the model, downloads it, and runs it in the hidden page. */
export class PhotoAi {
  readonly packs: Packs;
  private readonly page: HiddenPage;
  private readonly threads: number;
  private device: Promise<AiDevice> | undefined;
  /** Whether 'Best edges' has failed, or couldn't be downloaded, since Pelmora started. */
  private bestGaveUp = false;
  private isBestRunning = false;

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

  /** Which tools this version has a model for. Doesn't start the hidden page. */
  available(): { cutout: boolean; enlarge: boolean } {
    const { list } = this.packs;
    const runtime = list.pinned('ort-cpu') || list.pinned('ort-gpu');
    const has = (task: Task) => runtime && list.availableIds(task).length > 0;
    return { cutout: has('cutout'), enlarge: has('enlarge') };
  }

  /** Asks the hidden page what this computer can do. The answer is cached, unless the request was stopped. */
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
    const [model, spare] = fast && want !== 'best' && this.hasBestFailed() ? [fast, null] : [first, fast];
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

  private hasBestFailed(): boolean {
    const { bestFailed, bestRuns } = fields(this.ctx.readJSON(LEARNED, {}));
    // `bestRuns` is saved while 'Best edges' runs. If it is set and nothing is running, the last run never ended:
    // Pelmora or the whole computer has probably crashed.
    return this.bestGaveUp || bestFailed === true || (bestRuns === true && !this.isBestRunning);
  }

  private switchToFast(choice: PhotoChoice, notice: string): void {
    this.bestGaveUp = true;
    Object.assign(choice, { model: choice.spare, spare: null, notice });
  }

  private remember(learned: { bestFailed?: true; bestRuns?: true }): void {
    try {
      this.ctx.writeJSON(LEARNED, learned);
    } catch (error) {
      // The job can go on even if this can't be saved.
      this.ctx.log('photo', LEARNED.name, error);
    }
  }

  label(model: string): string {
    return this.packs.list.pack(model)?.label ?? '';
  }

  /** Downloads what the choice needs. Throws if the owner hasn't agreed to a download. */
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
      // The models come from different servers, so one of them may still work. Either one can make a cut-out.
      if (this.packs.installed(spare)) this.switchToFast(choice, NOT_FETCHED);
      else await this.download([model!], job);
    }
  }

  private async download(ids: readonly string[], job: AiJobContext): Promise<void> {
    let reportedAt = 0;
    await this.packs.setup(ids, {
      signal: job.signal,
      onProgress({ have, total }) {
        if (Date.now() - reportedAt < SAY_EVERY && have < total) return;
        reportedAt = Date.now();
        const percent = Math.min(99, Math.floor((have / total) * 100));
        const [got, all] = [have, total].map((bytes) => Math.round(bytes / MB));
        job.say(`Downloading the photo AI (one time): ${percent}% · ${got} of ${all} MB`);
      },
    });
  }

  /**
   * Cuts out a product. If 'Best edges' fails, this changes `choice`, so that the job's other photos use the fast
   * model too.
   */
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
    this.isBestRunning = true;
    this.remember({ bestRuns: true });
    try {
      const made = await this.runOne(work, job, true);
      this.remember({});
      return made;
    } catch (error) {
      // If the owner stops 'Best edges' after such a long time, it is too slow for this computer.
      this.remember(wasStopped(error) && Date.now() - began > TOO_SLOW_MS ? { bestFailed: true } : {});
      const { blameless, empty } = error as Flags;
      // If there is no product in the photo, the fast model would cut out something else.
      if (wasStopped(error) || empty) throw error;
      this.ctx.log('photo', choice.model, error);
      const blameBest = () => {
        this.remember({ bestFailed: true });
        this.switchToFast(choice, FAILED);
      };
      // If 'Best edges' finds nothing, that counts as its failure only if the fast model finds a product in the same
      // photo.
      if (!blameless) blameBest();
      job.say('Going on with the fast photo AI');
      await this.download([spare], job);
      // Run it on the processor, because the large model may have crashed the graphics card.
      const rt = { ...work.rt, gpu: false };
      const made = await this.runOne({ ...work, model: this.packs.modelInfo(spare), rt }, job);
      if (blameless) blameBest();
      return made;
    } finally {
      this.isBestRunning = false;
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
    const options = { signal, onProgress: say, ...(heavy && { idleMs: BEST_IDLE_MS }) };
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
