import { $ } from '../../../base/page/dom.js';
import { provide, type OfficeActions } from '../actions.js';
import { noteGoesHome } from './note.js';

type Tab = Parameters<OfficeActions['showTab']>[0];

let unread = 0;

/** One more result since the Inbox was last opened. */
export function countUnread(): void {
  unread += 1;
  const badge = $('#unread');
  badge.textContent = String(unread);
  badge.hidden = !$('#tab-inbox').hidden;
}

const buttons = [...document.querySelectorAll<HTMLButtonElement>('#tabs > button')];

function showTab(tab: Tab): void {
  for (const button of buttons) {
    const on = button.dataset.tab === tab;
    button.setAttribute('aria-selected', String(on));
    button.tabIndex = on ? 0 : -1;
    $(`#${button.getAttribute('aria-controls')}`).hidden = !on;
  }
  noteGoesHome();
  if (tab !== 'inbox') return;
  unread = 0;
  $('#unread').hidden = true;
}

function move(event: KeyboardEvent): void {
  const at = buttons.indexOf(event.target as HTMLButtonElement);
  const last = buttons.length - 1;
  const to = {
    ArrowRight: at === last ? 0 : at + 1,
    ArrowLeft: at === 0 ? last : at - 1,
    Home: 0,
    End: last,
  }[event.key];
  if (at < 0 || to === undefined) return;
  event.preventDefault();
  buttons[to]!.focus();
  buttons[to]!.click();
}

for (const button of buttons) button.addEventListener('click', () => showTab(button.dataset.tab as Tab));
$('#tabs').addEventListener('keydown', move);
showTab('assign');
provide({ showTab });
