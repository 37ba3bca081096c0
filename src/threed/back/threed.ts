import { existsSync } from 'node:fs';
import { gemini } from '../../ai/back/api.js';
import { modelName } from '../../ai/core/models.js';
import { BUILDS_3D, isProvider, PROV, type ProviderId } from '../../ai/core/providers.js';
import { answerPage, type ModuleContext } from '../../base/back/context.js';
import { userErr } from '../../base/back/plain_errors.js';
import { userPath } from '../../base/back/platform.js';
import { stopError } from '../../base/back/stopped.js';
import { wasStopped } from '../../base/back/stopped.js';
import { PlainError } from '../../base/core/plain_error.js';
import type { Failure } from '../../base/core/result.js';
import { countBuilds, engineText, ensurePinned, NOT_SET_UP, STOPPED_ANSWER } from '../../engine/back/api.js';
import { ownPrinter } from '../../printer/back/api.js';
import { whyMissing } from '../../sync/back/api.js';
import { BUILDS, type BuildAnswer, type BuildNews, type BuildRefused, type Rates } from '../core/channels.js';
import type { ModelBuild } from './build.js';
import { paidFor } from './paid_for.js';
import { Job, waitText } from './job.js';
import { MeshyJob } from './meshy_job.js';
import { ratesOf, readRequest } from './request.js';
import { running } from './running.js';

const MODELS = userPath(['Pelmora', 'Models']);

type Request = ReturnType<typeof readRequest>;
type Context = Pick<
  ModuleContext,
  | 'handle'
  | 'toWin'
  | 'readJSON'
  | 'writeJSON'
  | 'keyFor'
  | 'inModels'
  | 'jobDir'
  | 'ensureEngine'
  | 'onPageReset'
  | 'log'
> & { app: Pick<ModuleContext['app'], 'onWillQuit'> };

const refuse = (error: string): Failure => ({ ok: false, error });

/** Builds models for agents, with the AI designer or with Meshy from a picture. At most two are built at once. */
export function register(ctx: Context): void {
  countBuilds(() => running.count);
  paidFor.keepIn(ctx);
  ctx.onPageReset(() => running.stopAll());
  ctx.app.onWillQuit(() => running.killAll());
  answerPage(ctx, BUILDS, {
    run: (request) =>
      begin(ctx, readRequest(request)).catch((error: unknown) => refuse(userErr(ctx.log, '3d', error))),
    stop(id) {
      running.stop(id);
      return true;
    },
    atLimit(id) {
      running.atLimit(id);
      return true;
    },
  });
}

async function begin(ctx: Context, request: Request): Promise<BuildAnswer> {
  const { id, meshy, task } = request;
  // There must be no `await` before `running.set`, or two requests could both take the last place.
  const refused = meshy ? whyNoMeshy(ctx, request) : whyNoDesigner(ctx, request);
  if (refused) return refused;
  if (running.full)
    return refuse('Two 3D models are already being built. Wait for one to finish, then send this again.');
  const model = (path: unknown) => {
    const file = meshy ? null : ctx.inModels(path);
    return file && existsSync(file) ? file : null;
  };
  const from = model(request.from);
  const built = model(request.built);
  if (!meshy && request.from !== null && !from && !built)
    return refuse(
      whyMissing(
        request.from,
        "The earlier model file is missing, so it can't be revised. Send it as a new task instead.",
      ),
    );
  if (running.has(id)) return refuse('That 3D job is already running.');
  let dir: string;
  try {
    dir = ctx.jobDir(task);
  } catch (error) {
    return refuse(
      userErr(ctx.log, '3d dir', error, "The model's folder couldn't be made. Try again.", MODELS),
    );
  }
  const waiting = new AbortController();
  const { signal } = waiting;
  running.set(id, { stop: () => waiting.abort(), cost: () => 0 });

  const emit = (news: BuildNews) => ctx.toWin(BUILDS.onProgress, { jobId: id, ...news });
  const status = (text: string) => emit({ type: 'status', text });
  let build: ModelBuild;
  try {
    const ensure = meshy ? ctx.ensureEngine : ensurePinned;
    const exe = await ensure((state) => status(engineText(state)), signal).catch((error: unknown) => {
      if (signal.aborted || wasStopped(error)) throw error;
      throw new PlainError(userErr(ctx.log, '3d engine', error, NOT_SET_UP, "the app's data folder"));
    });
    const used =
      request.provider === 'gemini' && !meshy
        ? await pickGemini(ctx, request, status, signal)
        : { model: request.model, rates: request.rates };
    if (signal.aborted) throw stopError();
    const options = {
      id,
      exe,
      dir,
      inModels: ctx.inModels,
      task,
      budget: request.budget,
      pieces: request.pieces,
      emit,
      log: ctx.log,
    };
    build = meshy
      ? new MeshyJob({ ...options, meshyKey: ctx.keyFor('meshy'), image: pictureOf(request)! })
      : new Job({
          ...options,
          ...used,
          provider: request.provider as ProviderId,
          key: ctx.keyFor(request.provider),
          tripoKey: ctx.keyFor('tripo') || null,
          attachments: request.attachments,
          ctx: request.ctx,
          altRates: request.altRates,
          plate: ownPrinter().bed,
          from,
          built,
        });
  } catch (error) {
    running.end(id);
    if (signal.aborted || wasStopped(error)) return STOPPED_ANSWER;
    if (error instanceof PlainError) return refuse(error.message);
    throw error;
  }
  build.othersSpent = running.othersSpent(build);
  running.set(id, build);
  void build
    .run()
    .catch((error: unknown) => {
      const why = userErr(ctx.log, '3d job', error, 'Try again, or restart Pelmora.', MODELS);
      emit({ type: 'error', error: `The 3D build couldn't start. ${why}`, cost: build.cost() });
    })
    .finally(() => running.end(id));
  return { ok: true, jobId: id, dir };
}

const pictureOf = ({ attachments }: Request) =>
  attachments.find(({ mime }) => mime === 'image/png' || mime === 'image/jpeg');

function whyNoMeshy(ctx: Context, request: Request): BuildRefused | null {
  if (!ctx.keyFor('meshy'))
    return { ...refuse('Add your Meshy key in Settings first (Settings › 3D Workshop).'), needKey: 'meshy' };
  return pictureOf(request)
    ? null
    : refuse('Image to 3D needs a PNG or JPG picture. Attach one and send it again.');
}

function whyNoDesigner(ctx: Context, { provider }: Request): BuildRefused | null {
  if (!isProvider(provider) || !PROV[provider].t3d)
    return refuse(`The 3D designer works with ${BUILDS_3D}. Switch this agent in the Team tab.`);
  return ctx.keyFor(provider) ? null : refuse(`Add your ${PROV[provider].label} key in Settings first.`);
}

/**
 * Picks the Gemini model for a build. A build uses the same one from start to end, so it has to be one that answers
 * now.
 */
async function pickGemini(
  ctx: Context,
  { model, rates, altRates }: Request,
  status: (text: string) => void,
  signal: AbortSignal,
): Promise<{ model: string; rates: Rates }> {
  const onWait = (seconds: number) => status(waitText(seconds));
  const pick = await gemini.pick(ctx.keyFor('gemini'), model, { use: '3d', signal, onWait });
  if (pick.from && pick.why !== '3d')
    status(
      `${modelName(pick.from)} isn't answering well right now, so this build uses ${modelName(pick.model)}`,
    );
  else if (pick.last)
    status('Gemini is answering slowly right now, so this build may take longer than usual');
  return { model: pick.model, rates: (pick.model !== model && ratesOf(altRates[pick.model])) || rates };
}
