import type { Drawn } from '../../base/page/draw.js';
import type { PhotoForm, StudioScreen } from '../../studio/core/photo_hooks.js';
import { askForDownload } from './ask.js';
import { asked, photo, soon, soonSentence } from './availability.js';
import { beforeAfter, nextSteps, pictureArea } from './form_parts.js';
import { switchOff } from './switch_off.js';
import './photo_ui.css';

/** What the photo makers add to the Studio's form. The Studio calls these where they are told to stand. */
interface PhotoAddOn {
  /** At the end of the picture area, each time that is drawn. With a `batch` on the form the area's drop zone is faded. */
  inputExtra(view: PhotoForm): Drawn;
  /** After the whole form was drawn. */
  afterForm(view: PhotoForm): void;
  /** In the preview box, instead of the result's picture; null: nothing of its own. */
  preview(view: PhotoForm): Drawn;
  /** At the end of the result. */
  resultExtra(view: PhotoForm): Drawn;
  /** After the Studio's own checks: what to add to the request, or false to start nothing. */
  beforeRun(view: PhotoForm): Promise<{ batchToken?: string; aiDownload?: true } | false>;
  /** The maker can't run in this version yet; and the sentence that says so, empty otherwise. */
  soon(maker: string): boolean;
  soonMsg(maker: string): string;
  /** Ends when it is known which tools there are. */
  ready(): Promise<void>;
}

declare global {
  /** Missing while the photo tools aren't part of the page. */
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
  ready: () => asked,
};
