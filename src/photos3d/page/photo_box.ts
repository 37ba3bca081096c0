import { sysText } from '../../base/core/system_words.js';
import './photo_box.css';
import { attempt } from '../../base/page/attempt.js';
import { h } from '../../base/page/dom.js';
import { draw, el, markup, type Drawn } from '../../base/page/draw.js';
import { button, say } from '../../base/page/kit/controls.js';
import { dialog, hide } from '../../base/page/kit/dialog.js';
import { press } from '../../base/page/kit/drawn.js';
import type { OfficeApi } from '../../office/core/context.js';
import { shortTitle } from '../../office/core/short_title.js';
import type { InboxItem } from '../../office/core/state.js';
import { neighbours } from '../../office/page/api.js';
import type { PhotoLook } from '../core/channels.js';
import { isBeforeChange } from '../core/shown_version.js';

const LOOKS: readonly { id: PhotoLook; label: string; about: string }[] = [
  { id: 'studio', label: 'Studio', about: 'Soft gray, like a product shoot' },
  { id: 'white', label: 'White background', about: 'For Etsy, Amazon and your shop' },
  { id: 'dark', label: 'Dark', about: 'Moody, premium look for social posts' },
];
const OTHER_RUNS =
  "Pelmora is making photos or a video of another model. Wait for it to finish, or open that model's Photos & video to stop it.";

let office: OfficeApi;
/**
 * `phItem` is the Inbox item whose dialog is open or was opened last. `phRunning` is the one whose photos are being
 * made. It can be another one.
 */
let phItem = '';
let phRunning: string | null = null;
let look: PhotoLook = 'studio';
let stopping = false;

const task = h('p.hint#phTask');
const message = h('p.message.grow#phMsg', { role: 'status' });
const bar = h('progress.progress#phBar', { max: 100, 'aria-label': 'Progress' });
const stop = button('Stop', halt, 'small');
stop.id = 'phStop';
const looks = h('fieldset.choices.looks', { 'aria-label': 'Look' });
const photos = button('Make 3 listing photos', () => makePhotos('photos'), 'primary');
const spin = button('Make a spin video', () => makePhotos('spin'));
photos.id = 'phPhotos';
spin.id = 'phSpin';
const grid = h('ul#phGrid', { onclick: toPhone });
const folder = button('Show files', showFolder, 'quiet');
folder.id = 'phFolder';

const box = dialog({
  id: 'photoBox',
  title: 'Photos and video',
  size: 'wide',
  close: hide,
  body: h(
    'div.stack',
    task,
    looks,
    h('div.row', photos, spin),
    h(
      'p.hint',
      sysText`Made on this PC by the built-in 3D engine, so they're free. A photo takes under a minute with a graphics card, a few minutes without; the spin video takes longer.`,
    ),
    h('div.row.photo-run', bar, stop),
    message,
    grid,
  ),
  foot: folder,
});
box.querySelector('.modal-head .btn')!.id = 'phClose';

plm.t3d.onPhoto(({ text, pct }) => {
  if (phRunning === null || phRunning !== phItem) return;
  if (!stopping) say(message, text);
  if (pct !== undefined) bar.value = pct;
});

const itemOf = (uid: string) => office.S.inbox.find((item) => item.uid === uid);
const isShown = (uid: string) => !box.hidden && phItem === uid;

export function openPhotos(api: OfficeApi, item: InboxItem): void {
  // Redraw when the Inbox changes, because the buttons that send a photo to the phone may change, too.
  if (office !== api) api.whenChanged('inbox', () => box.hidden || renderPhotoGrid());
  office = api;
  phItem = item.uid;
  task.textContent = item.task.slice(0, 160);
  say(message, phRunning === phItem ? 'Still working on it…' : '');
  look = LOOKS.find(({ id }) => id === item.photos?.look)?.id ?? 'studio';
  drawLooks();
  phRunUi();
  if (pictures.size > 12) pictures.clear();
  // Try again to load the pictures that were missing. They may have arrived from the owner's other computer.
  requested.clear();
  renderPhotoGrid();
  box.hidden = false;
}

function drawLooks(): void {
  draw(
    looks,
    LOOKS.map(({ id, label, about }) =>
      el(
        'label.choice',
        { key: id },
        el('input', {
          type: 'radio',
          name: 'phLook',
          value: id,
          checked: id === look,
          onchange: () => {
            look = id;
            drawLooks();
          },
        }),
        el('span', label, el('small', about)),
      ),
    ),
  );
}

function phRunUi(): void {
  photos.disabled = spin.disabled = phRunning !== null;
  bar.hidden = stop.hidden = phRunning !== phItem;
  if (phRunning !== null && phRunning !== phItem) say(message, OTHER_RUNS);
}

