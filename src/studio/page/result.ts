import { attempt } from '../../base/page/attempt.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { fileRow, press } from '../../base/page/kit/drawn.js';
import { done } from '../../base/page/kit/news.js';
import type { HandedOver } from '../../editor/core/channels.js';
import { slicerFiles } from '../../models/core/model.js';
import type { InboxItem } from '../../office/core/state.js';
import { neighbours } from '../../office/page/api.js';
import { own } from './own.js';
import { isOlder, type StudioOpenOptions, type Result, type StudioView } from './view.js';

export interface WindowActions {
  changed(): void;
  close(): void;
  open(options: StudioOpenOptions): Promise<void>;
  /** Whether the catalog contains this maker. */
  has(maker: string): boolean;
}

const SLICED = /\.(3mf|stl|obj)$/i;
const FROM_SVG = [
  ['stencil', 'Stencil', 'A stencil with bridges, to cut or 3D print'],
  ['cut_files', 'Cut files', 'Laser lines or a sticker cut line'],
  ['logo_maker', '3D logo', 'A 3D print: cookie cutter, sign, keychain...'],
] as const;

/** Paths of files that the owner has saved elsewhere. Their button says "Saved". */
const savedElsewhere = new Set<string>();

/** Returns the files that a slicer can open, best format first. */
export function stuPrintable({ files, model }: Pick<Result, 'files' | 'model'>): string[] {
  if (model) return slicerFiles(model);
  const paths = files.map(({ path }) => path);
  return ['.3mf', '.stl', '.obj'].flatMap((end) => paths.filter((path) => path.toLowerCase().endsWith(end)));
}

/** Draws the result and the buttons for what to do with it. Only the likely next step is highlighted. */
export function resultOf(view: StudioView, actions: WindowActions): Drawn {
  const { result, d } = view;
  if (!result) return done();
  const { title, summary, files, model } = result;
  const say = (err: string, info = '') => {
    Object.assign(view, { err, info });
    actions.changed();
  };
  const file = async (path: string, how: 'open' | 'folder' | 'save') => {
    const answer = await attempt(plm.studio.file(path, how));
    if (!answer.ok) {
      if (answer.error) say(answer.error);
    } else if (how === 'save') {
      savedElsewhere.add(path);
      actions.changed();
    }
  };
  const item = () => own.office.S.inbox.find(({ uid }) => uid === result.uid);
  const withItem = (action: (found: InboxItem) => unknown) => () => {
    const found = item();
    if (!found) return say('That result was removed from your inbox.');
    actions.close();
    return action(found);
  };
  const sliced = globalThis.PLM_SLICER ? stuPrintable(result) : [];
  const slice = async () => {
    const answer: HandedOver = await (model
      ? // The Inbox has the latest version, which the owner may have changed in the 3D Workshop.
        PLM_SLICER.openModel(item()?.model ?? model, title)
      : PLM_SLICER.open(sliced, title));
    if (answer.split)
      await withItem(async (found) => {
        await view3d(found);
        await PLM_SLICER.splitToFit(found.uid);
      })();
    else if (answer.ok) say('', `Opened in ${answer.name}. ${answer.note ?? ''}`.trim());
    else if ('none' in answer && answer.none) say('', answer.note);
    else if (answer.error) say(answer.error);
  };
  const first = files[0]?.path ?? model?.blend ?? '';
  // If the first file is a video, for example, the model to print is only an extra.
  const toPrint = sliced.length > 0 && (model || SLICED.test(first));
  const main = toPrint ? 'slicer' : model ? 'view' : 'files';
  const older = isOlder(view);
  const look = (name: string) => (name === main && !older ? 'primary' : '');
  const svg = d.local === 'vector' && files.find(({ type }) => type === 'svg');
  return done(
    title,
    summary && el('p.stu-summary', summary),
    !model &&
      el(
        'ul.files',
        files.map(({ path, label, type }) =>
          fileRow(
            type,
            label,
            press('Open', () => file(path, 'open'), 'small'),
            press(savedElsewhere.has(path) ? 'Saved' : 'Save as', () => file(path, 'save'), 'small'),
          ),
        ),
      ),
    el(
      'div.stu-next',
      model && press('View in 3D', withItem(view3d), `${look('view')} ${neighbours.photos ? '' : 'whole'}`),
      model &&
        neighbours.photos &&
        press(
          'Photos & video',
          withItem((found) => neighbours.photos?.open(found)),
        ),
      sliced.length > 0 &&
        press('Open in my slicer', slice, `${look('slicer')} whole`, {
          title: 'Open it in your slicer, ready to print',
        }),
      press('Show files', () => file(first, 'folder'), look('files')),
      press('Open in inbox', () => showInInbox(result.uid, actions)),
    ),
    // Takes up its room even while hidden. A click on a button can also complete a change in a field, and if this
    // line appeared then, it would push the button away from the pointer.
    el(
      'p.message.warn',
      { style: { visibility: older ? 'visible' : 'hidden' } },
      'Made before your last change.',
    ),
    svg &&
      el(
        'div.row',
        el('span.hint', 'Make more from this SVG:'),
        FROM_SVG.filter(([id]) => actions.has(id)).map(([recipe, label, about]) =>
          press(label, () => actions.open({ recipe, input: svg.path }), 'small', {
            key: recipe,
            title: about,
          }),
        ),
      ),
    globalThis.PLM_PHOTO?.resultExtra(view),
  );
}

async function view3d({ uid }: InboxItem): Promise<void> {
  const answer = await attempt(PLM_MODELS.open(uid));
  if (!answer.ok && answer.error) own.office.note(answer.error, true);
}

function showInInbox(uid: string, actions: WindowActions): void {
  actions.close();
  own.office.showResult(uid);
}
