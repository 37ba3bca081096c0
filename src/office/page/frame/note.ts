import { h } from '../../../base/page/dom.js';
import { office, provide } from '../actions.js';
import { whenChanged } from '../events.js';
import { A } from '../room/records.js';
import { S } from '../state/office.js';

/** The office's only message line. It is under the Send button on the Assign tab. */
const line = h('p.message#note', { role: 'status' });
const home = h('div#noteHome', line);

/** The element that holds the message line on the Assign tab. */
export function noteLine(): HTMLElement {
  return home;
}

/**
 * Moves the message line back to the Assign tab. A message about a click on another tab is shown on that tab,
 * until the owner changes tabs.
 */
export function noteGoesHome(): void {
  if (line.parentElement !== home) home.append(line);
}

let written = 0;
/** The agent, or 'team', whose work the message is about. */
let about: string | null = null;
/** Shown whenever there is no other message. */
let warning = '';
let timer: ReturnType<typeof setTimeout>;
const READ_MS = 8000;

function say(message: string, isError: boolean): void {
  clearTimeout(timer);
  about = null;
  line.textContent = message || warning;
  line.classList.toggle('bad', isError || (!message && warning !== ''));
  if (warning && message) timer = setTimeout(() => say('', false), READ_MS);
}

/** A result younger than this has just arrived. */
const FRESH_MS = 5000;
let lastResult = '';

/** When a result arrives, replaces a message like "Anna is on it." with "Anna has finished." for a few seconds. */
whenChanged('inbox', () => {
  const [newest] = S.inbox;
  const name = S.team[newest?.id ?? '']?.name;
  if (!name || newest!.at < written || line.classList.contains('bad')) return;
  const isAboutAgent = about === newest!.id;
  if (!isAboutAgent && line.textContent) return;
  const { uid, at, error } = newest!;
  if (lastResult === `${uid} ${at}`) return;
  lastResult = `${uid} ${at}`;
  // Models that the owner saved or imported are listed under an agent too, but then the agent is idle.
  const isWork = (A[newest!.id]?.state ?? 'idle') !== 'idle';
  if (error || !isWork || Date.now() - at > FRESH_MS) {
    if (isAboutAgent) say('', false);
    return;
  }
  say(`${name} has finished. It's in your Inbox.`, false);
  timer = setTimeout(() => say('', false), READ_MS);
});

/** Removes a message about the whole team when everybody is idle again. */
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
    // With a long task on a small screen, the line may be out of view.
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