async function makePhotos(kind: 'photos' | 'spin'): Promise<void> {
  const item = itemOf(phItem);
  if (!item?.model || phRunning !== null) return;
  const { uid, version = 1 } = item;
  phRunning = uid;
  stopping = false;
  stop.disabled = false;
  stop.textContent = 'Stop';
  bar.value = 2;
  say(message, 'Starting…');
  phRunUi();
  const end = office.atWork({
    id: uid,
    by: 'Photos & video',
    state: 'Making',
    task: () => shortTitle(item.task),
    stop: halt,
    stopping: () => stopping,
  });
  const answer = await attempt(
    plm.t3d.photos({ blend: item.model.blend, kind, look }),
    "The photos couldn't be made. Try again.",
  );
  phRunning = null;
  end();
  const here = isShown(uid);
  if (!box.hidden) say(message);
  phRunUi();
  if (!answer.ok) {
    if (here && answer.stopped) say(message, 'Stopped. Nothing was changed.');
    else if (here) say(message, answer.error, 'bad');
    else if (!answer.stopped) office.note(answer.error ?? '', true);
    return;
  }
  // The owner may have removed the item in the meantime. Its files are still in the folder.
  const now = itemOf(uid);
  if (now && kind === 'photos') {
    now.photos = { look: answer.look, files: answer.files, version };
    const first = await picture(answer.files[0]);
    const thumb = first && (await office.thumbOf(first, 'image/png', true));
    if (thumb && !isBeforeChange(now, now.photos)) now.thumb = thumb;
  } else if (now) now.spin = { file: answer.files[0], poster: answer.poster ?? '', version };
  office.track(kind);
  const ready = kind === 'photos' ? 'Your 3 photos are ready' : 'Your spin video is ready';
  const next =
    kind === 'photos'
      ? ". They're also in the model's photos folder."
      : ' (it loops). Post it as a Reel or TikTok, or add it to a listing.';
  const them = kind === 'photos' ? 'them' : 'it';
  if (isShown(uid)) say(message, ready + next, 'good');
  else office.note(`${ready}. Open Photos & video on the model to see ${them}.`);
  office.save();
  office.changed('inbox');
  if (isShown(uid)) renderPhotoGrid();
}

function halt(): void {
  stopping = true;
  stop.disabled = true;
  stop.textContent = 'Stopping…';
  void attempt(plm.t3d.photosStop());
}

/** Loaded pictures in base64, by their paths. */
const pictures = new Map<string, string>();
async function picture(path: string): Promise<string | null> {
  const known = pictures.get(path);
  if (known) return known;
  const answer = await attempt(plm.t3d.image(path));
  if (!answer.ok || !/^[\w+/]+=*$/.test(answer.data)) return null;
  pictures.set(path, answer.data);
  return answer.data;
}

async function report(call: Promise<{ ok: boolean; error?: string }>, done?: string): Promise<void> {
  const answer = await attempt(call);
  if (answer.ok) {
    if (done) say(message, done, 'good');
  } else if (answer.error) say(message, answer.error, 'bad');
}

function showFolder(): unknown {
  const item = itemOf(phItem);
  const path = item?.photos?.files[0] ?? item?.spin?.file ?? item?.model?.blend;
  return path && report(plm.t3d.open(path, 'folder'));
}

function renderPhotoGrid(): void {
  const item = itemOf(phItem);
  const { photos: shots, spin: film } = item ?? {};
  const files = (shots?.files ?? []).map((path) => ({ path, poster: path, video: false }));
  if (film) files.push({ path: film.file, poster: film.poster, video: true });
  draw(
    grid,
    files.map(({ path, poster, video }, i): Drawn => {
      const data = pictures.get(poster);
      if (!data && poster && !requested.has(poster)) {
        requested.add(poster);
        void picture(poster).then((found) => found && renderPhotoGrid());
      }
      const open = () => report(plm.t3d.open(path, 'open'));
      return el(
        'li',
        { key: path, 'data-path': path },
        el(
          'button.shot',
          { type: 'button', title: video ? 'Play' : 'Open', onclick: open },
          data && el('img', { src: `data:image/png;base64,${data}`, alt: video ? 'Spin video' : 'Photo' }),
          video && el('span.play', '▶'),
        ),
        el(
          'div.row',
          press(video ? 'Play' : 'Open', open, 'small'),
          press('Save as', () => report(plm.t3d.save(path), 'Saved'), 'small quiet'),
          markup(neighbours.phone?.buttonHtml('photophone', '', item!.uid, i)),
        ),
        isBeforeChange(item!, video ? film : shots) &&
          el('span.tag.warn', { title: 'Make a new one before you post it.' }, 'Before your last change'),
      );
    }),
  );
}
const requested = new Set<string>();

/**
 * Sends a photo or video to the phone. The phone feature draws the buttons for this, so their clicks are handled
 * here.
 */
function toPhone(event: MouseEvent): void {
  const button = (event.target as Element).closest<HTMLElement>('[data-act=photophone]');
  const path = button?.closest<HTMLElement>('[data-path]')?.dataset.path;
  const item = itemOf(phItem);
  if (!path || !item) return;
  const title = `${shortTitle(item.task || 'Model').slice(0, 50)} ${path === item.spin?.file ? 'spin video' : 'photo'}`;
  void neighbours.phone?.send(button!, 'send_file', { path, title, uid: item.uid });
}
