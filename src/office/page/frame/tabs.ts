import { $ } from '../../../base/page/dom.js';
import { moveAlong } from '../../../base/page/kit/choose.js';
import { provide, type OfficeActions } from '../actions.js';
import { noteGoesHome } from './note.js';

type Tab = Parameters<OfficeActions['showTab']>[0];

let unread = 0;

/** Adds one to the badge that counts new results since the Inbox was last opened. */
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
  // The new results are at the top, and the owner may have scrolled down.
  if (unread) $('#tab-inbox').scrollTop = 0;
  unread = 0;
  $('#unread').hidden = true;
}

for (const button of buttons) button.addEventListener('click', () => showTab(button.dataset.tab as Tab));
$('#tabs').addEventListener('keydown', moveAlong);

const KEY = 'pelmora.tab';
/** Remembers the open tab, so that the page shows it again after a reload. */
export function comeBackTo(): void {
  sessionStorage.setItem(KEY, buttons.find((button) => button.ariaSelected === 'true')?.dataset.tab ?? '');
}
const savedTab = sessionStorage.getItem(KEY);
sessionStorage.removeItem(KEY);
showTab(buttons.some(({ dataset }) => dataset.tab === savedTab) ? (savedTab as Tab) : 'assign');
provide({ showTab });
