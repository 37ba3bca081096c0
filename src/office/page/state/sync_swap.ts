import { office } from '../actions.js';
import { A, IDS } from '../room/agents.js';
import { S, saving } from './office.js';

/** Dialogs that hold nothing which a reload would lose. */
const HARMLESS = ['obOffer', 'settings'];

/** Setup was never finished and nothing was made here yet. */
const fresh = () => !S.settings.setupDone && !S.inbox.length;

function typing(): boolean {
  const at = document.activeElement;
  return document.hasFocus() && at instanceof HTMLTextAreaElement && at.value !== '';
}

/** Something is going on that a reload would lose. */
function busy(): boolean {
  const working = IDS.some((id) => {
    const { state, queue, path } = A[id]!;
    return state !== 'idle' || queue.length > 0 || path;
  });
  if (working || office.filesWaiting() || typing()) return true;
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
    location.reload();
  },
};

declare global {
  var PLM_SYNC: typeof swap;
}
globalThis.PLM_SYNC = swap;
