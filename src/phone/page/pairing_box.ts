import './pairing_box.css';
import { attempt } from '../../base/page/attempt.js';
import { h } from '../../base/page/dom.js';
import { button, say } from '../../base/page/kit/controls.js';
import { dialog, openOver } from '../../base/page/kit/dialog.js';
import { onEscape } from '../../base/page/kit/escape.js';
import { SITE } from '../../base/core/maker.js';
import { sharpQr } from '../../base/page/kit/sharp_qr.js';
import type { PhoneListEntry } from '../core/channels.js';

let pairing: { room: string; finished: boolean } | null = null;
let refresh: () => Promise<void>;

const qr = h('img#pairQr', { alt: 'Pairing QR code', onload: sharpQr });
const instructions = h(
  'ul.pair-how',
  instruction(
    'green',
    h('strong', 'Android:'),
    ' point your camera at this code and tap the link. To get notifications, tap Install app when Chrome offers it.',
  ),
  instruction(
    'blue',
    h('strong', 'iPhone:'),
    ' to get notifications, first open ',
    h('strong', `${SITE.replace(/^https:\/\//, '')}/phone`),
    ' in Safari, tap Share, then Add to Home Screen, open Pelmora from the Home Screen and tap Scan pairing code.',
  ),
  instruction('sand', 'No notifications needed? Any phone can just scan this with its camera.'),
);
const code = h('p#pairCode.num');
const yes = button('Yes, it matches', () => confirm(), 'primary');
const no = button('No, cancel', () => refuse());
yes.id = 'pairYes';
no.id = 'pairNo';
const check = h(
  'div#pairCheck',
  { hidden: true },
  h('h3', 'Does your phone show'),
  code,
  h(
    'p.hint',
    'Only click Yes if the same 4 numbers are on your phone. That makes sure nobody else connected.',
  ),
  h('div.row', no, yes),
);
const life = h(
  'p.hint',
  "This code works once, for 10 minutes. After your phone uses it, it can't be used again. You can remove a phone in Settings at any time.",
);
const message = h('p.message#pairMsg', { role: 'status' });
const close = onEscape(button('Cancel', () => closeBox()));
close.id = 'pairClose';
close.autofocus = true;

const box = dialog({
  id: 'pairBox',
  title: 'Pair your phone',
  size: 'wide',
  body: [h('div.pair-parts', qr, instructions, check), life],
  foot: [message, close],
});

function instruction(color: string, ...words: (string | Node)[]): HTMLElement {
  return h('li', h('i.phone-sign', { class: color, 'aria-hidden': 'true' }), h('span', words));
}

export function openPairing(made: { room: string; qr: string }, changed: () => Promise<void>): void {
  pairing = { room: made.room, finished: false };
  refresh = changed;
  qr.src = made.qr;
  show('waiting', 'Waiting for your phone…');
  openOver(box);
}

type Stage = 'waiting' | 'scanned' | 'over';

/** Once the pairing is over, the code can't be used anymore, and the only button left is "Done". */
function show(stage: Stage, words: string, look: '' | 'good' = '', main = true): void {
  qr.classList.toggle('faded', stage !== 'waiting');
  // The instructions are only made invisible. Without them, the window would change its size.
  instructions.classList.toggle('away', stage === 'scanned');
  check.hidden = stage !== 'scanned';
  yes.disabled = no.disabled = stage !== 'scanned';
  if (stage === 'over' && pairing) pairing.finished = true;
  close.textContent = stage === 'over' ? 'Done' : 'Cancel';
  close.classList.toggle('primary', stage === 'over' && main);
  close.classList.toggle('quiet', stage === 'scanned');
  say(message, words, look);
  if (stage === 'over' && !box.hidden) close.focus();
}

/** Called with all phones when one of them changes. Updates the pairing window. */
export function pairUi(phones: readonly PhoneListEntry[]): void {
  if (!pairing || pairing.finished || box.hidden) return;
  const { room } = pairing;
  const entry = phones.find((phone) => phone.room === room);
  if (!entry)
    show(
      'over',
      "This pairing code isn't active anymore (it works for 10 minutes). Click Done, then Pair a phone for a new code.",
    );
  else if (!entry.pending) connected();
  else if (entry.held && entry.code && check.hidden) {
    code.replaceChildren(...[...entry.code].map((digit) => h('span', digit)));
    show('scanned', 'Your phone scanned the code.');
    yes.focus();
  }
}

function connected(): void {
  show('over', 'Your phone is connected. Open Pelmora on your phone to give tasks and see results.', 'good');
}

async function confirm(): Promise<void> {
  const thisPairing = pairing;
  if (!thisPairing) return;
  no.disabled = true;
  say(message, 'Connecting…');
  const answer = await attempt(plm.phone.confirm(thisPairing.room), "Couldn't finish pairing. Try again.");
  if (pairing !== thisPairing || thisPairing.finished) return;
  if (answer.ok) {
    connected();
    await refresh();
  } else {
    no.disabled = false;
    say(message, answer.error, 'bad');
  }
}

async function refuse(): Promise<void> {
  const thisPairing = pairing;
  if (!thisPairing) return;
  show('over', 'Canceled. Nothing was connected. Click Done, then Pair a phone to try again.', '', false);
  await attempt(plm.phone.cancel(thisPairing.room));
  await refresh();
}

/** Closes the window. An unfinished pairing is canceled, so that its code can't be used anymore. */
async function closeBox(): Promise<void> {
  const thisPairing = pairing;
  box.hidden = true;
  pairing = null;
  if (thisPairing && !thisPairing.finished) await attempt(plm.phone.cancel(thisPairing.room));
  await refresh();
}
