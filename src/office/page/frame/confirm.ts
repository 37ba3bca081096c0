import { h } from '../../../base/page/dom.js';
import { dialog } from '../../../base/page/kit/dialog.js';
import { onEscape } from '../../../base/page/kit/escape.js';
import { provide, type OfficeActions } from '../actions.js';

declare global {
  /** Opens the page's only confirm dialog, for all page scripts. */
  var PLM_CONFIRM: OfficeActions['confirm'];
}

const text = h('p#confirmText');
const yes = h('button.btn#confirmYes', { type: 'button', onclick: () => answer(true) });
const no = onEscape(h('button.btn#confirmNo', { type: 'button', onclick: () => answer(false) }, 'Cancel'));
const box = dialog({ id: 'askBox', title: '', body: text, foot: [no, yes] });
box.setAttribute('role', 'alertdialog');
box.setAttribute('aria-describedby', 'confirmText');
const title = box.querySelector('h2')!;

let waiting: ((answer: boolean) => void) | null = null;
let before: Element | null = null;

function answer(value: boolean): void {
  const settle = waiting;
  waiting = null;
  box.hidden = true;
  if (before instanceof HTMLElement) before.focus({ preventScroll: true });
  settle?.(value);
}

export const askConfirm: OfficeActions['confirm'] = (question) => {
  // Answer the earlier question with no, or its caller would wait forever.
  if (waiting) answer(false);
  before = document.activeElement;
  title.textContent = question.title;
  text.textContent = question.text;
  yes.textContent = question.yes;
  yes.classList.toggle('danger', question.danger ?? true);
  box.hidden = false;
  // Focus "Cancel", so that an Enter meant for something else confirms nothing.
  setTimeout(() => waiting && no.focus(), 30);
  return new Promise((resolve) => (waiting = resolve));
};

globalThis.PLM_CONFIRM = askConfirm;
provide({ confirm: askConfirm });
