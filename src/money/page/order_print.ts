import { el, type Drawn } from '../../base/page/draw.js';
import { press } from '../../base/page/kit/drawn.js';
import { news } from '../../base/page/kit/news.js';
import type { OrderView, ShopPrinter } from '../core/channels.js';
import { liveLine } from './live.js';
import { makeFile } from './make_file.js';
import { openSlicer, sendOrder } from './send_file.js';
import { sign } from './signs.js';
import { back, change, shop, ST, stepOf } from './state.js';
import { hm } from './words.js';

export function printPart(order: OrderView): Drawn {
  const { id, printer: chosen, file } = order;
  const { printers } = shop();
  const printer = printers.find((one) => one.id === chosen);
  const work = ST.work.get(id);
  const busy = work?.is === 'busy';
  return [
    el(
      'div.row',
      { key: 'make' },
      el(
        'select.input.grow',
        {
          'aria-label': 'Printer',
          value: printer?.id ?? '',
          onchange: ({ target }: Event) =>
            void change(back.order_printer(id, (target as HTMLSelectElement).value || null)),
        },
        el('option', { value: '' }, printers.length > 0 ? 'Pick a printer' : 'No printers saved yet'),
        printers.map((one) => el('option', { key: one.id, value: one.id }, one.name)),
      ),
      press(file ? 'Make the file again' : 'Make the file', () => void makeFile(id), file ? '' : 'primary', {
        disabled: busy,
      }),
    ),
    el('div', { key: 'work' }, news(busy && (work.line || 'Working…'))),
    el('div', { key: 'failed' }, news(work?.is === 'failed' && work.error, 'bad')),
    el('div', { key: 'note' }, news(work?.is === 'done' && work.note)),
    file && [fileCard(order), fileWays(order, printer, busy)],
    stepOf(order) === 'printing' && liveLine(order),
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

function fileCard({ file }: OrderView): Drawn {
  const { name, sliced, grams, seconds } = file!;
  const facts = [grams !== null && `${Math.round(grams)} g`, seconds !== null && hm(seconds / 3600)].filter(
    Boolean,
  );
  return el(
    'div.card.print-file',
    { key: 'file' },
    sign('file'),
    el(
      'div.grow',
      el('p', el('b', sliced ? 'Print file ready: ' : '3D file ready: '), name || 'model'),
      facts.length > 0 && el('p.hint', facts.join(' · ')),
    ),
  );
}

function fileWays(order: OrderView, printer: ShopPrinter | undefined, busy: boolean): Drawn {
  const { id, file, sent } = order;
  const step = stepOf(order);
  const canSend =
    printer && file!.sliced && (step === 'new' || step === 'file' || (step === 'printing' && !sent));
  const { stl } = file!;
  return [
    canSend &&
      press(`Send to ${printer.name} and start`, () => void sendOrder(id), 'primary big block', {
        key: 'send',
        disabled: busy,
      }),
    stl &&
      el(
        'div.row',
        { key: 'ways' },
        press('Open in Bambu Studio', () => openSlicer(order, 'bambu'), 'quiet small'),
        press('Open in my slicer', () => openSlicer(order), 'quiet small'),
        press('Show in folder', () => plm.studio.file(stl, 'folder'), 'quiet small'),
      ),
  ];
}
