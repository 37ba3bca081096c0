import type { Drawn } from '../../base/page/draw.js';
import type { PhotoForm, StudioScreen } from '../../studio/core/photo_hooks.js';
import { askForDownload } from './ask.js';
import { loaded, photo, soon, soonSentence } from './availability.js';
import { beforeAfter, nextSteps, pictureArea } from './form_parts.js';
import { switchOff } from './switch_off.js';
import './photo_ui.css';

/** What the photo tools add to the Studio's form. The Studio calls these functions. */
interface PhotoAddOn {
  /** Drawn at the end of the picture area. If the form has a `batch`, the area's drop zone is faded. */
  inputExtra(view: PhotoForm): Drawn;
  /** Called each time the whole form was drawn. */
  afterForm(view: PhotoForm): void;
  /** Drawn in the preview box in place of the result's picture. Null keeps that picture. */
  preview(view: PhotoForm): Drawn;
  /** Drawn at the end of the result. */
  resultExtra(view: PhotoForm): Drawn;
  /** Called after the Studio's own checks. Returns what to add to the request, or false to cancel the run. */
  beforeRun(view: PhotoForm): Promise<{ batchToken?: string; aiDownload?: true } | false>;
  /**
   * Whether the maker can't run in this version yet. `soonMsg` returns the text that says so, or an empty string if
   * it can run.
   */
  soon(maker: string): boolean;
  soonMsg(maker: string): string;
  /** Resolves when it is known which tools this version has. */
  ready(): Promise<void>;
}

declare global {
  /** Undefined if the photo tools aren't part of the page. */
  var PLM_PHOTO: PhotoAddOn | undefined;
}

const screen = () => Reflect.get(globalThis, 'PLM_STUDIO_API') as StudioScreen | undefined;

async function beforeRun(view: PhotoForm): ReturnType<PhotoAddOn['beforeRun']> {
  const studio = screen();
  const { d, vals, batch } = view;
  if (!studio || (d.local !== 'photo' && !(d.id === 'image_svg' && vals.preclean === true))) return {};
  const extra = d.batch && batch ? { batchToken: batch.token } : {};
  view.lastBatch = 'batchToken' in extra;
  const plan = await photo.plan(d.id, vals).catch(() => null);
  if (studio.view() !== view) return false;
  const leave = (info: string, err = '') => {
    Object.assign(view, { info, err });
    studio.side();
    return false as const;
  };
  if (!plan?.ok) return leave(view.info, plan?.error ?? 'Something went wrong. Try again.');
  if (!plan.available) return d.id === 'image_svg' ? extra : leave(soonSentence(d.id));
  if (plan.ready) return extra;
  if (!(await askForDownload(plan, d.title))) return leave('Nothing was downloaded.');
  return { ...extra, aiDownload: true };
}

const within = (draw: (studio: StudioScreen, view: PhotoForm) => Drawn) => (view: PhotoForm) => {
  const studio = screen();
  return studio ? draw(studio, view) : null;
};

globalThis.PLM_PHOTO = {
  inputExtra: within(pictureArea),
  afterForm(view) {
    const studio = screen();
    if (studio) void switchOff(studio, view);
  },
  preview: beforeAfter,
  resultExtra: within(nextSteps),
  beforeRun,
  soon,
  soonMsg: (maker) => (soon(maker) ? soonSentence(maker) : ''),
  ready: () => loaded,
};
