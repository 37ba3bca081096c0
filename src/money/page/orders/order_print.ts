import { listed } from '../../../base/core/listed.js';
import { attempt } from '../../../base/page/attempt.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { tickOf } from '../../../base/page/kit/form.js';
import { news } from '../../../base/page/kit/news.js';
import type { Plate } from '../../core/book.js';
import type { OrderView, ShopPrinter } from '../../core/channels.js';
import { nextPlate } from '../../core/plates.js';
import { isAlike, ONE_ROLL } from '../../../printer/core/tables.js';
import {
  isFollowed,
  newerVersionNotes,
  outdatedWarning,
  plateName,
  plateProgress,
  unprintedWarning,
} from './live.js';
import { makeFile, sliceFile } from './make_file.js';
import { needWarnings, plateNeeds } from './plate_needs.js';
import { canSend, mayPrint, openSlicer, sendLabel, sendOrder } from './send_file.js';
import { sign } from '../signs.js';
import { back, change, orderOf, printerOf, shop, ST } from '../state.js';
import { duration } from '../words.js';

export function printPart(order: OrderView): Drawn {
  const { id, file } = order;
  const { printers, settings } = shop();
  const printer = printerOf(order);
  const work = ST.work.get(id);
  const isBusy = work?.is === 'busy';
  const outdated = outdatedWarning(order);
  return [
    el(
      'div.row',
      { key: 'make' },
      el(
        'select.input.grow',
        {
          'aria-label': 'Printer',
          value: printer?.id ?? '',
          onchange: ({ target }: Event) => void pickPrinter(id, (target as HTMLSelectElement).value),
        },
        printers.length !== 1 &&
          el(
            'option',
            { key: 'none', value: '' },
            printers.length > 0 ? 'Pick a printer' : 'No printers saved yet',
          ),
        printers.map((one) => el('option', { key: one.id, value: one.id }, one.name)),
      ),
      press(
        file ? 'Make the file again' : 'Make the file',
        () => void makeFile(id),
        mayPrint(order) && (!file || outdated) ? 'primary' : '',
        { disabled: isBusy },
      ),
    ),
    el('div', { key: 'work' }, news(isBusy && (work.line || 'Working…'))),
    el('div', { key: 'failed' }, news(work?.is === 'failed' && work.error, 'bad')),
    el('div', { key: 'note' }, news(work?.is === 'done' && work.note)),
    el('div', { key: 'changed' }, news(outdated || unprintedWarning(order), 'warn')),
    newerVersionNotes(order).map((words) => el('div', { key: words }, news(words))),
    file && [fileCard(order, isBusy), fileActions(order, printer, isBusy)],
    el(
      'details.fold',
      { key: 'help' },
      el('summary', 'Filament changers, Bambu Lab, and offline printers'),
      el(
        'div.stack.hint',
        tickOf(
          'My printer changes filament by itself (AMS, MMU)',
          settings.changesFilament,
          (changesFilament) => void change(back.settings({ changesFilament })),
          'From the next file on, all colors of an order share a plate.',
        ),
        el(
          'p',
          'No network connection? Make the file, open it in your slicer (or Bambu Studio), print as usual, then use the buttons at the top to move the order along.',
        ),
        el(
          'p',
          "Bambu Lab printers: turn on LAN mode on the printer. On newer firmware, starting a print from another app also needs Developer Mode (on the printer: Settings > Network). Without it, Pelmora can still send the file, and you start it on the printer's screen.",
        ),
      ),
    ),
  ];
}

async function pickPrinter(id: string, chosen: string): Promise<void> {
  if (!(await change(back.order_printer(id, chosen || null)))) return;
  const order = orderOf(id);
  const preset = printerOf(order)?.preset;
  const plate = nextPlate(order?.file ?? null);
  if (!order || !plate || !preset?.printer || !canSend(order)) return;
  const sliced = await attempt(back.plate_job(id, plate.id));
  if (sliced.ok && !isAlike(sliced, preset)) await sliceFile(id);
}

function fileCard(order: OrderView, isBusy: boolean): Drawn {
  const { plates } = order.file!;
  return el(
    'div.card.print-file',
    { key: 'file' },
    sign('model'),
    el(
      'ul.grow',
      plates.map((plate) => {
        const { id, name, sliced } = plate;
        const title = sliced && plateNeeds(plate).length === 0 ? 'Sliced file ready' : 'Print file ready';
        return el(
          'li',
          { key: id },
          el('b', plateName(plates, plate, true) || title),
          el('span.hint', plateNumbers(plate) || name),
          el('div', plateProgress(order, plate)),
          !plate.extra && correctionButtons(order, plate, isBusy),
          mayPrint(order) && needWarnings(plate, plate === nextPlate(order.file)),
        );
      }),
    ),
  );
}

