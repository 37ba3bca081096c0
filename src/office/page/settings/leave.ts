import { button, say } from '../../../base/page/kit/controls.js';
import { h } from '../../../base/page/dom.js';
import { onEscape } from '../../../base/page/kit/escape.js';

/** Only Save keeps what is typed here, a key that was just tested included: nothing closes Settings over it unasked. */

const box = () => document.querySelector<HTMLElement>('#settings')!;
export const errorLine = h('p.message.bad#setError', { role: 'alert' });
export const closeButton = onEscape(button('Close', close));
closeButton.id = 'cancelSet';

/** These keep their own changes at once. */
const OWN = '#phoneSet, #syncSet';
let state: 'saved' | 'changed' | 'asked' = 'saved';
let save = async (): Promise<boolean> => true;

export function watchChanges(dialog: HTMLElement, how: typeof save): void {
  save = how;
  for (const type of ['input', 'change'])
    dialog.addEventListener(type, ({ target }) => {
      if (state === 'saved' && !(target as Element).closest(OWN)) state = 'changed';
    });
}

/** Settings shows what is saved. */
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

/** Before a button leads to another screen. False when the changes couldn't be saved and Settings says why. */
export async function leaveSettings(): Promise<boolean> {
  if (state !== 'saved' && !(await save())) return false;
  box().hidden = true;
  return true;
}
