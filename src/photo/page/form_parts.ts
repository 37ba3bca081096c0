/*
 * Draws the additions to a maker's form: the folder choice, the note about small photos, the
 * before and after view and the buttons for the next maker. The drawing functions read the form's
 * view object, while the handlers change it and then call `studio.input()` and often
 * `studio.side()`. Handlers that wait for something look at `studio.view()` afterwards, because
 * another form may be open by then. `view.back` carries the original maker and its settings
 * through the enlarger, so that the bigger photo can return there.
 */
import { sysText } from '../../base/core/system_words.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { press } from '../../base/page/kit/drawn.js';
import type { Result } from '../../base/core/result.js';
import type { MakerDescriptor } from '../../studio/core/channels.js';
import type { PhotoForm, StudioScreen } from '../../studio/core/photo_hooks.js';
import type { PickedFolder } from '../core/channels.js';
import { canEnlarge, photo } from './availability.js';

/** The parts that the photo tools add to a maker's form. */

const ENLARGER = 'photo_enlarge';
const counted = (n: number) => `${n} photo${n === 1 ? '' : 's'}`;

export const titleOf = (studio: StudioScreen, id: string): string =>
  studio.cat().find((maker) => maker.id === id)?.title ?? '';

export function pictureArea(studio: StudioScreen, view: PhotoForm): Drawn {
  // A size belongs to one photo address. When the photo has changed or gone, the old size is
  // dropped, so that `measure` can run again.
  if (view.picSize && view.picSize.url !== view.pic?.url) view.picSize = null;
  return [
    view.d.batch && folderLine(studio, view),
    view.d.enlarge && view.pic && smallNote(studio, view, view.d.enlarge),
    view.d.id === ENLARGER &&
      view.back &&
      el('p.hint', `When it's done, you can go straight back to ${titleOf(studio, view.back.recipe)}.`),
  ];
}

function folderLine(studio: StudioScreen, view: PhotoForm): Drawn {
  const pick = () => pickFolder(studio, view);
  const { batch } = view;
  if (!batch) return el('p.hint', 'Lots of products? ', press('Do a whole folder', pick, 'small'));
  // With 50 photos taken and 12 over, this reads "(the first 50; 12 more are left out)".
  const leftOut = batch.more > 0 ? ` (the first ${batch.count}; ${batch.more} more are left out)` : '';
  const backToOnePhoto = () => {
    view.batch = null;
    studio.input();
    studio.side();
  };
  return el(
    'div.notice.stack',
    el('b', `Folder: ${batch.name}`),
    el('span', `${counted(batch.count)}${leftOut}: one listing photo and one cut-out each.`),
    batch.unusable > 0 &&
      el(
        'span',
        `${counted(batch.unusable)} ${batch.unusable === 1 ? 'is' : 'are'} left out: only PNG and JPG up to 40 MB can be used.`,
      ),
    el('div.row', press('Change', pick, 'small'), press('One photo instead', backToOnePhoto, 'small')),
  );
}

async function pickFolder(studio: StudioScreen, view: PhotoForm): Promise<void> {
  // A call that fails is turned into an ordinary error result, so the code below has one path for
  // both kinds of failure.
  const answer = await photo
    .pick_folder()
    .catch((): Result<PickedFolder> => ({ ok: false, error: 'Something went wrong. Try again.' }));
  // The owner may have opened another form while the folder was being chosen. This answer must not
  // change that one.
  if (studio.view() !== view) return;
  if (answer.ok) {
    const { token, name, count, more, unusable } = answer;
    // A folder replaces the single photo, so its size, the last error and the old result go too.
    Object.assign(view, {
      batch: { token, name, count, more, unusable },
      pic: null,
      picSize: null,
      err: '',
      result: null,
    });
  } else if (answer.error) view.err = answer.error;
  studio.input();
  studio.side();
}

/** Offers to enlarge a small photo first, for makers whose results would get blurry. */
function smallNote(studio: StudioScreen, view: PhotoForm, enough: number): Drawn {
  // Drawing doesn't wait for the size. The first pass returns null below, and `measure` asks for
  // an update once it knows the size.
  void measure(studio, view);
  const { picSize, d } = view;
  // The longer side decides: if 1000 is enough, a photo of 600 × 1200 gets no note.
  if (!picSize || Math.max(picSize.w, picSize.h) >= enough) return null;
  const head = el('b', `This photo is small (${picSize.w} × ${picSize.h} px)`);
  const soft = `Small photos make soft ${d.title.toLowerCase()}`;
  if (!canEnlarge())
    return el(
      'div.notice.stack',
      head,
      el(
        'span',
        `${soft}, so use a bigger photo if you have one. A photo enlarger that makes small photos bigger and sharper is coming soon.`,
      ),
    );
  return el(
    'div.notice.stack',
    head,
    el('span', sysText`${soft}. Enlarge it first: 4 times bigger and sharper, on this PC.`),
    el(
      'div.row',
      press('Enlarge it first', () => enlargeFirst(studio, view), 'small'),
    ),
  );
}

