import { sysText } from '../../base/core/system_words.js';
import { MANAGER } from '../../office/core/desks.js';
import { attempt } from '../../base/page/attempt.js';
import { calls } from '../../base/page/bridge.js';
import type { RunningJob } from '../../office/core/job.js';
import type { ManagerEnd } from '../../office/page/api.js';
import { libraryFile, loadCatalogue } from '../../parts/page/api.js';
import { measuresOf } from '../../models/core/model.js';
import type { PhotoCalls } from '../../photo/core/channels.js';
import { isBeforeChange } from '../../photos3d/core/shown_version.js';
import { cardOf } from '../core/product_card.js';
import { telling, type Manager } from './manager.js';
import { changeCard } from './cards.js';

const CARD_GONE = 'That product card was removed from your Inbox.';
const NOT_MADE = "The file couldn't be made.";

/** Makes the print file for a product card's design. It becomes a 3D result of its own in the Inbox. */
export async function doMake(m: Manager, _id: string, job: RunningJob): Promise<ManagerEnd> {
  const { office } = m;
  const card = cardOf(m.item(job.bizFor?.card ?? ''));
  if (!card) return { error: CARD_GONE };
  const catalogue = await loadCatalogue().catch(() => null);
  const design = catalogue?.parts.find((part) => part.kind === 'design' && part.id === card.design);
  if (!design) return { error: 'Pick a Library design first.' };
  const { id, name } = design;
  const made = await libraryFile({ design: id, title: card.product, name, onStep: telling(m, job) });
  if (!made.ok) return { error: made.error ?? NOT_MADE };

  const item = m.result(office.designerId(), `Print file: ${card.product} (${name}, from your Library)`, {
    kind: '3d',
    thumb: made.preview ? await office.thumbOf(made.preview) : null,
    text: `Made by ${m.nameOf(MANAGER)} from the Library design "${name}" with its standard settings. Open it in the 3D Workshop to change sizes, colors or text.`,
    model: { ...made.files, ...measuresOf(made) },
  });
  const done = { file: true, modelUid: item.uid };
  return { items: [item], after: () => changeCard(m, job.bizFor?.card, done) };
}

const photo = calls<PhotoCalls>('photo');

/**
 * Asks whether the photo AI may be downloaded, which is needed once for a listing photo on white. Returns false
 * without asking if there is nothing to download.
 */
export async function photoAsk(m: Manager): Promise<boolean> {
  const plan = await attempt(photo.plan('photo_studio', { quality: 'auto' }));
  if (!plan.ok || !plan.available || plan.ready) return false;
  const mb = Math.round(plan.mb || 0);
  return m.office.confirm({
    title: 'Also make a clean white-background photo?',
    text: sysText`${m.nameOf(MANAGER)} can also make a listing photo on a pure white background with the Product photo studio. It runs on this PC and is free, but the first time it needs a one-time download of the photo AI: about ${mb} MB.\n\nCancel: only the studio photos of your model are made, nothing is downloaded.`,
    yes: `Download (about ${mb} MB) and make it`,
    danger: false,
  });
}

/** Takes studio photos of a product card's model, and adds them to the model's result in the Inbox. */
export async function doPhotos(m: Manager, _id: string, job: RunningJob): Promise<ManagerEnd> {
  const uid = job.bizFor?.card;
  const card = cardOf(m.item(uid ?? ''));
  if (!card) return { error: CARD_GONE };
  const model = m.item(card.modelUid ?? '');
  if (model?.kind !== '3d' || !model.model?.blend) {
    // Shows the button for the print file again.
    changeCard(m, uid, { file: false });
    return { error: 'Make the print file first: the photos are taken of it.' };
  }
  const { version = 1 } = model;
  telling(m, job)('Taking photos…');
  const taken = await attempt(
    plm.t3d.photos({ blend: model.model.blend, kind: 'photos', look: 'studio' }),
    "The photos couldn't be made. Try again.",
  );
  if (!taken.ok)
    return taken.stopped ? { stopped: true } : { error: taken.error || "The photos couldn't be made." };

  const { files } = taken;
  const [first = ''] = files;
  model.photos = { look: 'studio', files, version };
  const picture = await attempt(plm.t3d.image(first));
  const thumb = picture.ok && (await m.office.thumbOf(picture.data, 'image/png', true));
  if (thumb && !isBeforeChange(model, model.photos)) model.thumb = thumb;
  const allowDownload = job.bizFor?.photoDl === true;
  const white = await attempt(
    photo.cutout(first, { background: 'white', size: 'etsy_square', allowDownload }),
  );
  const done = { photos: true, photoCount: files.length, clean: white.ok ? white.path : '' };
  // An owner who has agreed to the download expects this photo, so its error is reported.
  const missing =
    allowDownload && !white.ok
      ? ` The one on white couldn't be made: ${white.error ?? ''} You can also make it later in 3D Studio, with the Product photo studio.`
      : '';
  const notice = white.ok && white.notice ? ` ${white.notice}` : '';
  return {
    items: [],
    after() {
      changeCard(m, uid, done);
      m.office.note(`The photos of ${card.product} are ready.${missing}${notice}`, missing !== '');
    },
  };
}
