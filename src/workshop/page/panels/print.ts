import { sysText } from '../../../base/core/system_words.js';
import type { Failure } from '../../../base/core/result.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { panels, tabs } from '../../../base/page/kit/choose.js';
import { press } from '../../../base/page/kit/drawn.js';
import { neighbours } from '../../../office/page/api.js';
import { slicersHere } from '../../../printer/page/api.js';
import type { HandedOver, SlicerView } from '../../../editor/core/channels.js';
import { PLACES } from '../../core/places.js';
import { chosenIds, modelName, uncut } from '../actions.js';
import { fitsOrAnyway, printableNow, splitForSlicer, whatIsLarge } from '../print/fitting.js';
import { goOnAt, YOUR_PRINTERS } from '../print/in_sight.js';
import { findSlicers, make, making } from '../print/making.js';
import { choices } from '../print/preset.js';
import { onlyChosen, plateByPlate } from '../print/print_file.js';
import { closeForm, formOpen, printerForm } from '../print/printer_form.js';
import { askAll, loadPrinters, printers } from '../print/printers.js';
import { notNow, sending, trustQuestion } from '../print/send.js';
import type { Panel } from '../panel.js';
import { wait } from '../new_models.js';
import { openPanel, redraw, say, workshop, told } from '../state.js';
import { handOver, openModel, pickSlicer, thereToo } from '../slicer.js';
import { modelToPhone } from '../to_phone.js';

let found: { list: SlicerView[]; pick: string | null } | null = null;

async function look(): Promise<void> {
  found = await slicersHere();
  redraw();
}

async function openSlicer(): Promise<void> {
  const { editing, item } = workshop;
  const title = modelName();
  const getting = 'Getting your print file ready…';
  say();
  await workshop.keepTrial?.();
  if (editing && plateByPlate()) return say(plateByPlate());
  if (editing && !(await fitsOrAnyway())) return;
  const only = onlyChosen() ? { only: chosenIds() } : {};
  const answer: HandedOver | Failure = editing
    ? await editing.make(getting, (sid, base, ops) => handOver({ sid, base, ops, title, ...only }))
    : await wait(
        getting,
        item?.model ? openModel(item.model, title, whatIsLarge()) : handOver({ files: [], title }),
        () => plm.slicer.stop(),
      );
  if ('split' in answer && answer.split) return splitForSlicer();
  const notes = ['note' in answer && answer.note, editing && thereToo(printableNow().needs), uncut()]
    .filter(Boolean)
    .join(' ');
  if (answer.ok) say(`Opened in ${answer.name}. ${notes}`.trim());
  else if ('none' in answer && answer.none) say(notes);
  else {
    say();
    told(answer);
  }
  void look();
}

const slicerButton = (look: string) =>
  el(
    `div#${PLACES.slicerGroup}`,
    { key: 'slicer' },
    press('Open in my slicer', openSlicer, look, {
      id: PLACES.openSlicer,
      disabled: workshop.editing?.parts.length === 0,
    }),
  );

/** What one does with a model once it is right. The slicer is in sight while it's made, too. */
export function finishedButtons(): Drawn {
  const { screen, item, panel } = workshop;
  const open = panel?.id === print.id;
  if (screen === 'edit') return !open && slicerButton('');
  if (screen !== 'view' || !item) return null;
  const { photos } = neighbours;
  return [
    photos && press('Photos & video', () => photos.open(item), '', { key: 'photos', id: 'wsPhotos' }),
    !open && slicerButton(''),
    press('Print', () => openPanel(print.id), '', {
      key: 'print',
      id: 'wsPrint',
      'aria-pressed': String(open),
    }),
  ];
}

function opensIn(): Drawn {
  if (!found) return el('p.hint', 'Looking for your slicer…');
  const { list, pick } = found;
  if (!list.length)
    return el(
      'p.hint',
      sysText`No slicer was found on this PC yet. The print file is kept in your Documents until you have one.`,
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

/** The owner comes back from installing the slicer that was missing. */
function back(): void {
  void look();
  void findSlicers();
}

let tab: 'file' | 'send' = 'file';
let asking = 0;

function show(id: typeof tab): void {
  tab = id;
  if (tab === 'send') void askAll();
  redraw();
}

function toPrinters(): void {
  show('send');
  goOnAt(YOUR_PRINTERS);
}

/** Everything else that a slicer can do. */
const inSlicer = () =>
  el(
    'section.stack.tight',
    { key: 'slicer' },
    el('h4', 'Or slice it in your slicer'),
    slicerButton('block'),
    opensIn(),
  );

export const print: Panel = {
  id: 'wsPrintBtn',
  label: 'Print',
  title: 'Slice the model and send it to your printer',
  icon: 'print',
  group: 'out',
  opened() {
    void look();
    void findSlicers();
    void loadPrinters().then(() => {
      if (tab === 'send') void askAll();
    });
    addEventListener('focus', back);
    asking = window.setInterval(() => {
      const seen = document.getElementById(PLACES.window)?.checkVisibility() && !document.hidden;
      if (tab === 'send' && seen) void askAll();
    }, 10_000);
  },
  closed() {
    clearInterval(asking);
    removeEventListener('focus', back);
    // Out of sight it would also hold for the next model.
    choices.what = 'all';
  },
  escape() {
    if (printers.unknown) notNow();
    else if (formOpen()) closeForm();
    else return false;
    return true;
  },
  side: () => [
    tabs(
      'Print',
      [
        { id: 'file', label: 'Slice' },
        { id: 'send', label: 'Send to printer' },
      ],
      tab,
      show,
      { id: 'wpTabs' },
    ),
    panels('wpTabs', tab, {
      file: () => el('div.print-tab', making(toPrinters, openSlicer, [inSlicer(), modelToPhone()])),
      send: () =>
        el(
          'div.print-tab',
          trustQuestion() || (formOpen() ? printerForm() : sending(() => show('file'), make)),
        ),
    }),
  ],
};
