import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { news, nothing } from '../../../base/page/kit/news.js';
import type { PrinterView } from '../../../printer/core/channels.js';
import { isAlike } from '../../../printer/core/tables.js';
import { NEED_WORDS, statusLine, UNSUPPORTED, WHICH_WORK } from '../../../printer/core/words.js';
import { icon } from '../frame/icons.js';
import { focusNext, YOUR_PRINTERS } from './in_sight.js';
import { choices } from './preset.js';
import { fileNow, files, mayFail, pickFile, saveFile, otherModelBeingSliced } from './print_file.js';
import { focusFirst, KINDS, openForm } from './printer_form.js';
import {
  chosenPrinter,
  choosePrinter,
  printers,
  removePrinter,
  sendTo,
  showCamera,
  stopPrint,
  stopSending,
  testPrinter,
  trustPrinter,
} from './printers.js';

/** The saved printers and their state, with the buttons for the selected one. */
export function sendTab(toFile: () => void, make: () => unknown): Drawn {
  const { list } = printers;
  if (!list) return el('p.hint.spinner', 'Looking for your printers…');
  const file = fileNow();
  const add = (look: string) =>
    press('+ Add printer', () => openForm(null), `block ${look}`, { id: 'wpAdd', key: 'add' });
  if (!list.length)
    return [
      nothing(
        el(
          'span.all-kinds',
          Object.values(KINDS).map((kind) => icon(kind.icon)),
        ),
        WHICH_WORK,
      ),
      add('primary'),
      file &&
        !file.old && [
          el('hr'),
          el(
            'p',
            'Is your printer not on a network? Save the file to its memory card or USB stick and start it there.',
          ),
          press('Save the file', () => saveFile(file), 'block'),
          news(choices.trouble, 'bad'),
        ],
    ];
  return [
    file ? fileLine() : noFile(toFile),
    el('h4', { key: 'which' }, 'Which printer?'),
    el('fieldset.printers', { key: 'list', 'aria-label': 'Your printers' }, list.map(card)),
    actions(() => {
      toFile();
      return make();
    }),
    el('hr', { key: 'line' }),
    add(''),
  ];
}

/** The print file that would be sent now. */
export function fileLine(): Drawn {
  const file = fileNow();
  const advice =
    file?.gap ?? (file?.unsupported && `${UNSUPPORTED}: choose "Supports where needed" and slice it again.`);
  const warning = file?.old?.tag ?? (file && mayFail(file) ? 'Check' : null);
  return (
    file &&
    el(
      'div.sliced-file',
      { key: 'file' },
      el('span.tag', { class: warning ? 'warn' : 'good' }, warning ?? 'Ready'),
      el(
        'div.grow',
        el('b.clip', { title: file.name }, file.name),
        el('p.hint', file.about),
        file.old && el('p.hint', file.old.why),
        file.needs.map((need) =>
          el('p.message.warn', `${NEED_WORDS[need].title} ${NEED_WORDS[need].spoiled}`),
        ),
        advice && el('p.message.warn', advice),
        file.note && el('p.hint', file.note),
      ),
    )
  );
}

function noFile(toFile: () => void): Drawn {
  return el(
    'div.stack.tight',
    { key: 'nofile' },
    el(
      'p.hint',
      files.slicing
        ? `${otherModelBeingSliced() || 'Your model'} is being sliced. `
        : 'Nothing is sliced yet. ',
      el(
        'button.link',
        { type: 'button', onclick: toFile },
        files.slicing ? 'See how far it is' : 'Slice this model',
      ),
      ' or ',
      el('button.link', { type: 'button', onclick: pickFile }, 'pick a sliced file'),
    ),
    news(choices.trouble, 'bad'),
  );
}

function card(printer: PrinterView): Drawn {
  const { id, kind, name, address } = printer;
  const send = printers.sends.get(id);
  return el(
    'div.printer',
    { key: id, 'data-id': id },
    el(
      'label.choice',
      el('input', {
        type: 'radio',
        name: 'printer',
        checked: id === chosenPrinter()?.id,
        onchange: () => choosePrinter(id),
        onkeydown: (event) => {
          if (event.key === 'Enter') document.querySelector<HTMLElement>('#wpRemake, #wpSend')?.click();
        },
      }),
      icon(KINDS[kind].icon),
      el(
        'span.grow',
        el('b', name),
        el(
          'small.clip',
          send
            ? send.pct < 100
              ? `Sending… ${send.pct}%`
              : 'Waiting for the printer…'
            : `${KINDS[kind].name} · ${address.replace(/^https?:\/\//, '')}`,
        ),
      ),
      !send && stateOf(id),
    ),
    send && [
      press(send.stopping ? 'Stopping…' : 'Stop', () => stopSending(id), 'small', {
        disabled: send.stopping,
      }),
      el('progress.progress', { value: send.pct / 100, 'aria-label': `Sending to ${name}` }),
    ],
  );
}

