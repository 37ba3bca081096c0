import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { news, nothing } from '../../../base/page/kit/news.js';
import type { PrinterView } from '../../../printer/core/channels.js';
import { isAlike } from '../../../printer/core/tables.js';
import { NEED_WORDS, statusLine, UNSUPPORTED, WHICH_WORK } from '../../../printer/core/words.js';
import { icon } from '../frame/icons.js';
import { goOnAt, YOUR_PRINTERS } from './in_sight.js';
import { choices } from './preset.js';
import { fileNow, files, pickFile, saveFile, slicedMeanwhile } from './print_file.js';
import { enter, KINDS, openForm } from './printer_form.js';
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

/** Where does it print, and is that one free? */
export function sending(toFile: () => void, make: () => unknown): Drawn {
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

/** What would be sent now. */
export function fileLine(): Drawn {
  const file = fileNow();
  const warning =
    file?.gap ?? (file?.unsupported && `${UNSUPPORTED}: choose "Supports where needed" and slice it again.`);
  const doubt = file?.old?.tag ?? (file?.needs.length || warning ? 'Check' : null);
  return (
    file &&
    el(
      'div.sliced-file',
      { key: 'file' },
      el('span.tag', { class: doubt ? 'warn' : 'good' }, doubt ?? 'Ready'),
      el(
        'div.grow',
        el('b.clip', { title: file.name }, file.name),
        el('p.hint', file.about),
        file.old && el('p.hint', file.old.why),
        file.needs.map((need) =>
          el('p.message.warn', `${NEED_WORDS[need].title} ${NEED_WORDS[need].spoiled}`),
        ),
        warning && el('p.message.warn', warning),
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
      files.slicing ? `${slicedMeanwhile() || 'Your model'} is being sliced. ` : 'Nothing is sliced yet. ',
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
    // It is there, but it said no: the reason stands under the list.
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
  // Other machines have other beds and other first lines.
  const made = file?.preset && { printer: file.preset.printer, bed: file.bed ?? null };
  const others = made && !isAlike(made, { printer: printer.model, bed: printer.bed });
  const old = Boolean(file?.old);
  const spoiled = Boolean(file?.needs.length);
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
    others &&
      press(
        `Make it for ${printer.name}`,
        () => {
          choosePrinter(id);
          return remake();
        },
        'primary block',
        { id: 'wpRemake', key: 'remake' },
      ),
    // The wrong name in plastic is hours lost: the older file is never what the yellow button prints.
    old && !others && press('Slice it again', remake, 'primary block', { id: 'wpRemake', key: 'again' }),
    file &&
      !others &&
      !status?.printing &&
      !busy &&
      press(
        old ? 'Print the older file' : spoiled ? 'Print it anyway' : 'Send and print',
        () => sendTo(id, file, true),
        `block ${old || spoiled ? '' : 'primary'}`,
        { id: 'wpSend', key: 'send' },
      ),
    el(
      'div.row.printer-actions',
      { key: 'more' },
      file && !others && !busy && quiet('Send only', () => sendTo(id, file, false)),
      status && !status.printing && camera('quiet small'),
      quiet('Test', () => testPrinter(id)),
      quiet('Edit', () => openForm(printer)),
      press('Remove', () => removePrinter(printer), 'quiet small remove', { key: 'Remove' }),
    ),
  );
}

/** A printer that vouches for itself. Hardly any shows its fingerprint, so at home the address has to do. */
export function trustQuestion(): Drawn {
  const { unknown, list } = printers;
  const printer = list?.find(({ id }) => id === unknown?.id);
  if (!unknown || !printer) return null;
  const { name, kind, address, outside } = printer;
  return el(
    'div.stack',
    { key: 'trust', ref: enter },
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
  goOnAt(YOUR_PRINTERS);
}
