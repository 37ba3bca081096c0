import { office } from '../actions.js';
import { comeBackTo } from '../frame/tabs.js';
import { neighbours } from '../neighbours.js';
import { A, IDS } from '../room/agents.js';
import { S, saving } from './office.js';
import { isAtWork } from './under_way.js';

/**
 * Ids of dialogs that may be open during a reload. `obOffer`, the offer of a first 3D print, has no input. For
 * Settings, sync itself checks whether something was typed there (src/sync/page/swap.ts).
 */
const HARMLESS = ['obOffer', 'settings'];

/** Whether this office is unused: setup was never finished and the Inbox is empty. */
const fresh = () => !S.settings.setupDone && !S.inbox.length;

/** Whether this is the check-in, with nothing entered yet. It opens by itself, perhaps with nobody there. */
const untouchedReview = (box: Element) =>
  box.id === 'reviewBox' && !box.querySelector('.lit') && !box.querySelector('textarea')!.value;

const TEXT_INPUTS = ['text', 'search', 'url', 'email', 'tel', 'number', 'password'];

function isTyping(): boolean {
  const at = document.activeElement;
  if (!document.hasFocus()) return false;
  if (at instanceof HTMLTextAreaElement) return at.value !== '';
  // Input fields in dialogs don't count here. busy() checks dialogs itself, and the sync code is typed in one.
  return (
    at instanceof HTMLInputElement &&
    TEXT_INPUTS.includes(at.type) &&
    at.value !== '' &&
    !at.closest('[role="dialog"]')
  );
}

/** Whether a reload would lose something now. */
function busy(): boolean {
  const walking = IDS.some((id) => A[id]!.state !== 'idle' || A[id]!.path);
  if (isAtWork() || walking || office.filesWaiting() || isTyping()) return true;
  // An Undo button is showing: the removed result could not be restored after a reload.
  if (document.querySelector('.entry-undo button')) return true;
  // The 3D Workshop may hold unsaved changes even while it is hidden.
  if (neighbours.workshop?.unsaved?.() || document.querySelector('#workshop')?.checkVisibility()) return true;
  return [...document.querySelectorAll('[role="dialog"], [role="alertdialog"]')].some(
    (box) =>
      box.checkVisibility() &&
      box.ariaModal !== 'false' &&
      !HARMLESS.includes(box.id) &&
      !untouchedReview(box) &&
      !(box.id === 'setupBox' && fresh()),
  );
}

/** What sync calls to replace this office with the one from another computer. */
const swap = {
  busy,
  fresh,
  /** Writes the office, then pauses saving until release(). Returns false if that write failed. */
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