function stateOf(id: string): Drawn {
  const seen = printers.seen.get(id);
  if (!seen) return el('span.state', '…');
  if (!seen.status) {
    if (seen.code === 'CERT_UNTRUSTED') return el('span.state', 'Not tested');
    if (seen.code === 'CERT_CHANGED') return el('span.state.bad', 'Changed');
    // The printer is reachable but refused the request. The reason is shown below the list.
    const refused = !seen.code || seen.code === 'HTTP' || seen.code === 'PUBLIC';
    return el('span.state.bad', refused ? 'Check it' : 'No answer');
  }
  const { state, printing, progress } = seen.status;
  if (printing && progress !== null && state === 'Printing')
    return el('span.state', `${Math.round(progress)}%`, el('progress.progress', { value: progress / 100 }));
  const look =
    state === 'Ready' || state === 'Finished' ? 'good' : state === 'Stopped with a problem' ? 'bad' : '';
  return el(
    'span.state',
    { class: look },
    state === 'Not connected to the printer' ? 'Not connected' : state,
  );
}

function actions(remake: () => unknown): Drawn {
  const printer = chosenPrinter();
  if (!printer) return null;
  const { id } = printer;
  const file = fileNow();
  const seen = printers.seen.get(id);
  const status = seen?.status;
  const busy = printers.sends.has(id);
  // A file for another kind of printer is made for another plate, and begins with other commands.
  const madeFor = file?.preset && { printer: file.preset.printer, bed: file.bed ?? null };
  const isForOtherPrinter = madeFor && !isAlike(madeFor, { printer: printer.model, bed: printer.bed });
  const isOutdated = Boolean(file?.old);
  const spoiled = file !== null && mayFail(file);
  const quiet = (label: string, work: () => unknown, key = label) =>
    press(label, work, 'quiet small', { key });
  const camera = (look: string) => press('Camera', () => showCamera(id), look, { key: 'camera' });
  return el(
    'div.stack.tight',
    { key: `actions ${id}` },
    status?.printing && el('p.hint', { key: 'status' }, statusLine(status)),
    status?.printing &&
      el(
        'div.row',
        { key: 'print' },
        press('Stop the print', () => stopPrint(printer), 'small'),
        camera('small'),
      ),
    seen?.trouble &&
      !printers.news &&
      seen.code !== 'CERT_UNTRUSTED' &&
      el('p.message.bad', { key: 'trouble' }, seen.trouble),
    printers.picture?.id === id &&
      el('img.camera', {
        key: 'picture',
        src: printers.picture.url,
        alt: `What ${printer.name}'s camera sees`,
        onload: ({ target }) => (target as HTMLElement).scrollIntoView({ block: 'nearest' }),
      }),
    news(printers.news?.text, printers.news?.look),
    isForOtherPrinter &&
      press(
        `Make it for ${printer.name}`,
        () => {
          choosePrinter(id);
          return remake();
        },
        'primary block',
        { id: 'wpRemake', key: 'remake' },
      ),
    // The main button never prints a file that is out of date. Printing an old name, for example, would waste hours.
    isOutdated &&
      !isForOtherPrinter &&
      press('Slice it again', remake, 'primary block', { id: 'wpRemake', key: 'again' }),
    file &&
      !isForOtherPrinter &&
      !status?.printing &&
      !busy &&
      press(
        isOutdated ? 'Print the older file' : spoiled ? 'Print it anyway' : 'Send and print',
        () => sendTo(id, file, true),
        `block ${isOutdated || spoiled ? '' : 'primary'}`,
        { id: 'wpSend', key: 'send' },
      ),
    el(
      'div.row.printer-actions',
      { key: 'more' },
      file && !isForOtherPrinter && !busy && quiet('Send only', () => sendTo(id, file, false)),
      status && !status.printing && camera('quiet small'),
      quiet('Test', () => testPrinter(id)),
      quiet('Edit', () => openForm(printer)),
      press('Remove', () => removePrinter(printer), 'quiet small remove', { key: 'Remove' }),
    ),
  );
}

/**
 * Asks whether to trust a printer that signed its own certificate. Hardly any printer shows its fingerprint, so at home
 * it is enough that the address is right.
 */
export function trustQuestion(): Drawn {
  const { unknown, list } = printers;
  const printer = list?.find(({ id }) => id === unknown?.id);
  if (!unknown || !printer) return null;
  const { name, kind, address, outside } = printer;
  return el(
    'div.stack',
    { key: 'trust', ref: focusFirst },
    el('button.link.back', { type: 'button', 'data-escape': '', onclick: notNow }, '‹ Your printers'),
    el(
      'div.choice.shown',
      icon(KINDS[kind].icon),
      el('span.grow', el('b.clip', name), el('small.clip', `${KINDS[kind].name} · ${address}`)),
    ),
    el('h3', 'Is this your printer?'),
    el(
      'p',
      `${name} answered with its own certificate, as most printers do. ${outside ? 'Trust it if its certificate has this fingerprint.' : 'If the address above is right, trust it.'} From then on Pelmora talks to this one only.`,
    ),
    el(
      'p.fingerprint',
      unknown.fp.match(/(?:..:?){1,8}/g)!.map((line) => el('span', line)),
    ),
    press('Trust this printer', () => trustPrinter(unknown), 'primary block', { id: 'wpTrust' }),
    press('Not now', notNow, 'block'),
  );
}

export function notNow(): void {
  printers.unknown = null;
  focusNext(YOUR_PRINTERS);
}
