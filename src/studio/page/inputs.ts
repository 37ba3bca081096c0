import { shortDate } from '../../base/core/dates.js';
import { modelSize } from '../../base/core/model_size.js';
import { checkPictureSize } from '../../base/core/picture_size.js';
import { PlainError } from '../../base/core/plain_error.js';
import { plainly } from '../../base/page/attempt.js';
import { el, markup, type Drawn } from '../../base/page/draw.js';
import { numberIn } from '../../base/page/kit/form.js';
import { nameOf } from '../../office/core/short_title.js';
import { isThumb } from '../../office/core/thumb.js';
import { ONE_RUN, type MakerDescriptor } from '../core/channels.js';
import { takesPicture } from '../core/values.js';
import { UPLOAD_SVG } from './signs.js';
import { dataUrl, shownModels, type StudioView } from './view.js';

const MOST_BYTES = 40 << 20;
const UNREADABLE = "That picture can't be read. Save it again as a PNG or JPG and try again.";
const KINDS: Record<string, string> = { '.png': 'image/png', '.jpg': 'image/jpeg', '.svg': 'image/svg+xml' };

export const thumbOf = (thumb?: string | null): string | undefined => (isThumb(thumb) ? thumb : undefined);
const kindsOf = ({ accept }: MakerDescriptor) => (accept === 'logo' ? 'PNG, JPG or SVG' : 'PNG or JPG');

/** Draws the area where the owner picks a picture or models, if the maker needs any. */
export function stuInputHtml(view: StudioView, changed: () => void): Drawn {
  if (takesPicture(view.d, view.vals)) return picture(view, changed);
  return view.d.needs === 'model' || view.d.needs === 'models' ? models(view, changed) : null;
}

function picture(view: StudioView, changed: () => void): Drawn {
  const { d, pic } = view;
  const take = async (files?: FileList | null) => {
    // Taken from the list first, because the list is emptied while the picture is being read.
    const [file, ...others] = files ?? [];
    if (!file) return;
    await stuPick(view, file);
    view.info = others.length > 0 && !view.err ? `One picture at a time: this one is ${file.name}.` : '';
    changed();
  };
  const accept = Object.values(KINDS).slice(0, d.accept === 'logo' ? 3 : 2);
  const highlight = (on: boolean) => (event: DragEvent) => {
    event.preventDefault();
    (event.currentTarget as HTMLElement).classList.toggle('over', on);
  };
  return el(
    'div.stu-in',
    el(
      'span.stu-label',
      d.imageOptional ? ['Your artwork ', el('small.hint', '(optional)')] : 'Your picture',
    ),
    el(
      'label.stu-drop#stuDrop',
      {
        class: [pic && 'has', view.batch && 'faded'].filter(Boolean).join(' '),
        ondragover: highlight(true),
        ondragleave: highlight(false),
        ondrop(event: DragEvent) {
          highlight(false)(event);
          void take(event.dataTransfer?.files);
        },
      },
      el('input.sr-only#stuFile', {
        type: 'file',
        accept: accept.join(),
        'aria-label': pic ? 'Pick another picture' : 'Pick a picture',
        onchange({ target }: Event) {
          const input = target as HTMLInputElement;
          void take(input.files);
          // Lets the owner pick the same file again.
          input.value = '';
        },
      }),
      pic
        ? [
            el('img', { src: pic.url, alt: '' }),
            el('span', el('b', pic.name), el('small', 'Click or drop another picture to change it')),
          ]
        : [
            markup(UPLOAD_SVG, 'i'),
            el('b', 'Drop a picture here'),
            el('small', `or click to choose one · ${kindsOf(d)}`),
          ],
    ),
    globalThis.PLM_PHOTO?.inputExtra(view),
  );
}

