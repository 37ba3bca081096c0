import { sysText } from '../../../base/core/system_words.js';
import type { Failure } from '../../../base/core/result.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { panels, tabs } from '../../../base/page/kit/choose.js';
import { press } from '../../../base/page/kit/drawn.js';
import { neighbours } from '../../../office/page/api.js';
import { slicersHere } from '../../../printer/page/api.js';
import type { HandedOver, SlicerView } from '../../../editor/core/channels.js';
import { PLACES } from '../../core/places.js';
import { chosenIds, modelName, uncutHoles } from '../actions.js';
import { mayOpenInSlicer, splitForSlicer, whatIsLarge } from '../print/fitting.js';
import { focusNext, YOUR_PRINTERS } from '../print/in_sight.js';
import { findSlicers, make, sliceTab } from '../print/making.js';
import { choices } from '../print/preset.js';
import { printsOnlySelected, whySeveralPrints } from '../print/print_file.js';
import { closeForm, formOpen, printerForm } from '../print/printer_form.js';
import { askAllStatuses, loadPrinters, printers } from '../print/printers.js';
import { notNow, sendTab, trustQuestion } from '../print/send.js';
import type { Panel } from '../panel.js';
import { wait } from '../new_models.js';
import { openPanel, redraw, say, workshop, showResult } from '../state.js';
import { handOver, openModel, pickSlicer, slicerAdvice } from '../slicer.js';
import { modelToPhone } from '../to_phone.js';

let ownSlicers: { list: SlicerView[]; pick: string | null } | null = null;

async function findOwnSlicer(): Promise<void> {
  ownSlicers = await slicersHere();
  redraw();
}

async function openSlicer(): Promise<void> {
  const { editing, item } = workshop;
  const title = modelName();
  const getting = 'Getting your print file ready…';
  say();
  await workshop.applyPreview?.();
  if (editing && whySeveralPrints()) return say(whySeveralPrints());
  if (editing && !(await mayOpenInSlicer())) return;
  const only = printsOnlySelected() ? { only: chosenIds() } : {};
  const answer: HandedOver | Failure = editing
    ? await editing.make(getting, (sid, base, ops) => handOver({ sid, base, ops, title, ...only }))
    : await wait(
        getting,
        item?.model ? openModel(item.model, title, whatIsLarge()) : handOver({ files: [], title }),
        () => plm.slicer.stop(),
      );
  if ('split' in answer && answer.split) return splitForSlicer();
  const notes = [
    'note' in answer && answer.note,
    'needs' in answer && slicerAdvice(answer.needs ?? []),
    uncutHoles(),
  ]
    .filter(Boolean)
    .join(' ');
  if (answer.ok) say(`Opened in ${answer.name}. ${notes}`.trim());
  else if ('none' in answer && answer.none) say(notes);
  else {
    say();
    showResult(answer);
  }
  void findOwnSlicer();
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

/** Buttons in the footer for a finished model. The slicer's button is also there while the model is being edited. */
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

function slicerHint(): Drawn {
  if (!ownSlicers) return el('p.hint', 'Looking for your slicer…');
  const { list, pick } = ownSlicers;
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
            await findOwnSlicer();
          },
        },
        'Use another one',
      ),
  );
}

/** Looks for slicers again, because the owner may have left the window to install one. */
function windowFocused(): void {
  void findOwnSlicer();
  void findSlicers();
}

let tab: 'file' | 'send' = 'file';
let statusTimer = 0;

function show(id: typeof tab): void {
  tab = id;
  if (tab === 'send') void askAllStatuses();
  redraw();
}

function toPrinters(): void {
  show('send');
  focusNext(YOUR_PRINTERS);
}

/** Opens the model in the owner's own slicer, for everything that Pelmora's own slicing can't do. */
const inSlicer = () =>
  el(
    'section.stack.tight',
    { key: 'slicer' },
    el('h4', 'Or slice it in your slicer'),
    slicerButton('block'),
    slicerHint(),
  );

export const print: Panel = {
  id: 'wsPrintBtn',
  label: 'Print',
  title: 'Slice the model and send it to your printer',
  icon: 'print',
  group: 'out',
  opened() {
    void findOwnSlicer();
    void findSlicers();
    void loadPrinters().then(() => {
      if (tab === 'send') void askAllStatuses();
    });
    addEventListener('focus', windowFocused);
    statusTimer = window.setInterval(() => {
      const seen = document.getElementById(PLACES.window)?.checkVisibility() && !document.hidden;
      if (tab === 'send' && seen) void askAllStatuses();
    }, 10_000);
  },
  closed() {
    clearInterval(statusTimer);
    removeEventListener('focus', windowFocused);
    // Otherwise "The selected part" would still be set for the next model, where the owner doesn't see it.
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
      file: () => el('div.print-tab', sliceTab(toPrinters, openSlicer, [inSlicer(), modelToPhone()])),
      send: () =>
        el(
          'div.print-tab',
          trustQuestion() || (formOpen() ? printerForm() : sendTab(() => show('file'), make)),
        ),
    }),
  ],
};