async function measure(studio: StudioScreen, view: PhotoForm): Promise<void> {
  // Runs each time the note is drawn, so it stops if the size is known or being read.
  if (!view.pic || view.picSize || view.measuring) return;
  const { url } = view.pic;
  view.measuring = true;
  const picture = new Image();
  picture.src = url;
  const read = await picture.decode().then(
    () => true,
    () => false,
  );
  view.measuring = false;
  if (!read) return;
  // The address is stored with the size because the photo may have changed during decoding.
  // `pictureArea` then sees the difference and drops this size.
  view.picSize = { w: picture.naturalWidth, h: picture.naturalHeight, url };
  if (studio.view() === view) studio.input();
}

/**
 * Takes the photo and settings out of the old form before the enlarger opens, since
 * `studio.view()` returns a different form afterwards.
 */
async function enlargeFirst(studio: StudioScreen, { d, vals, pic }: PhotoForm): Promise<void> {
  await studio.open({ recipe: ENLARGER });
  const form = studio.view();
  // Leaves the form alone if the enlarger didn't open or its form already has a job.
  if (form?.d.id !== ENLARGER || form.jobId) return;
  // The settings are copied, so later changes to the old form's values don't alter what is handed
  // back.
  Object.assign(form, { pic, back: { recipe: d.id, params: { ...vals } }, picSize: null });
  studio.input();
  studio.side();
}

/**
 * Also recognizes a folder run by its title: "12 listing photos" and "1 listing photo" match,
 * "Listing photo" doesn't.
 */
const isFolderRun = (view: PhotoForm) =>
  view.lastBatch === true || /^\d+ listing photos?$/.test(view.result?.title ?? '');

/** Shows a single photo before and after, in place of the result's picture. */
export function beforeAfter(view: PhotoForm): Drawn {
  const { pic, result, d } = view;
  if (d.local !== 'photo' || !pic || !result?.thumb || isFolderRun(view)) return null;
  const move = ({ currentTarget }: Event) => {
    const slider = currentTarget as HTMLInputElement;
    slider.parentElement!.style.setProperty('--at', `${slider.value}%`);
  };
  // `--at` starts at 50%, the same as the slider's default, so the two agree before the first
  // move.
  return el(
    'div.before-after',
    { key: result.thumb.length, style: '--at: 50%' },
    el('img', { src: pic.url, alt: 'Before' }),
    el('img.after', { src: result.thumb, alt: 'After' }),
    el('span.tag', 'Before'),
    el('span.tag', 'After'),
    el('input', {
      type: 'range',
      min: 0,
      max: 100,
      defaultValue: 50,
      'aria-label': 'Drag to compare before and after',
      oninput: move,
    }),
  );
}

const NEXT: readonly (readonly [maker: string, label: string])[] = [
  ['lithophane', 'Lithophane'],
  ['photo_relief', 'Photo relief'],
  ['image_svg', 'Image to SVG'],
  ['photo_studio', 'Product photo'],
];

/** Buttons that open the result in another maker. */
export function nextSteps(studio: StudioScreen, view: PhotoForm): Drawn {
  const { result, d, back } = view;
  if (d.local !== 'photo' || !result) return null;
  if (d.id !== ENLARGER) {
    // The cut-out is found by its label, so a file whose label lacks "cut-out" gets no button.
    const cutout = result.files.find(({ label }) => /cut-out/i.test(label));
    if (!cutout || isFolderRun(view)) return null;
    const go = () => studio.open({ recipe: 'product_mockup', input: cutout.path });
    const title = 'Put the cut-out on a mug, tee, poster and more';
    return el('div.row', el('span.hint', 'Next:'), press('Send to mockup', go, 'small', { title }));
  }
  // The preview is a PNG too, but not the full enlargement, so it is skipped by its label.
  const bigger = result.files.find(({ type, label }) => type === 'png' && label !== 'Preview');
  if (!bigger) return null;
  const has = (id: string) => studio.cat().some((maker: MakerDescriptor) => maker.id === id);
  const use = (recipe: string, label: string, params?: PhotoForm['vals']) =>
    press(label, () => studio.open({ recipe, input: bigger.path, params }), 'small', { key: recipe });
  // The maker that the owner came from is offered first, with its saved settings, and is left out
  // of the general list to avoid a second button. Makers missing from the catalogue get none.
  return el(
    'div.row',
    el('span.hint', 'Use the bigger photo in:'),
    back && has(back.recipe) && use(back.recipe, `Use it in ${titleOf(studio, back.recipe)}`, back.params),
    NEXT.filter(([id]) => has(id) && id !== back?.recipe).map(([id, label]) => use(id, label)),
  );
}
