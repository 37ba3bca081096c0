import type { Attachment } from '../../ai/core/request.js';
import { folderOf } from '../../models/core/model.js';
import type { InboxItem } from '../../office/core/state.js';
import type { FieldValue, MakerDescriptor, StudioFile } from '../core/channels.js';
import type { PhotoForm } from '../core/photo_hooks.js';

/** What the Studio can be opened with. */
export interface StudioOpenOptions {
  /** The id of a group of makers to show. */
  tab?: string;
  /** The id of a maker. `params` are the first values in its form. */
  recipe?: string;
  params?: Record<string, FieldValue>;
  /** The path of a picture in the Models folder. */
  input?: string | null;
  /** The path of a model's project file. `models` is for several models, by the paths of their STL files. */
  model?: string | null;
  models?: { stl: string; count?: number }[] | null;
  /** The Inbox entry of a model, instead of its path. */
  modelUid?: string;
  /** The Inbox entry of a failed run that the owner tries again. */
  failure?: string;
  /** The job id of a running maker, to show its form. */
  jobId?: string;
}

/** What an Inbox entry saves, so that its result can be made again. */
export type StudioRerun = Pick<StudioOpenOptions, 'recipe' | 'params' | 'input' | 'model' | 'models'>;

type Picture = { url: string; name: string; mime: string } & (
  { data: string; path?: undefined } | { data?: undefined; path: string }
);

export interface Result {
  /** The id of the Inbox entry. */
  uid: string;
  kind: 'model' | 'files';
  title: string;
  summary: string;
  files: StudioFile[];
  model: InboxItem['model'];
  thumb?: string;
}

/**
 * Returns everything that determines what a run makes, to be compared later. That includes the models' project files,
 * because a model that was changed in the 3D Workshop has a new one.
 */
export function filledIn({ d, vals, pic, batch, model, models }: StudioView): [Picture | null, string] {
  const picked = d.needs?.startsWith('model')
    ? stuModels(d).filter(({ uid }) => uid === model || models.has(uid))
    : [];
  return [pic, JSON.stringify([vals, batch?.token, [...models], picked.map((one) => one.model!.blend)])];
}

/** Whether the form has changed since the result was made. */
export const isOlder = (view: StudioView): boolean =>
  view.result !== null && filledIn(view).some((one, i) => one !== view.madeOf?.[i]);

/** The state of one maker's form, with its run and its result. The photo add-on also saves values of its own in it. */
export interface StudioView extends PhotoForm {
  vals: Record<string, FieldValue>;
  /** The texts in the boxes of colors while the owner types. `vals` has the colors that they mean. */
  typed: Record<string, string>;
  pic: Picture | null;
  /** The Inbox entry of the picked model. `models` is for makers that take several, with how many copies of each. */
  model: string | null;
  models: Map<string, number>;
  /** The Inbox entry of a failed run that the owner tries again. The next result replaces it. */
  failure?: string;
  result: Result | null;
  /** What filledIn() returned when the last run started. The owner may have changed the form since. */
  madeOf?: ReturnType<typeof filledIn>;
  /** The service whose key is missing. The owner can add it in Settings. */
  needKey: string | null;
}

const MOST_SHOWN = 60;
export const NOT_ALL = "Not all picked models were found. Check what's picked before you make it.";

/** The owner's models that a maker can work on, newest first. */
export const stuModels = ({ needs }: MakerDescriptor, more = () => {}): InboxItem[] =>
  PLM_MODELS.all(more).filter(
    ({ error, model }) => !error && model?.blend && (needs !== 'models' || model.stl),
  );

/**
 * Returns the newest models and all picked ones. Without the picked ones, the owner would make more than the form
 * shows. `more` is called when further models have been found.
 */
export const shownModels = ({ d, model, models }: StudioView, more: () => void): InboxItem[] =>
  stuModels(d, more).filter(({ uid }, i) => i < MOST_SHOWN || uid === model || models.has(uid));

/**
 * Like newView(), but searches the Models folder if the models from last time aren't in the Inbox. That folder isn't
 * read right away.
 */
export async function viewAgain(d: MakerDescriptor, options: StudioOpenOptions): Promise<StudioView> {
  const { model, models } = options;
  const view = newView(d, options);
  if (models ? view.models.size === models.length : view.model || !model) return view;
  await PLM_MODELS.lookedThrough();
  return newView(d, options);
}

export function newView(d: MakerDescriptor, options: StudioOpenOptions): StudioView {
  const { params = {}, modelUid, model, models, failure } = options;
  const vals = d.fields.map(({ key, default: first = '' }) => [
    key,
    Object.hasOwn(params, key) ? params[key] : first,
  ]);
  const usable = stuModels(d);
  const preselected = usable.find(({ uid }) => uid === modelUid);
  // Compares only the folder, because a model that was changed in the 3D Workshop has new files.
  const ofFile = (file: string) => usable.find((one) => folderOf(one.model!.blend) === folderOf(file));
  const several = (models ?? []).flatMap(({ stl, count = 1 }): [string, number][] => {
    const item = ofFile(stl);
    return item ? [[item.uid, count]] : [];
  });
  return {
    d,
    vals: Object.fromEntries(vals) as Record<string, FieldValue>,
    typed: {},
    pic: null,
    model: (preselected ?? (model ? ofFile(model) : undefined))?.uid ?? null,
    models: new Map(models ? several : preselected ? [[preselected.uid, 1]] : []),
    failure,
    jobId: null,
    result: null,
    err: '',
    info: models && several.length < models.length ? NOT_ALL : '',
    needKey: null,
  };
}

/**
 * Updates an open form after the catalog has changed, for example because the owner has another printer. Fields that
 * still have their old default get the new one.
 */
export function renewed(view: StudioView, d: MakerDescriptor): StudioView {
  const vals = { ...view.vals };
  for (const { key, default: first = '' } of d.fields) {
    const before = view.d.fields.find((field) => field.key === key);
    if (before?.default === vals[key]) vals[key] = first;
  }
  return { ...view, d, vals };
}

export const dataUrl = ({ mime, data }: Pick<Attachment, 'mime' | 'data'>): string =>
  `data:${mime};base64,${data}`;
