import { listed } from '../../../base/core/listed.js';
import { attempt } from '../../../base/page/attempt.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { news } from '../../../base/page/kit/news.js';
import type { Plate } from '../../core/book.js';
import type { OrderView, ShopPrinter } from '../../core/channels.js';
import { nextPlate } from '../../core/plates.js';
import { isAlike } from '../../../printer/core/tables.js';
import { changedWords, isFollowed, newerWords, plateLine, plateName, unprintedWords } from './live.js';
import { makeFile, sliceFile } from './make_file.js';
import { needNotices, plateNeeds } from './plate_needs.js';
import { canSend, mayPrint, openSlicer, sendLabel, sendOrder } from './send_file.js';
import { sign } from '../signs.js';
import { back, change, orderOf, printerOf, shop, ST } from '../state.js';
import { hm } from '../words.js';

export function printPart(order: OrderView): Drawn {
  const { id, file } = order;
  const { printers } = shop();
  const printer = printerOf(order);
  const work = ST.work.get(id);
  const busy = work?.is === 'busy';
  const changed = changedWords(order);
  return [
    el(
      'div.row',
      { key: 'make' },
      el(
        'select.input.grow',
        {
          'aria-label': 'Printer',
          value: printer?.id ?? '',
          onchange: ({ target }: Event) => void pick(id, (target as HTMLSelectElement).value),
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
        mayPrint(order) && (!file || changed) ? 'primary' : '',
        { disabled: busy },
      ),
    ),
    el('div', { key: 'work' }, news(busy && (work.line || 'Working…'))),
    el('div', { key: 'failed' }, news(work?.is === 'failed' && work.error, 'bad')),
    el('div', { key: 'note' }, news(work?.is === 'done' && work.note)),
    el('div', { key: 'changed' }, news(changed || unprintedWords(order), 'warn')),
    newerWords(order).map((words) => el('div', { key: words }, news(words))),
    file && [fileCard(order, busy), fileWays(order, printer, busy)],
    el(
      'details.fold',
      { key: 'help' },
      el('summary', 'Printers without a network connection, and Bambu Lab printers'),
      el(
        'div.stack.hint',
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

async function pick(id: string, chosen: string): Promise<void> {
  if (!(await change(back.order_printer(id, chosen || null)))) return;
  const order = orderOf(id);
  const preset = printerOf(order)?.preset;
  const plate = nextPlate(order?.file ?? null);
  if (!order || !plate || !preset?.printer || !canSend(order)) return;
  const sliced = await attempt(back.plate_job(id, plate.id));
  if (sliced.ok && !isAlike(sliced, preset)) await sliceFile(id);
}

function fileCard(order: OrderView, busy: boolean): Drawn {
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
          el('span.hint', factsOf(plate) || name),
          el('div', plateLine(order, plate)),
          !plate.extra && ownWord(order, plate, busy),
          mayPrint(order) && needNotices(plate, plate === nextPlate(order.file)),
        );
      }),
    ),
  );
}

const factsOf = ({ grams, seconds, material }: Plate): string =>
  [grams !== null && `${Math.round(grams)} g`, seconds !== null && hm(seconds / 3600), material]
    .filter(Boolean)
    .join(' · ');

/** Where nobody but the seller can know, or wants it otherwise. */
function ownWord(order: OrderView, plate: Plate, busy: boolean): Drawn {
  const { id, state } = plate;
  const only = state === 'todo' && order.file!.plates.length === 1;
  if (isFollowed(order, plate) || only || !mayPrint(order)) return null;
  const say = (word: 'printed' | 'todo') => change(back.plate_is(order.id, id, word));
  return el(
    'div',
    { key: 'word' },
    state !== 'printed' && press("It's printed", () => say('printed'), 'quiet small', { disabled: busy }),
    (state === 'printed' || state === 'printing') &&
      press('Print it again', () => say('todo'), 'quiet small', { disabled: busy }),
  );
}

function fileWays(order: OrderView, printer: ShopPrinter | undefined, busy: boolean): Drawn {
  const { id, file, colors } = order;
  const next = nextPlate(file);
  const { stl } = next ?? file!.plates[0]!;
  const toPrint = printer && canSend(order);
  // Of several plates only the next one is sliced ahead.
  const sliced = file!.plates.some((plate) => plate.sliced);
  // Pieces of one color each have none in their files, and a plate loses them in the 3D Workshop.
  const isPlain = !next?.colored && (colors.length > 1 || colors.some((one) => one.includes(' + ')));
  const spoilsColors = isPlain || (toPrint && colors.length > 1);
  const spoils = canSend(order) && plateNeeds(next!).length > 0;
  const [look, anyway] = spoils ? ['block', ' anyway'] : ['primary big block', ''];
  return [
    spoils && press('Open in my slicer', () => openSlicer(order), 'primary big block', { key: 'own' }),
    canSend(order) &&
      (spoilsColors || (toPrint && next!.colored)) &&
      el(
        spoilsColors ? 'p.notice' : 'p.hint',
        { key: 'colors' },
        spoilsColors && `Your buyer chose ${listed(colors)}. `,
        toPrint && 'Sent from here, it prints in one color. ',
        isPlain
          ? 'Its file has no colors: choose them in your slicer.'
          : 'For all its colors, open it in your slicer.',
      ),
    toPrint &&
      !sliced &&
      next!.stl &&
      printer.preset?.printer &&
      press(`Slice it for ${printer.name}${anyway}`, () => void sliceFile(id), look, {
        key: 'slice',
        disabled: busy,
      }),
    toPrint &&
      sliced &&
      press(`${sendLabel(order, printer)} and start${anyway}`, () => void sendOrder(id), look, {
        key: 'send',
        disabled: busy,
      }),
    stl &&
      el(
        'div.row.file-ways',
        { key: 'ways' },
        press('Open in Bambu Studio', () => openSlicer(order, 'bambu'), 'quiet small'),
        !spoils && press('Open in my slicer', () => openSlicer(order), 'quiet small'),
        press('Show in folder', () => plm.studio.file(stl, 'folder'), 'quiet small'),
      ),
  ];
}
