import { office } from '../actions.js';
import { comeBackTo } from '../frame/tabs.js';
import { neighbours } from '../neighbours.js';
import { A, IDS } from '../room/agents.js';
import { S, saving } from './office.js';
import { isAtWork } from './under_way.js';

/** Dialogs that hold nothing which a reload would lose. */
const HARMLESS = ['obOffer', 'settings'];

/** Setup was never finished and nothing was made here yet. */
const fresh = () => !S.settings.setupDone && !S.inbox.length;

const LINES = ['text', 'search', 'url', 'email', 'tel', 'number', 'password'];

function typing(): boolean {
  const at = document.activeElement;
  if (!document.hasFocus()) return false;
  if (at instanceof HTMLTextAreaElement) return at.value !== '';
  // Dialogs are looked at as a whole; the code that brings the other office is typed in one.
  return (
    at instanceof HTMLInputElement &&
    LINES.includes(at.type) &&
    at.value !== '' &&
    !at.closest('[role="dialog"]')
  );
}

/** Something is going on that a reload would lose. */
function busy(): boolean {
  const walking = IDS.some((id) => A[id]!.state !== 'idle' || A[id]!.path);
  if (isAtWork() || walking || office.filesWaiting() || typing()) return true;
  // What was removed a moment ago can still be brought back.
  if (document.querySelector('.entry-undo button')) return true;
  // It may be hidden with a model in it.
  if (neighbours.workshop?.unsaved?.() || document.querySelector('#workshop')?.checkVisibility()) return true;
  return [...document.querySelectorAll('[role="dialog"], [role="alertdialog"]')].some(
    (box) =>
      box.checkVisibility() &&
      box.ariaModal !== 'false' &&
      !HARMLESS.includes(box.id) &&
      !(box.id === 'setupBox' && fresh()),
  );
}

/** Lets sync put the other computer's office in place of this one. */
const swap = {
  busy,
  fresh,
  /** Writes the office and holds further saves; false when that failed. */
  prepare: () => saving.prepare(),
  dirty: () => saving.dirty(),
  release: () => saving.release(),
  reload(): void {
    saving.replace();
    comeBackTo();
    location.reload();
  },
};

declare global {
  var PLM_SYNC: typeof swap;
}
globalThis.PLM_SYNC = swap;
