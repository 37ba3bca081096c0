import { el, type Drawn } from '../../../base/page/draw.js';
import { segments } from '../../../base/page/kit/choose.js';
import { press } from '../../../base/page/kit/drawn.js';
import { neighbours } from '../../../office/page/api.js';
import type { SlicerView } from '../../../editor/core/channels.js';
import { chosenIds, modelName } from '../actions.js';
import type { Panel } from '../panels.js';
import { wait } from '../new_models.js';
import { redraw, say, shop, told } from '../shop.js';
import { handOver, pickSlicer, slicers } from '../slicer.js';
import { modelToPhone } from '../to_phone.js';

let what: 'all' | 'chosen' = 'all';
let found: { list: SlicerView[]; pick: string | null } | null = null;

async function look(): Promise<void> {
  found = await slicers();
  redraw();
}

async function openSlicer(): Promise<void> {
  const { editing, item } = shop;
  const title = modelName();
  const getting = 'Getting your print file ready…';
  say();
  const only = what === 'chosen' && chosenIds().length > 0 ? { only: chosenIds() } : {};
  const answer = editing
    ? await editing.make(getting, (sid, base, ops) => handOver({ sid, base, ops, title, ...only }))
    : await wait(
        getting,
        handOver({ files: [item?.model?.obj, item?.model?.stl].filter((file) => file != null), title }),
        () => plm.slicer.stop(),
      );
  if (answer.ok) say(`Opened in ${answer.name}.`);
  else if ('none' in answer && answer.none) say();
  else {
    say();
    told(answer);
  }
  void look();
}

const slicerButton = (look: string) =>
  el(
    'div#wsSlicerGrp',
    { key: 'slicer' },
    press('Open in my slicer', openSlicer, look, {
      id: 'wsSlicerBtn',
      disabled: shop.editing?.parts.length === 0,
    }),
  );

/** What one does with a model once it is right. The slicer is in sight while it's made, too. */
export function finishedButtons(): Drawn {
  const { screen, item, panel } = shop;
  if (screen === 'edit' && panel?.id !== print.id) return slicerButton('');
  if (screen !== 'view' || !item) return null;
  const { photos } = neighbours;
  return [
    photos && press('Photos & video', () => photos.open(item), '', { key: 'photos', id: 'wsPhotos' }),
    slicerButton(''),
  ];
}

function which(): Drawn {
  const { editing } = shop;
  const some = chosenIds().length;
  if (!editing || some === 0 || some === editing.parts.length) return null;
  return segments(
    'What to print',
    [
      { id: 'all', label: 'Everything' },
      { id: 'chosen', label: some === 1 ? 'The selected part' : `${some} selected parts` },
    ],
    what,
    (id) => {
      what = id;
      redraw();
    },
  );
}

function opensIn(): Drawn {
  if (!found) return el('p.hint', 'Looking for your slicer…');
  const { list, pick } = found;
  if (!list.length)
    return el(
      'p.hint',
      'No slicer was found on this computer yet. The print file is kept in your Documents until you have one.',
    );
  const name = list.find(({ id }) => id === pick)?.name ?? (list.length === 1 ? list[0].name : null);
  return el(
    'p.hint',
    name ? `Opens in ${name}. ` : 'You pick the slicer the first time. ',
    list.length > 1 &&
      name &&
      el(
        'button.link',
        {
          type: 'button',
          onclick: async () => {
            await pickSlicer(list, pick);
            await look();
          },
        },
        'Use another one',
      ),
  );
}

export const print: Panel = {
  id: 'wsPrintBtn',
  label: 'Print',
  title: 'Send it to your slicer',
  icon: 'print',
  group: 'out',
  opened: () => {
    what = 'all';
    void look();
  },
  side: () => [
    el(
      'section.stack.tight',
      { key: 'slicer' },
      el('h3', 'Make a print file'),
      which(),
      slicerButton('block primary'),
      opensIn(),
      el(
        'p.hint',
        'Colors come along where your slicer can use them. Holes that were not cut out are left out.',
      ),
    ),
    el(
      'section.stack.tight',
      { key: 'printers' },
      el('h3', 'Your printers'),
      el(
        'p.hint',
        "Pelmora can't send a print straight to a printer yet. Your slicer can: open the model there, slice it and press its Print button.",
      ),
    ),
    modelToPhone(),
  ],
};
