import type { Attachment } from '../../ai/core/request.js';
import { folderOf } from '../../models/core/model.js';
import type { InboxItem } from '../../office/core/state.js';
import type { FieldValue, MakerDescriptor, StudioFile } from '../core/channels.js';
import type { PhotoForm } from '../core/photo_hooks.js';

/** What others may open the Studio with. */
export interface StudioOpenOptions {
  /** A group of makers. */
  tab?: string;
  /** A maker, and what its form begins with. */
  recipe?: string;
  params?: Record<string, FieldValue>;
  /** A picture in the Models folder. */
  input?: string | null;
  /** A model's project file; or several models by their STLs. */
  model?: string | null;
  models?: { stl: string; count?: number }[] | null;
  /** The same by the Inbox entry. */
  modelUid?: string;
  /** The Inbox entry of a failure that is tried again. */
  failure?: string;
  /** A run in flight. */
  jobId?: string;
}

/** What an Inbox entry keeps, to make it again. */
export type StudioRerun = Pick<StudioOpenOptions, 'recipe' | 'params' | 'input' | 'model' | 'models'>;

type Picture = { url: string; name: string; mime: string } & (
  { data: string; path?: undefined } | { data?: undefined; path: string }
);

export interface Result {
  /** The Inbox entry. */
  uid: string;
  kind: 'model' | 'files';
  title: string;
  summary: string;
  files: StudioFile[];
  model: InboxItem['model'];
  thumb?: string;
}

/** All that a run is made of. A model that was changed in the 3D Workshop has another project file. */
export function filledIn({ d, vals, pic, batch, model, models }: StudioView): [Picture | null, string] {
  const picked = d.needs?.startsWith('model')
    ? stuModels(d).filter(({ uid }) => uid === model || models.has(uid))
    : [];
  return [pic, JSON.stringify([vals, batch?.token, [...models], picked.map((one) => one.model!.blend)])];
}

/** Whether something else would be made by now: that is still to come. */
export const isOlder = (view: StudioView): boolean =>
  view.result !== null && filledIn(view).some((one, i) => one !== view.madeOf?.[i]);

/** One maker's form, with its run and what that made. The photo makers' add-on keeps things of its own in it. */
export interface StudioView extends PhotoForm {
  vals: Record<string, FieldValue>;
  /** What stands in a colour's box while it is typed; `vals` has what it means. */
  typed: Record<string, string>;
  pic: Picture | null;
  /** Inbox entries: the one model, or several with how many of each. */
  model: string | null;
  models: Map<string, number>;
  /** Tried again: this Inbox entry stays until another takes its place. */
  failure?: string;
  result: Result | null;
  /** What was filled in when the last run began: the next picture may be picked meanwhile. */
  madeOf?: ReturnType<typeof filledIn>;
  /** The key that Settings has to be opened for. */
  needKey: string | null;
}

const MOST_SHOWN = 60;
export const NOT_ALL = "Not all picked models were found. Check what's picked before you make it.";

/** The owner's models that a maker can work on, newest first. */
export const stuModels = ({ needs }: MakerDescriptor, more = () => {}): InboxItem[] =>
  PLM_MODELS.all(more).filter(
    ({ error, model }) => !error && model?.blend && (needs !== 'models' || model.stl),
  );

/** The newest, and what is picked: nobody should make more than they see. `more` is called when there are more. */
export const shownModels = ({ d, model, models }: StudioView, more: () => void): InboxItem[] =>
  stuModels(d, more).filter(({ uid }, i) => i < MOST_SHOWN || uid === model || models.has(uid));

/** As `newView`. What the maker worked on last time may only lie in the Models folder, which isn't read at once. */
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
  const wanted = usable.find(({ uid }) => uid === modelUid);
  // Changed in the 3D Workshop since, it has other files.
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
    model: (wanted ?? (model ? ofFile(model) : undefined))?.uid ?? null,
    models: new Map(models ? several : wanted ? [[wanted.uid, 1]] : []),
    failure,
    jobId: null,
    result: null,
    err: '',
    info: models && several.length < models.length ? NOT_ALL : '',
    needKey: null,
  };
}

/** What nobody changed in a form that was left open follows its maker, as when the owner has another printer. */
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
