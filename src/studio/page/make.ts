import { TEXT_TASK } from '../../ai/core/request.js';
import { plainly } from '../../base/page/attempt.js';
import { uid } from '../../base/core/uid.js';
import { stuKeep } from '../../office/core/secrets.js';
import { rateOf } from '../../office/core/providers.js';
import { nameOf } from '../../office/core/short_title.js';
import type { InboxItem } from '../../office/core/state.js';
import { MESHY_USD } from '../../threed/core/meshy_price.js';
import { FIGURE_KEPT } from '../../threed/core/channels.js';
import type { MakerDescriptor, StudioRequest, StudioResult } from '../core/channels.js';
import { coloredFile } from '../../models/core/model.js';
import { takesPicture, usesAi, usesMeshy, wrongText } from '../core/values.js';
import { own } from './own.js';
import { runsChanged, stopRun } from './runs.js';
import { signSvg } from './signs.js';
import { STU, type StudioPageJob } from './state.js';
import { filledIn, NOT_ALL, stuModels, type StudioRerun, type StudioView } from './view.js';

const MOST = 2;

type Made = Extract<StudioResult, { ok: true }>;
type Refused = Extract<StudioResult, { ok: false }>;

/** Forms that are asking whether to download something. Another click on the Make button must not ask again. */
const askingForms = new WeakSet<StudioView>();

/** Runs the maker of the form. `onScreen` tells whether the owner is looking at that form. */
export async function stuGo(view: StudioView, onScreen: () => boolean, redraw: () => void): Promise<void> {
  if (view.jobId || askingForms.has(view) || globalThis.PLM_PHOTO?.soon(view.d.id)) return;
  view.needKey = null;
  view.err = whyNot(view);
  redraw();
  if (view.err) return;
  askingForms.add(view);
  const extraFields = await Promise.resolve(globalThis.PLM_PHOTO?.beforeRun(view) ?? {}).finally(() =>
    askingForms.delete(view),
  );
  if (extraFields === false || view.jobId || !onScreen()) return;

  const { S } = own.office;
  const { provider } = S.settings;
  const id = uid() + uid();
  const agent = own.office.designerId();
  const cost = mayCost(view.d);
  const request: StudioRequest = {
    jobId: id,
    recipe: view.d.id,
    title: view.d.title,
    params: { ...view.vals },
    provider,
    aiModel: S.settings.model[provider] ?? '',
    rates: rateOf(S.settings, provider),
    // If the price is over the budget, the run starts with 0 dollars, because Meshy may already have been paid for a
    // model of this picture.
    left: own.office.overBudget(agent, cost) ? 0 : own.office.budgetLeft(agent),
    ...inputs(view),
    ...extraFields,
  };
  const run: StudioPageJob = { d: view.d, view, status: 'Starting…', started: Date.now() };
  STU.jobs.set(id, run);
  Object.assign(view, { jobId: id, err: '', info: '', result: null, madeOf: filledIn(view) });
  runsChanged();
  const done = own.office.atWork({
    id,
    by: '3D Studio',
    sign: `<span class="stu-sign ${view.d.group}">${signSvg(view.d.icon)}</span>`,
    state: 'Making',
    task: () => `${view.d.title} · ${run.status}`,
    show: async () => (await import('./window.js')).openStudio({ jobId: id }),
    stop: () => stopRun(id),
    stopping: () => run.stopping === true,
    lost: itemOf(request, view.d.title, {}),
  });
  const billed = cost && own.office.mayBill(agent, cost, id);
  const answer = await plm.studio
    .run(request)
    .catch((error: unknown): Refused => ({ ok: false, error: plainly(error) }));
  STU.jobs.delete(id);
  view.jobId = null;
  own.office.countSpend(agent, answer.cost ?? 0, answer.inTok, answer.outTok);
  if (billed) billed();
  const item = answer.ok
    ? await arrived(view, request, answer, onScreen())
    : failed(view, request, answer, onScreen());
  done();
  if (item) {
    S.inbox = S.inbox.filter((other) => other.uid !== view.failure);
    own.office.arrive(item);
  }
  runsChanged();
}

/** Returns about how many US dollars a run costs. */
function mayCost(d: MakerDescriptor): number {
  if (usesMeshy(d)) return MESHY_USD;
  return usesAi(d) ? own.office.cost(TEXT_TASK.inTok, TEXT_TASK.outTok) : 0;
}

