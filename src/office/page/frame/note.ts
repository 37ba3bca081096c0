import { h } from '../../../base/page/dom.js';
import { office, provide } from '../actions.js';
import { whenChanged } from '../events.js';
import { A } from '../room/records.js';
import { S } from '../state/office.js';

/** The one line in which the office answers the owner. Its place is under Send, on the Assign tab. */
const line = h('p.message#note', { role: 'status' });
const home = h('div#noteHome', line);

/** Puts the line's place into the Assign tab. */
export function noteLine(): HTMLElement {
  return home;
}

/** An answer to a click on another tab has to be seen there, so until the next change of tab the line is there. */
export function noteGoesHome(): void {
  if (line.parentElement !== home) home.append(line);
}

let written = 0;
/** Whose work the line tells of. */
let about: string | null = null;
/** Comes back whenever the line has nothing newer to say. */
let warning = '';
let back: ReturnType<typeof setTimeout>;
const READ_MS = 8000;

function say(message: string, isError: boolean): void {
  clearTimeout(back);
  about = null;
  line.textContent = message || warning;
  line.classList.toggle('bad', isError || (!message && warning !== ''));
  if (warning && message) back = setTimeout(() => say('', false), READ_MS);
}

/** Newer than this it has come just now. */
const FRESH_MS = 5000;
let told = '';

/** What the line says that an agent is doing is over once the work is there: then it says so for a moment. */
whenChanged('inbox', () => {
  const [newest] = S.inbox;
  const name = S.team[newest?.id ?? '']?.name;
  if (!name || newest!.at < written || line.classList.contains('bad')) return;
  const theirs = about === newest!.id;
  if (!theirs && line.textContent) return;
  const { uid, at, error } = newest!;
  if (told === `${uid} ${at}`) return;
  told = `${uid} ${at}`;
  // What the owner saves or brings in stands under an agent's name, too.
  const isWork = (A[newest!.id]?.state ?? 'idle') !== 'idle';
  if (error || !isWork || Date.now() - at > FRESH_MS) {
    if (theirs) say('', false);
    return;
  }
  say(`${name} has finished. It's in your Inbox.`, false);
  back = setTimeout(() => say('', false), READ_MS);
});

/** The same when the whole team was set to work. */
whenChanged('active', () => {
  if (about === 'team' && Object.values(A).every(({ state }) => state === 'idle')) say('', false);
});

provide({
  note(message, isError = false) {
    written = Date.now();
    say(message, isError);
    const away = document.querySelector<HTMLElement>('#noteAway');
    if (away && document.querySelector<HTMLElement>('#tab-assign')?.hidden) away.append(line);
    else noteGoesHome();
    // Under a long task on a small screen it would be out of sight.
    if (isError) line.scrollIntoView({ block: 'nearest' });
  },

  working(who, message) {
    office.note(message);
    about = who;
  },

  unsaved(sentence) {
    const over = line.textContent === warning;
    warning = sentence;
    if (sentence || over) office.note('');
  },
});