async function stuPick(view: StudioView, file: File): Promise<void> {
  const logo = view.d.accept === 'logo';
  const svg = logo && (file.type.includes('svg') || /\.svg$/i.test(file.name));
  const mime = svg ? KINDS['.svg']! : file.type;
  view.err = '';
  if (!svg && mime !== KINDS['.png'] && mime !== KINDS['.jpg']) {
    view.err = `Pick a ${kindsOf(view.d)} picture.`;
    return;
  }
  if (file.size > MOST_BYTES) {
    view.err = 'That picture is over 40 MB. Pick a smaller one.';
    return;
  }
  try {
    checkPictureSize(new Uint8Array(await file.arrayBuffer()), svg ? 'svg' : 'png');
  } catch (error) {
    view.err = plainly(error, UNREADABLE);
    return;
  }
  const data = await base64(file);
  if (!data) {
    view.err = UNREADABLE;
    return;
  }
  const name = file.name.slice(0, 120);
  try {
    const url = await shownAs({ mime, data });
    Object.assign(view, { pic: { name, mime, data, url }, result: null, batch: null, err: '' });
  } catch (error) {
    view.err = plainly(error, UNREADABLE);
  }
}

/** Returns a URL that shows a picture. The back end draws SVGs, because a malicious one could freeze the page. */
export async function shownAs({ mime, data }: { mime: string; data: string }): Promise<string> {
  if (mime !== KINDS['.svg']) return dataUrl({ mime, data });
  const answer = await plm.studio.drawn(data);
  if (!answer.ok) throw new PlainError(answer.error ?? UNREADABLE);
  return dataUrl({ mime: 'image/png', data: answer.png });
}

function base64(file: File): Promise<string> {
  return new Promise((done) => {
    const reader = new FileReader();
    reader.onload = () => done(String(reader.result).split(',')[1] ?? '');
    reader.onerror = () => done('');
    reader.readAsDataURL(file);
  });
}

function models(view: StudioView, changed: () => void): Drawn {
  const several = view.d.needs === 'models';
  const found = shownModels(view, changed);
  const heading = several ? 'Pick your models and how many of each' : 'Pick one of your models';
  if (found.length === 0)
    return el(
      'div.stu-in',
      el('span.stu-label', several ? 'Your models' : heading),
      el(
        'p.empty',
        "You don't have any 3D models yet. Make one with a Print maker, or ask your 3D designer for one.",
      ),
    );
  const choose = (uid: string, on: boolean) => {
    if (!several) view.model = uid;
    else if (on) view.models.set(uid, view.models.get(uid) ?? 1);
    else view.models.delete(uid);
    view.err = '';
    changed();
  };
  return el(
    'div.stu-in',
    el('span.stu-label', { id: 'stuModels' }, heading),
    el(
      'div.stu-models',
      { role: several ? 'group' : 'radiogroup', 'aria-labelledby': 'stuModels' },
      found.map((item) => {
        const { uid, model, at } = item;
        const picked = several ? view.models.has(uid) : view.model === uid;
        return el(
          'div.choice',
          { key: uid },
          el('input', {
            type: several ? 'checkbox' : 'radio',
            name: 'stuModel',
            value: uid,
            checked: picked,
            'aria-label': nameOf(item).slice(0, 90),
            onchange: ({ target }: Event) => choose(uid, (target as HTMLInputElement).checked),
          }),
          thumbOf(item.thumb) ? el('img', { src: thumbOf(item.thumb), alt: '' }) : el('i'),
          el(
            'span.grow',
            el('b.clip', nameOf(item).slice(0, 90)),
            el(
              'small.hint',
              [shortDate(at), model?.size && modelSize(model.size)].filter(Boolean).join(' · '),
            ),
          ),
          several && picked && howMany(view, uid, changed),
        );
      }),
    ),
  );
}

function howMany(view: StudioView, uid: string, changed: () => void): Drawn {
  return el(
    'span.stu-count',
    '×',
    numberIn({
      label: 'How many',
      value: view.models.get(uid) ?? 1,
      min: 1,
      max: ONE_RUN.copies,
      decimals: 0,
      usual: 1,
      onvalue(n) {
        if (n === null || n === view.models.get(uid)) return;
        view.models.set(uid, n);
        changed();
      },
    }),
  );
}