/** Returns why the maker can't run now, or an empty string if it can. */
function whyNot(view: StudioView): string {
  const { d, pic, batch } = view;
  if (takesPicture(d, view.vals) && !pic && !d.imageOptional && !batch) return 'Pick a picture first.';
  for (const field of d.fields) {
    const why = wrongText(field, view.vals);
    if (why) return `"${field.label}": ${why}`;
  }
  const usable = stuModels(d).map((item) => item.uid);
  if (d.needs === 'model' && !usable.includes(view.model ?? '')) return 'Pick one of your models first.';
  if (d.needs === 'models') {
    const removed = [...view.models.keys()].filter((picked) => !usable.includes(picked));
    for (const picked of removed) view.models.delete(picked);
    if (view.models.size === 0) return 'Pick at least one of your models first.';
    if (removed.length > 0) return NOT_ALL;
  }
  const { office } = own;
  const builds = Object.values(office.A).filter(
    ({ state, job }) => state === 'working' && job?.kind === 'model',
  );
  if (STU.jobs.size + builds.length >= MOST)
    return 'Two 3D jobs are already running. Wait for one to finish, then try again.';
  if (!usesAi(d) && !usesMeshy(d)) return '';
  // A run with Meshy is allowed even if its price is over the budget. A model of this picture may already have been
  // paid for, and only the back end knows that.
  return office.overBudget(office.designerId(), usesMeshy(d) ? 0 : mayCost(d));
}

function inputs({ d, vals, pic, model, models }: StudioView): Partial<StudioRequest> {
  const item = (id: string) => stuModels(d).find((other) => other.uid === id)!;
  if (d.needs === 'model') {
    const picked = item(model!);
    return { model: picked.model!.blend, modelName: nameOf(picked).slice(0, 80) };
  }
  if (d.needs === 'models')
    return {
      models: [...models].map(([id, count]) => {
        const picked = item(id);
        const { stl, ...files } = picked.model!;
        return { stl: stl!, colored: coloredFile(files), name: nameOf(picked).slice(0, 60), count };
      }),
    };
  if (!pic || !takesPicture(d, vals)) return {};
  const { name, mime, data, path } = pic;
  return data === undefined ? { imagePath: path } : { image: { name, mime, data } };
}

function itemOf(request: StudioRequest, title: string, more: Partial<InboxItem>): InboxItem {
  const { recipe, params = {}, imagePath, model = null, models = null } = request;
  // The values for "Make another". Passwords aren't saved, so the owner types them again.
  const again: StudioRerun = {
    recipe,
    params: stuKeep(params) as typeof params,
    input: imagePath ?? null,
    model,
    models,
  };
  return {
    uid: uid(),
    id: own.office.designerId(),
    task: `3D Studio · ${title}`,
    files: [],
    text: '',
    at: Date.now(),
    ...more,
    studio: { ...again, ...more.studio },
  };
}

async function arrived(
  view: StudioView,
  request: StudioRequest,
  answer: Made,
  showing: boolean,
): Promise<InboxItem> {
  const { office } = own;
  const { kind, title, summary, files, preview, model, dir, input, cost, inTok, outTok } = answer;
  const thumb = preview && (await office.thumbOf(preview, 'image/png', kind === 'files'));
  const picture = files.find(({ type }) => type === 'png')?.path;
  const item = itemOf(request, title, {
    text: summary,
    thumb: thumb || null,
    cost,
    inTok,
    outTok,
    status: 'new',
    ...(model ? { kind: '3d', model } : { kind: 'studio', out: { title, dir, files, preview: picture } }),
    ...(input && { studio: { input } }),
  });
  office.S.stats.delivered += 1;
  office.track(`studio:${view.d.id}`);
  view.result = {
    uid: item.uid,
    kind,
    title,
    summary,
    files,
    model: model ?? undefined,
    thumb: preview ? `data:image/png;base64,${preview}` : undefined,
  };
  if (!showing) office.note(`3D Studio finished: ${title}. It's in your inbox.`);
  return item;
}

/** Shows a failure in the form. If the owner isn't looking at the form, also returns an entry for the Inbox. */
function failed(
  view: StudioView,
  request: StudioRequest,
  answer: Refused,
  showing: boolean,
): InboxItem | null {
  if (answer.stopped) {
    view.info = answer.kept ? `Stopped. ${FIGURE_KEPT}` : 'Stopped. Nothing was made.';
    return null;
  }
  view.err = answer.error ?? 'Something went wrong.';
  if (answer.kept) view.err += ` ${FIGURE_KEPT}`;
  view.needKey = answer.needKey ?? null;
  if (showing) return null;
  own.office.note(`3D Studio: ${view.err}`, true);
  return itemOf(request, view.d.title, { text: view.err, error: true });
}
