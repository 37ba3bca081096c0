import { attempt } from '../../../base/page/attempt.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { news } from '../../../base/page/kit/news.js';
import type { OrderView, ShopPrinter } from '../../core/channels.js';
import { liveLine } from './live.js';
import { makeFile, sliceFile } from './make_file.js';
import { openSlicer, sendOrder } from './send_file.js';
import { sign } from '../signs.js';
import { back, change, orderOf, printerOf, shop, ST, stepOf } from '../state.js';
import { hm } from '../words.js';

export function printPart(order: OrderView): Drawn {
  const { id, file } = order;
  const { printers } = shop();
  const printer = printerOf(order);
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

async function pick(id: string, chosen: string): Promise<void> {
  if (!(await change(back.order_printer(id, chosen || null)))) return;
  const order = orderOf(id);
  const model = printerOf(order)?.preset?.printer;
  if (!order || !model || !isToPrint(order)) return;
  const sliced = await attempt(back.order_sliced(id));
  if (sliced.ok && sliced.printer !== model) await sliceFile(id);
}

function isToPrint(order: OrderView): boolean {
  const { sent, live } = order;
  const step = stepOf(order);
  const onPrinter = sent && !live?.problem && !live?.idle;
  return step === 'new' || step === 'file' || (step === 'printing' && !onPrinter);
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
      el('p', el('b', sliced ? 'Sliced file ready: ' : 'Print file ready: '), name || 'model'),
      facts.length > 0 && el('p.hint', facts.join(' · ')),
    ),
  );
}

function fileWays(order: OrderView, printer: ShopPrinter | undefined, busy: boolean): Drawn {
  const { id, file } = order;
  const { stl, sliced } = file!;
  const toPrint = printer && isToPrint(order);
  return [
    toPrint &&
      !sliced &&
      stl &&
      printer.preset?.printer &&
      press(`Slice it for ${printer.name}`, () => void sliceFile(id), 'primary big block', {
        key: 'slice',
        disabled: busy,
      }),
    toPrint &&
      sliced &&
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
