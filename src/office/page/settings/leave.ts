import { button, say } from '../../../base/page/kit/controls.js';
import { h } from '../../../base/page/dom.js';
import { onEscape } from '../../../base/page/kit/escape.js';

/**
 * How Settings closes. Only Save keeps what was typed, even a key that was just tested. So Settings never
 * closes on unsaved changes without a warning.
 */

const box = () => document.querySelector<HTMLElement>('#settings')!;
export const errorLine = h('p.message.bad#setError', { role: 'alert' });
export const closeButton = onEscape(button('Close', close));
closeButton.id = 'cancelSet';

/** Sections that save their changes at once, without the Save button. */
const SELF_SAVING = '#phoneSet, #syncSet';
let state: 'saved' | 'changed' | 'asked' = 'saved';
let save = async (): Promise<boolean> => true;

export function watchChanges(dialog: HTMLElement, how: typeof save): void {
  save = how;
  for (const type of ['input', 'change'])
    dialog.addEventListener(type, ({ target }) => {
      if (state === 'saved' && !(target as Element).closest(SELF_SAVING)) state = 'changed';
    });
}

/** Call this when Settings shows exactly what is saved. */
export function nothingChanged(): void {
  state = 'saved';
  closeButton.textContent = 'Close';
  onEscape(closeButton);
}

function close(): void {
  if (state !== 'changed') {
    box().hidden = true;
    return;
  }
  state = 'asked';
  closeButton.textContent = 'Close without saving';
  onEscape(closeButton, false);
  say(errorLine, "Your changes aren't saved yet. Click Save to keep them.", 'bad');
}

/**
 * Saves and closes Settings, for a button that opens another screen. Returns false if saving failed; Settings
 * then stays open and shows why.
 */
export async function leaveSettings(): Promise<boolean> {
  if (state !== 'saved' && !(await save())) return false;
  box().hidden = true;
  return true;
}