const plateNumbers = ({ grams, seconds, color, material }: Plate): string =>
  [grams !== null && `${Math.round(grams)} g`, seconds !== null && duration(seconds / 3600), color, material]
    .filter(Boolean)
    .join(' · ');

/**
 * Buttons with which the seller corrects a plate's state: "It's printed" and "Print it again". They are missing while
 * a printer reports the state.
 */
function correctionButtons(order: OrderView, plate: Plate, isBusy: boolean): Drawn {
  const { id, state } = plate;
  const isOnlyPlate = state === 'todo' && order.file!.plates.length === 1;
  if (isFollowed(order, plate) || isOnlyPlate || !mayPrint(order)) return null;
  const setState = (word: 'printed' | 'todo') => change(back.plate_is(order.id, id, word));
  return el(
    'div',
    { key: 'word' },
    state !== 'printed' &&
      press("It's printed", () => setState('printed'), 'quiet small', { disabled: isBusy }),
    (state === 'printed' || state === 'printing') &&
      press('Print it again', () => setState('todo'), 'quiet small', { disabled: isBusy }),
  );
}

function fileActions(order: OrderView, printer: ShopPrinter | undefined, isBusy: boolean): Drawn {
  const { id, file } = order;
  const next = nextPlate(file);
  const colors = next?.color ? [next.color] : order.colors;
  const { stl } = next ?? file!.plates[0]!;
  const isSendable = printer && canSend(order);
  // One sliced plate is enough: the others are sliced when they are sent.
  const isSliced = file!.plates.some((plate) => plate.sliced);
  // The next plate's file has no colors, but the buyer chose several. Plates lose their colors when they are changed
  // in the 3D Workshop, and files of single-colored pieces have none.
  const lacksColors = !next?.colored && (colors.length > 1 || colors.some((one) => one.includes(' + ')));
  // All colors share a plate if the file was made before the seller picked this printer, which has only one roll. If
  // all their printers are of this kind, they have added filament changers, and a new file would be the same.
  const isForChanger =
    !next?.color &&
    shop().printers.some(({ model }) => !ONE_ROLL.includes(model)) &&
    ONE_ROLL.includes(printer?.model ?? '') &&
    new Set(order.spools.map(String)).size > 1;
  const losesColors = lacksColors || isForChanger || (isSendable && colors.length > 1);
  const needsOwnSlicer = canSend(order) && plateNeeds(next!).length > 0;
  const [look, anyway] = needsOwnSlicer ? ['block', ' anyway'] : ['primary big block', ''];
  return [
    needsOwnSlicer &&
      press('Open in my slicer', () => openSlicer(order), 'primary big block', { key: 'own' }),
    canSend(order) &&
      (losesColors || (next!.colored && (isSendable || colors.length > 0))) &&
      el(
        losesColors ? 'p.notice' : 'p.hint',
        { key: 'colors' },
        // The file may have other colors: it doesn't know what the buyer chose in the listing and not in the code.
        colors.length > 0 && `${next!.color ? 'This plate is' : 'Your buyer chose'} ${listed(colors)}. `,
        isSendable && 'Sent from here, it prints in one color. ',
        isForChanger
          ? 'For a plate of each color, make the file again.'
          : lacksColors
            ? 'Its file has no colors: choose them in your slicer.'
            : 'For all its colors, open it in your slicer.',
      ),
    isSendable &&
      !isSliced &&
      next!.stl &&
      printer.preset?.printer &&
      press(`Slice it for ${printer.name}${anyway}`, () => void sliceFile(id), look, {
        key: 'slice',
        disabled: isBusy,
      }),
    isSendable &&
      isSliced &&
      press(`${sendLabel(order, printer)} and start${anyway}`, () => void sendOrder(id), look, {
        key: 'send',
        disabled: isBusy,
      }),
    stl &&
      el(
        'div.row.file-ways',
        { key: 'ways' },
        press('Open in Bambu Studio', () => openSlicer(order, 'bambu'), 'quiet small'),
        !needsOwnSlicer && press('Open in my slicer', () => openSlicer(order), 'quiet small'),
        press('Show in folder', () => plm.studio.file(stl, 'folder'), 'quiet small'),
      ),
  ];
}
